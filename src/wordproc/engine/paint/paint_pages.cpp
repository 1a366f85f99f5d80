// The list of pages that the engine shows, and its answers to the messages of its document.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {
namespace {

// An extern page stands before the formatted page with that index; a watermark alone lies on it.
bool Matches(const TQXRTFExternPageRef& ref, int paintIndex, int index, int count) {
  const bool inserts = ref.externPageRef;
  switch (ref.mode) {
    case qxNotUsed: return false;
    case qxFirstPage: return index == 0;
    case qxLastPage: return index == (inserts ? count : count - 1);
    case qxAsPageX: return (inserts ? paintIndex : index) == ref.pageNrX;
    case qxBeforeRTFPageX: return index == (inserts ? ref.pageNrX : ref.pageNrX - 1);
    case qxAfterRTFPageX: return index == (inserts ? ref.pageNrX - 1 : ref.pageNrX + 1);
    case qxAllRTFPages: return !inserts;
  }
  return false;
}

const TQXRTFExternPageRef* ApplyExternRef(TQXRTFEnginePaint& engine, InitPageParams& page, int count) {
  const TQXRTFExternPageRef* found = nullptr;
  for (const auto& ref : engine.externPageRefs) {
    if (ref->used || !Matches(*ref, page.paintPageNr, page.rtfPageNr, count)) continue;
    found = ref.get();
    if ((ref->used = ref->mode != qxAllRTFPages)) break;
  }
  page.externPageRef = found ? found->externPageRef : nullptr;
  page.watermarkRef = found ? found->watermarkRef : nullptr;
  if (found && found->pageWidth > 0) {
    page.pageWidth = found->pageWidth;
    page.marginLeft = found->marginLeft;
    page.marginRight = found->marginRight;
  }
  if (found && found->pageHeight > 0) {
    page.pageHeight = found->pageHeight;
    page.marginTop = found->marginTop;
    page.marginBottom = found->marginBottom;
  }
  return found;
}

void TakeSize(InitPageParams& page, const PageBox& twips) {
  page.pageWidth = twips.width;
  page.pageHeight = twips.height;
  page.marginLeft = twips.left;
  page.marginTop = twips.top;
  page.marginRight = twips.right;
  page.marginBottom = twips.bottom;
}

int FirstShownPage(TQXRTFEnginePaint& engine, int count) {
  if (engine.SinglePageMode()) {
    if (engine.lastSetPageNumber >= count) engine.lastSetPageNumber = count - 1;
    return std::max(engine.lastSetPageNumber, 0);
  }
  return engine.displayOnlyOnePage ? std::clamp(engine.displayOnlyPage - 1, 0, count) : 0;
}

bool NeedsFiller(const PageCountLimits& limits, int index) {
  return index < limits.pageMinCount ||
         (limits.pageMultiplicator > 1 && index % limits.pageMultiplicator != 0);
}

void AddPaintPage(TQXRTFEnginePaint& engine, const InitPageParams& params, const TQXRTFExternPageRef* ref,
                  const TQXVirtPage* formatted) {
  auto pixels = [&](int twips) { return MulDiv(twips, engine.screenPixelsPerInch, kTwipsPerInch); };
  const int top = engine.PaintPages().empty() ? 0 : engine.PaintPages().back().bottom;
  TQXRTFEnginePaintPages& page = engine.PaintPages().emplace_back();
  page.color = params.paperColor;
  page.externPageRef = params.externPageRef;
  page.watermarkRef = params.watermarkRef;
  page.dontFreeExternPageRef = ref && ref->externPageRef == params.externPageRef;
  page.dontFreeWatermarkRef = ref && ref->watermarkRef == params.watermarkRef;
  page.right = page.width = pixels(page.widthTw = params.pageWidth);
  page.height = pixels(page.heightTw = params.pageHeight);
  page.marginLeft = pixels(params.marginLeft);
  page.marginTop = pixels(params.marginTop);
  page.marginRight = pixels(params.marginRight);
  page.marginBottom = pixels(params.marginBottom);
  page.top = top;
  page.bottom = static_cast<int>(std::min<int64_t>(int64_t{top} + page.height, INT32_MAX));
  if (!formatted) return;

  page.rtfPageNr = params.rtfPageNr + 1;
  page.rtfTextHeight =
      MulDiv(formatted->LastPrintedYPos(), engine.screenPixelsPerInch, formatted->YPixelsPerInch());
  page.lastPrintedYPos = page.rtfTextHeight - page.marginTop;
  const int textHeight =
      formatted->LastPrintedYPos() - MulDiv(params.marginTop, formatted->YPixelsPerInch(), kTwipsPerInch);
  engine.textSize.cy =
      static_cast<int>(std::min<int64_t>(int64_t{engine.textSize.cy} + textHeight, INT32_MAX));
  engine.textSize.cx =
      std::max(engine.textSize.cx, formatted->info.lastPrintedXPos -
                                       MulDiv(params.marginLeft, formatted->XPixelsPerInch(), kTwipsPerInch));
}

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
      page.widthTW =
          ownWidth ? paperWidth : twips(desktop.windowWidth, zoom) + page.marginLeft + page.marginRight;
    if (desktop.windowHeight > 0 && engine.editBoxModes.Has(qxemLimitTextHeight))
      page.heightTW = twips(desktop.windowHeight, zoom) + page.marginTop + page.marginBottom;
  } else {
    if (!limitsWidth) return;
    const double shown = desktop.autoZoom == qxAutoZoomOff ? engine.Zooming() / 100.0 : zoom;
    page.widthTW =
        ownWidth ? paperWidth : std::max(twips(desktop.windowWidth, shown) - kCaretRoomTw, kNarrowestTw);
    page.marginLeft = page.marginTop = page.marginRight = page.marginBottom = 0;
  }
  page.changed = page.internalChanged = true;
}

}  // namespace

int TQXRTFEnginePaint::InitializePaintPages() {
  if (inInitializePages_) return 0;
  Restored guard(inInitializePages_, true);
  if (DisplayedText() && !(HasData() && RTFData()->Verify(DisplayedText()))) ForgetDisplayedText();
  pageLimits.pageOverflow = false;
  textSize = {};
  ClearPaintPages();
  desktopMarks.desktopImages.clear();
  for (const auto& ref : externPageRefs) ref->used = false;

  TQXRTFDataBlock* block = DisplayedText();
  const int count = block ? block->PageCount() : 0;
  InitPageParams params{.rtfPageNr = FirstShownPage(*this, count)};
  if (HasData()) {
    const TTextHeader& paper = *RTFData()->Header();
    TakeSize(params, {paper.PageWidth(), paper.PageHeight(), paper.LeftMargin(), paper.TopMargin(),
                      paper.RightMargin(), paper.BottomMargin()});
  }
  const int most = displayOnlyOnePage ? 1 : SinglePageMode() ? std::max(desktop.pageColumns, 1) : INT32_MAX;
  for (; params.paintPageNr < most; ++params.paintPageNr) {
    const int index = params.rtfPageNr;
    const TQXVirtPage* formatted = index < count ? block->GetPages(index) : nullptr;
    if (formatted) TakeSize(params, formatted->Twips());
    const TQXRTFExternPageRef* ref = ApplyExternRef(*this, params, count);
    params.paperColor = colors.paperColor;
    if (painterEvents.OnInitPage) painterEvents.OnInitPage(params);
    params.paintPageNr = PaintPageCount();
    params.rtfPageNr = index;

    const bool wanted = formatted || params.externPageRef || NeedsFiller(pageLimits, index);
    pageLimits.pageOverflow = wanted && pageLimits.pageMaxCount > 0 && index >= pageLimits.pageMaxCount;
    if (!wanted || pageLimits.pageOverflow) {
      // No paint page takes what the handler has made.
      if (!ref || ref->externPageRef != params.externPageRef) delete params.externPageRef;
      if (!ref || ref->watermarkRef != params.watermarkRef) delete params.watermarkRef;
      break;
    }
    AddPaintPage(*this, params, ref, params.externPageRef ? nullptr : formatted);
    if (!params.externPageRef) ++params.rtfPageNr;
  }
  return PaintPageCount();
}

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
        if (painterEvents.OnMeasureTextPage) painterEvents.OnMeasureTextPage(*page);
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
  desktopMarks.popupRects.clear();
  if (desktopMarks.hoverDynamicObject && desktopMarks.hoverDynamicObject->par == par)
    desktopMarks.hoverDynamicObject = desktopMarks.hoverDynamicObjectPressed = nullptr;
}

void TQXRTFEnginePaint::TextObjectDies(TQXTextObj*) {
  desktopMarks.popupRects.clear();
  desktopMarks.desktopImages.clear();
}

// Keys arrive as UTF-16 here, so there is no keyboard layout with a code page of its own.
int TQXRTFEnginePaint::UpdateCodePage() {
  constexpr int kArabicCodePage = 1256;
  codePage = painting.forcedArabicCharset && RTLSupport() ? kArabicCodePage : SystemCodePage();
  const int charset = QXCodePageToCharset(codePage);
  charSet = charset < 0 ? kDefaultFontCharset : charset;
  return codePage;
}

}  // namespace vexa
