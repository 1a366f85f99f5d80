// Some formats hold a picture anew for each place where it stands. A small document that shows one in
// thousands of places would fill the disk; a few thousand letters with a logo may well take a gigabyte.
#pragma once

#include <cstdint>
#include <unordered_set>

#include "platform/runtime/error.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class QXPictureCopies {
 public:
  // Throws when too much was written again and again.
  void Count(const TQXObject& picture, int64_t bytes) {
    constexpr int64_t kMost = 2'000'000'000;
    if (written_.insert(&picture).second) return;
    copied_ += bytes;
    if (copied_ > kMost) throw Error("The pictures stand in too many places for a file of this format");
  }

 private:
  std::unordered_set<const TQXObject*> written_;
  int64_t copied_ = 0;
};

}  // namespace vexa
