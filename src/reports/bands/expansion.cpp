/*
 * Expands a template into the result by walking its paragraphs over a stack of levels that the
 * engine holds. A band marker ends the band before it, prepares the new one and decides the
 * level's target; the paragraphs behind the marker then go to the printer, or are skipped while
 * there is no target. Page and section breaks wait in the printer for the next paragraph that is
 * printed. Page headers and footers can be printed in a pass of their own before the main walk,
 * which then passes over them.
 */
#include "reports/bands/expansion.h"

#include <utility>

#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {

BandExpansion::BandExpansion(TQXSuperMerge& engine, TQXExportParagraphModes modes)
    : engine_(engine),
      wholeText_(modes.Has(qxLoopAllParagraphsAndGroups)),
      printer_(engine, !modes.Has(qxDontEvalMergefields)) {}

// A walk that a handler starts gets an entry of its own, so that the one that is under way is not disturbed.
void BandExpansion::Run(TParagraph& start) {
  // Must be read before the push, which puts the new level on top of the stack.
  Level* const caller = engine_.Stack();
  Level& base = engine_.Push(wholeText_);
  base.heldByRun_ = true;
  base.paragraph_ = &start;
  base.lastBlockBefore_ = engine_.GetDestination()->Blocks().back()->ID();
  if (wholeText_ || !caller) EnsureBody(base);
  // A nested walk over part of the text goes on with the caller's count, headers and builder. The
  // builder is moved, not copied, so the caller is without it until it is handed back after the
  // walk.
  if (!wholeText_ && caller) {
    base.count_ = caller->count_;
    base.hasDataInGroup_ = true;
    base.processed_ = caller->HeaderList();
    base.builder_ = std::move(caller->builder_);
  }
  if (!caller && engine_.pageBandsWait_) PrintPageBands(base);
  if (!caller && engine_.sectionOfPages != 0) printer_.StartOwnPages(engine_.sectionOfPages);
  Walk(base);
  if (!wholeText_ && caller) caller->builder_ = std::move(base.builder_);

  // No marker follows the last band, so it is ended here.
  FinishBand(base);
  printer_.LeadToOwnBookmarks(base);
  for (const TQXPagePropertyKind kind : {qxIsHeader, qxIsFooter})
    if (blankOnFirstPage_.Has(kind))
      engine_.GetDestination()->Get(kind, qxraOnFirstPage, engine_.sectionOfPages);
  if (engine_.Stack() != &base) throw Error("Groups are not balanced");
  base.heldByRun_ = false;
  engine_.Pop();
}

// A level without a paragraph has reached the end of its run: for the base level the walk is over,
// while for a group EndRun decides whether it goes on or is closed.
void BandExpansion::Walk(Level& base) {
  while (!engine_.Aborted()) {
    Level& level = *engine_.Stack();
    if (!level.heldByRun_) throw Error("Groups are not balanced");
    TParagraph* par = level.paragraph_;
    if (!par) {
      if (&level == &base) return;
      if (!EndRun(level)) CloseGroup(level);
      continue;
    }
    switch (par->ParagraphType()) {
      // Skips Advance, so OpenGroup itself has to leave the levels ready for the next turn.
      case qxIsReportGroup: OpenGroup(level, *par); continue;
      case qxIsReportHeaderBand:
      case qxIsReportFooterBand: StartHeaderOrFooter(level, *par); break;
      case qxIsReportDataBand: StartDataBand(level, *par); break;
      default: PrintContent(level, *par); break;
    }
    Advance(level);
  }
  // Reached only after an abort, when open groups can still lie above the base level; Run expects
  // that one on top.
  while (engine_.Stack() != &base) {
    engine_.Stack()->heldByRun_ = false;
    engine_.Pop();
  }
}

// Unless the whole text is walked, a level that does not repeat ends after a single paragraph.
void BandExpansion::Advance(Level& level) {
  engine_.CheckTemplate();
  const bool atEnd = level.paragraph_ == engine_.lastOfTemplate_ || (!wholeText_ && !level.repeats_);
  level.paragraph_ = atEnd ? nullptr : level.paragraph_->NextPar();
}

// Where each record has its own, they come first, also those that stand behind the groups.
void BandExpansion::PrintPageBands(Level& base) {
  // Uses a pointer of its own, so that the main walk still begins at the first paragraph. Other
  // bands clear the target, which makes PrintContent skip their paragraphs.
  for (TParagraph* par = base.paragraph_; par && !engine_.Aborted(); par = par->NextPar())
    if (IsHeaderOrFooterBand(*par))
      StartHeaderOrFooter(base, *par);
    else if (IsReportBand(par))
      base.target_.reset();
    else if (base.band_)
      PrintContent(base, *par);
  FinishBand(base);
  EnsureBody(base);
  // From now on StartHeaderOrFooter leaves page bands without a target, so the main walk does not
  // print them twice.
  pageBandsArePrinted_ = printer_.breaksAllowed = true;
}

void BandExpansion::StartHeaderOrFooter(Level& level, TParagraph& marker) {
  FinishBand(level);
  // In the early pass the breaks of the marker are left alone; the main walk meets the same marker
  // again and takes them in their place.
  const bool comesFirst = engine_.pageBandsWait_ && !pageBandsArePrinted_;
  if (!comesFirst) printer_.TakeBreaksOf(marker);
  level.band_ = &marker;
  level.target_.reset();
  printer_.breaksAllowed = level.group_ && !NaturalOrder();
  if (!level.group_ && pageBandsArePrinted_) return;
  if (printer_.breaksAllowed) {
    level.passedHeader_ |= marker.ParagraphType() == qxIsReportHeaderBand;
    return;
  }

  const bool printable = Printable(level, marker, level.group_ && level.count_ <= 1);
  if (level.group_) EnsureBody(level);
  if (!PrepareBand(level, marker, printable))
    level.target_.reset();
  else if (!level.group_)
    level.target_ = PageTarget(*GetBandObj(&marker));
}

// The table is indexed by showOnPage: 2 gives the even pages, while a value past its end, such as
// 6, gives a target that is found by the band's name.
ReportTarget BandExpansion::PageTarget(const TQXBand& band) {
  constexpr TQXPagePropertyRange kRanges[] = {qxraOnAllPages,  qxraOnOddPages, qxraOnEvenPages,
                                              qxraOnFirstPage, qxraOnAllPages, qxraOnOddPages};
  ReportTarget target{band.style == qxmHeader ? qxIsHeader : qxIsFooter, qxraNamed};
  if (band.showOnPage < std::size(kRanges))
    target.range = kRanges[band.showOnPage];
  else
    target.name = band.name;
  if (band.showOnPage == qxmShowAllNotFirst || band.showOnPage == qxmShowOddNotFirst)
    blankOnFirstPage_.Add(target.kind);
  if (target.range != qxraNamed) target.sectionID = engine_.sectionOfPages;
  // While the page bands wait, their texts are kept under a section number reserved for them
  // instead of that of a real section.
  if (target.range != qxraNamed && engine_.pageBandsWait_) {
    target.sectionID = TQXSuperMerge::kSectionOfPageBands;
    if (blankOnFirstPage_.Has(target.kind))
      engine_.GetDestination()->Get(target.kind, qxraOnFirstPage, target.sectionID);
    return target;
  }
  const TQXRTFSectionProps* section = engine_.GetDestination()->FindSectionProps(engine_.currentSectionID_);
  if (section && section->Select().Has(qxsec_SelectHeaderFooter))
    target.sectionID = engine_.currentSectionID_;
  return target;
}

void BandExpansion::StartDataBand(Level& level, TParagraph& marker) {
  FinishBand(level);
  const TQXBand& band = *GetBandObj(&marker);
  // A hidden band is never marked as started, so FinishBand does no post-processing for it. It
  // also returns before a page break due after the previous band is used up, which stays for the
  // next data band that is not hidden.
  if (band.showOnPage == qxmHide) {
    level.band_ = &marker;
    return level.target_.reset();
  }
  if (std::exchange(pageBreakAfterBand_, false)) printer_.pageBreak = true;
  printer_.breaksAllowed = true;
  // Remembers whether a break was pending before the marker added its own. If the band is then
  // left out, only a break that came with it is flagged as belonging to it.
  const bool breakWaits = printer_.pageBreak;
  printer_.TakeBreaksOf(marker);
  if (band.options.Has(qxpDontContinueTable)) engine_.needANewTable_ = true;
  EnsureBody(level);
  if (level.previous_ && level.previous_->group_) PrintHeadersEarly(level);
  level.band_ = &marker;
  if (!PrepareBand(level, marker, true)) {
    if (!breakWaits) printer_.breakIsOfLeftOut = printer_.pageBreak && !marker.Has(paprNewSection);
    return level.target_.reset();
  }
  // Both options count only for a band that was not aborted.
  if (band.options.Has(qxpNewPageAfter)) pageBreakAfterBand_ = true;
  if (band.options.Has(qxpNewPageBefore)) printer_.pageBreak = true;
}

// The abort flag goes in preset from wanted, and its value after DoPrepareBand decides. The band
// counts as started and its code runs even when the answer is no.
bool BandExpansion::PrepareBand(Level& level, TParagraph& marker, bool wanted) {
  TQXBand& band = *GetBandObj(&marker);
  BandStart start{.inFlow = true, .count = level.count_, .parProps = level.parProps_, .abort = !wanted};
  engine_.DoPrepareBand(band, start);
  engine_.CheckTemplate();
  level.started_ = &marker;
  engine_.RunBandCode(band.prepareCode);
  return !start.abort;
}

// Post-processing and the bookmark need a band that was prepared and has printed something. The
// state is cleared at the end, so a second call does nothing.
void BandExpansion::FinishBand(Level& level) {
  if (level.band_ && level.band_ == level.started_ && level.bandRange_) {
    TQXBand& band = *GetBandObj(level.band_);
    engine_.DoPostProcessBandData(band, level.bandRange_);
    engine_.CheckTemplate();
    printer_.PutBookmark(level.bandRange_, band.bookmark);
  }
  level.band_ = level.started_ = nullptr;
  level.bandRange_ = {};
}

void BandExpansion::PrintContent(Level& level, TParagraph& par) {
  if (!level.target_) return;
  PrintHeaders(level);
  // The sections of a page header or footer are its page's.
  if (printer_.breaksAllowed || Has(qxAllowSectionStartInHeaderFooterBands)) printer_.TakeBreaksOf(par);
  printer_.Print(level, par, BandPrinter::Rows::Headings);
}

}  // namespace vexa
