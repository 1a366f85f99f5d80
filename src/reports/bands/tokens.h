// Turns a text with tokens into a report template. With "<<", ">>", ":" and "#":
//
//   <<#Orders "alias" +table @start code>>      a group starts; markers have a paragraph to themselves
//   <<:HEADER +between>>                        a band: DATA, HEADER, FOOTER or a variant of these
//   <<:DATA ?Paid="no" @prepare code>>          a condition: a field, "=" or "#" (is not), and a text
//                                               in quotes, null, zero or defined
//   Dear <<Name "caption" +spc>>                a merge field with its switches
//   <<#/Orders @finish code>>                   the group ends
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/runtime/types.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// Hosts hold the numbers of the bits of these three.
enum TokenOption : uint8_t {
  kConvertFields,
  kCheckGroups,  // is implied by the next two
  kConvertBands,
  kConvertGroups,
  kClearTokenMarks = 6,  // qxstParError and qxstParWarning, which mark the paragraphs at fault
  kBandEndIsDataBand,
};
using TokenOptions = Set<TokenOption, uint8_t>;

enum TokenError : uint8_t {
  kGroupNotClosed,
  kWrongGroupEnd,
  kBandEndMarker,
  kMarkerBehindText,
  kUnknownBand,
  kTokenNotClosed,
  kWrongCondition,
  kMarkerInTable,
  kTooManyGroupsAround,
};
using TokenErrors = Set<TokenError, uint16_t>;

// One line for each error.
std::u16string TokenComplaints(TokenErrors errors);

enum TokenTextError : uint8_t { kTokenWithoutName, kBadCondition = 2, kStrayLetter, kOpenQuote };

struct TokenSyntax {
  std::u16string start = u"<<", end = u">>";
  char16_t band = u':', group = u'#';
};

struct TokenText {
  std::u16string name, display, formula;
  std::vector<std::u16string> options;
  Set<TokenTextError, uint8_t> errors;
};
TokenText QXParseTokenText(bool isBand, std::u16string_view text);

// Without a block the body is taken. Groups that do not match end the work before any is made.
TokenErrors ConvertTokens(TQXRTFDataCollectionBase& document, TokenOptions options,
                          TQXRTFDataBlock* block = nullptr, const TokenSyntax& syntax = {});

}  // namespace vexa
