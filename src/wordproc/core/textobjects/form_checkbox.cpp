// The state of a FORMCHECKBOX field is a word in its parameters.
#include "platform/text/unicode.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

struct CheckboxWords {
  std::u16string_view checked, unchecked;
};
// The last pair is for a field that uses none of them yet.
constexpr CheckboxWords kCheckboxWords[] = {
    {u"on", u"off"}, {u"yes", u"no"}, {u"T", u"F"}, {u"1", u"0"}, {u"true", u"false"}};

const CheckboxWords& WordsOfCheckbox(const TQXTextObj* object) {
  if (!object || !object->IsFORMCHECKBOX()) throw Error("Object is not FORMCHECKBOX!");
  for (const CheckboxWords& words : kCheckboxWords)
    if (SameText(object->Params(), words.checked) || SameText(object->Params(), words.unchecked))
      return words;
  return kCheckboxWords[std::size(kCheckboxWords) - 1];
}

}  // namespace

bool QXGetFormCheckboxValue(const TQXTextObj* object, bool quiet) {
  if (quiet && !(object && object->IsFORMCHECKBOX())) return false;
  const CheckboxWords& words = WordsOfCheckbox(object);
  return SameText(object->Params(), words.checked);
}

void QXSetFormCheckboxValue(TQXTextObj* object, bool checked) {
  const CheckboxWords& words = WordsOfCheckbox(object);
  object->SetParams(checked ? words.checked : words.unchecked);
}

}  // namespace vexa
