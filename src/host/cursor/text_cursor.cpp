// Where the cursor is, what is selected, markers, references and the state of editing.
#include "host/cursor/text_cursor.h"

#include <algorithm>

#include "editor/objects/editor_change.h"
#include "host/paragraph/tree_edits.h"
#include "wordproc/core/cursor/text_marker.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"
#include "wordproc/core/tables/cell_text.h"
#include "wordproc/core/textobjects/object_blocks.h"

namespace vexa {
namespace {

// The text of a note, text box or header that was taken back is kept for redo.
bool IsShown(const TQXRTFDataCollectionBase& document, const TQXRTFDataBlock& text) {
  if (text.Kind() != qxIsFootnote && text.Kind() != qxIsOwnerSelected) return text.Kind() != qxIsDeleted;
  return bool(FindObjectFrom({document.FirstPar(), 0}, true, [&](const TQXTextObj& object, TextPlace) {
    return object.ObjType() == qxobjFootnote ? text.Kind() == qxIsFootnote && object.Name() == text.Name()
                                             : QXTextObjUsesDataBlock(&object, &text);
  }));
}

}  // namespace

int32_t TQXTextCursor::Pin(TQXTextObj* object) {
  currObj_.SetThisObj(object);
  return ReferenceOf(object);
}

bool TQXTextCursor::GoTo(TParagraph* par) {
  if (par) PlaceCaret(*par, 0);
  return par != nullptr;
}

bool TQXTextCursor::GoToCell(TParagraph* cell) {
  return GoTo(cell ? &FirstLineOf(*cell) : nullptr);
}

bool TQXTextCursor::InThisText(const TParagraph* par) const {
  return par && par->Document() == &Document() && StandsInText(*par);
}

// ---- Positions ----

Status TQXTextCursor::Get_CPPosition(int32_t* value) {
  return Read(value, [&] { return editor_.CPPosition(); });
}

Status TQXTextCursor::Set_CPPosition(int32_t value) {
  return Move([&] { editor_.SetCPPosition(value); });
}

Status TQXTextCursor::Get_CPParNr(int32_t* value) {
  return Read(value, [&] { return editor_.CPParNr(); });
}

Status TQXTextCursor::Set_CPParNr(int32_t value) {
  return Move([&] { editor_.SetCPParNr(value); });
}

Status TQXTextCursor::Get_CPPageNr(int32_t* value) {
  return Read(value, [&] { return editor_.CPPage(); });
}

Status TQXTextCursor::Set_CPPageNr(int32_t value) {
  return Move([&] { editor_.SetCPPage(value); });
}

Status TQXTextCursor::Get_CPLineNr(int32_t* value) {
  return Read(value, [&] { return editor_.CPLineNrLog(); });
}

Status TQXTextCursor::Set_CPLineNr(int32_t /*value*/) {
  return kStatusOk;
}

Status TQXTextCursor::Get_CPPosInPar(int32_t* value) {
  return Read(value, [&] { return Cursor().ActivePosInPar(); });
}

Status TQXTextCursor::Set_CPPosInPar(int32_t value) {
  return Move([&] {
    if (TParagraph* par = editor_.ActiveParagraph())
      Cursor().MoveTo(par, std::clamp(value, 0, par->CharCount()));
  });
}

Status TQXTextCursor::Get_CPPosInLine(int32_t* value) {
  return Read(value, [&] { return editor_.CPColNr(); });
}

Status TQXTextCursor::Set_CPPosInLine(int32_t value) {
  return Move([&] { editor_.SetCPColNr(value); });
}

Status TQXTextCursor::Get_CPTableRowNr(int32_t* value) {
  return Read(value, [&] { return editor_.TableRowNumber(); });
}

Status TQXTextCursor::Set_CPTableRowNr(int32_t value) {
  return Move([&] {
    editor_.SetTableRowNumber(value);
    if (editor_.TableRowNumber() == value) GoToCell(editor_.TableCell());
  });
}

Status TQXTextCursor::Get_CPTableColNr(int32_t* value) {
  return Read(value, [&] { return editor_.TableColNumber(); });
}

Status TQXTextCursor::Set_CPTableColNr(int32_t value) {
  return Move([&] {
    editor_.SetTableColNumber(value);
    if (editor_.TableColNumber() == value) GoToCell(editor_.TableCell());
  });
}

Status TQXTextCursor::Get_CPPageLineNr(int32_t* value) {
  return Read(value, [&] { return editor_.CPPageLineNr(); });
}

Status TQXTextCursor::Get_PageCount(int32_t* value) {
  return Read(value, [&] { return editor_.PageCount(); });
}

Status TQXTextCursor::GotoStart() {
  return Move([&] { editor_.SetCPPosition(0); });
}

// The cells of a row that the host is still writing are the end for it.
void TQXTextCursor::NoteTextEnd() {
  const bool inOpenRow = open_.inRow && open_.row.Get() && open_.row.Get() == editor_.TableRow();
  if (!inOpenRow) StandBehindTable(Cursor());
}

Status TQXTextCursor::GotoEnd() {
  return Move([&] {
    editor_.SetCPPosition(INT32_MAX);
    NoteTextEnd();
  });
}

Status TQXTextCursor::ScrollToCP() {
  return Read([&] {
    if (TParagraph* par = editor_.ActiveParagraph())
      editor_.ScrollLinePos(par, Cursor().ActivePosInPar(), false);
  });
}

// ---- The selection ----

Status TQXTextCursor::SelectText(int32_t fromPos, int32_t toPos) {
  return Move([&] {
    const int start = std::max(std::min(fromPos, toPos), 0), end = std::max({fromPos, toPos, 0});
    editor_.CheckHasBody();
    Cursor().host.cells.clear();  // unlike a search, this means another selection
    if (start == end)
      editor_.SetCPPosition(start);
    else
      editor_.SetSelPosLen(start, end - start, true);
  });
}

Status TQXTextCursor::SelectParagraph() {
  return Read([&] { editor_.SelectParagraph(); });
}

Status TQXTextCursor::SelectLine() {
  return Read([&] { editor_.SelectLine(); });
}

Status TQXTextCursor::SelectTableRow() {
  return Read([&] { editor_.SelectThisRow(); });
}

Status TQXTextCursor::SelectTableColumn() {
  return Read([&] { editor_.SelectThisColumn(); });
}

Status TQXTextCursor::SelectTable() {
  return Read([&] { editor_.SelectThisTable(); });
}

Status TQXTextCursor::SelectCell(WordBool add) {
  return Read([&] {
    if (add) SelectPassedCells(Cursor());
    editor_.SelectCell(nullptr, add);
  });
}

Status TQXTextCursor::SelectAll() {
  return Read([&] { editor_.SelectAll(); });
}

Status TQXTextCursor::HideSelection() {
  return Move([] {});
}

Status TQXTextCursor::Get_IsSelected(WordBool* value) {
  return Read(value, [&] { return editor_.IsSelected(); });
}

Status TQXTextCursor::Get_SelStart(int32_t* value) {
  return Read(value, [&] { return editor_.SelStart(); });
}

Status TQXTextCursor::Set_SelStart(int32_t value) {
  return Move([&] { editor_.SetSelStart(value); });
}

Status TQXTextCursor::Get_SelLength(int32_t* value) {
  return Read(value, [&] { return editor_.SelLength(); });
}

Status TQXTextCursor::Set_SelLength(int32_t value) {
  return Read([&] { editor_.SetSelLength(value); });
}

// ---- Markers ----

Status TQXTextCursor::MarkerDrop(int32_t mode, int32_t* marker) {
  return Read(marker, [&] {
    editor_.CheckHasBody();
    switch (mode) {
      case kMarkCursor: return Cursor().DropMarker();
      case kMarkSelectionStart: return Cursor().DropMarkerAtSelStart();
      case kMarkSelectionEnd: return Cursor().DropMarkerAtSelEnd();
      default: return -1;
    }
  });
}

Status TQXTextCursor::MarkerCollect(int32_t marker) {
  return Read([&] {
    if (marker > 0) Cursor().CollectMarker(marker);
  });
}

Status TQXTextCursor::MarkerCollectAll() {
  return Read([&] { Cursor().CollectAllMarker(); });
}

Status TQXTextCursor::MarkerGoto(WordBool collect, int32_t marker) {
  return Move([&] { Cursor().GotoMarker(collect, marker); });
}

Status TQXTextCursor::MarkerSelect(int32_t fromMarker, int32_t toMarker) {
  return Read([&] { Cursor().SelectMarker(fromMarker, toMarker); });
}

Status TQXTextCursor::MarkerCPPosition(int32_t /*marker*/) {
  return kStatusOk;
}

// ---- References ----

Status TQXTextCursor::Get_CPParPtr(int64_t* value) {
  return Read(value, [&] { return ReferenceOf(editor_.ActiveParagraph()); });
}

Status TQXTextCursor::Set_CPParPtr(int64_t value) {
  return Move([&] {
    if (TParagraph* par = ParagraphOfReference(value, &Document())) Cursor().MoveTo(par, 0);
  });
}

Status TQXTextCursor::Get_CPObjPtr(int64_t* value) {
  return Read(value, [&] { return editor_.CPObj() ? Pin(editor_.CPObj()) : 0; });
}

Status TQXTextCursor::Set_CPObjPtr(int64_t value) {
  return Move([&] {
    TQXTextObj* object = TextObjectOfReference(value, &Document());
    if (object) Cursor().SetObjAtCP(object);
    Pin(object);
  });
}

Status TQXTextCursor::Get_CPStylePtr(int64_t* value) {
  return Read(value, [&] { return editor_.ActivePar()->Style(); });
}

Status TQXTextCursor::Set_CPStylePtr(int64_t value) {
  return Edit([&] {
    const auto id = static_cast<int32_t>(value);
    if (id != 0 && !editor_.RTFProps()->ParStyles().GetStyle(id)) return;
    editor_.ActivePar()->ASetBaseStyle(id);
    editor_.ActivePar()->MarkStale();
  });
}

Status TQXTextCursor::Get_CPTablePtr(int64_t* value) {
  return Read(value, [&] { return ReferenceOf(TableAtCursor()); });
}

Status TQXTextCursor::Get_CPRowPtr(int64_t* value) {
  return Read(value, [&] { return ReferenceOf(editor_.TableRow()); });
}

Status TQXTextCursor::Get_CPCellPtr(int64_t* value) {
  return Read(value, [&] { return ReferenceOf(editor_.TableCell()); });
}

// ---- The state of editing ----

Status TQXTextCursor::CheckState(int32_t id, WordBool* holds) {
  return Read(holds, [&] {
    const bool modified = editor_.Modified();
    switch (id) {
      case kStateSelected: return editor_.IsSelected();
      case kStateInTable: return editor_.InTable();
      case kStateEmpty: return editor_.IsEmpty();
      case kStateFirstLine: return editor_.IsFirstLine();
      case kStateLastLine: return editor_.IsLastLine();
      case kStateCanUndo: return editor_.CanUndo();
      case kStateCanRedo: return editor_.CanRedo();
      case kStateCanChange: return editor_.Changing();
      case kStateModified: return modified;
      case kStateModifiedAndReset: editor_.SetModified(false); return modified;
      case kStateModifiedAndSet: editor_.ChangeApplied(); return modified;
      case kStateCellsSelected: return editor_.IsSelected() && Cursor().ParBlockCount() > 0;
      default: return false;
    }
  });
}

Status TQXTextCursor::DisableProtection() {
  return Read([&] {
    ++protectionOff_;
    editor_.Memo()->DisableProtection();
  });
}

Status TQXTextCursor::EnabledProtection() {
  return Read([&] {
    if (protectionOff_ == 0) return;
    --protectionOff_;
    editor_.Memo()->EnableProtection();
  });
}

Status TQXTextCursor::DisableUndo() {
  return Read([&] {
    ++undoOff_;
    Document().UndoDisable();
  });
}

Status TQXTextCursor::EnableUndo() {
  return Read([&] {
    if (undoOff_ == 0) return;
    --undoOff_;
    Document().UndoEnable();
  });
}

// What is taken back may stand in another text than the host is in.
bool TQXTextCursor::StayInText(const std::function<bool()>& change) {
  TQXRTFDataBlock* text = Cursor().RTFData();
  const TextMarker place(Cursor(), Cursor().Place());
  const bool done = change();
  if (text && Cursor().RTFData() != text && Document().Verify(text) && place.Place() &&
      IsShown(Document(), *text))
    Cursor().MoveTo(place.Place());
  return done;
}

Status TQXTextCursor::Undo(WordBool* done) {
  return Load(done, [&] { return StayInText([&] { return editor_.Undo(); }); });
}

Status TQXTextCursor::Redo(WordBool* done) {
  return Load(done, [&] { return StayInText([&] { return editor_.Redo(); }); });
}

Status TQXTextCursor::UndoClear() {
  return Read([&] { editor_.UndoClear(); });
}

}  // namespace vexa
