#include "platform/files/debug_output.h"

#include <atomic>
#include <memory>
#include <mutex>

#include "platform/text/code_pages.h"

namespace vexa {
namespace {

using DebugHook = std::function<void(std::u16string_view)>;

std::atomic<bool> debugWanted{false};
std::mutex debugLock;
auto& debugHook = *new std::shared_ptr<const DebugHook>;

}  // namespace

void SetDebugOutputHook(std::function<void(std::u16string_view)> hook) {
  bool wanted = static_cast<bool>(hook);
  auto shared = wanted ? std::make_shared<const DebugHook>(std::move(hook)) : nullptr;
  // The old hook ends with this function, not under the lock.
  std::lock_guard lock(debugLock);
  debugHook.swap(shared);
  debugWanted = wanted;
}

void DebugOutput(std::u16string_view text) {
  if (!debugWanted) return;
  std::shared_ptr<const DebugHook> hook;
  {
    std::lock_guard lock(debugLock);
    hook = debugHook;
  }
  // Called without the lock, so that the hook may log or be replaced itself.
  if (hook) (*hook)(text);
}

void DebugOutput(std::string_view text) {
  if (debugWanted) DebugOutput(std::u16string_view(FromUtf8(text)));
}

}  // namespace vexa
