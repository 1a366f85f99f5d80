// A simple figure with a pen, a brush, a background and a caption of one line.
#pragma once

#include "wordproc/core/textobjects/object.h"

namespace vexa {

enum TShapeType : uint8_t {
  stRectangle,
  stSquare,
  stRoundRect,
  stRoundSquare,
  stEllipse,
  stCircle,
  stParenteseLeft,   // a bracket that is open to the left
  stParenteseRight,  // to the right
};

class TQXOCustomShape : public TQXObject {
 public:
  using TQXObject::TQXObject;

  TPen& Pen() { return pen_; }  // its width is in units of the canvas
  TBrush& Brush() { return brush_; }
  Colour Color() const { return background_; }  // of the whole rectangle, unless the object is transparent
  void SetColor(Colour colour) { background_ = colour; }
  TShapeType Shape() const { return shape_; }
  void SetShape(TShapeType shape) { shape_ = shape; }
  const std::u16string& Caption() const { return caption_; }
  void SetCaption(std::u16string_view caption) { caption_ = caption; }

  void Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj,
             TQXTextObjectPaintModes modes) override;

 protected:
  void WriteProps(ComponentWriter& out) const override;
  void ReadProps(const StoredComponent& in) override;

 private:
  TQXRect FigureBox(const TQXRect& bounds) const;
  void PaintFigure(TCanvas& canvas, const TQXRect& box) const;
  void PaintCaption(TCanvas& canvas, const TQXRect& box) const;

  TPen pen_;
  TBrush brush_;
  Colour background_ = 0;
  TShapeType shape_ = stRectangle;
  std::u16string caption_;
};

class TQXOShape : public TQXOCustomShape {
 public:
  using TQXOCustomShape::TQXOCustomShape;
  static const TQXObjectClass kClass;
  const TQXObjectClass& Class() const override { return kClass; }
};

}  // namespace vexa
