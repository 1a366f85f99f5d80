#include "wordproc/core/interfaces/attr_emulator.h"

#include "platform/runtime/numbers.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/interfaces/cursor_attr.h"

namespace vexa {

TQXCursorCharAttrInterface& TQXTAttrEmulator::Ex() const {
  return cursor_.CurrentCharAttr();
}

void TQXTAttrEmulator::BeginUpdate() {
  Ex().BeginUpdate();
}

void TQXTAttrEmulator::EndUpdate() {
  Ex().EndUpdate();
}

bool TQXTAttrEmulator::IsObject() const {
  return GetObject() != nullptr;
}

TQXTextObj* TQXTAttrEmulator::GetObject() const {
  return cursor_.ObjAtCP();
}

int TQXTAttrEmulator::Tag() const {
  const TextPlace caret = cursor_.Place();
  return caret ? caret.par->GetObjectIndex(caret.pos) : 0;
}

void TQXTAttrEmulator::SetTag(int tag) {
  const TextPlace caret = cursor_.Place();
  if (caret && caret.par->InText(caret.pos)) caret.par->SetObjectIndex(caret.pos, tag);
}

int TQXTAttrEmulator::Font() const {
  return Ex().GetFont().value_or(0);
}

void TQXTAttrEmulator::SetFont(int fontNr) {
  Ex().SetFont(fontNr);
}

std::u16string TQXTAttrEmulator::FontName() const {
  return Ex().GetFontName().value_or(u"");
}

void TQXTAttrEmulator::SetFontName(std::u16string_view name) {
  Ex().SetFontName(name);
}

int TQXTAttrEmulator::CharSet() const {
  return Ex().GetFontCharset().value_or(0);
}

void TQXTAttrEmulator::SetCharSet(int charset) {
  Ex().SetFontCharSet(charset);
}

int TQXTAttrEmulator::Size() const {
  return Round(Ex().GetFontSize().value_or(0));
}

void TQXTAttrEmulator::SetSize(int points) {
  Ex().SetFontSize(static_cast<float>(points));
}

int TQXTAttrEmulator::Color() const {
  return Ex().GetColorNr().value_or(0);
}

void TQXTAttrEmulator::SetColor(int nr) {
  Ex().SetColorNr(nr);
}

int TQXTAttrEmulator::BGColor() const {
  return Ex().GetBGColorNr().value_or(0);
}

void TQXTAttrEmulator::SetBGColor(int nr) {
  Ex().SetBGColorNr(nr);
}

WrtStyle TQXTAttrEmulator::Style() const {
  return Ex().GetStyles().value_or(WrtStyle{});
}

void TQXTAttrEmulator::SetStyle(WrtStyle styles) {
  Ex().SetStyles(styles);
}

bool TQXTAttrEmulator::HasStyle(TOneWrtStyle style) const {
  return Ex().HasAStyle(style);
}

void TQXTAttrEmulator::IncludeStyle(TOneWrtStyle style) {
  Ex().IncludeStyle(style);
}

void TQXTAttrEmulator::ExcludeStyle(TOneWrtStyle style) {
  Ex().ExcludeStyle(style);
}

int TQXTAttrEmulator::UnderlineMode() const {
  const int mode = Ex().GetUnderlineMode().value_or(0);
  return mode == 0 && HasStyle(afsUnderline) ? 1 : mode;
}

void TQXTAttrEmulator::SetUnderlineMode(int mode) {
  const AttrUpdate update(Ex());
  Ex().SetUnderlineMode(mode > 1 ? mode : -1);
  mode == 0 ? ExcludeStyle(afsUnderline) : IncludeStyle(afsUnderline);
}

TAttr TQXTAttrEmulator::Attr() const {
  return {.style = Style(),
          .color = Color(),
          .bgColor = BGColor(),
          .font = Font(),
          .charSet = CharSet(),
          .size = static_cast<float>(Size())};
}

void TQXTAttrEmulator::SetAttr(const TAttr& values) {
  const AttrUpdate update(Ex());
  SetFont(values.font);
  if (values.charSet != 0) SetCharSet(values.charSet);
  Ex().SetFontSize(values.size);
  SetStyle(values.style);
  SetColor(values.color);
  SetBGColor(values.bgColor);
}

}  // namespace vexa
