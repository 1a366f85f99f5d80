// The editor's link for printing and the list of papers.
#pragma once

#include "editor/clipboard/editor_clipboard.h"

namespace vexa {

class EditorPrinting : public EditorClipboard {
 protected:
  using EditorClipboard::EditorClipboard;
};

}  // namespace vexa
