// Tells whether work takes time in step with its size.
#pragma once

#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <climits>
#include <functional>

namespace vexa {

// The large size may take so many times as long as the small one. Memory that a process touches for the first
// time can cost more than the work itself, and only the large size needs any. So the heap keeps what it has,
// and a run that was too slow is made again; work that grows with the square is too slow every time.
inline void ExpectAtMostTimes(double times, int small, int large, const std::function<double(int)>& timeFor) {
  constexpr int kTries = 4;
  mallopt(M_TRIM_THRESHOLD, INT_MAX);
  mallopt(M_MMAP_MAX, 0);
  const double limit = times * timeFor(small);
  double best = timeFor(large);
  for (int i = 1; i < kTries && best >= limit; ++i) best = std::min(best, timeFor(large));
  EXPECT_LT(best, limit);
}

}  // namespace vexa
