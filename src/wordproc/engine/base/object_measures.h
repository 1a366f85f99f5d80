// The question for the size of an inline object, and its answer. Lengths are pixels of the layout.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "wordproc/core/basics/format_options.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class SpanWalk;
class TCanvas;

struct MeasureObjectQuery {
  TQXMeasureObjectMode mode = {};
  TParagraph* par = nullptr;
  int posInPar = 0;
  int pageNumber = 0;  // from 0, for page fields
  int xoff = 0;        // where the object stands in its line, and the limits there
  int maxx = 0;
  int yoff = 0;
  int maxy = 0;
  TQXVirtPage* currPage = nullptr;  // its resolution counts when there is one
  TCanvas* paintCanvas = nullptr;   // only while painting; it is left with the font for the text
  int sectionID = 0;
  SpanWalk* spans = nullptr;  // of a caller that asks for one object of the paragraph after the other
};

// The caller fills in the size that it has and the object itself as paintObject.
struct MeasuredObject {
  int w = 0;
  int h = 0;
  int ascent = 0;                     // of text with a size of its own; 0: as the text around it
  TQXTextObj* paintObject = nullptr;  // cleared for an object that is shown by its text
  bool lockWidth = false;             // an event has fixed the width
  std::u16string text = {};
};

// The closing mark of an edit field, which can be made as wide as the text of the field leaves room.
struct EditFieldEnd {
  std::u16string_view name;
  TQXTextObj* fieldObject;
  TParagraph* par;
  int posInPar;
  int textWidthTw;  // of the text in the field
  int textLength;
  int charWidthTw;  // of an average character
  int charHeight;   // pixels
  int textXOffTw;
};

constexpr int kEditFieldHasCheckBox = 2;  // in the options of the events

using TQXEditFieldGetSize = std::function<void(const EditFieldEnd& field, int& widthTw, int& options)>;
// Decides only when it sets lockWidth.
using TQXEditFieldGetSizeEx =
    std::function<void(const EditFieldEnd& field, int& widthTw, int& options, bool& lockWidth)>;

}  // namespace vexa
