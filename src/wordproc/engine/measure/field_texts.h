// What fields show of the process, and the small formats of their texts.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "platform/graphics/canvas.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// Asked for the text of a calculated field; it sets useIt to give one.
using TQXTextObjectPaintCalcEvent = std::function<void(
    TQXTextObj& object, TParagraph& par, TQXVirtPage* page, int pageNr, TQXRTFDataBlock& textBody,
    std::u16string& resultText, TCanvas* paintCanvas, bool& useIt)>;

// Answers the "PAINT_CALC" fields of all documents that nobody else answers. Set before any work starts.
inline TQXTextObjectPaintCalcEvent QXGlobalPaintCalcHook;

// Notes the time from which the library's up-time counts.
void StartFieldTexts();
inline std::atomic<int> QXEngineCount{0};  // of all painting engines ever made

// "1200mms", "59s", "4m10s", "5h0m3s".
std::u16string DurationText(uint64_t milliseconds);
// Puts the object's name, source, style name and parameters in place of the first %N, %S, %Y and %P.
std::u16string LabelText(std::u16string_view pattern, const TQXTextObj& object);

}  // namespace vexa
