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

  TQXSize Size() {
    FindPicture();
    std::vector<GifPixelType> line(gif_->Image.Width);
    if (DGifGetLine(gif_, line.data(), gif_->Image.Width) == GIF_ERROR) Fail(gif_->Error);
    return {screen_.right, screen_.bottom};
  }

  TBitmap FirstPicture() {
    FindPicture();
    return ReadPicture();
  }

 private:
  void FindPicture() {
    for (;;) {
      GifRecordType type = UNDEFINED_RECORD_TYPE;
      if (DGifGetRecordType(gif_, &type) == GIF_ERROR) Fail(gif_->Error);
      if (type == TERMINATE_RECORD_TYPE) throw Error("The GIF file has no picture");
      if (type == EXTENSION_RECORD_TYPE) ReadExtension();
      if (type == IMAGE_DESC_RECORD_TYPE) return PlacePicture();
    }
  }

  static int Read(GifFileType* gif, GifByteType* to, int count) {
    auto& rest = *static_cast<std::span<const uint8_t>*>(gif->UserData);
    const size_t taken = std::min(rest.size(), static_cast<size_t>(std::max(count, 0)));
    std::copy_n(rest.data(), taken, to);
    rest = rest.subspan(taken);
    return static_cast<int>(taken);
  }

  [[noreturn]] static void Fail(int code) {
    const char* text = GifErrorString(code);
    if (text) ThrowIfOutOfMemory(text);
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

  void PlacePicture() {
    if (DGifGetImageDesc(gif_) == GIF_ERROR) Fail(gif_->Error);
    const GifImageDesc& picture = gif_->Image;
    // A string of 4096 pixels takes 12 bits.
    constexpr uint32_t kPixelsPerByte = 2731;
    if (!IsSizeSound(picture.Width, picture.Height, 32, bytes_.size(), kPixelsPerByte))
      throw Error("The GIF picture is too large");
    // The picture lies on a screen that may be larger; one beyond reason is left out.
    left_ = picture.Left;
    top_ = picture.Top;
    screen_ = {0, 0, std::max(gif_->SWidth, left_ + picture.Width),
               std::max(gif_->SHeight, top_ + picture.Height)};
    if (!IsSizeSound(screen_.right, screen_.bottom, 32, bytes_.size(), kPixelsPerByte)) {
      left_ = top_ = 0;
      screen_ = {0, 0, picture.Width, picture.Height};
    }
    if (!Colours()) throw Error("The GIF picture has no colours");
  }

  const ColorMapObject* Colours() const {
    return gif_->Image.ColorMap ? gif_->Image.ColorMap : gif_->SColorMap;
  }

  TBitmap ReadPicture() {
    const GifImageDesc& picture = gif_->Image;
    const ColorMapObject* colours = Colours();
    const int32_t width = screen_.right, height = screen_.bottom;
    const bool opaque =
        transparent_ == NO_TRANSPARENT_COLOR && picture.Width == width && picture.Height == height;
    const size_t pixel = opaque ? 3 : 4;
    TBitmap bitmap(width, height, opaque ? PixelFormat::Bit24 : PixelFormat::Bit32);
    if (!opaque) {
      for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x) bitmap.Row(y)[pixel * size_t(x) + 3] = 0;
      bitmap.SetHasAlpha(true);
    }

    std::vector<GifPixelType> line(picture.Width);
    int64_t transparentPixels = int64_t(width) * height;
    const auto readRow = [&](int32_t y) {
      if (DGifGetLine(gif_, line.data(), picture.Width) == GIF_ERROR) return false;
      uint8_t* to = bitmap.Row(top_ + y) + pixel * size_t(left_);
      for (const GifPixelType index : line) {
        if (index != transparent_ && index < colours->ColorCount) {
          const GifColorType& colour = colours->Colors[index];
          to[0] = colour.Blue;
          to[1] = colour.Green;
          to[2] = colour.Red;
          if (!opaque) to[3] = 255;
          --transparentPixels;
        }
        to += pixel;
      }
      return true;
    };
    if (!ReadRows(picture, readRow)) Fail(gif_->Error);
    if (transparentPixels == 0 && !opaque) bitmap.SetFormat(PixelFormat::Bit24);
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
  TQXRect screen_;  // with the picture on it at this place:
  int32_t left_ = 0, top_ = 0;
};

}  // namespace

TQXSize ReadGifSize(std::span<const uint8_t> bytes) {
  return Reader(bytes).Size();
}

TBitmap ReadGif(std::span<const uint8_t> bytes) {
  return Reader(bytes).FirstPicture();
}

}  // namespace vexa
