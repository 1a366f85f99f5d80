// What pages have in common. Headers, metafiles and the rows that a table repeats are painted once,
// and the PDF draws them again by their number:
//
//   RepeatedDrawing drawing(state);
//   if (drawing.Add(line)) drawing.Paint([&] { ... });
#pragma once

#include <functional>
#include <span>
#include <string_view>

#include "wordproc/engine/paint/page_paint_state.h"

namespace vexa {

// In Latin letters. Those of other scripts may be drawn as outlines, which takes as long as many of these.
int64_t LengthAsPainted(std::u16string_view text);

class RepeatedDrawing {
 public:
  explicit RepeatedDrawing(TQXPagePaintState& state);

  // False where the host paints or listens, since it may do another thing on each page.
  static bool IsAllowed(const TQXPagePaintState& state);

  // All that the drawing depends on is added. These are false for what may differ from page to page.
  void Add(uint64_t value) { key_ = (key_ ^ value) * 0x9E3779B97F4A7C15 + (key_ >> 29); }
  bool Add(const PageLine& line,
           bool withPictures = false);  // when the drawing has all pictures of the layer
  bool Add(const TQXVirtPageImage& image);
  void AddPlace(const PageLine& line);  // where the drawing has nothing of its text

  // Of a line that differs in other places, where the text does not tell its paragraph.
  void AddText(std::u16string_view text, std::span<const int32_t> advances, TQXPoint at);

  // False for bitmaps, which a PDF holds once anyway.
  bool AddMetafile(const TQXTextObj& object, const TQXRect& place);

  // Runs the function, unless an earlier page has the same drawing. Short ones are painted anew on some pages
  // first.
  void Paint(const std::function<void()>& paint);

 private:
  TQXPagePaintState& state_;
  uint64_t key_ = 0;
  int64_t length_ = 0;  // in characters
  const TParagraph* par_ = nullptr;
  bool parDiffers_ = false;
  TQXRect place_;  // of a metafile, which may stand anywhere
};

}  // namespace vexa
