// What writers tell other programs of a field, so that these show the same.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "platform/properties/string_list.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

// Other programs take an argument of several words only in quotation marks.
std::u16string InstructionOfField(const TQXTextObj& field);

// Whether the field is a box that readers of the PDF type into. All that it shows is its value, however long,
// and its IParam is its width.
inline bool IsEntryField(const TQXTextObj& field) {
  return field.ObjType() == qxobjTextObject && field.Name() == u"FORMEDITFIELD";
}

struct DropDown {
  std::vector<std::u16string> entries;
  int chosen = 0;
};

// The field of a list to choose from has the list in its extra lines. What the field shows is always among
// the entries, since other programs show nothing else.
inline DropDown DropDownOf(const TQXTextObj& field) {
  DropDown list;
  for (int i = 0; field.Extra() && i < field.Extra()->Count(); ++i)
    list.entries.push_back(field.Extra()->Line(i));
  auto shown = std::ranges::find(list.entries, field.Params());
  if (shown == list.entries.end()) shown = list.entries.insert(shown, field.Params());
  list.chosen = static_cast<int>(shown - list.entries.begin());
  return list;
}

}  // namespace vexa
