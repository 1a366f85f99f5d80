// What must not be parted by the end of a page or a column. A rule that cannot be kept gives way silently.
#include <utility>

#include "wordproc/engine/layout/format_run.h"

namespace vexa::layout {
namespace {

bool KeepsWithNext(const Settings& settings, const TParagraph& par) {
  if (settings.Has(qxfIgnoreKeepN) || !par.AGetParKeep(true)) return false;
  return !settings.Has(qxfNewKeepNSupport) || !par.ParentPar();
}

bool IsKeptHeading(const Settings& settings, const TParagraph& par) {
  return settings.Has(qxfKeepOutlineWithNext) && par.AGetDefInherited(attr::ParIsOutline, 0) != 0;
}

TParagraph* NextOnSamePage(const Settings& settings, const TParagraph& par) {
  TParagraph* next = par.NextPar();
  return next && !next->Has(paprNewColumn) && !StartsNewPage(settings, *next) ? next : nullptr;
}

TParagraph* LayOutOnTrial(FormatRun& run, TParagraph& par, Position& trial, const Area& area) {
  if (run.checkpoints && !par.ParentPar()) run.checkpoints->NoteLookAhead(par);
  Prepare(run, par);
  return LayOutParagraph(run, par, trial, area);
}

bool IsInOpeningRows(const TParagraph& table, const TParagraph& par) {
  const TParagraph* first = table.ChildPar();
  const TParagraph* second = first && first->Has(paprIsHeader) ? first->NextPar() : nullptr;
  return (first && first->Contains(&par)) || (second && second->Contains(&par));
}

// Moves the trial below the first lines of a paragraph, or the first rows of a table.
void AddOpening(FormatRun& run, TParagraph& par, int lines, Position& trial, const Area& area) {
  const TQXVirtPage& page = run.pages.Page(trial);
  const int firstRecord = page.LineCount();
  Position content = trial;
  LayOutOnTrial(run, par, content, area);
  for (const TQXVirtPageImageLineRef& line : page.Lines().subspan(firstRecord))
    if (par.IsTable() ? IsInOpeningRows(par, *line.par) : lines-- > 0)
      trial.y = std::max(trial.y, line.y + line.h);
}

// The paragraphs that keep with the next, and all of the one that ends them.
int HeightOfClassicChain(FormatRun& run, TParagraph& first, const Position& at, const Area& area) {
  const Settings& settings = run.settings;
  const bool passesTables = settings.Has(qxfDontIgnoreKeepNInTable);
  const Measurement chain = run.pages.Measure(at, [&](Position& trial) {
    for (TParagraph* par = &first; par && !trial.stopped; par = NextOnSamePage(settings, *par)) {
      par = LayOutOnTrial(run, *par, trial, area);
      if (!KeepsWithNext(settings, *par) && !(passesTables && par->IsTable())) break;
    }
  });
  return chain.tooHigh ? 0 : chain.height + chain.footnotes + 2 * settings.pixelStep;
}

// In the new form the one that ends them needs a third of an inch, or what it cannot be parted from.
int HeightOfChain(FormatRun& run, TParagraph& first, const Position& at, const Area& area) {
  constexpr int kOpeningLines = 2;
  const Settings& settings = run.settings;
  TParagraph* par = &first;
  const Measurement chain = run.pages.Measure(at, [&](Position& trial) {
    while (par && !trial.stopped && KeepsWithNext(settings, *par))
      par = NextOnSamePage(settings, *LayOutOnTrial(run, *par, trial, area));
  });
  if (chain.tooHigh)
    return settings.yResolution * 3 / 5;  // it is parted anyway, but not after its first line
  if (!par) return chain.height + chain.footnotes;

  Measurement end = run.pages.Measure(at, [&](Position& trial) { LayOutOnTrial(run, *par, trial, area); });
  const bool staysWhole =
      (!settings.Has(qxfIgnoreKeep) && par->AGetParKeep(false)) ||
      (par->IsTable() ? settings.Has(qxfDontBreakTables) : par->LineCount() < 2 * kOpeningLines);
  if (!staysWhole || end.tooHigh) {
    end = run.pages.Measure(at, [&](Position& trial) { AddOpening(run, *par, kOpeningLines, trial, area); });
    end.footnotes = 0;  // they are those of all its lines
  }
  return chain.height + chain.footnotes + std::max(end.height + end.footnotes, settings.yResolution / 3);
}

// A heading, the empty paragraphs below it, and the first lines or rows of what follows them.
int HeightOfHeading(FormatRun& run, TParagraph& heading, const Position& at, const Area& area) {
  constexpr TQXTextObjTypes kMarks{qxobjMergeField,     qxobjHyperlink, qxobjBookmark,
                                   qxobjTextProtection, qxobjSPANStyle, qxobjCode};
  const Settings& settings = run.settings;
  const Measurement kept = run.pages.Measure(at, [&](Position& trial) {
    TParagraph* par = &heading;
    do {
      par = NextOnSamePage(settings, *LayOutOnTrial(run, *par, trial, area));
    } while (par && !trial.stopped && !par->IsNonSpace(kMarks));
    if (par && !trial.stopped)
      AddOpening(run, *par, settings.document.settings.keepOutlineWithNextLineCount, trial, area);
  });
  return kept.tooHigh ? 0 : kept.height + kept.footnotes;
}

// Where the paragraph must break instead, if the way that it was spread is against a rule.
ForcedBreak BetterBreak(const Settings& settings, const Spread& spread, bool keepsTogether) {
  if (spread.breaks == 0) return {};
  const bool canMove = !spread.startedFresh;
  // Against the usual way of speaking, a widow is a first line here and an orphan a last one.
  const bool avoidsFirstAlone = settings.Has(qxfAvoidWidows);
  if (canMove && keepsTogether && spread.breaks == 1) return {0, PageBreakReason::KeepTogether};
  if (canMove && avoidsFirstAlone && spread.firstBreak == 1) return {0, PageBreakReason::FirstLineAlone};
  if (!settings.Has(qxfAvoidOrphans) || spread.lastBreak != spread.lines - 1) return {};

  const int lastButOne = spread.lines - 2;
  if (canMove && lastButOne <= (avoidsFirstAlone ? 1 : 0)) return {0, PageBreakReason::LastLineAlone};
  return lastButOne > spread.breakBeforeLast ? ForcedBreak{lastButOne, PageBreakReason::LastLineAlone}
                                             : ForcedBreak{};
}

}  // namespace

void KeepWithNext(FormatRun& run, TParagraph& par, Position& at, const Area& area, bool& inChain) {
  const Settings& settings = run.settings;
  if (area.table || !run.pages.CanBreak()) return;
  const bool chains = KeepsWithNext(settings, par) && (!par.IsTable() || settings.Has(qxfNewKeepNSupport));
  const bool wasInChain = std::exchange(inChain, chains && NextOnSamePage(settings, par));
  if (at.fresh || (chains ? wasInChain : !IsKeptHeading(settings, par))) return;

  const auto measure = !chains                            ? HeightOfHeading
                       : settings.Has(qxfNewKeepNSupport) ? HeightOfChain
                                                          : HeightOfClassicChain;
  const int needed = measure(run, par, at, area);
  if (needed == 0 || run.pages.Fits(at, area, needed)) return;
  settings.block.layout.currentFormatPar = &par;
  settings.block.layout.currentFormatPosInPar = 0;
  run.pages.NextRectangle(at, area, PageBreakReason::KeepWithNext);
}

void PlaceKeptLines(FormatRun& run, TParagraph& par, const ParagraphShape& shape, Position& at,
                    const Area& area) {
  const Settings& settings = run.settings;
  const bool keepsTogether = !settings.Has(qxfIgnoreKeep) && par.AGetParKeep(false);
  const bool hasRules = keepsTogether || settings.Has(qxfAvoidWidows) || settings.Has(qxfAvoidOrphans);
  if (!hasRules || !run.pages.CanRetry(at, area)) {
    PlaceLines(run, par, shape, at, area);
    return;
  }
  const Attempt attempt = run.pages.Begin(at);
  const ForcedBreak better = BetterBreak(settings, PlaceLines(run, par, shape, at, area), keepsTogether);
  if (better.beforeLine < 0) return;
  run.pages.TakeBack(attempt, at, area);
  PlaceLines(run, par, shape, at, area, better);
}

}  // namespace vexa::layout
