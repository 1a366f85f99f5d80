// The layout of a text block as text, for tests and for looking into a fault. Places are device units of the
// page.
//
//   page 2 4961x7016, row kept whole
//     header 0,300 4961x115
//     table 600,600 3750x460
//     cell 600,600 1875x230 repeated
//     643,600 h115 "Name" repeated
//     600,1060 h115 "The text of a line, which may end with a hy-"
//     image 600,1175 300x200
//
// A line of text starts where its first character does. Tabs show as \t, line feeds as \n, objects as @.
#pragma once

#include <string>
#include <vector>

#include "wordproc/core/fwd.h"

namespace vexa {

std::string PrintLayout(TQXRTFDataBlock& block);  // in UTF-8

// Only the texts of the lines that take room, page by page.
std::vector<std::vector<std::string>> LayoutLines(TQXRTFDataBlock& block);

}  // namespace vexa
