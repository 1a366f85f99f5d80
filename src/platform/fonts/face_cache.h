// Faces that are open, each once and for the life of the process. Any thread may call.
#pragma once

#include "platform/fonts/face.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/fonts/symbol_codes.h"

namespace vexa {

// nullptr when the file is gone or damaged.
const Face* OpenFace(const InstalledFace& installed);
// A face made for one of the 8-bit symbol fonts; nullptr when nothing installed has its signs.
const Face* OpenSymbolFace(const SymbolFont& font);
// The face without a font behind it.
const Face& EmptyFace();

}  // namespace vexa
