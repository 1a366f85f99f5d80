#include "platform/runtime/dates.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <ctime>

namespace vexa {
namespace {

constexpr int64_t kDayMilliseconds = 86'400'000;
constexpr int64_t kUnixEpochDay = 25569;  // 1 January 1970
constexpr int64_t kFirstDay = -693593;    // 1 January of the year 1
constexpr int64_t kLastDay = 2958465;     // 31 December 9999

// Rounds down, also below zero.
struct Division {
  int64_t quotient, rest;
  Division(int64_t value, int64_t divisor) : quotient(value / divisor), rest(value % divisor) {
    if (rest >= 0) return;
    --quotient;
    rest += divisor;
  }
};

// Whole milliseconds since 30 December 1899, and back. The fraction of a date is the time of its day, also
// before that day: -1.25 is 29 December at six in the morning.
DateTime FromMilliseconds(int64_t time) {
  Division day(time, kDayMilliseconds);
  double fraction = static_cast<double>(day.rest) / kDayMilliseconds;
  return static_cast<double>(day.quotient) + (day.quotient < 0 ? -fraction : fraction);
}

int64_t ToMilliseconds(DateTime date) {
  if (std::isnan(date)) return 0;
  date = std::clamp(date, double(kFirstDay) - 1, double(kLastDay) + 1);
  double day = std::trunc(date);
  int64_t time = int64_t(day) * kDayMilliseconds + std::llround(std::fabs(date - day) * kDayMilliseconds);
  return std::clamp(time, kFirstDay * kDayMilliseconds, (kLastDay + 1) * kDayMilliseconds - 1);
}

DateTime FromLocalTime(const std::tm& local, int millisecond) {
  return JoinDate({local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min,
                   std::min(local.tm_sec, 59), millisecond});
}

}  // namespace

DateFields SplitDate(DateTime date) {
  Division day(ToMilliseconds(date), kDayMilliseconds);
  std::chrono::year_month_day calendar =
      std::chrono::sys_days(std::chrono::days(day.quotient - kUnixEpochDay));
  auto time = static_cast<int>(day.rest);
  DateFields fields;
  fields.year = int(calendar.year());
  fields.month = static_cast<int>(unsigned(calendar.month()));
  fields.day = static_cast<int>(unsigned(calendar.day()));
  fields.hour = time / 3'600'000;
  fields.minute = time / 60'000 % 60;
  fields.second = time / 1000 % 60;
  fields.millisecond = time % 1000;
  return fields;
}

// Fields beyond their range count on: month 13 is the next January, hour 25 one o'clock of the next day.
DateTime JoinDate(const DateFields& fields) {
  Division year(int64_t(fields.year) * 12 + fields.month - 1, 12);
  auto first = std::chrono::year(static_cast<int>(std::clamp<int64_t>(year.quotient, -32000, 32000))) /
               std::chrono::month(static_cast<unsigned>(year.rest) + 1) / 1;
  int64_t day = std::chrono::sys_days(first).time_since_epoch().count() + kUnixEpochDay + fields.day - 1;
  return FromMilliseconds(day * kDayMilliseconds + int64_t(fields.hour) * 3'600'000 +
                          int64_t(fields.minute) * 60'000 + int64_t(fields.second) * 1000 +
                          fields.millisecond);
}

DateTime Now() {
  std::timespec now{};
  std::timespec_get(&now, TIME_UTC);
  std::tm local{};
  if (!localtime_r(&now.tv_sec, &local)) return 0;
  return FromLocalTime(local, static_cast<int>(now.tv_nsec / 1'000'000));
}

DateTime FromUnixTime(int64_t seconds) {
  std::time_t time = seconds;
  std::tm local{};
  return localtime_r(&time, &local) ? FromLocalTime(local, 0) : 0;
}

DateTime ToUtc(DateTime date) {
  DateFields fields = SplitDate(date);
  std::tm local{};
  local.tm_year = fields.year - 1900;
  local.tm_mon = fields.month - 1;
  local.tm_mday = fields.day;
  local.tm_hour = fields.hour;
  local.tm_min = fields.minute;
  local.tm_sec = fields.second;
  local.tm_isdst = -1;  // the zone's own rules tell
  local.tm_wday = -1;   // stays when the time cannot be told; the result alone does not show it
  std::time_t time = std::mktime(&local);
  if (local.tm_wday < 0) return date;
  return FromMilliseconds((kUnixEpochDay * 86'400 + time) * 1000 + fields.millisecond);
}

uint32_t TickCount() {
  auto now = std::chrono::steady_clock::now().time_since_epoch();
  return static_cast<uint32_t>(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
}

}  // namespace vexa
