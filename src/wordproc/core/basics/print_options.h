// What is printed, and on which pages.
#pragma once

#include "platform/runtime/types.h"

namespace vexa {

enum TQXPageSides : uint8_t {
  qxsAll,
  qxsEven,
  qxsOdd,
};

enum TQXPageRange : uint8_t {
  qxrAllPages,
  qxrPageList,
};

// The pages on which headers and footers are printed.
enum TQXPrintHeaderFooter : uint8_t {
  qxrNever,
  qxrOnAllPages,
  qxrNotOnFirstPage,
  qxrOnlyOnFirstPage,
  qxrUseOnlyALLPAGEStext,
  qxrNotOnFirstAndLastPages,
  qxrNotOnLastPage,
  qxrOnlyOnOddPages,
  qxrOnlyOnEvenPages,
};

enum TQXPrintOption : uint8_t {
  qxIgnoreBorders,
  qxIgnoreShading,
  qxIgnoreText,
  qxIgnoreGraphics,
  qxUsePrintPageNumber,
  qxDoNotChangePrinterDefaults,
  qxDontPrintWatermark,
  qxDontReadPapernamesFromPrinter,
  qxAlwaysHideFieldmarkers,
  qxDontAllowSelectionPrinting,
  qxCompareWidthHeightToDetectLandscape,
  qxAllColorsAreBlack,
  qxNoHeaderFooter,
};
using TQXPrintOptions = Set<TQXPrintOption>;

// Scoped: the formulas of reports have a qxdNone as well.
enum class TQXDuplexMode : uint8_t {
  qxdDontChangeDuplex,
  qxdNone,
  qxdHorizontal,
  qxdVertical,
};

}  // namespace vexa
