// The functions of ICU that find the ends of words. Only line_ends.cpp includes this.
#pragma once

#include <unicode/ubrk.h>

#include <optional>

#include "platform/runtime/loaded_libraries.h"

namespace vexa {

struct IcuLibrary {
  decltype(&::ubrk_open) open = nullptr;
  decltype(&::ubrk_close) close = nullptr;
  decltype(&::ubrk_setText) setText = nullptr;
  decltype(&::ubrk_next) next = nullptr;
};

// Null when it is not installed in the version of the headers, which its names hold. It is 35 MB, so only the
// texts that need it load it, and then it stays.
inline const IcuLibrary* LoadedIcu() {
  static const auto loaded = []() -> std::optional<IcuLibrary> {
    void* file = dlopen("libicuuc.so." U_ICU_VERSION_SHORT, RTLD_NOW | RTLD_LOCAL);
    IcuLibrary icu;
    if (file && FindEntry(file, "ubrk_open_" U_ICU_VERSION_SHORT, icu.open) &&
        FindEntry(file, "ubrk_close_" U_ICU_VERSION_SHORT, icu.close) &&
        FindEntry(file, "ubrk_setText_" U_ICU_VERSION_SHORT, icu.setText) &&
        FindEntry(file, "ubrk_next_" U_ICU_VERSION_SHORT, icu.next))
      return icu;
    return std::nullopt;
  }();
  return loaded ? &*loaded : nullptr;
}

}  // namespace vexa
