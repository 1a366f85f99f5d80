// Reads device-independent bitmaps:
//   header   size (u32): 12 has 16-bit width and height and 3-byte colours;
//            40, 52, 56, 108 and 124 begin alike
//   masks    three or four u32 behind a header of 40 bytes with bit fields; inside the longer ones
//   table    blue, green, red, 0 for each colour
//   rows     padded to 4 bytes, the bottom one first unless the height is negative; or run-length codes
#include "platform/images/dib.h"

#include <algorithm>
#include <bit>

#include "platform/images/formats.h"
#include "platform/images/input_checks.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/record_view.h"

namespace vexa {
namespace {

constexpr uint32_t kRgb = 0, kRle8 = 1, kRle4 = 2, kBitFields = 3, kJpeg = 4, kPng = 5, kAlphaBitFields = 6;

bool IsKnownKind(const DibInfo& dib) {
  switch (dib.compression) {
    case kRgb:
      return dib.bitCount == 1 || dib.bitCount == 4 || dib.bitCount == 8 || dib.bitCount == 16 ||
             dib.bitCount == 24 || dib.bitCount == 32;
    case kRle8: return dib.bitCount == 8;
    case kRle4: return dib.bitCount == 4;
    case kBitFields:
    case kAlphaBitFields: return dib.bitCount == 16 || dib.bitCount == 32;
    case kJpeg:
    case kPng: return true;
    default: return false;
  }
}

// Blue, green and red bytes in this order, so that the rows can be copied.
bool IsPlainOrder(const DibInfo& dib) {
  return dib.compression == kRgb
             ? dib.bitCount != 16
             : dib.bitCount == 32 && dib.masks[0] == 0xFF0000 && dib.masks[1] == 0xFF00 &&
                   dib.masks[2] == 0xFF && (dib.masks[3] == 0 || dib.masks[3] == 0xFF000000);
}

// One channel of a pixel, widened to 8 bits.
class Channel {
 public:
  explicit Channel(uint32_t mask)
      : mask_(mask), shift_(mask ? std::countr_zero(mask) : 0), top_(mask >> shift_) {}
  uint8_t Of(uint32_t pixel) const {
    if (mask_ == 0) return 0;
    return static_cast<uint8_t>((uint64_t((pixel & mask_) >> shift_) * 255 + top_ / 2) / top_);
  }

 private:
  uint32_t mask_;
  int shift_;
  uint32_t top_;
};

class RowSource {
 public:
  RowSource(const DibInfo& dib, std::span<const uint8_t> bits)
      : bits_(bits),
        stride_(DibStride(dib.width, dib.bitCount)),
        height_(dib.height),
        topDown_(dib.topDown) {}
  // The row counted from the top; empty when the data end before it does.
  std::span<const uint8_t> Row(int64_t y) const {
    const uint64_t at = uint64_t(topDown_ ? y : height_ - 1 - y) * stride_;
    if (at > bits_.size() || bits_.size() - at < uint64_t(stride_)) return {};
    return bits_.subspan(at, stride_);
  }

 private:
  std::span<const uint8_t> bits_;
  int64_t stride_, height_;
  bool topDown_;
};

// Many programs leave the alpha bytes 0 and mean an opaque picture.
bool HasVisibleAlpha(const TBitmap& bitmap) {
  for (int32_t y = 0; y < bitmap.Height(); ++y) {
    const uint8_t* row = bitmap.Row(y);
    for (int32_t x = 0; x < bitmap.Width(); ++x)
      if (row[4 * size_t(x) + 3] != 0) return true;
  }
  return false;
}

TBitmap CopyRows(const DibInfo& dib, std::span<const uint8_t> bits) {
  TBitmap bitmap(int32_t(dib.width), int32_t(dib.height), PixelFormat(dib.bitCount));
  const RowSource source(dib, bits);
  for (int32_t y = 0; y < bitmap.Height(); ++y) {
    const auto row = source.Row(y);
    if (!row.empty()) std::memcpy(bitmap.Row(y), row.data(), row.size());
  }
  if (dib.masks[3] != 0) bitmap.SetHasAlpha(HasVisibleAlpha(bitmap));
  return bitmap;
}

TBitmap ReadMaskedRows(const DibInfo& dib, std::span<const uint8_t> bits) {
  const Channel red(dib.masks[0]), green(dib.masks[1]), blue(dib.masks[2]), alpha(dib.masks[3]);
  const bool hasAlpha = dib.masks[3] != 0;
  const int from = dib.bitCount / 8, to = hasAlpha ? 4 : 3;
  TBitmap bitmap(int32_t(dib.width), int32_t(dib.height), hasAlpha ? PixelFormat::Bit32 : PixelFormat::Bit24);
  const RowSource source(dib, bits);
  for (int32_t y = 0; y < bitmap.Height(); ++y) {
    const auto row = source.Row(y);
    if (row.empty()) continue;
    uint8_t* out = bitmap.Row(y);
    for (int32_t x = 0; x < bitmap.Width(); ++x, out += to) {
      uint32_t pixel = 0;
      std::memcpy(&pixel, row.data() + size_t(x) * from, from);
      out[0] = blue.Of(pixel);
      out[1] = green.Of(pixel);
      out[2] = red.Of(pixel);
      if (hasAlpha) out[3] = alpha.Of(pixel);
    }
  }
  bitmap.SetHasAlpha(hasAlpha && HasVisibleAlpha(bitmap));
  return bitmap;
}

// Codes: count and value; 0 0 end of the line; 0 1 end; 0 2 dx dy; 0 n and n pixels, padded to 2 bytes.
TBitmap ReadRunLength(const DibInfo& dib, std::span<const uint8_t> bits) {
  TBitmap bitmap(int32_t(dib.width), int32_t(dib.height), PixelFormat(dib.bitCount));
  for (int32_t y = 0; y < bitmap.Height(); ++y) std::fill_n(bitmap.Row(y), bitmap.Stride(), uint8_t(0));
  const bool halves = dib.bitCount == 4;
  int64_t x = 0, line = 0;
  const auto put = [&](uint8_t index) {
    if (x >= dib.width) return;
    uint8_t* row = bitmap.Row(int32_t(dib.topDown ? line : dib.height - 1 - line));
    if (!halves)
      row[x] = index;
    else
      row[x / 2] = x % 2 ? uint8_t((row[x / 2] & 0xF0) | index) : uint8_t((row[x / 2] & 0x0F) | index << 4);
    ++x;
  };
  const auto pixelOf = [&](uint8_t byte, int i) -> uint8_t {
    if (!halves) return byte;
    return i % 2 ? byte & 15 : byte >> 4;
  };
  size_t at = 0;
  while (at + 2 <= bits.size() && line < dib.height) {
    const uint8_t count = bits[at], value = bits[at + 1];
    at += 2;
    if (count > 0) {
      const int64_t inRow = std::clamp<int64_t>(dib.width - x, 0, count);
      if (halves) {
        for (int i = 0; i < count; ++i) put(pixelOf(value, i));
      } else if (inRow > 0) {
        std::fill_n(bitmap.Row(int32_t(dib.topDown ? line : dib.height - 1 - line)) + x, inRow, value);
        x += inRow;
      }
    } else if (value == 0) {
      x = 0;
      ++line;
    } else if (value == 1) {
      break;
    } else if (value == 2) {
      if (at + 2 > bits.size()) break;
      x += bits[at];
      line += bits[at + 1];
      at += 2;
    } else {
      const size_t bytes = halves ? (value + 1) / 2 : value;
      for (int i = 0; i < value; ++i) {
        const size_t from = at + (halves ? i / 2 : i);
        if (from >= bits.size()) return bitmap;
        put(pixelOf(bits[from], i));
      }
      at += bytes + bytes % 2;
    }
  }
  return bitmap;
}

}  // namespace

uint32_t DibColourCount(const BitmapInfoHeader& header) {
  if (header.biBitCount == 0 || header.biBitCount > 8) return header.biClrUsed;
  const uint32_t most = 1u << header.biBitCount;
  return header.biClrUsed == 0 ? most : std::min(header.biClrUsed, most);
}

std::optional<DibInfo> ReadDibInfo(std::span<const uint8_t> info) {
  const RecordView view(info);
  const uint32_t headerSize = view.U32(0);
  DibInfo dib;
  if (headerSize == 12) {
    dib.width = view.U16(4);
    dib.height = view.U16(6);
    dib.bitCount = view.U16(10);
    dib.tableAt = 12;
    dib.entrySize = 3;
    if (dib.bitCount >= 1 && dib.bitCount <= 8) dib.colours = 1u << dib.bitCount;
  } else if (headerSize >= 40 && headerSize <= info.size()) {
    const auto header = view.At<BitmapInfoHeader>(0);
    dib.width = header.biWidth;
    dib.height = std::abs(int64_t(header.biHeight));
    dib.topDown = header.biHeight < 0;
    dib.bitCount = header.biBitCount;
    dib.compression = header.biCompression;
    dib.colours = DibColourCount(header);
    dib.tableAt = headerSize;
    dib.dotsPerInch = Round(std::max(header.biXPelsPerMeter, 0) * 0.0254);
    if (dib.compression == kBitFields || dib.compression == kAlphaBitFields) {
      const int count = headerSize >= 56 || dib.compression == kAlphaBitFields ? 4 : 3;
      for (int i = 0; i < count; ++i) dib.masks[i] = view.U32(40 + 4 * i);
      if (headerSize == 40) dib.tableAt += 4 * count;
    }
  } else {
    return std::nullopt;
  }
  if (view.Bad() || dib.width <= 0 || dib.height <= 0 || !IsKnownKind(dib)) return std::nullopt;
  if (dib.compression == kRgb && dib.bitCount == 16) dib.masks = {0x7C00, 0x03E0, 0x001F, 0};
  return dib;
}

std::vector<Colour> ReadDibColours(const DibInfo& dib, std::span<const uint8_t> info) {
  std::vector<Colour> colours;
  uint64_t at = dib.tableAt;
  while (colours.size() < std::min<uint32_t>(dib.colours, 256) && at + dib.entrySize <= info.size()) {
    colours.push_back(Rgb(info[at + 2], info[at + 1], info[at]));
    at += dib.entrySize;
  }
  return colours;
}

uint64_t PackedDibBitsAt(const DibInfo& dib, bool paletteNumbers) {
  return dib.tableAt + uint64_t(dib.colours) * (paletteNumbers ? 2 : dib.entrySize);
}

bool KeepsClaimedSize(const DibInfo& dib, std::span<const uint8_t> bits) {
  constexpr double kFreePixels = 1'000'000;
  ClaimedSize size;
  if (dib.compression == kPng)
    size = ReadPngSize(bits);
  else if (const auto jpeg = dib.compression == kJpeg ? ReadJpegInfo(bits) : std::nullopt)
    size = {jpeg->width, jpeg->height};
  return double(size.width) * double(size.height) <= double(dib.width) * double(dib.height) + kFreePixels;
}

bool DibFits(std::span<const uint8_t> info, std::span<const uint8_t> bits) {
  const auto dib = ReadDibInfo(info);
  if (!dib) return false;
  const bool plain =
      dib->compression == kRgb || dib->compression == kBitFields || dib->compression == kAlphaBitFields;
  if (!plain) return !bits.empty();
  return uint64_t(dib->height) <= bits.size() / uint64_t(DibStride(dib->width, dib->bitCount));
}

std::optional<TBitmap> TBitmap::FromDib(std::span<const uint8_t> info, std::span<const uint8_t> bits) {
  const auto dib = ReadDibInfo(info);
  if (!dib) return std::nullopt;
  if (dib->compression == kJpeg || dib->compression == kPng) {
    if (!KeepsClaimedSize(*dib, bits)) return std::nullopt;
    try {
      return dib->compression == kJpeg ? ReadJpeg(bits) : ReadPngBitmap(bits);
    } catch (const Error&) {
      return std::nullopt;
    }
  }
  const bool runs = dib->compression == kRle8 || dib->compression == kRle4;
  // A run of 255 pixels takes 2 bytes. Plain rows may end early, but not after next to nothing.
  const int bitsInMemory = dib->bitCount == 16 ? 24 : dib->bitCount;
  if (!IsSizeSound(dib->width, dib->height, bitsInMemory, bits.size(), 128)) return std::nullopt;
  if (!runs && bits.size() < uint64_t(DibStride(dib->width, dib->bitCount))) return std::nullopt;

  TBitmap bitmap = runs                 ? ReadRunLength(*dib, bits)
                   : IsPlainOrder(*dib) ? CopyRows(*dib, bits)
                                        : ReadMaskedRows(*dib, bits);
  if (dib->bitCount <= 8) {
    // Numbers beyond the table take its first colour.
    const auto colours = ReadDibColours(*dib, info);
    if (!colours.empty()) {
      std::fill(bitmap.palette_.begin(), bitmap.palette_.end(), colours.front());
      std::copy(colours.begin(), colours.end(), bitmap.palette_.begin());
    }
  }
  bitmap.dotsPerInch = dib->dotsPerInch;
  return bitmap;
}

}  // namespace vexa
