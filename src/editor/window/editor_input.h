// The editor's link for what hosts and descendants see of keys, mouse and scroll bars: their settings, their
// events and the virtual steps. The handling itself is a WindowBehaviour of this folder.
#pragma once

#include "editor/printing/editor_printing.h"

namespace vexa {

class EditorInput : public EditorPrinting {
 protected:
  using EditorPrinting::EditorPrinting;
};

}  // namespace vexa
