// The picture inside a PNG file, as it was compressed.
//
//   signature (8)   chunks: length (u32, big-endian)  name (4)  data  checksum (u32)
//   IHDR: width, height (u32)  bits  colours  compression  filter  interlacing (u8 each)
//   IDAT, once or more: a zlib stream of rows, each with the number of its filter before it
#include "platform/images/png_rows.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <set>

#include "platform/images/input_checks.h"
#include "platform/runtime/scope_exit.h"

namespace vexa {
namespace {

constexpr size_t kSignature = 8, kChunkHead = 8, kChunkEnd = 4, kHeaderSize = 13;
constexpr size_t kColourTypeAt = 25;
constexpr int kGray = 0, kTrueColour = 2, kPalette = 3;

uint32_t Big32(const uint8_t* at) {
  return uint32_t{at[0]} << 24 | at[1] << 16 | at[2] << 8 | at[3];
}

// What the chunk says that names them. It stands before the pixels.
std::span<const uint8_t> TransparentColours(std::span<const uint8_t> bytes) {
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  const size_t name = text.substr(0, text.find("IDAT")).find("tRNS");
  if (name == text.npos || name < 4) return {};
  const auto rest = bytes.subspan(name + 4);
  return rest.first(std::min<size_t>(Big32(&bytes[name - 4]), rest.size()));
}

// Whether the stream holds all rows, each with a filter that exists. They are not kept.
bool HasAllRows(const PngRows& png) {
  const int64_t channels = png.colourType == kTrueColour ? 3 : 1;
  const int64_t rowSize = (png.width * channels * png.bitDepth + 7) / 8 + 1;
  z_stream stream{};
  if (inflateInit(&stream) != Z_OK) return false;
  const ScopeExit end([&] { inflateEnd(&stream); });
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(png.data.data()));
  stream.avail_in = static_cast<uInt>(png.data.size());
  std::array<uint8_t, 1 << 16> window;
  constexpr uint8_t kLastFilter = 4;
  int64_t rows = 0, inRow = 0;  // how many have begun, and where in the last one the window starts
  for (int state = Z_OK; state == Z_OK;) {
    stream.next_out = window.data();
    stream.avail_out = static_cast<uInt>(window.size());
    state = inflate(&stream, Z_NO_FLUSH);
    if (state != Z_OK && state != Z_STREAM_END) return false;
    const auto count = static_cast<int64_t>(window.size() - stream.avail_out);
    int64_t at = inRow == 0 ? 0 : rowSize - inRow;
    for (; at < count; at += rowSize) {
      if (window[static_cast<size_t>(at)] > kLastFilter) return false;
      ++rows;
    }
    inRow = (inRow + count) % rowSize;
    if (rows > png.height) return false;
  }
  return rows == png.height && inRow == 0;
}

}  // namespace

ClaimedSize ReadPngSize(std::span<const uint8_t> bytes) {
  if (bytes.size() < kSignature + kChunkHead + 8) return {};
  const uint8_t* header = &bytes[kSignature + kChunkHead];
  return {Big32(header), Big32(header + 4)};
}

std::optional<PngRows> ReadPngRows(std::span<const uint8_t> bytes) {
  PngRows png;
  for (size_t at = kSignature; bytes.size() >= at + kChunkHead + kChunkEnd;) {
    const size_t length = Big32(&bytes[at]);
    const std::string_view name(reinterpret_cast<const char*>(&bytes[at + 4]), 4);
    at += kChunkHead;
    if (length > bytes.size() - at - kChunkEnd) return std::nullopt;
    const uint8_t* data = &bytes[at];
    at += length + kChunkEnd;
    if (name == "IHDR" && length == kHeaderSize) {
      png.width = static_cast<int32_t>(Big32(data));
      png.height = static_cast<int32_t>(Big32(data + 4));
      png.bitDepth = data[8];
      png.colourType = data[9];
      const bool knownDepth =
          png.bitDepth == 8 || (png.colourType != kTrueColour && png.bitDepth > 0 && png.bitDepth < 8 &&
                                (png.bitDepth & (png.bitDepth - 1)) == 0);
      const bool opaque =
          png.colourType == kGray || png.colourType == kTrueColour || png.colourType == kPalette;
      const bool plain = data[10] == 0 && data[11] == 0 && data[12] == 0;
      if (png.width <= 0 || png.height <= 0 || !knownDepth || !opaque || !plain) return std::nullopt;
    } else if (name == "PLTE") {
      for (size_t i = 0; i + 3 <= length && png.palette.size() < 256; i += 3)
        png.palette.push_back(Rgb(data[i], data[i + 1], data[i + 2]));
    } else if (name == "tRNS") {
      return std::nullopt;
    } else if (name == "IDAT") {
      png.data.append(reinterpret_cast<const char*>(data), length);
    } else if (name == "IEND") {
      break;
    }
  }
  if (png.width == 0 || png.data.empty() || (png.colourType == kPalette && png.palette.empty()) ||
      !HasAllRows(png))
    return std::nullopt;
  return png;
}

bool IsPngTransparent(std::span<const uint8_t> bytes) {
  constexpr uint8_t kAlpha = 4;
  if (bytes.size() <= kColourTypeAt) return false;
  return (bytes[kColourTypeAt] & kAlpha) != 0 || !TransparentColours(bytes).empty();
}

bool HasSoftColours(std::span<const uint8_t> bytes) {
  if (bytes.size() <= kColourTypeAt || bytes[kColourTypeAt] != kPalette || bytes[kColourTypeAt - 1] == 1)
    return false;
  std::set<uint8_t> values{255};  // of the colours that it does not name
  for (const uint8_t value : TransparentColours(bytes)) values.insert(value);
  return values.size() > 2;
}

}  // namespace vexa
