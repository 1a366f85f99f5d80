// How numbers, dates and money look to people: one record for the process, and a fixed one for files and
// stored formats. They are alike until a host chooses a language. The system's own is never taken: data that
// a program has always written with a point would be read wrongly on another machine.
#pragma once

#include <string>
#include <string_view>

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
  std::u16string monthNames[12];       // filled with the English ones
  std::u16string monthNamesAlone[12];  // without a day, where some languages have another form
  std::u16string shortMonthNames[12];
  std::u16string dayNames[7];  // Sunday first
  std::u16string shortDayNames[7];
  std::u16string halvesOfDay[2];  // empty where they are AM and PM
  FormatSettings();
};

const FormatSettings& FixedFormat();  // "." and English, whatever SetHostFormat is given
FormatSettings HostFormat();
char16_t HostDecimalSeparator();  // of HostFormat, without a copy of the record
char16_t HostThousandSeparator();
void SetHostFormat(const FormatSettings& settings);
// That of a language, as "de" or "de-CH"; an empty name brings back the fixed one. False when it is not
// known.
bool SetHostLanguage(std::u16string_view tag);

}  // namespace vexa
