// Some formats hold a picture anew for each place where it stands. A small document that shows one in
// thousands of places would fill the disk; a few thousand letters with a logo may well take a gigabyte.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <unordered_map>

#include "wordproc/core/fwd.h"
#include "wordproc/core/io/picture_map.h"

namespace vexa {

// A picture as a file holds it: the words that say what it is, its size in their units, and its bytes.
struct QXConvertedPicture {
  std::string words;
  TQXSize size;
  std::string bytes;
};

class QXPictureCopies {
 public:
  QXPictureCopies() = default;
  explicit QXPictureCopies(TQXRTFDataBlock& text);  // that will be written as a whole

  // Throws when too much would be written again and again: with the first copy, if the text tells.
  void Count(const TQXObject& picture, int64_t bytes);
  // Converts equal pictures once, or again after many others. It holds until the next call.
  const QXConvertedPicture& Converted(const TPicture& picture,
                                      const std::function<QXConvertedPicture()>& convert);

 private:
  struct Places {
    int64_t known = 1, written = 0;
  };

  std::unordered_map<const TQXObject*, Places> places_;
  int64_t copied_ = 0;
  QXPictureMap<std::optional<QXConvertedPicture>> conversions_;
  size_t conversionBytes_ = 0;
};

}  // namespace vexa
