// The bands of a report template: each shows as a marker across the page, with its paragraphs below it.
#include "wordproc/engine/layout/format_run.h"

namespace vexa::layout {
namespace {

constexpr int kBandMarkerHeightTw = 300;

int AddBandMarker(FormatRun& run, TParagraph& band, uint32_t flags, Position& at, const Area& area) {
  const int height = run.settings.Y(run.settings.Has(qxHideReporterBands) ? 1 : kBandMarkerHeightTw);
  if (!at.fresh && !run.pages.Fits(at, area, height))
    run.pages.NextRectangle(at, area, PageBreakReason::Full, {&band, 0});
  const int record = run.pages.AddRecord(
      at, {.par = &band, .lineflags = flags, .y = at.y, .w = run.pages.Page(at).Width(), .h = height});
  at.Advance(height);
  return record;
}

}  // namespace

bool IsBand(const TParagraph& par) {
  constexpr TQXParagraphTypes kBands{qxIsReportGroup, qxIsReportHeaderBand, qxIsReportDataBand,
                                     qxIsReportFooterBand};
  return kBands.Has(par.ParagraphType());
}

void LayOutBand(FormatRun& run, TParagraph& band, Position& at, const Area& area) {
  const int record = AddBandMarker(run, band, lineflag::Band, at, area);
  const TQXVirtPageImageLineRef& marker = run.pages.Page(at).Lines()[record];
  band.layout.startLineNr = at.lineNr;
  band.layout.pageNr = run.pages.PageNumber(at);
  band.Lines() = {{.charPLen = band.CharCount(),
                   .rectWidth = marker.w,
                   .pageNum = band.layout.pageNr,
                   .height = Short(marker.h),
                   .pageLineNr = Short(record + 1)}};
  if (!band.Has(paprIsCollapsed)) LayOutParagraphs(run, band.ChildPar(), at, area);
  if (band.ParagraphType() == qxIsReportGroup && !at.stopped)
    AddBandMarker(run, band, lineflag::Band | lineflag::BandEnd, at, area);
  band.layout.lastPageNr = run.pages.PageNumber(at);
}

}  // namespace vexa::layout
