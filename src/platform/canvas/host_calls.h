// What the exported functions share: numbers are looked up, and no exception gets out.
#pragma once

#include <exception>

#include "platform/files/debug_output.h"
#include "platform/handles/handles.h"
#include "platform/runtime/reason.h"
#include "platform/runtime/startup.h"

namespace vexa {

// A host may pass null for an empty text.
inline std::u16string_view TextOf(const char16_t* text) {
  return text ? std::u16string_view(text) : std::u16string_view();
}

// The answer of the function, or 0 when it raises an exception.
template <class Function>
auto GuardedCall(Function function) noexcept -> decltype(function()) {
  try {
    EnsureStarted();
    return function();
  } catch (const std::exception& error) {
    // Without the memory for a message there is none.
    try {
      DebugOutput(std::string_view(ReasonOf(error)));
    } catch (...) {
    }
  } catch (...) {
  }
  return decltype(function())();
}

// Calls the function with the object that a host's number names; 0 when there is none.
template <class Object, class Function>
auto WithObject(HandleKind kind, Handle handle, Function function) noexcept {
  return GuardedCall([&]() -> decltype(function(std::declval<Object&>())) {
    std::shared_ptr<Object> object = FindHandle<Object>(kind, handle);
    if (!object) return {};
    return function(*object);
  });
}

}  // namespace vexa
