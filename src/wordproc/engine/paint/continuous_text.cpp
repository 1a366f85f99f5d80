// Paints a piece of the text of all pages, taken as one continuous band.
#include <algorithm>
#include <optional>

#include "platform/graphics/saved_state.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/document/document.h"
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

}  // namespace

int TQXRTFEnginePaint::Draw(TCanvas& canvas, DrawRequest band) {
  constexpr int kFarRight = 1 << 24;
  DeviceContext& dc = canvas.Context();
  const SavedState saved(dc);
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

}  // namespace vexa
