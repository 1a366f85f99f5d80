// What kinds of paragraphs, text blocks and pages a document is made of.
// Members stand in their stored order: files and hosts hold their numbers.
#pragma once

#include <string_view>

#include "platform/runtime/types.h"

namespace vexa {

// What a node of the document tree is.
enum TQXParagraphType : uint8_t {
  qxIsSTDPar,
  qxIsHTML_DIV,
  qxIsHTML_LI,
  qxIsHTML_CODE,
  qxIsXMLTag,
  qxIsXMLComment,
  qxIsTable,
  qxIsTableRow,
  qxIsXMLTopLevel,
  qxIsXMLSubLevel,
  qxIsXMLDataLevel,
  qxIsReportGroup,
  qxIsReportHeaderBand,
  qxIsReportDataBand,
  qxIsReportFooterBand,
  qxIsHTML_UOL,
  qxIsTextBoxPar,
  qxIsTableRowGroup,
  qxIsTableTemplateList,
};
using TQXParagraphTypes = Set<TQXParagraphType>;
constexpr TQXParagraphTypes kReportBandTypes{qxIsReportGroup, qxIsReportHeaderBand, qxIsReportDataBand,
                                             qxIsReportFooterBand};

// What a text block is for.
enum TQXPagePropertyKind : uint8_t {
  qxIsBody,
  qxIsHeader,
  qxIsFooter,
  qxIsFootnote,
  qxIsLoadedBody,
  qxIsDeleted,
  qxIsOwnerSelected,
};
using TQXPagePropertyKinds = Set<TQXPagePropertyKind>;

// The pages on which a header or footer appears.
enum TQXPagePropertyRange : uint8_t {
  qxraOnAllPages,
  qxraOnOddPages,
  qxraOnEvenPages,
  qxraOnFirstPage,
  qxraOnLastPage,
  qxraNotOnFirstAndLastPages,
  qxraNotOnLastPage,
  qxraNamed,
  qxraIgnored,
  qxraNotOnFirstPage,
  qxraOnGivenPageNr,
  qxraTemporary,
};
using TQXPagePropertyRanges = Set<TQXPagePropertyRange>;
// The names of these ranges in files.
constexpr std::u16string_view kBlockRangeNames[] = {
    u"OnAllPages",     u"OnOddPages",    u"OnEvenPages",
    u"OnFirstPage",    u"OnLastPage",    u"NotOnFirstAndLastPages",
    u"NotOnLastPage",  u"Named",         u"Ignored",
    u"NotOnFirstPage", u"OnGivenPageNr", u"Temporary",
};

// Paper sizes that have a name.
enum TQXPageSettings : uint8_t {
  qx_Custom,
  qx_Letter,
  qx_Legal,
  qx_Executive,
  qx_DinA1,
  qx_DinA2,
  qx_DinA3,
  qx_DinA4,
  qx_DinA5,
  qx_DinA6,
};

}  // namespace vexa
