// The editor's link for cut, copy and paste, the format brush and the list of fonts.
#pragma once

#include "editor/fields/editor_fields.h"

namespace vexa {

class EditorClipboard : public EditorFields {
 protected:
  using EditorFields::EditorFields;
};

}  // namespace vexa
