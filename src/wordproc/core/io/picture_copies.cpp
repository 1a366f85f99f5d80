#include "wordproc/core/io/picture_copies.h"

#include "platform/runtime/error.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

QXPictureCopies::QXPictureCopies(TQXRTFDataBlock& text) {
  std::unordered_map<const TQXObject*, int64_t> counts;
  text.DataCollection()->LoopAllObj(
      [&](TQXRTFDataBlock*, TParagraph*, TQXTextObj* object) {
        if (object->ObjRef()) ++counts[object->ObjRef()];
      },
      &text);
  for (const auto& [picture, count] : counts)
    if (count > 1) places_[picture].known = count;
}

void QXPictureCopies::Count(const TQXObject& picture, int64_t bytes) {
  constexpr int64_t kMost = 2'000'000'000;
  Places& places = places_[&picture];
  if (places.written == 0)
    copied_ += bytes * (places.known - 1);
  else if (places.written >= places.known)
    copied_ += bytes;
  ++places.written;
  if (copied_ > kMost) throw Error("The pictures stand in too many places for a file of this format");
}

const QXConvertedPicture& QXPictureCopies::Converted(const TPicture& picture,
                                                     const std::function<QXConvertedPicture()>& convert) {
  constexpr size_t kMostBytes = 64 << 20;
  const bool hasBytes = !picture.Bytes().empty();  // by which it is known
  if (const auto& known = conversions_[picture]; known && hasBytes) return *known;
  QXConvertedPicture result = convert();
  if (conversionBytes_ + result.bytes.size() > kMostBytes) {
    conversions_ = {};
    conversionBytes_ = 0;
  }
  conversionBytes_ += result.bytes.size();
  return conversions_[picture].emplace(std::move(result));
}

}  // namespace vexa
