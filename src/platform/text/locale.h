// How numbers, dates and money look to people: one record for the process, and a fixed one.
// They start out alike, and no exported function changes the first.
#pragma once

#include <string>

namespace vexa {

struct FormatSettings {
  char16_t decimalSeparator = u'.';
  char16_t thousandSeparator = u',';
  char16_t dateSeparator = u'/';
  char16_t timeSeparator = u':';
  std::u16string currency = u"$";
  int currencyFormat = 0;  // 0 $1, 1 1$, 2 $ 1, 3 1 $
  std::u16string shortDate = u"yyyy-mm-dd";
  std::u16string longDate = u"d mmmm yyyy";
  std::u16string shortTime = u"hh:nn";
  std::u16string longTime = u"hh:nn:ss";
  std::u16string monthNames[12];  // filled with the English ones
  std::u16string shortMonthNames[12];
  std::u16string dayNames[7];  // Sunday first
  std::u16string shortDayNames[7];
  FormatSettings();
};

const FormatSettings& FixedFormat();  // "." and English, whatever SetHostFormat is given
FormatSettings HostFormat();
char16_t HostDecimalSeparator();  // of HostFormat, without a copy of the record
void SetHostFormat(const FormatSettings& settings);

}  // namespace vexa
