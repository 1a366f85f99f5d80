// One paragraph, table, row or cell, or one style. QueryInterface gives its IQXAttrInterface, whose character
// attributes reach all its text.
//
// An editor's current paragraph is always the one at the cursor, and moving it moves the cursor. It has a
// list mode, in which the changes marked (L) go to every listed paragraph; see SetProp. Without a paragraph
// or style methods do nothing and answer 0, or what they say. Lengths are twips, colours 0x00BBGGRR, and
// references those of IQXTextCursor. Properties read the own attribute, not an inherited one. A code is an
// IQXAttrInterface::Code, and an attribute index is what IQXAttrInterface::Get_CharAttrIndex gives.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXAttrInterface;
struct IQXTextObj;

struct IQXParInterface : IDispatch {
  static constexpr Guid kId{0x42, 0x83, 0xFE, 0x3F, 0xB7, 0xC9, 0x43, 0xA3,
                            0x8F, 0x24, 0xC2, 0xE3, 0x34, 0x5E, 0x7F, 0xB8};

  // Where new characters get their attributes from.
  enum AttrSource : int32_t {
    kAttrOfParagraph = -5,
    kAttrNone = -4,
    kAttrForTyping = -3,
    kAttrOfPlainText = -2,
    kAttrOfTextOrParagraph = -1,  // the second where there is no text
    kAttrOfTextOrPlainText = 0,
  };
  enum Type : int32_t { kStandardType = 0, kTableType = 6, kRowType = 7, kTextBoxType = 16 };
  enum Alignment : int32_t { kAlignLeft, kAlignCenter, kAlignRight, kAlignJustified };
  enum VertAlignment : int32_t { kAlignTop, kAlignMiddle, kAlignBottom };
  enum Border : int32_t {
    kBorderLeft = 1,
    kBorderTop = 2,
    kBorderRight = 4,
    kBorderBottom = 8,
    kAllBorders = 15
  };
  enum TabKind : int32_t { kTabLeft, kTabRight, kTabCenter, kTabDecimal, kTabBar };
  enum TabFill : int32_t {
    kFillNone,
    kFillDots,
    kFillMiddleDots,
    kFillHyphens,
    kFillLine,
    kFillThickHyphens,
    kFillEqualSigns,
    kFillArrow
  };
  static constexpr int32_t kTabAtRightMargin = 65535;
  static constexpr int32_t kMoveToCopy = 1;
  enum FileMode : int32_t {
    kFileNoIndents = 1,
    kFileNoShading = 2,
    kFileWritingAttr = 4,
    kFileAsChildren = 8
  };
  enum StringMode : int32_t {
    kStringNotAsChildren = 1,
    kStringNoIndents = 2,
    kStringNoShading = 4,
    kStringWritingAttr = 8
  };
  enum Relative : int32_t { kItsCell = 1, kItsRow, kItsTable, kCellRoundItsTable, kItsOuterTable };
  enum ListProp : int32_t {
    kListSelection = 1,  // 0 ends list mode; else bits of ListOption choose among the selected paragraphs
    kListCurrent = 2,    // adds the cursor's paragraph
  };
  enum ListOption : int32_t {
    kListOn = 1,
    kListTables = 2,
    kListRows = 4,
    kListOnlyParentsInside = 8,
    kListSiblingCells = 16,
    kListNotFirst = 32,
    kListNotEmptyLast = 64
  };
  enum Command : int32_t {
    kIsEmpty = 1,   // value: blanks are nothing; value2: so are objects, a bit for each kind from 1 on
    kRowHeight,     // value: a RowMeasure
    kSetRowHeight,  // value: the height; value2: bits of RowHeightBit
    kState,  // value: 1 sets, 0 clears, else reads; value2: 0 and 1 hidden, 2 to 5 free, 6 tabs protected
    kMoveToPosition,  // of the current paragraph; gives the offset
    kTrim,            // removes the blanks and tabs at both ends
    // The value is an attribute code << 24 | its value; codes 17 to 24 are the flags of characters.
    kFindRun,       // value2: the start; gives position << 16 | length
    kChangeRun,     // value2: start << 16 | count. Code 7 switches a style on, code 6 off
    kWindowPoint,   // in events. value: an offset; value2: 0 visible, 1 x, 2 y, 3 and 4 on the screen, else
                    // both
    kLineOfOffset,  // value2: an offset between two lines belongs to the first
    kLineOffset,    // these two: of the line whose number is the value
    kLineLength,
    kRead,           // value: a Fact
    kPutCursorHere,  // in events
  };
  enum RowMeasure : int32_t { kOwnRow, kLowestRow, kHighestRow, kAverageRow, kSumOfRows };
  enum RowHeightBit : int32_t {
    kHeightExact = 1,
    kHeightNoMinimum = 2,
    kHeightOfAllRows = 4,
    kHeightAdded = 8
  };
  enum Fact : int32_t {
    kFirstPageNr,
    kNumber,
    kNumberGroup,
    kSectionId,
    kLastPageNr,
    kLastY,
    kEndAttr,
    kLevel,
    kSiblingCount,
    kSiblingNr,
    kIsFirstText,
    kIsLastText,
    kHasChildren,
    kLeastCharHeight,
    kUniqueId,
    kCharsWithoutObjects
  };
  // The searches start at the top, or with a parameter behind this paragraph, and give 1 or 0.
  enum StrCommand : int32_t {
    kFontIndex = 1,  // these three give the index that stands for the text in attributes
    kTextIndex,
    kColorIndex,
    kSetName,
    kSetCellName,
    kSetCellCommand,
    kSetTableName,
    kSetParagraphName,
    kApplyStyle,  // made when missing. Own attributes give way: parameter 1 of characters, 2 of the paragraph
    kFindNameForText,  // moves as SelectFirstPar does
    kFindName,
    kFindText,
    kFindTextBox,
  };

  // Replaces the text. The attributes are an index or an AttrSource. (L)
  virtual Status SetText(const char16_t* text, int32_t attr) = 0;
  // Adds to its end. (L)
  virtual Status AppendText(const char16_t* text, int32_t attr) = 0;
  // Inserts into it. (L)
  virtual Status InsertText(int32_t pos, const char16_t* text, int32_t attr) = 0;
  // Deletes characters. (L)
  virtual Status DeleteChar(int32_t pos, int32_t count) = 0;
  // Sets an attribute of the paragraph or style itself. (L)
  virtual Status ParASet(int32_t code, int32_t value) = 0;
  // Reads one. The value stays as it is when there is none.
  virtual Status ParAGet(int32_t code, int32_t* value, WordBool* defined) = 0;
  // Removes one. (L)
  virtual Status ParADel(int32_t code) = 0;
  // The base style. (L)
  virtual Status Get_StyleName(char16_t** value) = 0;
  virtual Status Set_StyleName(const char16_t* value) = 0;
  // The name by which formulas know it. (L)
  virtual Status Get_CellName(char16_t** value) = 0;
  virtual Status Set_CellName(const char16_t* value) = 0;
  // Its formula. (L)
  virtual Status Get_CellCommand(char16_t** value) = 0;
  virtual Status Set_CellCommand(const char16_t* value) = 0;
  // Adds bits to an attribute. (L)
  virtual Status ParAAddBits(int32_t code, int32_t bits) = 0;
  // Takes bits from it. (L)
  virtual Status ParADelBits(int32_t code, int32_t bits) = 0;
  // Removes all tab stops. (L)
  virtual Status TabClear() = 0;
  // Adds or replaces a tab stop; see TabKind, TabFill and kTabAtRightMargin. (L)
  virtual Status TabAdd(int32_t pos, int32_t kind, int32_t fill, int32_t color) = 0;
  // Loads a file into the paragraph; see FileMode.
  virtual Status LoadFromFile(const char16_t* fileName, const char16_t* format, int32_t mode) = 0;
  // Adds the offset to an attribute, which becomes at least minValue. (L)
  virtual Status ParAInc(int32_t code, int32_t offset, int32_t minValue) = 0;
  // Removes a tab stop. (L)
  virtual Status TabDelete(int32_t pos) = 0;
  // Removes all attributes and tab stops of the paragraph or style itself. (L)
  virtual Status ParAClear(int32_t mode) = 0;
  // Copies the paragraph behind itself, or the style under a new name, and moves to the copy.
  virtual Status Duplicate() = 0;
  // Runs a Command; -1 when it does not apply.
  virtual Status ParCommand(int32_t command, int32_t value, int32_t value2, int32_t* result) = 0;
  // Joins the next paragraph to this one. A style is deleted.
  virtual Status DeleteParEnd() = 0;
  // Deletes the paragraph or style, and moves to the paragraph that takes its place.
  virtual Status DeleteParagraph() = 0;
  // All attributes as text. (L)
  virtual Status Get_ParQXCSS(char16_t** value) = 0;
  virtual Status Set_ParQXCSS(const char16_t* value) = 0;
  // Its text without objects. The number or bullet of a list comes first.
  virtual Status GetText(char16_t** text) = 0;
  // The number of characters; -1 without a paragraph.
  virtual Status Get_CharCount(int32_t* value) = 0;
  // One of them; 0 outside the text.
  virtual Status GetChar(int32_t index, char16_t* character) = 0;
  // Its attribute index, with its flags in the top byte. Index -1 is the paragraph's end.
  virtual Status GetCharAttr(int32_t index, int32_t* attr) = 0;
  // Sets the attribute index.
  virtual Status SetCharAttr(int32_t index, int32_t attr) = 0;
  // Replaces a character.
  virtual Status SetChar(int32_t index, char16_t character) = 0;
  // Runs a StrCommand; -1 when it does not apply.
  virtual Status ParStrCommand(int32_t command, int32_t param, const char16_t* text, int32_t* result) = 0;
  // An Alignment. (L)
  virtual Status Get_Alignment(int32_t* value) = 0;
  virtual Status Set_Alignment(int32_t value) = 0;
  // The indent of the first line. (L)
  virtual Status Get_IndentFirst(int32_t* value) = 0;
  virtual Status Set_IndentFirst(int32_t value) = 0;
  // The left indent. (L)
  virtual Status Get_IndentLeft(int32_t* value) = 0;
  virtual Status Set_IndentLeft(int32_t value) = 0;
  // The right indent. (L)
  virtual Status Get_IndentRight(int32_t* value) = 0;
  virtual Status Set_IndentRight(int32_t value) = 0;
  // The height of its lines in percent, in place of SpaceBetween; 0 for none. (L)
  virtual Status Get_LineHeight(int32_t* value) = 0;
  virtual Status Set_LineHeight(int32_t value) = 0;
  // How dark its background is, in percent. (L)
  virtual Status Get_ParShading(int32_t* value) = 0;
  virtual Status Set_ParShading(int32_t value) = 0;
  // The background; a negative one removes it. (L)
  virtual Status Get_ParColor(int32_t* value) = 0;
  virtual Status Set_ParColor(int32_t value) = 0;
  // The space above it. (L)
  virtual Status Get_SpaceBefore(int32_t* value) = 0;
  virtual Status Set_SpaceBefore(int32_t value) = 0;
  // The least height of a line, or below 0 the exact one, in place of LineHeight. (L)
  virtual Status Get_SpaceBetween(int32_t* value) = 0;
  virtual Status Set_SpaceBetween(int32_t value) = 0;
  // The space below it. (L)
  virtual Status Get_SpaceAfter(int32_t* value) = 0;
  virtual Status Set_SpaceAfter(int32_t value) = 0;
  // The sides that have a line; bits of Border. (L)
  virtual Status Get_Borders(int32_t* value) = 0;
  virtual Status Set_Borders(int32_t value) = 0;
  // In a cell: a VertAlignment. (L)
  virtual Status Get_AlignmentVert(int32_t* value) = 0;
  virtual Status Set_AlignmentVert(int32_t value) = 0;
  // Setting takes a kind of bullet or number, as IQXNumberStyle has it. Reading gives the value of attribute
  // 33 of the paragraph's numbering style: 24 and 19 for the two bullets, 1 for arabic numbers. (L)
  virtual Status Get_NumberMode(int32_t* value) = 0;
  virtual Status Set_NumberMode(int32_t value) = 0;
  // The level of outline numbering, 1 to 9; 0 ends all numbering. (L)
  virtual Status Get_NumberLevel(int32_t* value) = 0;
  virtual Status Set_NumberLevel(int32_t value) = 0;
  // The level in the table of contents and the PDF's bookmarks; 0 leaves it to the style. (L)
  virtual Status Get_TOCOutlineLevel(int32_t* value) = 0;
  virtual Status Set_TOCOutlineLevel(int32_t value) = 0;
  // The reference of the paragraph.
  virtual Status GetPtr(int64_t* paragraph) = 0;
  // Moves to the paragraph of a reference, or to a Relative.
  virtual Status SetPtr(int64_t paragraph, WordBool* found) = 0;
  // The reference of the first child.
  virtual Status GetPtrChild(int64_t* paragraph) = 0;
  // Of the parent.
  virtual Status GetPtrParent(int64_t* paragraph) = 0;
  // Of the next sibling.
  virtual Status GetPtrNext(int64_t* paragraph) = 0;
  // Of the previous sibling.
  virtual Status GetPtrPrev(int64_t* paragraph) = 0;
  // For kListSelection, whether list mode is on; else -1.
  virtual Status GetProp(int32_t id, int32_t* value) = 0;
  // Switches list mode; see ListProp.
  virtual Status SetProp(int32_t id, int32_t value) = 0;
  // The width of a cell or a table; 0 for all others.
  virtual Status Get_WidthTW(int32_t* value) = 0;
  // Whether it starts a page; in a table, its row.
  virtual Status Get_IsNewPage(WordBool* value) = 0;
  virtual Status Set_IsNewPage(WordBool value) = 0;
  // The attributes of one character, until the next call; null outside the text.
  virtual Status CharAttr(int32_t index, IQXAttrInterface** attributes) = 0;
  // The text object at a character, until the next call; null for none.
  virtual Status CharObj(int32_t index, IQXTextObj** object) = 0;
  // Loads a text into the paragraph; see StringMode.
  virtual Status LoadFromString(const char16_t* text, const char16_t* format, int32_t mode) = 0;
  // Writes it in a format.
  virtual Status SaveToString(const char16_t* format, WordBool childrenOnly, char16_t** text) = 0;
  // Removes the attributes of its characters and of those of its children. (L)
  virtual Status ClearCharAttr() = 0;
  // Adds a row to a table, a cell to a row, or else a paragraph. The interface stays.
  virtual Status AppendChild(int64_t* paragraph) = 0;
  // Adds a sibling of the same sort behind it, and moves there.
  virtual Status AppendNext(int64_t* paragraph) = 0;
  // A Type; -1 without a paragraph.
  virtual Status GetParType(int32_t* type) = 0;
  // Changes the Type. Tables keep their rows, and rows their cells.
  virtual Status SetParType(int32_t type) = 0;
  // Its text and that of all below it, with CR LF between.
  virtual Status GetAllText(WordBool withNumberText, char16_t** text) = 0;
  // A part of its text, with the characters of objects.
  virtual Status GetSubText(int32_t pos, int32_t length, char16_t** text) = 0;
  // Replaces a part.
  virtual Status ReplaceText(int32_t pos, int32_t length, const char16_t* text) = 0;
  // Inserts a text object of an IQXTextObj::Kind; with an opening object, the one that closes it. Gives its
  // reference.
  virtual Status InsertNewObject(int32_t pos, int32_t type, WordBool pairwise, int64_t openingObject,
                                 int32_t attr, const char16_t* name, const char16_t* source,
                                 int32_t* object) = 0;
  // Whether it or one below it holds the text.
  virtual Status HasText(const char16_t* text, WordBool matchCase, WordBool* found) = 0;
  // Whether it is hidden.
  virtual Status Get_IsHidden(WordBool* value) = 0;
  virtual Status Set_IsHidden(WordBool value) = 0;
  // Gives characters an attribute index.
  virtual Status ReplaceCharAttr(int32_t pos, int32_t count, int32_t attr) = 0;
  // The same as ParQXCSS, but never for the list.
  virtual Status Get_ParCSS(char16_t** value) = 0;
  virtual Status Set_ParCSS(const char16_t* value) = 0;
  // Whether it is protected against changes.
  virtual Status Get_IsProtected(WordBool* value) = 0;
  virtual Status Set_IsProtected(WordBool value) = 0;
  // Whether its cell is merged into the one on the left.
  virtual Status Get_IsColMerge(WordBool* value) = 0;
  virtual Status Set_IsColMerge(WordBool value) = 0;
  // Whether its cell is merged into the one above.
  virtual Status Get_IsRowMerge(WordBool* value) = 0;
  virtual Status Set_IsRowMerge(WordBool value) = 0;
  // Whether its row is repeated at the top of each page.
  virtual Status Get_IsHeaderRow(WordBool* value) = 0;
  virtual Status Set_IsHeaderRow(WordBool value) = 0;
  // Whether its row is repeated at the bottom.
  virtual Status Get_IsFooterRow(WordBool* value) = 0;
  virtual Status Set_IsFooterRow(WordBool value) = 0;
  // The value that stands for a font in attributes.
  virtual Status ConvertFontnameToIndex(const char16_t* name, int32_t* index) = 0;
  // For a colour.
  virtual Status ConvertColorToIndex(int32_t color, int32_t* index) = 0;
  // For a text.
  virtual Status ConvertTextToValue(const char16_t* text, int32_t* index) = 0;
  // The font of such a value.
  virtual Status ConvertIndexToFontname(int32_t index, char16_t** name) = 0;
  // The colour.
  virtual Status ConvertIndexToColor(int32_t index, int32_t* color) = 0;
  // The text.
  virtual Status ConvertIndexToText(int32_t index, char16_t** text) = 0;
  // Moves to the next sibling, or deep to the next paragraph of the text.
  virtual Status SelectNextPar(WordBool deep, WordBool* found) = 0;
  // The same, and on into the following text blocks.
  virtual Status SelectNextParGlobal(WordBool deep, WordBool* found) = 0;
  // Moves to the previous one.
  virtual Status SelectPrevPar(WordBool deep, WordBool* found) = 0;
  // To the first child.
  virtual Status SelectChildPar(WordBool* found) = 0;
  // To the parent.
  virtual Status SelectParentPar(WordBool* found) = 0;
  // To the first sibling.
  virtual Status SelectFirstSibling(WordBool* found) = 0;
  // To the last sibling.
  virtual Status SelectLastSibling(WordBool* found) = 0;
  // To the sibling of that number.
  virtual Status SelectSiblingNr(int32_t number, WordBool* found) = 0;
  // Its own number; -1 without a paragraph.
  virtual Status GetSiblingNr(int32_t* number) = 0;
  // The number of siblings, itself included.
  virtual Status GetSiblingCount(int32_t* count) = 0;
  // The number of tab stops; -1 without a target.
  virtual Status TabCount(int32_t* count) = 0;
  // Reads a tab stop. The result is -1 without a target, else 0.
  virtual Status TabGet(int32_t index, int32_t* pos, int32_t* kind, int32_t* color, int32_t* fill,
                        int32_t* result) = 0;
  // Moves a tab stop. (L)
  virtual Status TabMove(int32_t fromPos, int32_t toPos) = 0;
  // The index of the stop at a position, or -1.
  virtual Status TabFind(int32_t pos, int32_t* index) = 0;
  // Where a tab leads that is typed behind the position after, in a line that ends at until.
  virtual Status TabGetNext(int32_t after, int32_t until, int32_t* pos) = 0;
  // From now on the methods for text and structure mean the first paragraph of the text block, while those
  // for attributes stay where they were. An editor's current paragraph stays at the cursor: there only
  // Duplicate and DeleteParagraph mean the new one.
  virtual Status SelectFirstPar() = 0;
  // The same with the last one of the top level.
  virtual Status SelectLastPar() = 0;
  // The same with the first one of the document.
  virtual Status SelectFirstParGlobal() = 0;
  // Copies the paragraph; see kMoveToCopy.
  virtual Status DuplicateEx(int32_t withText, int32_t withChildren, int32_t asPrevious, int32_t flags) = 0;
  // Exchanges it with the next sibling.
  virtual Status SwapWithNextPar() = 0;
  // With the previous one.
  virtual Status SwapWithPrevPar() = 0;
  // The position of its start; -1 without a paragraph.
  virtual Status StartCPOffset(int32_t* position) = 0;
  // The same; -1 without a paragraph.
  virtual Status WidthTwips(int32_t* width) = 0;
  // The height as laid out. Only the current paragraph answers in twips, the others in layout units.
  virtual Status HeightTwips(int32_t* height) = 0;
  // The font of a character.
  virtual Status GetCharFontAt(int32_t pos, char16_t** name) = 0;
  // Its size, in hundredths of a point.
  virtual Status GetCharSizeAt(int32_t pos, int32_t* size) = 0;
  // Its styles, as IQXAttrInterface has them.
  virtual Status GetCharStyleAt(int32_t pos, int32_t* styles) = 0;
  // Its colour; 0x1FFFFFFF for none.
  virtual Status GetCharColorAt(int32_t pos, int32_t* color) = 0;
  // Its background.
  virtual Status GetCharBGColorAt(int32_t pos, int32_t* color) = 0;

 protected:
  ~IQXParInterface() = default;
};

}  // namespace vexa
