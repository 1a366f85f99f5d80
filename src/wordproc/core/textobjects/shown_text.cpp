#include "wordproc/core/textobjects/shown_text.h"

#include "wordproc/core/basics/field_words.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

constexpr size_t kLongestInstruction = 250;

std::u16string TextShownBy(const TQXTextObj& object) {
  if (object.ObjType() == qxobjReference) return object.StoredSource();
  if (object.ObjType() != qxobjTextObject || object.IsFORMCHECKBOX()) return {};
  if (object.NameIs(u"UNICODEC")) return {static_cast<char16_t>(object.CParam())};
  if (object.NameIs(u"SYMBOL"))
    return TQXWordCommands(object.Source()).GetSymbol() +
           TQXWordCommands::GetSymbolModifier(object.CParam(), object.Extra(), false);
  return object.Params().substr(0, object.Params().find(u"@@HINT@@"));  // what is to be filled in
}

std::u16string InstructionOf(const TQXTextObj& field) {
  return field.StoredSource().substr(0, kLongestInstruction);
}

bool HasLongInstruction(const TQXTextObj& field) {
  return field.StoredSource().size() > kLongestInstruction;
}

}  // namespace vexa
