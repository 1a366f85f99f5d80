#include "reports/formula/written_numbers.h"

#include <algorithm>
#include <string>

#include "platform/runtime/error.h"
#include "platform/text/code_pages.h"
#include "platform/text/locale.h"
#include "platform/text/number_texts.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr std::u16string_view kDigits = u"0123456789";

bool HasCase(char16_t c) {
  return ToUpperLetter(c) != ToLowerLetter(c);
}

// The letters around the number; nothing for a text that is no amount.
std::optional<std::u16string> UnitOf(std::u16string_view text) {
  constexpr std::u16string_view kBetweenDigits = u"0123456789.,' \u00A0\u2019\u202F";
  const size_t first = text.find_first_of(kDigits), last = text.find_last_of(kDigits);
  if (first == text.npos) return text.empty() ? std::optional(std::u16string()) : std::nullopt;
  if (text.substr(first, last - first).find_first_not_of(kBetweenDigits) != text.npos) return std::nullopt;
  std::u16string unit;
  for (size_t at = 0; at < text.size(); ++at)
    if ((at < first || at > last) && HasCase(text[at])) unit += ToUpperLetter(text[at]);
  return unit;
}

}  // namespace

std::optional<double> QXRepExtractNumber(std::u16string_view text) {
  constexpr size_t kMostDigits = 100;
  // As amounts are written in some languages, and in print.
  constexpr char16_t kMinusSign = u'\u2212', kEnDash = u'\u2013';
  if (text.empty()) return 0;
  const char16_t separator = HostDecimalSeparator();
  std::u16string digits;
  bool negative = false, hasDigit = false, minusBehind = false;
  const auto isDigitAt = [&](size_t at) { return at < text.size() && text[at] >= u'0' && text[at] <= u'9'; };
  for (size_t at = 0; at < text.size(); ++at) {
    const char16_t c = text[at];
    const bool isDigit = isDigitAt(at);
    // The point of "Fr. 12.50" belongs to the word.
    const bool parts = c == separator && isDigitAt(at + 1) && (at == 0 || !HasCase(text[at - 1]));
    if ((isDigit || parts) && digits.size() < kMostDigits) digits += c;
    const bool isMinus = c == u'-' || c == kMinusSign || (c == kEnDash && isDigitAt(at + 1));
    if (digits.empty() && (c == u'(' || isMinus)) negative = !negative;
    // Credits in accounts, as "5.00-"; "5.-" is no cents.
    if (isMinus && at > 0 && isDigitAt(at - 1)) minusBehind = at + 1 == text.size() || text[at + 1] == u' ';
    minusBehind &= !isDigit;
    hasDigit |= isDigit;
  }
  if (!hasDigit) return std::nullopt;
  const std::optional<double> value = TextToFloat(digits);
  if (!value) throw ConvertError("'" + ToUtf8(digits) + "' is not a valid floating point value");
  return negative || minusBehind ? -*value : *value;
}

std::optional<double> AmountIn(std::u16string_view text) {
  try {
    return QXRepExtractNumber(text);
  } catch (const ConvertError&) {
    return std::nullopt;
  }
}

bool AreAmountsAlike(std::u16string_view left, std::u16string_view right, bool ofOneUnit) {
  const std::optional<std::u16string> ofLeft = UnitOf(left), ofRight = UnitOf(right);
  if (!ofLeft || !ofRight) return false;
  return *ofLeft == *ofRight || (!ofOneUnit && (ofLeft->empty() || ofRight->empty()));
}

}  // namespace vexa
