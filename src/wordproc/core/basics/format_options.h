// How text is laid out into lines and pages.
#pragma once

#include "platform/runtime/types.h"

namespace vexa {

enum TQXFormatOption : uint8_t {
  qxDisableAutosizeTables,
  qxNoMinimumCellPadding,
  qxfDontBreakTables,
  qxfDontBreakTableRows,
  qxDontClipCells,
  qxfIgnoreMinimumRowheight,
  qxfIgnoreMaximumRowheight,
  qxTableRowIndicator,
  qxfIgnoreKeep,
  qxfIgnoreKeepN,
  qxfKeepOutlineWithNext,
  qxfAvoidWidows,
  qxfAvoidOrphans,
  qxfCenterOnPageVert,
  qxfHangingIndentWithTab,
  qxfDontTabToIndentFirst,
  qxJustifySoftLinebreaks,
  qxJustifyHardLinebreaks,
  qxUseHyphenation,
  qxFooterMinimumDistanceToText,
  qxShowBookmarkCodes,
  qxShowHyperlinkCodes,
  qxShowSPANCodes,
  qxShowInvisibleText,
  qxfHideEmptyParElements,
  qxfXMLOutlineMode,
  qxWriteRightToLeft,
  qxAutoWriteRightToLeft,
  qxUseAbsoluteFontHeight,
  qxfAlwaysFormatWithScreenRes,
  qxDisableSpeedReformat,
  qxDontAdjustFloatingImagePosition,
};
using TQXFormatOptions = Set<TQXFormatOption>;

enum TQXFormatOptionEx : uint8_t {
  qxDontAddExternalFontLeading,
  qxfKeepTablesInTextArea,
  qxKeepTogetherAlwaysNewPage,
  qxKeepTogetherAdjacentTables,
  qxDontUseTablePadding,
  qxfIgnoreVertAlignment,
  qxfKeepNUsesParImages,
  qxDontIgnoreSpacebeforeOnTopOfPage,
  qxDontUseRowPadding,
  qxDontUseBorderPadding,
  qxDontInheritCellAttr,
  qxDontUseSPANStyles,
  qxAlwaysContinueBorderAfterCR,
  qxNoDefaultParStyles,
  qxfAutoRestartSimpleNumbering,
  qxfNestedNumberingInTableCells,
  qxfSimpleNumberingPriorityOverOutlines,
  qxfNoAutoDecTabInTable,
  qxfNoTableHeaderRows,
  qxfNoTableFooterRows,
  qxfDisableJustifiedText,
  qxAllow_QXAT_NoWrap,
  qxfMixRTLText,
  qxfStoreQXObjectsInRTFDataProps,
  qxCharEffectIsUserAttribute,
  qxfIgnoreTrailingEmptyParAtFooter,
  qxfDontHideParAboveNestedTable,
  qxfDontCombineDifferentStylePars,
  qxfNumberingControlledByStyles,
  qxfSectionsRestartFootnoteNumbers,
  qxfDontIgnoreKeepNInTable,
  qxfDontIgnoreEmptyHeader,
};
using TQXFormatOptionsEx = Set<TQXFormatOptionEx>;

enum TQXFormatOptionEx2 : uint8_t {
  qxfSectionsRestartPageNumbers,
  qxfUseKerning,
  qxfCodeObjectAsXMLTags,
  qxDisableBalancedColumns,
  qxfCodeObjectCheckParStyles,
  qxfNewKeepNSupport,
  qxfHideParagraphWithHiddenText,
  qxAllowFullWidthImagesInHeaderFooter,
  qxMarginMirrorBookPrint,
  qxIgnboreAllTabsInPageMargin,
  qxAlwaysContinueShadingAfterCR,
  qxUseDIVTree,
  qxfShowProtectionObjects,
  qxfLabelAllowSoftPagebreak,
  qxfIgnoreHardPagebreaks,
  qxfIgnoreSoftPagebreaks,
  qxfRestartOutlineNumbersAfterRegularText,
  qxfIgnorePropertyNumberStart,
  qxfSectionsWithPagesizeStartNewPage,
  qxfDontHideOverflowLinesInTableCells,
  qxfHideFirstTableHeaderRowAtStart,
  qxfHideSecondTableHeaderRowAtStart,
  qxfHideTableFooterRowAtEnd,
  qxfUseFloatingImagesOfHiddenParagraph,
  qxfAlwaysGenerateParBetweenTables,
  qxfAlignTableFootersAtBottom,
  qxfNoSecondTableHeaderRows,
  qxfIgnoreSoftParagraphbreaks,
  qxfKeepFootnotesOnPage,
  qxHideReporterBands,
};
using TQXFormatOptionsEx2 = Set<TQXFormatOptionEx2>;

enum TQXFormatOptionEx3 : uint8_t {
  qxfAutomaticHeaderOnEachPage,
  qxfAutomaticFooterOnEachPage,
  qxfNeverLookForInheritedHeaderFooterInSections,
  qxfDisableScaleImagesToTableCells,
  qxfOnImageScaleUseMaximumRowHeight,
  qxfDontCloseBordersAtBottomOfPage,
  qxfDisableAutoTabForNumbers,
  qxfDisableAllNestedObjectStyles,
  qxfClipNoWrapParagraph,
  qxCopyNumberSettingsFromStyleToParagraphs,
  qxCopyNumberSettingsFromStyleOnEnter,
  qxDisableNumberPropsInStyles,
  qxKeepTogetherMergedRows,
};
using TQXFormatOptionsEx3 = Set<TQXFormatOptionEx3>;

// Layout to the width of a window.
enum TQXWebPageFormatFlag : uint8_t {
  qxFormatAsWebpage,
  qxNoMinimumWidth,
  qxNoMinimumHeight,
};
using TQXWebPageFormat = Set<TQXWebPageFormatFlag>;

// When embedded objects are asked for their size.
enum TQXMeasureObjectModeFlag : uint8_t {
  qxMeasureInInit,
  qxMeasureInReformat,
  qxMeasureInReformatPar,
  qxMeasureInPaint,
};
using TQXMeasureObjectMode = Set<TQXMeasureObjectModeFlag>;

}  // namespace vexa
