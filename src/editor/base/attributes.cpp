// Single attributes of the selection or of the cursor's paragraph, and the numbers that attributes hold.
#include "editor/editor.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {

TQXStoredCharAttrInterface& EditorOptions::AttrHelper() const {
  return RTFProps()->AttrHelper();
}

TQXSelectedTextAttrInterface& EditorOptions::AttrToChange() {
  SaveChanging();
  return IsSelected() ? SelectedTextAttr() : WritingAttr();
}

std::optional<int> EditorOptions::AGet(uint8_t code) const {
  if (!IsSelected()) return WritingAttr().AGet(code);
  if (const std::optional<int> value = SelectedTextAttr().AGet(code)) return value;
  const TParagraph* par = TextCursor()->ActiveParagraph();
  return par ? par->AGetInherited(code) : std::nullopt;
}

void EditorOptions::ASet(uint8_t code, int value) {
  AttrToChange().ASet(code, value);
}

void EditorOptions::ADel(uint8_t code) {
  AttrToChange().ADel(code);
}

void EditorOptions::ASetAdd(uint8_t code, uint32_t bits) {
  AttrToChange().ASetAdd(code, bits);
}

void EditorOptions::ASetDel(uint8_t code, uint32_t bits) {
  AttrToChange().ASetDel(code, bits);
}

bool EditorOptions::TabstopAdd(int twips, TTabKind kind, TTabFill fill, int colorNr) {
  return AttrToChange().TabstopAdd(twips, kind, fill, colorNr);
}

bool EditorOptions::TabstopDelete(int twips) {
  return AttrToChange().TabstopDelete(twips);
}

void EditorOptions::TabstopClear() {
  AttrToChange().TabstopClear();
}

bool EditorOptions::AHasStyleDef(uint8_t code) const {
  const TParagraph* par = TextCursor()->ActiveParagraph();
  const TQXTextStyle* style = par && !IsSelected() ? par->ABaseStyle() : nullptr;
  return style && (style->AGetInherited(code) ||
                   (code == attr::LineHeight && style->AGetInherited(attr::SpaceBetween)));
}

int EditorOptions::GetFontNr(std::u16string_view name) {
  return RTFProps()->AddFontName(name);
}

std::u16string EditorOptions::GetFontName(int nr) const {
  return RTFProps()->GetFontName(nr);
}

int EditorOptions::GetStyleNrForName(std::u16string_view name) const {
  const TQXRTFStyleElement* style = RTFProps()->ParStyles().FindFor(RTFData()->DocumentBit(), name);
  return style ? style->ID() : 0;
}

std::u16string EditorOptions::GetStyleNameForNr(int nr) const {
  return RTFProps()->ParStyles().GetStyleName(nr);
}

int EditorOptions::GetColorNr(Colour colour) {
  return RTFProps()->AddColor(colour);
}

Colour EditorOptions::NrToColor(int index) const {
  return RTFProps()->GetColorTable(index);
}

void EditorOptions::SetTextColor(int index, Colour colour) {
  RTFProps()->SetColorTable(index, colour);
}

int EditorOptions::TextColorCount() const {
  return RTFProps()->ColorTableCount();
}

}  // namespace vexa
