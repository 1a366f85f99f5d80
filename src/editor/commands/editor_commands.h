// The editor's link for commands on running text: moves of the cursor, coordinates, the text at the cursor,
// counting, undo, spelling, highlighters, search and replace, and linked editors.
#pragma once

#include "editor/view/editor_view.h"

namespace vexa {

class EditorCommands : public EditorView {
 protected:
  using EditorView::EditorView;
};

}  // namespace vexa
