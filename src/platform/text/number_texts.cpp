#include "platform/text/number_texts.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "platform/runtime/numbers.h"
#include "platform/text/date_text.h"
#include "platform/text/locale.h"

namespace vexa {
namespace {

constexpr int kSignificant = 15;

std::u16string Widen(std::string_view text) {
  return {text.begin(), text.end()};
}

}  // namespace

std::optional<int32_t> TextToInteger(std::u16string_view text) {
  int32_t value = StrToIntDef(text, 0);
  // A text that is no number gives either default.
  if (value == 0 && StrToIntDef(text, 1) != 0) return std::nullopt;
  return value;
}

std::optional<double> TextToFloat(std::u16string_view text) {
  char16_t separator = HostDecimalSeparator();
  if (separator == u'.') return ParseFloat(text);
  if (text.find(u'.') != text.npos) return std::nullopt;
  std::u16string withPoint(text);
  std::replace(withPoint.begin(), withPoint.end(), separator, u'.');
  return ParseFloat(withPoint);
}

std::u16string FloatToText(double value) {
  if (std::isnan(value)) return u"NAN";
  if (std::isinf(value)) return value < 0 ? u"-INF" : u"INF";
  if (value == 0) return u"0";

  // d.ddddde+xx
  char buffer[40];
  char* end = std::to_chars(buffer, std::end(buffer), std::fabs(value), std::chars_format::scientific,
                            kSignificant - 1)
                  .ptr;
  std::string_view written(buffer, static_cast<size_t>(end - buffer));
  size_t mark = written.find('e');
  std::string digits(written.substr(0, 1));
  digits += written.substr(2, mark - 2);
  digits.erase(digits.find_last_not_of('0') + 1);
  int exponent = 0;
  std::string_view power = written.substr(mark + 1);
  if (power.front() == '+') power.remove_prefix(1);
  std::from_chars(power.data(), power.data() + power.size(), exponent);

  std::u16string text = value < 0 ? u"-" : u"";
  size_t whole = 1;  // digits in front of the separator
  bool scientific = exponent >= kSignificant || exponent < -5;
  if (!scientific && exponent < 0) {
    digits.insert(0, static_cast<size_t>(-exponent), '0');
  } else if (!scientific) {
    whole = static_cast<size_t>(exponent) + 1;
    if (digits.size() < whole) digits.resize(whole, '0');
  }
  text += Widen(digits.substr(0, whole));
  if (digits.size() > whole) text += HostDecimalSeparator() + Widen(digits.substr(whole));
  if (scientific) text += u'E' + IntToStr16(exponent);
  return text;
}

std::u16string FloatToAmountText(double value, int precision, int decimals) {
  const FormatSettings format = HostFormat();
  std::string number =
      FormatFixed(std::fabs(value), std::clamp(decimals, 0, 18), std::clamp(precision, 1, 18));
  size_t point = std::min(number.find('.'), number.size());
  std::u16string amount = Widen(number);
  if (point < amount.size()) amount[point] = format.decimalSeparator;
  for (size_t i = point; format.thousandSeparator != 0 && i > 3;)
    amount.insert(amount.begin() + static_cast<ptrdiff_t>(i -= 3), format.thousandSeparator);
  bool isZero = number.find_first_of("123456789") == number.npos;
  return value < 0 && !isZero ? u'-' + amount : amount;
}

std::u16string FloatToCurrencyText(double value, int precision, int decimals) {
  const FormatSettings format = HostFormat();
  std::u16string amount = FloatToAmountText(value, precision, decimals);
  const bool negative = amount.starts_with(u'-');
  if (negative) amount.erase(0, 1);
  const std::u16string gap = format.currencyFormat >= 2 ? u" " : u"";
  amount = format.currencyFormat % 2 == 0 ? format.currency + gap + amount : amount + gap + format.currency;
  return negative ? u'-' + amount : amount;
}

std::u16string DateToText(DateTime date) {
  const FormatSettings format = HostFormat();
  return FormatDateTime(format.shortDate, date, format);
}

}  // namespace vexa
