// For libraries that are loaded when they are first needed.
#pragma once

#include <dlfcn.h>

namespace vexa {

template <class Function>
bool FindEntry(void* library, const char* name, Function& entry) {
  entry = reinterpret_cast<Function>(dlsym(library, name));
  return entry != nullptr;
}

}  // namespace vexa
