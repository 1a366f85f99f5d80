#include "wordproc/core/interfaces/record_attr.h"

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/interfaces/attr_interface.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

int PixelsRaised(int level, int pixelsPerInch) {
  constexpr int kLowered = 0x8000, kLongest = 0x4000, kHalfPointsPerInch = 144;
  if (level >= kLowered) level = level - kLowered < kLongest ? kLowered - level : level - 2 * kLowered;
  return MulDiv(level, pixelsPerInch, kHalfPointsPerInch);
}

int TQXCharAttrInterface::GetIndex(const Record& ca) const {
  return static_cast<int>(props_->Attributes().GetIndex(ca));
}

TQXCharAttr TQXCharAttrInterface::GetCharAttr(uint32_t index) const {
  return props_->Attributes().GetCharAttr(index);
}

std::optional<int> TQXCharAttrInterface::Get(const Record& ca, int code) {
  return IsCharAttrCode(code) ? ca.Get(code) : std::nullopt;
}

void TQXCharAttrInterface::Put(Record& ca, int code, int value) {
  if (IsCharAttrCode(code)) value < 0 ? ca.Remove(code) : ca.Set(code, value);
}

void TQXCharAttrInterface::SetCharStyles(Record& ca, int mask, int on) {
  ca.DecideStyles(WrtStyle::FromBits(mask & UINT16_MAX), WrtStyle::FromBits(on & UINT16_MAX));
  if (!ca.StyleMask().Empty()) return;
  ca.Remove(attr::CharStyleMask);
  ca.Remove(attr::CharStyleON);
}

std::optional<std::u16string> TQXCharAttrInterface::GetFontName(const Record& ca) const {
  if (!ca.Has(attr::CharFont)) return std::nullopt;
  return props_->GetFontName(ca.Value(attr::CharFont));
}

void TQXCharAttrInterface::SetFontName(Record& ca, std::u16string_view name) const {
  SetFont(ca, name.empty() ? -1 : props_->AddFontName(name));
}

std::optional<float> TQXCharAttrInterface::GetFontSize(const Record& ca) {
  if (!ca.Has(attr::CharFontSize)) return std::nullopt;
  return static_cast<float>(ca.Value(attr::CharFontSize)) / 100;
}

void TQXCharAttrInterface::SetFontSize(Record& ca, float points) {
  Put(ca, attr::CharFontSize, points < 0 ? -1 : QXStoredFontSize(points));
}

std::optional<int> TQXCharAttrInterface::GetCharSpacing(const Record& ca) {
  if (!ca.Has(attr::CharSpacing)) return std::nullopt;
  return QXCharSpacingTwips(ca.Value(attr::CharSpacing));
}

void TQXCharAttrInterface::SetCharSpacing(Record& ca, int twips) {
  Put(ca, attr::CharSpacing, QXStoredCharSpacing(twips));
}

std::optional<Colour> TQXCharAttrInterface::ColourOf(const Record& ca, int code) const {
  if (!ca.Has(code)) return std::nullopt;
  return props_->GetColorTable(ca.Value(code));
}

void TQXCharAttrInterface::PutColour(Record& ca, int code, Colour colour) const {
  Put(ca, code, QXStoredColour(props_, code, colour));
}

void TQXCharAttrInterface::PutColour(Record& ca, int code, std::u16string_view name) const {
  PutColour(ca, code, QXStringToColor(name, kNoColour));
}

}  // namespace vexa
