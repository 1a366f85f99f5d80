// Colours among the stored properties of an object.
#pragma once

#include "platform/properties/component_stream.h"
#include "wordproc/core/basics/colours.h"

namespace vexa {

// Files hold the number, or a name such as clRed.
inline Colour StoredColour(const StoredComponent& in, std::string_view property, Colour fallback) {
  const StoredProperty* stored = in.Find(property);
  if (!stored) return fallback;
  return stored->number ? static_cast<Colour>(*stored->number) : QXStringToColor(stored->text, fallback);
}

}  // namespace vexa
