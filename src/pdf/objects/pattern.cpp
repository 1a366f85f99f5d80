#include "pdf/objects/pattern.h"

#include "pdf/objects/pdf_file.h"
#include "pdf/objects/text_strings.h"
#include "platform/graphics/device_state.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

// Of a cell of 100 units. The diagonals of its neighbours reach into the corners.
std::string HatchLines(int32_t style) {
  constexpr const char* kAcross = "-10 50 m 110 50 l ";
  constexpr const char* kDown = "50 -10 m 50 110 l ";
  constexpr const char* kFalling = "110 -10 m -10 110 l 10 -10 m -10 10 l 110 90 m 90 110 l ";
  constexpr const char* kRising = "-10 -10 m 110 110 l 90 -10 m 110 10 l -10 90 m 10 110 l ";
  std::string lines = "10 w ";
  switch (static_cast<Hatch>(style)) {
    case Hatch::Horizontal: lines += kAcross; break;
    case Hatch::Vertical: lines += kDown; break;
    case Hatch::ForwardDiagonal: lines += kFalling; break;
    case Hatch::BackwardDiagonal: lines += kRising; break;
    case Hatch::Cross: lines.append(kAcross).append(kDown); break;
    default: lines.append(kFalling).append(kRising); break;
  }
  return lines += "S ";
}

}  // namespace

std::unique_ptr<TQXPDFPatternStream> TQXPDFPatternStream::Create(TQXPDFFile* owner, int32_t BrushStyle,
                                                                 float Matrix, std::string_view colours) {
  std::unique_ptr<TQXPDFPatternStream> pattern(new TQXPDFPatternStream(owner));
  pattern->WriteStart();
  pattern->FColored = !colours.empty();
  // A ground reaches below its neighbours, or readers show the page between them.
  pattern->FParams =
      pattern->FColored ? "/PaintType 1/BBox [-5 -5 105 105]" : "/PaintType 2/BBox [0 0 100 100]";
  pattern->FParams += "/XStep 100/YStep 100";
  // A cell of 100 units becomes some 7 points.
  std::string scale = PDFFloatToStr(Matrix / 15);
  pattern->FMatrix = "[" + scale + " 0.0 0.0 " + scale + " 0.0 0.0]";
  if (pattern->FColored) pattern->RawWrite(std::string(colours) + "-10 -10 120 120 re f ");
  pattern->RawWrite(HatchLines(BrushStyle));
  return pattern;
}

std::unique_ptr<TQXPDFPatternStream> TQXPDFPatternStream::CreateImg(TQXPDFFile* owner, int32_t ImageNr) {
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

}  // namespace vexa
