// Small things that many painters draw: gradients, tiles, frames and patterned lines.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/canvas/canvas.h"

namespace vexa {

// Brings a pen, brush or font back to what it was, also when drawing raises.
template <class Object>
class QXKeep {
 public:
  explicit QXKeep(Object& object) : object_(object) { saved_.Assign(&object); }
  ~QXKeep() { object_.Assign(&saved_); }
  QXKeep(const QXKeep&) = delete;
  QXKeep& operator=(const QXKeep&) = delete;

 private:
  Object& object_;
  Object saved_;
};

// Fills the rectangle from one colour to the other, to the right or down. The last column or row has the
// second colour.
void QXGradientFill(DeviceContext& dc, const TQXRect& rect, Colour from, Colour to, bool horizontal);

// Repeats a picture from the top left corner. The last ones may reach out of the rectangle.
void QXTileGraphic(TCanvas& canvas, const TQXRect& rect, const TPicture& picture, double zoom);

// Draws the outline of a rectangle. Pen and brush stay as they were.
void QXDrawRectFrame(TCanvas& canvas, int32_t x, int32_t y, int32_t width, int32_t height, int32_t penWidth,
                     Colour colour);

// A line to the right or down that a recording, and so a PDF, keeps as one. The dashes are lengths of ink and
// gap in turn; none make a plain line.
struct QXDashedLine {
  TQXPoint from, to;
  int32_t width;
  Colour colour;
  LineCap cap = LineCap::Flat;
  std::vector<uint32_t> dashes = {};
};
void QXDrawDashes(DeviceContext& dc, const QXDashedLine& line);

enum class QXLinePattern { Dashed = 0, Dotted = 1, DashDot = 2 };
// Draws with the pen of the canvas. A dash is resolution / divisor units long, and at least 2. The gap behind
// it is as long as one dash, or for finer ones as two or three.
void QXPaintPatternLine(TCanvas& canvas, int32_t resolution, TQXPoint start, TQXPoint end, int32_t divisor,
                        QXLinePattern pattern);

}  // namespace vexa
