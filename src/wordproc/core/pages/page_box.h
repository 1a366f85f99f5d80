#pragma once

namespace vexa {

// The size of a paper and its margins.
struct PageBox {
  int width = 0, height = 0;
  int left = 0, top = 0, right = 0, bottom = 0;
  int TextWidth() const { return width - left - right; }
  int TextHeight() const { return height - top - bottom; }
  bool operator==(const PageBox&) const = default;
};

}  // namespace vexa
