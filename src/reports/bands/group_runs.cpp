// The runs of a group, with the headers and footers around and between them.
#include <unordered_set>
#include <utility>

#include "platform/runtime/error.h"
#include "platform/runtime/limits.h"
#include "platform/text/code_pages.h"
#include "reports/bands/expansion.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/joining.h"

namespace vexa {
namespace {

// The section of the template that the group stands in. It may begin with bands for the pages.
bool RestartsPageNumbers(const TParagraph& group) {
  // Without a section start before the group, the walk ends at the first paragraph, which is then
  // the one asked.
  const TParagraph* start = &group;
  while (!start->Has(paprNewSection) && start->PrevPar()) start = start->PrevPar();
  return start->Has(paprPagenrRestart);
}

}  // namespace

// The headers of the outer group come first, since the inner group prints below them. Then a new
// entry is pushed and its first run begun. If there is none, the group is closed at once, and
// CloseGroup lets the outer group go on.
void BandExpansion::OpenGroup(Level& outer, TParagraph& group) {
  FinishBand(outer);
  printer_.breaksAllowed = true;
  EnsureBody(outer);
  if (outer.passedHeader_)
    PrintHeaders(outer);
  else
    PrintHeadersEarly(outer);
  outer.hasDataInRun_ = true;
  printer_.TakeBreaksOf(group);

  Level& level = engine_.Push(false);
  // One run is the rule: a further one needs a handler or the start code to ask for it.
  level.heldByRun_ = level.repeats_ = level.isLastRun_ = true;
  level.group_ = &group;
  level.band_ = level.paragraph_ = nullptr;
  level.section_ = engine_.currentSectionID_;
  level.columns_ = printer_.Columns();
  TQXBand& band = *GetBandObj(&group);
  // PrintBand runs a band's start code while this count is 0, so the code runs anew when the group
  // is opened again.
  for (TParagraph* child = group.ChildPar(); child; child = child->NextPar())
    if (IsReportBand(child)) GetBandObj(child)->runCount = 0;
  band.runCount = 0;
  if (BeginRun(level, RunStartCode(level).value_or(true))) {
    if (engine_.RunsHavePages(band)) printer_.recordBegins = !engine_.HoldsRecordsWithPages(group);
    return;
  }

  // Handlers hear of the end of a group without runs too, and cannot prolong it.
  bool stop = true;
  if (group.HasChildren() && outer.hasDataInGroup_)
    engine_.DoAfterProcessGroupData(band, level.dataObject, stop);
  engine_.CheckTemplate();
  // Set again because the first handler may have changed it. The answer is not read.
  engine_.DoAfterProcessGroup(band, level.dataObject, stop = true);
  engine_.CheckTemplate();
  CloseGroup(level);
}

// Nothing unless the code decides whether the group runs.
std::optional<bool> BandExpansion::RunStartCode(Level& level) {
  // The code runs for its effects even where its result does not count. groupStartCodeResult is
  // true only for a decision to run; EndRun then ignores copies and holds back the closing
  // footers.
  std::optional<bool> result = engine_.RunBandCode(level.GroupBand()->startCode);
  if (!engine_.useEvalEngine.Has(qxeUseBandStartAsCondition)) result.reset();
  level.groupStartCodeResult = result.value_or(false);
  return result;
}

// On a refusal the function returns before it touches the run count and the list of printed bands.
// CloseGroup relies on both: it sees whether there was a run at all, and which footers the last
// one has printed.
bool BandExpansion::BeginRun(Level& level, bool wanted) {
  TQXBand& band = *level.GroupBand();
  if (level.count_ == 1) band.VarClearAllValues();  // a handler may give them their first values
  GroupRun run{level.count_, level.dataObject, wanted, level.isLastRun_};
  engine_.DoBeforeProcessGroup(band, run);
  engine_.CheckTemplate();
  level.isLastRun_ = run.isLastRun;
  if (!run.processGroup || !level.group_->HasChildren() || engine_.Aborted()) return false;

  // A host that never ends it would fill the memory.
  if (level.count_ > kMaxGroupRuns)
    throw Error("The group \"" + ToUtf8(band.name) + "\" of the report runs without end");
  // After the event, since that is where a handler goes to the record that the formulas read.
  band.runCount = level.count_;
  engine_.RunVariables(band, level.count_);
  engine_.RunBandCode(band.prepareCode);
  level.processed_.clear();
  level.headersWait_ = true;
  level.passedHeader_ = level.hasDataInRun_ = false;
  level.hasOwnText_.reset();
  level.run_ = ++engine_.groupRuns_;
  printer_.LeadToOwnBookmarks(level);
  level.lastBlockBefore_ = engine_.GetDestination()->Blocks().back()->ID();
  level.runStart_ = level.summedList_ = nullptr;
  level.paragraph_ = level.group_->ChildPar();
  printer_.changesRecord = true;
  return true;
}

bool BandExpansion::EndRun(Level& level) {
  FinishBand(level);
  // Another band of the record could have taken it, but not the next record.
  if (std::exchange(printer_.breakIsOfLeftOut, false)) printer_.pageBreak = false;
  EnsureBody(level);
  printer_.breaksAllowed = true;
  // Without text of its own the group may have passed no place that prints headers, so they are
  // due here at the latest. PrintHeaders itself prevents repeats.
  if (!HasOwnText(level)) PrintHeaders(level);
  TQXBand& band = *level.GroupBand();
  if (level.runStart_ && engine_.BeginsPages(*level.group_)) engine_.FillMarginTexts();
  // With copies at 3 and isLastRun_ cleared, the first two runs lower it to 2 and 1, and the third
  // finds 1 and stops.
  bool stop = level.isLastRun_ || (level.copies == 1 && !level.groupStartCodeResult);
  if (band.options.Has(qxpNewPageAfter)) level.pagebreakAtGroupEnd = true;
  engine_.DoAfterProcessGroupData(band, level.dataObject, stop);
  engine_.CheckTemplate();

  // A run that ends its page prints its footers before AfterProcessGroup, the others after it,
  // when stop is final. If that handler stops the group after all, CloseGroup prints the closing
  // footers.
  const bool endsPage = !stop && level.pagebreakAtGroupEnd;
  if (endsPage) PrintBands(level, qxIsReportFooterBand, false);
  engine_.DoAfterProcessGroup(band, level.dataObject, stop);
  engine_.CheckTemplate();
  // Where the start code decides, nobody knows yet whether this run was the last.
  if (!endsPage && (level.hasDataInGroup_ || level.hasDataInRun_))
    PrintBands(level, qxIsReportFooterBand, stop && !level.groupStartCodeResult);

  if (level.pagebreakAtGroupEnd && level.runStart_) printer_.EndPage(level);
  if (band.RunsAreSections() && level.count_ > 1 && level.runStart_)
    StartListsAnew(*engine_.GetDestination(), *level.runStart_, ListsToStart::All);
  if (band.options.Has(qxpDontContinueTable)) engine_.needANewTable_ = true;
  if (level.copies > 0) --level.copies;
  // A decision of the start code overrules stop in both directions; stop counts when there is
  // none. The code is asked before count_ goes up.
  if (!RunStartCode(level).value_or(!stop) || engine_.Aborted()) return false;
  ++level.count_;
  if (!BeginRun(level, true)) return false;
  if (level.pagebreakAtGroupEnd) printer_.pageBreak = engine_.needANewTable_ = true;
  if (engine_.RunsHavePages(band))
    printer_.BeginSectionAgain(level.section_, RestartsPageNumbers(*level.group_));
  else
    printer_.ReturnToSection(level.section_);
  printer_.ReturnToColumns(level.columns_);
  return true;
}

// The order matters: the finish code runs before the last footers, and these must be printed
// before the range goes to the event and the bookmark. An aborted report skips all of it.
void BandExpansion::CloseGroup(Level& level) {
  if (engine_.Aborted()) return;
  TQXBand& band = *level.GroupBand();
  engine_.RunBandCode(band.finishCode);
  EnsureBody(level);
  // A group that never ran gets no footers. processed_ still holds those of the last run, so none
  // is printed twice.
  if (band.runCount > 0) PrintBands(level, qxIsReportFooterBand, true);
  printer_.LeadToOwnBookmarks(level);
  if (level.pagebreakAfterThisGroup || level.pagebreakAtGroupEnd) printer_.pageBreak = true;
  if (level.groupRange_ && engine_.marginTextsHaveFields_ && engine_.RunsHavePages(band))
    printer_.EndRecordsWithPages(level.section_);
  if (level.groupRange_) {
    if (engine_.OnPostProcessBandData) engine_.OnPostProcessBandData(band, level.groupRange_);
    engine_.CheckTemplate();
    printer_.PutBookmark(level.groupRange_, band.bookmark);
  }
  printer_.changesRecord = true;
  if (engine_.OnFinalizeGroup) engine_.OnFinalizeGroup(band, level.dataObject);
  // Entries that a handler has pushed must be off the stack by now, or Pop would take the wrong
  // one.
  if (engine_.Stack() != &level) throw Error("Groups are not balanced");
  level.heldByRun_ = false;
  if (level.hasTotal_) level.previous_->summedList_ = level.groupRange_.end;
  Advance(*engine_.Pop());
}

// The first call in a group prints the headers marked for outside the data, and the first in a
// later run those marked for between it. With three runs that is once the former and twice the
// latter. headersWait_ stays set while a header that was left out may still get its turn.
void BandExpansion::PrintHeaders(Level& level) {
  if (level.group_ && !NaturalOrder()) {
    if (!level.hasDataInGroup_) {
      PrintBands(level, qxIsReportHeaderBand, true);
      level.headersWait_ = false;
    } else if (level.count_ > 1 && level.headersWait_) {
      level.headersWait_ = PrintBands(level, qxIsReportHeaderBand, false);
    }
  }
  level.hasDataInGroup_ = level.hasDataInRun_ = true;
}

// Paragraphs outside header and footer bands. Headers wait for them. It is asked for each of the group's
// bands.
bool BandExpansion::HasOwnText(Level& level) {
  if (level.hasOwnText_) return *level.hasOwnText_;
  // The children are a flat list in which paragraphs belong to the marker before them. Text behind
  // a header or footer marker does not count; text behind an inner group or a visible data band
  // does.
  bool inText = true;
  for (TParagraph* child = level.group_->ChildPar(); child; child = child->NextPar()) {
    if (!IsReportBand(child) && inText) return *(level.hasOwnText_ = true);
    if (IsReportBand(child))
      inText = child->ParagraphType() == qxIsReportGroup ||
               (child->ParagraphType() == qxIsReportDataBand && GetBandObj(child)->showOnPage != qxmHide);
  }
  return *(level.hasOwnText_ = false);
}

// A group with text of its own keeps its headers for that text unless the automatic order is asked
// for. Setting hasDataInGroup_ then stops PrintHeaders from printing the first ones again.
void BandExpansion::PrintHeadersEarly(Level& level) {
  if (!level.group_ || NaturalOrder()) return;
  if (!HasOwnText(level)) return PrintHeaders(level);
  if (!Has(qxProcessGroupHeadersInAutoOrder) || level.hasDataInGroup_) return;
  PrintBands(level, qxIsReportHeaderBand, level.count_ == 1);
  level.hasDataInGroup_ = level.hasDataInRun_ = true;
}

// Each at most once in a run. Returns whether one that was left out may still be printed in this run, as its
// code may decide otherwise later.
bool BandExpansion::PrintBands(Level& level, TQXParagraphType type, bool outsideData) {
  if (NaturalOrder()) return false;
  bool wait = false;
  // Holds what earlier calls in this run have printed; BeginRun empties the list.
  const std::unordered_set<const TParagraph*> printed(level.processed_.begin(), level.processed_.end());
  for (int index = 0; index < level.group_->ChildrenCount() && !engine_.Aborted(); ++index) {
    TParagraph* marker = level.group_->Children(index);
    if (marker->ParagraphType() != type || printed.contains(marker)) continue;
    // Done before Printable, so that code and events already find this marker as the current band.
    level.SetBandAside(marker);
    if (Printable(level, *marker, outsideData)) {
      level.processed_.push_back(marker);
      PrintBand(level, *marker);
    } else {
      wait |= engine_.useEvalEngine.Has(qxeUseBandStartAsCondition);
    }
    level.ResumeBand();
  }
  return wait;
}

bool BandExpansion::Printable(Level& level, TParagraph& marker, bool outsideData) {
  TQXBand& band = *GetBandObj(&marker);
  // An empty result is not equal to false, so code that is absent or has failed does not hide the
  // band.
  if (engine_.useEvalEngine.Has(qxeUseBandStartAsCondition) && engine_.RunBandCode(band.startCode) == false)
    return false;
  if (band.showOnPage == qxmHide || (band.cond.Has(qxmUseIfSelected) && !band.Selected())) return false;
  if (!level.group_) return true;
  // A record that its conditions leave out has no footer of its own, as it has no header.
  if (marker.ParagraphType() == qxIsReportFooterBand && band.cond.Has(qxmBetweenData) && !NaturalOrder() &&
      !level.hasDataInRun_)
    return false;
  // In a group of three runs without a start code, a footer marked just for between the data comes
  // after runs 1 and 2, and one marked just for outside it after run 3.
  return outsideData ? band.cond.Has(qxmOutsideData)
                     : band.cond.Has(qxmBetweenData) && !engine_.suppressAutomaticHeaderFooter;
}

void BandExpansion::PrintBand(Level& level, TParagraph& marker) {
  using enum BandPrinter::Rows;
  TQXBand& band = *GetBandObj(&marker);
  const auto rows = !band.cond.Has(qxmBetweenData)  ? AsInTemplate
                    : band.cond.Has(qxmOutsideData) ? Repeated
                                                    : OnlyRepeated;
  // started_ is the marker or the paragraph printed last; the band ends before the next marker.
  const auto hasMore = [&] { return level.started_->NextPar() && !IsReportBand(level.started_->NextPar()); };
  for (level.started_ = &marker; hasMore() && !engine_.Aborted();) {
    BandStart start{.inFlow = false, .count = 0, .parProps = level.parProps_};
    engine_.DoPrepareBand(band, start);
    engine_.CheckTemplate();
    // Paragraphs already printed stay, and the finish code does not run.
    if (start.abort) return;
    // Asked again because the event may have removed the paragraph that was to come.
    if (!hasMore()) break;
    level.started_ = level.started_->NextPar();
    // As a condition the code has already run in Printable. Otherwise it runs before the band's
    // first paragraph, and not again when a later run of the group repeats the band.
    if (band.runCount++ == 0 && !engine_.useEvalEngine.Has(qxeUseBandStartAsCondition))
      engine_.RunBandCode(band.startCode);
    engine_.RunBandCode(band.prepareCode);
    printer_.TakeBreaksOf(*level.started_);
    printer_.Print(level, *level.started_, rows);
  }
  engine_.RunBandCode(band.finishCode);
  if (band.options.Has(qxpDontContinueTable)) engine_.needANewTable_ = true;
}

}  // namespace vexa
