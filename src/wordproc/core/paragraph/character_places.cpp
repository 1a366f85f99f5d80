#include "wordproc/core/paragraph/character_places.h"

#include <algorithm>

#include "platform/fonts/bidi.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

// Some readers make fields of dashes and emoji. Between letters they count as the characters that they show.
char32_t CharacterOfField(const TQXTextObj& object, char32_t usual) {
  constexpr int kFirstSymbol = 0x2000;  // below it stand the codes of symbol fonts
  if (object.ObjType() != qxobjTextObject) return usual;
  if (object.NameIs(u"UNICODEC")) return static_cast<char16_t>(object.CParam());
  if (!object.NameIs(u"SYMBOL")) return usual;
  const std::u16string source = object.Source();
  const int code = StrToIntDef(source.substr(source.rfind(u' ') + 1), 0);
  return code >= kFirstSymbol ? static_cast<char32_t>(code) : usual;
}

int PlaceBothDirections(const TParagraph& par, int first, std::vector<CharacterPlace>& places) {
  Characters characters(par.CharItem().substr(first, places.size()));
  for (size_t i = 0; par.HasObjects() && i < characters.text.size(); ++i)
    if (const TQXTextObj* object = par.GetObjectRef(first + static_cast<int>(characters.units[i])))
      characters.text[i] = CharacterOfField(*object, characters.text[i]);
  const BidiLevels bidi(characters.text, RunsRightToLeft(par));
  for (size_t i = 0; i < bidi.levels.size(); ++i)
    for (uint32_t unit = characters.units[i]; unit < characters.units[i + 1]; ++unit)
      places[unit].level = bidi.levels[i];

  std::vector<CharacterPlace*> order;
  for (CharacterPlace& place : places) order.push_back(&place);
  OrderByLevels(order, std::ranges::max(bidi.levels),
                [](const CharacterPlace* place) { return place->level; });

  int x = places.front().x;
  if (RunsRightToLeft(par))  // blanks at the end hang out on the left
    for (size_t i = places.size(); i-- > 0 && HangsAtLineEnd(par, first + static_cast<int>(i));)
      x -= places[i].advance;
  for (CharacterPlace* place : order) x = (place->x = x) + place->advance;
  return x;
}

}  // namespace

int PlaceCharacters(const TParagraph& par, int first, int end, int x, std::vector<CharacterPlace>& places) {
  const std::span<const TQXCharPos> measures = par.CharPos();
  places.resize(end - first);
  for (int pos = first; pos < end; ++pos) {
    x += measures[pos].xoff;
    places[pos - first] = {x, pos + 1 < end ? measures[pos + 1].xoff : measures[pos].width, 0};
  }
  if (places.empty()) return x;
  return par.Has(qxstHasArabicText) ? PlaceBothDirections(par, first, places) : x + places.back().advance;
}

}  // namespace vexa
