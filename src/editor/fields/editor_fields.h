// The editor's link for merge fields and edit fields, mail merge and tokens.
#pragma once

#include "editor/tables/editor_tables.h"

namespace vexa {

class EditorFields : public EditorTables {
 protected:
  using EditorTables::EditorTables;
};

}  // namespace vexa
