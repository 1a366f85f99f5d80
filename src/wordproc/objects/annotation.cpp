#include "wordproc/objects/annotation.h"

#include "platform/properties/component_stream.h"
#include "wordproc/core/basics/canvas_tools.h"

namespace vexa {

const TQXObjectClass TQXOAnnotation::kClass{{"TQXOAnnotation"}, CreateObjectOf<TQXOAnnotation>};

TQXOAnnotation::TQXOAnnotation(TQXRTFDataCollectionBase* document) : TQXObject(document) {
  SetWidthTW(300);
  SetHeightTW(200);
}

void TQXOAnnotation::WriteProps(ComponentWriter& out) const {
  TQXObject::WriteProps(out);
  out.Text("Caption", caption_);
  out.Integer("PaintMode", paintMode_);
}

void TQXOAnnotation::ReadProps(const StoredComponent& in) {
  TQXObject::ReadProps(in);
  caption_ = in.Text("Caption");
  paintMode_ = in.Integer("PaintMode");
}

void TQXOAnnotation::Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj*, TQXTextObjectPaintModes) {
  const QXKeep pen(canvas.Pen());
  const QXKeep brush(canvas.Brush());
  canvas.Pen().SetStyle(PenStyle::Solid);
  canvas.Pen().SetColour(Rgb(255, 0, 0));
  canvas.Pen().SetWidth(0);
  canvas.Brush().SetStyle(TBrushStyle::Solid);
  canvas.Brush().SetColour(Rgb(255, 255, 255));
  canvas.Rectangle(bounds);

  const int inset = bounds.Height() / 5;
  canvas.Brush().SetColour(Rgb(255, 255, 0));
  canvas.RoundRect(
      {bounds.left + inset - 1, bounds.top + inset - 1, bounds.right - inset, bounds.bottom - inset},
      inset / 2, inset / 2);
}

void TQXOAnnotation::Select(bool yes) {
  if (yes && QXInputQueryHook)
    caption_ = QXInputQueryHook(u"Annotation", u"Text:", caption_).value_or(caption_);
}

}  // namespace vexa
