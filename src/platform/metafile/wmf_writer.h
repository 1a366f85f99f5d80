// Writes old-style records one after the other.
//
//   WmfWriter out(12240, 15840, 1440);               // Letter, in twips
//   out.Add(META_MOVETO, {10, 20});                  // arguments from the last to the first: y, x
//   out.Open(META_SETPIXEL); out.Put(colour); ...; out.Close();
//   std::vector<uint8_t> file = out.Finish();
#pragma once

#include <initializer_list>
#include <type_traits>
#include <vector>

#include "platform/metafile/wmf.h"

namespace vexa {

class WmfWriter {
 public:
  WmfWriter(int32_t width, int32_t height, int32_t unitsPerInch);

  // A record whose parameters are signed 16-bit values; what does not fit is cut to them.
  void Add(WmfFunction function, std::initializer_list<int32_t> parameters);

  // A longer one in steps. Close fills in its size and pads it to two bytes.
  void Open(WmfFunction function);
  template <class T>
  void Put(const T& value) {
    static_assert(std::is_trivially_copyable_v<T>);
    PutBytes(&value, sizeof(T));
  }
  void PutBytes(const void* bytes, size_t count);
  void PutWord(int32_t value);  // cut to signed 16 bits
  void Close();

  // Objects have no numbers of their own: a new one takes the first free place.
  uint16_t NewObject();
  void DeleteObject(uint16_t object);  // with its record

  std::vector<uint8_t> Finish();

 private:
  std::vector<uint8_t> bytes_;
  std::vector<bool> objects_;
  size_t open_ = 0;
  uint32_t longest_ = 0;  // words
};

}  // namespace vexa
