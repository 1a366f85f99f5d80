// The switches of the PDF engine. Hosts and stored settings use their numbers: never reorder.
#pragma once

#include <cstdint>

#include "platform/runtime/types.h"

namespace vexa {

enum TQXDevMode : uint8_t {
  qxNoBITBLTFillRect,
  qxNeverFill,
  qxWhiteBrushIsTransparent,
  qxExactTextPositioning,
  qxNoTextRectClipping,
  qxClipRectSupport,
  qxDontStackWorldModifications,
  qxDontAdjustTextSpacing,
  qxDontCropBitmaps,
  qxAllowTransparentBit,
  qxAlwaysHighResPDF,
  qxNeverHighResPDF,
  qxUseFontWidthArgument,
  qxNoTextScaling,
  qxMetaIsDOTNETEMF,
  qxInputIsWMFData,
  qxHatchBrushIsSolid,
  qxTestIfWeHaveCID,
  qxTextAsGlyphs,
  qxDisableAutoGlyphs,
  qxUseOldFontSubsetting,
  qxSimulateBoldFonts,
  qxConvertColorsToCMYK,
  qxWriteToUnicodeCMAP,
  qxDetailedGradients,
  qxOutlineNumberDetection,
  qxNoAutoTagsForPDFA,
  qxArabicAlwaysAsOutline,
  qxHebrewAlwaysAsOutline,
  qxNoOutlinesForASIANInPDFA,
  qxDontSimulateItalicFonts,
  qxPreserveBookmarkNames,
};
using TQXDevModes = Set<TQXDevMode, uint32_t>;

enum TQXDevModeEx : uint8_t {
  qxDontRecreateClipLevel,
  qxWriteNeedAppearances,
  qxProhibitStretchDIBitsWithMask,
  qxDontSearchForImageDuplicates,
  qxDontDetectHorizontalDistortion,
  qxPrintTextWordByWord,
  qxThaiAlwaysAsOutline,
  qxMoveTopAlignedTextToBaseline,
  qxDisableRotationAlignCorrection,
  qxRenderTextInPathAsGlyph,
  qxDontWriteOutlineCountProperty,
  qxConvertColorsToGray,
  qxUseNegativeWndExt,
  qxSavePenstyleBeforeCliprect,
};
using TQXDevModesEx = Set<TQXDevModeEx, uint32_t>;

enum TVEXAOption : uint8_t {
  qxCreateAutoLinks,
  qxHideToolbar,
  qxHideMenuBar,
  qxHideWindowUI,
  qxCMYKMode,
  qxDisableAutoBoldSimulation,
  qxAllSymbolFontsAsGlyph,
  qxScalingNone,
  qxFitWindow,
  qxCenterWindow,
  qxDisplayDocTitle,
  qxPickTrayByPDFSize,
  qxDecorateAllFontnames,
};
using TVEXAOptions = Set<TVEXAOption, uint32_t>;

enum TQXPDFAMode : uint8_t {
  vexaaOff,
  vexaaLevelA,
  vexaaLevelB,
  vexaaLevel3B,
  vexaaAButInactive,
  vexaaLevel2B,
};

enum TQXPDFFontMode : uint8_t {
  qxUseTrueTypeFonts,              // by name and widths, without font program
  qxEmbedTrueTypeFonts,            // embedded, as a subset where possible
  qxEmbedSymbolTrueTypeFonts,      // only symbol fonts
  qxUseBase14Type1Fonts,           // the fonts that every reader has
  qxEmbedSubsetTrueType_Charsets,  // subset: the glyphs of the whole code page
  qxEmbedSubsetTrueType_UsedChar,  // subset: the characters that were used
  qxEmbedType3,
  qxEmbedCIDFonts,
};

enum TQXPDFCidFontMode : uint8_t {
  qxCIDOff,
  qxCIDUnicode,     // codes are Unicode values, a map leads to the glyphs
  qxCIDSymbolOnly,  // as qxCIDUnicode, for symbol fonts alone
  qxCIDCompressed,  // codes 1, 2, 3 in the order of first use
};

enum TQXCompressStreamMethod : uint8_t {
  qxCompressNone,
  qxCompressFlate,
  qxCompressRunlength,
  qxCompressFastFlate
};
enum TQXEncodeStreamMethod : uint8_t { qxEncodeNone, qxASCII85Encode, qxASCIIHexEncode };

enum TQXPDFPageModes : uint8_t { pwUseNone, qxUseOutlines, qxUseThumbs, qxFullScreen };
enum TQXPDFZoomModes : uint8_t { qxDefaultZoom, qxFitPage, qxFitVertical, qxFitHorizontal };

enum TVEXAPermissionFlag : uint8_t {
  qxpEcryptionEnabled,
  qxpEnablePrinting,
  qxpEnableChanging,
  qxpEnableCopying,
  qxpEnableForms,
  qxpLowQualityPrintOnly,
  qxpEnableDocAssembly,
  qxpEnableFormFieldFillIn,
  qxpEnableAccessibilityOp,
  qxpDoNotEncryptMetadata,
};
using TVEXAPermission = Set<TVEXAPermissionFlag, uint16_t>;
enum TVEXASecurity : uint8_t { qxp40bit, qxp128bit, qxpAES256, qxpAES256V2 };

// What becomes of the pages of an input file.
enum TQXInputFileMode : int32_t {
  kNoInputFile,
  kInputPagesFirst,
  kInputPagesAsForms,  // named "inpage1", "inpage2" and so on
  kInputPagesBeneath,  // forms too, and each new page lies on its own
  kInputPagesLast,
  kInputOnlyRead,
};

// What the engine reports through TQXPDFDevice::Error.
enum TQXPDFErrorCode : int32_t {
  qxeNoBookmark = 1,
  qxeInvalidBitmap = 2,
  qxeCannotOpenFile = 3,
  qxeMetafile = 4,
  qxeText = 5,
  qxeImportFile = 6,
  qxePageNotStarted = 7,
  qxePageAlreadyStarted = 8,
  qxeEmbedFont = 10,
  qxeMessage = 11,
  qxeCannotEmbedFont = 12,
  qxeStartPage = 20,
};

}  // namespace vexa
