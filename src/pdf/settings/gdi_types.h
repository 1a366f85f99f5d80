// The records and enumerations of the drawing device.
#pragma once

#include <cstdint>
#include <span>

#include "platform/graphics/text_options.h"
#include "platform/images/bitmap.h"
#include "platform/runtime/types.h"

namespace vexa {

struct TQXsPoint {
  int16_t x = 0, y = 0;
};

struct TQXFSize {
  float cx = 0, cy = 0;
};

struct TQXPalletteEntry {
  uint8_t peRed = 0, peGreen = 0, peBlue = 0, peFlags = 0;
};

enum TQXBrushStyles : uint8_t {
  qxbs_Solid,
  qxbs_Null,
  qxbsHatched,
  qxbs_Pattern,
  qxbs_Image,
  qxbs_Transparent
};

struct TQXBushData {
  TQXBrushStyles lbStyle = qxbs_Solid;
  Colour lbColor = 0;
  // Hatched: the hatch style. Image: the number of the image. Transparent: the coverage, 0 to 255.
  int32_t lbHatch = 0;
  bool operator==(const TQXBushData&) const = default;
};

enum TQXPenStyles : uint8_t {
  qxps_Solid,
  qxps_Dash,
  qxps_Dot,
  qxps_DashDot,
  qxps_DashDotDot,
  qxps_Null,
  qxps_InsideFrame,
};

struct TQXPenData {
  int32_t Width = 0;  // logical units
  TQXPenStyles lbStyle = qxps_Solid;
  Colour lcColor = 0;
  int32_t lbCap = 0;     // 0 round, 1 square, 2 flat
  int32_t fPenJoin = 0;  // 0 round, 1 miter, 2 bevel
  bool fIsGeometric = false;
};

// What the current path bracket will be used for.
enum TQXPSFigureMode : uint8_t { qxsNoFigure, qxsStroke, qxsFill, qxsStrokeAndFill, qxsIntersectClip };

// No vertical member means top, neither centre nor right means left.
enum TQXTextAlignFlag : uint8_t {
  qxal_BASELINE,
  qxal_BOTTOM,
  qxal_CENTER,
  qxal_LEFT,
  qxal_RIGHT,
  qxal_UPDATECP,
  qxal_Special,
};
using TQXTextAlign = Set<TQXTextAlignFlag, uint8_t>;

enum TPSStretchMode : uint8_t { qxStandardImage, qxDontPaintImage, qxPaintImageInBackroundColor, qxIsAlpha };
using TPSStretchModes = Set<TPSStretchMode, uint8_t>;

// A device-independent bitmap as records and hosts hand it over: the description with its colour table, and
// the rows. Both spans end where the caller's bytes end, so nothing in the description has to be believed.
struct TQXDibSource {
  std::span<const uint8_t> info;
  std::span<const uint8_t> bits;
};

// Options of ExtTextOut, beside kTextOpaque and kTextClipped.
constexpr uint32_t kTextGlyphIndex = kTextGlyphs;

}  // namespace vexa
