// GIF files through giflib, as far as the end of their first picture.
#include <gif_lib.h>

#include <algorithm>
#include <array>

#include "platform/images/formats.h"
#include "platform/images/input_checks.h"
#include "platform/images/picture_rows.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

struct CloseGif {
  void operator()(GifFileType* gif) const { DGifCloseFile(gif, nullptr); }
};

class GifPicture : public PictureRows {
 public:
  explicit GifPicture(std::span<const uint8_t> bytes) : bytes_(bytes), gif_(DGifOpen(&rest_, Read, &error_)) {
    if (!gif_) Fail(error_);
    FindPicture();
    ReadPalette();
  }
  GifPicture(const GifPicture&) = delete;  // giflib knows its address
  GifPicture& operator=(const GifPicture&) = delete;

  void CheckFirstLine() { NextLine(); }

  void Next(uint8_t* pixels, uint8_t* alpha) override {
    std::fill_n(pixels, width, blank_);
    if (hasAlpha) std::fill_n(alpha, width, uint8_t{0});
    const int32_t y = y_++ - top_;
    if (y < 0 || y >= gif_->Image.Height) return;
    const GifPixelType* row = gif_->Image.Interlace ? InterlacedRow(y) : NextLine();
    if (!row) return;
    for (int32_t x = 0; x < gif_->Image.Width; ++x) {
      pixels[left_ + x] = row[x];
      if (hasAlpha) alpha[left_ + x] = alphas_[row[x]];
    }
  }

 private:
  void FindPicture() {
    for (;;) {
      GifRecordType type = UNDEFINED_RECORD_TYPE;
      if (DGifGetRecordType(gif_.get(), &type) == GIF_ERROR) Fail(gif_->Error);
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
    if (DGifGetExtension(gif_.get(), &code, &data) == GIF_ERROR) Fail(gif_->Error);
    while (data) {
      GraphicsControlBlock control;
      if (code == GRAPHICS_EXT_FUNC_CODE && DGifExtensionToGCB(data[0], data + 1, &control) == GIF_OK)
        transparent_ = control.TransparentColor;
      if (DGifGetExtensionNext(gif_.get(), &data) == GIF_ERROR) Fail(gif_->Error);
    }
  }

  void PlacePicture() {
    if (DGifGetImageDesc(gif_.get()) == GIF_ERROR) Fail(gif_->Error);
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

  // What nothing is painted on is white, whatever its number.
  void ReadPalette() {
    const ColorMapObject& colours = *Colours();
    const GifImageDesc& picture = gif_->Image;
    width = screen_.right;
    height = screen_.bottom;
    channels = 1;
    hasAlpha = transparent_ != NO_TRANSPARENT_COLOR || picture.Width != width || picture.Height != height;
    palette.assign(256, 0xFFFFFF);
    for (int i = 0; i < std::min(colours.ColorCount, 256); ++i) {
      if (i == transparent_) continue;
      const GifColorType& colour = colours.Colors[i];
      palette[i] = Rgb(colour.Red, colour.Green, colour.Blue);
      alphas_[i] = 255;
    }
    const auto unpainted = std::ranges::find(alphas_, 0);
    blank_ = hasAlpha && unpainted != alphas_.end() ? static_cast<uint8_t>(unpainted - alphas_.begin())
                                                    : LightestOf(palette);
    if (hasAlpha && alphas_[blank_] == 0) alphas.assign(alphas_.begin(), alphas_.end());
    line_.resize(picture.Width);
  }

  // Nothing once the data have ended.
  const GifPixelType* NextLine() {
    if (!ended_ && DGifGetLine(gif_.get(), line_.data(), gif_->Image.Width) == GIF_ERROR) ended_ = true;
    if (!ended_) hasRows_ = true;
    if (!hasRows_) Fail(gif_->Error);
    return ended_ ? nullptr : line_.data();
  }
  // These rows come in an order of their own, so they are kept.
  const GifPixelType* InterlacedRow(int32_t y) {
    const size_t size = line_.size();
    if (numbers_.empty()) {
      numbers_.assign(size * gif_->Image.Height, blank_);
      struct Pass {
        int32_t start, step;
      };
      for (const Pass pass : {Pass{0, 8}, Pass{4, 8}, Pass{2, 4}, Pass{1, 2}})
        for (int32_t at = pass.start; at < gif_->Image.Height; at += pass.step)
          if (const GifPixelType* row = NextLine()) std::copy_n(row, size, &numbers_[size * at]);
    }
    return &numbers_[size * y];
  }

  std::span<const uint8_t> bytes_, rest_ = bytes_;
  int error_ = 0;
  std::unique_ptr<GifFileType, CloseGif> gif_;
  int transparent_ = NO_TRANSPARENT_COLOR;
  TQXRect screen_;  // with the picture on it at this place:
  int32_t left_ = 0, top_ = 0;
  std::array<uint8_t, 256> alphas_{};  // of the colours, where something is painted
  uint8_t blank_ = 0;
  std::vector<GifPixelType> line_, numbers_;
  int32_t y_ = 0;
  bool ended_ = false, hasRows_ = false;
};

}  // namespace

TQXSize ReadGifSize(std::span<const uint8_t> bytes) {
  GifPicture picture(bytes);
  picture.CheckFirstLine();
  return {picture.width, picture.height};
}

std::unique_ptr<PictureRows> OpenGif(std::span<const uint8_t> bytes) {
  return std::make_unique<GifPicture>(bytes);
}

TBitmap ReadGif(std::span<const uint8_t> bytes) {
  GifPicture picture(bytes);
  return ReadBitmap(picture);
}

}  // namespace vexa
