// Some libraries crash when memory ends while they work. Who calls them makes sure of what they need before.
#pragma once

#include <cstddef>
#include <new>

namespace vexa {

// Raises std::bad_alloc when there is not so much.
inline void RequireFreeMemory(size_t bytes) {
  ::operator delete(::operator new(bytes));
}

}  // namespace vexa
