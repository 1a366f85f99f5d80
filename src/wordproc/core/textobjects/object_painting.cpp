// What all embedded objects paint the same way.
#include <algorithm>

#include "platform/graphics/recording_context.h"
#include "platform/graphics/saved_state.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

// Lets the bounds reach over all lines that the paragraph has on the page. False at any but its first.
bool SpanParagraphLines(const QXBackgroundPlace& place, TQXRect& bounds) {
  const TQXVirtPage::Line* line = place.page->GetLine(place.lineNr);
  if (line && line->lineNr != 0) return false;
  // Stops at the end of the page or at the first line of another paragraph.
  for (int nr = place.lineNr + 1; (line = place.page->GetLine(nr)) && line->par == place.par; ++nr)
    bounds.bottom = std::max(bounds.bottom, line->y + line->h + line->extrah);
  return true;
}

TQXRect AlignedBackground(const TQXRect& bounds, TQXSize size, TQXBackgroundImageMode mode) {
  // Free space is negative for a picture larger than the bounds, which then sticks out and is
  // clipped by the caller. With 100 wide bounds and a picture of 40, centring adds 30 and right
  // alignment 60.
  const int freeX = bounds.Width() - size.cx, freeY = bounds.Height() - size.cy;
  const int left = bounds.left + (mode.Has(qxbkHCenter) ? freeX / 2 : mode.Has(qxbkRight) ? freeX : 0);
  const int top = bounds.top + (mode.Has(qxbkVCenter) ? freeY / 2 : mode.Has(qxbkBottom) ? freeY : 0);
  return {left, top, left + size.cx, top + size.cy};
}

int GridLineBefore(int position, int origin, int step) {
  // The second remainder corrects positions before the origin: -7 with origin 0 and step 10 gives
  // -10, not 0. A position on a grid line is returned unchanged. The step must be positive.
  return position - ((position - origin) % step + step) % step;
}

}  // namespace

void TQXObject::Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj*, TQXTextObjectPaintModes) {
  canvas.StretchDraw(bounds, picture_);
}

void TQXObject::PaintEx(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj,
                        TQXTextObjectPaintModes modes, int xres, int yres, TQXRTFEngineBasis* engine) {
  canvasXRes_ = xres;
  canvasYRes_ = yres;
  // Puts the previous engine back on leaving, also after an exception, while the resolutions stay
  // set.
  const Restored painting(paintingEngine_, engine);
  if (QXPaintObjectHook)
    QXPaintObjectHook(*this, canvas, bounds, textObj, modes, xres, yres, engine);
  else
    Paint(canvas, bounds, textObj, modes);
}

void TQXObject::PaintToMetafile(TQXTextObj* textObj) {
  constexpr int kResolution = 600;
  // The size of the text object goes before the object's own: 1440 twips become 600 pixels.
  const int width = QXMulDiv(textObj ? textObj->Width() : widthTw_, kResolution, kTwipsPerInch);
  const int height = QXMulDiv(textObj ? textObj->Height() : heightTw_, kResolution, kTwipsPerInch);
  constexpr int kMargin = 15;  // lines on the right and bottom edge are not cut
  RecordingContext recording({width + kMargin, height + kMargin}, kResolution);
  TCanvas canvas(recording);
  canvas.Font().SetPixelsPerInch(kResolution);
  PaintEx(canvas, {0, 0, width, height}, textObj, {qxInMakeGraphic}, kResolution, kResolution, nullptr);
  const TPicture picture = TPicture::FromBytes(recording.Finish());
  // The recording replaces the object's own picture, so it is set after the painting that reads
  // that picture.
  SetGraphic(&picture);
}

// A page of small pictures would be painted thousands of times: they are joined to a larger one first. False
// for one that is not small.
bool TQXObject::JoinTiles(TQXSize& tile) {
  constexpr int kLarge = 128, kLongest = 2000;  // pixels
  constexpr int kLargestTile = 1 << 17;
  const int width = picture_.Width(), height = picture_.Height();
  // The limit on the tile keeps the product below within an int, since each side grows at most 128
  // times.
  if (!IsBitmap() || rotation_ != 0 || std::min(width, height) < 1 || std::max(width, height) > kLongest ||
      std::max(tile.cx, tile.cy) > kLargestTile)
    return false;
  // A picture of 50 x 200 is repeated 2 times across and once down. A joined side is longer than
  // 64 pixels, so a second call finds nothing to join and the recursion in PaintTiles ends.
  const TQXSize times{std::max(kLarge / width, 1), std::max(kLarge / height, 1)};
  if (times == TQXSize{1, 1}) return false;
  // Grown before the cached picture is returned, because the caller needs the larger tile each
  // time.
  tile = {tile.cx * times.cx, tile.cy * times.cy};
  if (joinedTiles_) return true;

  TBitmap one = picture_.Bitmap();
  // Settles on 3 or 4 whole bytes per pixel, so that rows can be copied as bytes.
  if (one.Format() != PixelFormat::Bit32) one.SetFormat(PixelFormat::Bit24);
  const size_t length = size_t(width) * (one.Format() == PixelFormat::Bit32 ? 4 : 3);
  TBitmap joined(width * times.cx, height * times.cy, one.Format());
  joined.SetHasAlpha(one.HasAlpha());
  for (int y = 0; y < joined.Height(); ++y)
    for (int i = 0; i < times.cx; ++i) std::copy_n(one.Row(y % height), length, joined.Row(y) + i * length);
  const TPicture picture = TPicture::FromBitmap(std::move(joined));
  joinedTiles_ = Class().createFor(document_);
  joinedTiles_->SetGraphic(&picture);
  return true;
}

void TQXObject::PaintTiles(TCanvas& canvas, const TQXRect& bounds, TQXPoint grid, TQXSize tile,
                           TQXTextObjectPaintModes modes) {
  // A tile without size would mean a division by zero below and loops that do not advance.
  if (tile.cx <= 0 || tile.cy <= 0) return;
  try {
    if (JoinTiles(tile)) {
      joinedTiles_->document_ = document_;
      // The grid keeps its origin, so the joined tiles fall on the same lines as the small ones
      // would.
      return joinedTiles_->PaintTiles(canvas, bounds, grid, tile, modes);
    }
  } catch (const Error&) {
    return;  // it is damaged
  }

  // A picture of a few pixels would otherwise be painted millions of times on a page.
  constexpr int64_t kMostTiles = 10'000;
  // Counts one more for a tile cut at the edge. The loop below doubles the tile along the
  // direction with more of them: 10 x 10 on 10000 x 10000 ends at 80 x 160, which makes 126 x 63
  // tiles.
  const auto columns = [&] { return int64_t{bounds.Width()} / tile.cx + 1; };
  const auto rows = [&] { return int64_t{bounds.Height()} / tile.cy + 1; };
  while (columns() * rows() > kMostTiles) (columns() > rows() ? tile.cx : tile.cy) *= 2;

  // Starts at or before the edge, so that a partly visible tile is painted too.
  for (int y = GridLineBefore(bounds.top, grid.y, tile.cy); y < bounds.bottom; y += tile.cy)
    for (int x = GridLineBefore(bounds.left, grid.x, tile.cx); x < bounds.right; x += tile.cx)
      Paint(canvas, {x, y, x + tile.cx, y + tile.cy}, nullptr, modes);
}

void TQXObject::PaintAsBackground(TCanvas& canvas, TQXRect bounds, const QXBackgroundPlace& place) {
  const TQXBackgroundImageMode mode = place.mode;
  canvasXRes_ = place.xres;
  canvasYRes_ = place.yres;
  // Cells and paragraphs ask separately, and a background answers just the kind its mode names.
  if (mode.Has(qxbkPaintCellRect) != place.isCell) return;
  if (mode.Has(qxbkFillAllLines) && place.page && place.lineNr >= 0 && !SpanParagraphLines(place, bounds))
    return;
  // Tested after the bounds were extended over the lines, as that can give them a height.
  if (bounds.Width() <= 0 || bounds.Height() <= 0) return;

  const SavedState saved(canvas.Context());
  canvas.Context().IntersectClipRect(bounds);
  constexpr int kLargestSide = 1 << 24;
  TQXSize size{std::clamp(QXMulDiv(widthTw_, place.xres, kTwipsPerInch), 0, kLargestSide),
               std::clamp(QXMulDiv(heightTw_, place.yres, kTwipsPerInch), 0, kLargestSide)};
  // Stretching both ways leaves room for a single picture, so it counts as not tiled.
  const bool tiled = mode.Has(qxbkTile) && !(mode.Has(qxbkStretchW) && mode.Has(qxbkStretchH));
  if (!tiled && mode.Has(qxbkScaleAspectRatio))
    QXFitSizeAspect(size.cx, size.cy, bounds.Width(), bounds.Height());
  // Comes after the fitting, so a stretched side overrides the proportions.
  if (mode.Has(qxbkStretchW)) size.cx = bounds.Width();
  if (mode.Has(qxbkStretchH)) size.cy = bounds.Height();
  if (tiled)
    PaintTiles(canvas, bounds, mode.Has(qxbkFromCorner) ? TQXPoint{bounds.left, bounds.top} : TQXPoint{},
               size, place.paintModes);
  else
    Paint(canvas, AlignedBackground(bounds, size, mode), nullptr, place.paintModes);
}

}  // namespace vexa
