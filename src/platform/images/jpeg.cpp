// JPEG files through libjpeg, and their headers read here.
//
// A file is a list of markers: 0xFF, a code, and for most of them a length (u16, big-endian, itself
// included):
//   D8 start   E0 "JFIF" 0, version (u16), unit (0 none, 1 inch, 2 cm), dots per unit in x and y (u16)
//   E1 "Exif", and a list of what the camera tells, either byte of a number first: 0x112 (how it was held),
//      3 (a short number), 1 (one of them, u32), and that number
//   EE "Adobe", version, flags (2 x u16), colour transform: CMYK values of such files are stored inverted
//   C0 to CF but C4, C8 and CC: bits a component, height, width (u16), components
//   DA the picture's data begin
// clang-format off
#include <cstdio>  // jpeglib.h needs it first
#include <jpeglib.h>
// clang-format on

#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <cstring>

#include "platform/images/formats.h"
#include "platform/images/input_checks.h"
#include "platform/images/picture_rows.h"
#include "platform/runtime/error.h"
#include "platform/runtime/little_endian.h"

namespace vexa {
namespace {

struct ErrorTrap {
  jpeg_error_mgr base;  // first, so that libjpeg's pointer leads here
  std::jmp_buf back;
  char text[JMSG_LENGTH_MAX];
};

[[noreturn]] void LeaveLibrary(j_common_ptr library) {
  auto* trap = reinterpret_cast<ErrorTrap*>(library->err);
  trap->base.format_message(library, trap->text);
  std::longjmp(trap->back, 1);
}

void PrepareTrap(ErrorTrap& trap) {
  jpeg_std_error(&trap.base);
  trap.base.error_exit = LeaveLibrary;
  trap.base.output_message = [](j_common_ptr) {};
}

// Ink values from 0 (none) to 255.
void WriteInkRow(const uint8_t* cmyk, bool inverted, int32_t width, uint8_t* out) {
  for (int32_t x = 0; x < width; ++x, cmyk += 4, out += 3) {
    const uint8_t flip = inverted ? 0 : 255;
    const int light = cmyk[3] ^ flip;
    for (int i = 0; i < 3; ++i) out[i] = static_cast<uint8_t>((cmyk[i] ^ flip) * light / 255);
  }
}

// Everything that libjpeg touches between setjmp and a failure lives here, outside of the trapped functions,
// which answer false after an error of the library.
struct JpegReader {
  jpeg_decompress_struct library{};
  ErrorTrap trap{};

  JpegReader() {
    PrepareTrap(trap);
    library.err = &trap.base;
  }
  JpegReader(const JpegReader&) = delete;
  JpegReader& operator=(const JpegReader&) = delete;
  ~JpegReader() { jpeg_destroy_decompress(&library); }

  bool ReadHeader(std::span<const uint8_t> bytes) {
    if (setjmp(trap.back)) return false;
    jpeg_create_decompress(&library);
    jpeg_mem_src(&library, bytes.data(), bytes.size());
    jpeg_read_header(&library, TRUE);
    return true;
  }
  bool Start() {
    if (setjmp(trap.back)) return false;
    if (library.num_components > 1)
      library.out_color_space = library.num_components == 4 ? JCS_CMYK : JCS_RGB;
    jpeg_start_decompress(&library);
    return true;
  }
  bool Read(uint8_t* row) {
    if (setjmp(trap.back)) return false;
    return jpeg_read_scanlines(&library, &row, 1) == 1;
  }
};

class JpegPicture : public PictureRows {
 public:
  explicit JpegPicture(std::span<const uint8_t> bytes) {
    bytes = FindJpeg(bytes);
    if (bytes.empty()) throw Error("This is not a JPEG picture");
    if (!reader_.ReadHeader(bytes)) Throw();
    width = static_cast<int32_t>(reader_.library.image_width);
    height = static_cast<int32_t>(reader_.library.image_height);
    // A block of 64 pixels takes at least one bit.
    if (!IsSizeSound(width, height, 24, bytes.size(), 512)) throw Error("The JPEG picture is too large");
    if (!reader_.Start()) Throw();
    channels = reader_.library.num_components == 1 ? 1 : 3;
    if (reader_.library.out_color_space == JCS_CMYK) ink_.resize(size_t(width) * 4);
    if (const auto info = ReadJpegInfo(bytes)) dotsPerInch = info->dotsPerInch;
  }

  void Next(uint8_t* pixels, uint8_t*) override {
    ended_ = ended_ || !reader_.Read(ink_.empty() ? pixels : ink_.data());
    if (ended_) {
      ThrowIfOutOfMemory(reader_.trap.text);
      if (!hasRows_) Throw();
      std::fill_n(pixels, size_t(width) * size_t(channels), uint8_t{255});
    } else if (!ink_.empty()) {
      WriteInkRow(ink_.data(), reader_.library.saw_Adobe_marker, width, pixels);
    }
    hasRows_ = true;
  }

 private:
  [[noreturn]] void Throw() const {
    ThrowIfOutOfMemory(reader_.trap.text);
    throw Error(std::string("Cannot read the JPEG picture: ") + reader_.trap.text);
  }

  JpegReader reader_;
  std::vector<uint8_t> ink_;
  bool hasRows_ = false, ended_ = false;
};

struct Writer {
  jpeg_compress_struct library{};
  ErrorTrap trap{};
  unsigned char* out = nullptr;
  unsigned long outSize = 0;

  Writer() {
    PrepareTrap(trap);
    library.err = &trap.base;
  }
  Writer(const Writer&) = delete;
  Writer& operator=(const Writer&) = delete;
  ~Writer() {
    jpeg_destroy_compress(&library);
    std::free(out);
  }

  bool Run(PictureRows& rows, int quality, uint8_t* row) {
    if (setjmp(trap.back)) return false;
    jpeg_create_compress(&library);
    jpeg_mem_dest(&library, &out, &outSize);
    library.image_width = static_cast<JDIMENSION>(rows.width);
    library.image_height = static_cast<JDIMENSION>(rows.height);
    library.input_components = rows.channels;
    library.in_color_space = rows.channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
    jpeg_set_defaults(&library);
    jpeg_set_quality(&library, quality, TRUE);
    if (rows.dotsPerInch > 0 && rows.dotsPerInch <= 0xFFFF) {
      library.density_unit = 1;
      library.X_density = library.Y_density = static_cast<UINT16>(rows.dotsPerInch);
    }
    jpeg_start_compress(&library, TRUE);
    while (library.next_scanline < library.image_height) {
      rows.Next(row, nullptr);
      jpeg_write_scanlines(&library, &row, 1);
    }
    jpeg_finish_compress(&library);
    return true;
  }
};

uint32_t Big16(std::span<const uint8_t> bytes, size_t at) {
  return bytes[at] << 8 | bytes[at + 1];
}

PictureTurn ReadTurn(std::string_view exif) {
  constexpr std::string_view kEntries[] = {{"\x12\1\3\0\1\0\0\0", 8}, {"\1\x12\0\3\0\0\0\1\0", 9}};
  constexpr PictureTurn kTurns[] = {{0}, {0, true}, {2}, {2, true}, {3, true}, {1}, {1, true}, {3}};
  for (const std::string_view entry : kEntries)
    if (const size_t at = exif.find(entry); at != exif.npos && at + entry.size() < exif.size())
      if (const int number = exif[at + entry.size()]; number >= 1 && number <= std::ssize(kTurns))
        return kTurns[number - 1];
  return {};
}

bool IsFrame(uint8_t code) {
  return code >= 0xC0 && code <= 0xCF && code != 0xC4 && code != 0xC8 && code != 0xCC;
}

}  // namespace

std::optional<JpegInfo> ReadJpegInfo(std::span<const uint8_t> bytes) {
  bytes = FindJpeg(bytes);
  JpegInfo info;
  bool adobe = false;
  for (size_t at = 2; at + 4 <= bytes.size();) {
    if (bytes[at] != 0xFF || bytes[at + 1] == 0xFF || bytes[at + 1] == 0) {
      ++at;  // fill bytes and junk between markers
      continue;
    }
    const uint8_t code = bytes[at + 1];
    at += 2;
    if (code == 0x01 || (code >= 0xD0 && code <= 0xD8)) continue;
    if (code == 0xD9 || code == 0xDA) return std::nullopt;
    const size_t length = Big16(bytes, at);
    if (length < 2 || length > bytes.size() - at) return std::nullopt;
    const auto data = bytes.subspan(at + 2, length - 2);
    if (IsFrame(code)) {
      if (data.size() < 6) return std::nullopt;
      info.bitsPerComponent = data[0];
      info.height = static_cast<int32_t>(Big16(data, 1));
      info.width = static_cast<int32_t>(Big16(data, 3));
      info.components = data[5];
      info.invertedCmyk = adobe && info.components == 4;
      constexpr uint8_t kBaseline = 0xC0, kProgressive = 0xC2;
      const std::string_view rest(reinterpret_cast<const char*>(bytes.data()) + at, bytes.size() - at);
      info.isUsual = info.bitsPerComponent == 8 && code >= kBaseline && code <= kProgressive &&
                     rest.rfind("\xFF\xD9") != rest.npos;
      if (info.width == 0 || info.height == 0 || info.components == 0) return std::nullopt;
      return info;
    }
    if (code == 0xE0 && data.size() >= 12 && std::memcmp(data.data(), "JFIF", 5) == 0) {
      const uint32_t dots = Big16(data, 8);
      info.dotsPerInch = data[7] == 1 ? int32_t(dots) : data[7] == 2 ? int32_t((dots * 254 + 50) / 100) : 0;
    }
    if (code == 0xE1 && ByteText(data).starts_with("Exif")) info.turn = ReadTurn(ByteText(data));
    if (code == 0xEE && data.size() >= 12 && std::memcmp(data.data(), "Adobe", 5) == 0) adobe = true;
    at += length;
  }
  return std::nullopt;
}

std::unique_ptr<PictureRows> OpenJpeg(std::span<const uint8_t> bytes) {
  return std::make_unique<JpegPicture>(bytes);
}

TBitmap ReadJpeg(std::span<const uint8_t> bytes) {
  JpegPicture picture(bytes);
  return ReadBitmap(picture);
}

std::vector<uint8_t> PackAsJpeg(std::unique_ptr<PictureRows> rows, int quality) {
  if (!rows->palette.empty()) rows = InColours(std::move(rows));
  std::vector<uint8_t> row(size_t(rows->width) * size_t(rows->channels));
  Writer writer;
  if (!writer.Run(*rows, std::clamp(quality, 1, 100), row.data())) {
    ThrowIfOutOfMemory(writer.trap.text);
    throw Error(std::string("Cannot write the JPEG picture: ") + writer.trap.text);
  }
  return {writer.out, writer.out + writer.outSize};
}

std::vector<uint8_t> WriteJpeg(const TBitmap& bitmap, int quality) {
  if (bitmap.Empty()) throw Error("Cannot write an empty picture");
  if (bitmap.Format() != PixelFormat::Bit24) {
    TBitmap colours(bitmap);
    colours.SetFormat(PixelFormat::Bit24);
    return WriteJpeg(colours, quality);
  }
  return PackAsJpeg(RowsOf({std::shared_ptr<void>(), &bitmap}), quality);
}

}  // namespace vexa
