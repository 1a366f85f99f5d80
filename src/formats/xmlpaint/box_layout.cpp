// The sizes and places of boxes. Paddings count twice or thrice here and there: stored documents hold sizes
// that were measured so.
#include <algorithm>

#include "formats/xmlpaint/box_tree.h"

namespace vexa {
namespace {

constexpr int kBorderAllowance = 15;  // twips
constexpr int kGapBeforeBorder = 5;   // pixels, between the cells of a row

}  // namespace

// The mode comes by value, so what one child changes in it does not reach its siblings. Children
// are formatted before their parent knows its own size, and the reset wipes left_ and top_, so a
// parent must place a child after formatting it.
void TQXPaintXMLNode::Format(const QXBoxDevice& device, Pixels maxWidth, TQXXMLPaintMode mode) {
  width_ = height_ = left_ = top_ = 0;
  // This has to come first: it looks up parsty_, from which the paddings and indents below are
  // read.
  UpdateMode(mode);
  const int horizontal = device.X(Padding("hpadding")), vertical = device.Y(Padding("vpadding"));
  padLeft_ = horizontal + device.X(AGetDef(parsty_.get(), attr::IndentLeft, 0));
  padRight_ = horizontal + device.X(AGetDef(parsty_.get(), attr::IndentRight, 0));
  padTop_ = vertical + device.Y(AGetDef(parsty_.get(), attr::SpaceBefore, 0));
  padBottom_ = vertical + device.Y(AGetDef(parsty_.get(), attr::SpaceAfter, 0));

  blockBreak_ = NameEqual("br") || NameEqual("tr") || NameEqual("table") ||
                (IsHTML() ? NameEqual("p") || NameEqual("div") : NameEqual("title") || NameEqual("subtitle"));
  // A br keeps its zero size and acts through blockBreak_ alone.
  if (NameEqual("cell"))
    FormatCell(device, maxWidth, mode);
  else if (!NameEqual("br"))
    FormatRows(device, maxWidth, mode);
}

// A title, and at its right the values and units, one below the other.
void TQXPaintXMLNode::FormatCell(const QXBoxDevice& device, Pixels maxWidth, const TQXXMLPaintMode& mode) {
  ApplyMode(device, mode);
  const TQXSize title = device.canvas.TextExtent(OwnerTree()->Decode(GetParamValue("title")));
  Pixels column = 0, y = padTop_;
  for (int i = 0; i < Count(); ++i) {
    TQXPaintXMLNode& part = Child(i);
    if (!part.IsCellPart()) continue;
    part.Format(device, maxWidth, mode);
    column = std::max(column, part.width_);
    part.top_ = y;
    y += part.height_;
  }
  // The parts share one right edge. PaintTo adds 2 * padLeft_ to the left_ of a part: with a title
  // 40 wide, a column of 20 and padLeft_ 4, the widest part gets left_ 44 and is painted from 52
  // to 72 in a box 76 wide.
  for (int i = 0; i < Count(); ++i)
    if (Child(i).IsCellPart()) Child(i).left_ = title.cx + column - Child(i).width_ + padLeft_;
  width_ = title.cx + column + 4 * Pixels{padLeft_};
  height_ = std::max<Pixels>(title.cy, y) + padTop_;
}

// Take hp 4, vp 2, cp 0, maxWidth 100, no text, and two plain children of 60 by 20 and 50 by 15.
// The second would end at 110, so it goes to x 4, y 20. maxX stays 64 from the first row, and the
// box becomes 68 wide and 20 + 15 + 2 = 37 high.
void TQXPaintXMLNode::FormatRows(const QXBoxDevice& device, Pixels maxWidth, const TQXXMLPaintMode& mode) {
  const Pixels hp = padLeft_, vp = padTop_, cp = device.Y(CellPadding());
  Pixels x = 0, y = 0, rowHeight = 2 * vp, maxX = 2 * hp;
  if (const std::u16string text = GetElementText(); !text.empty()) {
    ApplyMode(device, mode);
    const TQXSize size = device.canvas.TextExtent(text);
    rowHeight = size.cy + vp;
    x = maxX = size.cx + hp;
  }

  bool wrapped = false, lastWrapped = false;
  for (int i = 0; i < Count(); ++i) {
    TQXPaintXMLNode& child = Child(i);
    child.Format(device, maxWidth, mode);
    if (NameEqual("tr")) x += (i > 0 ? cp : 0) + kGapBeforeBorder * child.Border();
    lastWrapped = child.width_ + x > maxWidth;
    if (lastWrapped) {
      x = hp;
      y += rowHeight + 2 * cp;
      rowHeight = 0;
      wrapped = true;
    }
    child.left_ = x;
    child.top_ = y;
    // The shadow is capped by the child's width_ and height_, so it can be asked for only after
    // the child's Format.
    const int shadow = child.Shadow(device);
    x += child.width_ + device.X(shadow);
    maxX = std::max(maxX, x + hp);
    if (const Pixels height = child.height_ + device.Y(shadow); height > rowHeight + 2 * cp)
      rowHeight = height + 2 * cp;
    if (!wrapped && child.blockBreak_) {
      x = hp;
      y += rowHeight;
      rowHeight = 0;
    }
  }

  if (!IsText()) rowHeight += vp;
  width_ = maxX + hp + device.X(kBorderAllowance * Border());
  height_ = y + rowHeight;
  for (int i = 0; i < Count(); ++i) {
    if (NameEqual("tr") && !lastWrapped) Child(i).SetMinHeight(rowHeight);
    if (NameEqual("object")) Child(i).SetMinWidth(width_, width_);
  }
}

void TQXPaintXMLNode::SetMinHeight(Pixels height) {
  if (IsText() || height_ >= height) return;
  height_ = height;
  // The cell itself grows, but its contents keep their heights.
  if (NameEqual("cell") || NameEqual("th") || NameEqual("td")) return;
  for (int i = 0; i < Count(); ++i) Child(i).SetMinHeight(height - Child(i).top_ - padBottom_ - padTop_);
}

// The room is the width of the parent.
void TQXPaintXMLNode::SetMinWidth(Pixels width, Pixels room) {
  // Boxes only grow, and not past the parent's right edge. In an object 300 wide a child at left_
  // 0 may become 300; with padRight_ 4, its own child at left_ 10 is then offered 286.
  if (IsText() || width_ >= width || width + left_ > room) return;
  width_ = width;
  if (NameEqual("tr")) return;
  for (int i = 0; i < Count(); ++i) Child(i).SetMinWidth(width - Child(i).left_ - padRight_, width_);
}

}  // namespace vexa
