// A small XML or HTML fragment as nested boxes. Each element shows its own text and then places its children
// from left to right, in rows.
//
//   <object padding="60" border="navy" shadow="60">
//     <title bold="1">Weight</title>
//     <tr><cell title="Net"><cellvalue text="12"/><cellunit text="kg"/></cell><box image="logo"/></tr>
//   </object>
//
// Lengths in attributes are twips; the layout is in pixels of the canvas. Format the root, then paint it with
// the same mode and resolution.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "formats/xml/xml_tree.h"
#include "platform/canvas/canvas.h"
#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {

// What an element inherits from those around it.
struct TQXXMLPaintMode {
  std::u16string FontName = u"Arial";
  int FontSize = 11;  // points
  TFontStyles FontStyle = {};
  Colour FontColor = 0;
  int ImageWidth = 0, ImageHeight = 0;  // twips; pictures are fitted into this box
};

struct QXSubImage {
  std::u16string name;
  std::unique_ptr<TQXObject> object;
};

struct QXBoxDevice {
  int X(int twips) const;
  int Y(int twips) const;

  TCanvas& canvas;
  int xres, yres;
  const std::vector<QXSubImage>* subImages = nullptr;
  TQXTextObjectPaintModes paintModes = {};
};

class TQXPaintXMLNode : public TQXXMLOneLevel {
 public:
  using Pixels = int64_t;  // sums over any number of children fit

  using TQXXMLOneLevel::TQXXMLOneLevel;

  void Format(const QXBoxDevice& device, Pixels maxWidth, TQXXMLPaintMode mode);
  void PaintTo(const QXBoxDevice& device, Pixels x, Pixels y, TQXXMLPaintMode mode);

  TQXPaintXMLNode& Child(int index) const { return dynamic_cast<TQXPaintXMLNode&>(*GetSubElement(index)); }
  Pixels Width() const { return width_; }
  Pixels Height() const { return height_; }
  Pixels Left() const { return left_; }  // inside the parent's padding
  Pixels Top() const { return top_; }

 private:
  // ---- What the attributes say (box_tree.cpp)
  bool IsHTML() const { return OwnerTree()->HTMLMode(); }
  bool IsCellPart() const { return NameEqual("cellvalue") || NameEqual("cellunit"); }
  int Length(std::string_view name, int fallback) const;
  void FindStyle();
  void UpdateMode(TQXXMLPaintMode& mode);
  static void ApplyMode(const QXBoxDevice& device, const TQXXMLPaintMode& mode);
  int Padding(std::string_view name) const;
  int CellPadding() const;
  int Border() const;
  int Shadow(const QXBoxDevice& device) const;
  Colour BackgroundColour() const;
  Colour BorderColour() const;
  std::u16string GetElementText() const;

  // ---- box_layout.cpp
  void FormatCell(const QXBoxDevice& device, Pixels maxWidth, const TQXXMLPaintMode& mode);
  void FormatRows(const QXBoxDevice& device, Pixels maxWidth, const TQXXMLPaintMode& mode);
  void SetMinHeight(Pixels height);
  void SetMinWidth(Pixels width, Pixels room);

  // ---- box_painting.cpp
  void PaintImage(const QXBoxDevice& device, const TQXRect& box, const TQXXMLPaintMode& mode) const;
  void PaintShadow(const QXBoxDevice& device, const TQXRect& box) const;

  Pixels width_ = 0, height_ = 0, left_ = 0, top_ = 0;
  int padTop_ = 0, padLeft_ = 0, padRight_ = 0, padBottom_ = 0;
  bool blockBreak_ = false;               // it ends the row that it stands in
  std::unique_ptr<TQXTextStyle> parsty_;  // what the document's styles say of it, if anything
};

// Takes UTF-8, whatever the fragment declares.
class TQXPaintXMLTree : public TQXCustomXMLTree {
 public:
  TQXPaintXMLTree() : TQXCustomXMLTree(nullptr, MakeXMLNode<TQXPaintXMLNode>) {}

  TQXPaintXMLNode& Root() { return dynamic_cast<TQXPaintXMLNode&>(*Tree()); }

  // An element has the paragraph style of its class, or else "group.name" over "group".
  std::u16string ParStyleGroup;
  TQXRTFDataCollectionBase* DataCollection = nullptr;

 protected:
  void ReadEncoding(std::string_view) override { SetUTF8(true); }
};

}  // namespace vexa
