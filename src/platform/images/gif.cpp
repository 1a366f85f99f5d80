// GIF files through giflib, as far as the end of their first picture.
#include <gif_lib.h>

#include <algorithm>

#include "platform/images/formats.h"
#include "platform/images/input_checks.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

class Reader {
 public:
  explicit Reader(std::span<const uint8_t> bytes) : bytes_(bytes), gif_(DGifOpen(&rest_, Read, &error_)) {
    if (!gif_) Fail(error_);
  }
  ~Reader() { DGifCloseFile(gif_, nullptr); }
  Reader(const Reader&) = delete;
  Reader& operator=(const Reader&) = delete;

  TBitmap FirstPicture() {
    for (;;) {
      GifRecordType type = UNDEFINED_RECORD_TYPE;
      if (DGifGetRecordType(gif_, &type) == GIF_ERROR) Fail(gif_->Error);
      if (type == TERMINATE_RECORD_TYPE) throw Error("The GIF file has no picture");
      if (type == EXTENSION_RECORD_TYPE) ReadExtension();
      if (type == IMAGE_DESC_RECORD_TYPE) return ReadPicture();
    }
  }

 private:
  static int Read(GifFileType* gif, GifByteType* to, int count) {
    auto& rest = *static_cast<std::span<const uint8_t>*>(gif->UserData);
    const size_t taken = std::min(rest.size(), static_cast<size_t>(std::max(count, 0)));
    std::copy_n(rest.data(), taken, to);
    rest = rest.subspan(taken);
    return static_cast<int>(taken);
  }

  [[noreturn]] static void Fail(int code) {
    const char* text = GifErrorString(code);
    throw Error(std::string("Cannot read the GIF picture: ") + (text ? text : "damaged data"));
  }

  void ReadExtension() {
    int code = 0;
    GifByteType* data = nullptr;
    if (DGifGetExtension(gif_, &code, &data) == GIF_ERROR) Fail(gif_->Error);
    while (data) {
      GraphicsControlBlock control;
      if (code == GRAPHICS_EXT_FUNC_CODE && DGifExtensionToGCB(data[0], data + 1, &control) == GIF_OK)
        transparent_ = control.TransparentColor;
      if (DGifGetExtensionNext(gif_, &data) == GIF_ERROR) Fail(gif_->Error);
    }
  }

  TBitmap ReadPicture() {
    if (DGifGetImageDesc(gif_) == GIF_ERROR) Fail(gif_->Error);
    const GifImageDesc& picture = gif_->Image;
    // A string of 4096 pixels takes 12 bits.
    constexpr uint32_t kPixelsPerByte = 2731;
    if (!IsSizeSound(picture.Width, picture.Height, 32, bytes_.size(), kPixelsPerByte))
      throw Error("The GIF picture is too large");
    // The picture lies on a screen that may be larger; one beyond reason is left out.
    int32_t left = picture.Left, top = picture.Top;
    int32_t width = std::max(gif_->SWidth, left + picture.Width),
            height = std::max(gif_->SHeight, top + picture.Height);
    if (!IsSizeSound(width, height, 32, bytes_.size(), kPixelsPerByte)) {
      left = top = 0;
      width = picture.Width;
      height = picture.Height;
    }
    const ColorMapObject* colours = picture.ColorMap ? picture.ColorMap : gif_->SColorMap;
    if (!colours) throw Error("The GIF picture has no colours");

    TBitmap bitmap(width, height, PixelFormat::Bit32);
    for (int32_t y = 0; y < height; ++y)
      for (int32_t x = 0; x < width; ++x) bitmap.Row(y)[4 * size_t(x) + 3] = 0;
    bitmap.SetHasAlpha(true);

    std::vector<GifPixelType> line(picture.Width);
    int64_t transparentPixels = int64_t(width) * height;
    const auto readRow = [&](int32_t y) {
      if (DGifGetLine(gif_, line.data(), picture.Width) == GIF_ERROR) return false;
      uint8_t* to = bitmap.Row(top + y) + 4 * size_t(left);
      for (const GifPixelType index : line) {
        if (index != transparent_ && index < colours->ColorCount) {
          const GifColorType& colour = colours->Colors[index];
          to[0] = colour.Blue;
          to[1] = colour.Green;
          to[2] = colour.Red;
          to[3] = 255;
          --transparentPixels;
        }
        to += 4;
      }
      return true;
    };
    if (!ReadRows(picture, readRow)) Fail(gif_->Error);
    if (transparentPixels == 0) bitmap.SetFormat(PixelFormat::Bit24);
    return bitmap;
  }

  // False when not even one row could be read.
  template <class ReadRow>
  static bool ReadRows(const GifImageDesc& picture, const ReadRow& readRow) {
    struct Pass {
      int32_t start, step;
    };
    constexpr Pass kInterlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}}, kPlain[] = {{0, 1}};
    bool any = false;
    for (const Pass pass :
         picture.Interlace ? std::span<const Pass>(kInterlaced) : std::span<const Pass>(kPlain)) {
      for (int32_t y = pass.start; y < picture.Height; y += pass.step) {
        if (!readRow(y)) return any;
        any = true;
      }
    }
    return any;
  }

  std::span<const uint8_t> bytes_, rest_ = bytes_;
  int error_ = 0;
  GifFileType* gif_;
  int transparent_ = NO_TRANSPARENT_COLOR;
};

}  // namespace

TBitmap ReadGif(std::span<const uint8_t> bytes) {
  return Reader(bytes).FirstPicture();
}

}  // namespace vexa
