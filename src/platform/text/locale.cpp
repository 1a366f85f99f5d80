#include "platform/text/locale.h"

#include <atomic>
#include <memory>
#include <mutex>

namespace vexa {
namespace {

constexpr const char16_t* kMonths[12] = {u"January",   u"February", u"March",    u"April",
                                         u"May",       u"June",     u"July",     u"August",
                                         u"September", u"October",  u"November", u"December"};
constexpr const char16_t* kDays[7] = {u"Sunday",   u"Monday", u"Tuesday", u"Wednesday",
                                      u"Thursday", u"Friday", u"Saturday"};

std::mutex hostLock;
auto& hostFormat = *new std::shared_ptr<const FormatSettings>;  // none until it is set
std::atomic<char16_t> hostDecimalSeparator{u'.'}, hostThousandSeparator{u','};

}  // namespace

FormatSettings::FormatSettings() {
  for (size_t i = 0; i < 12; ++i) {
    monthNames[i] = kMonths[i];
    shortMonthNames[i] = monthNames[i].substr(0, 3);
  }
  for (size_t i = 0; i < 7; ++i) {
    dayNames[i] = kDays[i];
    shortDayNames[i] = dayNames[i].substr(0, 3);
  }
}

const FormatSettings& FixedFormat() {
  static const FormatSettings& settings = *new FormatSettings;
  return settings;
}

bool HostHasFormat() {
  std::lock_guard lock(hostLock);
  return hostFormat != nullptr;
}

FormatSettings HostFormat() {
  std::shared_ptr<const FormatSettings> settings;
  {
    std::lock_guard lock(hostLock);
    settings = hostFormat;
  }
  return settings ? *settings : FixedFormat();
}

void SetHostFormat(const FormatSettings& settings) {
  auto copy = std::make_shared<const FormatSettings>(settings);
  std::lock_guard lock(hostLock);
  hostFormat.swap(copy);
  hostDecimalSeparator = settings.decimalSeparator;
  hostThousandSeparator = settings.thousandSeparator;
}

char16_t HostDecimalSeparator() {
  return hostDecimalSeparator;
}

char16_t HostThousandSeparator() {
  return hostThousandSeparator;
}

}  // namespace vexa
