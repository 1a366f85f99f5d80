// What kind of character stands at a position.
#include <algorithm>
#include <array>
#include <atomic>

#include "platform/text/unicode.h"
#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

constexpr int kDelimiterCodes = 256;

constexpr auto kStandardDelimiters = [] {
  std::array<bool, kDelimiterCodes> table{};
  for (int code = 0; code < 'A'; ++code) table[code] = code < '0' || code > '9';
  for (const char c : std::string_view("[]{}\\_~")) table[c] = true;
  // Quotation marks and the ellipsis of code page 1252, and the no-break space.
  for (const int code : {130, 132, 133, 139, 145, 146, 147, 148, 155, 160, 171, 187}) table[code] = true;
  return table;
}();

// The codes for which a host wants the opposite.
constinit std::array<std::atomic<bool>, kDelimiterCodes> reversedDelimiters{};

bool IsRightToLeftLetter(char16_t c) {
  return (c >= 0x05B0 && c <= 0x05F4) || (c >= 0x060C && c <= 0x0650);
}

// The direction of the first visible character from pos on, walking by step.
std::optional<bool> DirectionFrom(const TParagraph& par, int pos, int step) {
  for (; par.InText(pos); pos += step)
    if (par.CharItem(pos) > u' ') return IsRightToLeftLetter(par.CharItem(pos));
  return std::nullopt;
}

bool SeparatesDigits(const TParagraph& par, int pos) {
  return IsOneOf(par.CharItem(pos), u".,") && IsDigit(par.CharItem(pos - 1)) &&
         IsDigit(par.CharItem(pos + 1));
}

}  // namespace

bool IsWordDelimiterChar(char16_t c) {
  if (c >= kDelimiterCodes) return c == 0x02DD || (c >= 0x2013 && c <= 0x2044);
  return kStandardDelimiters[c] != reversedDelimiters[c].load(std::memory_order_relaxed);
}

void SetWordDelimiterCode(int code, bool isDelimiter) {
  if (code >= 0 && code < kDelimiterCodes - 1)
    reversedDelimiters[code] = isDelimiter != kStandardDelimiters[code];
}

bool TParagraph::IsWordDelimiter(int pos) const {
  if (!InText(pos)) return true;
  if (!IsWordDelimiterChar(text_[pos]) || SeparatesDigits(*this, pos)) return false;
  const bool contraction = text_[pos] == u'\'' && CharAtIs(pos + 1, u't') &&
                           (!InText(pos + 2) || IsWordDelimiterChar(text_[pos + 2]));
  return !contraction;
}

bool TParagraph::IsLinkDelimiter(int pos) const {
  if (IsSpace(pos) || IsOneOf(text_[pos], u"()[]{}")) return true;
  return text_[pos] == u'.' && InText(pos + 1) && text_[pos + 1] <= u' ';
}

bool TParagraph::IsPunctation(int pos) const {
  return pos > 0 && IsOneOf(CharItem(pos), u"!(),.:;?[]{}");
}

bool TParagraph::IsNum(int pos) const {
  if (!InText(pos)) return false;
  return IsDigit(text_[pos]) || SeparatesDigits(*this, pos) ||
         (IsOneOf(text_[pos], u"+-") && IsDigit(CharItem(pos + 1)));
}

bool TParagraph::IsUppercase(int pos) const {
  return InText(pos) && ToUpperLetter(text_[pos]) == text_[pos];
}

bool TParagraph::IsLowercase(int pos) const {
  return InText(pos) && ToLowerLetter(text_[pos]) == text_[pos];
}

bool TParagraph::IsRTL(int pos, bool defaultValue) const {
  if (Has(paprRightToLeft) && !DocumentHas(*this, qxfMixRTLText)) return !IsDigit(CharItem(pos));
  if (!InText(pos)) return defaultValue;
  if (text_[pos] == kOpeningObjectChar && InText(pos + 1)) ++pos;
  const char16_t c = text_[pos];
  if (c <= u' ' || IsOneOf(c, u"([{+-=")) {
    if (const auto following = DirectionFrom(*this, pos + 1, 1)) return *following;
  }
  if (c <= u' ' || c == 128 || IsOneOf(c, u".,?!-+/\\\"'=[]$"))
    return DirectionFrom(*this, pos - 1, -1).value_or(defaultValue);
  return IsRightToLeftLetter(c);
}

int TParagraph::GetWordOffset(int word) const {
  bool inWord = false;
  for (int pos = 0; word >= 0 && pos < CharCount(); ++pos) {
    const bool wasInWord = std::exchange(inWord, !IsWordDelimiter(pos));
    if (inWord && !wasInWord && word-- == 0) return pos;
  }
  return -1;
}

}  // namespace vexa
