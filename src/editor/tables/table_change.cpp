#include "editor/tables/table_change.h"

#include <utility>

#include "editor/tables/cell_places.h"

namespace vexa {

void TableChange::Keep(TParagraph& table) {
  kept_ = &table;
  while (kept_->ParentPar() && kept_->ParentPar()->Cell()) kept_ = kept_->ParentPar()->Cell()->ParentTable();
  Save(nullptr, qxuStoreCursorPos, qxutChangeTable);
  Save(kept_, qxuReplaceParTotal, qxutChangeTable);
  unrecorded_.emplace(*editor_.RTFData());
}

void TableChange::RemovePairsOf(TParagraph& part) {
  Isolate(part);
  for (const TQXTextObj* half : LoneHalves(SubtreeSpan(part))) orphans_.push_back(PartnerOf(*half));
}

bool TableChange::Done() {
  // They need records of their own, which find their paragraphs by the text as it is now.
  if (!orphans_.empty()) unrecorded_.reset();
  for (const TQXTextObj* half : std::exchange(orphans_, {})) RemoveObject(half);
  if (kept_) kept_->IncludeProps({paprMustInit, paprMustReformat});
  editor_.SetModified(true);
  editor_.DelayedReformat(false);
  return true;
}

bool TableChange::DoneWith(TParagraph& row) {
  kept_ = &row;
  return Done();
}

void DrawLineBelow(const TParagraph& row) {
  for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) {
    if (cell->AGet(attr::BorderFlags) == 0) continue;
    for (TParagraph* part = cell; part;) {
      part->ASetAdd(attr::BorderFlags, kBottomBorderFlag);
      part = ContinuesDown(part) ? CellAbove(*part) : nullptr;
    }
  }
}

void MoveBreaks(TParagraph& from, TParagraph& to) {
  constexpr TParProp kBreaks{paprNewPage, paprNewSection, paprNewColumn};
  if (from.Has(paprNewSection)) to.SetSectionID(from.SectionID());
  to.SetProp(to.Prop() | (from.Prop() & kBreaks));
  from.SetProp(from.Prop() - kBreaks);
}

}  // namespace vexa
