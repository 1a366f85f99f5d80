/*
 * Converts an old-style metafile to an enhanced one by playing it on a recording context. The size
 * comes from the caller, or else from the window of the header, the first window among the
 * records, or the bounds of what they draw, in this order. An enhanced metafile embedded in the
 * file is preferred to the old records: it is returned as it is unless both sides of a size are
 * asked for, and is then played into that size.
 */
#include <algorithm>

#include "platform/graphics/recording_context.h"
#include "platform/playback/metafile.h"
#include "platform/playback/wmf_player.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr int32_t kMM100PerInch = 2540;

// Draws nothing and remembers where something would have been.
class BoundsContext : public DeviceContext {
 public:
  BoundsContext() : DeviceContext({0xFFFF, 0xFFFF}, {96, 96}) {}
  const TQXRect& Bounds() const { return bounds_; }

  void PatternFill(const TQXRect& rect, uint32_t) override { AddLogical(rect); }
  void TransferBitmap(const TQXRect& target, const TBitmap&, const TQXRect&, uint32_t) override {
    AddLogical(target);
  }
  void SetPixel(int32_t x, int32_t y, Colour) override { AddLogical({x, y, x + 1, y + 1}); }
  void ExtTextOut(int32_t x, int32_t y, uint32_t, const TQXRect*, std::u16string_view text,
                  std::span<const int32_t>) override {
    const TQXSize size = TextExtent(text);
    AddLogical({x, y, x + size.cx, y + size.cy});
  }

 protected:
  void Paint(const Path& path, bool, bool) override {
    PointF a, b;
    // The far edges lie one past the last pixel, so a flat line has an area too: from (10, 20) to
    // (50, 20) it gives 10, 20, 51, 21.
    if (path.Bounds(a, b)) Add({Round(a.x), Round(a.y), Round(b.x) + 1, Round(b.y) + 1});
  }

 private:
  void AddLogical(const TQXRect& rect) {
    const TQXPoint a = LogicalToDevice({rect.left, rect.top}), b = LogicalToDevice({rect.right, rect.bottom});
    Add({a.x, a.y, b.x, b.y});
  }
  void Add(const TQXRect& rect) {
    // The first rectangle replaces the empty one; otherwise the origin would count as drawn on.
    // The step below also sorts edges that the mapping has swapped.
    if (bounds_ == TQXRect{}) bounds_ = rect;
    bounds_ = {
        std::min({bounds_.left, rect.left, rect.right}), std::min({bounds_.top, rect.top, rect.bottom}),
        std::max({bounds_.right, rect.left, rect.right}), std::max({bounds_.bottom, rect.top, rect.bottom})};
  }
  TQXRect bounds_;
};

// The first window that the records set, without which a file that says nothing else has no size.
TQXRect FindWindow(std::span<const uint8_t> records) {
  WmfMapping mapping({}, 0, 0);
  for (auto rest = records; rest.size() >= 6;) {
    const uint64_t size = uint64_t(RecordView(rest).U32(0)) * 2;
    if (size < 6 || size > rest.size()) break;
    mapping.Read(RecordView(rest.first(size)));
    const auto& now = mapping.Current();
    // The search ends at the first extent, with the origin known by then. An origin set later does
    // not count.
    if (now.windowExtent != TQXSize{})
      return {now.windowOrigin.x, now.windowOrigin.y, now.windowOrigin.x + now.windowExtent.cx,
              now.windowOrigin.y + now.windowExtent.cy};
    rest = rest.subspan(size);
  }
  // No record set an extent, so the records are played once just to see how far their drawing
  // reaches.
  BoundsContext context;
  WmfPlayer(context, mapping).Play(records);
  return context.Bounds();
}

}  // namespace

std::vector<uint8_t> ConvertWmfToEmf(std::span<const uint8_t> wmf, int32_t widthMM100, int32_t heightMM100) {
  const auto header = ReadWmfHeader(wmf);
  if (!header) throw Error("This is not a valid metafile");
  std::vector<uint8_t> original = ReadEmbeddedEmf(wmf);
  if (!original.empty() && (widthMM100 <= 0 || heightMM100 <= 0)) return original;

  const bool hasBox = header->box.Width() != 0 && header->box.Height() != 0;
  const TQXRect window = hasBox ? header->box : FindWindow(header->records);
  double unitsPerInch = header->unitsPerInch;
  if (unitsPerInch == 0) {
    // Small windows count pixels. What would make a poster of them counts finer units, mostly twips.
    constexpr int32_t kMostPixels = 2000;
    const bool pixels = std::max(std::abs(window.Width()), std::abs(window.Height())) <= kMostPixels;
    // A window 12000 wide counts as 1440 units an inch and becomes 21167 hundredths of a
    // millimetre; one of 640 counts as pixels.
    unitsPerInch = pixels ? kReferenceDotsPerInch : 1440;
  }
  const auto side = [&](int32_t wanted, int32_t units) {
    // Each side is settled by itself. Extents may be negative, and a window without size still
    // gives 1.
    return wanted > 0 ? wanted : std::max(Round(std::abs(units) * kMM100PerInch / unitsPerInch), 1);
  };
  const int32_t width = side(widthMM100, window.Width()), height = side(heightMM100, window.Height());

  RecordingContext recording(width, height);
  if (!original.empty()) {
    // In GDI extents count only in a mode that lets them be set, so the mode comes first. One
    // logical unit is then a hundredth of a millimetre, the unit of width and height.
    recording.SetMapMode(MapMode::Anisotropic);
    recording.SetWindowExtent({kMM100PerInch, kMM100PerInch});
    recording.SetViewportExtent({kReferenceDotsPerInch, kReferenceDotsPerInch});
    PlayOn(recording, original, {0, 0, width, height});
    return recording.TakeBytes();
  }
  // Hundredths of a millimetre in a pixel; dividing by it gives the picture in device units, as
  // WmfMapping wants it.
  const double pixel = double(kMM100PerInch) / kReferenceDotsPerInch;
  WmfPlayer(recording, WmfMapping(window, width / pixel, height / pixel)).Play(header->records);
  return recording.TakeBytes();
}

}  // namespace vexa
