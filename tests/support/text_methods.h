// Every method of the interfaces for an editor's text, for RandomCalls.
#pragma once

#include "support/random_calls.h"
#include "vexa/host/attributes.h"
#include "vexa/host/paragraph.h"
#include "vexa/host/special_text.h"
#include "vexa/host/text_cursor.h"
#include "vexa/host/text_object.h"

namespace vexa {

// clang-format off
inline void AddCursorMethods(RandomCalls& calls, std::function<IQXTextCursor*()> object) {
  using Listed = IQXTextCursor;
  // The usual mix would at times give this method numbers such as 1440 or 65535, and its work
  // grows with them. A sparing method gets 0 to 3 in eleven draws of twenty, -3 to 18 in eight,
  // and still an extreme such as INT32_MAX in one. The set compares the exact name that
  // HOST_METHOD turns into text.
  calls.sparing.insert("AddTable");
  // Add learns the interface from the type of object alone, because a braced list gives a template
  // nothing to deduce from. That is why the parameter is a std::function; for a bare lambda the
  // interface would have to be named. HOST_METHOD(Undo) becomes the text Undo and
  // &IQXTextCursor::Undo, and Method takes the argument types from that pointer.
  calls.Add(object, {
      HOST_METHOD(InputText), HOST_METHOD(InputParagraph), HOST_METHOD(InputObject), HOST_METHOD(InputTable),
      HOST_METHOD(InputRowStart), HOST_METHOD(InputCell), HOST_METHOD(InputRowEnd), HOST_METHOD(InputTabstop),
      HOST_METHOD(InputFootnote), HOST_METHOD(InputTextbox), HOST_METHOD(InputHyperlink),
      HOST_METHOD(InputBookmark), HOST_METHOD(InputSection), HOST_METHOD(InputHeader),
      HOST_METHOD(InputFooter), HOST_METHOD(InputImage), HOST_METHOD(InputPicture),
      HOST_METHOD(InputPictureStream), HOST_METHOD(InputField), HOST_METHOD(Get_CPPosition),
      HOST_METHOD(Set_CPPosition), HOST_METHOD(Get_CPParNr), HOST_METHOD(Set_CPParNr),
      HOST_METHOD(Get_CPPageNr), HOST_METHOD(Set_CPPageNr), HOST_METHOD(Get_CPLineNr),
      HOST_METHOD(Set_CPLineNr), HOST_METHOD(Get_CPPosInPar), HOST_METHOD(Set_CPPosInPar),
      HOST_METHOD(Get_CPPosInLine), HOST_METHOD(Set_CPPosInLine), HOST_METHOD(Get_CPTableRowNr),
      HOST_METHOD(Set_CPTableRowNr), HOST_METHOD(Get_CPTableColNr), HOST_METHOD(Set_CPTableColNr),
      HOST_METHOD(MoveToBookmark), HOST_METHOD(MoveToTable), HOST_METHOD(SelectText),
      HOST_METHOD(SelectParagraph), HOST_METHOD(SelectLine), HOST_METHOD(SelectTableRow),
      HOST_METHOD(SelectTableColumn), HOST_METHOD(SelectTable), HOST_METHOD(SelectAll),
      HOST_METHOD(HideSelection), HOST_METHOD(CPMoveNext), HOST_METHOD(CPMoveBack),
      HOST_METHOD(Get_IsSelected), HOST_METHOD(CheckState), HOST_METHOD(GotoBody), HOST_METHOD(MarkerDrop),
      HOST_METHOD(MarkerCollect), HOST_METHOD(MarkerGoto), HOST_METHOD(MarkerSelect),
      HOST_METHOD(MarkerCPPosition), HOST_METHOD(MarkerCollectAll), HOST_METHOD(ReportInputBand),
      HOST_METHOD(ReportInputGroup), HOST_METHOD(ReportConvertTable), HOST_METHOD(ReportConvertText),
      HOST_METHOD(CombineCellHorz), HOST_METHOD(CombineCellVert), HOST_METHOD(AddTable),
      HOST_METHOD(MovePosition), HOST_METHOD(InputFieldObject), HOST_METHOD(FieldsFromTokens),
      HOST_METHOD(Get_CPParPtr), HOST_METHOD(Set_CPParPtr), HOST_METHOD(Get_CPObjPtr),
      HOST_METHOD(Set_CPObjPtr), HOST_METHOD(Delete), HOST_METHOD(InputPagebreak),
      HOST_METHOD(Get_CPStylePtr), HOST_METHOD(Set_CPStylePtr), HOST_METHOD(FindText),
      HOST_METHOD(ReplaceText), HOST_METHOD(WordCharAttr), HOST_METHOD(WordHighlight), HOST_METHOD(WordEnum),
      HOST_METHOD(Clear), HOST_METHOD(GotoEnd), HOST_METHOD(GotoStart), HOST_METHOD(InputHTML),
      HOST_METHOD(InputString), HOST_METHOD(InputCustomHTML), HOST_METHOD(InputCalculatedField),
      HOST_METHOD(AppendRow), HOST_METHOD(InsertRow), HOST_METHOD(CPMoveNextCell),
      HOST_METHOD(CPMovePrevCell), HOST_METHOD(CPMoveNextRow), HOST_METHOD(CPMovePrevRow),
      HOST_METHOD(CPMoveNextTable), HOST_METHOD(CPMovePrevTable), HOST_METHOD(CPMoveAfterTable),
      HOST_METHOD(CPMoveBeforeTable), HOST_METHOD(CPMoveParentTable), HOST_METHOD(CPMoveNextPar),
      HOST_METHOD(CPMovePrevPar), HOST_METHOD(CPMoveNextObject), HOST_METHOD(CPMovePrevObject),
      HOST_METHOD(DisableProtection), HOST_METHOD(EnabledProtection), HOST_METHOD(DisableUndo),
      HOST_METHOD(EnableUndo), HOST_METHOD(Undo), HOST_METHOD(Redo), HOST_METHOD(UndoClear),
      HOST_METHOD(CPMoveToGroup), HOST_METHOD(CPMoveNextGroup), HOST_METHOD(CPMoveNextBand),
      HOST_METHOD(Get_CPTablePtr), HOST_METHOD(Get_CPRowPtr), HOST_METHOD(Get_CPCellPtr),
      HOST_METHOD(SetRowHeight), HOST_METHOD(SetColWidth), HOST_METHOD(SetTableLeftRight),
      HOST_METHOD(TableClear), HOST_METHOD(TableDelete), HOST_METHOD(SetParName), HOST_METHOD(GetParName),
      HOST_METHOD(Get_PageCount), HOST_METHOD(Get_CPPageLineNr), HOST_METHOD(CPOpenObj),
      HOST_METHOD(ScrollToCP), HOST_METHOD(InputEmbeddedData), HOST_METHOD(MoveToObject),
      HOST_METHOD(MoveToField), HOST_METHOD(SetColumns), HOST_METHOD(SelectCell), HOST_METHOD(EnumOpenObj),
      HOST_METHOD(ExitTable), HOST_METHOD(TableSplit), HOST_METHOD(TableSort), HOST_METHOD(ASetCellProp),
      HOST_METHOD(MergeCellHorz), HOST_METHOD(MergeCellVert), HOST_METHOD(ASetCellStyle),
      HOST_METHOD(ClearAllHeaders), HOST_METHOD(ClearAllFooters), HOST_METHOD(Get_SelStart),
      HOST_METHOD(Set_SelStart), HOST_METHOD(Get_SelLength), HOST_METHOD(Set_SelLength),
      HOST_METHOD(InputCode)});
}

// The function is copied into each entry and asked again before each call, so no interface pointer
// is kept between calls. It may answer another object after the document has changed, or null to
// skip the call. Whatever it captures by reference must live as long as calls are made, and so
// must the RandomCalls object, whose address the entries hold.
inline void AddParagraphMethods(RandomCalls& calls, std::function<IQXParInterface*()> object) {
  using Listed = IQXParInterface;
  // InsertNewObject has a rule of its own in RandomCalls, found by this name: an answer above 1000
  // is kept as a reference even when it has 32 bits, while other methods must answer with 64. Two
  // of three 64-bit arguments come from the last eight references, so later calls meet values from
  // earlier ones, also when what they stood for has been deleted since.
  calls.Add(object, {
      HOST_METHOD(SetText), HOST_METHOD(AppendText), HOST_METHOD(InsertText), HOST_METHOD(DeleteChar),
      HOST_METHOD(ParASet), HOST_METHOD(ParAGet), HOST_METHOD(ParADel), HOST_METHOD(Get_StyleName),
      HOST_METHOD(Set_StyleName), HOST_METHOD(Get_CellName), HOST_METHOD(Set_CellName),
      HOST_METHOD(Get_CellCommand), HOST_METHOD(Set_CellCommand), HOST_METHOD(ParAAddBits),
      HOST_METHOD(ParADelBits), HOST_METHOD(TabClear), HOST_METHOD(TabAdd), HOST_METHOD(LoadFromFile),
      HOST_METHOD(ParAInc), HOST_METHOD(TabDelete), HOST_METHOD(ParAClear), HOST_METHOD(Duplicate),
      HOST_METHOD(ParCommand), HOST_METHOD(DeleteParEnd), HOST_METHOD(DeleteParagraph),
      HOST_METHOD(Get_ParQXCSS), HOST_METHOD(Set_ParQXCSS), HOST_METHOD(GetText), HOST_METHOD(Get_CharCount),
      HOST_METHOD(GetChar), HOST_METHOD(GetCharAttr), HOST_METHOD(SetCharAttr), HOST_METHOD(SetChar),
      HOST_METHOD(ParStrCommand), HOST_METHOD(Get_Alignment), HOST_METHOD(Set_Alignment),
      HOST_METHOD(Get_IndentFirst), HOST_METHOD(Set_IndentFirst), HOST_METHOD(Get_IndentLeft),
      HOST_METHOD(Set_IndentLeft), HOST_METHOD(Get_IndentRight), HOST_METHOD(Set_IndentRight),
      HOST_METHOD(Get_LineHeight), HOST_METHOD(Set_LineHeight), HOST_METHOD(Get_ParShading),
      HOST_METHOD(Set_ParShading), HOST_METHOD(Get_ParColor), HOST_METHOD(Set_ParColor),
      HOST_METHOD(Get_SpaceBefore), HOST_METHOD(Set_SpaceBefore), HOST_METHOD(Get_SpaceBetween),
      HOST_METHOD(Set_SpaceBetween), HOST_METHOD(Get_SpaceAfter), HOST_METHOD(Set_SpaceAfter),
      HOST_METHOD(Get_Borders), HOST_METHOD(Set_Borders), HOST_METHOD(Get_AlignmentVert),
      HOST_METHOD(Set_AlignmentVert), HOST_METHOD(Get_NumberMode), HOST_METHOD(Set_NumberMode),
      HOST_METHOD(Get_NumberLevel), HOST_METHOD(Set_NumberLevel), HOST_METHOD(Get_TOCOutlineLevel),
      HOST_METHOD(Set_TOCOutlineLevel), HOST_METHOD(GetPtr), HOST_METHOD(SetPtr), HOST_METHOD(GetPtrChild),
      HOST_METHOD(GetPtrParent), HOST_METHOD(GetPtrNext), HOST_METHOD(GetPtrPrev), HOST_METHOD(GetProp),
      HOST_METHOD(SetProp), HOST_METHOD(Get_WidthTW), HOST_METHOD(Get_IsNewPage), HOST_METHOD(Set_IsNewPage),
      HOST_METHOD(CharAttr), HOST_METHOD(CharObj), HOST_METHOD(LoadFromString), HOST_METHOD(SaveToString),
      HOST_METHOD(ClearCharAttr), HOST_METHOD(AppendChild), HOST_METHOD(AppendNext), HOST_METHOD(GetParType),
      HOST_METHOD(SetParType), HOST_METHOD(GetAllText), HOST_METHOD(GetSubText), HOST_METHOD(ReplaceText),
      HOST_METHOD(InsertNewObject), HOST_METHOD(HasText), HOST_METHOD(Get_IsHidden),
      HOST_METHOD(Set_IsHidden), HOST_METHOD(ReplaceCharAttr), HOST_METHOD(Get_ParCSS),
      HOST_METHOD(Set_ParCSS), HOST_METHOD(Get_IsProtected), HOST_METHOD(Set_IsProtected),
      HOST_METHOD(Get_IsColMerge), HOST_METHOD(Set_IsColMerge), HOST_METHOD(Get_IsRowMerge),
      HOST_METHOD(Set_IsRowMerge), HOST_METHOD(Get_IsHeaderRow), HOST_METHOD(Set_IsHeaderRow),
      HOST_METHOD(Get_IsFooterRow), HOST_METHOD(Set_IsFooterRow), HOST_METHOD(ConvertFontnameToIndex),
      HOST_METHOD(ConvertColorToIndex), HOST_METHOD(ConvertTextToValue), HOST_METHOD(ConvertIndexToFontname),
      HOST_METHOD(ConvertIndexToColor), HOST_METHOD(ConvertIndexToText), HOST_METHOD(SelectNextPar),
      HOST_METHOD(SelectNextParGlobal), HOST_METHOD(SelectPrevPar), HOST_METHOD(SelectChildPar),
      HOST_METHOD(SelectParentPar), HOST_METHOD(SelectFirstSibling), HOST_METHOD(SelectLastSibling),
      HOST_METHOD(SelectSiblingNr), HOST_METHOD(GetSiblingNr), HOST_METHOD(GetSiblingCount),
      HOST_METHOD(TabCount), HOST_METHOD(TabGet), HOST_METHOD(TabMove), HOST_METHOD(TabFind),
      HOST_METHOD(TabGetNext), HOST_METHOD(SelectFirstPar), HOST_METHOD(SelectLastPar),
      HOST_METHOD(SelectFirstParGlobal), HOST_METHOD(DuplicateEx), HOST_METHOD(SwapWithNextPar),
      HOST_METHOD(SwapWithPrevPar), HOST_METHOD(StartCPOffset), HOST_METHOD(WidthTwips),
      HOST_METHOD(HeightTwips), HOST_METHOD(GetCharFontAt), HOST_METHOD(GetCharSizeAt),
      HOST_METHOD(GetCharStyleAt), HOST_METHOD(GetCharColorAt), HOST_METHOD(GetCharBGColorAt)});
}

// The name sets of RandomCalls know a method by its name, not by its interface. SetProp and
// LoadFromFile stand in this list and in that of paragraphs, so within one instance a set treats
// both alike. A test that needs a difference has to use two instances.
inline void AddTextObjectMethods(RandomCalls& calls, std::function<IQXTextObj*()> object) {
  using Listed = IQXTextObj;
  // Other methods draw from the common texts, so a file could be named "two words" and appear
  // wherever the test runs. A name in this set gets scratchFile in about half of the calls and the
  // empty text in the rest. scratchFile is itself empty until the test sets it, which has to
  // happen before the calls if a file is to be written.
  calls.writesFiles.insert("Contents_SaveToFile");
  // When the last parameter points to something writable, it is filled with a marker before the
  // call, and the test fails if nothing else is there afterwards. None of the lists here enters a
  // name into readsResult, so a test has to do that for a method whose last argument may stay as
  // it is.
  calls.Add(object, {
      HOST_METHOD(_SetObjType), HOST_METHOD(MoveCursor), HOST_METHOD(Get_EmbeddedText),
      HOST_METHOD(Set_EmbeddedText), HOST_METHOD(Get_StyleName), HOST_METHOD(Set_StyleName),
      HOST_METHOD(Get_Name), HOST_METHOD(Set_Name), HOST_METHOD(Get_Command), HOST_METHOD(Set_Command),
      HOST_METHOD(LoadFromStream), HOST_METHOD(LoadFromFile), HOST_METHOD(Get_Width), HOST_METHOD(Set_Width),
      HOST_METHOD(Get_Height), HOST_METHOD(Set_Height), HOST_METHOD(Get_RelX), HOST_METHOD(Set_RelX),
      HOST_METHOD(Get_RelY), HOST_METHOD(Set_RelY), HOST_METHOD(Get_PositionMode),
      HOST_METHOD(Set_PositionMode), HOST_METHOD(Get_Wrap), HOST_METHOD(Set_Wrap), HOST_METHOD(Get_Frame),
      HOST_METHOD(Set_Frame), HOST_METHOD(Select), HOST_METHOD(Get_Params), HOST_METHOD(Set_Params),
      HOST_METHOD(Get_Mode), HOST_METHOD(Set_Mode), HOST_METHOD(Contents_Width), HOST_METHOD(Contents_Height),
      HOST_METHOD(Contents_Edit), HOST_METHOD(Contents_SaveToFile), HOST_METHOD(Get_Contents_Filename),
      HOST_METHOD(Set_Contents_Filename), HOST_METHOD(SetProp), HOST_METHOD(GetProp), HOST_METHOD(ScaleSize),
      HOST_METHOD(MoveToPage), HOST_METHOD(Clear), HOST_METHOD(GetPtr), HOST_METHOD(MakeEndTag),
      HOST_METHOD(SetPtr), HOST_METHOD(GetEmbText), HOST_METHOD(SetEmbText), HOST_METHOD(GetParentParPtr),
      HOST_METHOD(GetParentParPos), HOST_METHOD(Get_QXCSS), HOST_METHOD(Set_QXCSS), HOST_METHOD(Get_ObjType),
      HOST_METHOD(ShowHint), HOST_METHOD(Get_IntParam), HOST_METHOD(Set_IntParam), HOST_METHOD(DeleteObj),
      HOST_METHOD(GetContentsID), HOST_METHOD(SetContentsID), HOST_METHOD(SetFieldProp),
      HOST_METHOD(GetFieldProp), HOST_METHOD(ObjCommand), HOST_METHOD(Contents_LoadFromFile)});
}

// Run draws evenly from the entries of all lists together, not first an interface and then a
// method. Beside the long cursor list this short one gets few calls: 30 entries among 300 get
// about one in ten. An instance of its own gives it all of them.
inline void AddSpecialTextMethods(RandomCalls& calls, std::function<IQXCharacterAttr*()> object) {
  using Listed = IQXCharacterAttr;
  // The place in the list matters, since Run takes a random number modulo the count of entries: a
  // draw of 23 means entry 3 of 10, but entry 1 of 11. After a method is added, removed or moved,
  // a seed no longer repeats its earlier calls.
  calls.Add(object, {
      HOST_METHOD(Get_Hidden), HOST_METHOD(Set_Hidden), HOST_METHOD(Get_Bold), HOST_METHOD(Set_Bold),
      HOST_METHOD(Get_Italic), HOST_METHOD(Set_Italic), HOST_METHOD(Get_Underline),
      HOST_METHOD(Set_Underline), HOST_METHOD(Get_DoubleUnderline), HOST_METHOD(Set_DoubleUnderline),
      HOST_METHOD(Get_StrikeOut), HOST_METHOD(Set_StrikeOut), HOST_METHOD(Get_SuperScript),
      HOST_METHOD(Set_SuperScript), HOST_METHOD(Get_SubScript), HOST_METHOD(Set_SubScript),
      HOST_METHOD(Get_CodeTextColor), HOST_METHOD(Set_CodeTextColor), HOST_METHOD(Get_TextColor),
      HOST_METHOD(Set_TextColor), HOST_METHOD(Get_UnderlineColor), HOST_METHOD(Set_UnderlineColor),
      HOST_METHOD(Get_BackgroundColor), HOST_METHOD(Set_BackgroundColor), HOST_METHOD(Get_HotTextColor),
      HOST_METHOD(Set_HotTextColor), HOST_METHOD(Get_HotEffect), HOST_METHOD(Set_HotEffect),
      HOST_METHOD(SetCodeText)});
}

// RunEach keeps the order of the list, so there EndUpdate follows BeginUpdate at once. Run pairs
// nothing: it may call either one first, or several times. The same holds for DisableUndo and
// EnableUndo of the cursor, so a test cannot count on either state after Run.
inline void AddAttributeMethods(RandomCalls& calls, std::function<IQXAttrInterface*()> object) {
  using Listed = IQXAttrInterface;
  // Numbers come from the full mix here: of twenty draws about one is an extreme, one is from the
  // middle list, one lies from 0 to 179, nine from 0 to 3 and eight from -3 to 18. A WordBool is
  // true or false with equal chance instead.
  calls.Add(object, {
      HOST_METHOD(ColorToNr), HOST_METHOD(NrToColor), HOST_METHOD(GetStyles), HOST_METHOD(SetStyles),
      HOST_METHOD(IncludeStyles), HOST_METHOD(ExcludeStyles), HOST_METHOD(SetFontface),
      HOST_METHOD(GetFontface), HOST_METHOD(GetFontCharset), HOST_METHOD(SetFontCharSet),
      HOST_METHOD(GetCharWidth), HOST_METHOD(SetCharWidth), HOST_METHOD(SetFontSize),
      HOST_METHOD(GetFontSize), HOST_METHOD(SetColorNr), HOST_METHOD(SetColor), HOST_METHOD(GetColorNr),
      HOST_METHOD(GetColor), HOST_METHOD(SetBGColorNr), HOST_METHOD(SetBGColor), HOST_METHOD(GetBGColorNr),
      HOST_METHOD(GetBGColor), HOST_METHOD(GetTextLanguage), HOST_METHOD(SetTextLanguage),
      HOST_METHOD(GetUnderlineMode), HOST_METHOD(SetUnderlineMode), HOST_METHOD(SetUnderlineColorNr),
      HOST_METHOD(SetUnderlineColor), HOST_METHOD(GetUnderlineColorNr), HOST_METHOD(GetUnderlineColor),
      HOST_METHOD(GetCharStyleSheetName), HOST_METHOD(SetCharStyleSheetName), HOST_METHOD(GetQXCSS),
      HOST_METHOD(SetQXCSS), HOST_METHOD(AttrSet), HOST_METHOD(AttrGet), HOST_METHOD(Clear),
      HOST_METHOD(BeginUpdate), HOST_METHOD(EndUpdate), HOST_METHOD(AttrDel), HOST_METHOD(Get_CharAttrIndex),
      HOST_METHOD(Set_CharAttrIndex), HOST_METHOD(ToggleStyle)});
}
// clang-format on

}  // namespace vexa
