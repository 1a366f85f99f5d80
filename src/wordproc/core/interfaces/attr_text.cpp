// Character attributes as text, in UTF-8:  CharFont:'Arial';CharFontSize:1200;CharColor:clRed;
#include <algorithm>

#include "platform/graphics/colours.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/attributes/css_hooks.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/interfaces/attr_interface.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

namespace {

std::string QuotedName(std::string name) {
  if (name.find('\'') == std::string::npos) return '\'' + name + '\'';
  std::erase(name, '"');
  return '"' + name + '"';
}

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
    const bool isColour =
        code == attr::CharColor || code == attr::UnderlineColor || (code == attr::CharBGColor && *value != 0);
    if (code == attr::CharFont && !how.onlyUsePTag)
      text += QuotedName(ToUtf8(source.GetFontName().value_or(u"")));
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
  CharAttrTextReader(TQXAbstractCharAttrInterface& target, std::string_view text,
                     TQXAbstractCharAttrInterface::TextReading how)
      : target_(target), rest_(text), how_(how) {}

  void Read() {
    for (SkipBlanks(); rest_.find(':') != std::string_view::npos; SkipBlanks()) {
      const std::string_view name = TakeUpTo(':');
      SkipBlanks();
      ReadValue(name);
    }
    WriteStyles();
  }

 private:
  void SkipBlanks() {
    while (!rest_.empty() && static_cast<uint8_t>(rest_.front()) <= ' ') rest_.remove_prefix(1);
  }

  std::string_view TakeUpTo(char end) {
    const std::string_view taken = rest_.substr(0, rest_.find(end));
    rest_.remove_prefix(std::min(taken.size() + 1, rest_.size()));
    return taken;
  }

  void ReadValue(std::string_view name) {
    const char first = rest_.empty() ? ';' : rest_.front();
    if (first == '"' || first == '\'') {
      rest_.remove_prefix(1);
      TakeQuoted(QXCodeOfName(name, true), TakeUpTo(first));
      SkipBlanks();
      if (rest_.starts_with(';')) rest_.remove_prefix(1);
    } else if (first == '-' || (first >= '0' && first <= '9')) {
      TakeNumber(CodeOf(name), FromSystem(TakeUpTo(';')));
    } else {
      TakeColour(CodeOf(name), TakeUpTo(';'));
    }
  }

  int CodeOf(std::string_view name) const {
    const bool numbered = name.size() > 1 && name[0] == 'P' && name[1] >= '1' && name[1] <= '9';
    const int code = numbered ? StrToIntDef(name.substr(1), 0) : QXCodeOfName(name, how_.abbreviated);
    return code <= (numbered ? attr::kLast : +attr::ParFlags) ? code : 0;
  }

  void TakeQuoted(int code, std::string_view bytes) {
    const std::u16string value = IsValidUtf8(bytes) ? FromUtf8(bytes) : FromSystem(bytes);
    if (code == attr::CharFont && target_.RTFProps()) target_.SetFont(target_.RTFProps()->AddFontName(value));
    if (code == attr::CharFontSize)
      target_.SetIntValue(code, StrToIntDef(value, QXStoredFontSize(QXDefaultFontSize)));
    if (code == attr::CharColor || code == attr::CharBGColor) target_.SetColorStringValue(code, value);
  }

  void TakeNumber(int code, std::u16string_view digits) {
    const std::optional<int64_t> number = ParseInteger(digits);
    if (code == 0 || !number || *number != static_cast<int>(*number)) return;
    const int value = static_cast<int>(*number);
    if (code == attr::CharStyleMask)
      styleMask_ = value;
    else if (code == attr::CharStyleON)
      stylesOn_ = value;
    else
      target_.SetIntValue(code, value);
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
  std::string_view rest_;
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
  CharAttrTextReader(*this, text, how).Read();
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
