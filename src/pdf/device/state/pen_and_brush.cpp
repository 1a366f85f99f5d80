// What a figure is painted with. Only what differs from the level's record is written, so a run of figures
// with one pen and one brush costs their paths alone.

#include <algorithm>
#include <cmath>

#include "pdf/device/ps_device.h"
#include "platform/graphics/dashes.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// Round ends would close the gaps.
int32_t CapOf(const TQXDCStackVar& state) {
  constexpr int32_t kRound = 0, kFlat = 2;
  const TQXPenStyles style = state.fPenData.lbStyle;
  const bool solid = state.fPenIsUserStyle || style == qxps_Solid || style == qxps_InsideFrame;
  return solid || state.fPenData.lbCap != kRound ? state.fPenData.lbCap : kFlat;
}

// What a raster mode makes of a colour on white paper. A mode less one holds the results for (colour, there)
// = 00, 01, 10, 11 in its bits.
Colour OnPaper(Colour colour, int32_t rasterMode) {
  if (rasterMode < 1 || rasterMode > 16) return colour;
  const int bits = rasterMode - 1;
  return ((bits & 2 ? ~colour : 0) | (bits & 8 ? colour : 0)) & 0xFFFFFF;
}

}  // namespace

// What lies between the lines of a hatch.
Colour TQXGenericPSDevice::HatchGround() {
  const TQXDCStackVar& state = DCData();
  return state.fBrushData.lbStyle == qxbsHatched && state.fOpaque ? OnPaper(state.fBKColor, state.fROP2)
                                                                  : kNoColour;
}

void TQXGenericPSDevice::PSWriteGraphicAttributes(bool stroke, bool fill, TQXPDFDeviceWorkBuffer* aBuffer) {
  if (!aBuffer) return;
  const TQXWriterStackVar& written = WrittenData();
  if (fill || written.fBrushIsNew) WriteBrush(*aBuffer);
  if (stroke || written.fPenIsNew) WritePen(*aBuffer);
  FPathHasAttr = true;
}

void TQXGenericPSDevice::WriteBrush(TQXPDFDeviceWorkBuffer& buffer) {
  TQXWriterStackVar& written = WrittenData();
  const TQXBushData& brush = DCData().fBrushData;
  const Colour colour = OnPaper(brush.lbColor, DCData().fROP2);
  const Colour ground = HatchGround();
  // Texts change the colour without the brush.
  bool same = written.fBrushData == brush && written.fFillColor == colour && written.fHatchGround == ground;
  if (same && !written.fBrushIsNew) return;

  if (written.fBrushData.lbStyle == qxbs_Image && brush.lbStyle == qxbs_Null)
    PSSelectBrush(buffer, kPlainBrush, 0, 0);
  SelectFill(buffer, colour);
  written.fFillColor = colour;
  written.fHatchGround = ground;
  written.fBrushData = brush;
  written.fBrushIsNew = false;
}

// The pattern of the brush, or the colour.
void TQXGenericPSDevice::SelectFill(TQXPDFDeviceWorkBuffer& buffer, Colour colour) {
  const TQXBushData& brush = DCData().fBrushData;
  if (brush.lbStyle == qxbs_Image && brush.lbHatch > 0) {
    PSSelectBrush(buffer, kImageBrush, brush.lbColor, brush.lbHatch);
  } else if (brush.lbStyle == qxbsHatched) {
    PSSelectBrush(buffer, brush.lbHatch, colour, 0);
  } else {
    // Dots on a white ground look like a lighter colour.
    if (brush.lbStyle == qxbs_Transparent) colour = AdjustBrightness(colour, 100 - brush.lbHatch * 100 / 255);
    buffer.AppendColor(colour, FFillColor, qxsFillColor);
  }
}

void TQXGenericPSDevice::WritePen(TQXPDFDeviceWorkBuffer& buffer) {
  TQXWriterStackVar& written = WrittenData();
  const TQXDCStackVar& state = DCData();
  const TQXPenData& pen = state.fPenData;
  bool isNew = written.fPenIsNew;
  const Colour colour = OnPaper(pen.lcColor, state.fROP2);
  if (isNew || colour != written.fPenColor) {
    buffer.AppendColor(colour, FPenColor, QXSStrokeColor);
    written.fPenColor = colour;
  }
  if (isNew || pen.Width != written.fPenWidth || QuickZoomLevel != 1) {
    buffer.AppendFloatXY(pen.Width);
    buffer.Append("w ");
    written.fPenWidth = pen.Width;
  }
  if (FFigureMode == qxsNoFigure) {
    if (const auto cap = CapOf(state); isNew || cap != written.fPenCap) {
      buffer.Append(cap == 0 ? "1 J " : cap == 1 ? "2 J " : "0 J ");
      written.fPenCap = cap;
    }
    if (isNew || pen.fPenJoin != written.fPenJoin) {
      if (pen.fPenJoin == 1) {
        buffer.AppendFloat(state.fPenMiterLimit);
        buffer.Append(" M 0 j ");
      } else {
        buffer.Append(pen.fPenJoin == 0 ? "10 M 1 j " : "10 M 2 j ");
      }
      written.fPenJoin = pen.fPenJoin;
    }
    PSWriteDash(&buffer);
  }
  written.fPenIsNew = false;
}

void TQXGenericPSDevice::PSWriteDash(TQXPDFDeviceWorkBuffer* aBuffer) {
  if (!aBuffer || FPathStart >= 0) return;  // the dashes of a path are written when it is painted
  TQXDCStackVar& state = DCData();
  TQXWriterStackVar& written = WrittenData();
  TQXPenStyles style = state.fPenData.lbStyle;
  if (style == qxps_Null || FFigureMode != qxsNoFigure) return;

  Dashes computed;
  std::span<const int32_t> dashes = state.fPenUserStyle;
  if (!state.fPenIsUserStyle || dashes.empty()) {
    if (style != qxps_Solid && style != qxps_InsideFrame) {
      int32_t x = 3, y = 0;
      FStack->XYToDeviceNoOffset(x, y);
      computed = DashesOf(static_cast<PenStyle>(style), Round(std::hypot(x, y)), state.fPenData.Width);
    }
    dashes = computed.All();
  }
  // The record's dashes are those in force, but a bold text ends them.
  bool same =
      std::equal(dashes.begin(), dashes.end(), written.fPenUserStyle.begin(), written.fPenUserStyle.end());
  bool certain = dashes.empty() || !written.fPenIsNew;
  if (same && certain && !state.fPenIsNew) return;
  state.fPenIsNew = false;
  written.fPenUserStyle.assign(dashes.begin(), dashes.end());

  int64_t sum = 0;
  for (int32_t length : dashes) sum += std::max(length, 0);
  if (sum == 0) {
    aBuffer->Append("[] 0 d ");
    return;
  }
  const double zoom = std::max(aBuffer->QuickZoomLevel, 1);
  constexpr int32_t kDigits = 3;
  aBuffer->Append("[");
  for (const int32_t& length : dashes) {
    aBuffer->AppendFloats({std::max(length, 0) / zoom}, kDigits);
    if (&length != &dashes.back()) aBuffer->Append(" ");
  }
  aBuffer->Append("] ");
  aBuffer->AppendFloats({static_cast<double>(sum) / zoom}, kDigits);
  aBuffer->Append(" d ");
}

void TQXGenericPSDevice::PSWriteLineStyle() {
  if (FDeviceModesEx.Has(qxSavePenstyleBeforeCliprect) && FPSMode == qxsGraphic) PSWriteDash(FBuffer.get());
}

}  // namespace vexa
