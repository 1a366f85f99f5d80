// Painting less than a page: a piece of the continuous text, the sample of a style, and the guide line of a
// drag.
#include <algorithm>
#include <optional>

#include "platform/runtime/dates.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/engine/base/editor_control.h"
#include "wordproc/engine/paint/page_paint_state.h"

namespace vexa {
namespace {

bool StartsWithPageBreak(const TQXVirtPage* page) {
  const ParPosition first = page ? page->FindFirstTextPar(false) : ParPosition{};
  return first.par && first.at == 0 && first.par->Has(paprNewPage);
}

// The next piece starts with the highest line that does not fit, so that no line of the cells or columns
// beside it is lost. Nothing when all the rest of the page fits.
std::optional<PieceEnd> FindPieceEnd(const TQXVirtPage& page, int top, int room, bool mustAdvance) {
  const int limit = static_cast<int>(std::min<int64_t>(int64_t{top} + room, INT32_MAX));
  auto isText = [&](const PageLine& line) { return !line.Has(lineflag::Box) && line.y >= top; };
  int first = INT32_MAX, next = INT32_MAX;
  for (const PageLine& line : page.Lines())
    if (isText(line)) first = std::min(first, line.y);
  // A line that is higher than the whole piece is painted as far as it goes.
  for (const PageLine& line : page.Lines())
    if (isText(line) && line.y + line.h > limit && !(mustAdvance && line.y == first && line.h > room))
      next = std::min(next, line.y);
  if (next == INT32_MAX) return std::nullopt;

  int lastTop = top, bottom = top;
  for (const PageLine& line : page.Lines())
    if (isText(line) && line.y < next) {
      lastTop = std::max(lastTop, line.y);
      bottom = std::max(bottom, line.y + line.h);
    }
  // A row of which no text fits moves on as a whole.
  for (const PageLine& line : page.Lines())
    if (line.Has(lineflag::Cell) && line.y > lastTop && line.Bottom() > limit) next = std::min(next, line.y);
  return PieceEnd{next, std::min(std::max(bottom, next), limit)};
}

uint32_t TicksOf(const TQXRTFEnginePaint& engine) {
  return engine.GetEditBox() ? engine.GetEditBox()->Ticks() : TickCount();
}

}  // namespace

int TQXRTFEnginePaint::Draw(TCanvas& canvas, DrawRequest band) {
  constexpr int kFarRight = 1 << 24;
  DeviceContext& dc = canvas.Context();
  SavedDevice saved(dc);
  if (!painting.disableClippingInDrawFunction)
    dc.IntersectClipRect({band.x - 1, band.y - 1, kFarRight, band.y + band.h});
  if (band.xres == 0) band.xres = dc.DotsPerInch().x;
  if (band.yres == 0) band.yres = dc.DotsPerInch().y;
  const int layoutRes = CurrentYPixelsPerInch();

  int result = -1, painted = 0;
  bool begun = false;
  // The band is made of the pages' text areas; pageStart is where this page's begins in it.
  for (int index = 0, pageStart = 0; index < PaintPageCount() && result < 0; ++index) {
    const TQXVirtPage* page = GetPaintPage(index);
    if (!page) continue;
    const PageBox& box = page->Device();
    const int skipped = std::max(band.startY - pageStart, 0);
    if (skipped < box.TextHeight()) {
      if (band.handlePageBreaks && begun && StartsWithPageBreak(page)) {
        result = pageStart;
        break;
      }
      const int clipY = box.top + skipped;
      const int room = MulDiv(band.h, layoutRes, band.yres);
      const std::optional<PieceEnd> end = FindPieceEnd(*page, clipY, room, painted == 0);
      PaintRTFPage(canvas, {.paintPageNr = index,
                            .x = band.x - MulDiv(box.left, band.xres, page->XPixelsPerInch()),
                            .y = band.y - MulDiv(clipY, band.yres, layoutRes),
                            .paintMode = {qxpWhiteIsTransparent, qxpNoHeaderFooter},
                            .destXRes = band.xres,
                            .destYRes = band.yres,
                            .clipY = clipY,
                            .clipH = room,
                            .pageMode = {qxNoXMargins, qxNoYMargins, qxDrawFunctionMode},
                            .pieceEnd = end.value_or(PieceEnd{INT32_MAX, INT32_MAX})});
      const int height = std::max(paintingState.paintBottomPos - clipY, 0);
      begun = true;
      painted += height;
      if (end) result = pageStart + end->next - box.top;
      band.y += MulDiv(height, band.yres, layoutRes);
      band.h -= MulDiv(height, band.yres, layoutRes);
    }
    pageStart += box.TextHeight();
  }
  paintingState.paintBottomPos = painted;
  return result;
}

int TQXRTFEnginePaint::PaintSinglePar(const TQXTextStyle* style, TCanvas& canvas,
                                      const SingleParRequest& request) {
  constexpr int kDefaultSize = 1100, kSizesPerInch = 7200;
  if (!style || request.xres <= 0 || request.yres <= 0) return 0;
  const TQXRect& rect = request.rect;
  const bool bordered = style->AHasAttrib(attr::BorderFlags);
  const int em = MulDiv(style->AGetDef(attr::CharFontSize, kDefaultSize), request.yres, kSizesPerInch);
  if (rect.Width() <= 0 || rect.Height() <= 0) return em + 2 + (bordered ? request.yres / 8 : 0);

  // A block of its own, which the document does not list: nothing is recorded or announced for it.
  TQXRTFDataBlock block(*RTFData());
  TParagraph& par = *block.FirstPar();
  par.Assign(style, {.textToo = request.text.empty()});
  if (!request.text.empty()) par.SetText(request.text);
  if (request.ignoreFontColor) par.ASetColor(attr::CharColor, canvas.Font().Colour());
  par.SetNumber(par.IsNumbered() ? 1 : 0);

  PageLine line{.par = &par, .x = 1, .y = 1, .w = rect.Width() - 2};
  line.txoff = (par.Number() > 0 ? request.xres / 4 : 0) + (bordered ? request.xres / 16 : 0);
  if (bordered && request.yres / 16 + em <= rect.Height()) line.y += request.yres / 16;
  line.h = line.y + em;
  if (const int room = std::max(rect.Height() - 4, 1); room < line.y + line.h) {
    par.ASet(attr::CharFontSize, MulDiv(room, kSizesPerInch, request.yres));
    line.h = room;
  }

  Restored single(paintingState.paintSinglePar, true);
  Restored resolution(currentResolution_, TQXPoint{request.xres, request.yres});
  InitializePar(&block, &par, 0, par.CharCount());
  std::span<TQXCharPos> places = par.NeedCharPos();
  for (int pos = 0; pos < par.CharCount(); ++pos) places[pos].xoff = pos == 0 ? 0 : places[pos - 1].width;
  par.MakeLine(0).charPLen = par.CharCount();
  par.Exclude(paprMustReformat);
  par.Include(qxstClipParOnPaint);

  TQXVirtPage page(nullptr);
  int columnsHeight = kFullColumnHeight;
  page.Init({.xPixelsPerInch = request.xres,
             .yPixelsPerInch = request.yres,
             .widthTw = MulDiv(rect.Width(), kTwipsPerInch, request.xres),
             .heightTw = MulDiv(rect.Height(), kTwipsPerInch, request.yres)},
            columnsHeight);
  page.AddLine(line, 0);
  PaintRTFPage(canvas, {.x = rect.left,
                        .y = rect.top,
                        .pw = rect.Width(),
                        .ph = rect.Height(),
                        .paintMode = {qxpNoPageBackground},
                        .destXRes = request.xres,
                        .destYRes = request.yres,
                        .rtfPage = &page});
  return 2 * line.y + line.h;
}

void TQXRTFEnginePaint::FrameLine(TQXFrameLineMode mode, int pos) {
  constexpr int kClickMilliseconds = 100;
  DesktopMarks& marks = desktopMarks;
  const bool quiet = mode == qxDisableFrameLine;
  if (quiet) mode = qxNoFrameLine;
  if (mode == qxNoFrameLine) marks.startFrameLineTime = marks.startFrameLinePos = 0;
  if (marks.showFrameLine == mode && (mode == qxNoFrameLine || marks.showFrameLinePos == pos)) return;
  if (marks.showFrameLine == qxNoFrameLine) {
    marks.startFrameLineTime = TicksOf(*this) + kClickMilliseconds;
    marks.startFrameLinePos = pos;
  }
  marks.showFrameLine = mode;
  marks.showFrameLinePos = pos;
  if (!quiet && painterEvents.OnRepaintDesktop) painterEvents.OnRepaintDesktop(false);
}

bool TQXRTFEnginePaint::FrameLineWasMoved() const {
  const DesktopMarks& marks = desktopMarks;
  return marks.startFrameLineTime != 0 && marks.startFrameLinePos != marks.showFrameLinePos &&
         TicksOf(*this) > marks.startFrameLineTime;
}

}  // namespace vexa
