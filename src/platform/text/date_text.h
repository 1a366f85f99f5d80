// Dates and times as people read them, after a picture such as "dddd, d MMMM yyyy" or "h:mm am/pm".
//
//   d dd ddd dddd   day: number, two digits, short and long name of the weekday; ddddd and dddddd: the
//                   short and the long date of the settings
//   m mm mmm mmmm   month likewise; "m" and "mm" are the minute where they follow the hour
//   yy yyyy bbbb    year; bbbb: as it is counted in Thailand
//   h hh n nn s ss  hour, minute, second; z and zzz: milliseconds
//   t tt c          the short and the long time of the settings; short date and long time
//   am/pm a/p       the half of the day, in the case in which it is written; hours then run to 12
//   / :             the separators of the settings
//   'text' "text"   as it stands, like all other characters
//
// Only in pictures with ideographs, such as "ggge年M月d日(aaa)" or "EEEE年O月A日星期W":
//
//   g gg ggg e ee   the era of Japan (R, 令 or 令和) and its year, for dates since 2019; without a "g", the
//                   year of Taiwan
//   eeee o a        year, month and day in Chinese numerals
//   aaa aaaa w      weekday: short and long in Japanese, in Chinese
//
// The case of the letters does not count. A picture may come from any file: nothing in it can do harm.
#pragma once

#include <string>
#include <string_view>

#include "platform/runtime/dates.h"
#include "platform/text/locale.h"

namespace vexa {

std::u16string FormatDateTime(std::u16string_view picture, DateTime date, const FormatSettings& settings);

}  // namespace vexa
