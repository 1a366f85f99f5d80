// A small picture of each page, drawn while the page is. It stands upright until the page ends.
#include <algorithm>

#include "pdf/device/metafiles/metafile_placement.h"
#include "pdf/device/pdf_device.h"
#include "pdf/objects/page.h"
#include "pdf/objects/stream.h"
#include "platform/canvas/picture.h"
#include "platform/graphics/command_numbers.h"
#include "platform/graphics/raster_context.h"
#include "platform/playback/metafile.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/record_view.h"

namespace vexa {

// What pages show by a number, as small as a thumbnail.
struct ThumbnailParts {
  struct Drawing {
    PointF place;
    std::vector<std::pair<TQXPoint, Colour>> pixels;
  };
  std::unordered_map<int32_t, TBitmap> pictures;
  std::unordered_map<int32_t, Drawing> drawings;
  std::vector<std::pair<int32_t, PointF>> again;  // what the page in work shows of them, and where

  // Once nothing else draws on the bitmap.
  void DrawAgain(TBitmap& bitmap) {
    for (const auto& [number, place] : std::exchange(again, {})) {
      const Drawing& drawing = drawings[number];
      const int32_t right = Round(place.x - drawing.place.x), down = Round(place.y - drawing.place.y);
      for (const auto& [pixel, colour] : drawing.pixels) {
        const int64_t x = int64_t{pixel.x} + right, y = int64_t{pixel.y} + down;
        if (x >= 0 && y >= 0 && x < bitmap.Width() && y < bitmap.Height())
          bitmap.SetPixel(int32_t(x), int32_t(y), colour);
      }
    }
  }
};

namespace {

constexpr int32_t kThumbnailWidth = 66;
constexpr int32_t kMostHeight = 100 * kThumbnailWidth;  // of the thumbnail of a strip

void Fill(TBitmap& bitmap, const TQXRect& area, Colour colour) {
  int32_t right = std::min(area.right, bitmap.Width()), bottom = std::min(area.bottom, bitmap.Height());
  const int32_t left = std::max(area.left, 0), top = std::max(area.top, 0);
  constexpr int32_t kPixelSize = 3;
  for (int32_t y = top; y < bottom && left < right; ++y) {
    if (y > top && bitmap.Format() == PixelFormat::Bit24)
      std::copy(bitmap.Row(top) + left * kPixelSize, bitmap.Row(top) + right * kPixelSize,
                bitmap.Row(y) + left * kPixelSize);
    else
      for (int32_t x = left; x < right; ++x) bitmap.SetPixel(x, y, colour);
  }
}

TBitmap TurnedClockwise(const TBitmap& upright) {
  int32_t width = upright.Width(), height = upright.Height();
  TBitmap turned(height, width, upright.Format());
  for (int32_t y = 0; y < height; ++y)
    for (int32_t x = 0; x < width; ++x) turned.SetPixel(height - 1 - y, x, upright.Pixel(x, y));
  return turned;
}

// Damaged ones are gray, as those that a host places are.
TBitmap SmallPicture(std::span<const uint8_t> file) {
  constexpr Colour kPlaceholder = 0xC0C0C0;
  TBitmap small(kThumbnailWidth, kThumbnailWidth);
  try {
    RasterContext(small).StretchBitmap(small.Bounds(), TPicture::FromBytes(file).Bitmap());
  } catch (const Error&) {
    // The page itself tells of the damage.
    Fill(small, small.Bounds(), kPlaceholder);
  }
  return small;
}

// A thumbnail as a page's records draw it, with the pictures and drawings that they only name.
class ThumbnailContext : public RasterContext {
 public:
  ThumbnailContext(TBitmap& bitmap, ThumbnailParts& parts)
      : RasterContext(bitmap), bitmap_(bitmap), parts_(parts) {}

  void Comment(std::span<const uint8_t> bytes) override {
    constexpr uint64_t kPayloadAt = 28;
    const RecordView comment(bytes);
    const uint32_t length = comment.U32(24);
    if (!comment.Holds(kPayloadAt, length, 1)) return;
    const TQXRect rect = comment.Rect(8);
    const std::span<const uint8_t> payload = comment.Span(kPayloadAt, length);
    switch (comment.I32(0)) {
      case record::RegisterImage: parts_.pictures.insert_or_assign(rect.left, SmallPicture(payload)); break;
      case record::PlaceImage:
        if (const auto known = parts_.pictures.find(NumberIn(payload)); known != parts_.pictures.end())
          StretchBitmap(rect, known->second);
        break;
      case record::RepeatedDrawing:
        BeginDrawing(NumberIn(payload), ToDevice().Map(rect.left, rect.top));
        break;
      case record::EndRepeatedDrawing: EndDrawing(); break;
      default: break;
    }
  }

 private:
  // Behind the letters of a name, if it has any.
  static int32_t NumberIn(std::span<const uint8_t> text) {
    const auto isDigit = [](uint8_t c) { return c >= '0' && c <= '9'; };
    const auto from = std::ranges::find_if(text, isDigit), to = std::find_if_not(from, text.end(), isDigit);
    return StrToIntDef(std::string(from, to), 0);
  }

  void BeginDrawing(int32_t number, PointF place) {
    const auto [known, isNew] = parts_.drawings.try_emplace(number);
    if (!isNew) {
      parts_.again.emplace_back(number, place);
      return;
    }
    known->second.place = place;
    open_ = &known->second;
    Flush();
    before_ = bitmap_;
  }

  void EndDrawing() {
    if (!open_) return;
    Flush();
    for (int32_t y = 0; y < bitmap_.Height(); ++y)
      for (int32_t x = 0; x < bitmap_.Width(); ++x)
        if (const Colour colour = bitmap_.Pixel(x, y); colour != before_.Pixel(x, y))
          open_->pixels.emplace_back(TQXPoint{x, y}, colour);
    open_ = nullptr;
  }

  TBitmap& bitmap_;
  TBitmap before_;  // the drawing that is open now
  ThumbnailParts& parts_;
  ThumbnailParts::Drawing* open_ = nullptr;
};

}  // namespace

// From points of the page.
TQXRect TQXPDFDevice::OnThumbnail(double left, double top, double right, double bottom) const {
  auto scaled = [](double points, int32_t pixels, float page) {
    return page > 0 ? Round(points * pixels / page) : 0;
  };
  TQXFSize page = CurrentPageSize72;
  int32_t width = FThumbNailWidth, height = FThumbNailHeight;
  return {scaled(left, width, page.cx), scaled(top, height, page.cy), scaled(right, width, page.cx),
          scaled(bottom, height, page.cy)};
}

void TQXPDFDevice::InitThumbnail() {
  if (FThumbNailLock && FThumbNail) return;
  FThumbNail.reset();
  if (!UseThumbNail) return;
  double ratio = CurrentPageSize72.cx > 0 ? double(CurrentPageSize72.cy) / CurrentPageSize72.cx : 1;
  FThumbNailWidth = kThumbnailWidth;
  FThumbNailHeight = std::clamp(Trunc(ratio * kThumbnailWidth), 1, kMostHeight);
  FThumbNail = std::make_unique<TBitmap>(FThumbNailWidth, FThumbNailHeight,
                                         UseMonoThumbNail ? PixelFormat::Bit1 : PixelFormat::Bit24);
}

void TQXPDFDevice::FinishThumbnail() {
  if (!UseThumbNail || !FThumbNail) return;
  TBitmap seen = *FThumbNail;
  for (int32_t turn = std::min(CurrentPage->Rotate, 270); turn > 0; turn -= 90) seen = TurnedClockwise(seen);
  CurrentPage->AddThumb(seen);
  Fill(*FThumbNail, {0, 0, FThumbNail->Width(), FThumbNail->Height()}, 0xFFFFFF);
}

void TQXPDFDevice::PSThumbnailFillRect(int32_t x, int32_t y, int32_t w, int32_t h, Colour color) {
  if (FThumbNailLock || !LastStream || LastStream->FIsForm || !UseThumbNail || !FThumbNail) return;
  TQXPoint a = PointToDevice(x, y);
  TQXPoint b = PointToDevice(Round(double(x) + w), Round(double(y) + h));
  auto [left, right] = std::minmax(a.x, b.x);
  auto [top, bottom] = std::minmax(a.y, b.y);
  TQXRect box = OnThumbnail(left, top, right, bottom);
  if (left < right && top < bottom) {  // a line of text leaves its bar, however low
    box.right = std::max(box.right, box.left + 1);
    box.bottom = std::max(box.bottom, box.top + 1);
  }
  // Neighbours stay apart where there is room for it.
  if (box.right - box.left > 2 && box.bottom - box.top > 2)
    box = {box.left + 1, box.top + 1, box.right - 1, box.bottom - 1};
  Fill(*FThumbNail, box, color);
}

// False when its texts and pictures are to leave bars instead.
bool TQXPDFDevice::PlayOnThumbnail(std::span<const uint8_t> records, CommandTrust trust,
                                   const MetafileTarget& target) {
  if (!UseThumbNail || LastXForm || (UseMonoThumbNail && FPDFAMode == vexaaOff)) return false;
  if (!FThumbNail) InitThumbnail();
  const std::optional<EmfHeader> header = ReadEmfHeader(records);
  if (!header) return false;
  const auto [units, ownWidth, ownHeight, frameX, frameY] = PlaceMetafile(*header, target);
  const auto end = [](int32_t from, int32_t size, int32_t resolution, int32_t own, int32_t dots) {
    return size > 0 ? (double(from) + size) * 72 / resolution : from * 72.0 / resolution + own * 72.0 / dots;
  };
  const TQXRect area =
      OnThumbnail(target.X * 72.0 / target.PageXResolution, target.Y * 72.0 / target.PageYResolution,
                  end(target.X, target.W, target.PageXResolution, ownWidth, units.FDeviceXRes),
                  end(target.Y, target.H, target.PageYResolution, ownHeight, units.FDeviceYRes));
  if (!FThumbnailParts) FThumbnailParts = std::make_shared<ThumbnailParts>();
  {
    ThumbnailContext context(*FThumbNail, *FThumbnailParts);
    PlayOn(context, records, area, trust);
    context.RequireWhole();
  }
  FThumbnailParts->DrawAgain(*FThumbNail);
  return true;
}

Restored<bool> TQXPDFDevice::ShowOnThumbnail(std::span<const uint8_t> records, CommandTrust trust,
                                             const MetafileTarget& target) {
  const bool painted = PlayOnThumbnail(records, trust, target);
  return {FThumbNailLock, FThumbNailLock || painted};
}

}  // namespace vexa
