// Picture files as image objects. A JPEG and most PNG files enter the document as they were compressed; all
// others are decoded and compressed row by row, so that large ones take little memory.
#include <algorithm>
#include <array>
#include <memory>
#include <utility>

#include "pdf/device/pictures/pictures.h"
#include "pdf/objects/byte_text.h"
#include "pdf/objects/filters.h"
#include "pdf/objects/text_strings.h"
#include "platform/canvas/picture.h"
#include "platform/images/formats.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

void TakePacked(TQXPDFStream& picture, std::string data) {
  picture.FContents = std::move(data);
  picture.IsBinary = true;
  picture.AddFlateDecodeFilter();
}

std::string IndexedColours(TQXPDFStream& picture, std::span<const Colour> palette) {
  std::string table;
  for (Colour colour : palette)
    for (uint8_t value : {RedOf(colour), GreenOf(colour), BlueOf(colour)}) table += static_cast<char>(value);
  picture.AsReferenceNr();  // strings are enciphered by the number of their object
  return "/ColorSpace[/Indexed/DeviceRGB " + IntToStr(std::ssize(palette) - 1) + " " +
         BinToHexString(picture.EncryptStr(table)) + "]";
}

// Turns rows of a file into those of the document.
struct RowChanges {
  std::span<const Colour> palette;  // for numbers that are to become colours
  bool onWhite = false, toGray = false;

  void Apply(std::vector<uint8_t>& row, std::span<const uint8_t> alpha) {
    if (!palette.empty()) {
      numbers.assign(row.begin(), row.end());
      row.resize(numbers.size() * 3);
      for (size_t i = 0; i < numbers.size(); ++i) {
        const Colour colour = palette[numbers[i]];
        row[3 * i] = RedOf(colour);
        row[3 * i + 1] = GreenOf(colour);
        row[3 * i + 2] = BlueOf(colour);
      }
    }
    const size_t channels = alpha.empty() ? 1 : row.size() / alpha.size();
    for (size_t i = 0; onWhite && i < row.size(); ++i) row[i] = OverWhite(row[i], alpha[i / channels]);
    if (!toGray) return;
    for (size_t i = 0; i < row.size() / 3; ++i)
      row[i] = GrayOf(Rgb(row[3 * i], row[3 * i + 1], row[3 * i + 2]));
    row.resize(row.size() / 3);
  }

  std::vector<uint8_t> numbers;
};

// The alpha of rows that follow each other. Where the colours have two values between them, as those that are
// clear or not, a pixel needs one bit.
class MaskRows {
 public:
  MaskRows(size_t width, std::span<const uint8_t> ofColours) : opaque_(width, 255) {
    if (ofColours.empty()) return;
    const auto [low, high] = std::ranges::minmax(ofColours);
    if (!std::ranges::all_of(ofColours, [&](uint8_t value) { return value == low || value == high; })) return;
    numbers_[high] = 1;
    entries_ = "/BitsPerComponent 1/ColorSpace/DeviceGray/Decode[" + PDFFloatToStr(low / 255.0) + " " +
               PDFFloatToStr(high / 255.0) + "]";
    bits_ = 1;
  }

  void Add(const std::vector<uint8_t>& alpha) {
    if (opaqueRows_ >= 0 && alpha == opaque_) {
      ++opaqueRows_;
      return;
    }
    // Only now is a mask needed, also for the rows so far.
    for (; opaqueRows_ > 0; --opaqueRows_) Put(opaque_);
    opaqueRows_ = -1;
    Put(alpha);
  }
  bool IsOpaque() const { return opaqueRows_ >= 0; }
  const std::string& Entries() const { return entries_; }
  std::string Finish() { return packed_.Finish(); }

 private:
  void Put(const std::vector<uint8_t>& alpha) {
    row_ = alpha;
    if (bits_ < 8) PackNumbers(bits_, numbers_, row_);
    packed_.Add(DataChars(row_));
  }

  const std::vector<uint8_t> opaque_;
  std::array<uint8_t, 256> numbers_{};
  int bits_ = 8;
  std::string entries_ = "/BitsPerComponent 8/ColorSpace/DeviceGray";
  ZCompressor packed_;
  std::vector<uint8_t> row_;
  int32_t opaqueRows_ = 0;  // at the top; -1 when others have followed
};

// Of rows that are packed as a PNG has them.
std::string FilteredRows(const TQXPDFDevice& device, int channels, int bits, int32_t width) {
  return "/DecodeParms [" + std::string(device.FEncodeStreamMethod != qxEncodeNone ? "null " : "") +
         "<</Predictor 15/Colors " + IntToStr(channels) + "/BitsPerComponent " + IntToStr(bits) +
         "/Columns " + IntToStr(width) + ">>]\n";
}

}  // namespace

int32_t NewPicture::FromFile(std::span<const uint8_t> data) {
  // By what the data are, whatever the file is called.
  const ImageKind kind = DetectImage(data);
  if (auto jpeg = ReadJpegInfo(data); jpeg && kind == ImageKind::Jpeg) {
    int32_t coding = jpeg->components == 1 ? kJpegGray : jpeg->components == 4 ? kJpegCmyk : kJpegRgb;
    return FromData(DataChars(data), coding, jpeg->width, jpeg->height);
  }
  const TSHA256Digest key = PictureKey(*this).AddBytes(data).Digest();
  if (int32_t known = Find(key)) return known;
  if (kind == ImageKind::Png && !with.isMask)
    if (auto rows = ReadPngRows(data, !MasksAreForbidden(device))) return FromPngRows(*std::move(rows), key);
  const auto open = [&]() -> std::unique_ptr<PictureRows> {
    if (kind == ImageKind::Gif) return OpenGif(data);
    return kind == ImageKind::Bmp ? OpenAnyBmp(data) : OpenPng(data);
  };
  auto rows = open();
  // The white of two colours may stand for nothing.
  if (kind == ImageKind::Bmp && rows->palette.size() == 2 && WhiteIsTransparent(device))
    return FromBitmap(ReadBmp(data));
  ColoursInUse colours;
  if (!rows->palette.empty() && !with.isMask && !(rows->hasAlpha && MasksAreForbidden(device))) {
    // A GIF of a few bytes can take long to decode.
    if (kind == ImageKind::Gif) rows = KeepRows(std::move(rows));
    colours = ColoursInUse(*rows);
    if (!rows->Rewind()) {
      rows.reset();
      rows = open();
    }
    // The table of many colours would take more room than few pixels.
    constexpr size_t kFewColours = 16;
    constexpr int64_t kFewPixels = 4096;
    if (colours.palette.size() > kFewColours && int64_t{rows->width} * rows->height <= kFewPixels)
      colours = {};
  }
  return FromRows(*rows, colours, key);
}

int32_t NewPicture::FromPngRows(PngRows png, const TSHA256Digest& key) {
  constexpr int kTrueColour = 2, kPalette = 3;
  if (!png.alpha.empty())
    with.mask =
        PackedMask(std::move(png.alpha), png.width, png.height,
                   "/BitsPerComponent 8/ColorSpace/DeviceGray" + FilteredRows(device, 1, 8, png.width));
  auto picture = Start(png.width, png.height, "/BitsPerComponent " + IntToStr(png.bitDepth));
  std::string& entries = picture->AnyStreamParams;
  if (png.colourType == kPalette) {
    const size_t count = std::min(png.palette.size(), size_t{1} << png.bitDepth);
    entries += IndexedColours(*picture, std::span(png.palette).first(count));
  } else {
    entries += png.colourType == kTrueColour ? "/ColorSpace/DeviceRGB" : "/ColorSpace/DeviceGray";
  }
  entries += FilteredRows(device, png.colourType == kTrueColour ? 3 : 1, png.bitDepth, png.width);
  TakePacked(*picture, std::move(png.data));
  return Add(std::move(picture), key);
}

int32_t NewPicture::FromRows(PictureRows& rows, const ColoursInUse& colours, const TSHA256Digest& key) {
  const bool onWhite = rows.hasAlpha && MasksAreForbidden(device);
  const bool isColoured = !rows.palette.empty() || rows.channels == 3;
  const bool keepsNumbers = !colours.palette.empty();
  RowChanges changes{
      keepsNumbers ? std::span<const Colour>() : rows.palette, onWhite, with.isMask && isColoured, {}};

  ZCompressor pixels;
  const auto width = static_cast<size_t>(rows.width);
  std::vector<uint8_t> row, alpha(rows.hasAlpha ? width : 0);
  const bool mayHaveMask = rows.hasAlpha && !onWhite && !with.isMask;
  MaskRows mask(alpha.size(), colours.alphas);
  PaperHoles onPaper(width);
  for (int32_t y = 0; y < rows.height; ++y) {
    row.resize(width * static_cast<size_t>(rows.channels));
    rows.Next(row.data(), alpha.data());
    if (keepsNumbers)
      colours.Pack(row);
    else
      changes.Apply(row, alpha);
    if (onWhite && !with.isMask) onPaper.AddRow(row.data(), row.size() / width, alpha.data());
    pixels.Add(DataChars(row));
    if (mayHaveMask) mask.Add(alpha);
  }

  if (!mask.IsOpaque()) with.mask = PackedMask(mask.Finish(), rows.width, rows.height, mask.Entries());
  holes = HoleMask(onPaper, rows.width, rows.height);
  auto picture = Start(rows.width, rows.height, "/BitsPerComponent " + IntToStr(colours.bits));
  if (keepsNumbers)
    picture->AnyStreamParams += IndexedColours(*picture, colours.palette);
  else
    picture->AnyStreamParams +=
        isColoured && !with.isMask ? "/ColorSpace/DeviceRGB" : "/ColorSpace/DeviceGray";
  picture->AnyStreamParams += "\n";
  TakePacked(*picture, pixels.Finish());
  return Add(std::move(picture), key);
}

void PaperHoles::AddRow(const uint8_t* colours, size_t channels, const uint8_t* alpha) {
  constexpr uint8_t kNearlyWhite = 224;
  const size_t start = bits_.size();
  bits_.resize(start + (width_ + 7) / 8);
  for (size_t x = 0; x < width_; ++x) {
    if (alpha[x] == 255) continue;
    const auto pixel = std::span(colours + x * channels, channels);
    if (alpha[x] != 0 && std::ranges::any_of(pixel, [](uint8_t value) { return value <= kNearlyWhite; }))
      continue;
    bits_[start + x / 8] = static_cast<char>(bits_[start + x / 8] | 0x80 >> x % 8);
    any_ = true;
  }
}

TQXPDFStream* NewPicture::HoleMask(PaperHoles& made, int32_t width, int32_t height) const {
  if (!made.Any()) return nullptr;
  const std::string bits = made.Take();
  const NewPicture mask{device, {.isMask = true}};
  const TSHA256Digest key =
      PictureKey(mask).Add(width).Add(height).Add(true).AddBytes(DataBytes(bits)).Digest();
  int32_t number = mask.Find(key);
  if (number == 0) {
    auto picture = mask.Start(width, height, "/ImageMask true/BitsPerComponent 1");
    picture->FContents = bits;
    picture->Compressed = true;
    number = mask.Add(std::move(picture), key);
  }
  return device.Resource->XObject(number);
}

TQXPDFStream* NewPicture::PackedMask(std::string alpha, int32_t width, int32_t height,
                                     std::string_view entries) const {
  const NewPicture mask{device, {.isMask = true}};
  const TSHA256Digest key = PictureKey(mask)
                                .Add(width)
                                .Add(height)
                                .AddBytes(DataBytes(entries))
                                .AddBytes(DataBytes(alpha))
                                .Digest();
  int32_t number = mask.Find(key);
  if (number == 0) {
    auto picture = mask.Start(width, height, entries);
    TakePacked(*picture, std::move(alpha));
    number = mask.Add(std::move(picture), key);
  }
  return device.Resource->XObject(number);
}

}  // namespace vexa
