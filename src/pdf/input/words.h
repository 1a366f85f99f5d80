// What a note or a field of a form says without a drawing of its own. Readers make one:
//
//   <</Subtype/FreeText/Rect[50 700 250 720]/DA(/Helv 12 Tf 1 0 0 rg)/Contents(Paid)>>
//   <</Subtype/Widget/FT/Tx/Q 2/V(4,711)/Parent 7 0 R>>            the parent may say all but the place
#pragma once

#include <optional>
#include <string>

#include "pdf/input/input_pdf.h"
#include "platform/graphics/colours.h"

namespace vexa {

struct InputWords {
  std::u16string text;
  int32_t size = 0;  // of the font, in points; 0: as it fits
  Colour colour = 0, background = kNoColour, border = kNoColour;
  int32_t align = 0;  // 0 left, 1 centre, 2 right
  bool multiLine = false;
};

// What the fields of the file have in common: "<</NeedAppearances true/DA(/Helv 0 Tf 0 g)/Fields[7 0 R]>>".
InputDictionary FormOf(const InputPdf& file);
std::optional<InputWords> WordsOfAnnotation(const InputPdf& file, const InputDictionary& fileForm,
                                            const InputDictionary& annotation);

}  // namespace vexa
