// Bitmap descriptions as files and records hold them, in all their sizes, brought to one form.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/images/bitmap.h"

namespace vexa {

struct DibInfo {
  int64_t width = 0, height = 0;  // both above 0
  bool topDown = false;
  int bitCount = 0;
  uint32_t compression = 0;
  std::array<uint32_t, 4> masks{};  // red, green, blue, alpha; only with bit fields
  int32_t dotsPerInch = 0;
  uint64_t tableAt = 0;  // the colour table and the size of its entries
  uint32_t colours = 0;
  int entrySize = 4;

  bool HasPlainRows() const { return compression == 0 || compression == 3 || compression == 6; }
};
// The bits are a file of their own.
constexpr uint32_t kDibIsJpeg = 4, kDibIsPng = 5;
// Whether such a file is no larger than its description claims: who draws it reckons with that.
bool KeepsClaimedSize(const DibInfo& dib, std::span<const uint8_t> bits);
// Nothing when the header is none, or names a kind of pixels that does not exist.
std::optional<DibInfo> ReadDibInfo(std::span<const uint8_t> info);
// The colours that are there, at most 256.
std::vector<Colour> ReadDibColours(const DibInfo& dib, std::span<const uint8_t> info);

// Where the rows start when they follow their description at once. The table may hold 16-bit numbers of a
// palette instead of colours.
uint64_t PackedDibBitsAt(const DibInfo& dib, bool paletteNumbers = false);

// The description is sound and the bits hold every row that it promises. Compressed rows are not looked at.
bool DibFits(std::span<const uint8_t> info, std::span<const uint8_t> bits);

struct BmpParts {
  DibInfo dib;
  std::span<const uint8_t> info, bits;
};
// Of a BMP file. Raises an Error for what is none.
BmpParts ReadBmpParts(std::span<const uint8_t> bytes);

}  // namespace vexa
