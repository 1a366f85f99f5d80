// The editor's link for the text: where the cursor is, what is selected, writing, appending and clearing.
//
// Paragraphs are counted and walked in text order, in which tables, rows and cells are paragraphs too. A
// position counts the characters before it in the active text, and one for each paragraph end. Positions,
// paragraphs, lines and pages count from 0.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "editor/base/editor_options.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {

class TQXInplaceEditorList;

enum TQXFastAppendTextModeFlag : uint8_t {
  qxCreateNewPage,
  qxReuseLastPar,  // the next append replaces the last paragraph if it is empty
  qxCombineTableIfPossible,
};
using TQXFastAppendTextMode = Set<TQXFastAppendTextModeFlag>;

enum TQXInputSectionModeFlag : uint8_t { qxCreateParAtStartOfText, qxWithoutUNDO, qxStartNewPage };
using TQXInputSectionMode = Set<TQXInputSectionModeFlag>;

enum TQXNormalizeTextModeFlag : uint8_t {
  qxnormParIndents,
  qxnormParAttributes,
  qxnormParCharAttributes,
  qxnormParStyles,
  qxnormParTabstops,
  qxnormCharStyles,
  qxnormCharFontSize,
  qxnormCharFontName,
  qxnormCharColor,
  qxnormCharBGColor,
  qxnormCharAttrbutes,
};
using TQXNormalizeTextMode = Set<TQXNormalizeTextModeFlag>;

struct EditorClearing {
  StylesFate styles = StylesFate::AllGo;
  bool dontResetPageSize = false;
  bool resetWritingAttr = false;
};

class EditorText : public EditorOptions {
 public:
  // ---- Paragraphs and positions (position.cpp) ----

  TParagraph* ActiveParagraph();
  void SetActiveParagraph(TParagraph* par);  // checks and announces nothing
  virtual TParagraph* ActivePar();           // throws when there is none
  TParagraph* FirstPar();                    // of the displayed text
  void SetFirstPar(ParagraphPtr&& chain) { Memo()->SetFirstPar(std::move(chain)); }
  TParagraph* LastPar();  // of its top level
  TParagraph* ActiveFirstPar() const;
  TQXRTFSectionProps* ActiveSection();

  int CPPosition() const { return TextCursor()->Position(); }  // -1 while the cursor is in no text
  void SetCPPosition(int position);
  int CPParNr() const;
  void SetCPParNr(int number);
  int CPPosInPar() const { return TextCursor()->ActivePosInPar(); }
  void SetCPPosInPar(int pos);
  int CPLineNr();  // of the whole active text
  void SetCPLineNr(int line);
  virtual int CPLineNrLog();  // as the formatter has numbered the lines
  virtual int CPPageLineNr();
  int CPColNr();
  void SetCPColNr(int column);
  int CPPage();  // -1 while the cursor is in no paragraph
  void SetCPPage(int page);
  int CPPagenrAsDisplayed();  // the number that is printed on it
  void SetPositionXY(TQXPoint window) { Memo()->c_pos(window, false); }

  // The position of the last of so many characters that are no objects.
  int ConvertToCPPosition(int countOfChar, int countForCR) const;
  // Logical positions leave out the objects that take no room: the halves of fields, links and bookmarks.
  int GetLogCPPos() const;
  TextPlace GetLogParPos(int logicalPosition);  // nowhere behind the text
  int CPLogicalParagraphEnd();                  // in plain text, whose paragraphs an empty line separates

  // True when the cursor has moved.
  bool CPMoveNext() { return TextCursor()->CPMoveNext(); }
  bool CPMoveBack() { return TextCursor()->CPMoveBack(); }
  bool CPMoveDownLine();
  bool CPMoveUpLine();
  bool CPMoveDownPar() { return TextCursor()->MoveDownPar(); }
  bool CPMoveUpPar() { return TextCursor()->MoveUpPar(); }
  bool Bof() const;
  bool Eof() const;
  void GotoBody(bool lastLine = false);  // to the first or last line of the cursor's page

  // What the mouse is at; see TextCursor()->mouse.
  TParagraph* MouseSizePar() const;
  TParagraph* MouseSelectCell() const;
  TQXTextObj* TextObjectUnderMouse() const { return TextCursor()->mouse.textObjectUnderMouse; }

  // ---- The selection (selection.cpp) ----

  int SelStart();  // without a selection, the cursor's position
  void SetSelStart(int position);
  int SelLength() const { return TextCursor()->SelLength(); }
  void SetSelLength(int length);  // from the start that was read or written last
  void SetSelPosLen(int pos, int len, bool updateDisplay = false);
  std::optional<TQXRTFDataCursor::PosLen> GetSelPosLen() const { return TextCursor()->GetSelPosLen(); }
  TextSpan GetSelStartEnd() const;  // empty without a selection

  bool HideSelection();  // true when there was one
  // Deletes what is selected. Cells of a table are deleted only all together, or when they are cut, and
  // emptied when something takes their place.
  virtual ClearedText ClearSelection(SelectionClearing how = {});
  // What is put in the selection's place then replaces the table, not the text of its cells.
  bool IsWholeTableSelected() const;
  // Behind a load that replaced a table: a new table needs no paragraph of its own.
  void LeaveRoomOfTable();
  void SelectAll();
  void SelectParagraph(TParagraph* par = nullptr) { TextCursor()->SelectParagraph(par); }
  void SelectLine();
  void SelectWord();
  void SelectCell(TParagraph* cell = nullptr, bool add = false);  // adding a selected cell takes it out
  bool SelectPage(int page) { return SelectPages(page, page); }
  bool SelectPages(int startPage, int endPage);

  // ---- Writing at the cursor (input.cpp) ----

  // CR, CR LF, FF, TAB, BS and DEL act as their keys do. The text takes the place and the look of a
  // selection.
  void InputStringW(std::u16string_view text);
  void InputString(std::u16string_view text) { InputStringW(text); }
  void InputStringInt(int value);
  void DeleteChar(int count = 1);  // as the key does
  void GetCharAttr(TThreeState lock = tsIgnore) { TextCursor()->GetCharAttr(lock); }
  TParagraph* InputParagraph(int count = 1);  // returns the last new one
  TQXTextObj* InputNewObject(TQXTextObjType type, ObjectHalf half = ObjectHalf::Single,
                             uint32_t charAttr = 0);
  virtual TQXTextObj* InputObject(std::unique_ptr<TQXObject> object);
  TQXRTFSectionProps* InputSection(TQXRTFSectionPropsSelect select, TQXInputSectionMode mode = {});

  // ---- Appending another editor's text (append.cpp). The cursor ends behind it. ----

  TQXRTFSectionProps* AppendAsSection(EditorText& source, TQXAppendAsSectionOptions options = {});
  // These three throw when the source is this editor. The first returns the section, if one was asked for.
  TQXRTFSectionProps* FastAppendText(EditorText* source, bool asNewSection = false,
                                     TQXFastAppendTextMode mode = {});
  void FastAppendTextParID(EditorText* source, int id, bool protect);  // marks the copies
  void FastAppendTextWithParID(EditorText* source, int id);            // only the paragraphs with that mark
  bool FastAppendActiveLine(EditorText* source);                       // and moves the source's cursor on

  // ---- Reading (contents.cpp) ----

  // The low bytes of the active text with a CR behind each paragraph, as far as they fit before the
  // terminating zero. Returns the full length.
  int GetTextBuf(char* buffer, int size) const;
  int GetTextLen() const { return GetTextBuf(nullptr, 0); }
  int TextLength() const { return GetTextLen(); }
  std::u16string GetTextFast() const;  // with a CR between paragraphs
  TQXRtfStrings& Lines();
  // A pair is listed by its opening half.
  void TextObjectsGetList(TQXTextObjList& list, TQXTextObjTypes types, bool fromAllBlocks);
  // Adds to the list. A loop that names no block and no paragraph means all texts.
  void InplaceEditorGetList(TQXInplaceEditorList* list, const InplaceEditorLoop& loop);
  bool RecalcText(bool pars, bool fields);
  void NormalizeText(TQXNormalizeTextMode mode);  // takes kinds of attributes from the whole document

  // ---- Clearing, headers and footers (clearing.cpp) ----

  virtual void Clear() { ClearEx({}); }
  void ClearEx(EditorClearing how);
  virtual void ClearBody();
  void ClearHeaderFooter();
  void ClearSections();
  // Of the cursor's section, or for qxraOnGivenPageNr of its page; made when missing.
  TQXRTFDataBlock* HeaderText(TQXPagePropertyRange range) { return SpecialText(qxIsHeader, range); }
  TQXRTFDataBlock* FooterText(TQXPagePropertyRange range) { return SpecialText(qxIsFooter, range); }
  // These mean the text for the whole document, not that of the cursor's section. The source is an editor or
  // what a text block can be assigned; nullptr deletes the text.
  void AssignToHeader(TObject* source, TQXPagePropertyRange range) {
    AssignSpecialText(qxIsHeader, range, source);
  }
  void AssignToFooter(TObject* source, TQXPagePropertyRange range) {
    AssignSpecialText(qxIsFooter, range, source);
  }

  TQXClipboardOptionsEx clipboardOptionsEx;

 protected:
  using EditorOptions::EditorOptions;

  bool inCutToClipboard_ = false;

 private:
  void AssignSpecialText(TQXPagePropertyKind kind, TQXPagePropertyRange range, TObject* source);
  TQXRTFDataBlock* SpecialText(TQXPagePropertyKind kind, TQXPagePropertyRange range);
  void EndTableSizing();
  TParagraph* NewParagraphAtCursor();
  bool MayAppendFrom(EditorText* source);
  void AppendCopies(EditorText& source, const std::function<bool(const TParagraph&)>& wanted,
                    const std::function<void(TParagraph& copy)>& finish);
  bool AppendRowsToLastTable(const TParagraph& table);
  void FinishAppend();

  int selStart_ = 0;
};

}  // namespace vexa
