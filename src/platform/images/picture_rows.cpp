/*
 * Hands out pictures row by row from a bitmap, from a source whose rows are kept for a second
 * pass, or from one whose numbers become colours. The two wrappers copy the public fields of their
 * source, so size, palette and alpha are known before the first row. Rows come strictly in order,
 * as each call of Next moves on. The rest packs and unpacks small numbers, finds the colours in
 * use, and gathers rows into a bitmap; the last two use up the rows they read.
 */
#include "platform/images/picture_rows.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace vexa {
namespace {

Colour ColourOf(const PictureRows& rows, uint8_t number) {
  return rows.palette.empty() ? Rgb(number, number, number) : rows.palette[number];
}

class BitmapRows : public PictureRows {
 public:
  explicit BitmapRows(std::shared_ptr<const TBitmap> bitmap) : bitmap_(std::move(bitmap)) {
    width = bitmap_->Width();
    height = bitmap_->Height();
    hasAlpha = bitmap_->HasAlpha();
    dotsPerInch = bitmap_->dotsPerInch;
    palette = bitmap_->Palette();
    // bits stays 8 even where the bitmap packs its numbers more tightly, because Next unpacks them
    // to a byte each.
    if (!palette.empty()) channels = 1;
  }

  void Next(uint8_t* pixels, uint8_t* alpha) override {
    const uint8_t* from = bitmap_->Row(y_++);
    const int bits = static_cast<int>(bitmap_->Format());
    if (channels == 1) return SplitNumbers(from, bits, width, pixels);
    for (int32_t x = 0; x < width; ++x, from += bits / 8, pixels += 3) {
      std::reverse_copy(from, from + 3, pixels);
      if (hasAlpha) alpha[x] = from[3];
    }
  }

 private:
  std::shared_ptr<const TBitmap> bitmap_;
  int32_t y_ = 0;
};

// The first pass reads the source and stores its rows. Rewind then drops the source, and later
// passes come from the store. If the pass stopped early or the store grew too large, Rewind
// answers false and the source stays where it was, so the picture must be opened again.
class KeptRows : public PictureRows {
 public:
  // The base copies the source's fields before source_ takes the pointer, and the sizes below rest
  // on those copies. pixelBytes_ must also stay declared before row_.
  explicit KeptRows(std::unique_ptr<PictureRows> source)
      : PictureRows(*source),
        source_(std::move(source)),
        pixelBytes_(size_t(width) * size_t(channels)),
        row_(pixelBytes_ + (hasAlpha ? size_t(width) : 0)) {}

  void Next(uint8_t* pixels, uint8_t* alpha) override {
    if (source_) {
      source_->Next(row_.data(), row_.data() + pixelBytes_);
      Keep();
    } else {
      row_ = *places_[y_++];
    }
    std::copy_n(row_.data(), pixelBytes_, pixels);
    if (hasAlpha) std::copy_n(row_.data() + pixelBytes_, width, alpha);
  }

  bool Rewind() override {
    y_ = 0;
    if (std::ssize(places_) == height) source_.reset();
    return !source_;
  }

 private:
  // Rows that are like the one above, as in flat pictures and margins, are kept once.
  void Keep() {
    constexpr size_t kMostKept = 192 << 20;
    if (isTooLarge_) return;
    // Pixels and alpha are compared together. 3000 equal rows cost one row and 3000 pointers.
    if (places_.empty() || *places_.back() != row_) {
      kept_ += row_.size();
      isTooLarge_ = kept_ > kMostKept;
      // The current pass goes on, since Next copies from row_. The emptied list no longer matches
      // the height, which makes Rewind answer false.
      if (isTooLarge_) return places_.clear();
      places_.push_back(std::make_shared<const std::vector<uint8_t>>(row_));
    } else {
      places_.push_back(places_.back());
    }
  }

  std::unique_ptr<PictureRows> source_;  // until all rows are kept
  size_t pixelBytes_;
  std::vector<uint8_t> row_;  // with its alpha
  std::vector<std::shared_ptr<const std::vector<uint8_t>>> places_;
  size_t kept_ = 0;
  bool isTooLarge_ = false;
  size_t y_ = 0;
};

class ColourRows : public PictureRows {
 public:
  explicit ColourRows(std::unique_ptr<PictureRows> source)
      : PictureRows(*source), source_(std::move(source)), row_(static_cast<size_t>(width)) {
    // Next looks the colours up in the source, so the copies can go. An empty palette tells
    // callers that the pixels are colours themselves.
    channels = 3;
    palette.clear();
    alphas.clear();
  }

  void Next(uint8_t* pixels, uint8_t* alpha) override {
    source_->Next(row_.data(), alpha);
    for (const uint8_t number : row_) {
      const Colour colour = ColourOf(*source_, number);
      *pixels++ = RedOf(colour);
      *pixels++ = GreenOf(colour);
      *pixels++ = BlueOf(colour);
    }
  }

 private:
  std::unique_ptr<PictureRows> source_;
  std::vector<uint8_t> row_;
};

// Large pictures have hundreds of millions of them.
template <int kBits>
void Split(const uint8_t* packed, int32_t count, uint8_t* numbers) {
  constexpr int32_t kPerByte = 8 / kBits;
  constexpr int kMask = (1 << kBits) - 1;
  const auto number = [&](int32_t i) {
    // With 2 bits, number 5 lies in byte 1 and is shifted down by 8 - 2 - 1 * 2 = 4.
    return static_cast<uint8_t>(packed[i / kPerByte] >> (8 - kBits - i % kPerByte * kBits) & kMask);
  };
  int32_t i = 0;
  for (; i + kPerByte <= count; i += kPerByte)
    for (int32_t j = 0; j < kPerByte; ++j) numbers[i + j] = number(i + j);
  for (; i < count; ++i) numbers[i] = number(i);
}

// Works in place: a byte is stored only after its numbers were read, and the place written never
// overtakes the place read.
template <int kBits>
void Pack(const std::array<uint8_t, 256>& newNumbers, std::vector<uint8_t>& row) {
  constexpr size_t kPerByte = 8 / kBits;
  // Ten numbers of 1 bit grow to 16 and end as two bytes. The added zeros go through newNumbers
  // like the others.
  row.resize((row.size() + kPerByte - 1) / kPerByte * kPerByte);
  for (size_t to = 0; to < row.size() / kPerByte; ++to) {
    unsigned byte = 0;
    for (size_t i = 0; i < kPerByte; ++i) byte = byte << kBits | newNumbers[row[to * kPerByte + i]];
    row[to] = static_cast<uint8_t>(byte);
  }
  row.resize(row.size() / kPerByte);
}

}  // namespace

std::unique_ptr<PictureRows> RowsOf(std::shared_ptr<const TBitmap> bitmap) {
  return std::make_unique<BitmapRows>(std::move(bitmap));
}

std::unique_ptr<PictureRows> InColours(std::unique_ptr<PictureRows> rows) {
  return rows->channels == 3 ? std::move(rows) : std::make_unique<ColourRows>(std::move(rows));
}

std::unique_ptr<PictureRows> KeepRows(std::unique_ptr<PictureRows> rows) {
  return std::make_unique<KeptRows>(std::move(rows));
}

void SplitNumbers(const uint8_t* packed, int bits, int32_t count, uint8_t* numbers) {
  switch (bits) {
    case 1: return Split<1>(packed, count, numbers);
    case 2: return Split<2>(packed, count, numbers);
    case 4: return Split<4>(packed, count, numbers);
    default: std::copy_n(packed, count, numbers);
  }
}

void PackNumbers(int bits, const std::array<uint8_t, 256>& newNumbers, std::vector<uint8_t>& row) {
  switch (bits) {
    case 1: return Pack<1>(newNumbers, row);
    case 2: return Pack<2>(newNumbers, row);
    case 4: return Pack<4>(newNumbers, row);
    default: return Pack<8>(newNumbers, row);
  }
}

// Numbers of 8 bits are counted by reading every row, so the caller must rewind or reopen the
// picture before writing it. With fewer bits no row is read, and the numbers stay as they are.
ColoursInUse::ColoursInUse(PictureRows& rows) {
  if (rows.bits < 8) {  // there is little to win
    palette = rows.palette;
    alphas = rows.alphas;
    bits = rows.bits;
    std::iota(newNumbers.begin(), newNumbers.end(), uint8_t{0});
    return;
  }
  std::vector<uint8_t> row(static_cast<size_t>(rows.width)), alpha(rows.hasAlpha ? row.size() : 0);
  std::array<bool, 256> inUse{};
  for (int32_t y = 0; y < rows.height; ++y) {
    rows.Next(row.data(), alpha.data());
    for (const uint8_t number : row) inUse[number] = true;
  }
  // Numbers beyond a short palette are passed over, so ColourOf is not asked for a colour that
  // does not exist.
  const size_t count = rows.palette.empty() ? inUse.size() : rows.palette.size();
  for (size_t number = 0; number < count; ++number) {
    if (!inUse[number]) continue;
    newNumbers[number] = static_cast<uint8_t>(palette.size());
    palette.push_back(ColourOf(rows, static_cast<uint8_t>(number)));
    // alphas may be shorter than the palette. Going upwards keeps the colours that have one in
    // front, so both lists still match.
    if (number < rows.alphas.size()) alphas.push_back(rows.alphas[number]);
  }
  // Numbers 0, 7 and 255 in use become 0, 1 and 2 and take 2 bits; 5 to 16 colours take 4, and
  // more take 8.
  bits = 1;
  while (bits < 8 && size_t{1} << bits < palette.size()) bits *= 2;
}

// Of equally light colours the first wins; an empty palette gives 0.
uint8_t LightestOf(std::span<const Colour> palette) {
  const auto light = [](Colour colour) { return RedOf(colour) + GreenOf(colour) + BlueOf(colour); };
  return static_cast<uint8_t>(std::ranges::max_element(palette, {}, light) - palette.begin());
}

TBitmap ReadBitmap(PictureRows& rows) {
  constexpr uint8_t kOpaque = 255;
  TBitmap bitmap(rows.width, rows.height, rows.hasAlpha ? PixelFormat::Bit32 : PixelFormat::Bit24);
  bitmap.dotsPerInch = rows.dotsPerInch;
  const size_t width = static_cast<size_t>(rows.width), step = rows.hasAlpha ? 4 : 3;
  std::vector<uint8_t> pixels(width * static_cast<size_t>(rows.channels)), alpha(rows.hasAlpha ? width : 0);
  bool isOpaque = true;
  for (int32_t y = 0; y < rows.height; ++y) {
    rows.Next(pixels.data(), alpha.data());
    uint8_t* to = bitmap.Row(y);
    for (size_t x = 0; x < width; ++x, to += step) {
      const Colour colour = rows.channels == 3 ? Rgb(pixels[3 * x], pixels[3 * x + 1], pixels[3 * x + 2])
                                               : ColourOf(rows, pixels[x]);
      to[0] = BlueOf(colour);
      to[1] = GreenOf(colour);
      to[2] = RedOf(colour);
      if (rows.hasAlpha) to[3] = alpha[x];
    }
    // Without alpha the vector is empty and all_of answers true, so such a picture counts as
    // opaque.
    isOpaque = isOpaque && std::ranges::all_of(alpha, [](uint8_t value) { return value == kOpaque; });
  }
  // The format had to be chosen before any row was seen. A single alpha of 254 keeps the 32 bits.
  if (rows.hasAlpha && isOpaque) bitmap.SetFormat(PixelFormat::Bit24);
  bitmap.SetHasAlpha(!isOpaque);
  return bitmap;
}

}  // namespace vexa
