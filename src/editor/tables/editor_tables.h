// The editor's link for tables: finding, building, changing, merging and sorting them, data-bound grids, and
// the clean-up of paragraphs.
#pragma once

#include "editor/objects/editor_objects.h"

namespace vexa {

class EditorTables : public EditorObjects {
 protected:
  using EditorObjects::EditorObjects;
};

}  // namespace vexa
