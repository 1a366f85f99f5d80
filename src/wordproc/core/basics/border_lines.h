// Borders of paragraphs, cells and tables, and frames of embedded objects.
#pragma once

#include <cstdint>

#include "platform/canvas/canvas.h"
#include "wordproc/core/basics/border_types.h"

namespace vexa {

struct QXBorderLineStyle {
  int32_t type = kLineSingle;
  int32_t width = 0;  // twips
  Colour colour = 0;
  TQXPoint dotsPerInch{};
  bool thin = false;  // single lines are one pixel wide, and coloured ones stay solid

  // Which of the other sides have a border. A line of two bands leaves room for them at the corners, unless
  // it is the one at the bottom and keepLeft or keepRight is set.
  TBorderTypes neighbours{};
  bool keepLeft = false;
  bool keepRight = false;
};

// Whether the line is one stroke of a pen. Such a line is centred on the edge of its rectangle; all others
// lie inside.
bool QXBorderIsPenLine(int32_t type, int32_t width);

// One of the four outer sides of a rectangle. The brush stays as it was, the pen does not.
void QXDrawBorderLine(TCanvas& canvas, const TQXRect& rect, TOneBorderType side,
                      const QXBorderLineStyle& style);

// Leaves a clear brush and a pen of width 0 when it drew anything.
void QXDrawObjectFrame(TCanvas& canvas, int32_t x, int32_t y, int32_t width, int32_t height,
                       TQXTextObjFrames frames, int32_t resolution, Colour colour, bool outside);

}  // namespace vexa
