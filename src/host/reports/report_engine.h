// The band report engine of a host link: it prints the first editor's document into the second's, and asks
// the host for runs, fields and the variables of formulas.
#pragma once

#include "host/link/host_link.h"
#include "host/reports/report_band.h"
#include "reports/bands/super_merge.h"
#include "reports/formula/engine.h"

namespace vexa {

class TQXDLLSuperMerge final : public TQXSuperMerge, private ReportEditor {
 public:
  explicit TQXDLLSuperMerge(TQXDLLEventObj& link);

  IQXReportBand* CurrBand() { return &eventBand_; }

  TQXRTFDataCollectionBase* GetSource() const override;
  TQXRTFDataCollectionBase* GetDestination() const override;
  void SetSource(TQXRTFDataCollectionBase*) override {}
  void SetDestination(TQXRTFDataCollectionBase*) override {}
  ReportEditor* GetEditor() override { return this; }

  void PrepareLayout() override;
  TQXMMInsertTextContentsClass GetContentsClass() override;
  void DoMailMergeGetText(std::u16string_view name, TQXMMInsertTextContents& contents) override;
  void DoPrepareBand(TQXBand& band, BandStart& start) override;
  void DoBeforeProcessGroup(TQXBand& band, GroupRun& run) override;
  void DoAfterProcessGroupData(TQXBand& band, std::unique_ptr<TObject>& customData, bool& abort) override;
  void DoAfterProcessGroup(TQXBand& band, std::unique_ptr<TObject>& customData, bool& abort) override;

 private:
  TQXRTFDataCollectionBase* TemplateDocument() override { return GetSource(); }
  void Changing() override;
  void ChangeApplied() override;
  void ReformatAll() override;
  void LoadFromFile(std::u16string_view fileName) override;

  template <class Raise>
  void WithEventBand(TQXDLLReportBand::Subject subject, Raise raise);
  void RaiseState(const TQXBand& band, ReportState state, int count, bool& flag);
  void DoReadVariable(TQXEvalType& variable);

  TQXDLLEventObj& link_;
  TQXCustomEvalEngine ownEvaluator_;
  TQXDLLReportBand eventBand_;
};

}  // namespace vexa
