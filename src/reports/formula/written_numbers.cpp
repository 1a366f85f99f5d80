/*
 * Finds the number that counts in a text written for people, and compares the units written around
 * such numbers. QXRepExtractNumber walks through the text once, lets EndOfNumber measure each
 * number, ranks it by its surroundings and keeps the best with its sign. AreAmountsAlike goes by
 * the letters from UnitOf and leaves the values aside. Formatted texts are first reduced to what
 * they show.
 */
#include "reports/formula/written_numbers.h"

#include <algorithm>
#include <string>

#include "platform/runtime/blanks.h"
#include "platform/runtime/error.h"
#include "platform/text/code_pages.h"
#include "platform/text/locale.h"
#include "platform/text/number_texts.h"
#include "platform/text/unicode.h"
#include "reports/formula/shown_text.h"

namespace vexa {
namespace {

constexpr std::u16string_view kDigits = u"0123456789";

// Takes a character for a letter if it has two cases, so digits, blanks and signs such as "%" are
// none.
bool HasCase(char16_t c) {
  return ToUpperLetter(c) != ToLowerLetter(c);
}

// The letters around the number; nothing for a text that is no amount.
std::optional<std::u16string> UnitOf(std::u16string_view text) {
  constexpr std::u16string_view kBetweenDigits = u"0123456789.,' \u00A0\u2019\u202F";
  if (const auto shown = ShownTextOfFormatted(text)) return UnitOf(*shown);
  const size_t first = text.find_first_of(kDigits), last = text.find_last_of(kDigits);
  if (first == text.npos) return text.empty() ? std::optional(std::u16string()) : std::nullopt;
  // Something else between the first and the last digit, as in "5 x 3", means more than one plain
  // amount. For "EUR 5.00" and "5.00 eur" the unit is "EUR" alike.
  if (text.substr(first, last - first).find_first_not_of(kBetweenDigits) != text.npos) return std::nullopt;
  std::u16string unit;
  for (size_t at = 0; at < text.size(); ++at)
    if ((at < first || at > last) && HasCase(text[at])) unit += ToUpperLetter(text[at]);
  return unit;
}

bool IsDigitAt(std::u16string_view text, size_t at) {
  return at < text.size() && text[at] >= u'0' && text[at] <= u'9';
}

// As amounts are written in some languages, and in print.
constexpr char16_t kMinusSign = u'\u2212', kEnDash = u'\u2013';

bool IsMinus(char16_t c) {
  constexpr std::u16string_view kOthers = u"-\u2010\u2011\u2012";
  return c == kMinusSign || c == kEnDash || kOthers.find(c) != kOthers.npos;
}

// Credits, as "5.00-" and "5.00 -".
bool IsMinusBehind(std::u16string_view rest) {
  // In "5-7" a digit follows the minus, so it does not belong to the 5.
  if (!rest.empty() && IsMinus(rest[0])) return rest.size() == 1 || rest[1] == u' ';
  rest = Trim(rest);
  return rest.size() == 1 && IsMinus(rest[0]);
}

// Names of currencies, as in "EUR \u2013 5.00", are none.
bool HasNoWords(std::u16string_view text) {
  return std::ranges::none_of(text, [](char16_t c) { return HasCase(c) && c == ToLowerLetter(c); });
}

// Blanks and apostrophes only part thousands; any others stand between two numbers.
size_t EndOfNumber(std::u16string_view text, size_t at, char16_t separator) {
  constexpr std::u16string_view kBetweenThousands = u" '\u00A0\u2009\u2019\u202F";
  constexpr size_t kThousand = 3;
  for (bool isWhole = true;; ++at) {
    const size_t start = at;
    while (IsDigitAt(text, at)) ++at;
    // A mark without a digit behind it is not part of the number, like the full stop in "costs
    // 5.".
    if (!IsDigitAt(text, at + 1)) return at;
    size_t next = at + 1;
    while (IsDigitAt(text, next)) ++next;
    const char16_t mark = text[at];
    const bool isThousand = isWhole && at - start <= kThousand && next - at - 1 == kThousand &&
                            kBetweenThousands.find(mark) != kBetweenThousands.npos;
    if (mark != u'.' && mark != u',' && mark != separator && !isThousand) return at;
    isWhole &= mark != separator;
  }
}

}  // namespace

std::optional<double> QXRepExtractNumber(std::u16string_view text) {
  constexpr size_t kMostDigits = 100;
  if (text.empty()) return 0;
  if (const auto shown = ShownTextOfFormatted(text)) return QXRepExtractNumber(*shown);
  const char16_t separator = HostDecimalSeparator();
  // From the weakest to the strongest, since the ranks are compared below. A later number of equal
  // rank replaces the earlier one: "2 x 5.00" gives 5, but "5.00 (2)" stays 5 because a number in
  // brackets ranks lower.
  enum { None, InRemark, InWord, Share, Amount } best = None;
  std::u16string digits;
  bool isNegative = false, turnsSign = false, isRemark = false;
  for (size_t at = 0; at < text.size(); ++at) {
    const char16_t c = text[at];
    const bool behindLetter = at > 0 && HasCase(text[at - 1]);
    // The point of "Fr. 12.50" belongs to the word.
    if (!IsDigitAt(text, at) && (c != separator || behindLetter || !IsDigitAt(text, at + 1))) {
      // Only before the first number, a minus may stand apart and brackets mean one.
      const bool mayStandApart = best == None && (c != kEnDash || HasNoWords(text.substr(0, at)));
      // Behind the first number a hyphen must touch the next digit: "5 -3" gives -3, but "5 - 3"
      // gives 3.
      const bool isMinus = IsMinus(c) && (c == kMinusSign || mayStandApart || IsDigitAt(text, at + 1));
      // "(5.00)" gives -5 in this way, though it ranks as a remark.
      if (isMinus || (c == u'(' && best == None)) turnsSign = !turnsSign;
      if (c == u'(' || c == u')') isRemark = c == u'(';
      continue;
    }
    const size_t end = EndOfNumber(text, at, separator);
    const bool minusBehind = IsMinusBehind(text.substr(end));
    const bool isShare = TrimLeft(text.substr(end)).starts_with(u'%');  // 100.00 incl. 20% VAT
    if (const auto kind = isRemark       ? InRemark
                          : isShare      ? Share
                          : behindLetter ? InWord
                                         : Amount;
        kind >= best) {
      best = kind;
      isNegative = turnsSign || minusBehind;
      digits.clear();
      // Drops the marks between thousands and keeps only what TextToFloat needs.
      for (const char16_t digit : text.substr(at, end - at))
        if (digit == separator || (digit >= u'0' && digit <= u'9')) digits += digit;
    }
    // A sign counts for the next number only.
    turnsSign = false;
    // The loop adds 1, so reading goes on at the end of the number, or one further to step over
    // the minus of "5.00-", which must not turn the number after it.
    at = end - (minusBehind ? 0 : 1);
  }
  if (best == None) return std::nullopt;
  const std::optional<double> value = TextToFloat(digits.substr(0, kMostDigits));
  if (!value) throw ConvertError("'" + ToUtf8(digits) + "' is not a valid floating point value");
  return isNegative ? -*value : *value;
}

// Nothing comes back both for a text without digits and for digits that cannot be converted, while
// an empty text gives 0.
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
  // "5 EUR" and "7" are alike unless ofOneUnit is set; "5 EUR" and "7 USD" never are.
  return *ofLeft == *ofRight || (!ofOneUnit && (ofLeft->empty() || ofRight->empty()));
}

}  // namespace vexa
