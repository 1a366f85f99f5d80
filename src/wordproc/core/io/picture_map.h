// One value for all pictures with the same bytes, such as the logo of each of many letters. The bytes are
// compared once for each picture, however many places it has.
#pragma once

#include <string_view>
#include <unordered_map>

#include "platform/canvas/picture.h"
#include "platform/runtime/little_endian.h"

namespace vexa {

template <class Value>
class QXPictureMap {
 public:
  Value& operator[](const TPicture& picture) {
    const auto [known, isNew] = known_.try_emplace(picture.Bytes().data());
    if (isNew) known->second = {picture, &values_[ByteText(picture.Bytes())]};
    return *known->second.value;
  }

  auto begin() const { return values_.begin(); }
  auto end() const { return values_.end(); }

 private:
  struct Known {
    TPicture keepsBytes;
    Value* value;
  };

  std::unordered_map<std::string_view, Value> values_;
  std::unordered_map<const uint8_t*, Known> known_;
};

}  // namespace vexa
