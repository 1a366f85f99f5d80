// The header that a recording starts with (see records.h for its fields) takes 108 bytes:
//   0 to 87 as there   88 pixel format: size, offset (0)   96 OpenGL (0)
//   100 device size in micrometres (2 x i32)
#include "platform/metafile/recorder.h"

#include <algorithm>
#include <utility>

#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr uint32_t kHeaderSize = 108;
constexpr uint32_t kVersion = 0x10000;
constexpr uint32_t kMaxHandles = 0xFFFF;
// Sizes in the header have 32 bits; readers take them as signed.
constexpr size_t kMaxSize = 0x7FFFFFF0;

int32_t ToPixels(int32_t mm100) {
  return MulDiv(mm100, kReferenceDotsPerInch, 2540);
}

}  // namespace

void MetafileRecorder::Start(const TQXRect& frame) {
  size_ = 0;
  freeHandles_.clear();
  records_ = 0;
  handles_ = 1;
  finished_ = false;
  bounds_ = {ToPixels(frame.left), ToPixels(frame.top), ToPixels(frame.right) - 1,
             ToPixels(frame.bottom) - 1};
  // A right edge of 0 means "no bounds" to readers.
  bounds_.right = std::max(bounds_.right, bounds_.left + 1);
  bounds_.bottom = std::max(bounds_.bottom, bounds_.top + 1);

  Open(EMR_HEADER);
  Put(bounds_);
  Put(frame);
  Put(kEmfSignature);
  Put(kVersion);
  PutZeros(24);  // sizes, counts and the description
  Put(kReferencePixels);
  Put(kReferenceMillimeters);
  PutZeros(12);
  Put(TQXSize{kReferenceMillimeters.cx * 1000, kReferenceMillimeters.cy * 1000});
  Close();
  static_assert(kHeaderSize == 8 + 16 + 16 + 8 + 24 + 16 + 12 + 8);
}

std::span<const uint8_t> MetafileRecorder::Finish() {
  if (finished_) return Bytes();
  Add(EMR_EOF, {0, 16, 20});  // no palette; the last field repeats the size of the record
  auto put = [this](size_t offset, auto value) { std::memcpy(bytes_.data() + offset, &value, sizeof value); };
  put(48, static_cast<uint32_t>(size_));
  put(52, records_);
  put(56, static_cast<uint16_t>(handles_));
  finished_ = true;
  return Bytes();
}

std::vector<uint8_t> MetafileRecorder::TakeBytes() {
  Finish();
  bytes_.resize(std::exchange(size_, 0));
  return std::exchange(bytes_, {});
}

void MetafileRecorder::Add(uint32_t type, std::initializer_list<int32_t> fields) {
  Open(type);
  PutBytes(fields.begin(), fields.size() * 4);
  Close();
}

void MetafileRecorder::Open(uint32_t type) {
  if (finished_) throw Error("The recording has ended");
  if (size_ > kMaxSize) throw Error("The recording is too large");
  open_ = size_;
  Put(type);
  Put(uint32_t{0});
}

void MetafileRecorder::PutBytes(const void* bytes, size_t count) {
  if (count > 0) std::memcpy(Room(count), bytes, count);
}

void MetafileRecorder::Grow(size_t count) {
  constexpr size_t kFirst = 4096;
  // Behind a large picture there is room for what mostly ends the recording. Else all would be copied again.
  const size_t behind = count / 64;
  // While it moves, a recording is in memory twice.
  constexpr size_t kLarge = 64 << 20;
  const size_t larger = bytes_.size() < kLarge ? bytes_.size() * 2 : bytes_.size() / 4 * 5;
  bytes_.resize(std::max({size_ + count + behind, larger, kFirst}));
}

void MetafileRecorder::PutZeros(size_t count) {
  if (count > 0) std::memset(Room(count), 0, count);
}

void MetafileRecorder::Pad() {
  PutZeros(-size_ & 3);
}

uint32_t MetafileRecorder::Offset() const {
  return static_cast<uint32_t>(size_ - open_);
}

void MetafileRecorder::Patch(uint32_t offset, uint32_t value) {
  std::memcpy(bytes_.data() + open_ + offset, &value, sizeof value);
}

void MetafileRecorder::Close() {
  Pad();
  Patch(4, Offset());
  ++records_;
}

uint32_t MetafileRecorder::NewHandle() {
  if (!freeHandles_.empty()) {
    uint32_t handle = freeHandles_.back();
    freeHandles_.pop_back();
    return handle;
  }
  if (handles_ == kMaxHandles) throw Error("The recording has too many objects");
  return handles_++;
}

void MetafileRecorder::ReleaseHandle(uint32_t handle) {
  freeHandles_.push_back(handle);
}

}  // namespace vexa
