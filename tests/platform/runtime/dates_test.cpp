#include "platform/runtime/dates.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

std::string Shown(DateTime date) {
  DateFields f = SplitDate(date);
  std::string text;
  for (int field : {f.year, f.month, f.day, f.hour, f.minute, f.second, f.millisecond})
    text += IntToStr(field) + " ";
  return text;
}

// The process's time zone for one test.
class TimeZone {
 public:
  explicit TimeZone(const char* name) {
    if (const char* old = getenv("TZ")) old_ = old;
    Set(name);
  }
  ~TimeZone() { Set(old_.c_str()); }

 private:
  static void Set(const char* name) {
    *name ? setenv("TZ", name, 1) : unsetenv("TZ");
    tzset();
  }
  std::string old_;
};

TEST(Dates, DaysSince1899) {
  struct Case {
    DateTime date;
    const char* fields;
  };
  const Case cases[] = {{0, "1899 12 30 0 0 0 0 "},
                        {25569.5, "1970 1 1 12 0 0 0 "},
                        {45351.25, "2024 2 29 6 0 0 0 "},
                        {-1.25, "1899 12 29 6 0 0 0 "},
                        {2958465.75, "9999 12 31 18 0 0 0 "}};
  for (const Case& c : cases) {
    EXPECT_EQ(Shown(c.date), c.fields);
    EXPECT_EQ(JoinDate(SplitDate(c.date)), c.date);
  }
  // Within half a millisecond of midnight it is the next day.
  EXPECT_EQ(Shown(45350.9999999999), "2024 2 29 0 0 0 0 ");
  EXPECT_EQ(Shown(JoinDate({2024, 13, 31, 25, 0, 0, 1})), "2025 2 1 1 0 0 1 ");
  EXPECT_EQ(Shown(1e300), "9999 12 31 23 59 59 999 ");
  EXPECT_EQ(Shown(-1e300), "1 1 1 0 0 0 0 ");
}

TEST(Dates, TimeZoneOfThatTime) {
  TimeZone zone("CET-1CEST,M3.5.0,M10.5.0/3");
  EXPECT_EQ(Shown(ToUtc(JoinDate({2024, 1, 15, 12, 0, 0, 5}))), "2024 1 15 11 0 0 5 ");
  EXPECT_EQ(Shown(ToUtc(JoinDate({2024, 7, 15, 1, 30, 0, 0}))), "2024 7 14 23 30 0 0 ");
  EXPECT_EQ(Shown(ToUtc(JoinDate({1970, 1, 1, 0, 59, 59, 0}))), "1969 12 31 23 59 59 0 ");
  EXPECT_EQ(Shown(FromUnixTime(0)), "1970 1 1 1 0 0 0 ");
  double now = static_cast<double>(std::time(nullptr)) / 86400 + 25569;
  EXPECT_NEAR(ToUtc(Now()), now, 5.0 / 86400);
}

}  // namespace
}  // namespace vexa
