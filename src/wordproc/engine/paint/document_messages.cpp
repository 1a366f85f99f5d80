// The painting engine's answers to the messages of its document.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {
namespace {

// In an edit box the text is as wide as the window.
void FitPageToWindow(TQXRTFEnginePaint& engine, TQXMeasurePageParam& page) {
  constexpr int kNarrowestTw = 566, kCaretRoomTw = 14;
  const DesktopSettings& desktop = engine.desktop;
  if (desktop.autoZoom == qxAutoZoomWidth || desktop.autoZoom == qxAutoZoomFullPage) return;
  const bool limitsWidth = desktop.windowWidth > 0 && engine.editBoxModes.Has(qxemLimitTextWidth);
  const bool ownWidth = engine.painting.useAutoSizeWidth && engine.editBoxModes.Has(qxemAutoSizeWidth);
  const int paperWidth = engine.RTFData()->Header()->PageWidth();
  auto twips = [&](int pixels, double zoom) {
    return Round(pixels / zoom * kTwipsPerInch / engine.screenPixelsPerInch);
  };
  const double zoom = engine.CurrentZooming();
  if (engine.displayOnlyOnePage) {
    if (engine.displayOnlyPage != page.pageNr) return;
    if (page.rtfPage) page.rtfPage->info.onePageRTFEngine = &engine;
    if (limitsWidth)
      page.paper.width =
          ownWidth ? paperWidth : twips(desktop.windowWidth, zoom) + page.paper.left + page.paper.right;
    if (desktop.windowHeight > 0 && engine.editBoxModes.Has(qxemLimitTextHeight))
      page.paper.height = twips(desktop.windowHeight, zoom) + page.paper.top + page.paper.bottom;
  } else {
    if (!limitsWidth) return;
    const double shown = desktop.autoZoom == qxAutoZoomOff ? engine.Zooming() / 100.0 : zoom;
    page.paper.width =
        ownWidth ? paperWidth : std::max(twips(desktop.windowWidth, shown) - kCaretRoomTw, kNarrowestTw);
    page.paper.left = page.paper.top = page.paper.right = page.paper.bottom = 0;
  }
  page.changed = page.internalChanged = true;
}

}  // namespace

void TQXRTFEnginePaint::BroadcastMsg(TQXRTFDataCollectionBase* sender, EngineMessage code,
                                     EngineParam param) {
  if (code == EngineMessage::DocumentDestroyed && sender == ForeignRTFData()) {
    ClearPaintPages();
    desktopMarks.popupRects.clear();
    desktopMarks.desktopImages.clear();
    ForgetDisplayedText();
  }
  if (code == EngineMessage::SelectionChanged) desktopMarks.selectsCompletePar = false;
  TQXRTFEngineEdit::BroadcastMsg(sender, code, param);
  if (code == EngineMessage::PageSizeChanged) ReformatAll();
  if (OnBroadcastMsg) OnBroadcastMsg(code, param);

  switch (code) {
    case EngineMessage::Repaint:
      if (painterEvents.OnRepaintDesktop) painterEvents.OnRepaintDesktop(true);
      break;
    case EngineMessage::InitializePaintPages: InitializePaintPages(); break;
    case EngineMessage::ReorderPaintPages: ReorderPaintPages(); break;
    case EngineMessage::Reformat: ReformatAll(); break;
    case EngineMessage::ReformatAll: ReformatAll({.initializeAll = true}); break;
    case EngineMessage::SelectBody: SetDisplayedText(Body()); break;
    case EngineMessage::BlockDestroyed:
      if (ParamAs<TQXRTFDataBlock>(param) == DisplayedText()) ForgetDisplayedText();
      break;
    case EngineMessage::MeasurePage:
      if (TQXMeasurePageParam* page = ParamAs<TQXMeasurePageParam>(param)) {
        FitPageToWindow(*this, *page);
        if (Events().OnMeasureTextPage) Events().OnMeasureTextPage(*page);
      }
      break;
    case EngineMessage::ActiveBlockChanged: dBufferIsValid = false; break;
    default: break;
  }
}

void TQXRTFEnginePaint::Repaint() {
  if (inRepaint_) return;
  const Restored repainting(inRepaint_, true);
  dBufferIsValid = false;
  if (IsLinked()) RTFData()->BroadcastToEngines(EngineMessage::Repaint);
}

bool TQXRTFEnginePaint::RefreshAniImages(TCanvas* canvas, int x, int y) {
  if (canvas) return TQXRTFEngineEdit::RefreshAniImages(canvas, x, y);
  return painterEvents.OnRefreshDesktopImages && painterEvents.OnRefreshDesktopImages();
}

// What the last painting left may belong to the one that dies. The next painting leaves it again.
void TQXRTFEnginePaint::ParagraphDies(TParagraph* par) {
  TQXRTFEngineEdit::ParagraphDies(par);
  pdfStructure.lineInLink = {};
  desktopMarks.popupRects.clear();
  if (desktopMarks.hoverDynamicObject && desktopMarks.hoverDynamicObject->par == par)
    desktopMarks.hoverDynamicObject = desktopMarks.hoverDynamicObjectPressed = nullptr;
}

void TQXRTFEnginePaint::TextObjectDies(TQXTextObj*) {
  pdfStructure.lineInLink = {};
  desktopMarks.popupRects.clear();
  desktopMarks.desktopImages.clear();
}

}  // namespace vexa
