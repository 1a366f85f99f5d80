/*
 * Records a table once before a command edits it, then turns recording off so that single edits
 * leave no records. Keep or KeepOnly must come before Isolate and RemovePairsOf, which work
 * against the kept part. Done comes last, removing orphaned halves with recording on again.
 */
#include "editor/tables/table_change.h"

#include <utility>

namespace vexa {

void TableChange::Keep(TParagraph& table) {
  TParagraph* outermost = &table;
  while (outermost->ParentPar() && outermost->ParentPar()->Cell())
    outermost = outermost->ParentPar()->Cell()->ParentTable();
  KeepOnly(*outermost);
}

void TableChange::KeepOnly(TParagraph& part) {
  kept_ = &part;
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

// Only the layout narrows to this row; the undo record made earlier stays.
bool TableChange::DoneWith(TParagraph& row) {
  kept_ = &row;
  return Done();
}

}  // namespace vexa
