#include "platform/text/locale.h"

#include <atomic>
#include <memory>
#include <mutex>

namespace vexa {
namespace {

std::mutex hostLock;
auto& hostFormat = *new std::shared_ptr<const FormatSettings>;  // none until it is set
std::atomic<char16_t> hostDecimalSeparator{u'.'}, hostThousandSeparator{u','};

}  // namespace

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
