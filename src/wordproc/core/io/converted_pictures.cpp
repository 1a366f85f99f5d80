/*
 * Keeps conversions by picture and empties the whole store before a new one would take it past its
 * limit in bytes.
 */
#include "wordproc/core/io/converted_pictures.h"

namespace vexa {

const QXConvertedPicture& QXConvertedPictures::Get(const TPicture& picture,
                                                   const std::function<QXConvertedPicture()>& convert) {
  constexpr size_t kMostBytes = 64 << 20;
  const bool hasBytes = !picture.Bytes().empty();  // by which it is known
  // Pictures without bytes cannot be told apart, so they are converted every time.
  if (const auto& known = pictures_[picture]; known && hasBytes) return *known;
  QXConvertedPicture result = convert();
  if (bytes_ + result.bytes.size() > kMostBytes) {
    pictures_ = {};
    bytes_ = 0;
  }
  bytes_ += result.bytes.size();
  return pictures_[picture].emplace(std::move(result));
}

}  // namespace vexa
