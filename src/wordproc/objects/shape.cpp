#include "wordproc/objects/shape.h"

#include <algorithm>

#include "platform/graphics/saved_state.h"
#include "platform/properties/component_stream.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/canvas_tools.h"
#include "wordproc/objects/stored_colour.h"

namespace vexa {
namespace {

// As they are stored, in the order of their enumerations.
constexpr std::string_view kShapeNames[] = {"stRectangle", "stSquare", "stRoundRect",     "stRoundSquare",
                                            "stEllipse",   "stCircle", "stParenteseLeft", "stParenteseRight"};
constexpr std::string_view kPenStyleNames[] = {"psSolid",      "psDash",  "psDot",        "psDashDot",
                                               "psDashDotDot", "psClear", "psInsideFrame"};
constexpr std::string_view kBrushStyleNames[] = {"bsSolid",     "bsClear",     "bsHorizontal", "bsVertical",
                                                 "bsFDiagonal", "bsBDiagonal", "bsCross",      "bsDiagCross"};

std::u16string CutToWidth(TCanvas& canvas, std::u16string_view text, int width) {
  if (canvas.TextWidth(text) <= width) return std::u16string(text);
  const auto start = [&](size_t length) { return std::u16string(text.substr(0, length)) + u"..."; };
  size_t fits = 0;
  for (size_t tooLong = text.size(); fits + 1 < tooLong;) {
    const size_t middle = (fits + tooLong) / 2;
    (canvas.TextWidth(start(middle)) <= width ? fits : tooLong) = middle;
  }
  return start(fits > 0 && IsHighSurrogate(text[fits - 1]) ? fits - 1 : fits);
}

}  // namespace

const TQXObjectClass TQXOShape::kClass{{"TQXOShape"}, CreateObjectOf<TQXOShape>};

void TQXOCustomShape::WriteProps(ComponentWriter& out) const {
  TQXObject::WriteProps(out);
  out.Integer("Color", static_cast<int32_t>(background_));
  out.Integer("Brush.Color", static_cast<int32_t>(brush_.Colour()));
  out.Identifier("Brush.Style", kBrushStyleNames[static_cast<size_t>(brush_.Style())]);
  out.Integer("Pen.Color", static_cast<int32_t>(pen_.Colour()));
  if (const auto style = static_cast<size_t>(pen_.Style()); style < std::size(kPenStyleNames))
    out.Identifier("Pen.Style", kPenStyleNames[style]);
  out.Integer("Pen.Width", pen_.Width());
  out.Text("Caption", caption_);
  out.Identifier("Shape", kShapeNames[shape_]);
  if (Transparent()) out.Boolean("Transparent", true);
}

void TQXOCustomShape::ReadProps(const StoredComponent& in) {
  TQXObject::ReadProps(in);
  background_ = StoredColour(in, "Color", 0);
  brush_.SetColour(StoredColour(in, "Brush.Color", Rgb(255, 255, 255)));
  brush_.SetStyle(static_cast<TBrushStyle>(in.Choice("Brush.Style", kBrushStyleNames)));
  pen_.SetColour(StoredColour(in, "Pen.Color", 0));
  pen_.SetStyle(static_cast<PenStyle>(in.Choice("Pen.Style", kPenStyleNames)));
  pen_.SetWidth(in.Integer("Pen.Width", 1));
  caption_ = in.Text("Caption");
  shape_ = static_cast<TShapeType>(in.Choice("Shape", kShapeNames));
  SetTransparent(in.Boolean("Transparent"));
}

// So far inside that the line stays within the bounds.
TQXRect TQXOCustomShape::FigureBox(const TQXRect& bounds) const {
  const int pen = std::clamp(pen_.Width(), 1, std::max({bounds.Width(), bounds.Height(), 1}));
  int x = bounds.left + pen / 2, y = bounds.top + pen / 2;
  int width = bounds.Width() - pen + 1, height = bounds.Height() - pen + 1;
  if (shape_ == stSquare || shape_ == stRoundSquare || shape_ == stCircle) {
    const int side = std::min(width, height);
    x += (width - side) / 2;
    y += (height - side) / 2;
    width = height = side;
  }
  return {x, y, x + width, y + height};
}

void TQXOCustomShape::PaintFigure(TCanvas& canvas, const TQXRect& box) const {
  const int corner = std::min(box.Width(), box.Height()) / 4;
  const auto bracket = [&](int open, int closed) {
    const int bottom = box.bottom - std::min(pen_.Width(), box.Height());
    canvas.Polyline(
        std::array<TQXPoint, 4>{{{open, box.top}, {closed, box.top}, {closed, bottom}, {open, bottom}}});
  };
  switch (shape_) {
    case stRectangle:
    case stSquare: return canvas.Rectangle(box);
    case stRoundRect:
    case stRoundSquare: return canvas.RoundRect(box, corner, corner);
    case stEllipse:
    case stCircle: return canvas.Ellipse(box);
    case stParenteseLeft: return bracket(box.left, box.right - 1);
    case stParenteseRight: return bracket(box.right - 1, box.left);
  }
}

void TQXOCustomShape::PaintCaption(TCanvas& canvas, const TQXRect& box) const {
  const std::u16string text = CutToWidth(canvas, caption_, box.Width() - canvas.TextWidth(u"A"));
  const TQXSize size = canvas.TextExtent(text);
  const SavedState saved(canvas.Context());
  canvas.Context().IntersectClipRect(box);
  canvas.Context().SetTextAlign(0);  // by the top left corner
  canvas.Brush().SetStyle(TBrushStyle::Clear);
  canvas.TextOut(box.left + (box.Width() - size.cx) / 2, box.top + (box.Height() - size.cy) / 2, text);
}

void TQXOCustomShape::Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj*, TQXTextObjectPaintModes) {
  const QXKeep pen(canvas.Pen());
  const QXKeep brush(canvas.Brush());
  if (!Transparent()) canvas.Context().FillRect(bounds, background_);
  canvas.Pen().Assign(&pen_);
  canvas.Brush().Assign(&brush_);
  const TQXRect box = FigureBox(bounds);
  PaintFigure(canvas, box);
  if (!caption_.empty()) PaintCaption(canvas, box);
}

}  // namespace vexa
