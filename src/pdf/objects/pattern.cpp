// Tiling patterns: hatches that take the colour of their brush, and pictures.
#include "pdf/device/pdf_device.h"
#include "pdf/objects/colour_space.h"
#include "pdf/objects/text_strings.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

// Of a cell of 100 units. The diagonals of its neighbours reach into the corners.
std::string HatchLines(int32_t style) {
  constexpr const char* kAcross = "0 50 m 100 50 l ";
  constexpr const char* kDown = "50 0 m 50 100 l ";
  constexpr const char* kFalling = "110 -10 m -10 110 l 10 -10 m -10 10 l 110 90 m 90 110 l ";
  constexpr const char* kRising = "-10 -10 m 110 110 l 90 -10 m 110 10 l -10 90 m 10 110 l ";
  std::string lines = "10 w ";
  switch (style) {
    case 0: lines += kAcross; break;
    case 1: lines += kDown; break;
    case 2: lines += kFalling; break;
    case 3: lines += kRising; break;
    case 4: lines.append(kAcross).append(kDown); break;
    default: lines.append(kFalling).append(kRising); break;
  }
  return lines += "S ";
}

}  // namespace

std::unique_ptr<TQXPDFPatternStream> TQXPDFPatternStream::Create(TQXPDFDevice* owner, int32_t BrushStyle,
                                                                 float Matrix) {
  std::unique_ptr<TQXPDFPatternStream> pattern(new TQXPDFPatternStream(owner));
  pattern->WriteStart();
  pattern->FParams = "/PaintType 2/BBox [0 0 100 100]/XStep 100/YStep 100";
  // A cell of 100 units becomes some 7 points.
  std::string scale = PDFFloatToStr(Matrix / 15);
  pattern->FMatrix = "[" + scale + " 0.0 0.0 " + scale + " 0.0 0.0]";
  pattern->RawWrite(HatchLines(BrushStyle));
  return pattern;
}

std::unique_ptr<TQXPDFPatternStream> TQXPDFPatternStream::CreateImg(TQXPDFDevice* owner, int32_t ImageNr) {
  std::unique_ptr<TQXPDFPatternStream> pattern(new TQXPDFPatternStream(owner));
  pattern->WriteStart();
  pattern->FImageNr = ImageNr;
  const TQXPDFStream* image = owner->Resource->XObject(ImageNr);
  pattern->FColored = image && !image->ImgModes.Has(qxPaintImageInBackroundColor);
  pattern->FParams =
      std::string("/PaintType ") + (pattern->FColored ? "1" : "2") + "/BBox [0 0 1 1]/XStep 1/YStep 1";
  // A pixel of the brush is one of the screen.
  constexpr double kPixel = 72.0 / 96;
  pattern->FMatrix = "[" + PDFFloatToStr(image ? image->BoxW * kPixel : 1) + " 0 0 " +
                     PDFFloatToStr(image ? image->BoxH * kPixel : 1) + " 0 0]";
  pattern->RawWrite(owner->ImageResourceName(ImageNr) + " Do");
  return pattern;
}

void TQXPDFPatternStream::WriteEnd() {
  AnyStreamParams = "/Type/Pattern/PatternType " + IntToStr(FPatternType) + "/TilingType 1" + FParams +
                    "/Matrix " + FMatrix;
  if (FImageNr < 1)
    AnyStreamParams += "/Resources << >>";
  else
    AnyStreamParams += "/Resources << /XObject << " + Owner->ImageResourceName(FImageNr) + " " +
                       Owner->ImageReference(FImageNr) + ">> >>";
  TQXPDFStream::WriteEnd();
}

void TQXPDFDevice::PSSelectBrush(TQXPDFDeviceWorkBuffer& aBuffer, int32_t Mode, Colour color, int32_t id) {
  if (Mode == kPlainBrush) return aBuffer.Append("/DeviceRGB cs ");
  // Drawings in fine units have the hatches of the screen. With smaller ones readers would take long.
  constexpr float kSmallest = 0.8F;
  const TQXXFORM& world = FStack->World();
  float scale = std::max(std::hypot(world.eM11, world.eM12) * 1.1F, kSmallest);
  std::string name = Mode == kImageBrush
                         ? "tile" + IntToStr(id)
                         : "winbrush" + IntToStr(Mode) + "_" + IntToStr(Trunc(double(scale) * 1000));
  std::u16string key = FromUtf8(name);
  if (!Resource->FindPattern(key)) {
    auto pattern = Mode == kImageBrush ? TQXPDFPatternStream::CreateImg(this, id)
                                       : TQXPDFPatternStream::Create(this, Mode, scale);
    Resource->FPattern.push_back({key, std::move(pattern)});
  }
  const auto* pattern = static_cast<const TQXPDFPatternStream*>(Resource->FindPattern(key));
  if (pattern->FColored) {
    aBuffer.Append("/Pattern cs /" + name + " scn ");
    return;
  }
  aBuffer.Append("/Brush cs ");
  aBuffer.AppendColor(color, FFillColor, qxsFillColor, " /" + name + " scn ");
}

}  // namespace vexa
