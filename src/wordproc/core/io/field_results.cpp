#include "wordproc/core/io/field_results.h"

#include "platform/runtime/blanks.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/textobjects/nested_fields.h"
#include "wordproc/core/textobjects/page_formulas.h"
#include "wordproc/core/textobjects/shown_text.h"

namespace vexa {
namespace {

bool IsFilledHere(const TQXTextObj& field) {
  return field.ObjType() == qxobjReference || FillerOf(field.Name()) != FilledBy::Others ||
         field.Name().starts_with(u'=') || IsPageFormula(InstructionWithFields(field));
}

bool IsBookmark(const TQXTextObj* object) {
  return object && object->ObjType() == qxobjBookmark;
}

// A dash, bullet or emoji, which stands in a text as an object.
bool IsSign(const TQXTextObj& object) {
  return object.ObjType() == qxobjTextObject && (object.NameIs(u"SYMBOL") || object.NameIs(u"UNICODEC"));
}

}  // namespace

bool TakeResult(TQXTextObj& field, int position, const TParagraph* lastPar, bool isOurFile) {
  constexpr size_t kLongestOfOurs = 60, kLongestWord = 40;
  TParagraph& par = *field.ParentPar();
  if (&par != lastPar) return false;
  const bool isEntry = IsEntryField(field);
  std::u16string result;
  bool hasOneLook = true;
  uint32_t look = 0;
  for (int pos = position + 1; pos < par.CharCount(); ++pos) {
    const TQXTextObj* inner = par.GetObjectRef(pos);
    if (IsBookmark(inner)) continue;
    const std::u16string text =
        inner && isOurFile && IsSign(*inner) ? TextShownBy(*inner) : std::u16string(1, par.CharItem(pos));
    if (text.empty() || (text[0] < u' ' && !(isEntry && text == u"\n"))) return false;
    if (result.empty()) look = CharAttrIndex(par.CharAttr(pos));
    hasOneLook &= CharAttrIndex(par.CharAttr(pos)) == look;
    if (par.CharAttr(pos) & kCharHyphen) result += kSoftHyphen;
    result += text;
  }
  if (result.empty()) return true;
  if (result.size() > kLongestOfOurs && !isEntry) return false;
  // What REF shows grows when a letter is merged.
  const bool isWord = hasOneLook && result.size() <= kLongestWord && !field.NameIs(u"REF") &&
                      Trim(std::u16string_view(result)).find(u' ') == std::u16string_view::npos;
  if (!isOurFile && !isWord && !IsFilledHere(field)) return false;

  field.ObjType() == qxobjReference ? field.SetSource(result) : field.SetParams(result);
  par.SetCharAttr(position, look);
  for (int pos = par.CharCount(); --pos > position;)
    if (!IsBookmark(par.GetObjectRef(pos))) par.DeleteChars(pos, 1);
  return true;
}

std::u16string WithBookmarkFirst(std::u16string_view field, std::u16string_view arguments) {
  if (!HasTrait(field, FieldTrait::NamesBookmark) || !Trim(arguments).starts_with(u'\\'))
    return std::u16string(arguments);
  arguments = Trim(arguments);
  size_t bookmark = 0;
  while (bookmark < arguments.size() && arguments[bookmark] == u'\\')
    bookmark = std::min(arguments.find_first_not_of(u' ', arguments.find(u' ', bookmark)), arguments.size());
  return std::u16string(arguments.substr(bookmark)) + u' ' +
         std::u16string(Trim(arguments.substr(0, bookmark)));
}

std::u16string InstructionOfField(const TQXTextObj& field) {
  const std::u16string &name = field.Name(), &source = field.StoredSource();
  if (source.empty()) return name;
  const bool isOneArgument = !field.IsFromHost() && HasTrait(name, FieldTrait::OneArgument) &&
                             source.find_first_of(u"\"\\") == source.npos;
  return name + u' ' + (isOneArgument && source.find(u' ') != source.npos ? u'"' + source + u'"' : source);
}

}  // namespace vexa
