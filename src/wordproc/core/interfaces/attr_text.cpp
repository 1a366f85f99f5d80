// Character attributes as text, in UTF-8:  CharFont:'Arial';CharFontSize:1200;CharColor:clRed;

#include "platform/graphics/colours.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/attributes/attribute_items.h"
#include "wordproc/core/attributes/code_values.h"
#include "wordproc/core/attributes/css_hooks.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/interfaces/attr_interface.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

namespace {

std::string WriteCodes(const TQXAbstractCharAttrInterface& source, uint8_t lastCode,
                       TQXAbstractCharAttrInterface::TextWriting how) {
  source.ReadAttributes(true);
  std::string text;
  for (uint8_t code = 1; code <= lastCode; ++code) {
    const std::optional<int> value = source.GetIntValue(code);
    if (!value) continue;
    const TQXCodeNameRec& names = QXCodeRecord(code);
    text += how.onlyUsePTag ? 'P' + IntToStr(code) : std::string(how.abbreviated ? names.abr : names.name);
    text += ':';
    const bool isColour = HoldsColour(code) && !IsNoColour(code, *value);
    if (code == attr::CharFont && !how.onlyUsePTag)
      text += QuotedAttributeText(source.GetFontName().value_or(u""));
    else if (isColour && !how.onlyUsePTag)
      text += ColourToIdent(source.GetColorValue(code).value_or(kNoColour));
    else
      AppendInt(text, *value);
    text += ';';
  }
  return text;
}

class CharAttrTextReader {
 public:
  CharAttrTextReader(TQXAbstractCharAttrInterface& target, TQXAbstractCharAttrInterface::TextReading how)
      : target_(target), how_(how) {}

  void Read(std::string_view text) {
    while (const auto item = TakeAttributeItem(text)) {
      switch (item->kind) {
        case AttributeItem::kText: TakeQuoted(QXCodeOfName(item->name, true), item->value); break;
        case AttributeItem::kNumber: TakeNumber(CodeOf(*item), item->Number()); break;
        case AttributeItem::kColour: TakeColour(CodeOf(*item), item->value); break;
      }
    }
    WriteStyles();
  }

 private:
  int CodeOf(const AttributeItem& item) const {
    if (const auto numbered = item.NumberedCode()) return *numbered <= attr::kLast ? *numbered : 0;
    const int code = QXCodeOfName(item.name, how_.abbreviated);
    return code <= attr::ParFlags ? code : 0;
  }

  void TakeQuoted(int code, std::string_view bytes) {
    const std::u16string value = IsValidUtf8(bytes) ? FromUtf8(bytes) : FromSystem(bytes);
    if (code == attr::CharFont && target_.RTFProps()) target_.SetFont(target_.RTFProps()->AddFontName(value));
    if (code == attr::CharFontSize)
      target_.SetIntValue(code, StrToIntDef(value, QXStoredFontSize(QXDefaultFontSize)));
    if (code == attr::CharColor || code == attr::CharBGColor) target_.SetColorStringValue(code, value);
  }

  void TakeNumber(int code, std::optional<int> value) {
    if (code == 0 || !value) return;
    if (code == attr::CharStyleMask)
      styleMask_ = *value;
    else if (code == attr::CharStyleON)
      stylesOn_ = *value;
    else
      target_.SetIntValue(code, *value);
  }

  void TakeColour(int code, std::string_view name) {
    if (code == 0) return;
    if (SameText(name, "clblack"))
      target_.SetIntValue(code, TQXRTFProps::kBlackColorIndex);
    else
      target_.SetColorStringValue(code, FromSystem(name));
  }

  void WriteStyles() {
    const int mask = styleMask_ != 0 ? styleMask_ : stylesOn_;
    if (mask == 0) return;
    if (how_.merge) return target_.SetCharStyles(mask, stylesOn_);
    target_.SetIntValue(attr::CharStyleMask, mask);
    target_.SetIntValue(attr::CharStyleON, stylesOn_);
  }

  TQXAbstractCharAttrInterface& target_;
  TQXAbstractCharAttrInterface::TextReading how_;
  int styleMask_ = 0;
  int stylesOn_ = 0;
};

}  // namespace

std::string TQXAbstractCharAttrInterface::AGetQXSS(TextWriting how) const {
  return WriteCodes(*this, attr::kLastChar, how);
}

std::string TQXAbstractCharAttrInterface::AGetQXSSNoCharSheets(bool abbreviated) const {
  return WriteCodes(*this, attr::CharStyleSheet - 1, {.abbreviated = abbreviated});
}

void TQXAbstractCharAttrInterface::ASetQXSS(std::string_view text, TextReading how) {
  const AttrUpdate update(*this);
  if (!how.merge) Clear();
  CharAttrTextReader(*this, how).Read(text);
}

void TQXAbstractCharAttrInterface::ASetQXSS(std::u16string_view text, TextReading how) {
  ASetQXSS(ToUtf8(text), how);
}

std::u16string TQXAbstractCharAttrInterface::CSStyle() const {
  return QXCSSAttrToCSSHook ? QXCSSAttrToCSSHook(*this) : std::u16string();
}

void TQXAbstractCharAttrInterface::SetCSStyle(std::u16string_view css) {
  if (QXCSSCSSToAttrHook) QXCSSCSSToAttrHook(*this, css);
}

}  // namespace vexa
