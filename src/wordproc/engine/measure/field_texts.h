// What fields show of the process, and the small formats of their texts.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "platform/canvas/canvas.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/textobjects/text_object_types.h"
#include "wordproc/engine/base/object_measures.h"

namespace vexa {

// The objects that qxfCodeObjectAsXMLTags shows as tags.
constexpr TQXTextObjTypes kCodeTagTypes{qxobjCode, qxobjCondition};

class TQXRTFEnginePaint;

// Asked for the text of a calculated field; it sets useIt to give one.
using TQXTextObjectPaintCalcEvent = std::function<void(
    TQXTextObj& object, TParagraph& par, TQXVirtPage* page, int pageNr, TQXRTFDataBlock& textBody,
    std::u16string& resultText, TCanvas* paintCanvas, bool& useIt)>;

// Answers the "PAINT_CALC" fields of all documents that nobody else answers. Set before any work starts.
inline auto& QXGlobalPaintCalcHook = *new TQXTextObjectPaintCalcEvent;

// Notes the time from which the library's up-time counts.
void StartFieldTexts();
inline std::atomic<int> QXEngineCount{0};  // of all painting engines ever made

// "1200mms", "59s", "4m10s", "5h0m3s".
std::u16string DurationText(uint64_t milliseconds);
// Puts the object's name, source, style name and parameters in place of the first %N, %S, %Y and %P.
std::u16string LabelText(std::u16string_view pattern, const TQXTextObj& object);

// In place of its value. A name that is too long is cut, and ends with a dot.
std::u16string ShownFieldName(const TQXRTFEnginePaint& engine, const TQXTextObj& field);

// Whether a formula gives the field its text.
bool IsCalculated(const TQXTextObj& field);
// Whether it shows how many pages there are, or that there is a next one.
bool CountsPages(const TQXTextObj& field);

struct FieldText {
  std::u16string text = {};
  std::u16string font = {};  // in place of that of the text around it
  float size = 0;            // points; likewise when above 0
  bool calculated = false;   // an event gave the text
  bool fromParams = false;   // the object's parameters hold a value of which the text is only a picture
};

// What a field shows, by its name.
FieldText EvaluateField(TQXRTFEnginePaint& engine, const MeasureObjectQuery& query, TQXTextObj& field);

}  // namespace vexa
