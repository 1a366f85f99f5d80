// The pages of an input file in their order, each with what it inherits.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdf/input/input_pdf.h"
#include "platform/graphics/matrix.h"

namespace vexa {

// What a page may leave to the nodes above it. Boxes have their corners in order.
struct InputPageAttributes {
  std::string resources;  // as written: a dictionary or a reference
  std::optional<RectF> mediaBox, cropBox;
  int32_t rotate = 0;  // 0, 90, 180 or 270
};

struct InputPage {
  int32_t number = 0, generation = 0;
  InputDictionary entries;
  InputPageAttributes attributes;  // complete

  const RectF& Box() const { return *attributes.mediaBox; }
  double Width() const { return Box().right - Box().left; }
  double Height() const { return Box().top - Box().bottom; }
  bool OnItsSide() const { return attributes.rotate % 180 != 0; }
  double ShownWidth() const { return OnItsSide() ? Height() : Width(); }
  double ShownHeight() const { return OnItsSide() ? Width() : Height(); }
};

std::optional<RectF> ReadBox(const InputPdf& file, const InputValue& value);  // its corners in order
std::vector<InputPage> ReadPages(InputPdf& file);

}  // namespace vexa
