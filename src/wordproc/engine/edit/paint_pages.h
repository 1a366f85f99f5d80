// The pages that an engine shows, and how they are arranged on the desktop behind a window.
#pragma once

#include <cstdint>

#include "platform/graphics/colours.h"
#include "platform/runtime/object.h"
#include "platform/runtime/types.h"

namespace vexa {

enum TQXRTFEnginePaintPagesMode : uint8_t {
  qxSoftPageBreak,
  qxNoXMargins,     // the left and right margins are not shown
  qxNoYMargins,     // nor the top and bottom ones
  qxUseTextHeight,  // the page is only as high as its text
  qxUseProvidedWidthHeight,
  qxDrawFunctionMode,
  qxNoViewPortAPI,
  qxNoViewPortOrgAPI,
  qxUseWorldScaling,
  qxUpsideDownPrinting,
  qxRTF2DestResConversion,
};
using TQXRTFEnginePaintPagesModes = Set<TQXRTFEnginePaintPagesMode>;

struct TQXRTFEnginePaintPages {
  // Filled by InitializePaintPages. Lengths are screen pixels at 100 % unless they say twips.
  int rtfPageNr = 0;  // of the displayed block, from 1; 0 for an extern page or a filler
  Colour color = 0;
  TObject* externPageRef = nullptr;  // painted in place of a formatted page
  TObject* watermarkRef = nullptr;
  bool dontFreeExternPageRef = false;  // else ClearPaintPages frees it
  bool dontFreeWatermarkRef = false;
  int width = 0, height = 0;
  int widthTw = 0, heightTw = 0;
  int marginLeft = 0, marginTop = 0, marginRight = 0, marginBottom = 0;
  int rtfTextHeight = 0;  // from the top of the page to the end of its text

  // Filled by ReorderPaintPages, in pixels of the zoomed desktop.
  int left = 0, top = 0, right = 0, bottom = 0;
  int rtfXOff = 0, rtfYOff = 0;  // of the content in the rectangle; negative where a margin is cut off
  int lastPrintedYPos = 0;       // the height of the text
  TQXRTFEnginePaintPagesModes modes;
};

enum TQXLayoutMode : uint8_t {
  // Pages flow: one below the other, each as high as its text.
  qxlayNormal,
  qxWordWrapView,
  qxlayShowManualPageBreaks,
  qxlayPageGap,
  qxlayExtendedPageGap,
  // Pages keep their height.
  qxlayShrunkenLayout,  // without top and bottom margins
  qxlayLayout,
  qxlayFullLayout,
  qxDualPageView,
  qxThumbNailView,
};

// The text runs on, without paper.
constexpr bool IsFlowingLayout(TQXLayoutMode mode) {
  return mode <= qxlayShowManualPageBreaks;
}

constexpr bool IsPageGapLayout(TQXLayoutMode mode) {
  return mode == qxlayPageGap || mode == qxlayExtendedPageGap;
}

enum TQXAutoZoom : uint8_t {
  qxAutoZoomOff,
  qxAutoZoomWidth,
  qxAutoZoomFullPage,
  // These keep the zoom and choose how many pages stand in a row.
  qxAutoZoomAdjustColumnCount,
  qxAutoZoomAsManyAsPossibleInRow,
  qxAutoZoomHorizontalTiles,
};

// What ReorderPaintPages arranges the pages by. A change shows after its next call.
struct DesktopSettings {
  TQXLayoutMode layoutMode = qxlayFullLayout;
  TQXAutoZoom autoZoom = qxAutoZoomOff;
  int autoZoomMin = 0;  // percent
  int pageColumns = 1, pageRows = 1;
  int windowWidth = 0, windowHeight = 0;  // pixels; 0 becomes the size of the largest page
  // Twips.
  int xOffset = 72, yOffset = 72;  // the border of the desktop
  int normalYOffset = 0;           // the top border in the first two layouts
  int xBetween = 72, yBetween = 72;
  int yPageGapBetween = 200;  // in the two layouts with a page gap
  int thumbWidth = 1440, thumbHeight = 2000;
};

enum TQXRTFExternPageRefMode : uint8_t {
  qxNotUsed,
  qxFirstPage,
  qxLastPage,
  qxAsPageX,
  qxBeforeRTFPageX,
  qxAfterRTFPageX,
  qxAllRTFPages,
};

// A page from elsewhere that stands among the formatted ones, or a watermark on some of them.
struct TQXRTFExternPageRef {
  TQXRTFExternPageRef() = default;
  TQXRTFExternPageRef(const TQXRTFExternPageRef&) = delete;
  TQXRTFExternPageRef& operator=(const TQXRTFExternPageRef&) = delete;
  ~TQXRTFExternPageRef() {
    if (!dontFreeExternPage) delete externPageRef;
    if (!dontFreeWatermark) delete watermarkRef;
  }

  TQXRTFExternPageRefMode mode = qxNotUsed;
  int order = 0, addOrder = 0;
  int pageNrX = 0;
  TObject* externPageRef = nullptr;
  TObject* watermarkRef = nullptr;
  bool dontFreeExternPage = false, dontFreeWatermark = false;
  int pageWidth = 0, marginLeft = 0, marginRight = 0;  // twips; used when the width is above 0
  int pageHeight = 0, marginTop = 0, marginBottom = 0;
  bool used = false;  // during one InitializePaintPages
};

}  // namespace vexa
