// The pictures of the editor's own shapes of the mouse pointer.
#pragma once

#include "platform/windows/window.h"

namespace vexa {

void AddEditorPointers(Window& window);

}  // namespace vexa
