// RTF holds a picture again for each place where it stands. Its conversion is kept for the next place.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "wordproc/core/io/picture_map.h"

namespace vexa {

// A picture as a file holds it: the words that say what it is, its size in their units, and its bytes.
struct QXConvertedPicture {
  std::string words;
  TQXSize size;
  std::string bytes;
};

class QXConvertedPictures {
 public:
  // Converts equal pictures once, or again after many others. It holds until the next call.
  const QXConvertedPicture& Get(const TPicture& picture, const std::function<QXConvertedPicture()>& convert);

 private:
  QXPictureMap<std::optional<QXConvertedPicture>> pictures_;
  size_t bytes_ = 0;
};

}  // namespace vexa
