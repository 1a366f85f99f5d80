/*
 * Prepares the cursor, the selection and the undo step for a host's call, and puts them in order
 * after it. The constructors do the first part and the destructors the second, so each object must
 * span the whole call. What has to last from one call to the next is kept in cursor.host, mostly
 * as paragraph ids, since a paragraph may be deleted in between. The classes hold their HostStep
 * as first member: it is destroyed last, so the work of their destructors still belongs to the
 * same undo step.
 */
#include "wordproc/core/interfaces/host_call.h"

#include <algorithm>
#include <utility>

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/busy_text.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {

namespace {

// While BusyText holds the document there is no cursor to be had, and the classes below then leave
// cursor and selection alone.
TQXRTFDataCursor* CursorOfText(const TQXRTFDataCollectionBase* document) {
  return document && !BusyText::Holds(document) ? document->Cursor() : nullptr;
}

// Word processors demand it at the end of a text, and often hide it or make it one point high.
bool IsLineBehindTable(const TParagraph& par) {
  const TParagraph* before = par.PrevPar();
  return par.IsEmpty() && !par.Next() && before && before->ParagraphType() == qxIsTable &&
         par.Document()->state.isLoaded;
}

// Whether words that come into that line are seen, as it is.
bool ShowsWords(const TParagraph& line) {
  constexpr int kLeastSize = 400, kLeastHeight = 80;  // four points
  const TQXRTFProps& props = *line.RTFProps();
  const TQXCharAttr look = WholeLook(props.Attributes().GetCharAttr(line.LoadedCharAttr()), line);
  // Negative twips are an exact height, so only those give a positive number here. Twips of -20
  // give 20, which is below 80 and hides the words; twips of 240 give -240 and pass.
  const int colour = look.Value(attr::CharColor), height = -LineSpacingOf(line).twips;
  return !IsOutOfSight(line) && !look.StylesOn().Has(afsHidden) &&
         look.GetDef(attr::CharFontSize, kLeastSize) >= kLeastSize &&
         (height <= 0 || height >= kLeastHeight) &&
         (colour == 0 || !IsLightAsPaper(props.GetColorTable(colour)) || GroundOf(line) != kNoColour);
}

// Typing there would go into the first cell.
void LeaveBareTable(TQXRTFDataCursor& cursor) {
  TParagraph* table = cursor.ActiveParagraph();
  if (!table || !table->IsTable()) return;
  // From a row the new paragraph must go behind the whole table, not between two rows.
  if (table->ParagraphType() == qxIsTableRow && table->ParentTable()) table = table->ParentTable();
  TParagraph* behind = table->SetNextPar(TParagraph::Create(table->RTFData()));
  // The paragraph exists already when undo is saved, because undoing this step means deleting it.
  if (RecordsHostEdits(cursor.DataCollection()))
    cursor.DataCollection().UndoBufferSaveTo(behind, qxuDeletePar, qxutInput);
  behind->MarkStale();
  cursor.MoveTo(behind, 0);
}

}  // namespace

void StandBehindTable(TQXRTFDataCursor& cursor) {
  const TParagraph* par = cursor.IsSelected() ? nullptr : cursor.ActiveParagraph();
  // The first level is asked, so a cell of a nested table counts as well. An id of 0 says that the
  // cursor does not stand there.
  const bool stands = par && (par->FirstLevelPar()->IsTable() || IsLineBehindTable(*par));
  cursor.host.endOfTable = stands ? par->IDPTR() : 0;
}

bool StandsBehindTable(const TQXRTFDataCursor& cursor) {
  const TParagraph* par = cursor.IsSelected() ? nullptr : cursor.ActiveParagraph();
  // Comparing ids makes the answer false as soon as the cursor is in another paragraph, even if
  // nobody has reset the mark.
  return par && par->IDPTR() == cursor.host.endOfTable;
}

bool StandsInLineForWords(const TQXRTFDataCursor& cursor) {
  const TParagraph* par = cursor.IsSelected() ? nullptr : cursor.ActiveParagraph();
  return par && IsLineBehindTable(*par) && ShowsWords(*par);
}

bool LeaveTableAtEnd(TQXRTFDataCursor& cursor) {
  // This must be asked before the mark is cleared in the next line, since the mark is what it
  // compares with.
  const bool stands = StandsBehindTable(cursor);
  cursor.host.endOfTable = 0;
  if (!stands) return false;
  cursor.SetPlace({cursor.ActiveParagraph()->FirstLevelPar(), 0});
  if (!StandsInLineForWords(cursor)) cursor.GoOnFromLastWords();
  return cursor.ActiveParagraph()->IsTable();
}

std::u16string_view TypedBehindTable(const TQXRTFDataCursor& cursor, std::u16string_view text) {
  // One return at most is dropped: "\r\nAbc" becomes "Abc", but "\r\rAbc" becomes "\rAbc". The
  // result points into the caller's text.
  if (cursor.host.endOfTable != 0 && text.starts_with(u'\r'))
    text.remove_prefix(text.starts_with(u"\r\n") ? 2 : 1);
  return text;
}

HostStyles::HostStyles(const TQXRTFDataCollectionBase* document)
    : styles_(document && document->RTFProps() ? &document->RTFProps()->ParStyles() : nullptr),
      outer_(styles_ ? styles_->SetScope(document->DocumentBit()) : 0) {}

HostStyles::~HostStyles() {
  if (styles_) styles_->SetScope(outer_);
}

bool RecordsHostEdits(const TQXRTFDataCollectionBase& document) {
  // The document must have a cursor, which is not tested here.
  return document.Cursor()->RecordsUndo() && !BusyText::Holds(&document);
}

void RememberBodyPosition(TQXRTFDataCursor& cursor) {
  if (cursor.ActiveParagraph() && cursor.RTFData()->Kind() == qxIsBody)
    cursor.host.bodyPosition = cursor.Position();
}

HostStep::HostStep(TQXRTFDataCollectionBase* document, TQXRTFDataBlock* block)
    : document_(document && RecordsHostEdits(*document) ? document : nullptr), block_(block) {
  if (!document_) return;
  step_.emplace(*document_);
  if (!block_) return;
  wasOn_ = block_->ActivateUNDO();
  block_->SetActivateUNDO(true);
}

HostStep::~HostStep() {
  // The call may have deleted the block, so the document is asked before the pointer is used.
  if (document_ && block_ && document_->Verify(block_)) block_->SetActivateUNDO(wasOn_);
}

HostMove::HostMove(TQXRTFDataCollectionBase* document) {
  TQXRTFDataCursor* cursor = CursorOfText(document);
  if (!cursor) return;
  cursor->host.filledParagraph = 0;
  cursor->host.endOfTable = 0;
  if (!cursor->IsSelected()) {
    cursor->SetSelectText(false);
    return;
  }
  // The cells must be noted before the selection is hidden, as they are read from it.
  RememberSelectedCells(*cursor);
  cursor->HideSelection();
}

void RememberSelectedCells(TQXRTFDataCursor& cursor) {
  const std::vector<TParagraph*> cells = cursor.GetSelectedCells();
  // Without selected cells the earlier list stays, so several moves in a row do not lose it.
  if (cells.empty()) return;
  cursor.host.cells.clear();
  for (const TParagraph* cell : cells) cursor.host.cells.push_back(cell->IDPTR());
}

void SelectPassedCells(TQXRTFDataCursor& cursor) {
  const TParagraph* table = cursor.ActiveParagraph() ? cursor.ActiveParagraph()->ParentTable() : nullptr;
  // Cells that are selected now take precedence over the remembered ones.
  if (!table || cursor.host.cells.empty() || !cursor.GetSelectedCells().empty()) return;
  ForEachCell(*table, [&](TParagraph& cell) {
    // Remembered cells that are gone or in another table simply find no match. Each match is added
    // to the selection instead of replacing it.
    if (std::ranges::count(cursor.host.cells, cell.IDPTR()))
      cursor.SelectCell(&cell, {.continueSelection = true});
  });
}

HostInput::HostInput(TQXRTFDataCollectionBase* document, TQXRTFDataBlock* block, Needs needs)
    : step_(document, block), cursor_(CursorOfText(document)) {
  if (!cursor_) return;
  cursor_->host.cells.clear();
  // A selection that was marked already is only hidden, so that the input does not replace it.
  if (cursor_->host.selectionIsDone) cursor_->HideSelection();
  if (needs == Needs::Nothing) return;
  // The order matters: this step may put the cursor on the table itself, and the next one then
  // makes a paragraph behind it. The mark, cleared on the way, is set again for that paragraph, so
  // that TypedBehindTable can drop a leading return.
  const bool endsText = LeaveTableAtEnd(*cursor_);
  LeaveBareTable(*cursor_);
  if (endsText) cursor_->host.endOfTable = cursor_->ActiveParagraph()->IDPTR();
}

HostInput::~HostInput() {
  if (!cursor_) return;
  cursor_->host.filledParagraph = 0;
  cursor_->host.endOfTable = 0;
}

TParagraph* SelectedPlaceholder(const TQXRTFDataCursor& cursor) {
  const auto [start, end] = cursor.IsSelected() ? cursor.Selection() : TextSpan();
  // The selection must lie in one paragraph with exactly this text, directly inside a report
  // group. The same text elsewhere is ordinary text.
  const bool found = start.par && start.par == end.par && start.par->CharItem() == kGroupPlaceholder &&
                     start.par->ParentPar() && start.par->ParentPar()->ParagraphType() == qxIsReportGroup;
  return found ? start.par : nullptr;
}

HostAddition::HostAddition(TQXRTFDataCollectionBase* document, TQXRTFDataBlock* block)
    : step_(document, block), cursor_(CursorOfText(document)) {
  // The placeholder is recognised by the selection, so it must be looked up before HostMove ends
  // that.
  TParagraph* placeholder = cursor_ ? SelectedPlaceholder(*cursor_) : nullptr;
  const uint32_t endOfTable = cursor_ ? cursor_->host.endOfTable : 0;
  const HostMove move(document);
  // HostMove clears the mark, but an addition still has to know that the cursor stands behind a
  // table.
  if (cursor_) cursor_->host.endOfTable = endOfTable;
  if (!placeholder) return;
  placeholder_ = placeholder->IDPTR();
  cursor_->SetPlace({placeholder, placeholder->CharCount()});
}

HostAddition::~HostAddition() noexcept(false) {
  if (placeholder_) end_.Do([&] { RemovePlaceholder(); });
}

void HostAddition::RemovePlaceholder() const {
  // The cursor may be deep inside what was added, such as in a cell of a new table. So each level
  // is tried, going outwards, until the placeholder is found beside it.
  for (const TParagraph* added = cursor_->ActiveParagraph(); added; added = added->ParentPar()) {
    // The cursor is still in the placeholder, so nothing has taken its place and it stays.
    if (added->IDPTR() == placeholder_) return;
    for (TParagraph* beside : {added->PrevPar(), added->NextPar()}) {
      if (!beside || beside->IDPTR() != placeholder_) continue;
      beside->DeleteParagraphWithUndo();
      return;
    }
  }
}

HostMark::HostMark(TQXRTFDataCollectionBase* document, TQXRTFDataBlock* block, Selection selection)
    : step_(document, block), cursor_(CursorOfText(document)) {
  if (!cursor_) return;
  cursor_->host.filledParagraph = 0;
  if (!cursor_->IsSelected()) LeaveBareTable(*cursor_);
  if (selection == Selection::Meant || !cursor_->IsSelected()) return;
  cells_ = cursor_->GetSelectedCells();
  passed_ = cursor_->Selection();
  // The place behind the selection is worked out while there still is one. For cells it is the end
  // of the last paragraph in the last cell.
  const TextPlace behind =
      cells_.empty() ? cursor_->GetBlockEnd() : EndOfParagraph(cells_.back()->LastInnerChild());
  cursor_->HideSelection();
  if (behind) cursor_->SetPlace(behind);
  // The id tells the destructor whether the caret is still in the paragraph where this left it.
  from_ = cursor_->ActiveParagraph() ? cursor_->ActiveParagraph()->IDPTR() : 0;
}

HostMark::~HostMark() noexcept(false) {
  if (cursor_) end_.Do([&] { BringBackSelection(); });
}

// Nothing was deleted, and what was put in stands behind it. Whoever has gone elsewhere has done with it.
void HostMark::BringBackSelection() const {
  TQXRTFDataCursor& cursor = *cursor_;
  const TextPlace caret = cursor.Place();
  if (passed_ && caret && caret.par->IDPTR() == from_ && !cursor.IsSelected()) {
    if (cells_.empty()) {
      cursor.SelectFromHere(passed_.start.par, passed_.start.pos);
      cursor.SelectToHere(passed_.end.par, passed_.end.pos, {.noAutoSelExtension = true});
      cursor.SetSelectText(false);
    }
    for (TParagraph* cell : cells_) cursor.SelectCell(cell, {.continueSelection = true});
    // Selecting moves away from the caret's place, so it is put back last and typing goes on
    // behind the mark.
    cursor.SetPlace(caret);
  }
  // This is set for either kind of selection. It makes the next HostInput hide the selection
  // instead of replacing it.
  cursor.host.selectionIsDone = cursor.IsSelected();
}

HostEdit::HostEdit(TQXRTFDataCollectionBase* document, TQXRTFDataBlock* block)
    : step_(document, block), cursor_(CursorOfText(document)) {
  if (!cursor_) return;
  // The former value is kept, so that an inner edit does not switch this off for the outer one.
  outer_ = std::exchange(cursor_->host.textLeads, true);
  const TParagraph* par = cursor_->ActivePosInPar() == 0 ? cursor_->ActiveParagraph() : nullptr;
  // Only a caret at the very start of a paragraph is noted, since text put in there can push it
  // along.
  if (par && !par->IsTable()) inFrontOf_ = par->IDPTR();
}

HostEdit::~HostEdit() {
  if (!cursor_) return;
  cursor_->host.textLeads = outer_;
  const TParagraph* par = cursor_->ActivePosInPar() > 0 ? cursor_->ActiveParagraph() : nullptr;
  // The caret began at 0 and is now further on in the same paragraph, so the call put text in
  // front of it. If it went from 0 to 5, the paragraph is marked as filled; in another paragraph
  // it is not.
  if (par && par->IDPTR() == inFrontOf_) cursor_->host.filledParagraph = inFrontOf_;
}

}  // namespace vexa
