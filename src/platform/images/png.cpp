// PNG files through libpng.
#include <png.h>

#include <algorithm>
#include <csetjmp>
#include <cstring>

#include "platform/images/formats.h"
#include "platform/images/input_checks.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// Takes the place of libpng's own handling, which prints and exits. A failure jumps back into Run.
struct PngErrorTrap {
  std::jmp_buf back;
  char text[128] = {};

  [[noreturn]] static void Fail(png_structp png, png_const_charp message) {
    auto* trap = static_cast<PngErrorTrap*>(png_get_error_ptr(png));
    std::strncpy(trap->text, message, sizeof trap->text - 1);
    std::longjmp(trap->back, 1);
  }
  static void Ignore(png_structp, png_const_charp) {}
};

// The alpha values are not wanted everywhere.
void SplitAlpha(const std::vector<uint8_t>& rows, uint8_t* pixels, uint8_t* alpha) {
  for (size_t i = 0; i < rows.size(); i += 4, pixels += 3) {
    std::copy_n(&rows[i], 3, pixels);
    if (alpha) *alpha++ = rows[i + 3];
  }
}

struct PngReader {
  PngErrorTrap trap;
  png_structp png =
      png_create_read_struct(PNG_LIBPNG_VER_STRING, &trap, PngErrorTrap::Fail, PngErrorTrap::Ignore);
  png_infop info = png ? png_create_info_struct(png) : nullptr;
  std::span<const uint8_t> rest;
  PngImage image;
  size_t rowBytes = 0;
  std::vector<uint8_t> rows;  // blue, green, red and perhaps alpha; only one where they are split at once
  uint32_t rowsRead = 0;
  bool onlyFirstRow = false;
  bool soundSize = true;

  PngReader() {
    if (!info) throw std::bad_alloc();
  }
  ~PngReader() { png_destroy_read_struct(&png, &info, nullptr); }

  void Read(std::span<const uint8_t> bytes) {
    const bool complete = Run(bytes);
    if (!soundSize) throw Error("The PNG picture is too large");
    if (!complete) ThrowIfOutOfMemory(trap.text);
    if (!complete && rowsRead == 0) throw Error(std::string("Cannot read the PNG picture: ") + trap.text);
  }

  static void Take(png_structp png, png_bytep to, size_t count) {
    auto& rest = static_cast<PngReader*>(png_get_io_ptr(png))->rest;
    if (count > rest.size()) png_error(png, "The data end early");
    std::memcpy(to, rest.data(), count);
    rest = rest.subspan(count);
  }

  // False after an error of the library; what was read until then is in the rows.
  bool Run(std::span<const uint8_t> bytes) {
    rest = bytes;
    if (setjmp(trap.back)) return false;
    png_set_read_fn(png, this, Take);
    png_set_benign_errors(png, 1);
#ifdef PNG_IGNORE_ADLER32  // some systems build libpng without it
    png_set_option(png, PNG_IGNORE_ADLER32, PNG_OPTION_ON);
#endif
    png_set_crc_action(png, PNG_CRC_QUIET_USE, PNG_CRC_QUIET_USE);
    // Texts and profiles can unfold to any size, and nobody asks for them.
    constexpr png_byte kUnread[] = "tEXt\0zTXt\0iTXt\0iCCP\0sPLT\0eXIf";
    png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, kUnread, sizeof kUnread / 5);
    png_set_compression_buffer_size(png, 512);  // so much may be lost where the data end early
    png_read_info(png, info);
    png_set_expand(png);
    png_set_scale_16(png);
    png_set_gray_to_rgb(png);
    png_set_bgr(png);
    const int passes = png_set_interlace_handling(png);
    Prepare(bytes.size());
    if (!soundSize) return false;
    png_read_update_info(png, info);
    rowBytes = png_get_rowbytes(png, info);
    MakeRows(passes > 1);
    for (int pass = 0; pass < passes; ++pass) {
      for (int32_t y = 0; y < image.height; ++y) {
        png_read_row(png, rows.data() + (rows.size() == rowBytes ? 0 : rowBytes * y), nullptr);
        ++rowsRead;
        if (onlyFirstRow) return true;
        if (!image.alpha.empty()) SplitRow(y);
      }
    }
    return true;
  }

  void Prepare(size_t dataBytes) {
    image.width = static_cast<int32_t>(png_get_image_width(png, info));
    image.height = static_cast<int32_t>(png_get_image_height(png, info));
    image.colourType = png_get_color_type(png, info);
    image.bitDepth = png_get_bit_depth(png, info);
    image.dotsPerInch = Round(png_get_pixels_per_meter(png, info) * 0.0254);
    // Deflate makes at most 1032 bytes of one. Pixels of one bit could be eight times as many, but only
    // in a picture that shows nothing.
    soundSize = IsSizeSound(image.width, image.height, 32, dataBytes, 1032);
  }
  // Large pictures should not be in memory twice.
  void MakeRows(bool interlaced) {
    const bool splits = !interlaced && (image.colourType & PNG_COLOR_MASK_ALPHA) != 0;
    rows.assign(rowBytes * (splits || onlyFirstRow ? 1 : image.height), 0xFF);
    if (!splits || onlyFirstRow) return;
    const size_t count = size_t(image.width) * image.height;
    image.transparency = PngTransparency::Alpha;
    image.pixels.assign(count * 3, 0xFF);
    image.alpha.assign(count, 0xFF);
  }
  void SplitRow(int32_t y) {
    const size_t start = size_t(image.width) * y;
    SplitAlpha(rows, &image.pixels[start * 3], &image.alpha[start]);
  }
};

// A transparent colour of the file reaches us as alpha values. It is one again when all its pixels have one
// colour that no opaque pixel has; a palette can hold such a colour as well.
PngTransparency FindTransparency(const std::vector<uint8_t>& rows, Colour& transparent) {
  transparent = kNoColour;
  for (size_t i = 0; i < rows.size(); i += 4) {
    if (rows[i + 3] == 255) continue;
    const Colour colour = Rgb(rows[i + 2], rows[i + 1], rows[i]);
    if (rows[i + 3] != 0 || (transparent != kNoColour && transparent != colour))
      return PngTransparency::Alpha;
    transparent = colour;
  }
  if (transparent == kNoColour) return PngTransparency::None;
  for (size_t i = 0; i < rows.size(); i += 4)
    if (rows[i + 3] == 255 && Rgb(rows[i + 2], rows[i + 1], rows[i]) == transparent)
      return PngTransparency::Alpha;
  return PngTransparency::Colour;
}

void WritePixels(png_structp png, png_infop info, const TBitmap& bitmap, const PngOptions& options) {
  const bool direct = bitmap.Format() == PixelFormat::Bit24 || bitmap.Format() == PixelFormat::Bit32;
  const int colourType = bitmap.HasAlpha() ? PNG_COLOR_TYPE_RGB_ALPHA
                         : direct          ? PNG_COLOR_TYPE_RGB
                                           : PNG_COLOR_TYPE_PALETTE;
  png_set_IHDR(png, info, bitmap.Width(), bitmap.Height(), direct ? 8 : static_cast<int>(bitmap.Format()),
               colourType, options.interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE,
               PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
  if (!direct) {
    png_color palette[256];
    const int count =
        static_cast<int>(std::min<size_t>(bitmap.Palette().size(), size_t(1) << int(bitmap.Format())));
    for (int i = 0; i < count; ++i) {
      const Colour colour = bitmap.Palette()[i];
      palette[i] = {RedOf(colour), GreenOf(colour), BlueOf(colour)};
    }
    png_set_PLTE(png, info, palette, count);
  }
  if (bitmap.dotsPerInch > 0) {
    const auto perMetre = static_cast<png_uint_32>(Round(bitmap.dotsPerInch / 0.0254));
    png_set_pHYs(png, info, perMetre, perMetre, PNG_RESOLUTION_METER);
  }
  if (options.whiteIsTransparent && colourType == PNG_COLOR_TYPE_RGB) {
    const png_color_16 white{0, 255, 255, 255, 0};
    png_set_tRNS(png, info, nullptr, 0, &white);
  }
  for (const auto& [keyword, value] : options.texts) {
    png_text text{};
    text.compression = PNG_TEXT_COMPRESSION_zTXt;
    text.key = const_cast<char*>(keyword.c_str());
    text.text = const_cast<char*>(value.c_str());
    png_set_text(png, info, &text, 1);
  }
  png_write_info(png, info);
  if (direct) png_set_bgr(png);
  if (bitmap.Format() == PixelFormat::Bit32 && !bitmap.HasAlpha()) png_set_filler(png, 0, PNG_FILLER_AFTER);
  for (int passes = png_set_interlace_handling(png); passes > 0; --passes)
    for (int32_t y = 0; y < bitmap.Height(); ++y) png_write_row(png, bitmap.Row(y));
  png_write_end(png, info);
}

struct PngWriter {
  PngErrorTrap trap;
  png_structp png =
      png_create_write_struct(PNG_LIBPNG_VER_STRING, &trap, PngErrorTrap::Fail, PngErrorTrap::Ignore);
  png_infop info = png ? png_create_info_struct(png) : nullptr;
  std::vector<uint8_t> out;

  ~PngWriter() { png_destroy_write_struct(&png, &info); }
  static void Write(png_structp png, png_bytep from, size_t count) {
    auto& out = static_cast<PngWriter*>(png_get_io_ptr(png))->out;
    out.insert(out.end(), from, from + count);
  }
  bool Run(const TBitmap& bitmap, const PngOptions& options) {
    if (!info || setjmp(trap.back)) return false;
    png_set_write_fn(png, this, Write, nullptr);
    WritePixels(png, info, bitmap, options);
    return true;
  }
};

}  // namespace

void CheckPng(std::span<const uint8_t> bytes) {
  PngReader reader;
  reader.onlyFirstRow = true;
  reader.Read(bytes);
}

PngImage ReadPng(std::span<const uint8_t> bytes) {
  PngReader reader;
  reader.Read(bytes);
  PngImage image = std::move(reader.image);
  if (!image.alpha.empty()) return image;
  if (reader.rowBytes == size_t(image.width) * 3) {
    image.pixels = std::move(reader.rows);
    return image;
  }
  image.transparency = PngTransparency::Alpha;
  if ((image.colourType & PNG_COLOR_MASK_ALPHA) == 0)
    image.transparency = FindTransparency(reader.rows, image.transparentColour);
  if (image.transparency != PngTransparency::Colour) image.transparentColour = kNoColour;
  const size_t count = size_t(image.width) * image.height;
  image.pixels.resize(count * 3);
  if (image.transparency == PngTransparency::Alpha) image.alpha.resize(count);
  SplitAlpha(reader.rows, image.pixels.data(), image.alpha.empty() ? nullptr : image.alpha.data());
  return image;
}

TBitmap ReadPngBitmap(std::span<const uint8_t> bytes) {
  const PngImage image = ReadPng(bytes);
  const bool hasAlpha = image.transparency != PngTransparency::None;
  TBitmap bitmap(image.width, image.height, hasAlpha ? PixelFormat::Bit32 : PixelFormat::Bit24);
  bitmap.dotsPerInch = image.dotsPerInch;
  bitmap.SetHasAlpha(hasAlpha);
  const uint8_t* from = image.pixels.data();
  for (int32_t y = 0; y < image.height; ++y) {
    uint8_t* to = bitmap.Row(y);
    if (!hasAlpha) {
      std::copy_n(from, size_t(image.width) * 3, to);
      from += size_t(image.width) * 3;
      continue;
    }
    for (int32_t x = 0; x < image.width; ++x, from += 3, to += 4) {
      std::copy_n(from, 3, to);
      to[3] = image.transparency == PngTransparency::Alpha ? image.alpha[size_t(y) * image.width + x]
              : Rgb(from[2], from[1], from[0]) == image.transparentColour ? 0
                                                                          : 255;
    }
  }
  return bitmap;
}

std::vector<uint8_t> WritePng(const TBitmap& bitmap, const PngOptions& options) {
  if (bitmap.Empty()) throw Error("Cannot write an empty picture");
  PngWriter writer;
  if (!writer.info) throw std::bad_alloc();
  if (!writer.Run(bitmap, options)) {
    ThrowIfOutOfMemory(writer.trap.text);
    throw Error(std::string("Cannot write the PNG picture: ") + writer.trap.text);
  }
  return std::move(writer.out);
}

}  // namespace vexa
