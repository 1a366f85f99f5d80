#include "platform/metafile/wmf_writer.h"

#include <algorithm>
#include <cstring>

#include "platform/runtime/error.h"

namespace vexa {
namespace {

template <class T>
void Patch(std::vector<uint8_t>& bytes, size_t at, T value) {
  std::memcpy(bytes.data() + at, &value, sizeof value);
}

}  // namespace

WmfWriter::WmfWriter(int32_t width, int32_t height, int32_t unitsPerInch) {
  Put(kPlaceableKey);
  for (const int32_t word : {0, 0, 0, width, height, unitsPerInch, 0, 0}) PutWord(word);
  uint16_t checksum = 0;
  for (size_t at = 0; at < bytes_.size(); at += 2)
    checksum ^= static_cast<uint16_t>(bytes_[at] | bytes_[at + 1] << 8);
  Put(checksum);
  bytes_.resize(kPlaceableSize + kWmfHeaderSize);
}

void WmfWriter::Add(WmfFunction function, std::initializer_list<int32_t> parameters) {
  Open(function);
  for (const int32_t parameter : parameters) PutWord(parameter);
  Close();
}

void WmfWriter::Open(WmfFunction function) {
  // The header counts words in 32 bits, and many readers bytes.
  if (bytes_.size() > 0x7FFFFFF0) throw Error("The metafile is too large");
  open_ = bytes_.size();
  Put(uint32_t(0));
  Put(static_cast<uint16_t>(function));
}

void WmfWriter::PutBytes(const void* bytes, size_t count) {
  const size_t at = bytes_.size();
  bytes_.resize(at + count);
  if (count > 0) std::memcpy(bytes_.data() + at, bytes, count);
}

void WmfWriter::PutWord(int32_t value) {
  Put(static_cast<int16_t>(std::clamp<int32_t>(value, INT16_MIN, INT16_MAX)));
}

void WmfWriter::Close() {
  if (bytes_.size() % 2 != 0) bytes_.push_back(0);
  const auto words = static_cast<uint32_t>((bytes_.size() - open_) / 2);
  Patch(bytes_, open_, words);
  longest_ = std::max(longest_, words);
}

uint16_t WmfWriter::NewObject() {
  const auto free = std::find(objects_.begin(), objects_.end(), false);
  const auto object = static_cast<uint16_t>(free - objects_.begin());
  if (free == objects_.end())
    objects_.push_back(true);
  else
    *free = true;
  return object;
}

void WmfWriter::DeleteObject(uint16_t object) {
  Add(META_DELETEOBJECT, {object});
  objects_[object] = false;
}

std::vector<uint8_t> WmfWriter::Finish() {
  Add(META_EOF, {});
  const size_t header = kPlaceableSize;
  Patch(bytes_, header, uint16_t(1));
  Patch(bytes_, header + 2, uint16_t(kWmfHeaderSize / 2));
  Patch(bytes_, header + 4, uint16_t(0x0300));
  Patch(bytes_, header + 6, static_cast<uint32_t>((bytes_.size() - kPlaceableSize) / 2));
  Patch(bytes_, header + 10, static_cast<uint16_t>(objects_.size()));
  Patch(bytes_, header + 12, longest_);
  return std::move(bytes_);
}

}  // namespace vexa
