// The entry of painting: works out where the page lies on the canvas and maps its pixels there.
#include <algorithm>
#include <optional>

#include "platform/graphics/command_records.h"
#include "platform/graphics/matrix.h"
#include "platform/graphics/saved_state.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/document/block_kinds.h"
#include "wordproc/core/document/document.h"
#include "wordproc/engine/paint/page_paint_state.h"

namespace vexa {
namespace {

int LogicalResolution(int device, int window, int viewport) {
  return viewport == 0 ? device : Round(double(device) * window / viewport);
}

TQXPoint DeviceResolution(const DeviceContext& dc) {
  const TQXPoint dots = dc.DotsPerInch();
  return {dots.x > 0 ? dots.x : 96, dots.y > 0 ? dots.y : 96};
}

void DerivePageSize(TQXPagePaintState& state) {
  PagePaintRequest& request = state.request;
  const TQXRTFEnginePaintPages& page = state.paintPage;
  const DeviceState& device = state.dc.State();
  const TQXPoint dots = DeviceResolution(state.dc);
  if (request.destXRes == 0)
    request.destXRes = LogicalResolution(dots.x, device.windowExtent.cx, device.viewportExtent.cx);
  if (request.destYRes == 0)
    request.destYRes = LogicalResolution(dots.y, device.windowExtent.cy, device.viewportExtent.cy);

  int width = page.width, height = page.height;
  if (state.Desktop() && request.pageMode.Has(qxNoXMargins)) width -= page.marginLeft + page.marginRight;
  if (request.pageMode.Has(qxUseTextHeight) && page.rtfTextHeight >= 0)
    height = page.rtfTextHeight - page.marginTop;
  else if (state.Desktop() && request.pageMode.Has(qxNoYMargins))
    height -= page.marginTop + page.marginBottom;
  if (request.pw == 0) request.pw = MulDiv(width, request.destXRes, QXScreenPixelsPerInch);
  if (request.ph == 0) request.ph = MulDiv(height, request.destYRes, QXScreenPixelsPerInch);
  state.pageRect = {request.x, request.y, request.x + request.pw, request.y + request.ph};
}

// How far the content is moved where the desktop cuts margins off, in units of the canvas.
TQXPoint ContentOffset(const TQXPagePaintState& state) {
  if (!state.Desktop()) return {};
  const TQXRTFEnginePaintPages& page = state.paintPage;
  const TQXRTFDataBlock* shown = state.engine.DisplayedText();
  const bool cutY = page.modes.Has(qxNoYMargins) && (!shown || IsMainText(shown));
  return {
      page.modes.Has(qxNoXMargins) ? MulDiv(page.rtfXOff, state.request.destXRes, QXScreenPixelsPerInch) : 0,
      cutY ? MulDiv(page.rtfYOff, state.request.destYRes, QXScreenPixelsPerInch) : 0};
}

void MapByWorld(TQXPagePaintState& state, TQXPoint origin) {
  TQXXFORM form{float(state.scaleX), 0, 0, float(state.scaleY), float(origin.x), float(origin.y)};
  if (state.request.pageMode.Has(qxUpsideDownPrinting)) {
    form.eDx += form.eM11 * float(state.page->Width());
    form.eDy += form.eM22 * float(state.page->Height());
    form.eM11 = -form.eM11;
    form.eM22 = -form.eM22;
  }
  state.dc.ModifyWorldTransform(form, kBeforeWhatIsSet);
}

void MapPage(TQXPagePaintState& state, TQXPoint contentOffset) {
  const PagePaintRequest& request = state.request;
  const bool provided = request.pageMode.Has(qxUseProvidedWidthHeight);
  const bool world = request.pageMode.Has(qxUseWorldScaling);
  const TQXPoint origin{request.x + (provided ? 0 : contentOffset.x),
                        request.y + (provided ? 0 : contentOffset.y)};
  state.scaleX = request.destXRes * state.zoom / state.resolution.x;
  state.scaleY = request.destYRes * state.zoom / state.resolution.y;

  if (request.pageMode.Has(qxRTF2DestResConversion))
    return state.MapUnits({}, state.scaleX / state.zoom, state.scaleY / state.zoom);
  if (request.pageMode.Has(qxNoViewPortAPI) && !world) {
    // The canvas works in pixels of the page already.
    state.scaleX = state.scaleY = 1;
    const TQXPoint window = state.dc.State().windowOrigin;
    if (origin != TQXPoint{}) state.dc.SetWindowOrigin({window.x - origin.x, window.y - origin.y});
    return;
  }
  if (provided) {
    state.scaleY = double(request.ph) / state.page->Height();
    state.scaleX = std::min(double(request.pw) / state.page->Width(), state.scaleY);
    if (world) state.scaleY = state.scaleX;
  }
  world ? MapByWorld(state, origin) : state.MapUnits(origin, state.scaleX, state.scaleY);
}

TQXVirtPage* FormattedPage(const TQXPagePaintState& state) {
  if (state.request.rtfPage) return state.request.rtfPage;
  TQXRTFDataBlock* block = state.engine.DisplayedText();
  return block && state.paintPage.rtfPageNr > 0 ? block->GetPages(state.paintPage.rtfPageNr - 1) : nullptr;
}

// On the desktop small objects are painted in screen pixels, so that they are not scaled twice.
void PaintObject(TQXObject& object, TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj,
                 TQXTextObjectPaintModes modes, int xres, int /*yres*/, TQXRTFEngineBasis*) {
  constexpr int kLargestInches = 10;
  if (!modes.Has(qxPaintObjInEditor) || modes.Has(qxPaintObjInRTFLabel) ||
      !object.PaintOptions().Has(qxPaintObj_AutoScreenOptimation) || !object.IsTransparent() ||
      object.Rotation() != 0 || bounds.Height() >= kLargestInches * xres)
    return object.Paint(canvas, bounds, textObj, modes);

  DeviceContext& dc = canvas.Context();
  const TQXPoint from = dc.LogicalToDevice({bounds.left, bounds.top});
  const TQXPoint to = dc.LogicalToDevice({bounds.right, bounds.bottom});
  const SavedState saved(dc);
  dc.SetWorldTransform({});
  dc.SetMapMode(MapMode::Text);
  dc.SetWindowOrigin({});
  dc.SetViewportOrigin(from);
  object.Paint(canvas, {0, 0, to.x - from.x, to.y - from.y}, textObj, modes);
}

}  // namespace

void TQXRTFEnginePaint::PaintRTFPage(TCanvas& canvas, const PagePaintRequest& request) {
  paintingState.paintBottomPos = 0;
  paintingState.paintAll = true;
  if (!PaintPage(request.paintPageNr)) return;
  Restored mode(paintingState.currentPaintMode, request.paintMode);
  QXGdiCommentText(canvas.Context(), record::FromWordProcessor,
                   {0, 0, desktop.windowWidth, desktop.windowHeight}, QXVersionText);

  TQXPagePaintState state(*this, canvas, request);
  DerivePageSize(state);
  const TQXPoint contentOffset = ContentOffset(state);
  PaintPaper(state, contentOffset);

  state.page = FormattedPage(state);
  if (!state.page || state.page->Width() <= 0 || state.page->Height() <= 0) return;
  if (state.request.destXRes == 0 || state.request.destYRes == 0 || state.zoom <= 0) return;
  if (request.pageMode.Has(qxUseProvidedWidthHeight) && (state.request.pw == 0 || state.request.ph == 0))
    return;
  if (state.Desktop()) state.page->FreeLinks(this);
  desktopMarks.thisPageMaxHeight = state.page->Height() - state.page->Device().bottom;
  state.resolution = {state.page->XPixelsPerInch(), state.page->YPixelsPerInch()};
  SetCurrentPixelsPerInch(state.resolution.x, state.resolution.y);
  state.data.state.currentPaintPageNr = request.paintPageNr;

  std::optional<SavedState> saved;
  if (!state.Has(qxpNoSaveDC)) saved.emplace(state.dc);
  MapPage(state, contentOffset);
  state.dc.SetTextAlign(kAlignBaseline);
  PaintPageGuides(state);
  PaintPageContent(state);
  if (state.textModeOpen) QXGdiCommentText(state.dc, record::ExactTextOff, {}, {});
}

void StartPainter() {
  QXPaintObjectHook = PaintObject;
}

}  // namespace vexa
