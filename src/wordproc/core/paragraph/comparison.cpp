// Paragraphs as numbers and dates, and the orders by which tables are sorted.
#include <algorithm>
#include <array>

#include "platform/runtime/dates.h"
#include "platform/runtime/numbers.h"
#include "platform/text/locale.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/tables/cell_text.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

template <class Number>
int OrderOf(Number a, Number b) {
  return a < b ? -1 : a > b;
}

int LetterOrder(char16_t a, char16_t b, bool ignoreCase) {
  if (a == b) return 0;
  const int order = OrderOf(CompareText({&a, 1}, {&b, 1}), 0);
  if (order != 0 || ignoreCase) return order;
  return ToLowerLetter(a) == a ? -1 : 1;
}

void SkipBlanksAndTabs(std::u16string_view& text) {
  while (!text.empty() && IsBlankOrTab(text.front())) text.remove_prefix(1);
}

// Takes up to three numbers with the separator between them; returns how many there were.
int TakeNumbers(std::u16string_view& text, char16_t separator, std::array<int, 3>& numbers) {
  constexpr int kBeyondAnyYear = 100000;
  int count = 0;
  for (SkipBlanksAndTabs(text); count < 3 && !text.empty() && IsDigit(text.front());) {
    int& number = numbers[count++] = 0;
    for (; !text.empty() && IsDigit(text.front()); text.remove_prefix(1))
      number = std::min(number * 10 + (text.front() - u'0'), kBeyondAnyYear);
    if (!text.starts_with(separator)) break;
    text.remove_prefix(1);
  }
  return count;
}

// The parts stand in the order of the host's short date. A year of four digits in front is always understood,
// and so are 12/31/2023 and 31.12.2023 where that date begins with the year.
std::u16string OrderOfDate(const std::array<int, 3>& numbers, char16_t separator) {
  constexpr int kMostDays = 31;
  if (numbers[0] > kMostDays) return u"ymd";
  std::u16string usual = FoldAscii(HostFormat().shortDate);
  const bool isOther = numbers[2] > kMostDays || usual.find(separator) == usual.npos;
  return !usual.starts_with(u'y') || !isOther ? usual : separator == u'/' ? u"mdy" : u"dmy";
}

bool TakeDate(std::u16string_view& text, DateFields& fields) {
  const size_t end = text.find_first_not_of(u" 0123456789");
  std::array<int, 3> numbers{};
  if (end == text.npos) return false;
  const char16_t separator = text[end];
  if (TakeNumbers(text, separator, numbers) != 3) return false;
  const std::u16string pattern = OrderOfDate(numbers, separator);
  const auto part = [&](char16_t letter) {
    return numbers[std::ranges::count_if(std::u16string_view(u"ymd"), [&](char16_t other) {
      return pattern.find(other) < pattern.find(letter);
    })];
  };
  fields.year = part(u'y');
  fields.month = part(u'm');
  fields.day = part(u'd');
  if (fields.year < 100) fields.year += fields.year < 70 ? 2000 : 1900;
  return fields.year <= 9999 && fields.month >= 1 && fields.month <= 12 && fields.day >= 1 &&
         fields.day <= 31;
}

// A date, a time or both; 0 for anything else.
DateTime LocalDateOf(std::u16string_view text) {
  const char16_t timeSeparator = HostFormat().timeSeparator;
  const size_t firstMark = text.find_first_not_of(u" 0123456789");
  DateFields fields;
  if (firstMark == text.npos || (text[firstMark] != timeSeparator && !TakeDate(text, fields))) return 0;
  std::array<int, 3> time{};
  TakeNumbers(text, timeSeparator, time);
  SkipBlanksAndTabs(text);
  const bool afternoon = SameText(text, u"pm");
  if (afternoon || SameText(text, u"am"))
    time[0] = time[0] % 12 + (afternoon ? 12 : 0);
  else if (!text.empty())
    return 0;
  if (time[0] > 23 || time[1] > 59 || time[2] > 59) return 0;
  fields.hour = time[0];
  fields.minute = time[1];
  fields.second = time[2];
  return JoinDate(fields);
}

}  // namespace

bool TParagraph::Compare(int start, std::u16string_view text, bool caseSensitive) const {
  if (text.empty() || !InText(start) || text.size() > text_.size() - start) return false;
  const std::u16string_view own = CharItem().substr(start, text.size());
  return caseSensitive ? own == text : CompareText(own, text) == 0;
}

double TParagraph::AsNumber(char16_t decimalSeparator) const {
  if (decimalSeparator == 0) decimalSeparator = HostDecimalSeparator();
  double value = 0;
  double divisor = 1;
  bool negative = false;
  bool inFraction = false;
  bool digitSeen = false;
  for (const char16_t c : FirstTextOf(*this).text_) {
    if (IsDigit(c)) {
      value = value * 10 + (c - u'0');
      if (inFraction) divisor *= 10;
      digitSeen = true;
    } else if (c == decimalSeparator && !inFraction) {
      inFraction = true;
    } else if (!digitSeen) {
      negative ^= c == u'-';
    } else if (c != u',' && c != u'.') {
      break;
    }
  }
  return (negative ? -value : value) / divisor;
}

bool TParagraph::IsNumber() const {
  const std::u16string own = FirstTextOf(*this).GetText();
  std::u16string_view text = own;
  SkipBlanksAndTabs(text);
  return !text.empty() && text.find_first_not_of(u"-0123456789.,") == text.npos;
}

int TParagraph::ComparePar(const TParagraph& other, const CompareParOptions& options) const {
  if (options.asNumber ||
      (AGetDef(attr::ParOnlyNumbers, 0) >= 1 && other.AGetDef(attr::ParOnlyNumbers, 0) >= 1))
    return OrderOf(AsNumber(), other.AsNumber());
  const std::u16string own = TextOfCell(*this), others = TextOfCell(other);
  std::u16string_view a = own, b = others;
  for (bool skip = true;; skip = options.ignoreSpace) {
    if (skip) {
      SkipBlanksAndTabs(a);
      SkipBlanksAndTabs(b);
    }
    if (a.empty() || b.empty()) return OrderOf(a.size(), b.size());
    if (const int order = LetterOrder(a.front(), b.front(), options.ignoreCase)) return order;
    a.remove_prefix(1);
    b.remove_prefix(1);
  }
}

int TParagraph::ComparePar(const TParagraph& other, CompareMethod method) const {
  const auto orderOf = [&](auto valueOf) {
    return OrderOf(valueOf(FirstTextOf(*this)), valueOf(FirstTextOf(other)));
  };
  switch (method) {
    case CompareMethod::TextIgnoringCase:
      return OrderOf(CompareText(TextOfCell(*this), TextOfCell(other)), 0);
    case CompareMethod::Numbers:
      return orderOf(
          [](const TParagraph& par) { return ParseHostNumber(par.GetText()).value_or(par.AsNumber()); });
    case CompareMethod::Dates:
      return orderOf([](const TParagraph& par) { return LocalDateOf(par.GetText()); });
    default: return ComparePar(other);
  }
}

}  // namespace vexa
