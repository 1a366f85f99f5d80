// Compression and text encodings of stream data.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "platform/runtime/error.h"

namespace vexa {

class EZLibError : public Error {
 public:
  using Error::Error;
};
class EZCompressionError : public EZLibError {
 public:
  using EZLibError::EZLibError;
};

// Level: 0 none, 1 fastest, 2 default, 3 best.
std::string ZCompress(std::string_view data, int32_t level);
// Compresses what comes piece by piece, at the default level. ZCompress is quicker, but needs all of it.
class ZCompressor {
 public:
  ZCompressor();
  ~ZCompressor();
  void Add(std::string_view piece);
  std::string Finish();

 private:
  struct State;
  std::unique_ptr<State> state_;
};
// Hands over piece by piece what the data unfold to. False where they are damaged: then what came before has
// been handed over.
bool ZDecompress(std::string_view data, const std::function<void(std::string_view piece)>& take);
// The same for the contents of an input page. Half of them are better than none, which raise an Error.
void InflateInput(std::string_view data, const std::function<void(std::string_view piece)>& take);
// Damaged data give what came before the damage. Raises an EZLibError behind the limit, against bombs.
std::string ZDecompress(std::string_view data, int64_t limit = int64_t(1) << 30, bool* damaged = nullptr);

std::string RunLengthEncode(std::string_view data);  // empty when it would not get shorter
std::string RunLengthDecode(std::string_view data);
std::string ASCII85Encode(std::string_view data);
std::string ASCII85Decode(std::string_view data);  // raises an Error "Encoding Error", as ASCIIHexDecode does
std::string ASCIIHexEncode(std::string_view data);
std::string ASCIIHexDecode(std::string_view data);

}  // namespace vexa
