// The list of pages that the engine shows: the formatted ones, extern pages and fillers.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/ground.h"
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

Colour PaperColourOf(TQXRTFEnginePaint& engine, const TQXVirtPage* page) {
  const Colour ofText = engine.HasData() ? PaperOf(*engine.RTFData(), page) : kNoColour;
  return ofText != kNoColour ? ofText : engine.colors.paperColor;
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

}  // namespace

int TQXRTFEnginePaint::InitializePaintPages() {
  if (inInitializePages_) return 0;
  Restored guard(inInitializePages_, true);
  if (DisplayedText() && !(HasData() && RTFData()->Verify(DisplayedText()))) ForgetDisplayedText();
  pageLimits.pageOverflow = false;
  textSize = {};
  ClearPaintPages();
  desktopMarks.desktopImages.clear();
  pdfStructure.lineInLink = {};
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
  PaintPages().reserve(std::min(count, most));
  for (; params.paintPageNr < most; ++params.paintPageNr) {
    const int index = params.rtfPageNr;
    const TQXVirtPage* formatted = index < count ? block->GetPages(index) : nullptr;
    if (formatted) TakeSize(params, formatted->Twips());
    const TQXRTFExternPageRef* ref = ApplyExternRef(*this, params, count);
    params.paperColor = PaperColourOf(*this, formatted);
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

}  // namespace vexa
