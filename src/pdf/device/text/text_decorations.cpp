// What belongs to a text beside its letters: the background, the clip, lines under and through it, and links.

#include <algorithm>
#include <cmath>

#include "pdf/device/text/text_call.h"
#include "platform/graphics/link_targets.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr std::u16string_view kBookmark = u"bookm://";
constexpr size_t kLongestBookmark = 255;

bool IsTransparent(Colour colour, const TQXGenericPSDevice& device) {
  return device.FDeviceModes.Has(qxWhiteBrushIsTransparent) && (colour == 0xFFFFFF || colour == 0xFF000000);
}

}  // namespace

void TQXTextCall::FillBox() {
  if (IsTransparent(state.fBKColor, device)) return;
  device.FillArea(box.left, box.top, double(box.right) - box.left, double(box.bottom) - box.top,
                  state.fBKColor, false);
}

// As high as the line and as long as the text, in whatever direction it runs.
void TQXTextCall::FillCell() {
  if (IsTransparent(state.fBKColor, device)) return;
  device.PSStartGraphic(false);
  buffer.Append("q ");
  buffer.AppendColor(state.fBKColor, device.FFillColor, qxsFillColor);
  const PointF corners[] = {{0, -descent}, {width, -descent}, {width, ascent}, {0, ascent}};
  for (const PointF& corner : corners) WritePoint(corner, &corner == corners ? "m " : "l ");
  buffer.Append("f Q ");
}

void TQXTextCall::WritePoint(PointF point, std::string_view command) {
  const PointF at = frame.Map(point);
  buffer.AppendFloatXY(at.x);
  buffer.AppendFloatXY(at.y);
  buffer.Append(command);
}

void TQXTextCall::DrawBackground() {
  const int32_t bar = Round(ascent / 2);  // about as high as small letters
  const TQXPoint start = ToLogical(frame.Map(0, 0));
  device.PSThumbnailFillRect(start.x, start.y, Round(width), device.FStack->fBottomUpY ? bar : -bar,
                             state.fTextColor);

  const bool hasBox = double(box.right) - box.left > 1 && box.bottom != box.top;
  const bool filled = options & kTextOpaque && hasBox;
  if (filled) FillBox();
  // What ends at the right is shown whole, however narrow its box is.
  const bool clips = !state.fSetTextAlign.Has(qxal_RIGHT) && !device.FDeviceModes.Has(qxNoTextRectClipping);
  if (options & kTextClipped && hasBox && clips) {
    device.PSStartGraphic(false);
    device.PSSaveState();
    const int32_t from = buffer.Pos();
    device.PSAddClipRect(box.left, box.top, box.right, box.bottom, false);
    device.KeepLevelClip(from, false);
    buffer.Append("W n ");
    clipped = true;
  }
  if (!filled && (state.fOpaque || options & kTextOpaque)) FillCell();
}

void TQXTextCall::DrawLines() {
  const LogFont& wanted = state.fFontData;
  const OutlineMetrics* outline = font->Outline();
  if (!outline) return;
  const double unit = size / 1000;
  if (wanted.lfUnderline)
    DrawLine(width, outline->otmsUnderscorePosition * unit, outline->otmsUnderscoreSize * unit);
  if (!wanted.lfStrikeOut) return;
  // A blank at the end is underlined, but nothing is struck out there.
  const bool blankAtEnd = text.size() > 1 && text.back() == u' ';
  DrawLine(blankAtEnd ? Width(0, text.size() - 1) : width, outline->otmsStrikeoutPosition * unit,
           outline->otmsStrikeoutSize * unit);
}

void TQXTextCall::DrawLine(double length, double y, double thickness) {
  device.PSStartGraphic(false);
  buffer.Append("q ");
  if (!device.WrittenData().fPenUserStyle.empty()) buffer.Append("[] 0 d ");
  buffer.AppendColor(state.fTextColor, device.FFontColor, QXSStrokeColor);
  buffer.AppendFloatXY(thickness);
  buffer.Append("w 0 J ");
  WritePoint({0, y - thickness / 2}, "m ");
  WritePoint({length, y - thickness / 2}, "l S Q ");
}

// True for a text that only names the bookmark to go to: it is not seen itself.
bool TQXTextCall::MakeLink() {
  if (!device.FOptions.Has(qxCreateAutoLinks) || options & kTextGlyphIndex) return false;
  const bool toBookmark = text.starts_with(kBookmark);
  if (!toBookmark && !device.FShowsPieces && !BeginsWithAddress(text)) return false;
  const size_t length = toBookmark ? text.size() : AddressLength(text);
  if (length == 0) return false;
  const double end = Width(0, length);
  TQXRect area{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
  for (const PointF corner :
       {PointF{0, -descent}, PointF{end, -descent}, PointF{end, ascent}, PointF{0, ascent}}) {
    const TQXPoint logical = ToLogical(frame.Map(corner));
    const TQXPoint at = device.PointToDevice(logical.x, logical.y);
    area = {std::min(area.left, at.x), std::min(area.top, at.y), std::max(area.right, at.x),
            std::max(area.bottom, at.y)};
  }
  if (!toBookmark) {
    device.PSCreateAutoLink(area, AddressAtStart(text));
    return false;
  }
  device.PSCreateHyperLink(area.left, area.top, Round(double(area.right) - area.left),
                           Round(double(area.bottom) - area.top),
                           text.substr(kBookmark.size(), kLongestBookmark), {});
  return true;
}

}  // namespace vexa
