// Makes the widgets of form fields: the dictionary text of each kind, and its looks.
#include "pdf/forms/field_appearance.h"
#include "pdf/forms/form_object.h"
#include "pdf/objects/link.h"
#include "pdf/objects/page.h"
#include "pdf/objects/text_strings.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/string_list.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr int32_t kMultiLine = 4096, kPushButton = 65536, kComboBox = 131072;  // field flags
constexpr std::u16string_view kHintMark = u"@@HINT@@";

// What stands before a mark, and what behind it.
std::pair<std::u16string_view, std::u16string_view> SplitAt(std::u16string_view text,
                                                            std::u16string_view mark) {
  size_t at = text.find(mark);
  if (at == text.npos) return {text, {}};
  return {text.substr(0, at), text.substr(at + mark.size())};
}

std::u16string CountedName(const TQXPDFDevice& device) {
  return u"Field" + IntToStr16(device.FieldNo);
}

std::string ColourArray(Colour colour) {
  auto part = [](uint8_t value) { return PDFFloatToStr(value / 255.0); };
  return "[" + part(RedOf(colour)) + " " + part(GreenOf(colour)) + " " + part(BlueOf(colour)) + "]";
}

std::string Characteristics(const TQXFieldLook& look) {
  std::string entries = "/MK <<";
  if (look.borderColour != kNoColour) entries += "/BC " + ColourArray(look.borderColour);
  if (look.background != kNoColour) entries += "/BG " + ColourArray(look.background);
  return entries + ">>";
}

TQXFieldLook LookOf(const TQXFieldSettings& settings) {
  TQXFieldLook look;
  look.font = settings.fFieldFont;
  look.installedFont = settings.fFieldFontEx;
  look.fontSize = settings.fFieldFontSize;
  look.charset = settings.fFieldCharSet;
  look.align = StrToIntDef(settings.fFieldAlign, 0);
  look.border = settings.border;
  look.multiLine = settings.multiLineLook;
  look.background = settings.fFieldBGColor;
  look.borderColour = settings.fFieldBorderColor;
  look.textColour = settings.fFieldFontColor;
  look.lineColour = settings.fFieldLineColor;
  return look;
}

std::string DefaultAppearance(TQXPDFLink& widget, const TQXFieldLook& look) {
  std::string text = "/" + ToUtf8(look.font) + " " + ToUtf8(look.fontSize) + " Tf ";
  text += look.textColour == kNoColour ? "0 g" : PDFColorToRGBText(look.textColour) + " rg";
  return "/DA(" + CleanString(widget.EncryptStr(text)) + ")";
}

TQXPDFLink& AddWidget(TQXPDFDeviceEX& device, const TQXRect& R, std::string_view dictionary) {
  TVEXAAcroForm& form = FormOf(device);
  TQXPDFLink& widget = *device.CurrentPage->AddWidget(R, dictionary);
  widget.AsReferenceNr();
  form.FFields.push_back(&widget);
  return widget;
}

// The items of a choice; a value that is none of them joins them.
std::string Options(TQXPDFLink& widget, std::u16string_view items, std::u16string_view value) {
  TStringList lines;
  lines.SetText(items);
  if (!value.empty() && lines.IndexOf(value) < 0) lines.Add(value);
  std::string options = "/Opt [";
  for (int i = 0; i < lines.Count(); ++i)
    if (!lines.Line(i).empty()) options += "(" + widget.EncryptClean(lines.Line(i)) + ") ";
  return options + "]";
}

// Strings of a dictionary that a host wrote are in clear; in an enciphered document they would be read as
// noise.
std::string EncipherStrings(TQXPDFLink& widget, std::string_view dictionary) {
  std::string result;
  for (size_t i = 0; i < dictionary.size(); ++i) {
    result += dictionary[i];
    if (dictionary[i] != '(') continue;
    std::string text;
    int depth = 1;
    for (++i; i < dictionary.size(); ++i) {
      char c = dictionary[i];
      if (c == '(') ++depth;
      if (c == ')' && --depth == 0) break;
      if (c == '\\' && i + 1 < dictionary.size()) {
        constexpr std::string_view kLetters = "nrtbf", kCodes = "\n\r\t\b\f";
        c = dictionary[++i];
        if (size_t at = kLetters.find(c); at != kLetters.npos) {
          c = kCodes[at];
        } else if (c >= '0' && c <= '7') {
          int code = 0;
          size_t end = std::min(i + 3, dictionary.size());
          while (i < end && dictionary[i] >= '0' && dictionary[i] <= '7')
            code = code * 8 + (dictionary[i++] - '0');
          --i;
          c = static_cast<char>(code);
        }
      }
      text += c;
    }
    result += CleanString(widget.EncryptStr(text)) + ")";
  }
  return result;
}

// The value of a dictionary text, its escapes undone as far as texts of one line have them.
std::string ValueIn(std::string_view dictionary) {
  size_t at = dictionary.find("/V(");
  if (at == dictionary.npos) return {};
  std::string value;
  for (at += 3; at < dictionary.size() && dictionary[at] != ')'; ++at) {
    if (dictionary[at] == '\\' && at + 1 < dictionary.size()) ++at;
    value += dictionary[at];
  }
  return value;
}

}  // namespace

void TQXPDFDeviceEX::AddTextField(const TQXRect& R, std::u16string_view text) {
  if (!CurrentPage) return Error(qxeMessage, u"StartPage or StartWatermark was not executed.");
  TQXFieldSettings& settings = FieldSettings;
  std::u16string name = CountedName(*this);
  if (text.starts_with(u'@') && text.find(u'=') != text.npos) {
    size_t equals = text.find(u'=');
    name = text.substr(1, equals - 1);
    text.remove_prefix(equals + 1);
  }
  auto [value, hint] = SplitAt(text, kHintMark);

  int32_t flags = settings.fInitialFfValue;
  std::string dictionary;
  switch (settings.fFieldType) {
    case TQXFieldSettings::Button:
      dictionary = "/FT/Btn";
      flags = kPushButton;
      break;
    case TQXFieldSettings::Choice:
      dictionary = "/FT/Ch";
      flags |= kComboBox;
      break;
    case TQXFieldSettings::Signature: dictionary = "/FT/Sig"; break;
    case TQXFieldSettings::Text: dictionary = "/FT/Tx/DR " + FieldResource().AsReferenceString(); break;
  }
  if (settings.fFieldMulti) {
    flags |= kMultiLine;
    settings.multiLineLook = true;
  }
  dictionary += "/Ff " + IntToStr(flags);
  if (!settings.fFieldAlign.empty()) dictionary += "/Q " + ToUtf8(settings.fFieldAlign);

  TQXFieldLook look = LookOf(settings);
  dictionary += "\r/AP <</N " + DrawTextAppearance(*this, value, R.Width(), R.Height(), look) + " >>";
  if (look.border) dictionary += "\r/BS <</W 1/Type/Border>>";

  TQXPDFLink& widget = AddWidget(*this, R, dictionary);
  std::string& entries = widget.FValueStr;
  if (!hint.empty()) entries += "/TU" + widget.EncryptHex(hint);
  if (settings.fFieldType == TQXFieldSettings::Choice)
    entries += Options(widget, settings.fFieldItems, value);
  if (!value.empty() && settings.fFieldType == TQXFieldSettings::Button)
    entries += "/MK <</CA" + widget.EncryptHex(value) + ">>";
  else
    entries += Characteristics(look);
  if (!value.empty() &&
      (settings.fFieldType == TQXFieldSettings::Text || settings.fFieldType == TQXFieldSettings::Choice))
    entries += "/V" + widget.EncryptHex(value) + "\r/DV" + widget.EncryptHex(value) + "\r";
  entries += "/T" + widget.EncryptHex(name) + "\r" + DefaultAppearance(widget, look);
  settings.fInitialFfValue = 0;
}

void TQXPDFDeviceEX::AddCheckBox(const TQXRect& R, std::u16string_view text) {
  if (!CurrentPage) return Error(qxeMessage, u"StartPage or StartWatermark was not executed.");
  auto [field, hint] = SplitAt(text, kHintMark);
  auto [name, value] = SplitAt(field, u"=");
  if (field.find(u'=') == field.npos) std::swap(name, value);
  std::u16string fieldName = name.empty() ? CountedName(*this) : std::u16string(name);
  bool checked = value == u"1" || SameText(value, u"true");

  TQXFieldLook look = LookOf(FieldSettings);
  look.border = true;
  std::string_view state = checked ? "/Yes" : "/Off";
  std::string dictionary = "/Ff " + IntToStr(FieldSettings.fInitialFfValue) + "/FT/Btn/V" +
                           std::string(state) + "/AS" + std::string(state) + "\r/H /I/AP << /N << " +
                           DrawCheckAppearances(*this, R.Width(), R.Height(), look) + " >> >>\r";
  TQXPDFLink& widget = AddWidget(*this, R, dictionary);
  widget.FValueStr += Characteristics(look);
  if (!hint.empty()) widget.FValueStr += "/TU" + widget.EncryptHex(hint);
  widget.FValueStr += "/T" + widget.EncryptHex(fieldName) + "\r";
}

// Three digits of flags (1 a check box, 2 with a border), then the entries of the dictionary.
TQXPDFLink* TQXPDFDeviceEX::AddFormElement(const TQXRect& R, std::u16string_view text) {
  if (!CurrentPage) {
    Error(qxeMessage, u"StartPage or StartWatermark was not executed.");
    return nullptr;
  }
  constexpr size_t kFlagDigits = 3;
  int32_t flags = StrToIntDef(text.substr(0, kFlagDigits), 0);
  std::string entries = ToSystem(text.substr(std::min(kFlagDigits, text.size())));
  TQXFieldLook look;
  look.font = u"Helv";
  std::string appearance;
  if (flags & 1) {
    look.border = (flags & 2) != 0;
    appearance = "/AP << /N << " + DrawCheckAppearances(*this, R.Width(), R.Height(), look) + " >> >>\r";
  } else if (std::string value = ValueIn(entries); !value.empty()) {
    appearance =
        "/AP <</N " + DrawTextAppearance(*this, FromSystem(value), R.Width(), R.Height(), look) + " >>\r";
  }
  TQXPDFLink& widget = AddWidget(*this, R, {});
  widget.FValueStr += EncipherStrings(widget, entries) + "\r/H /I" + appearance;
  return &widget;
}

TQXPDFLink* TQXPDFDeviceEX::AddHostField(const TQXHostField& field) {
  if (!CurrentPage) {
    Error(qxeMessage, u"StartPage or StartWatermark was not executed.");
    return nullptr;
  }
  std::u16string name = CountedName(*this);
  TQXFieldLook look;
  look.font = u"Helv";
  look.fontSize = u"0";
  look.align = field.align;
  look.multiLine = field.multiLine;
  std::string dictionary;
  if (field.checkBox) {
    std::string_view state = field.checked ? "/Yes" : "/Off";
    dictionary = "/FT/Btn/Ff 0/V" + std::string(state) + "/AS" + std::string(state) + "\r/AP << /N << " +
                 DrawCheckAppearances(*this, field.rect.Width(), field.rect.Height(), look) + " >> >>\r";
  } else {
    dictionary = "/FT/Tx/Ff " + IntToStr(field.multiLine ? kMultiLine : 0) + "/Q " + IntToStr(field.align) +
                 "\r/AP <</N " +
                 DrawTextAppearance(*this, field.value, field.rect.Width(), field.rect.Height(), look) +
                 " >>\r";
  }
  TQXPDFLink& widget = AddWidget(*this, field.rect, dictionary);
  if (!field.checkBox) widget.FValueStr += "/V" + widget.EncryptHex(field.value);
  if (!field.hint.empty()) widget.FValueStr += "/TU" + widget.EncryptHex(field.hint);
  widget.FValueStr += DefaultAppearance(widget, look) + "/T" + widget.EncryptHex(name) + "\r";
  return &widget;
}

}  // namespace vexa
