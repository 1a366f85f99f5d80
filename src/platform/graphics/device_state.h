// What a device context remembers between two drawing operations.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/fonts/log_font.h"
#include "platform/graphics/matrix.h"
#include "platform/images/bitmap.h"
#include "platform/runtime/types.h"

namespace vexa {

// How a logical unit becomes a device unit. The numbers are those of metafile records.
enum class MapMode : int32_t {
  Text = 1,    // one device unit, y grows downward
  LoMetric,    // 0.1 mm; this and the next four count y upward
  HiMetric,    // 0.01 mm
  LoEnglish,   // 0.01 inch
  HiEnglish,   // 0.001 inch
  Twips,       // 1/1440 inch
  Isotropic,   // window on viewport, both directions alike
  Anisotropic  // window on viewport
};

// 0 for the modes whose units are the device's or the host's choice.
constexpr int32_t FixedUnitsPerInch(MapMode mode) {
  switch (mode) {
    case MapMode::LoMetric: return 254;
    case MapMode::HiMetric: return 2540;
    case MapMode::LoEnglish: return 100;
    case MapMode::HiEnglish: return 1000;
    case MapMode::Twips: return 1440;
    default: return 0;
  }
}

enum class PenStyle : int32_t {
  Solid,
  Dash,
  Dot,
  DashDot,
  DashDotDot,
  Clear,
  InsideFrame,  // a thick line stays inside the shape's rectangle
  User          // the pen's own dashes
};
enum class LineCap : uint8_t { Round, Square, Flat };
enum class LineJoin : uint8_t { Round, Miter, Bevel };

// The pen of a device context. Width 0 is one device pixel.
struct Pen {
  PenStyle style = PenStyle::Solid;
  int32_t width = 0;
  Colour colour = 0;
  LineCap cap = LineCap::Round;
  LineJoin join = LineJoin::Round;
  bool geometric = false;             // asked for as such; both kinds grow with the logical unit
  std::vector<uint32_t> dashes = {};  // lengths of dashes and gaps in logical units, for PenStyle::User
  bool operator==(const Pen&) const = default;

  // Records of both kinds hold the ends and the joins in these bits of the style.
  static constexpr int32_t kSquareCap = 0x100, kFlatCap = 0x200, kBevelJoin = 0x1000, kMiterJoin = 0x2000;
  static constexpr int32_t kGeometric = 0x10000;
  int32_t CapAndJoinBits() const {
    return (cap == LineCap::Square ? kSquareCap
            : cap == LineCap::Flat ? kFlatCap
                                   : 0) |
           (join == LineJoin::Bevel   ? kBevelJoin
            : join == LineJoin::Miter ? kMiterJoin
                                      : 0);
  }
  void SetCapAndJoin(uint32_t bits) {
    cap = bits & kSquareCap ? LineCap::Square : bits & kFlatCap ? LineCap::Flat : LineCap::Round;
    join = bits & kBevelJoin ? LineJoin::Bevel : bits & kMiterJoin ? LineJoin::Miter : LineJoin::Round;
  }
};

enum class BrushStyle : int32_t { Solid, Clear, Hatched, Pattern };
enum class Hatch : int32_t { Horizontal, Vertical, ForwardDiagonal, BackwardDiagonal, Cross, DiagonalCross };

struct Brush {
  BrushStyle style = BrushStyle::Solid;
  Colour colour = 0xFFFFFF;
  Hatch hatch = Hatch::Horizontal;
  std::shared_ptr<const TBitmap> pattern = {};  // repeated from the brush origin, a pixel a device pixel
  bool takesTextColours = false;  // a pattern of one bit: 0 is the text colour, 1 the background colour
  bool operator==(const Brush&) const = default;
};

// From the outlines of a face to logical units.
struct FontScale {
  double x = 1, y = 1;
};

// Where a text stands by its point. One of each group; the numbers are those of metafile records.
enum TextAlign : uint32_t {
  kAlignLeft = 0,
  kAlignRight = 2,
  kAlignCentre = 6,
  kAlignTop = 0,
  kAlignBottom = 8,
  kAlignBaseline = 24,
  kUpdatePosition = 1,  // starts at the current point and moves it behind the text
  kReadRightToLeft = 256
};

// How two colours meet where a pen or brush draws. Copying is the rule; the numbers are those of records.
enum RasterMode : int32_t {
  kDrawBlack = 1,
  kDrawNotMerge = 2,
  kDrawMaskNot = 3,
  kDrawNotCopy = 4,
  kDrawMaskPenNot = 5,
  kDrawInvert = 6,
  kDrawXor = 7,
  kDrawNotMask = 8,
  kDrawMask = 9,
  kDrawNotXor = 10,
  kDrawNothing = 11,
  kDrawMergeNot = 12,
  kDrawCopy = 13,
  kDrawMergePenNot = 14,
  kDrawMerge = 15,
  kDrawWhite = 16
};

// The state that Save keeps and Restore brings back.
struct DeviceState {
  MapMode mapMode = MapMode::Text;
  TQXPoint windowOrigin, viewportOrigin;
  TQXSize windowExtent{1, 1}, viewportExtent{1, 1};
  TQXXFORM world;

  Pen pen;
  Brush brush;
  TQXPoint brushOrigin;
  LogFont font;
  std::shared_ptr<const std::vector<Colour>> palette;

  Colour textColour = 0;
  Colour backColour = 0xFFFFFF;
  bool opaque = true;  // the gaps of hatches and texts are filled with the background colour
  uint32_t textAlign = kAlignLeft | kAlignTop;
  int32_t breakExtra = 0, breakCount = 0;  // text justification: what the blanks of a line share
  bool winding = false;                    // polygon fill mode; else alternate
  int32_t rasterMode = kDrawCopy;
  int32_t stretchMode = 1;  // what recordings say of shrinking pictures; pixels are always blended here
  bool arcClockwise = false;
  float miterLimit = 10;
  TQXPoint position;  // the current point

  // A metafile that is being played has a device of its own, which lies on this one.
  Matrix base;
  PointF dotsPerInch{96, 96};  // of the device that the mapping mode counts on
  bool wholeEdges = false;     // shapes reach their right and bottom edge, as records mean it
  // Device units: nothing is drawn outside the box, and no new clip reaches beyond the limit.
  TQXRect clipBox, clipLimit;
};

}  // namespace vexa
