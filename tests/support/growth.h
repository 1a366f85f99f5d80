// Tells whether work takes time in step with its size.
#pragma once

#include <gtest/gtest.h>
#include <malloc.h>

#include <climits>
#include <functional>

namespace vexa {

// The large size may take so many times as long as the small one. Memory that a process touches for the first
// time can cost more than the work itself, and only the large size needs any, so the heap keeps what it has.
// Other programs can slow either size. So both are measured again when the large one was too slow; work that
// grows with the square is too slow every time.
inline void ExpectAtMostTimes(double times, int small, int large, const std::function<double(int)>& timeFor) {
  mallopt(M_TRIM_THRESHOLD, INT_MAX);
  mallopt(M_MMAP_MAX, 0);
  double limit, taken;
  int tries = 4;
  do {
    limit = times * timeFor(small);
    taken = timeFor(large);
  } while (taken >= limit && --tries > 0);
  EXPECT_LT(taken, limit);
}

}  // namespace vexa
