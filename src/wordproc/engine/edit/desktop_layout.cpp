/*
 * Works out the zoom, the size at which pages appear and their rectangles on the desktop. The
 * constructor runs its steps in a fixed order, as each builds on the last: gaps, page sizes,
 * columns and finally the zoom. Place then lays the pages out with these values and returns the
 * size of the whole desktop. Results also go straight into the caller's data: modes, offsets and
 * rectangles into the pages, column and row counts and an unset window size into the settings.
 */
#include "wordproc/engine/edit/desktop_layout.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/units.h"

namespace vexa {
namespace {

// Pixels.
constexpr int kNumberInPageGap = 19;
constexpr int kNumberBetweenPages = 22;
constexpr int kGapWideEnough = 32;
constexpr int kRoomBelowDraft = 20;
// The zoom must stay above zero, since the engine divides scroll offsets by it.
constexpr double kSmallestZoom = 0.001;

// How often a length goes into the room. A length of 0 sets no bound.
double Fit(int room, double length) {
  // The largest double stands for no bound, so that taking the minimum with another fit leaves the
  // other one in force.
  return length > 0 ? room / length : std::numeric_limits<double>::max();
}

}  // namespace

DesktopLayout::DesktopLayout(std::span<TQXRTFEnginePaintPages> pages, DesktopSettings& settings,
                             const DesktopView& view)
    : pages_(pages), settings_(settings), view_(view) {
  ChooseGaps();
  MeasurePages();
  // An unset window takes the size of the largest page. This must come after the measuring and
  // before columns and zoom, which both divide up the window.
  if (settings_.windowWidth == 0) settings_.windowWidth = largest_.cx;
  if (settings_.windowHeight == 0) settings_.windowHeight = largest_.cy;
  ChooseColumns();
  zoom_ = ChooseZoom();
  // Only a zoom chosen by the user is scaled for the monitor; an automatic one is already derived
  // from the window's pixels.
  if (settings_.autoZoom == qxAutoZoomOff) zoom_ *= view_.monitorFactor;
  if (zoom_ <= 0) zoom_ = kSmallestZoom;
}

void DesktopLayout::ChooseGaps() {
  // Lengths in the settings are twips, 1440 to the inch: 720 at 96 pixels per inch gives 48.
  const auto pixels = [this](int x, int y) {
    return TQXSize{MulDiv(x, view_.xRes, kTwipsPerInch), MulDiv(y, view_.yRes, kTwipsPerInch)};
  };
  const TQXLayoutMode mode = settings_.layoutMode;
  const bool seamless = mode == qxlayNormal || mode == qxWordWrapView;
  border_ = pixels(settings_.xOffset, seamless ? settings_.normalYOffset : settings_.yOffset);
  gap_ = pixels(settings_.xBetween, IsPageGapLayout(mode) ? settings_.yPageGapBetween : settings_.yBetween);
  thumb_ = pixels(settings_.thumbWidth, settings_.thumbHeight);

  const bool numbered = view_.options.Has(qxShowPageNRinGap) ||
                        (mode == qxThumbNailView && view_.optionsEx.Has(qxAutoThumbnailMode));
  if (seamless || !numbered) return;
  // Between page-gap pages the gap is only raised to the room for a number. Between whole pages a
  // gap under 32 is replaced by 22, and a wider one stays as it is.
  if (IsPageGapLayout(mode))
    gap_.cy = std::max(gap_.cy, kNumberInPageGap);
  else if (gap_.cy < kGapWideEnough)
    gap_.cy = kNumberBetweenPages;
}

void DesktopLayout::MeasurePages() {
  const TQXLayoutMode mode = settings_.layoutMode;
  const bool body = view_.blockKind == qxIsBody;
  for (TQXRTFEnginePaintPages& page : pages_) {
    const TQXSize inner{page.width - page.marginLeft - page.marginRight,
                        page.height - page.marginTop - page.marginBottom};
    TQXSize size{page.width, page.height};
    page.modes = {};
    if (IsFlowingLayout(mode)) {
      size = {inner.cx, page.rtfTextHeight};
      page.modes = {qxUseTextHeight};
      if (body) {
        // The text height counts from the top of the page, so the margin comes off: 1000 with a
        // top margin of 100 leaves 900. A negative height falls back to the page's height without
        // margins.
        size.cy = page.rtfTextHeight >= 0 ? page.rtfTextHeight - page.marginTop : inner.cy;
        page.modes = {qxUseTextHeight, qxNoXMargins, qxNoYMargins};
      }
    } else if (IsPageGapLayout(mode)) {
      // The height is left at 0 because it depends on the text, so these pages add nothing to the
      // total or the largest height.
      size = {mode == qxlayPageGap ? inner.cx : page.width, 0};
      page.modes = {qxUseTextHeight};
      page.modes.Put(qxNoXMargins, mode == qxlayPageGap);
      page.modes.Put(qxNoYMargins, body);
    } else if (mode == qxlayShrunkenLayout) {
      size.cy = inner.cy;
      page.modes = {qxNoYMargins};
    }
    pagesHeight_ += size.cy;
    largest_ = {std::max(largest_.cx, size.cx), std::max(largest_.cy, size.cy)};
  }
}

void DesktopLayout::ChooseColumns() {
  const TQXLayoutMode mode = settings_.layoutMode;
  int& columns = settings_.pageColumns;
  if (settings_.autoZoom == qxAutoZoomAsManyAsPossibleInRow) {
    columns = settings_.pageRows = 1;
  } else if (settings_.autoZoom == qxAutoZoomAdjustColumnCount) {
    // Only the page is zoomed, the gap is not. A page of 400 at 50 percent with a gap of 20 takes
    // 220, so a window of 1000 with a border of 10 holds four columns.
    const int step = MulDiv(largest_.cx, view_.zooming, 100) + gap_.cx;
    const bool adjusts =
        largest_.cx > 0 && step > 0 && mode >= qxlayShrunkenLayout && mode <= qxlayFullLayout;
    columns = adjusts ? (settings_.windowWidth - border_.cx) / step : 1;
  }
  // A window narrower than one page would give 0 columns, and later steps divide by the count or
  // multiply with it.
  columns = std::max(columns, 1);
  settings_.pageRows = std::max(settings_.pageRows, 1);
  // The setting matters for the full layout alone; a book has two columns, and thumbnails set
  // their own number in ChooseZoom.
  columns_ = mode == qxlayFullLayout ? columns : mode == qxDualPageView ? 2 : 1;
}

double DesktopLayout::ChooseZoom() {
  if (largest_.cx <= 0) return 1;
  const int width = settings_.windowWidth, height = settings_.windowHeight;
  const bool fullPage = settings_.autoZoom == qxAutoZoomFullPage;

  if (settings_.layoutMode == qxDualPageView) {
    if (largest_.cy == 0) return 1;
    // Borders and the gap keep their pixel size, so they come off the room before the two page
    // widths are fitted in.
    const double zoom = Fit(width - 2 * border_.cx - gap_.cx, 2.0 * largest_.cx);
    return fullPage ? std::min(zoom, Fit(height - 2 * border_.cy, largest_.cy)) : zoom;
  }
  if (settings_.layoutMode == qxThumbNailView) {
    // The divisor is held at 1 or more, as thumbnail width and gap may both be 0.
    const int count = (width - border_.cx) / std::max(thumb_.cx + gap_.cx, 1);
    // If not even one thumbnail fits beside the border, the page is shrunk to the window instead.
    if (count < 1)
      return std::min(Fit(width - border_.cx, largest_.cx + gap_.cx),
                      Fit(height - border_.cy, largest_.cy + gap_.cy));
    columns_ = count;
    return Fit(thumb_.cx, largest_.cx);
  }
  if (settings_.layoutMode == qxlayFullLayout && fullPage)
    return std::min(Fit(width - 2 * border_.cx, largest_.cx),
                    Fit(height - 2 * border_.cy, double(largest_.cy) * settings_.pageRows));
  if (fullPage || settings_.autoZoom == qxAutoZoomWidth)
    return std::max(AutomaticZoom(), settings_.autoZoomMin / 100.0);
  // The setting is in percent; a value below 1 counts as unset and gives the natural size.
  return view_.zooming < 1 ? 1 : view_.zooming / 100.0;
}

double DesktopLayout::AutomaticZoom() const {
  const int room = settings_.windowWidth - 3 * border_.cx;
  const double byWidth = Fit(room, double(columns_) * std::max(largest_.cx + gap_.cx, 1));
  // With a limited text width the zoom fits the text into the window, whatever the width of the
  // page.
  if (settings_.autoZoom == qxAutoZoomWidth)
    return view_.limitedTextWidth > 0 ? Fit(room, view_.limitedTextWidth) : byWidth;
  return std::min(byWidth,
                  Fit(settings_.windowHeight - border_.cy, double(columns_) * (largest_.cy + gap_.cy)));
}

// Also sets where the content lies in the page's rectangle.
TQXSize DesktopLayout::ShownSize(TQXRTFEnginePaintPages& page) const {
  const bool body = view_.blockKind == qxIsBody;
  const bool noXMargins = page.modes.Has(qxNoXMargins), noYMargins = page.modes.Has(qxNoYMargins);
  page.lastPrintedYPos = Round((page.rtfTextHeight - page.marginTop) * zoom_);
  // A negative offset pushes the margin out of the rectangle: a left margin of 100 at zoom 0.5
  // gives -50.
  page.rtfXOff = noXMargins ? -Round(page.marginLeft * zoom_) : 0;
  page.rtfYOff =
      noYMargins && (body || view_.blockKind == qxIsLoadedBody) ? -Round(page.marginTop * zoom_) : 0;

  const int width = noXMargins ? page.width - page.marginLeft : page.width;
  const int height = page.modes.Has(qxUseTextHeight) ? page.rtfTextHeight - (body ? page.marginTop : 0)
                     : noYMargins                    ? page.height - page.marginTop - page.marginBottom
                                                     : page.height;
  // Cutting off the fraction keeps the rectangle from growing beyond the zoomed page.
  const TQXSize size{Trunc(width * zoom_), Trunc(height * zoom_)};
  // Pages of unequal size share one zoom, and the cap keeps each within the thumbnail's box.
  if (settings_.layoutMode != qxThumbNailView) return size;
  return {std::min(size.cx, thumb_.cx), std::min(size.cy, thumb_.cy)};
}

// Books and thumbnails are centred as a block of columns; other layouts centre page by page or row by row.
int DesktopLayout::FirstColumn() const {
  // Depends on the order of the layout modes, with the book view and those after it centred as a
  // block. A block as wide as the window or wider starts at the border.
  const bool centred = settings_.layoutMode >= qxDualPageView && view_.options.Has(qxCenterPaintPages) &&
                       largest_.cx > 0 && zoom_ * columns_ * (largest_.cx + gap_.cx) < settings_.windowWidth;
  if (!centred) return border_.cx;
  // At zoom 1, two columns of 400 with a gap of 20 take 820, so in a window of 1000 the first
  // starts at 90.
  return Round(
      (settings_.windowWidth - zoom_ * (double(columns_) * largest_.cx + (columns_ - 1.0) * gap_.cx)) / 2);
}

void DesktopLayout::Centre(size_t first, size_t end, int right) {
  if (first >= end) return;
  // Half of what is left over, less the room already on the left. A row from 10 to 610 in a window
  // of 1000 moves by 190, to 200 and 800. It never moves to the left.
  const int shift = std::max((settings_.windowWidth - right - pages_[first].left) / 2, 0);
  for (TQXRTFEnginePaintPages& page : pages_.subspan(first, end - first)) {
    page.left += shift;
    page.right += shift;
  }
}

TQXSize DesktopLayout::Place() {
  const TQXLayoutMode mode = settings_.layoutMode;
  const bool centred = view_.options.Has(qxCenterPaintPages);
  const bool centrePages = centred && mode < qxDualPageView;
  const bool wraps = settings_.autoZoom == qxAutoZoomAsManyAsPossibleInRow;
  const int left = FirstColumn();
  const int columnStep = Round(largest_.cx * zoom_) + gap_.cx;

  // A book opens with its first page alone in the right column, unless the option starts it on the
  // left.
  int column = mode == qxDualPageView && !view_.optionsEx.Has(qxDualPageViewStartsLeft) ? 1 : 0;
  int x = left + column * columnStep, y = border_.cy;
  int rowHeight = 0;
  size_t firstInRow = 0;
  // The row height is reset as it is added, so each row is only as tall as its own highest page.
  const auto startRow = [&] {
    x = left;
    y += std::exchange(rowHeight, 0) + gap_.cy;
    column = 0;
  };

  TQXSize desk;
  for (size_t i = 0; i < pages_.size(); ++i) {
    TQXRTFEnginePaintPages& page = pages_[i];
    const TQXSize size = ShownSize(page);
    // The finished row is centred only now, when its right end is known; firstInRow then points to
    // the page that opens the next row.
    if (wraps && x + size.cx > settings_.windowWidth) {
      if (centrePages) Centre(std::exchange(firstInRow, i), i, x);
      startRow();
    }
    rowHeight = std::max(rowHeight, size.cy);
    page.left = x;
    page.right = x + size.cx;
    page.top = y;
    page.bottom = y + size.cy;
    if (page.right > desk.cx) desk.cx = centred ? page.right : page.right + left;
    if (page.bottom > desk.cy) desk.cy = page.bottom + border_.cy;
    // Without wrapping, each page is centred for itself. This comes after the desktop's width was
    // taken, so the shift does not widen the desktop.
    if (centrePages && !wraps) Centre(i, i + 1, page.right);

    if (IsFlowingLayout(mode)) {
      // Flowing pages join without a gap, apart from one pixel where manual page breaks are to be
      // shown.
      y += size.cy + (mode == qxlayShowManualPageBreaks ? 1 : 0);
      desk.cy += kRoomBelowDraft;
    } else if (IsPageGapLayout(mode)) {
      y += size.cy + gap_.cy;
    } else if (wraps || settings_.autoZoom == qxAutoZoomHorizontalTiles) {
      x += size.cx + gap_.cx;
    } else if (++column < columns_) {
      // The step follows the widest page, so columns line up even if the pages differ in width.
      x += columnStep;
    } else {
      startRow();
    }
  }
  // No further page starts a new row after the last one, so that row is centred here.
  if (wraps && centrePages) Centre(firstInRow, pages_.size(), x);
  desk.cy += gap_.cy;
  return desk;
}

}  // namespace vexa
