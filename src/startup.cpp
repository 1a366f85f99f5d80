#include "startup.h"

#include <mutex>

namespace vexa {
namespace {

struct Unit {
  const char* name;
  void (*start)();
  void (*stop)();
};

// In the order in which they start; they stop in reverse.
constexpr Unit kUnits[] = {
    {"none", nullptr, nullptr},
};

std::mutex startupLock;
int startupCount = 0;

}  // namespace

void Startup() {
  std::lock_guard lock(startupLock);
  if (startupCount++ > 0) return;
  for (const Unit& unit : kUnits)
    if (unit.start) unit.start();
}

void Shutdown() {
  std::lock_guard lock(startupLock);
  if (startupCount == 0 || --startupCount > 0) return;
  for (auto unit = std::rbegin(kUnits); unit != std::rend(kUnits); ++unit)
    if (unit->stop) unit->stop();
}

}  // namespace vexa
