// PNG files through libpng.
#include <png.h>

#include <algorithm>
#include <array>
#include <csetjmp>
#include <cstring>

#include "platform/images/formats.h"
#include "platform/images/input_checks.h"
#include "platform/images/picture_rows.h"
#include "platform/images/png_rows.h"
#include "platform/runtime/error.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// Takes the place of libpng's own handling, which prints and exits. A failure jumps back to the call.
struct PngErrorTrap {
  std::jmp_buf back;
  char text[128] = {};

  [[noreturn]] static void Fail(png_structp png, png_const_charp message) {
    auto* trap = static_cast<PngErrorTrap*>(png_get_error_ptr(png));
    // text starts zeroed and its last byte is left alone, so a message that is cut off still ends
    // in zero.
    std::strncpy(trap->text, message, sizeof trap->text - 1);
    // The jump runs no destructors. Functions that it leaves must not own memory through local
    // objects; buffers belong to the callers or to the structs.
    std::longjmp(trap->back, 1);
  }
  static void Ignore(png_structp, png_const_charp) {}
};

// Hands out the rows of a file as they come: numbers of colours and grays of few bits packed, all others with
// 8 bits for each channel.
struct PngReader {
  // libpng keeps the address of trap, and Start gives it that of the reader, so a reader must stay
  // where it was made. trap is declared first because png is created with it.
  PngErrorTrap trap;
  png_structp png =
      png_create_read_struct(PNG_LIBPNG_VER_STRING, &trap, PngErrorTrap::Fail, PngErrorTrap::Ignore);
  png_infop info = png ? png_create_info_struct(png) : nullptr;
  std::span<const uint8_t> rest;
  uint32_t storedBits = 0;  // of a pixel
  bool hasNumbers = false;  // of a palette, or of a few grays

  PngReader() {
    if (!info) throw std::bad_alloc();
  }
  ~PngReader() { png_destroy_read_struct(&png, &info, nullptr); }

  // After a failure, which leaves the rows so far.
  void ThrowIfOutOfMemory() const { vexa::ThrowIfOutOfMemory(trap.text); }
  [[noreturn]] void Throw() const {
    ThrowIfOutOfMemory();
    throw Error(std::string("Cannot read the PNG picture: ") + trap.text);
  }

  static void Take(png_structp png, png_bytep to, size_t count) {
    auto& rest = static_cast<PngReader*>(png_get_io_ptr(png))->rest;
    // png_error does not return: it ends in Fail, so the copy below runs only when enough bytes
    // are left.
    if (count > rest.size()) png_error(png, "The data end early");
    std::memcpy(to, rest.data(), count);
    rest = rest.subspan(count);
  }

  // These answer false after an error of the library.
  bool Start(std::span<const uint8_t> bytes) {
    rest = bytes;
    // Start and Read each set the place anew, because it is dead once the function that set it has
    // returned.
    if (setjmp(trap.back)) return false;
    png_set_read_fn(png, this, Take);
    // Lesser errors become warnings, which Ignore drops, so a slightly damaged file still gives
    // rows.
    png_set_benign_errors(png, 1);
#ifdef PNG_IGNORE_ADLER32  // some systems build libpng without it
    png_set_option(png, PNG_IGNORE_ADLER32, PNG_OPTION_ON);
#endif
    png_set_crc_action(png, PNG_CRC_QUIET_USE, PNG_CRC_QUIET_USE);
    // Texts and profiles can unfold to any size, and nobody asks for them.
    constexpr png_byte kUnread[] = "tEXt\0zTXt\0iTXt\0iCCP\0sPLT\0eXIf";
    // Each name takes five bytes with the zero after it, so 30 / 5 = 6 names are counted. This
    // must precede png_read_info, which already reads such chunks.
    png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, kUnread, sizeof kUnread / 5);
    png_set_compression_buffer_size(png, 512);  // so much may be lost where the data end early
    png_read_info(png, info);
    // Taken before the transformations below change the answers: it is what the file stores, such
    // as 2 for a palette of four colours or 64 for red, green, blue and alpha of 16 bits.
    storedBits = uint32_t{png_get_bit_depth(png, info)} * png_get_channels(png, info);
    const int colours = png_get_color_type(png, info);
    hasNumbers = colours == PNG_COLOR_TYPE_PALETTE || (colours == PNG_COLOR_TYPE_GRAY && storedBits < 8);
    // Turns a transparent colour into an alpha channel. Numbers keep theirs in a table, which
    // ReadPalette and ReadGrays fetch.
    if (!hasNumbers) png_set_expand(png);
    png_set_scale_16(png);
    // From here on libpng's channel count and row size describe the rows as they are handed out.
    // Its interlace handling stays off, so Read gives the short rows of a pass as they are stored.
    png_read_update_info(png, info);
    return true;
  }
  bool Read(uint8_t* row) {
    if (setjmp(trap.back)) return false;
    png_read_row(png, row, nullptr);  // without a place for it, it is passed over
    return true;
  }

  // Needs a successful Start, as storedBits is the divisor. A byte may stand for 32 times as many
  // pixels of 1 bit as of 32 bits, while the memory limit counts 32 bits for any pixel.
  bool HasSoundSize(std::span<const uint8_t> bytes) const {
    constexpr uint32_t kMostBitsPerByte = kMaxInflation * 8;
    return IsSizeSound(png_get_image_width(png, info), png_get_image_height(png, info), 32, bytes.size(),
                       kMostBitsPerByte / storedBits);
  }
};

// Every how many pixels the rows of a pass have one, and where they begin.
struct PngPass {
  int32_t x, y, stepX, stepY;

  // In a row of 20 pixels, x 4 and stepX 8 place the pixels of the pass at 4 and 12. The row's end
  // stops the loop, so from must hold just as many.
  template <size_t kPixel>
  void Spread(const uint8_t* from, std::vector<uint8_t>& row) const {
    for (size_t to = size_t(x) * kPixel; to < row.size(); to += size_t(stepX) * kPixel, from += kPixel)
      std::copy_n(from, kPixel, &row[to]);
  }
};
// A plain picture counts as one pass that fills every pixel, so Next needs no separate way for it.
constexpr PngPass kOnePass[] = {{0, 0, 1, 1}};
// The seven passes of Adam7 in the order of the file, which ReaderAt relies on when it counts the
// rows before a pass. Together they cover each pixel once: pixel 3 of row 2 belongs to index 5
// alone.
constexpr PngPass kInterlaced[] = {{0, 0, 8, 8}, {4, 0, 8, 8}, {0, 4, 4, 8}, {2, 0, 4, 4},
                                   {0, 2, 2, 4}, {1, 0, 2, 2}, {0, 1, 1, 2}};

// The passes of an interlaced picture lie one after the other, each like a picture of its own. A reader for
// each costs twice the time of one, but no memory.
class PngPicture : public PictureRows {
 public:
  explicit PngPicture(std::span<const uint8_t> bytes) : bytes_(bytes) {
    auto reader = std::make_unique<PngReader>();
    if (!reader->Start(bytes)) reader->Throw();
    // Comes before the sizes are narrowed to 32 bits and before any row buffer is made from them.
    if (!reader->HasSoundSize(bytes)) throw Error("The PNG picture is too large");
    png_structp png = reader->png;
    png_infop info = reader->info;
    width = static_cast<int32_t>(png_get_image_width(png, info));
    height = static_cast<int32_t>(png_get_image_height(png, info));
    // 3780 dots a metre give 96 an inch. Without a usable resolution libpng answers 0, which means
    // unknown here too.
    dotsPerInch = Round(png_get_pixels_per_meter(png, info) * 0.0254);
    // 1 is a gray or a number, 2 a gray with alpha, 3 a colour, 4 a colour with alpha; hence the
    // tests below. Numbers get hasAlpha from their table instead.
    stored_ = png_get_channels(png, info);
    channels = stored_ > 2 ? 3 : 1;
    hasAlpha = stored_ % 2 == 0;
    if (reader->hasNumbers) {
      bits = static_cast<int>(reader->storedBits);
      if (png_get_color_type(png, info) == PNG_COLOR_TYPE_PALETTE)
        ReadPalette(png, info);
      else
        ReadGrays(png, info);
    }
    if (png_get_interlace_type(png, info) != PNG_INTERLACE_NONE) passes_ = kInterlaced;
    row_.resize(size_t(width) * stored_);
    // Rows that are packed or belong to a pass cannot go straight into row_. Only those that are
    // both need a third buffer, between unpacking and spreading.
    if (passes_.size() > 1 || bits < 8) passRow_.resize(row_.size());
    if (passes_.size() > 1 && bits < 8) numbers_.resize(row_.size());
    readers_.resize(passes_.size());
    readers_[0] = std::move(reader);
  }

  void Next(uint8_t* pixels, uint8_t* alpha) override {
    // Whatever no pass delivers, because its data ended, stays like this.
    std::ranges::fill(row_, blank_);
    // Row 0 of an interlaced picture is put together from passes 0, 1, 3 and 5. A pass that begins
    // beyond the width has no pixels and is left out.
    for (size_t i = 0; i < passes_.size(); ++i)
      if (y_ % passes_[i].stepY == passes_[i].y && width > passes_[i].x) ReadPass(i);
    ++y_;
    Split(pixels, alpha);
  }

 private:
  void ReadPalette(png_structp png, png_infop info) {
    png_colorp colours = nullptr;
    png_bytep transparent = nullptr;
    int count = 0;
    png_get_PLTE(png, info, &colours, &count);
    for (int i = 0; i < count; ++i) palette.push_back(Rgb(colours[i].red, colours[i].green, colours[i].blue));
    // Rows can hold any number that fits the bits, even where the file lists fewer colours, so the
    // table is filled up to keep each lookup inside.
    palette.resize(size_t{1} << bits);
    // With 200 colours, entry 200 becomes white, so there is a white number for missing pixels
    // even if the file has none.
    if (count < std::ssize(palette)) palette[count] = 0xFFFFFF;
    blank_ = LightestOf(palette);
    // png_get_tRNS leaves count alone when the file has no such table, so the count of colours
    // must not remain in it.
    count = 0;
    png_get_tRNS(png, info, &transparent, &count, nullptr);
    hasAlpha = count > 0;
    if (!hasAlpha) return;
    alphas.assign(transparent, transparent + count);
    // The table may end early; colours after its end are opaque.
    alphas.resize(palette.size(), 255);
  }
  void ReadGrays(png_structp png, png_infop info) {
    const size_t count = size_t{1} << bits;
    for (size_t i = 0; i < count; ++i) {
      // 2 bits give 0, 85, 170 and 255.
      const auto gray = static_cast<uint8_t>(i * 255 / (count - 1));
      palette.push_back(Rgb(gray, gray, gray));
    }
    blank_ = static_cast<uint8_t>(count - 1);
    png_color_16p transparent = nullptr;
    hasAlpha = png_get_tRNS(png, info, nullptr, nullptr, &transparent) != 0;
    if (!hasAlpha) return;
    alphas.assign(count, 255);
    // The file names one transparent gray in its own bit depth. A value that no number can reach
    // leaves everything opaque.
    if (transparent->gray < count) alphas[transparent->gray] = 0;
  }

  // Adds the next row of the pass to what the others gave.
  void ReadPass(size_t i) {
    // Later passes get their reader when their first row is due. That may already set ended_,
    // which is why it is tested before each Read.
    if (!readers_[i]) readers_[i] = ReaderAt(i);
    PngReader& reader = *readers_[i];
    const bool isWhole = passes_.size() == 1;
    uint8_t* row = isWhole && bits == 8 ? row_.data() : passRow_.data();
    if (!ended_[i] && !reader.Read(row)) ended_[i] = true;
    if (ended_[i]) reader.ThrowIfOutOfMemory();
    // Only a picture without even its first row is an error; later failures leave it partly blank.
    if (ended_[i] && i == 0 && y_ == 0) reader.Throw();
    if (ended_[i]) return;
    const PngPass& pass = passes_[i];
    if (bits < 8) {
      uint8_t* numbers = isWhole ? row_.data() : numbers_.data();
      // Rounds up: with width 10, x 1 and stepX 2 there are (10 - 1 + 1) / 2 = 5 pixels, namely 1,
      // 3, 5, 7 and 9.
      SplitNumbers(row, bits, (width - pass.x + pass.stepX - 1) / pass.stepX, numbers);
      row = numbers;
    }
    if (isWhole) return;
    switch (stored_) {
      case 1: return pass.Spread<1>(row, row_);
      case 2: return pass.Spread<2>(row, row_);
      case 3: return pass.Spread<3>(row, row_);
      default: return pass.Spread<4>(row, row_);
    }
  }
  // Starts the file anew and reads past the rows of the earlier passes. In a picture of 8 x 8,
  // pass 3 has three rows before it, one from each. Passes without pixels have no rows in the file
  // and must not be counted. A failure on the way only marks the pass as ended; ReadPass decides
  // what follows.
  std::unique_ptr<PngReader> ReaderAt(size_t pass) {
    auto reader = std::make_unique<PngReader>();
    int64_t rowsBefore = 0;
    for (const PngPass& before : passes_.first(pass))
      if (width > before.x && height > before.y)
        rowsBefore += (height - before.y + before.stepY - 1) / before.stepY;
    ended_[pass] = !reader->Start(bytes_);
    while (!ended_[pass] && rowsBefore-- > 0) ended_[pass] = !reader->Read(nullptr);
    return reader;
  }

  void Split(uint8_t* pixels, uint8_t* alpha) const {
    const uint8_t* from = row_.data();
    const size_t count = static_cast<size_t>(width);
    if (stored_ == 4) {
      for (size_t x = 0; x < count; ++x, from += 4, pixels += 3) {
        pixels[0] = from[0];
        pixels[1] = from[1];
        pixels[2] = from[2];
        alpha[x] = from[3];
      }
    } else if (stored_ == 2) {
      for (size_t x = 0; x < count; ++x, from += 2) {
        pixels[x] = from[0];
        alpha[x] = from[1];
      }
    } else {
      std::ranges::copy(row_, pixels);
      // Here only pictures of numbers have alpha, so from[x] is a number, and alphas has an entry
      // for each that the bits allow.
      for (size_t x = 0; hasAlpha && x < count; ++x) alpha[x] = alphas[from[x]];
    }
  }

  std::span<const uint8_t> bytes_;
  std::span<const PngPass> passes_ = kOnePass;
  std::vector<std::unique_ptr<PngReader>> readers_;  // one for each pass
  std::array<bool, std::size(kInterlaced)> ended_{};
  size_t stored_ = 0;  // channels with alpha
  std::vector<uint8_t> row_, passRow_, numbers_;
  // White, and opaque where a pixel has an alpha byte. For numbers it is replaced by that of a
  // lightest colour.
  uint8_t blank_ = 255;
  int32_t y_ = 0;
};

void SetResolution(png_structp png, png_infop info, int32_t dotsPerInch) {
  // An unknown resolution is left out of the file. 96 dots an inch are 96 / 0.0254, about 3779.5 a
  // metre.
  if (dotsPerInch <= 0) return;
  const auto perMetre = static_cast<png_uint_32>(Round(dotsPerInch / 0.0254));
  png_set_pHYs(png, info, perMetre, perMetre, PNG_RESOLUTION_METER);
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
    // PNG allows no more colours than the bits can number, 16 for 4 bits, so the rest of a longer
    // palette is dropped.
    const int count =
        static_cast<int>(std::min<size_t>(bitmap.Palette().size(), size_t(1) << int(bitmap.Format())));
    for (int i = 0; i < count; ++i) {
      const Colour colour = bitmap.Palette()[i];
      palette[i] = {RedOf(colour), GreenOf(colour), BlueOf(colour)};
    }
    png_set_PLTE(png, info, palette, count);
  }
  SetResolution(png, info, bitmap.dotsPerInch);
  // A file with an alpha channel may not have this chunk, and for a palette it would be a table of
  // alphas, so the option acts on plain colours only.
  if (options.whiteIsTransparent && colourType == PNG_COLOR_TYPE_RGB) {
    const png_color_16 white{0, 255, 255, 255, 0};
    png_set_tRNS(png, info, nullptr, 0, &white);
  }
  for (const auto& [keyword, value] : options.texts) {
    png_text text{};
    text.compression = PNG_TEXT_COMPRESSION_zTXt;
    // png_set_text copies both strings; the casts are needed only because its fields are not
    // const.
    text.key = const_cast<char*>(keyword.c_str());
    text.text = const_cast<char*>(value.c_str());
    png_set_text(png, info, &text, 1);
  }
  png_write_info(png, info);
  // Bitmaps hold blue first. This and the filler concern the rows alone and are set once the
  // header is written.
  if (direct) png_set_bgr(png);
  // The fourth byte of each pixel has no place in a file without alpha, so libpng drops it.
  if (bitmap.Format() == PixelFormat::Bit32 && !bitmap.HasAlpha()) png_set_filler(png, 0, PNG_FILLER_AFTER);
  // An interlaced file takes seven rounds over the full rows, from which libpng picks the pixels
  // of each pass.
  for (int passes = png_set_interlace_handling(png); passes > 0; --passes)
    for (int32_t y = 0; y < bitmap.Height(); ++y) png_write_row(png, bitmap.Row(y));
  png_write_end(png, info);
}

// Without a table in colours, rows must give three channels. With one, they must give the same
// numbers from which colours was made, starting at the top.
void WriteRows(png_structp png, png_infop info, PictureRows& rows, const ColoursInUse& colours,
               std::vector<uint8_t>& row, std::vector<uint8_t>& alpha) {
  constexpr int kUsual = 4, kFast = 1;
  constexpr int64_t kVeryMany = 1 << 23;
  const bool hasTable = !colours.palette.empty();
  const int colourType = hasTable        ? PNG_COLOR_TYPE_PALETTE
                         : rows.hasAlpha ? PNG_COLOR_TYPE_RGB_ALPHA
                                         : PNG_COLOR_TYPE_RGB;
  png_set_IHDR(png, info, rows.width, rows.height, colours.bits, colourType, PNG_INTERLACE_NONE,
               PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
  if (hasTable) {
    png_color palette[256];
    for (size_t i = 0; i < colours.palette.size(); ++i) {
      const Colour colour = colours.palette[i];
      palette[i] = {RedOf(colour), GreenOf(colour), BlueOf(colour)};
    }
    png_set_PLTE(png, info, palette, static_cast<int>(colours.palette.size()));
    // PNG takes colours after the end of this table as opaque, so it may be shorter than the
    // palette.
    if (!colours.alphas.empty())
      png_set_tRNS(png, info, colours.alphas.data(), static_cast<int>(colours.alphas.size()), nullptr);
  }
  SetResolution(png, info, rows.dotsPerInch);
  // It costs next to nothing, and photos are a third smaller.
  png_set_filter(png, PNG_FILTER_TYPE_BASE, hasTable ? PNG_FILTER_NONE : PNG_FILTER_SUB);
  // 4000 x 3000 pixels are above 8,388,608 and get the fast level.
  png_set_compression_level(png, int64_t{rows.width} * rows.height > kVeryMany ? kFast : kUsual);
  png_write_info(png, info);
  const auto width = static_cast<size_t>(rows.width);
  for (int32_t y = 0; y < rows.height; ++y) {
    // Pack shortens the row, so it is sized anew each time. Four bytes a pixel leave room to add
    // alpha in place.
    row.resize(width * (hasTable ? 1 : 4));
    rows.Next(row.data(), alpha.data());
    if (hasTable) colours.Pack(row);
    // Runs from the last byte to the first, since pixels move towards the end. Pixel 2 goes from
    // bytes 6 to 8 to bytes 8 to 10; moving its red first would overwrite its blue.
    for (size_t x = width; rows.hasAlpha && !hasTable && x-- > 0;) {
      row[4 * x + 3] = alpha[x];
      for (size_t i = 3; i-- > 0;) row[4 * x + i] = row[3 * x + i];
    }
    png_write_row(png, row.data());
  }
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
  template <class WriteAll>
  std::vector<uint8_t> Run(const WriteAll& writeAll) {
    if (!info) throw std::bad_alloc();
    // setjmp sits in a function of its own, which has returned before anything is thrown here.
    if (!Succeeds(writeAll)) {
      ThrowIfOutOfMemory(trap.text);
      throw Error(std::string("Cannot write the PNG picture: ") + trap.text);
    }
    // out is a member and would be copied without the move. A writer therefore serves for one run.
    return std::move(out);
  }
  template <class WriteAll>
  bool Succeeds(const WriteAll& writeAll) {
    if (setjmp(trap.back)) return false;
    png_set_write_fn(png, this, Write, nullptr);
    writeAll(png, info);
    return true;
  }
};

}  // namespace

void CheckPng(std::span<const uint8_t> bytes) {
  PngReader reader;
  if (!reader.Start(bytes)) reader.Throw();
  std::vector<uint8_t> row(png_get_rowbytes(reader.png, reader.info));
  // For a size that passes, one readable row is enough, so damage further down goes unnoticed.
  // Otherwise ReadPngRows has to give a result.
  if (reader.HasSoundSize(bytes) ? reader.Read(row.data()) : ReadPngRows(bytes).has_value()) return;
  reader.Throw();
}

std::unique_ptr<PictureRows> OpenPng(std::span<const uint8_t> bytes) {
  return std::make_unique<PngPicture>(bytes);
}

TBitmap ReadPngBitmap(std::span<const uint8_t> bytes) {
  PngPicture picture(bytes);
  return ReadBitmap(picture);
}

std::vector<uint8_t> WritePng(const TBitmap& bitmap, const PngOptions& options) {
  if (bitmap.Empty()) throw Error("Cannot write an empty picture");
  return PngWriter().Run([&](png_structp png, png_infop info) { WritePixels(png, info, bitmap, options); });
}

std::vector<uint8_t> PackBmp(std::span<const uint8_t> bytes) {
  return PackPicture([&] { return OpenAnyBmp(bytes); });
}

std::vector<uint8_t> PackPicture(const std::function<std::unique_ptr<PictureRows>()>& open) {
  auto rows = open();
  ColoursInUse colours;
  // A table holds one alpha for each number. Grays whose alpha differs from pixel to pixel are
  // written as colours with alpha instead.
  if (rows->channels == 1 && (!rows->hasAlpha || !rows->alphas.empty())) {
    colours = ColoursInUse(*rows);
    // Counting has used up the rows. Where they cannot be rewound, the old reader is released
    // before the new one is opened, so that both never take memory at once.
    if (!rows->Rewind()) {
      rows.reset();
      rows = open();
    }
  }
  if (colours.palette.empty()) rows = InColours(std::move(rows));
  std::vector<uint8_t> row, alpha(rows->hasAlpha ? static_cast<size_t>(rows->width) : 0);
  return PngWriter().Run(
      [&](png_structp png, png_infop info) { WriteRows(png, info, *rows, colours, row, alpha); });
}

}  // namespace vexa
