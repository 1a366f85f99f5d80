// What is selected, and selecting text directly.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/interfaces/selection_attr.h"

namespace vexa {

namespace {

// An unset place gives 0, so the line getters below can be asked without a selection.
int LineOfPlace(TextPlace place) {
  return place ? place.par->LineOfPos(place.pos) : 0;
}

int ColumnOfPlace(TextPlace place) {
  return place ? place.par->CPOfPos(place.pos) : 0;
}

// An unset place comes back unset, so the setters below cannot create a selection end that was not
// there.
TextPlace AtLine(TextPlace place, int line) {
  return place ? InsideText({place.par, place.par->LineOffset(line)}) : place;
}

TextPlace AtColumn(TextPlace place, int column) {
  return place ? InsideText({place.par, place.par->PosOfCP(place.pos, column)}) : place;
}

// The sum is formed in 64 bits and then clamped, so a length of INT32_MAX can stand for "to the
// end". For example, 10 + INT32_MAX gives INT32_MAX, and 3 + -10 gives 0.
int SaturatedSum(int a, int b) {
  return static_cast<int>(std::clamp<int64_t>(int64_t{a} + b, 0, INT32_MAX));
}

}  // namespace

// ---- Queries

bool TQXRTFDataCursor::IsSelected(bool ignoreNullLength) const {
  // Two equal ends still count as a selection unless ignoreNullLength is set. Selected cells count
  // whatever the ends are.
  return cellCount_ > 0 || (anchor_ && reach_ && !(ignoreNullLength && anchor_ == reach_));
}

TextSpan TQXRTFDataCursor::Selection() const {
  if (!anchor_ || !reach_) return {};
  // The anchor stays where the selection began and the reach moves, so going backwards leaves the
  // reach first in the text. reversed_ must match the two ends, or start and end come out swapped.
  return reversed_ ? TextSpan{reach_, anchor_} : TextSpan{anchor_, reach_};
}

TextPlace TQXRTFDataCursor::GetBlockStart() const {
  auto [start, end] = Selection();
  if (!start || !start.par->Has(paprIsTable) || end.par->ParentPar() == start.par) return start;
  // With cells selected, the start moves back over the preceding siblings that carry the mark, so
  // that the block covers them too.
  if (cellCount_ > 0) {
    while (start.par->PrevPar() && start.par->PrevPar()->Has(paprIsSelected))
      start = {start.par->PrevPar(), 0};
  } else if (start.pos == 0 && start.par != end.par && start.par->ColNr() == 0 && start.par->RowNr() == 0 &&
             start.par->ParentTable()) {
    // A selection that leaves the very first cell from its first position takes in the table
    // itself, so the block starts at the table's own paragraph.
    start.par = start.par->ParentTable();
  }
  return start;
}

// Only a cell selection is widened here. It runs on through the marked siblings behind the end and
// stops at the end of the last one.
TextPlace TQXRTFDataCursor::GetBlockEnd() const {
  TextPlace end = Selection().end;
  if (!end || cellCount_ < 1 || !end.par->Has(paprIsTable)) return end;
  while (end.par->NextPar() && end.par->NextPar()->Has(paprIsSelected))
    end = EndOfParagraph(end.par->NextPar());
  return end;
}

// Paragraphs wholly inside are known by their mark, and only the first and last are compared by
// position. The end is exclusive: with start 3 and end 7 in one paragraph, 3 to 6 are selected and
// 7 is not.
bool TQXRTFDataCursor::IsTextSelected(const TParagraph* par, int pos) const {
  const auto [start, end] = Selection();
  if (!start || !par || par->RTFData() != block_) return false;
  if (par->Has(paprIsSelected)) return true;
  if (par == start.par) return pos >= start.pos && (par != end.par || pos < end.pos);
  return par == end.par && pos < end.pos;
}

bool TQXRTFDataCursor::InsideSelection(bool orAtEnd) const {
  // The exclusive end is not selected text, so a caret standing on the reach has to be let in
  // separately.
  return IsTextSelected(caret_.par, caret_.pos) || (orAtEnd && caret_ && caret_ == reach_);
}

int TQXRTFDataCursor::SelStart() const {
  const TextPlace start = GetBlockStart();
  return block_ && start ? block_->GetPosition(start.par, start.pos) : 0;
}

int TQXRTFDataCursor::SelLength() const {
  return SpanLength({GetBlockStart(), GetBlockEnd()});
}

// Unlike SelStart, which gives 0 both for no selection and for one at position 0, this tells the
// two apart.
std::optional<TQXRTFDataCursor::PosLen> TQXRTFDataCursor::GetSelPosLen() const {
  const TextPlace end = GetBlockEnd();
  if (!block_ || !end) return std::nullopt;
  const int start = SelStart();
  return PosLen{start, block_->GetPosition(end.par, end.pos) - start};
}

// The selection has to be exactly one object, or run from a start tag to the end tag with the same
// Tag. In the second case the start tag is returned. What stands between the tags is not looked
// at.
TQXTextObj* TQXRTFDataCursor::SelectedObject() const {
  const auto [start, end] = Selection();
  TQXTextObj* first = ObjectAt(start);
  const TQXTextObj* last = ObjectAt(end, -1);
  if (!first || !last || start == end) return nullptr;
  return first == last || (first->IsStartTag() && last->IsEndTag() && first->Tag() == last->Tag()) ? first
                                                                                                   : nullptr;
}

int TQXRTFDataCursor::BlockSLin() const {
  return LineOfPlace(anchor_);
}

int TQXRTFDataCursor::BlockELin() const {
  return LineOfPlace(reach_);
}

int TQXRTFDataCursor::BlockSCp() const {
  return ColumnOfPlace(anchor_);
}

int TQXRTFDataCursor::BlockECp() const {
  return ColumnOfPlace(reach_);
}

// Only the anchor moves, to the start of the line. reversed_ and the paragraph marks stay as they
// were.
void TQXRTFDataCursor::SetBlockSLin(int line) {
  anchor_ = AtLine(anchor_, line);
}

void TQXRTFDataCursor::SetBlockELin(int line) {
  reach_ = AtLine(reach_, line);
}

void TQXRTFDataCursor::SetBlockSCp(int column) {
  anchor_ = AtColumn(anchor_, column);
}

void TQXRTFDataCursor::SetBlockECp(int column) {
  reach_ = AtColumn(reach_, column);
}

// ---- Removing it

void TQXRTFDataCursor::UnmarkAll() {
  // Walking the whole text is costly, so it is skipped when nothing can be marked. cellCount_ is
  // part of the test, so callers must reset it after this call and not before.
  if (!std::exchange(mayHaveMarks_, false) && cellCount_ < 1) return;
  for (TParagraph* par = FirstPar(); par; par = par->Next()) par->SetProp(par->Prop() - kSelectionMarks);
}

// This forgets the ends but leaves the marks in the paragraphs; those are for UnmarkAll.
void TQXRTFDataCursor::DropSelectionEnds() {
  anchor_ = reach_ = {};
  reversed_ = false;
  cellCount_ = 0;
  selectedText_->SetNeedReadCA();
}

void TQXRTFDataCursor::SelectionChanged() {
  selectedText_->SetNeedReadCA();
  owner_.BroadcastToEngines(EngineMessage::SelectionChanged);
}

bool TQXRTFDataCursor::HideSelection() {
  // This has to be read before the ends are dropped, because it decides whether the engines are
  // told and what is returned.
  const bool wasSelected = block_ && IsSelected();
  if (!owner_.state.reportDestination) UnmarkAll();
  DropSelectionEnds();
  hasFieldSelection_ = selectText_ = host.selectionIsDone = false;
  lastSelectMode_ = qxSelectUnknown;
  if (!wasSelected) return false;
  owner_.BroadcastToEngines(EngineMessage::Repaint);
  SelectionChanged();
  return true;
}

// ---- Setting it

void TQXRTFDataCursor::Anchor(TextPlace place) {
  // With the reach unset there is no selection yet, only a place from which one can grow.
  anchor_ = InsideText(place);
  reach_ = {};
  reversed_ = host.selectionIsDone = false;
  snap_ = {};
  selectedText_->SetNeedReadCA();
}

// Switching on again keeps an existing anchor, so the selection goes on growing from it. Switching
// off leaves both ends in place.
void TQXRTFDataCursor::SetSelectText(bool on) {
  if (on == selectText_ && (!on || anchor_)) return;  // the text of the anchor may have gone
  if (on) Anchor(caret_);
  selectText_ = on;
  snap_ = {};
}

void TQXRTFDataCursor::SetLockSelection(bool locked) {
  lockSelection_ = locked;
  if (locked) selectText_ = false;
}

// The result tells whether there was a selection before, not whether the anchor was set; a locked
// cursor also gives false.
bool TQXRTFDataCursor::SelectFromHere(TParagraph* par, int pos) {
  if (lockSelection_ || EngineHas(qxDisableSelection)) return false;
  const bool wasSelected = anchor_ && reach_;
  Anchor({par, pos});
  selectText_ = true;
  hasFieldSelection_ = false;
  return wasSelected;
}

// The ends are set without finding the direction, marking paragraphs or telling the engines. The
// first place must therefore not lie behind the second, since Anchor has cleared reversed_.
void TQXRTFDataCursor::SpeedSelectFromTo(TParagraph* fromPar, int fromPos, TParagraph* toPar, int toPos) {
  if (cellCount_ > 0) HideSelection();
  Anchor({fromPar, fromPos});
  reach_ = InsideText({toPar, toPos});
  hasFieldSelection_ = false;
}

// SelectToHere starts again from the caret when the anchor is in another text, so the caret must
// already be in the text of both places.
bool TQXRTFDataCursor::SelectBetween(TextPlace from, TextPlace to, SelectionGrowth how) {
  if (!from || !to || lockSelection_ || EngineHas(qxDisableSelection)) return false;
  SelectFromHere(from.par, from.pos);
  return SelectToHere(to.par, to.pos, how);
}

void TQXRTFDataCursor::SelectAll(TQXRTFDataBlock* block) {
  if (block) SetRTFData(block);
  if (!block_) return;
  TParagraph* first = block_->FirstPar();
  // SelectToHere refuses to work without a caret, so one is placed first.
  if (!caret_) caret_ = {TextParagraphFrom(first), 0};
  SelectBetween({first, 0}, EndOfParagraph(LastPar()), {});
}

bool TQXRTFDataCursor::SetSelPosLen(int pos, int len) {
  if (EngineHas(qxDisableSelection) || !block_) return false;
  // This pair stands for the whole text. Each paragraph is marked directly, without SelectToHere,
  // and an existing caret stays where it is.
  if (pos == 0 && len == INT32_MAX && FirstPar()) {
    if (!caret_) caret_ = {TextParagraphFrom(FirstPar()), 0};
    DropSelectionEnds();
    for (TParagraph* par = FirstPar(); par; par = par->Next()) MarkSelected(*par);
    anchor_ = {FirstPar(), 0};
    reach_ = EndOfParagraph(LastPar());
    SelectionChanged();
    return true;
  }
  HideSelection();
  // A length of 0 only moves the caret. The old selection is already gone by then, and false says
  // that nothing is selected.
  if (len == 0) {
    SetPosition(pos);
    return false;
  }
  const TextPlace start = block_->SetPosition(pos);
  if (!start) return false;
  const TextPlace end = block_->SetPosition(SaturatedSum(pos, len));
  TParagraph* text = TextParagraphFrom(start.par);
  // The caret belongs in a text paragraph. If the start is elsewhere, the caret goes to the text
  // paragraph found from there, while the selection still begins at the start.
  caret_ = text == start.par || !text ? start : TextPlace{text, 0};
  SelectBetween(start, end ? end : EndOfParagraph(LastPar()), {});
  return true;
}

// A paragraph carries only one of the two marks after this. mayHaveMarks_ must be set along with
// it, or UnmarkAll would leave the mark behind.
void TQXRTFDataCursor::MarkSelected(TParagraph& par) {
  par.Exclude(paprCellIsSelected);
  par.Include(paprIsSelected);
  mayHaveMarks_ = true;
}

void TQXRTFDataCursor::SelectWithin(TParagraph& par, int from, int to, TQXRTFDataCursorSelectMode mode) {
  if (EngineHas(qxDisableSelection)) return;
  HideSelection();
  SpeedSelectFromTo(&par, from, &par, to);
  // HideSelection resets the mode, so it is stored only afterwards.
  lastSelectMode_ = mode;
  SelectionChanged();
}

void TQXRTFDataCursor::SelectParagraph(TParagraph* par) {
  if (!par) par = caret_.par;
  if (par) SelectWithin(*par, 0, par->CharCount(), qxSelectParagraph);
}

void TQXRTFDataCursor::SelectLine() {
  if (!caret_) return;
  const int line = ActiveLine();
  const int start = caret_.par->LineOffset(line);
  // Without any lines yet, the selection runs to the end of the paragraph.
  const int end =
      caret_.par->LineCount() > 0 ? start + caret_.par->LineLength(line) : caret_.par->CharCount();
  SelectWithin(*caret_.par, start, end, qxSelectLine);
}

TQXTextObj* TQXRTFDataCursor::OpenFieldAt(TextPlace place) const {
  if (!place) return nullptr;
  if (engine_) return engine_->OpenCodeAt(place.par, place.pos, {qxobjMergeField});
  return place.par->InbetweenObjects(place.pos, {qxobjMergeField});
}

bool TQXRTFDataCursor::SelectThisField() {
  const TQXTextObj* field = OpenFieldAt(caret_);
  if (!field) return false;
  HideSelection();
  // The caret goes just behind the opening mark. SelectToHere then finds a mark with the same Tag
  // before it and stops in front of the closing one, so the content is selected without its marks.
  MoveTo(field, {.updateScreen = false, .afterObject = true});
  return SelectToHere(field->EndTag());
}

bool TQXRTFDataCursor::SelectFromMarker(TextPlace from, TextPlace to) {
  if (EngineHas(qxDisableSelection) || !from || !to || from.par->RTFData() != to.par->RTFData()) return false;
  SetRTFData(from.par->RTFData());
  selectText_ = false;
  // The caret's place after the move becomes the start, and the ends are not widened to whole
  // fields or words.
  return MoveTo(from) && SelectBetween(caret_, to, {.noAutoSelExtension = true});
}

bool TQXRTFDataCursor::SelectMarker(int fromMarker, int toMarker) {
  return SelectFromMarker(MarkerPlace(fromMarker), MarkerPlace(toMarker));
}

bool TQXRTFDataCursor::SelectMarkerStartLen(int fromMarker, int length) {
  const TextPlace from = MarkerPlace(fromMarker);
  return SelectFromMarker(from, {from.par, SaturatedSum(from.pos, length)});
}

void TQXRTFDataCursor::SetSelectedObject(TQXTextObj* object) {
  if (object && object == assignedObject_ && object == SelectedObject()) return;
  if (assignedObject_) assignedObject_->Exclude(qxobjIsSelected);
  // Without a new object, only a selection that is itself an object is removed; selected text
  // stays.
  if (object || SelectedObject()) HideSelection();
  const TextPlace start = PlaceOfObject(object);
  assignedObject_ = start ? object : nullptr;
  if (!start) return;
  object->Include(qxobjIsSelected);
  const TQXTextObj* partner = object->IsStartTag() ? object->EndTag() : nullptr;
  anchor_ = start;
  reach_ = PlaceOfObject(partner ? partner : object, 1);
}

void TQXRTFDataCursor::SelectionExtend(int count) {
  const TextPlace start = Selection().start;
  if (!start) return;
  // The later end in the text is the anchor when the selection is reversed. It cannot pass the
  // start within one paragraph: with start 4, end 6 and count -5 the sum is 1, so the end becomes
  // 4.
  TextPlace& end = reversed_ ? anchor_ : reach_;
  end = InsideText({end.par, std::max(SaturatedSum(end.pos, count), end.par == start.par ? start.pos : 0)});
  selectedText_->SetNeedReadCA();
}

void TQXRTFDataCursor::SelectionShiftStart(int count) {
  const TextPlace end = Selection().end;
  if (!end) return;
  // This mirrors SelectionExtend: with start 4, end 6 and count 5 the sum is 9, so the start
  // becomes 6.
  TextPlace& start = reversed_ ? reach_ : anchor_;
  start = InsideText(
      {start.par, std::min(SaturatedSum(start.pos, count), end.par == start.par ? end.pos : INT32_MAX)});
  selectedText_->SetNeedReadCA();
}

}  // namespace vexa
