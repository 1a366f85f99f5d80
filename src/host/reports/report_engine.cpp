#include "host/reports/report_engine.h"

#include "host/editor/host_document.h"
#include "host/editor/host_editor.h"
#include "host/reports/field_contents.h"
#include "platform/runtime/restored.h"
#include "platform/runtime/scope_exit.h"

namespace vexa {
namespace {

TQXDLLReportBand::OpenGroup OpenGroupOf(const TQXTextCombineStack* level) {
  if (!level || !level->GroupBand()) return {};
  return {level->GroupBand()->name, level->Count()};
}

}  // namespace

TQXDLLSuperMerge::TQXDLLSuperMerge(TQXDLLEventObj& link) : link_(link) {
  SetEvalEngine(&ownEvaluator_);
  ownEvaluator_.OnReadVariable = [this](TQXCustomEvalEngine&, TQXEvalType& variable) {
    DoReadVariable(variable);
  };
}

TQXRTFDataCollectionBase* TQXDLLSuperMerge::GetSource() const {
  return link_.Edit(false).RTFData();
}

TQXRTFDataCollectionBase* TQXDLLSuperMerge::GetDestination() const {
  return link_.Edit(true).RTFData();
}

void TQXDLLSuperMerge::Changing() {
  link_.Edit(false).Changing();
}

void TQXDLLSuperMerge::ChangeApplied() {
  link_.Edit(false).ChangeApplied();
}

void TQXDLLSuperMerge::ReformatAll() {
  link_.Edit(false).ReformatAll({}, true);
}

void TQXDLLSuperMerge::LoadFromFile(std::u16string_view fileName) {
  link_.Edit(false).LoadFromFile(fileName);
}

void TQXDLLSuperMerge::PrepareLayout() {
  auto* result = dynamic_cast<HostDocument*>(GetDestination());
  if (!result) return;
  // The first editor has the rules that hosts know and choose.
  if (result->Body()->Empty()) result->LayOutLike(*GetSource());
  result->KeepRowsWhole();
}

TQXMMInsertTextContentsClass TQXDLLSuperMerge::GetContentsClass() {
  return TQXMMInsertTextContentsOLE::Create;
}

void TQXDLLSuperMerge::DoMailMergeGetText(std::u16string_view name, TQXMMInsertTextContents& contents) {
  contents.superMerge = this;
  TQXSuperMerge::DoMailMergeGetText(name, contents);
  link_.Edit(false).MailMergeCallBack(name, contents);
  // A condition may ask whether there is a value.
  if (contents.field.startInspObject) TellUnanswered(contents);
}

template <class Raise>
void TQXDLLSuperMerge::WithEventBand(TQXDLLReportBand::Subject subject, Raise raise) {
  eventBand_.parentGroup = OpenGroupOf(Stack());
  eventBand_.parentParentGroup = OpenGroupOf(Stack() ? Stack()->Previous() : nullptr);
  const Restored current(link_.eventBand, CurrBand());
  TQXDLLReportBand::Subject before = eventBand_.Bind(std::move(subject));
  const ScopeExit unbind([&] { eventBand_.Bind(std::move(before)); });
  raise();
}

void TQXDLLSuperMerge::RaiseState(const TQXBand& band, ReportState state, int count, bool& flag) {
  CheckTemplate();
  const HostEvents host = link_.ParentEvents();
  if (!host || !Stack()) return;
  TQXTextCombineStack* level = Stack();
  const bool ofGroup = state == kBeforeGroupRun || state == kAfterGroupData || state == kAfterGroupRun;
  eventBand_.state = state;
  eventBand_.count = count;
  WithEventBand({[=] { return ofGroup ? level->GroupBand() : level->Band(); },
                 [=] { return ofGroup ? level->CurrentGroup() : &level->ParProps(); }},
                [&] { host.ReportState(band.name, state, CurrBand(), flag); });
}

void TQXDLLSuperMerge::DoPrepareBand(TQXBand& band, BandStart& start) {
  const bool wanted = !start.abort;
  TQXSuperMerge::DoPrepareBand(band, start);
  const bool refused = wanted && start.abort;
  const ReportState state = band.style == qxmHeader   ? kBeforeHeader
                            : band.style == qxmFooter ? kBeforeFooter
                                                      : kBeforeDataBand;
  RaiseState(band, state, start.count, start.abort);
  if (refused) start.abort = true;  // the condition of a band holds, whatever the host answers
}

void TQXDLLSuperMerge::DoBeforeProcessGroup(TQXBand& band, GroupRun& run) {
  TQXSuperMerge::DoBeforeProcessGroup(band, run);
  // A group whose condition fails does not run, whatever the host answers. Before a later run the fields
  // still have the values of the record before, so that the host alone knows whether there is another.
  const bool refused = !run.processGroup;
  bool skip = refused;
  RaiseState(band, kBeforeGroupRun, run.count, skip);
  run.processGroup = !skip && !(refused && run.count == 1);
}

void TQXDLLSuperMerge::DoAfterProcessGroupData(TQXBand& band, std::unique_ptr<TObject>& customData,
                                               bool& abort) {
  TQXSuperMerge::DoAfterProcessGroupData(band, customData, abort);
  RaiseState(band, kAfterGroupData, -1, abort);
}

void TQXDLLSuperMerge::DoAfterProcessGroup(TQXBand& band, std::unique_ptr<TObject>& customData, bool& abort) {
  TQXSuperMerge::DoAfterProcessGroup(band, customData, abort);
  if (link_.ParentEvents()) abort = false;
  RaiseState(band, kAfterGroupRun, -1, abort);
}

void TQXDLLSuperMerge::DoReadVariable(TQXEvalType& variable) {
  const HostEvents host = link_.ParentEvents();
  if (!host || variable.Name().empty() || variable.HasOwnValue()) return;
  TQXTextCombineStack* level = Stack();
  // The report's own variables have their value already, and the host may say otherwise.
  const TQXBandVar* known = FindVariable(level ? level->GroupBand() : nullptr, variable.Name());
  double value = known ? known->Value() : 0;
  WithEventBand({[=] { return level ? level->Band() : nullptr; }},
                [&] { host.ReadFormulaVar(variable.Name(), CurrBand(), level ? level->Count() : 0, value); });
  variable.Answer(value);
}

}  // namespace vexa
