#include "wordproc/core/textobjects/shown_text.h"

#include "wordproc/core/basics/characters.h"
#include "wordproc/core/basics/field_words.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

constexpr size_t kLongestInstruction = 250;

std::u16string TextShownBy(const TQXTextObj& object) {
  if (object.ObjType() == qxobjReference) return object.StoredSource();
  if (object.ObjType() != qxobjTextObject) return {};
  if (object.IsFORMCHECKBOX()) return QXGetFormCheckboxValue(&object) ? u"\u2612" : u"\u2610";
  if (object.NameIs(u"UNICODEC")) return {static_cast<char16_t>(object.CParam())};
  if (object.NameIs(u"SYMBOL")) {
    const TQXWordCommands words(object.Source());
    const std::u16string symbol = words.GetSymbol();
    return (symbol.size() == 1 ? QXCodePointToString(SymbolCharacters(words.GetValue(u"f")).Of(symbol[0]))
                               : symbol) +
           TQXWordCommands::GetSymbolModifier(object.CParam(), object.Extra(), false);
  }
  return object.Params().substr(0, object.Params().find(u"@@HINT@@"));  // what is to be filled in
}

std::u16string SignsOfText::Of(char16_t c, const TParagraph& par, int pos) {
  const TQXRTFProps& props = *par.RTFProps();
  const std::optional<int> own = props.Attributes().GetCharAttr(par.CharAttr(pos)).Get(attr::CharFont);
  const int font = own ? *own : par.AGetDefInherited(attr::CharFont, -1);
  if (font != std::exchange(font_, font)) signs_ = SymbolCharacters(font < 0 ? u"" : props.GetFontName(font));
  const char32_t sign = signs_.Of(c);
  return sign == c ? std::u16string(1, c) : QXCodePointToString(sign);
}

std::u16string InstructionOf(const TQXTextObj& field) {
  return field.StoredSource().substr(0, kLongestInstruction);
}

bool HasLongInstruction(const TQXTextObj& field) {
  return field.StoredSource().size() > kLongestInstruction;
}

}  // namespace vexa
