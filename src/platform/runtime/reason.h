// What a host reads of an exception.
#pragma once

#include <exception>
#include <new>

namespace vexa {

inline const char* ReasonOf(const std::exception& error) {
  return dynamic_cast<const std::bad_alloc*>(&error) ? "Out of memory" : error.what();
}

}  // namespace vexa
