// Picture files as image objects. A JPEG and most PNG files enter the document as they were compressed; all
// others are decoded and compressed row by row, so that large ones take little memory.
#include <algorithm>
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
  if (kind == ImageKind::Gif) return FromRows(*OpenGif(data), key);
  if (kind == ImageKind::Bmp) {
    const auto rows = OpenBmp(data);
    return rows ? FromRows(*rows, key) : FromBitmap(ReadBmp(data));
  }
  if (auto rows = with.isMask ? std::nullopt : ReadPngRows(data)) return FromPngRows(*std::move(rows), key);
  return FromRows(*OpenPng(data), key);
}

int32_t NewPicture::FromPngRows(PngRows png, const TSHA256Digest& key) {
  constexpr int kTrueColour = 2, kPalette = 3;
  const std::string depth = IntToStr(png.bitDepth);
  auto picture = Start(png.width, png.height, "/BitsPerComponent " + depth);
  std::string& entries = picture->AnyStreamParams;
  if (png.colourType == kPalette) {
    const size_t count = std::min(png.palette.size(), size_t{1} << png.bitDepth);
    entries += IndexedColours(*picture, std::span(png.palette).first(count));
  } else {
    entries += png.colourType == kTrueColour ? "/ColorSpace/DeviceRGB" : "/ColorSpace/DeviceGray";
  }
  entries += "/DecodeParms [";
  if (device.FEncodeStreamMethod != qxEncodeNone) entries += "null ";
  entries += "<</Predictor 15/Colors " + std::string(png.colourType == kTrueColour ? "3" : "1") +
             "/BitsPerComponent " + depth + "/Columns " + IntToStr(png.width) + ">>]\n";
  TakePacked(*picture, std::move(png.data));
  return Add(std::move(picture), key);
}

int32_t NewPicture::FromRows(PictureRows& rows, const TSHA256Digest& key) {
  constexpr int64_t kFewPixels = 4096;  // the table of their colours would take more room than they
  const bool hasTable = !rows.palette.empty(), onWhite = rows.hasAlpha && MasksAreForbidden(device);
  const bool keepsTable =
      hasTable && !onWhite && !with.isMask && int64_t{rows.width} * rows.height > kFewPixels;
  const bool isColoured = hasTable || rows.channels == 3;
  RowChanges changes{
      keepsTable ? std::span<const Colour>() : rows.palette, onWhite, with.isMask && isColoured, {}};

  ZCompressor pixels, mask;
  const auto width = static_cast<size_t>(rows.width);
  std::vector<uint8_t> row, alpha(rows.hasAlpha ? width : 0);
  const bool mayHaveMask = rows.hasAlpha && !onWhite && !with.isMask;
  bool isOpaque = true;
  uint8_t lastNumber = 0;
  for (int32_t y = 0; y < rows.height; ++y) {
    row.resize(width * static_cast<size_t>(rows.channels));
    rows.Next(row.data(), alpha.data());
    if (keepsTable) lastNumber = std::max(lastNumber, *std::ranges::max_element(row));
    changes.Apply(row, alpha);
    pixels.Add(DataChars(row));
    if (!mayHaveMask) continue;
    mask.Add(DataChars(alpha));
    isOpaque = isOpaque && std::ranges::all_of(alpha, [](uint8_t value) { return value == 255; });
  }

  if (!isOpaque) with.mask = PackedMask(mask.Finish(), rows.width, rows.height);
  auto picture = Start(rows.width, rows.height, "/BitsPerComponent 8");
  if (keepsTable)
    picture->AnyStreamParams +=
        IndexedColours(*picture, std::span(rows.palette).first(size_t{lastNumber} + 1));
  else
    picture->AnyStreamParams +=
        isColoured && !with.isMask ? "/ColorSpace/DeviceRGB" : "/ColorSpace/DeviceGray";
  picture->AnyStreamParams += "\n";
  TakePacked(*picture, pixels.Finish());
  return Add(std::move(picture), key);
}

TQXPDFStream* NewPicture::PackedMask(std::string alpha, int32_t width, int32_t height) const {
  const NewPicture mask{device, {.isMask = true}};
  const TSHA256Digest key = PictureKey(mask).Add(width).Add(height).AddBytes(DataBytes(alpha)).Digest();
  int32_t number = mask.Find(key);
  if (number == 0) {
    auto picture = mask.Start(width, height, "/BitsPerComponent 8/ColorSpace/DeviceGray");
    TakePacked(*picture, std::move(alpha));
    number = mask.Add(std::move(picture), key);
  }
  return device.Resource->XObject(number);
}

}  // namespace vexa
