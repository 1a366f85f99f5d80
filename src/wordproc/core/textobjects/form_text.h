// How a merge field tells that it was the text field of a form, which readers fill in, and is saved as one.
#pragma once

#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

constexpr int kFormText = 0x10000;  // the CParam of its first half, above all signs that fields have there
constexpr size_t kLongestFormName = 65;
constexpr size_t kLongestFormDefault = 255;

inline void MakeFormText(TQXTextObj& opening) {
  opening.Include(qxobjWithinEditable);
  opening.SetCParam(kFormText);
}

// Whether the field is such a text field. One with a name that is too long for other programs is not.
inline bool IsFormText(const TQXTextObj& object) {
  return object.ObjType() == qxobjMergeField && object.CParam() == kFormText &&
         object.Has(qxobjWithinEditable) && object.Name().size() <= kLongestFormName;
}

// What the field shows when its form is emptied.
inline std::u16string DefaultOfFormText(const TQXTextObj& field) {
  return field.Params().size() <= kLongestFormDefault ? field.Params() : std::u16string();
}

}  // namespace vexa
