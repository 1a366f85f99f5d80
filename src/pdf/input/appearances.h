// What annotations show on paper: words typed onto a form, stamps, the values of fields.
#pragma once

#include <string_view>
#include <vector>

#include "pdf/input/page_tree_walk.h"
#include "platform/graphics/matrix.h"

namespace vexa {

struct InputAppearance {
  std::string_view form;   // the reference to it
  Matrix place;            // from the space of the form, as its own matrix leaves it, to that of the page
  std::string_view layer;  // as written; empty when it is on none
};

// Clears the flag when the page has notes that only a reader could draw.
std::vector<InputAppearance> PrintedAppearances(const InputPdf& file, const InputPage& page, bool& isWhole);

}  // namespace vexa
