// A paragraph object as an attribute interface.
#include "host/paragraph/par_interface.h"
#include "host/references/host_values.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {

// Each word of the text, and that of its end, is changed by itself and keeps its flags.
void TQXParStyleInterface::ChangeCharacters(const std::function<void(TQXStoredCharAttrInterface&)>& change) {
  // The look is loaded with the index alone, edited by the callback, and read back as the index of
  // the edited look. Most setters of this class reach the characters through here, so the callback
  // must depend on nothing but the look it is given.
  ChangeTexts([&](TParagraph& par) {
    TQXStoredCharAttrInterface look(par.RTFProps());
    auto changed = [&](uint32_t word) {
      look.SetCharAttr(word & kCharAttrIndexMask);
      change(look);
      return look.CharAttr();
    };
    par.SetLoadedCharAttr(changed(par.LoadedCharAttr()));
    // Without attribute words of its own the text has nothing more to change; the word of the end
    // is already done.
    if (!par.NeedAttr()) return;
    std::optional<uint32_t> last;
    uint32_t index = 0;
    for (uint32_t& word : par.CharAttr()) {
      // Equal neighbours share one lookup: for the words 5, 5, 7 the callback runs for the first 5
      // and for 7. The old word has to be kept in last before it is overwritten, or the comparison
      // would see the new one. An empty last makes the first word count as new, even if it is 0.
      if (last != word) index = changed(word);
      last = word;
      word = WithCharAttrIndex(word, index);
    }
  });
}

uint32_t TQXParStyleInterface::CharAttr() const {
  const TParagraph* par = ProcessChars();
  return par ? par->LoadedCharAttr() : 0;
}

void TQXParStyleInterface::SetCharAttr(uint32_t word) {
  // The host's word is translated for each paragraph with the properties of that paragraph's look.
  ChangeCharacters(
      [&](auto& look) { look.SetCharAttr(HostAttrIndex(*look.RTFProps(), static_cast<int32_t>(word))); });
}

// What was set for the text reads back from the word of its end.
std::optional<int> TQXParStyleInterface::GetIntValue(int code) const {
  const TQXTextStyle* dest = Dest();
  if (!dest) return std::nullopt;
  // A value set on the destination itself wins. Only when it has none, and the code means
  // characters, is the look of the end asked.
  const std::optional<int> own = dest->AGet(HostAttrCode(code));
  return own || !MeansCharacters(code) ? own
                                       : dest->RTFProps()->Attributes().GetCharAttr(CharAttr()).Get(code);
}

void TQXParStyleInterface::SetIntValue(int code, int value) {
  // For a character code a negative value means "not set" and removes the attribute; other codes
  // store negative values as they are.
  if (value < 0 && IsCharAttrCode(code))
    ADel(HostAttrCode(code));
  else
    ASet(HostAttrCode(code), value);
}

void TQXParStyleInterface::DelIntValue(int code) {
  ADel(HostAttrCode(code));
}

void TQXParStyleInterface::SetCharStyles(int mask, int on) {
  // The destination takes the pair as two attributes: the mask tells which styles are decided, the
  // other which of those are on. Mask 3 with on 1 decides two styles and switches the second off.
  if (ProcessChars()) return ChangeCharacters([&](auto& look) { look.SetCharStyles(mask, on); });
  ChangeStyles([&](TQXTextStyle& style) {
    style.ASet(attr::CharStyleMask, mask);
    style.ASet(attr::CharStyleON, on);
  });
}

void TQXParStyleInterface::Clear() {
  // Both steps are needed for a paragraph, since character values can stand in the words of its
  // text and also among its own attributes.
  if (ProcessChars()) ChangeCharacters([](auto& look) { look.Clear(); });
  ChangeStyles([](TQXTextStyle& style) { style.ADelAllFromTo(1, attr::kLastChar); });
}

void TQXParStyleInterface::IncludeStyles(WrtStyle styles) {
  if (ProcessChars())
    ChangeCharacters([&](auto& look) { look.IncludeStyles(styles); });
  else
    TQXAbstractCharAttrInterface::IncludeStyles(styles);
}

void TQXParStyleInterface::ExcludeStyles(WrtStyle styles) {
  if (ProcessChars())
    ChangeCharacters([&](auto& look) { look.ExcludeStyles(styles); });
  else
    TQXAbstractCharAttrInterface::ExcludeStyles(styles);
}

// Goes past the test for character codes, so that even such a code lands on the style or paragraph
// itself.
void TQXParStyleInterface::SetOwn(uint8_t code, int value) {
  ChangeStyles([&](TQXTextStyle& style) { style.ASet(code, value); });
}

void TQXParStyleInterface::ASet(uint8_t code, int value) {
  if (MeansCharacters(code))
    ChangeCharacters([&](auto& look) { look.SetIntValue(code, value); });
  else
    SetOwn(code, value);
}

void TQXParStyleInterface::ADel(uint8_t code) {
  if (MeansCharacters(code))
    ChangeCharacters([&](auto& look) { look.DelIntValue(code); });
  else
    ChangeStyles([&](TQXTextStyle& style) { style.ADel(code); });
}

void TQXParStyleInterface::AInc(uint8_t code, int offset, int minValue) {
  if (!MeansCharacters(code))
    return ChangeStyles([&](TQXTextStyle& style) { style.AInc(code, offset, minValue); });
  // The limit holds for each look by itself: 10 with offset -4 and minimum 8 becomes 8. A look
  // without a value gets the minimum, and the offset is not added.
  ChangeCharacters([&](auto& look) {
    const std::optional<int> old = look.GetIntValue(code);
    look.SetIntValue(code, old ? std::max(*old + offset, minValue) : minValue);
  });
}

void TQXParStyleInterface::ASetColor(uint8_t code, Colour colour) {
  const int index = QXStoredColour(RTFProps(), code, colour);
  // A negative index can't be stored as a colour, so the attribute is removed.
  if (index < 0)
    ADel(code);
  else
    ASet(code, index);
}

void TQXParStyleInterface::ASetAdd(uint8_t code, uint32_t bits) {
  if (!MeansCharacters(code)) return ChangeStyles([&](TQXTextStyle& style) { style.ASetAdd(code, bits); });
  // The bits are joined to what each look already has: 5 with bits 2 gives 7, and ASetDel with the
  // same bits leads back to 5.
  ChangeCharacters([&](auto& look) { look.SetIntValue(code, look.CA().Value(code) | bits); });
}

void TQXParStyleInterface::ASetDel(uint8_t code, uint32_t bits) {
  if (!MeansCharacters(code)) return ChangeStyles([&](TQXTextStyle& style) { style.ASetDel(code, bits); });
  ChangeCharacters([&](auto& look) { look.SetIntValue(code, look.CA().Value(code) & ~bits); });
}

void TQXParStyleInterface::ASetNeutral(uint8_t code, int value) {
  // Zero is not stored but removed, so a later read finds no own value instead of a defined 0.
  if (value == 0)
    ADel(code);
  else
    ASet(code, value);
}

// ---- The base style ----

int TQXParStyleInterface::GetStyle() const {
  const TQXTextStyle* dest = Dest();
  return dest ? dest->Style() : 0;
}

std::optional<int> TQXParStyleInterface::AGetBaseStyle() const {
  return GetStyle() != 0 ? std::optional(GetStyle()) : std::nullopt;
}

void TQXParStyleInterface::ASetBaseStyle(int styleNr) {
  ChangeStyles([&](TQXTextStyle& style) {
    // The number is looked up in the sheet of the style being changed; one that is unknown there
    // changes nothing.
    if (style.RTFProps()->ParStyles().GetStyle(styleNr)) style.ASetBaseStyle(styleNr);
  });
}

void TQXParStyleInterface::SetStyle(int styleNr, StyleClearing clearing) {
  ChangeStyles([&](TQXTextStyle& style) {
    if (style.RTFProps()->ParStyles().GetStyle(styleNr)) style.SetStyle(styleNr, clearing);
  });
}

// ---- Tab stops ----

int TQXParStyleInterface::TabstopCount() const {
  const TQXTextStyle* dest = Dest();
  return dest ? dest->TabstopCount() : 0;
}

TabStop TQXParStyleInterface::TabstopGet(int nr) const {
  const TQXTextStyle* dest = Dest();
  return dest ? dest->TabstopGet(nr) : TabStop{};
}

bool TQXParStyleInterface::TabstopAdd(int position, TTabKind kind, TTabFill fill, int colorNr) {
  bool added = false;
  // True as soon as one destination took the tab stop. The |= still calls TabstopAdd for the
  // others, which a short-circuit || would skip.
  ChangeStyles([&](TQXTextStyle& style) { added |= style.TabstopAdd(position, kind, fill, colorNr); });
  return added;
}

bool TQXParStyleInterface::TabstopDelete(int position) {
  bool deleted = false;
  ChangeStyles([&](TQXTextStyle& style) { deleted |= style.TabstopDelete(position); });
  return deleted;
}

void TQXParStyleInterface::TabstopMove(int from, int to) {
  ChangeStyles([&](TQXTextStyle& style) { style.TabstopMove(from, to); });
}

void TQXParStyleInterface::TabstopClear() {
  ChangeStyles(&TQXTextStyle::TabstopClear);
}

}  // namespace vexa
