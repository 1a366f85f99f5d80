// The editor's link for text objects: codes, hyperlinks, bookmarks, style spans, the table of contents,
// footnotes, text boxes, symbols and in-place editors.
#pragma once

#include "editor/commands/editor_commands.h"

namespace vexa {

class EditorObjects : public EditorCommands {
 protected:
  using EditorCommands::EditorCommands;
};

}  // namespace vexa
