// Writes enhanced records one after the other into one buffer, which the next recording uses again.
//
//   MetafileRecorder out;
//   out.Start(21000, 29700);                                   // an A4 page, in 0.01 mm
//   out.Add(EMR_MOVETOEX, {10, 10});
//   out.Open(EMR_POLYLINE); out.Put(bounds); out.Put(2u); ...; out.Close();
//   std::span<const uint8_t> file = out.Finish();              // valid until the next Start
#pragma once

#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <span>
#include <vector>

#include "platform/metafile/records.h"
#include "platform/runtime/types.h"

namespace vexa {

// The reference device of everything recorded here: exactly 96 dots an inch.
constexpr TQXSize kReferencePixels{1920, 1440};
constexpr TQXSize kReferenceMillimeters{508, 381};
constexpr int32_t kReferenceDotsPerInch = 96;

class MetafileRecorder {
 public:
  // The frame is the picture in 0.01 mm.
  void Start(const TQXRect& frame);
  void Start(int32_t widthMM100, int32_t heightMM100) { Start({0, 0, widthMM100, heightMM100}); }
  // Writes the end record and completes the header. Nothing may be added afterwards.
  std::span<const uint8_t> Finish();
  std::span<const uint8_t> Bytes() const { return {bytes_.data(), size_}; }
  std::vector<uint8_t> TakeBytes();  // after Finish, for who keeps the file

  // The frame in device units, the last pixel included: what records give that have no better bounds.
  const TQXRect& Bounds() const { return bounds_; }

  // A record whose fields are 32-bit values.
  void Add(uint32_t type, std::initializer_list<int32_t> fields);

  // A longer one in steps. Close fills in its size and pads it to four bytes.
  void Open(uint32_t type);
  template <class T>
  void Put(const T& value) {
    static_assert(std::is_trivially_copyable_v<T>);
    std::memcpy(Room(sizeof(T)), &value, sizeof(T));
  }
  void PutBytes(const void* bytes, size_t count);
  void PutZeros(size_t count);
  void Pad();                                   // to the next multiple of four
  uint32_t Offset() const;                      // from the start of the open record
  void Patch(uint32_t offset, uint32_t value);  // in the open record
  void Close();

  // Object indexes. 0 is never used; one that was released is given again.
  uint32_t NewHandle();
  void ReleaseHandle(uint32_t handle);

 private:
  // Where the next bytes go. A page has thousands of fields, so none costs more than its copy.
  uint8_t* Room(size_t count) {
    if (bytes_.size() - size_ < count) Grow(count);
    size_ += count;
    return bytes_.data() + size_ - count;
  }
  void Grow(size_t count);

  std::vector<uint8_t> bytes_;  // the recording, and room for more
  size_t size_ = 0;
  std::vector<uint32_t> freeHandles_;
  TQXRect bounds_;
  size_t open_ = 0;
  uint32_t records_ = 0;
  uint32_t handles_ = 1;  // the next new one
  bool finished_ = true;
};

}  // namespace vexa
