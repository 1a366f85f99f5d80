/*
 * Converts between offsets in a paragraph and columns or x offsets in one of its lines. Each
 * conversion first gets the line's extent, cut to the present text, and then counts characters or
 * adds up their widths.
 */
#include "wordproc/core/cursor/line_offsets.h"

#include <algorithm>

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

namespace {

struct LineExtent {
  int start;
  int end;
};

// Lines may be older than the text.
LineExtent ExtentOfLine(const TParagraph& par, int line) {
  // A line that does not exist stands for the whole paragraph.
  if (line < 0 || line >= par.LineCount()) return {0, par.CharCount()};
  const TLine& record = par.Lines()[line];
  const int start = std::min(record.charStart, par.CharCount());
  // A line recorded as 40 to 60 becomes 40 to 50 in a text of 50 characters, and an empty extent
  // at 30 in one of 30.
  return {start, std::clamp(start + record.charPLen, start, par.CharCount())};
}

TQXCharPos CharPosAt(const TParagraph& par, int pos) {
  return pos < std::ssize(par.CharPos()) ? par.CharPos()[pos] : TQXCharPos{};
}

CaretOffset EndOfLine(const TParagraph& par, LineExtent line) {
  if (line.end > line.start && par.CharAtIs(line.end - 1, u'\n')) return {line.end - 1, false};
  return {line.end, par.LineCount() > 0};
}

}  // namespace

CaretOffset OffsetAtColumn(const TParagraph& par, int line, int column) {
  const LineExtent extent = ExtentOfLine(par, line);
  if (par.LineCount() == 0) return {std::clamp(column, 0, extent.end)};
  return column < extent.end - extent.start ? CaretOffset{extent.start + std::max(column, 0)}
                                            : EndOfLine(par, extent);
}

CaretOffset OffsetAtX(const TParagraph& par, int line, int x) {
  const LineExtent extent = ExtentOfLine(par, line);
  int left = 0;
  for (int pos = extent.start; pos < extent.end; ++pos) {
    left += CharPosAt(par, pos).xoff;
    // A character at 100 that is 30 wide takes x up to 110; from 111 on the next one is tried.
    if (left + CharPosAt(par, pos).width / 3 >= x) return {pos};
  }
  return EndOfLine(par, extent);
}

int XOfOffset(const TParagraph& par, int line, int pos) {
  const LineExtent extent = ExtentOfLine(par, line);
  if (par.LineCount() == 0 || extent.end == extent.start) return 0;
  int x = 0;
  for (int i = extent.start; i <= pos && i < extent.end; ++i) x += CharPosAt(par, i).xoff;
  // At the line's end x is the right edge of the last character.
  return pos < extent.end ? x : x + CharPosAt(par, extent.end - 1).width;
}

}  // namespace vexa
