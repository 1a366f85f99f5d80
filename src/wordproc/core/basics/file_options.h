// What readers and writers of documents take over or leave out.
#pragma once

#include "platform/runtime/types.h"

namespace vexa {

enum THTMLStoreOption : uint8_t {
  soStrictXHTML,
  spDontWriteNBSP,
  soOnlyHTMLBody,
  soDontWriteStyleSheet,
  soWriteBasefontTag,
  soNoSPANBackgroundColor,
  soSPANInsteadOfFontTag,
  soOnlyFieldTags,
  soNoEntities,
  soCreateImageEventForAllImages,
  soAllUnicodeEntities,
  soNoHeaderFooterText,
  soWriteFragmentCode,
};
using THTMLStoreOptions = Set<THTMLStoreOption>;

enum TStoreOption : uint8_t {
  soDontSaveListText,
  soDontSaveListStyle,
  soSaveOldPNNumbering,
  soNoStyleTable,
  soAllStylesInCollection,
  soWriteObjectsAsRTFBinary,
  soAlwaysEmbedFilesInRTF,
  soNoQuorileHeaderFooterRTF,
  soNoHeaderText,
  soNoFooterText,
  soSelectionMarker,
  soWriteDefaultBorderProps,
  soNoNoNestTableText,
  soNoCharacterAttributes,
  soNoRTFStartTags,
  soUseUnicode,
  soNoFontTable,
  soNoColorTableInRTF,
  soNoPageFormatInRTF,
  soNoSectionFormatInRTF,
  soNoShadingInformation,
  soANSIFormfeedCode,
  soNoRTFVariables,
  soWriteCellsAsParagraphs,
  soDontWriteOpenTagsAutsideOfStartPar,
};
using TStoreOptions = Set<TStoreOption>;

enum TLoadOption : uint8_t {
  loIgnoreDefaultTabstop,
  loIgnorePageSize,
  loIgnoreHeaderFooter,
  loDontLoadRTFVariables,
  loDontAddRTFVariables,
  loIgnorePageMargins,
  loIgnoreOutlineStyles,
  loIgnoreFonts,
  loIgnoreFontSize,
  loIgnoreColorTable,
  loPrintHeaderFooterParameter,
  loIgnoreStylesheet,
  loIgnoreUnknownStyles,
  loDontOverwriteExistingStyles,
  loAddOnlyUsedStyles,
  loIgnoreListTable,
  loIgnoreOldStyleListTable,
  loIgnoreNumberDefs,
  loDontIgnoreNumberText,
  loDontDeleteAttrEqualToParStyle,
  loNoCharStyles,
  loANSIFormfeedCode,
  loLoadKEEPNProperty,
  loSelectionMarker,
  loIgnoreGraphics,
  loIgnoreQuorileObjects,
  loNoRTFStartTags,
  loIgnorePageFrame,
  loAlwaysAppendTextInTopLevel,
};
using TLoadOptions = Set<TLoadOption>;

enum TLoadHTMLOption : uint8_t {
  loIgnoreEmbeddedCSSStyleSheet,
  loIgnoreEmbeddedScript,
  loIgnoreLinkedCSSStyleSheet,
  loIgnoreSPANTag,
  loDoNotCreateSPANObjects,
  loIgnoreStyleParameter,
  loIgnoreStdHTMLParams,
  loIgnoreShading,
  loIgnoreTextOutsideOfHTMLTag,
  loIgnoreTextOutsideOfBodyTag,
};
using TLoadHTMLOptions = Set<TLoadHTMLOption>;

// How embedded objects are written into RTF.
enum TQXObjectWriteRTFModeGlobal : uint8_t {
  wobStandard,
  wobRTF,
  wobStandardAndRTF,
  wobDontSaveImages,
  wobStandardNoBinary,
  wobRTFNoBinary,
};

}  // namespace vexa
