// What is shown on the screen and how pages are painted.
#pragma once

#include "platform/runtime/types.h"

namespace vexa {

// Marks and helper lines of the editor.
enum TQXViewOption : uint8_t {
  qxShowGridlines,
  qxDisableHotStyles,
  qxShowCR,
  qxShowCRButNotInCells,
  qxShowFF,
  qxShowNL,
  qxShowSPC,
  qxShowHardSPC,
  qxShowTAB,
  qxShowParCalcNames,
  qxShowParCalcCommands,
  qxShowParNames,
  qxNoEndOfDocumentLine,
  qxHideSelection,
  qxHideSelectionNonFocussed,
  qxHideSelectionNonFocussedAndInactive,
  qxTraditionalMisspellMarkers,
  qxDisableMisspellMarkers,
  qxShowPageNRinGap,
  qxDrawFineUnderlines,
  qxDontGrayHeaderFooterInLayout,
  qxInfiniteTextArea,
  qxDontPaintPageFrame,
  qxCenterPaintPages,
  qxUseOwnDoubleBuffer,
  qxDrawPageMarginLines,
  qxDontDrawSectionMarker,
  qxDrawHeaderFooterLines,
  qxDontDisplayScrollPageHint,
  qxDontDrawObjectAnchors,
};
using TQXViewOptions = Set<TQXViewOption>;

enum TQXViewOptionEx : uint8_t {
  qxAlwaysDrawImageAnchors,
  qxAlwaysDrawTextboxAnchors,
  qxAutoThumbnailMode,
  qxDisableAllSpecialAttributes,
  qxDisableCharacterStyles,
  qxDisableColorInTableOfContents,
  qxDontExtendSelectionToRightMargin,
  qxInvertActiveRow,
  qxInvertActiveRowExceptForProtected,
  qxShowCurrentCellAsSelected,
  qxShowCurrentRowAsSelected,
  qxShowCurrentTableAsSelected,
  qxCursorPreview,
  qxUnderlineWebLinks,
  qxHideParBordersBeforAndAfterPageBreaks,
  qxShowColumns,
  qxShowColumnCenterLine,
  qxDontHideUnderlineAtLineEnd,
  qxDisable2PassPaint,
  qxDontClearPageBackground,
  qxPaintThemedBackground,
  qxPaintPageShade,
  qxInstantDisplayAfterLoad,
  qxDisableAutomaticImageAntialiasing,
  qxInteractiveFORMTextObjects,
  qxpNoBlueRectsAroundFootnotesWhileEditing,
  qxDualPageViewStartsLeft,
  qxpInteractiveCursor,
  qxpInteractiveSelectionMarker,
  qxHideDynamicCellSelection,
  qxShowImagesLinkedByHeader,
  qxDontExpandHighlightIfFullCellIsSelected,
};
using TQXViewOptionsEx = Set<TQXViewOptionEx>;

enum TQXViewOptionEx2 : uint8_t {
  qxNoBlueRectsAroundHeaderFooterWhileEditing,
  qxNoBlueRectsAroundTextboxWhileEditing,
  qxPaintSymbolTextObjectsUsingD2D,
  qxDontFillDesktop,
  qxDontDrawLineForSoftPageBreak,
  qxAlignAllImagesToLinebottom,
  qxHidePageFrames,
  qxAdaptZoomingToMonitorRes,
};
using TQXViewOptionsEx2 = Set<TQXViewOptionEx2>;

enum TQXRTFViewOption : uint8_t {
  qxLockDATEandTIME,
};
using TQXRTFViewOptions = Set<TQXRTFViewOption>;

// How one page is painted.
enum TQXPaintMode : uint8_t {
  qxpPaintHGrid,
  qxpPaintVGrid,
  qxpNoImages,
  qxpNoTextAtAll,
  qxpNoParShading,
  qxpNoParLines,
  qxpAllFontsAreBlack,
  qxpUsePrintPageNumberFromEnviroment,
  qxpWhiteIsTransparent,
  qxpGrayHeaderFooter,
  qxpGrayAll,
  qxpNoHeaderFooter,
  qxpNoWatermarks,
  qxpShowSelection,
  qxpShowGridlines,
  qxpShowTableRowIndicator,
  qxpShowHotStyles,
  qxpTextAsBlocks,
  qxpShowMargins,
  qxpPrintPageFrame,
  qxpShowSpecialTextAreas,
  qxpNoPageBackground,
  qxpNoPageScaling,
  qxpShowFocusOptional,
  qxpShowSymbolsOptional,
  qxpOutputToPrinter,
  qxpInPaintDesktop,
  qxpInPaintForVexa,
  qxpInUseSaveDC,
  qxpPaintAllParBackground,
  qxpPaintAllCellBackground,
  qxpMetafilesAsBitmaps,
  qxpNoSaveDC,
};
using TQXPaintModes = Set<TQXPaintMode>;

// The state in which a report band is marked.
enum TQXPaintBandMode : uint8_t {
  qxBandNormal,
  qxBandEnd,
  qxBandClosed,
};

// How paragraph numbers are marked.
enum TQXPaintNumberModeFlag : uint8_t {
  qxnumPaintBackground,
  qxnumHighlightNumGroup,
  qxnumHighlightNumId,
};
using TQXPaintNumberMode = Set<TQXPaintNumberModeFlag>;

}  // namespace vexa
