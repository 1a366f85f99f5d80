// What annotations show on paper: words typed onto a form, stamps, the values of fields.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pdf/input/page_tree_walk.h"
#include "pdf/input/words.h"
#include "platform/graphics/matrix.h"

namespace vexa {

struct InputAppearance {
  std::string form;        // the reference to it
  Matrix place;            // from the space of the form, as its own matrix leaves it, to that of the page
  std::string_view layer;  // as written; empty when it is on none
  // Of one without a form, which is to be drawn in a box of that size in points.
  std::optional<InputWords> words = {};
  double width = 0, height = 0;
  int32_t annotation = 0;  // the number of its object, or 0
};

// Clears the flag when the page has notes that only a reader could draw.
std::vector<InputAppearance> PrintedAppearances(const InputPdf& file, const InputDictionary& fileForm,
                                                const InputPage& page, bool& isWhole);

}  // namespace vexa
