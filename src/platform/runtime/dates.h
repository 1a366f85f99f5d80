// Dates as days since 30 December 1899, the time as the fraction of a day.
#pragma once

#include <cstdint>

namespace vexa {

using DateTime = double;

struct DateFields {
  int year = 1899, month = 12, day = 30;
  int hour = 0, minute = 0, second = 0, millisecond = 0;
};

DateTime Now();                       // local time
DateTime ToUtc(DateTime local);       // by the time zone that held at that time
DateFields SplitDate(DateTime date);  // rounded to the millisecond
DateTime JoinDate(const DateFields& fields);
DateTime FromUnixTime(int64_t seconds);  // local time
uint32_t TickCount();                    // milliseconds, from any start

}  // namespace vexa
