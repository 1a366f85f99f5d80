// The cursor of an editor as a host calls it. The place, the selection and the markers are the document's.
#pragma once

#include <functional>
#include <optional>

#include "host/editor/host_editor.h"
#include "host/textobject/object_interface.h"
#include "vexa/host/text_cursor.h"
#include "wordproc/core/interfaces/host_object.h"

namespace vexa {

class TQXTextCursor final : public HostObject<IQXTextCursor> {
 public:
  // It binds the editor's current object, and the one that methods hand out.
  TQXTextCursor(TQXDllRichText& editor, TQXCurrObjInterface& currObj, TQXCurrObjInterface& openObj)
      : editor_(editor), currObj_(currObj), openObj_(openObj) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXTextCursor"};

  Status InputText(WideArgument text) override;
  Status InputParagraph(int32_t mode, WideArgument styleName) override;
  Status InputObject(int32_t kind, WideArgument name, WideArgument command, int32_t mode,
                     int64_t* object) override;
  Status InputTable(int32_t width, WideArgument name) override;
  Status InputRowStart(int32_t rowMode) override;
  Status InputCell(WideArgument text, WideArgument styleName) override;
  Status InputRowEnd() override;
  Status InputTabstop(WordBool clear, int32_t position, int32_t kind, int32_t fill) override;
  Status InputFootnote(int32_t mode, WideArgument text, int64_t* object) override;
  Status InputTextbox(int32_t width, WideArgument text, int64_t* object) override;
  Status InputHyperlink(WideArgument url, WideArgument text, WordBool cursorInside, int64_t* object) override;
  Status InputBookmark(WideArgument name, WideArgument text, WordBool cursorInside, int64_t* object) override;
  Status InputSection(int32_t mode, IQXPageSize** pageSize) override;
  Status InputHeader(int32_t range, WideArgument name, WideArgument text) override;
  Status InputFooter(int32_t range, WideArgument name, WideArgument text) override;
  Status InputImage(WideArgument fileName, int32_t mode, int64_t* object) override;
  Status InputPicture(IUnknown* picture, int32_t width, int32_t height, int64_t* object) override;
  Status InputPictureStream(IUnknown* stream, WideArgument extension, int32_t width, int32_t height,
                            int64_t* object) override;
  Status InputField(WideArgument fieldName, WideArgument displayText, WordBool cursorInside,
                    int64_t* object) override;
  Status Get_CPPosition(int32_t* value) override;
  Status Set_CPPosition(int32_t value) override;
  Status Get_CPParNr(int32_t* value) override;
  Status Set_CPParNr(int32_t value) override;
  Status Get_CPPageNr(int32_t* value) override;
  Status Set_CPPageNr(int32_t value) override;
  Status Get_CPLineNr(int32_t* value) override;
  Status Set_CPLineNr(int32_t value) override;
  Status Get_CPPosInPar(int32_t* value) override;
  Status Set_CPPosInPar(int32_t value) override;
  Status Get_CPPosInLine(int32_t* value) override;
  Status Set_CPPosInLine(int32_t value) override;
  Status Get_CPTableRowNr(int32_t* value) override;
  Status Set_CPTableRowNr(int32_t value) override;
  Status Get_CPTableColNr(int32_t* value) override;
  Status Set_CPTableColNr(int32_t value) override;
  Status MoveToBookmark(WideArgument name, WordBool* found) override;
  Status MoveToTable(WideArgument name, WordBool* found) override;
  Status SelectText(int32_t fromPos, int32_t toPos) override;
  Status SelectParagraph() override;
  Status SelectLine() override;
  Status SelectTableRow() override;
  Status SelectTableColumn() override;
  Status SelectTable() override;
  Status SelectAll() override;
  Status HideSelection() override;
  Status CPMoveNext(WordBool* moved) override;
  Status CPMoveBack(WordBool* moved) override;
  Status Get_IsSelected(WordBool* value) override;
  Status CheckState(int32_t id, WordBool* holds) override;
  Status GotoBody() override;
  Status MarkerDrop(int32_t mode, int32_t* marker) override;
  Status MarkerCollect(int32_t marker) override;
  Status MarkerGoto(WordBool collect, int32_t marker) override;
  Status MarkerSelect(int32_t fromMarker, int32_t toMarker) override;
  Status MarkerCPPosition(int32_t marker) override;
  Status MarkerCollectAll() override;
  Status ReportInputBand(int32_t kind, WideArgument name) override;
  Status ReportInputGroup(WideArgument name, int32_t options) override;
  Status ReportConvertTable(WideArgument name) override;
  Status ReportConvertText(WideArgument name) override;
  Status CombineCellHorz(WordBool* done) override;
  Status CombineCellVert(WordBool* done) override;
  Status AddTable(WideArgument name, int32_t colCount, int32_t rowCount, WordBool borders,
                  int32_t cellEventTag, WordBool headerRow, WordBool footerRow) override;
  Status MovePosition(int32_t how, WordBool select) override;
  Status InputFieldObject(WideArgument name, WideArgument source, WideArgument params,
                          int64_t* object) override;
  Status FieldsFromTokens(WideArgument opening, WideArgument closing, WideArgument preText) override;
  Status Get_CPParPtr(int64_t* value) override;
  Status Set_CPParPtr(int64_t value) override;
  Status Get_CPObjPtr(int64_t* value) override;
  Status Set_CPObjPtr(int64_t value) override;
  Status Delete(int32_t count) override;
  Status InputPagebreak() override;
  Status Get_CPStylePtr(int64_t* value) override;
  Status Set_CPStylePtr(int64_t value) override;
  Status FindText(WideArgument text, WordBool fromStart, WordBool caseSensitive, WordBool moveCursorOnly,
                  WordBool wholeWord, WordBool* found) override;
  Status ReplaceText(WideArgument text, WideArgument newText, WordBool fromStart, WordBool caseSensitive,
                     WordBool wholeWord, WordBool replaceAll) override;
  Status WordCharAttr(WideArgument word, WordBool caseSensitive, WordBool displayedTextOnly,
                      int32_t charAttrIndex) override;
  Status WordHighlight(WideArgument word, WordBool caseSensitive, WordBool displayedTextOnly,
                       WordBool remove) override;
  Status WordEnum(WideArgument word, WordBool caseSensitive, WordBool displayedTextOnly, int32_t tag,
                  int32_t* count) override;
  Status Clear() override;
  Status GotoEnd() override;
  Status GotoStart() override;
  Status InputHTML(WideArgument html) override;
  Status InputString(WideArgument text, int32_t charAttrIndex) override;
  Status InputCustomHTML(WideArgument html, WideArgument params) override;
  Status InputCalculatedField(WideArgument formula, WideArgument params) override;
  Status AppendRow(WideArgument tableName, int32_t rowFromEnd, WordBool* done) override;
  Status InsertRow(WordBool before, WordBool* done) override;
  Status CPMoveNextCell(WordBool* moved) override;
  Status CPMovePrevCell(WordBool* moved) override;
  Status CPMoveNextRow(WordBool createRow, WordBool* moved) override;
  Status CPMovePrevRow(WordBool* moved) override;
  Status CPMoveNextTable(WordBool* moved) override;
  Status CPMovePrevTable(WordBool* moved) override;
  Status CPMoveAfterTable(WordBool create, WordBool* moved) override;
  Status CPMoveBeforeTable(WordBool create, WordBool* moved) override;
  Status CPMoveParentTable(WordBool* moved) override;
  Status CPMoveNextPar(WordBool create, WordBool* moved) override;
  Status CPMovePrevPar(WordBool* moved) override;
  Status CPMoveNextObject(int32_t kind, WordBool includeClosing, WordBool* found) override;
  Status CPMovePrevObject(int32_t kind, WordBool* found) override;
  Status DisableProtection() override;
  Status EnabledProtection() override;
  Status DisableUndo() override;
  Status EnableUndo() override;
  Status Undo(WordBool* done) override;
  Status Redo(WordBool* done) override;
  Status UndoClear() override;
  Status CPMoveToGroup(int64_t unused1, int64_t unused2, int64_t unused3, int64_t unused4,
                       WordBool* moved) override;
  Status CPMoveNextGroup(WordBool* moved) override;
  Status CPMoveNextBand(WordBool* moved) override;
  Status Get_CPTablePtr(int64_t* value) override;
  Status Get_CPRowPtr(int64_t* value) override;
  Status Get_CPCellPtr(int64_t* value) override;
  Status SetRowHeight(int32_t mode, int32_t minHeight, int32_t exactHeight, WordBool* done) override;
  Status SetColWidth(int32_t mode, int32_t width, WordBool percent, WordBool* done) override;
  Status SetTableLeftRight(int32_t left, int32_t right, int32_t width, int32_t widthPercent,
                           WordBool* done) override;
  Status TableClear(int32_t skipTop, int32_t skipBottom, int32_t maxRows, WordBool skipProtected,
                    WordBool onlyMergeFieldCells, int32_t firstCol, int32_t skipRightCols) override;
  Status TableDelete() override;
  Status SetParName(int64_t what, WideArgument name, WordBool* done) override;
  Status GetParName(int64_t what, char16_t** name) override;
  Status Get_PageCount(int32_t* value) override;
  Status Get_CPPageLineNr(int32_t* value) override;
  Status CPOpenObj(int32_t kind, IQXTextObj** object) override;
  Status ScrollToCP() override;
  Status InputEmbeddedData(WideArgument iconOrPicture, int32_t mode, WideArgument dataFile,
                           WideArgument params, int64_t unused, int64_t* object) override;
  Status MoveToObject(int32_t kind, WideArgument name, WordBool* found) override;
  Status MoveToField(WideArgument name, int32_t mode, int32_t options, WordBool* found) override;
  Status SetColumns(int32_t mode, int32_t value, int32_t* result) override;
  Status SelectCell(WordBool add) override;
  Status EnumOpenObj(int32_t kind, int32_t param, int32_t* count) override;
  Status ExitTable() override;
  Status TableSplit(WordBool above, WordBool* done) override;
  Status TableSort(int32_t skipFirst, int32_t skipLast, int32_t column, int32_t method,
                   WordBool* done) override;
  Status ASetCellProp(int32_t topRows, WordBool oddRows, WordBool evenRows, int32_t bottomRows,
                      int32_t firstCol, int32_t lastCol, int32_t code, int32_t value, int32_t mode) override;
  Status MergeCellHorz(int32_t count, WordBool* done) override;
  Status MergeCellVert(int32_t count, WordBool* done) override;
  Status ASetCellStyle(int32_t topRows, WordBool oddRows, WordBool evenRows, int32_t bottomRows,
                       int32_t firstCol, int32_t lastCol, WideArgument styleName, int32_t mode) override;
  Status ClearAllHeaders() override;
  Status ClearAllFooters() override;
  Status Get_SelStart(int32_t* value) override;
  Status Set_SelStart(int32_t value) override;
  Status Get_SelLength(int32_t* value) override;
  Status Set_SelLength(int32_t value) override;
  Status InputCode(int32_t options, WideArgument name, WideArgument command, int64_t* object) override;

 private:
  // The table that is being built row by row.
  struct OpenTable {
    Watched<TParagraph> table, row;
    bool borders = false;
    bool inRow = false;  // whose end is still to come
  };

  TQXRTFDataCollectionBase& Document() const { return *editor_.RTFData(); }
  TQXRTFDataCollectionBase* EditedDocument() const override { return &Document(); }
  TQXRTFDataCursor& Cursor() const { return *editor_.TextCursor(); }
  TQXRTFDataBlock* EditedText() const override { return Cursor().RTFData(); }
  // A move after which what is typed next looks like the text there.
  template <class Body>
  Status MoveAndReread(WordBool* moved, Body&& body) const noexcept {
    return Move(moved, [&] {
      const bool done = body();
      Reread();
      return done;
    });
  }
  int32_t Pin(TQXTextObj* object);                 // makes it the current object, and returns its reference
  bool GoTo(TParagraph* par);                      // to its start; false without one
  bool GoToCell(TParagraph* cell);                 // to its first line
  void Reread() const { Cursor().GetCharAttr(); }  // takes the attributes for typing from the text
  bool InThisText(const TParagraph* par) const;
  void NoteTextEnd();
  bool StayInText(const std::function<bool()>& change);

  TParagraph* ParagraphHere();
  TParagraph* NewParagraph(int mode);
  TQXTextObj* InputPair(TQXTextObjType type, std::u16string_view name, std::u16string_view source,
                        std::u16string_view text, bool cursorInside);
  void InputMarginText(TQXPagePropertyKind kind, int range, std::u16string_view name,
                       std::u16string_view text);
  void ReturnBehind(const TQXTextObj& mark);
  void EnterText(TQXRTFDataBlock& block);
  TQXTextObj* InsertSized(std::unique_ptr<TQXObject> image, int width, int height, int mode = 0);
  TQXTextObj* InputNamedField(std::u16string_view name, std::u16string_view source,
                              std::u16string_view params);
  bool GoToMergeField(std::u16string_view name, int mode, int options);
  bool GoToTextBox(std::u16string_view name, int mode, int options);
  bool GoToObject(int kind, bool back, bool includeClosing);
  // Also where the cursor stands on the table itself, as it does behind InputRowEnd.
  TParagraph* TableAtCursor() const;
  bool EnterCell(TParagraph* cell);
  bool GoToTable(bool back);
  bool GoBesideTables(bool back, bool create);
  TParagraph* CopyRow(TParagraph& row, bool withText, bool before = false);
  uint32_t TypingStart() const;
  void NoteTypedLines(uint32_t start);
  TParagraph* ParagraphToName(int64_t what) const;

  TQXDllRichText& editor_;
  TQXCurrObjInterface& currObj_;
  TQXCurrObjInterface& openObj_;
  OpenTable open_;
  Watched<TParagraph> lastMade_;
  std::optional<Watched<TQXTextObj>> passedField_;  // found by the last search, which went to its end
  std::optional<uint32_t> attrBeforeNote_;          // with which text goes on in the body
  bool afterAddTable_ = false;           // a section that the host starts now begins behind that table
  int protectionOff_ = 0, undoOff_ = 0;  // so that a host cannot end what it has not begun
};

}  // namespace vexa
