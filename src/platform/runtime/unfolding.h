// What all packed data of one file may unfold to. A package may hold packages, and a PDF may name the same
// data again and again, so that a few bytes lead to data without end. What is packed once never comes near
// the bound.
#pragma once

#include <cstdint>

#include "platform/runtime/error.h"
#include "platform/runtime/limits.h"

namespace vexa {

class Unfolding {
 public:
  explicit Unfolding(uint64_t fileSize) : left_(kUnfoldedOfAny + kMaxInflation * fileSize) {}

  void Take(uint64_t bytes) {
    if (bytes > left_) throw Error("The file unfolds to too much data");
    left_ -= bytes;
  }

 private:
  uint64_t left_;
};

}  // namespace vexa
