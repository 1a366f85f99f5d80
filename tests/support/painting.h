// The pages of a laid-out document as a PDF and as pixels, straight from the painter.
#pragma once

#include <string>

#include "platform/images/bitmap.h"
#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {

std::string PaintedPdf(TQXRTFEnginePaint& engine, bool tagged = false);
TBitmap PaintedBitmap(TQXRTFEnginePaint& engine, int page = 0, int dotsPerInch = 72,
                      TQXPaintModes modes = {});

}  // namespace vexa
