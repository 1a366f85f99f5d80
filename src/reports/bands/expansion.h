// The walk over a template that prints a report. A group goes through these steps:
//
//   start code, BeforeProcessGroup, variables, prepare code       for each run
//     headers, content
//   AfterProcessGroupData, AfterProcessGroup, footers
//   finish code, the footers that are left, OnPostProcessBandData, bookmark, OnFinalizeGroup       once
//
// Headers and footers of a group are passed over where they stand, and printed when their time comes: headers
// before the first paragraph of the group's own, and before a group inside that stands below them.
#pragma once

#include <optional>

#include "reports/bands/band_printer.h"

namespace vexa {

class BandExpansion {
 public:
  BandExpansion(TQXSuperMerge& engine, TQXExportParagraphModes modes);
  void Run(TParagraph& start);

 private:
  using Level = TQXTextCombineStack;

  // ---- The walk (expansion.cpp)
  void Walk(Level& base);
  void Advance(Level& level);
  void StartHeaderOrFooter(Level& level, TParagraph& marker);
  void StartDataBand(Level& level, TParagraph& marker);
  bool PrepareBand(Level& level, TParagraph& marker, bool wanted);
  ReportTarget PageTarget(const TQXBand& band);
  void PrintPageBands(Level& base);
  void FinishBand(Level& level);
  void PrintContent(Level& level, TParagraph& par);
  static void EnsureBody(Level& level) { level.target_.emplace(); }  // prints into the body from now on
  bool Has(TQXSuperMergeOption option) const { return engine_.options.Has(option); }
  bool NaturalOrder() const { return Has(qxProcessAllBandsInNaturalOrder); }

  // ---- Groups (group_runs.cpp)
  void OpenGroup(Level& outer, TParagraph& group);
  bool BeginRun(Level& level, bool wanted);
  bool EndRun(Level& level);  // true when another run has begun
  void CloseGroup(Level& level);
  std::optional<bool> RunStartCode(Level& level);
  void PrintHeaders(Level& level);
  static bool HasOwnText(Level& level);
  void PrintHeadersEarly(Level& level);
  bool PrintBands(Level& level, TQXParagraphType type, bool outsideData);
  bool Printable(Level& level, TParagraph& marker, bool outsideData);
  void PrintBand(Level& level, TParagraph& marker);

  TQXSuperMerge& engine_;
  const bool wholeText_;
  BandPrinter printer_;
  bool pageBreakAfterBand_ = false;
  bool pageBandsArePrinted_ = false;
  Set<TQXPagePropertyKind> blankOnFirstPage_;  // which of headers and footers leave it out
};

}  // namespace vexa
