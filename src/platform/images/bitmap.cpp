#include "platform/images/bitmap.h"

#include <algorithm>
#include <limits>

#include "platform/images/input_checks.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

constexpr Colour kWhite = 0xFFFFFF;

constexpr std::array<Colour, 16> kSixteenColours = {
    0x000000, 0x000080, 0x008000, 0x008080, 0x800000, 0x800080, 0x808000, 0x808080,
    0xC0C0C0, 0x0000FF, 0x00FF00, 0x00FFFF, 0xFF0000, 0xFF00FF, 0xFFFF00, 0xFFFFFF,
};

// The last colour is white in all of them: an all-ones pixel is an empty one.
std::vector<Colour> DefaultPalette(PixelFormat format) {
  switch (format) {
    case PixelFormat::Bit1: return {0, kWhite};
    case PixelFormat::Bit4: return {kSixteenColours.begin(), kSixteenColours.end()};
    case PixelFormat::Bit8: {
      // 40 grays, then a cube with six steps a channel.
      std::vector<Colour> palette;
      for (int i = 0; i < 40; ++i) {
        const auto level = static_cast<uint8_t>(i * 255 / 39);
        palette.push_back(Rgb(level, level, level));
      }
      for (int i = 0; i < 216; ++i)
        palette.push_back(Rgb(uint8_t(i / 36 * 51), uint8_t(i / 6 % 6 * 51), uint8_t(i % 6 * 51)));
      return palette;
    }
    default: return {};
  }
}

int Distance(Colour a, Colour b) {
  const int r = RedOf(a) - RedOf(b), g = GreenOf(a) - GreenOf(b), bl = BlueOf(a) - BlueOf(b);
  return 3 * r * r + 6 * g * g + bl * bl;  // roughly as the eye weighs them
}

// Finds palette numbers; runs of one colour, which most pictures have, are found once.
class PaletteSearch {
 public:
  explicit PaletteSearch(const std::vector<Colour>& palette) : palette_(palette) {}
  uint8_t Nearest(Colour colour) {
    if (colour == last_) return index_;
    last_ = colour;
    int best = std::numeric_limits<int>::max();
    for (size_t i = 0; i < palette_.size() && best > 0; ++i) {
      const int distance = Distance(palette_[i], colour);
      if (distance < best) {
        best = distance;
        index_ = static_cast<uint8_t>(i);
      }
    }
    return index_;
  }

 private:
  const std::vector<Colour>& palette_;
  Colour last_ = kNoColour;
  uint8_t index_ = 0;
};

int BitsOf(PixelFormat format) {
  return static_cast<int>(format);
}

uint8_t IndexAt(const uint8_t* row, int32_t x, PixelFormat format) {
  if (format == PixelFormat::Bit8) return row[x];
  if (format == PixelFormat::Bit4) return x % 2 ? row[x / 2] & 15 : row[x / 2] >> 4;
  return row[x / 8] >> (7 - x % 8) & 1;
}

void PutIndex(uint8_t* row, int32_t x, PixelFormat format, uint8_t index) {
  if (format == PixelFormat::Bit8) {
    row[x] = index;
  } else if (format == PixelFormat::Bit4) {
    row[x / 2] = x % 2 ? uint8_t((row[x / 2] & 0xF0) | index) : uint8_t((row[x / 2] & 0x0F) | index << 4);
  } else {
    const auto bit = static_cast<uint8_t>(0x80 >> x % 8);
    row[x / 8] = index ? row[x / 8] | bit : row[x / 8] & ~bit;
  }
}

uint8_t OverWhite(uint8_t value, uint8_t alpha) {
  return static_cast<uint8_t>((value * alpha + 255 * (255 - alpha) + 127) / 255);
}

// A row as colours; what is transparent shows white.
void ReadRow(const TBitmap& bitmap, int32_t y, std::vector<Colour>& colours) {
  const uint8_t* row = bitmap.Row(y);
  const int32_t width = bitmap.Width();
  colours.resize(width);
  if (bitmap.Format() == PixelFormat::Bit24 || bitmap.Format() == PixelFormat::Bit32) {
    const int step = BitsOf(bitmap.Format()) / 8;
    for (int32_t x = 0; x < width; ++x, row += step) {
      const uint8_t alpha = bitmap.HasAlpha() ? row[3] : 255;
      colours[x] = alpha == 255
                       ? Rgb(row[2], row[1], row[0])
                       : Rgb(OverWhite(row[2], alpha), OverWhite(row[1], alpha), OverWhite(row[0], alpha));
    }
    return;
  }
  const auto& palette = bitmap.Palette();
  for (int32_t x = 0; x < width; ++x) {
    const uint8_t index = IndexAt(row, x, bitmap.Format());
    colours[x] = index < palette.size() ? palette[index] : 0;
  }
}

void WriteBlueGreenRed(std::span<const Colour> colours, uint8_t* out, int step) {
  for (const Colour colour : colours) {
    out[0] = BlueOf(colour);
    out[1] = GreenOf(colour);
    out[2] = RedOf(colour);
    if (step == 4) out[3] = 255;
    out += step;
  }
}

// All colours of the picture when there are no more than a palette holds.
std::optional<std::vector<Colour>> FewColours(const TBitmap& bitmap, size_t most) {
  std::vector<Colour> found, row;
  for (int32_t y = 0; y < bitmap.Height(); ++y) {
    ReadRow(bitmap, y, row);
    Colour last = kNoColour;
    for (const Colour colour : row) {
      if (colour == last) continue;
      last = colour;
      const auto at = std::lower_bound(found.begin(), found.end(), colour);
      if (at != found.end() && *at == colour) continue;
      if (found.size() == most) return std::nullopt;
      found.insert(at, colour);
    }
  }
  return found;
}

}  // namespace

TBitmap::TBitmap(int32_t width, int32_t height, PixelFormat format)
    : format_(format), palette_(DefaultPalette(format)) {
  if (width < 0 || height < 0) throw Error("Invalid bitmap size");
  if (width == 0 || height == 0) return;
  if (!IsSizeSound(width, height, BitsOf(format), std::numeric_limits<uint64_t>::max(), 1))
    throw Error("The picture is too large");
  width_ = width;
  height_ = height;
  stride_ = static_cast<int32_t>(DibStride(width, BitsOf(format)));
  pixels_.assign(size_t(stride_) * height, 0xFF);
}

void TBitmap::SetFormat(PixelFormat format) {
  if (format == format_) return;
  TBitmap result(width_, height_, format);
  result.dotsPerInch = dotsPerInch;
  const bool direct = format == PixelFormat::Bit24 || format == PixelFormat::Bit32;
  if (format == PixelFormat::Bit4 || format == PixelFormat::Bit8) {
    if (auto colours = FewColours(*this, result.palette_.size())) {
      std::fill(result.palette_.begin(), result.palette_.end(), kWhite);
      std::copy(colours->begin(), colours->end(), result.palette_.begin());
    }
  }
  PaletteSearch search(result.palette_);
  std::vector<Colour> row;
  for (int32_t y = 0; y < height_; ++y) {
    ReadRow(*this, y, row);
    if (direct) {
      WriteBlueGreenRed(row, result.Row(y), BitsOf(format) / 8);
    } else {
      for (int32_t x = 0; x < width_; ++x) PutIndex(result.Row(y), x, format, search.Nearest(row[x]));
    }
  }
  *this = std::move(result);
}

Colour TBitmap::Pixel(int32_t x, int32_t y) const {
  if (x < 0 || y < 0 || x >= width_ || y >= height_) return kNoColour;
  const uint8_t* row = Row(y);
  if (format_ == PixelFormat::Bit24 || format_ == PixelFormat::Bit32) {
    const uint8_t* pixel = row + size_t(x) * (BitsOf(format_) / 8);
    return Rgb(pixel[2], pixel[1], pixel[0]);
  }
  const uint8_t index = IndexAt(row, x, format_);
  return index < palette_.size() ? palette_[index] : 0;
}

void TBitmap::SetPixel(int32_t x, int32_t y, Colour colour) {
  if (x < 0 || y < 0 || x >= width_ || y >= height_) return;
  if (format_ == PixelFormat::Bit24 || format_ == PixelFormat::Bit32) {
    const int step = BitsOf(format_) / 8;
    WriteBlueGreenRed({&colour, 1}, Row(y) + size_t(x) * step, step);
  } else {
    PutIndex(Row(y), x, format_, PaletteSearch(palette_).Nearest(colour & kWhite));
  }
}

std::vector<uint8_t> TBitmap::RowsBottomUp(PixelFormat format, std::array<Colour, 2>* colours) const {
  if (format != PixelFormat::Bit1) format = PixelFormat::Bit24;
  const auto stride = static_cast<size_t>(DibStride(width_, BitsOf(format)));
  std::vector<uint8_t> rows(stride * height_);
  if (format == PixelFormat::Bit1 && format_ != format) {
    TBitmap mono(*this);
    mono.SetFormat(format);
    return mono.RowsBottomUp(format, colours);
  }
  if (format == PixelFormat::Bit1 && colours)
    for (size_t i = 0; i < 2; ++i) (*colours)[i] = i < palette_.size() ? palette_[i] : 0;
  std::vector<Colour> row;
  for (int32_t y = 0; y < height_; ++y) {
    uint8_t* out = rows.data() + stride * (height_ - 1 - y);
    if (format == format_) {
      std::copy_n(Row(y), stride, out);
    } else {
      ReadRow(*this, y, row);
      WriteBlueGreenRed(row, out, 3);
    }
  }
  return rows;
}

}  // namespace vexa
