#include "wordproc/core/interfaces/attr_interface.h"

#include <algorithm>

#include "platform/canvas/canvas.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/interfaces/attr_host_face.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {

namespace {

constexpr std::pair<TFontStyle, TOneWrtStyle> kFontStyles[] = {{TFontStyle::Bold, afsBold},
                                                               {TFontStyle::Italic, afsItalic},
                                                               {TFontStyle::Underline, afsUnderline},
                                                               {TFontStyle::StrikeOut, afsStrikeOut}};

// Three digits need a mark, six do not.
Colour ColourOfName(std::u16string_view name) {
  const bool digits =
      name.size() == 3 && std::ranges::all_of(name, [](char16_t c) {
        return (c >= u'0' && c <= u'9') || (c >= u'a' && c <= u'f') || (c >= u'A' && c <= u'F');
      });
  return QXStringToColor(digits ? u"#" + std::u16string(name) : std::u16string(name), kNoColour);
}

int StyleBits(WrtStyle styles) {
  return static_cast<int>(styles.ToBits()) & kKnownWrtStyleBits;
}

// Whether a value says all that the wanted one does.
bool Includes(int code, std::optional<int> value, std::optional<int> wanted) {
  if (!wanted || !value) return !wanted;
  const bool bits = code == attr::CharStyleMask || code == attr::CharStyleON;
  return bits ? (*value & *wanted) == *wanted : *value == *wanted;
}

TQXAbstractCharAttrStore StoreOf(const TQXRTFProps* props,
                                 const std::function<std::optional<int>(uint8_t)>& valueOf) {
  TQXAbstractCharAttrStore store;
  for (uint8_t code = 1; code <= attr::kLastChar; ++code) store.props[code] = valueOf(code);
  if (!props) return store;
  const auto colourOf = [&](int code) {
    return store.props[code] ? props->GetColorTable(*store.props[code]) : kNoColour;
  };
  if (const auto font = store.props[attr::CharFont]) store.fontName = props->GetFontName(*font);
  store.fontColor = colourOf(attr::CharColor);
  store.underlineColor = colourOf(attr::UnderlineColor);
  if (store.props[attr::CharBGColor] != 0) store.fontBGColor = colourOf(attr::CharBGColor);
  return store;
}

}  // namespace

int QXStoredCharSpacing(int twips) {
  constexpr int kWidest = 0x7FFF;
  if (twips == 0) return -1;
  return twips > 0 ? std::min(twips, kWidest) : 0x8000 - std::max(twips, -kWidest);
}

int QXStoredFontSize(float points) {
  constexpr int kLargest = 65534;
  return std::min(Round(static_cast<double>(points) * 100), kLargest);
}

int QXStoredColour(TQXRTFProps* props, int code, Colour colour) {
  if (colour == kNoColour || !props) return -1;
  return code == attr::CharBGColor ? props->AddVisibleColor(colour) : props->AddColor(colour);
}

TQXAbstractCharAttrInterface::TQXAbstractCharAttrInterface() = default;
TQXAbstractCharAttrInterface::~TQXAbstractCharAttrInterface() = default;

IQXAttrInterface* TQXAbstractCharAttrInterface::HostInterface() {
  if (!hostFace_) hostFace_ = std::make_unique<AttrHostFace>(*this);
  return hostFace_.get();
}

// ---- Single values

std::optional<std::u16string> TQXAbstractCharAttrInterface::GetFontName() const {
  const std::optional<int> font = GetFont();
  if (!font || !RTFProps()) return std::nullopt;
  return RTFProps()->GetFontName(*font);
}

void TQXAbstractCharAttrInterface::SetFontName(std::u16string_view name) {
  if (name.empty() || !RTFProps()) return SetFont(-1);
  SetFont(RTFProps()->AddFontName(name));
  if (GetFontCharset() == kSymbolCharset) SetFontCharSet(kDefaultCharset);
}

std::optional<float> TQXAbstractCharAttrInterface::GetFontSize() const {
  const std::optional<int> size = GetIntValue(attr::CharFontSize);
  return size ? std::optional(static_cast<float>(*size) / 100) : std::nullopt;
}

void TQXAbstractCharAttrInterface::SetFontSize(float points) {
  SetIntValue(attr::CharFontSize, points > 0 ? QXStoredFontSize(points) : -1);
}

std::optional<int> TQXAbstractCharAttrInterface::GetCharSpacing() const {
  const std::optional<int> stored = GetIntValue(attr::CharSpacing);
  return stored ? std::optional(QXCharSpacingTwips(*stored)) : std::nullopt;
}

std::optional<int> TQXAbstractCharAttrInterface::GetUnderlineMode() const {
  const std::optional<int> mode = GetIntValue(attr::UnderlineMode);
  return mode ? std::optional(std::max(*mode, 0)) : std::nullopt;
}

// ---- Colours

std::optional<Colour> TQXAbstractCharAttrInterface::GetColorValue(int code) const {
  const std::optional<int> index = GetIntValue(code);
  if (!index || !RTFProps()) return std::nullopt;
  return RTFProps()->GetColorTable(*index);
}

void TQXAbstractCharAttrInterface::SetColorValue(int code, Colour colour) {
  SetIntValue(code, QXStoredColour(RTFProps(), code, colour));
}

// "auto" and "none" are among the texts that name no colour.
void TQXAbstractCharAttrInterface::SetColorStringValue(int code, std::u16string_view name) {
  SetColorValue(code, ColourOfName(name));
}

int TQXAbstractCharAttrInterface::ColorToNr(std::u16string_view name) const {
  return RTFProps() ? RTFProps()->AddColor(ColourOfName(name)) : 0;
}

std::u16string TQXAbstractCharAttrInterface::NrToColor(int nr) const {
  return FromUtf8(QXColorToString(RTFProps() ? RTFProps()->GetColorTable(nr) : kNoColour));
}

// ---- Styles

std::optional<WrtStyle> TQXAbstractCharAttrInterface::GetStyles() const {
  const std::optional<int> on = GetIntValue(attr::CharStyleON);
  if (!on) return std::nullopt;
  return WrtStyle::FromBits(*on & GetIntValue(attr::CharStyleMask).value_or(*on) & kKnownWrtStyleBits);
}

bool TQXAbstractCharAttrInterface::GetStylesEx(WrtStyle& on, WrtStyle& mask) const {
  const std::optional<WrtStyle> own = GetStyles();
  if (!own) return false;
  on = on | (*own - mask);
  mask = mask | WrtStyle::FromBits(GetIntValue(attr::CharStyleMask).value_or(StyleBits(*own)));
  return true;
}

void TQXAbstractCharAttrInterface::SetStyles(WrtStyle styles) {
  const AttrUpdate update(*this);
  const int bits = styles.Empty() ? -1 : StyleBits(styles);
  SetIntValue(attr::CharStyleMask, bits);
  SetIntValue(attr::CharStyleON, bits);
}

std::optional<bool> TQXAbstractCharAttrInterface::HasStyle(TOneWrtStyle style) const {
  const std::optional<WrtStyle> styles = GetStyles();
  return styles ? std::optional(style <= afsUserdefined && styles->Has(style)) : std::nullopt;
}

void TQXAbstractCharAttrInterface::DecideStyles(int bits, bool on) {
  const AttrUpdate update(*this);
  const int wereOn = StyleBitsToChange(attr::CharStyleON);
  SetIntValue(attr::CharStyleMask, StyleBitsToChange(attr::CharStyleMask) | bits);
  SetIntValue(attr::CharStyleON, on ? wereOn | bits : wereOn & ~bits);
}

void TQXAbstractCharAttrInterface::UndecideStyles(int bits) {
  const AttrUpdate update(*this);
  for (const int code : {attr::CharStyleMask, attr::CharStyleON}) {
    const int rest = StyleBitsToChange(code) & ~bits;
    SetIntValue(code, rest != 0 ? rest : -1);
  }
}

void TQXAbstractCharAttrInterface::IncludeStyle(TOneWrtStyle style) {
  DecideStyles(1 << style, true);
}

void TQXAbstractCharAttrInterface::ExcludeStyle(TOneWrtStyle style) {
  DecideStyles(1 << style, false);
}

void TQXAbstractCharAttrInterface::UndefineStyle(TOneWrtStyle style, bool forced) {
  forced ? DecideStyles(1 << style, false) : UndecideStyles(1 << style);
}

void TQXAbstractCharAttrInterface::IncludeStyles(WrtStyle styles) {
  if (styles.Has(afsUnderline) && GetIntValue(attr::UnderlineMode) == kUnderlineOff) SetUnderlineMode(-1);
  DecideStyles(StyleBits(styles), true);
}

void TQXAbstractCharAttrInterface::ExcludeStyles(WrtStyle styles) {
  UndecideStyles(StyleBits(styles));
}

void TQXAbstractCharAttrInterface::ToggleStyle(int style) {
  constexpr int kLastBit = 15;
  if (style < 0 || style > kLastBit) return;
  const auto element = static_cast<TOneWrtStyle>(style);
  HasAStyle(element) ? ExcludeStyle(element) : IncludeStyle(element);
}

std::optional<TFontStyles> TQXAbstractCharAttrInterface::GetFontStyle() const {
  const std::optional<int> on = GetIntValue(attr::CharStyleON);
  if (!on) return std::nullopt;
  TFontStyles styles;
  for (const auto& [fontStyle, style] : kFontStyles)
    styles.Put(fontStyle, WrtStyle::FromBits(*on).Has(style));
  return styles;
}

void TQXAbstractCharAttrInterface::SetFontStyle(TFontStyles styles) {
  const AttrUpdate update(*this);
  for (const auto& [fontStyle, style] : kFontStyles)
    styles.Has(fontStyle) ? IncludeStyle(style) : ExcludeStyle(style);
}

// ---- The character style

void TQXAbstractCharAttrInterface::SetCharStyleSheet(const TQXTextStyle& style) {
  if (const int id = RTFProps() ? RTFProps()->ParStyles().GetID(&style) : 0) SetCharStyleSheet(id);
}

std::optional<std::u16string> TQXAbstractCharAttrInterface::GetCharStyleSheetName() const {
  const std::optional<int> id = GetCharStyleSheet();
  if (!id) return std::nullopt;
  const TQXRTFStyleElement* element = RTFProps() ? RTFProps()->ParStyles().GetStyle(*id) : nullptr;
  return element ? element->Name() : std::u16string();
}

void TQXAbstractCharAttrInterface::SetCharStyleSheetName(std::u16string_view name) {
  SetCharStyleSheet(name.empty() || !RTFProps() ? -1 : RTFProps()->ParStyles().GetID(name));
}

bool TQXAbstractCharAttrInterface::RemoveRedundantProps(const TQXTextStyle* style) {
  if (!style || !RTFProps()) return false;
  for (const uint8_t code : {attr::CharFont, attr::CharFontSize, attr::CharColor, attr::CharBGColor})
    if (const std::optional<int> value = style->AGet(code); value && value == GetIntValue(code))
      SetIntValue(code, -1);
  const int differing = style->AGetDef(attr::CharStyleON, 0) ^ GetIntValue(attr::CharStyleON).value_or(0);
  const int redundant = style->AGetDef(attr::CharStyleMask, 0) & ~differing;
  for (const int code : {attr::CharStyleMask, attr::CharStyleON})
    if (const std::optional<int> bits = GetIntValue(code); bits && redundant != 0)
      SetIntValue(code, *bits & ~redundant);
  return true;
}

bool TQXAbstractCharAttrInterface::RemoveRedundantProps() {
  const std::optional<int> id = GetCharStyleSheet();
  return id && RTFProps() && RemoveRedundantProps(RTFProps()->ParStyles().GetTextStyle(*id));
}

// ---- All codes at once

void TQXAbstractCharAttrInterface::Clear(std::u16string_view fontName, float fontSize, Colour fontColor) {
  const AttrUpdate update(*this);
  Clear();
  if (!fontName.empty()) SetFontName(fontName);
  if (fontSize != 0) SetFontSize(fontSize);
  if (fontColor != 0) SetColor(fontColor);
}

TQXAbstractCharAttrStore TQXAbstractCharAttrInterface::AttrSave() const {
  return StoreOf(RTFProps(), [this](uint8_t code) { return GetIntValue(code); });
}

bool TQXAbstractCharAttrInterface::AttrLoad(const TQXAbstractCharAttrStore& store) {
  const AttrUpdate update(*this);
  Clear();
  bool any = !store.fontName.empty();
  if (any) SetFontName(store.fontName);  // first, since it would end a symbol character set
  for (int code = attr::CharCharset; code <= attr::kLastChar; ++code) {
    int value = store.props[code].value_or(-1);
    if (code == attr::CharColor) value = QXStoredColour(RTFProps(), code, store.fontColor);
    if (code == attr::CharBGColor && (value != 0 || store.fontBGColor != kNoColour))
      value = QXStoredColour(RTFProps(), code, store.fontBGColor);
    if (code == attr::UnderlineColor && store.underlineColor != kNoColour)
      value = QXStoredColour(RTFProps(), code, store.underlineColor);
    if (value < 0) continue;
    SetIntValue(code, value);
    any = true;
  }
  return any;
}

void TQXAbstractCharAttrInterface::Assign(const TQXAbstractCharAttrInterface* source) {
  AttrLoad(source ? source->AttrSave() : TQXAbstractCharAttrStore{});
}

void TQXAbstractCharAttrInterface::Assign(const TQXTextStyle* source) {
  if (!source) return Clear();
  TQXAbstractCharAttrStore store =
      StoreOf(source->RTFProps(), [&](uint8_t code) { return source->AGet(code); });
  store.fontName = source->AGetFontName();
  AttrLoad(store);
}

void TQXAbstractCharAttrInterface::AssignTo(TQXTextStyle* target) const {
  if (!target) return;
  const TQXAbstractCharAttrStore store = AttrSave();
  for (uint8_t code = 1; code <= attr::kLastChar; ++code) {
    if (store.props[code])
      target->ASet(code, *store.props[code]);
    else
      target->ADel(code);
  }
  if (target->RTFProps() == RTFProps()) return;
  target->ASetFontName(store.fontName);
  target->ASetColor(attr::CharColor, store.fontColor);
  target->ASetColor(attr::CharBGColor, store.fontBGColor);
  target->ASetColor(attr::UnderlineColor, store.underlineColor);
}

void TQXAbstractCharAttrInterface::AssignTo(TFont& font) const {
  if (const auto name = GetFontName()) font.SetName(*name);
  if (const auto size = GetFontSize()) font.SetSize(Round(*size));
  if (const auto colour = GetColor()) font.SetColour(*colour);
  const std::optional<WrtStyle> on = GetStyles();
  if (!on) return;
  TFontStyles styles = font.Style();
  for (const auto& [fontStyle, style] : kFontStyles)
    if (style != afsStrikeOut) styles.Put(fontStyle, on->Has(style));
  font.SetStyle(styles);
}

void TQXAbstractCharAttrInterface::AddTo(TQXAbstractCharAttrInterface& target) const {
  for (uint8_t code = 1; code <= attr::kLastChar; ++code)
    if (const std::optional<int> value = AGet(code); value && !target.AGet(code)) target.ASet(code, *value);
}

bool TQXAbstractCharAttrInterface::Contains(const TQXCharAttr& other) const {
  for (int code = 1; code <= attr::kLastChar; ++code)
    if (!Includes(code, GetIntValue(code), other.Get(code))) return false;
  return true;
}

bool TQXAbstractCharAttrInterface::ContainedIn(const TQXCharAttr& other) const {
  for (int code = 1; code <= attr::kLastChar; ++code)
    if (!Includes(code, other.Get(code), GetIntValue(code))) return false;
  return true;
}

bool TQXAbstractCharAttrInterface::Contains(const TQXStoredCharAttrInterface& other) const {
  return Contains(other.CA());
}

bool TQXAbstractCharAttrInterface::ContainedIn(const TQXStoredCharAttrInterface& other) const {
  return ContainedIn(other.CA());
}

}  // namespace vexa
