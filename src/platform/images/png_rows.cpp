// The picture inside a PNG file, as it was compressed.
//
//   signature (8)   chunks: length (u32, big-endian)  name (4)  data  checksum (u32)
//   IHDR: width, height (u32)  bits  colours  compression  filter  interlacing (u8 each)
//   IDAT, once or more: a zlib stream of rows, each with the number of its filter before it
#include "platform/images/png_rows.h"

#include <zlib.h>

#include <algorithm>
#include <array>

#include "platform/images/input_checks.h"
#include "platform/images/picture_rows.h"
#include "platform/runtime/limits.h"

namespace vexa {
namespace {

constexpr size_t kSignature = 8, kChunkHead = 8, kChunkEnd = 4, kHeaderSize = 13;
constexpr size_t kColourTypeAt = 25;
constexpr int kGray = 0, kTrueColour = 2, kPalette = 3, kAlpha = 4;  // which is added to the first two
constexpr uint8_t kLastFilter = 4;
constexpr int kMostBitsPerByte = kMaxInflation * 8;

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

struct Inflating : z_stream {
  explicit Inflating(std::string_view data) : z_stream{} {
    if (inflateInit(this) != Z_OK) throw std::bad_alloc();
    next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    avail_in = static_cast<uInt>(data.size());
  }
  ~Inflating() { inflateEnd(this); }
  // Answers what came. Behind the last of it the state tells how it ended.
  std::span<const uint8_t> Next() {
    next_out = window.data();
    avail_out = static_cast<uInt>(window.size());
    state = inflate(this, Z_NO_FLUSH);
    return std::span(window).first(window.size() - avail_out);
  }

  int state = Z_OK;
  std::array<uint8_t, 1 << 16> window;
};

struct Deflating : z_stream {
  static constexpr int kFast = 1, kUsual = 4;

  explicit Deflating(int level) : z_stream{} {
    if (deflateInit(this, level) != Z_OK) throw std::bad_alloc();
  }
  ~Deflating() { deflateEnd(this); }
  void Add(std::span<const uint8_t> bytes, int flush = Z_NO_FLUSH) {
    next_in = const_cast<Bytef*>(bytes.data());
    avail_in = static_cast<uInt>(bytes.size());
    do {
      next_out = window.data();
      avail_out = static_cast<uInt>(window.size());
      deflate(this, flush);
      out.append(reinterpret_cast<const char*>(window.data()), window.size() - avail_out);
    } while (avail_out == 0);
  }

  std::array<uint8_t, 1 << 16> window;
  std::string out;
};

// Each has the number of its filter before it.
int64_t RowSize(const PngRows& png) {
  const int64_t channels = png.colourType == kTrueColour ? 3 : 1;
  return (png.width * channels * png.bitDepth + 7) / 8 + 1;
}

struct SoundRows {
  int64_t count = 0;
  bool isAll = false;  // and nothing else is in the stream
};
// How many rows the stream begins with that are whole, each with a filter that exists. They are not kept.
SoundRows CountSoundRows(const PngRows& png) {
  const int64_t rowSize = RowSize(png);
  Inflating stream(png.data);
  int64_t rows = 0, inRow = 0;  // how many have begun, and where in the last one the window starts
  while (stream.state == Z_OK) {
    const auto window = stream.Next();
    const auto count = std::ssize(window);
    int64_t at = inRow == 0 ? 0 : rowSize - inRow;
    for (; at < count; at += rowSize) {
      if (rows == png.height) return {rows};
      if (window[static_cast<size_t>(at)] > kLastFilter) return {rows};
      ++rows;
    }
    inRow = (inRow + count) % rowSize;
  }
  const int64_t whole = inRow == 0 ? rows : rows - 1;
  return {whole, stream.state == Z_STREAM_END && whole == png.height && inRow == 0};
}

// The sound rows packed anew, and white ones behind them, or of the lightest colour that there is.
std::string MendedRows(const PngRows& png, int64_t sound) {
  const int64_t rowSize = RowSize(png);
  Inflating stream(png.data);
  Deflating mended(Deflating::kFast);
  for (int64_t left = sound * rowSize; left > 0;) {
    const auto window = stream.Next();
    mended.Add(window.first(static_cast<size_t>(std::min(left, std::ssize(window)))));
    left -= std::ssize(window);
  }
  uint8_t white = 0xFF;
  if (png.colourType == kPalette) {
    const auto known = std::span(png.palette).first(std::min(png.palette.size(), size_t{1} << png.bitDepth));
    white = 0;
    for (int i = 0; i < 8; i += png.bitDepth)
      white = static_cast<uint8_t>(white << png.bitDepth | LightestOf(known));
  }
  std::vector<uint8_t> row(static_cast<size_t>(rowSize), white);
  row[0] = 0;
  for (; sound < png.height; ++sound) mended.Add(row);
  mended.Add({}, Z_FINISH);
  return std::move(mended.out);
}

// Whether all of a filtered row is 255, if all rows above it are.
bool IsOpaque(std::span<const uint8_t> alpha, bool isTop) {
  struct First {
    uint8_t value, others;
  };
  constexpr First kAtTop[] = {{255, 255}, {255, 0}, {255, 255}, {255, 128}, {255, 0}};
  constexpr First kBelow[] = {{255, 255}, {255, 0}, {0, 0}, {128, 0}, {0, 0}};
  const First opaque = (isTop ? kAtTop : kBelow)[alpha[0]];
  return alpha[1] == opaque.value &&
         std::ranges::all_of(alpha.subspan(2), [&](uint8_t value) { return value == opaque.others; });
}

// Colours and alpha apart. The filters work on each channel alone, so they stay as they are. False where rows
// are damaged or missing.
bool SplitAlpha(PngRows& png, size_t fileSize) {
  constexpr int64_t kMuch = 32 << 20;
  png.colourType -= kAlpha;
  const size_t colours = png.colourType == kTrueColour ? 3 : 1, width = static_cast<size_t>(png.width),
               rowSize = width * (colours + 1) + 1;
  const int bits = static_cast<int>(8 * (colours + 1));
  if (!IsSizeSound(png.width, png.height, bits, fileSize, static_cast<uint32_t>(kMostBitsPerByte / bits)))
    return false;
  const int level = png.height * static_cast<int64_t>(rowSize) > kMuch ? Deflating::kFast : Deflating::kUsual;
  Inflating stream(png.data);
  Deflating packedColours(level), packedAlpha(level);
  std::vector<uint8_t> row, colourRow(width * colours + 1), alphaRow(width + 1);
  std::span<const uint8_t> window;
  bool isOpaque = true;
  for (int32_t y = 0; y < png.height; row.clear(), ++y) {
    while (row.size() < rowSize) {
      if (window.empty() && stream.state == Z_OK) window = stream.Next();
      if (window.empty()) return false;
      const auto piece = window.first(std::min(rowSize - row.size(), window.size()));
      row.insert(row.end(), piece.begin(), piece.end());
      window = window.subspan(piece.size());
    }
    if (row[0] > kLastFilter) return false;
    const uint8_t* from = row.data();
    uint8_t *colour = colourRow.data(), *alpha = alphaRow.data();
    *colour++ = *alpha++ = *from++;
    for (size_t x = 0; x < width; ++x) {
      for (size_t i = 0; i < colours; ++i) *colour++ = *from++;
      *alpha++ = *from++;
    }
    isOpaque = isOpaque && IsOpaque(alphaRow, y == 0);
    packedColours.Add(colourRow);
    packedAlpha.Add(alphaRow);
  }
  packedColours.Add({}, Z_FINISH);
  packedAlpha.Add({}, Z_FINISH);
  png.data = std::move(packedColours.out);
  if (!isOpaque) png.alpha = std::move(packedAlpha.out);
  return true;
}

}  // namespace

ClaimedSize ReadPngSize(std::span<const uint8_t> bytes) {
  if (bytes.size() < kSignature + kChunkHead + 8) return {};
  const uint8_t* header = &bytes[kSignature + kChunkHead];
  return {Big32(header), Big32(header + 4)};
}

std::optional<PngRows> ReadPngRows(std::span<const uint8_t> bytes, bool splitsAlpha) {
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
      const int colours = splitsAlpha && png.bitDepth == 8 ? png.colourType & ~kAlpha : png.colourType;
      const bool knownColours = colours == kGray || colours == kTrueColour || png.colourType == kPalette;
      const bool plain = data[10] == 0 && data[11] == 0 && data[12] == 0;
      if (png.width <= 0 || png.height <= 0 || !knownDepth || !knownColours || !plain) return std::nullopt;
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
  if (png.width == 0 || png.data.empty() || (png.colourType == kPalette && png.palette.empty()))
    return std::nullopt;
  if (png.colourType & kAlpha)
    return SplitAlpha(png, bytes.size()) ? std::optional(std::move(png)) : std::nullopt;
  const SoundRows sound = CountSoundRows(png);
  if (sound.isAll) return png;
  const int bits = png.bitDepth * (png.colourType == kTrueColour ? 3 : 1);
  if (sound.count == 0 ||
      !IsSizeSound(png.width, png.height, 32, bytes.size(), static_cast<uint32_t>(kMostBitsPerByte / bits)))
    return std::nullopt;
  if (png.palette.size() < size_t{1} << png.bitDepth) png.palette.push_back(0xFFFFFF);
  png.data = MendedRows(png, sound.count);
  return png;
}

bool IsPngTransparent(std::span<const uint8_t> bytes) {
  if (bytes.size() <= kColourTypeAt) return false;
  return (bytes[kColourTypeAt] & kAlpha) != 0 || !TransparentColours(bytes).empty();
}

}  // namespace vexa
