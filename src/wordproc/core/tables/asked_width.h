// The width that a cell asks for: twips, and a share of what the twips of its row leave. One that spans
// columns of both kinds has both, and the share is stored as a negative number then.
#pragma once

#include <algorithm>

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

struct AskedWidth {
  int twips = 0, share = 0;

  static AskedWidth Of(const TParagraph& cell) {
    const int twips = std::max(cell.AGetDef(attr::COLWIDTH, 0), 0),
              share = cell.AGetDef(attr::COLWIDTH_PC, 0);
    return {twips, std::max(twips > 0 ? -share : share, 0)};
  }
  bool IsAny() const { return twips > 0 || share > 0; }
  AskedWidth operator+(AskedWidth other) const { return {twips + other.twips, share + other.share}; }
  AskedWidth operator-(AskedWidth other) const { return {twips - other.twips, share - other.share}; }

  void PutOn(TParagraph& cell) const {
    const auto set = [&](uint8_t code, int value) {
      if (value != 0)
        cell.ASet(code, value);
      else
        cell.ADel(code);
    };
    set(attr::COLWIDTH, twips);
    set(attr::COLWIDTH_PC, twips > 0 ? -share : share);
  }
};

}  // namespace vexa
