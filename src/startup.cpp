#include "startup.h"

#include <array>
#include <mutex>

namespace vexa {
namespace {

struct Unit {
  const char* name;
  void (*start)();
  void (*stop)();
};

// In the order in which they start; they stop in reverse.
constexpr std::array<Unit, 0> kUnits{};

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
  for (auto unit = kUnits.rbegin(); unit != kUnits.rend(); ++unit)
    if (unit->stop) unit->stop();
}

}  // namespace vexa
