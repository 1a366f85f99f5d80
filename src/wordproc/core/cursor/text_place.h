// A place in the text, and the stretch between two of them.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

// The offset counts the UTF-16 units before the place, from 0 to CharCount. Without a paragraph it is
// nowhere.
struct TextPlace {
  TParagraph* par = nullptr;
  int pos = 0;

  explicit operator bool() const { return par != nullptr; }
  bool operator==(const TextPlace&) const = default;
};

// In text order; the character at the end lies outside.
struct TextSpan {
  TextPlace start;
  TextPlace end;

  explicit operator bool() const { return start && end; }
  bool Empty() const { return start == end; }
  bool operator==(const TextSpan&) const = default;
};

}  // namespace vexa
