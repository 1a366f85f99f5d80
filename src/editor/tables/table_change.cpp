#include "editor/tables/table_change.h"

namespace vexa {

void TableChange::Keep(TParagraph& table) {
  kept_ = &table;
  while (kept_->ParentPar() && kept_->ParentPar()->Cell()) kept_ = kept_->ParentPar()->Cell()->ParentTable();
  Save(nullptr, qxuStoreCursorPos, qxutChangeTable);
  Save(kept_, qxuReplaceParTotal, qxutChangeTable);
  unrecorded_.emplace(*editor_.RTFData());
}

bool TableChange::Done() {
  if (kept_) kept_->IncludeProps({paprMustInit, paprMustReformat});
  editor_.SetModified(true);
  editor_.DelayedReformat(false);
  return true;
}

void DrawLineBelow(const TParagraph& row) {
  for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) {
    if (cell->AGet(attr::BorderFlags) == 0) continue;
    for (TParagraph* part = cell; part;) {
      part->ASetAdd(attr::BorderFlags, kLineAtBottom);
      part = ContinuesDown(part) ? CellIn(part->ParentPar()->PrevPar(), cell->SiblingNr()) : nullptr;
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
