// Paints boxes that were laid out: background, text, picture, children, border and shadow.
#include <algorithm>

#include "formats/xmlpaint/box_tree.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"

namespace vexa {
namespace {

constexpr int kDarkestShadow = 130, kShadowGreys = 126;

// Layout sums are 64 bits wide. Clamping before the cast keeps them from overflowing an int, and
// leaves room for the shadow offsets that are added later.
int OnCanvas(TQXPaintXMLNode::Pixels position) {
  constexpr TQXPaintXMLNode::Pixels kFarthest = 1 << 24;
  return static_cast<int>(std::clamp(position, -kFarthest, kFarthest));
}

}  // namespace

void TQXPaintXMLNode::PaintTo(const QXBoxDevice& device, Pixels x, Pixels y, TQXXMLPaintMode mode) {
  TCanvas& canvas = device.canvas;
  // Only the canvas gets clamped positions; children are placed from the unclamped x and y, so the
  // clamping does not add up through the levels.
  const TQXRect box{OnCanvas(x), OnCanvas(y), OnCanvas(x + width_), OnCanvas(y + height_)};
  UpdateMode(mode);
  if (const Colour background = BackgroundColour(); background != kNoColour) {
    canvas.Brush().SetStyle(TBrushStyle::Solid);
    canvas.Brush().SetColour(background);
    canvas.FillRect(box);
  }
  canvas.Brush().SetStyle(TBrushStyle::Clear);
  if (const std::u16string text = GetElementText(); !text.empty()) {
    ApplyMode(device, mode);
    canvas.TextOut(box.left + padLeft_, box.top + padTop_, text);
  }
  PaintImage(device, box, mode);

  for (int i = 0; i < Count(); ++i) {
    TQXPaintXMLNode& child = Child(i);
    const bool part = child.IsCellPart();
    // Cell parts have padTop_ in their top_ already, because FormatCell starts its column there.
    // Their left_ holds one padLeft_, and the two added here match the 4 * padLeft_ in the width
    // of the cell.
    child.PaintTo(device, x + (part ? 2 : 1) * padLeft_ + child.left_, y + (part ? 0 : padTop_) + child.top_,
                  mode);
  }

  // A box without the colour of a border has no shadow either.
  const Colour border = BorderColour();
  if (border == kNoColour) return;
  canvas.Pen().SetStyle(PenStyle::Solid);
  canvas.Pen().SetColour(border);
  canvas.Pen().SetWidth(1);
  // Rectangle also fills with the brush, and a solid one would cover the text and children painted
  // before.
  canvas.Brush().SetStyle(TBrushStyle::Clear);
  // A border colour without a border still lets the shadow be painted.
  if (Border() > 0) canvas.Rectangle(box.left, box.top, box.right - 1, box.bottom - 1);
  PaintShadow(device, box);
}

// In the lower left corner; it takes no room of its own.
void TQXPaintXMLNode::PaintImage(const QXBoxDevice& device, const TQXRect& box,
                                 const TQXXMLPaintMode& mode) const {
  const std::u16string name = FromUtf8(GetParamValue("image"));
  if (!device.subImages || name.empty()) return;
  const auto image =
      std::ranges::find_if(*device.subImages, [&](const auto& each) { return SameText(each.name, name); });
  if (image == device.subImages->end()) return;
  const TQXSize natural = image->object->GetContentsWH(true);
  int width = device.X(natural.cx), height = device.Y(natural.cy);
  // Length has no lower limit, so a negative attribute arrives here and counts as 0.
  QXFitSizeAspect(width, height, device.X(std::max(mode.ImageWidth, 0)),
                  device.Y(std::max(mode.ImageHeight, 0)));
  const int left = box.left + padLeft_, bottom = box.bottom - padBottom_;
  image->object->Paint(device.canvas, {left, bottom - OnCanvas(height), left + OnCanvas(width), bottom},
                       nullptr, device.paintModes);
}

// Lines along the lower and the right edge, each lighter than the one before.
void TQXPaintXMLNode::PaintShadow(const QXBoxDevice& device, const TQXRect& box) const {
  const int shadow = Shadow(device);
  if (shadow == 0) return;
  // The step is a twip short of a pixel, so neighbouring lines leave no gap: 14 twips at 96 dpi,
  // where a pixel is 15. Long shadows take larger steps, and the pen widens with them, which
  // bounds the number of lines. The minimum of 1 makes the loop end.
  const int step = std::max({kTwipsPerInch / device.xres - 1, shadow / kShadowGreys, 1});  // twips
  const Colour given = QXStringToColor(GetInheritedParamValue("shadow-color"), kNoColour);
  TCanvas& canvas = device.canvas;
  canvas.Pen().SetWidth(std::max(device.X(step), 1));
  for (int twips = 1; twips <= shadow; twips += step) {
    // A shadow of 60 twips at 96 dpi is drawn at 1, 15, 29, 43 and 57, in the greys 130, 159, 188,
    // 217 and 246. As twips - 1 stays below shadow, the grey stays below 255 and fits its byte.
    const auto grey = static_cast<uint8_t>(kDarkestShadow + (kShadowGreys - 1) * (twips - 1) / shadow);
    canvas.Pen().SetColour(given == kNoColour ? Rgb(grey, grey, grey) : given);
    const int d = device.X(twips);
    const TQXPoint corner[] = {{box.left + d + 1, box.bottom + d + 1},
                               {box.right + d - 1, box.bottom + d + 1},
                               {box.right + d - 1, box.top + d}};
    canvas.Polyline(corner);
  }
}

}  // namespace vexa
