#include "wordproc/core/properties/font_record.h"

#include "platform/canvas/canvas.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"

namespace vexa {
namespace {

// The styles that a TFont has too. Both sets number them alike.
constexpr WrtStyle kPlainFontStyles{afsBold, afsItalic, afsUnderline, afsStrikeOut};
static_assert(
    kPlainFontStyles.ToBits() ==
    TFontStyles{TFontStyle::Bold, TFontStyle::Italic, TFontStyle::Underline, TFontStyle::StrikeOut}.ToBits());

}  // namespace

TQXAbstractCharAttrInterface* TQXFont::Bound() const {
  return parent_ && parent_->RTFProps() ? parent_->DefaultAttr() : nullptr;
}

std::u16string TQXFont::Name() const {
  return Bound() ? Bound()->GetFontName().value_or(name_) : name_;
}
float TQXFont::Size() const {
  return Bound() ? Bound()->GetFontSize().value_or(size_) : size_;
}
WrtStyle TQXFont::Style() const {
  return Bound() ? Bound()->GetStyles().value_or(style_) : style_;
}
Colour TQXFont::Color() const {
  return Bound() ? Bound()->GetColor().value_or(colour_) : colour_;
}
Colour TQXFont::BKColor() const {
  return Bound() ? Bound()->GetBGColor().value_or(background_) : background_;
}

void TQXFont::SetName(std::u16string_view name) {
  name_ = name;
  if (Bound()) Bound()->SetFontName(name_);
}

void TQXFont::SetSize(float size) {
  size_ = size;
  if (Bound()) Bound()->SetFontSize(size);
}

void TQXFont::SetStyle(WrtStyle style) {
  style_ = style;
  if (Bound()) Bound()->SetStyles(style);
}

void TQXFont::SetColor(Colour colour) {
  colour_ = colour;
  if (Bound()) Bound()->SetColor(colour);
}

void TQXFont::SetBKColor(Colour colour) {
  background_ = colour;
  if (Bound()) Bound()->SetBGColor(colour);
}

void TQXFont::Clear() {
  charset_ = -1;
  name_ = QXDefaultFontName();
  size_ = QXDefaultFontSize;
  colour_ = background_ = kNoColour;
  style_ = {};
  Apply();
}

void TQXFont::Apply() {
  SetName(name_);
  SetStyle(style_);
  SetSize(size_);
  SetColor(colour_);
  SetBKColor(background_);
}

void TQXFont::Assign(const TPersistent* source) {
  if (const auto* other = dynamic_cast<const TQXFont*>(source)) return other->AssignTo(*this);
  const auto* font = dynamic_cast<const TFont*>(source);
  if (!font) return;
  name_ = font->Name();
  size_ = static_cast<float>(font->Size());
  style_ = WrtStyle::FromBits(font->Style().ToBits());
  colour_ = font->Colour();
  background_ = kNoColour;
  useBackground_ = false;
  Apply();
}

void TQXFont::AssignTo(TPersistent& target) const {
  if (auto* other = As<TQXFont>(&target)) {
    other->SetStyle(Style());
    other->SetSize(Size());
    other->SetName(Name());
    other->SetColor(Color());
    other->SetBKColor(BKColor());
    other->useBackground_ = useBackground_;
  } else if (auto* font = As<TFont>(&target)) {
    font->SetName(Name());
    font->SetColour(Color());
    font->SetStyle(TFontStyles::FromBits(static_cast<uint8_t>((Style() & kPlainFontStyles).ToBits())));
    font->SetSize(Round(Size()));
  }
}

void TQXFont::AssignTo(TQXAbstractCharAttrInterface& target) const {
  // The target may be what this font reads from.
  TQXFont values;
  AssignTo(values);
  target.Clear();
  target.SetStyles(values.style_);
  if (useBackground_ && values.background_ != kNoColour) target.SetBGColor(values.background_);
  if (values.size_ > 0) target.SetFontSize(values.size_);
  if (!values.name_.empty()) target.SetFontName(values.name_);
  if (values.colour_ != kNoColour) target.SetColor(values.colour_);
}

}  // namespace vexa
