// Prints a text control of the host on as many pages as it needs.
#pragma once

#include "pdf/api/environment.h"

namespace vexa {

struct RichEditPage {
  double width, height, left, top, right, bottom;  // inches
};

RichEditPage HalfInchMargins(const TVEXA_Enviroment& environment);
void PrintRichEdit(TVEXA_Enviroment& environment, const VEXA_RichEdit* control, const RichEditPage& page);

}  // namespace vexa
