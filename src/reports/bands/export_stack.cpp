/*
 * Keeps the place of a running report: the template paragraphs it stands on, what it has printed
 * for them, and the paragraph attributes in force. Entries are chained from the outer group to the
 * inner one, and the band lookups read the direct children of an entry's group. Text can be
 * diverted into a string builder, which is offered to its event before it is dropped. Paragraphs
 * are held as bare pointers, so one that dies has to go through Forget.
 */
#include "reports/bands/export_stack.h"

#include <utility>

#include "platform/runtime/scope_exit.h"
#include "reports/bands/super_merge.h"

namespace vexa {

TQXTextCombineStack::TQXTextCombineStack(TQXSuperMerge& engine, TQXTextCombineStack* previous)
    : engine_(engine),
      previous_(previous),
      parProps_(engine.GetDestination() ? engine.GetDestination()->RTFProps() : engine.RTFProps()),
      parPropsAside_(parProps_.RTFProps()) {}

TQXRTFDataBlock* TQXTextCombineStack::SourceText() const {
  return engine_.GetSource() ? engine_.GetSource()->FindBody() : nullptr;
}

std::vector<TParagraph*> TQXTextCombineStack::BandsOfType(TQXParagraphType type) const {
  std::vector<TParagraph*> bands;
  for (TParagraph* par = group_ ? group_->ChildPar() : nullptr; par; par = par->NextPar())
    if (par->ParagraphType() == type) bands.push_back(par);
  return bands;
}

std::vector<TParagraph*> TQXTextCombineStack::DataList() const {
  std::vector<TParagraph*> bands = BandsOfType(qxIsReportDataBand);
  TParagraph* first = group_ ? group_->ChildPar() : nullptr;
  // A first child that is not a data band still goes to the front, so the list can begin with a
  // header or plain text.
  if (first && first->ParagraphType() != qxIsReportDataBand) bands.insert(bands.begin(), first);
  return bands;
}

TQXRTFDataBlock* TQXTextCombineStack::DestRTFData() const {
  TQXRTFDataCollectionBase* result = engine_.GetDestination();
  return result && target_ ? result->Get(target_->kind, target_->range, target_->name, target_->sectionID)
                           : nullptr;
}

void TQXTextCombineStack::AddTextToStringBuilder(TQXOnRetrieveStringDataEvent retrieve,
                                                 std::u16string_view dataName) {
  // A second call with the same name keeps the builder and its first event; the new event is
  // dropped.
  if (builder_ && builder_->FName != dataName) RemoveStringBuilder();
  if (builder_) return;
  constexpr int kCapacity = 500, kCodePage = 1252;
  builder_ = std::make_unique<TQXStringBuilder>(kCapacity, kCodePage);
  builder_->FName = dataName;
  retrieve_ = std::move(retrieve);
}

void TQXTextCombineStack::RemoveStringBuilder() {
  // The builder is dropped after the event, which can still read it through DestStringBuilder. The
  // event is taken out of retrieve_ beforehand, so a nested call cannot fire it twice.
  const ScopeExit done([&] { builder_.reset(); });
  if (const auto retrieve = std::exchange(retrieve_, {}); retrieve && builder_)
    retrieve(*this, std::u16string(builder_->FName));
}

void TQXTextCombineStack::Abort() {
  for (TQXTextCombineStack* entry = this; entry; entry = entry->next_) entry->abort_ = true;
}

void TQXTextCombineStack::SetBandAside(TParagraph* marker) {
  // There is one place aside, so a second call before ResumeBand would lose the outer band.
  aside_ = {std::exchange(band_, marker), std::exchange(started_, nullptr), std::exchange(bandRange_, {})};
  parPropsAside_.Assign(&parProps_);
  if (previous_) parProps_.Assign(&previous_->parProps_);
}

void TQXTextCombineStack::ResumeBand() {
  band_ = std::exchange(aside_.band, nullptr);
  started_ = std::exchange(aside_.started, nullptr);
  bandRange_ = std::exchange(aside_.range, {});
  parProps_.Assign(&parPropsAside_);
}

bool TQXTextCombineStack::Forget(const TParagraph* dying) {
  // This must be worked out before the loop clears the pointers. Losing a place in the result,
  // such as the end of a range, does not stop the run.
  const bool needed =
      dying == group_ || dying == band_ || dying == paragraph_ || dying == started_ || dying == aside_.band;
  for (TParagraph** place : {&group_, &band_, &paragraph_, &started_, &printed_, &bandRange_.start,
                             &bandRange_.end, &groupRange_.start, &groupRange_.end, &runStart_, &summedList_,
                             &aside_.band, &aside_.started, &aside_.range.start, &aside_.range.end})
    if (*place == dying) *place = nullptr;
  std::erase(processed_, dying);
  return needed;
}

}  // namespace vexa
