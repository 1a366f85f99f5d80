// Makes the widgets of form fields: the dictionary text of each kind, and its looks.
#include <cstdlib>
#include <utility>

#include "pdf/forms/field_appearance.h"
#include "pdf/forms/form_object.h"
#include "pdf/objects/dictionary_strings.h"
#include "pdf/objects/link.h"
#include "pdf/objects/page.h"
#include "pdf/objects/text_strings.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

enum FieldFlag : int32_t { kMultiLine = 4096, kPassword = 8192, kPushButton = 65536, kComboBox = 131072 };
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

// What a reader draws the field with when its value changes.
std::string Characteristics(TQXPDFLink& widget, const TQXFieldLook& look, std::u16string_view caption) {
  std::string entries = "/MK <<";
  if (look.borderColour == 0 || (look.border && look.borderColour == kNoColour))
    entries += "/BC [0]";
  else if (look.borderColour != kNoColour)
    entries += "/BC " + ColourArray(look.borderColour);
  entries += "/BG " + (look.background == kNoColour ? "[1]" : ColourArray(look.background));
  if (!caption.empty()) entries += "/CA" + widget.EncryptHex(caption);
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
  std::string text = "/" + MakeNamePDFConform(look.font) + " " + ToUtf8(look.fontSize) + " Tf ";
  text += look.textColour == kNoColour ? "0 g" : PDFColorToRGBText(look.textColour) + " rg";
  return "/DA(" + CleanString(widget.EncryptStr(text)) + ")";
}

// A value that is none of the items joins them; else it takes the letter case of its item, since readers
// compare them exactly.
TStringList ItemsWith(std::u16string& value, std::u16string_view items) {
  TStringList lines;
  lines.SetText(items);
  if (int found = lines.IndexOf(value); found >= 0)
    value = lines.Line(found);
  else if (!value.empty())
    lines.Add(value);
  return lines;
}

std::string Options(TQXPDFLink& widget, const TStringList& items) {
  std::string options = "/Opt [";
  for (int i = 0; i < items.Count(); ++i)
    if (!items.Line(i).empty()) options += "(" + widget.EncryptClean(items.Line(i)) + ") ";
  return options + "]";
}

}  // namespace

// Each document counts anew, so that the same form has the same names.
std::u16string TQXPDFDeviceEX::UnnamedField() {
  return u"FIELD" + IntToStr16(++FUnnamedFields);
}

bool TQXPDFDeviceEX::HasPageForField() {
  if (!CurrentPage) Error(qxeMessage, u"StartPage or StartWatermark was not executed.");
  return CurrentPage != nullptr;
}

TQXPDFLink& TQXPDFDeviceEX::AddFieldWidget(const TQXRect& R) {
  TVEXAAcroForm& form = FormOf(*this);
  TQXPDFLink& widget = *CurrentPage->AddWidget(R, {});
  form.FFields.push_back(&widget);
  return widget;
}

// "value", "@name=value" or either with "@@HINT@@hint" behind it.
void TQXPDFDeviceEX::AddTextField(const TQXRect& R, std::u16string_view text) {
  if (!HasPageForField()) return;
  TQXFieldSettings& settings = FieldSettings;
  std::u16string name = CountedName(*this);
  if (const auto named = SplitNameValue(text); text.starts_with(u'@') && named.hasValue) {
    name = named.name.size() > 1 ? std::u16string(named.name.substr(1)) : UnnamedField();
    text = named.value;
  }
  const auto [given, hintOfText] = SplitAt(text, kHintMark);
  std::u16string value(given), hint(hintOfText);
  TStringList items;

  const TQXFieldSettings::Type type = settings.fFieldType;
  int32_t flags = std::exchange(settings.fInitialFfValue, 0);
  std::string dictionary;
  switch (type) {
    case TQXFieldSettings::Button:
      dictionary = "/FT/Btn";
      flags = kPushButton;
      break;
    case TQXFieldSettings::Choice:
      dictionary = "/FT/Ch";
      items = ItemsWith(value, settings.fFieldItems);
      flags |= kComboBox;
      break;
    case TQXFieldSettings::Signature:
      dictionary = "/FT/Sig";
      flags |= kComboBox;
      break;
    case TQXFieldSettings::Text: dictionary = "/FT/Tx/DR " + FieldResource().AsReferenceString(); break;
  }
  if (settings.fFieldMulti) {
    flags |= kMultiLine;
    settings.multiLineLook = true;
  }
  dictionary += "/Ff " + IntToStr(flags);
  if (!settings.fFieldAlign.empty()) dictionary += "/Q " + ToUtf8(settings.fFieldAlign);

  TQXFieldLook look = LookOf(settings);
  look.secret = type == TQXFieldSettings::Text && (flags & kPassword);
  if (type == TQXFieldSettings::Button && settings.fFieldAlign.empty()) look.align = 1;
  const std::string drawing = DrawTextAppearance(*this, value, R.Width(), R.Height(), look);
  // In an archive every button has named states.
  std::string appearance = type == TQXFieldSettings::Button && FPDFAMode != vexaaOff
                               ? "\r/AP <</N <</Off " + drawing + ">> >>/AS/Off"
                               : "\r/AP <</N " + drawing + " >>";
  if (look.border) appearance += "\r/BS <</W 1/Type/Border>>";

  const auto entriesOf = [&](TQXPDFLink& holder, FieldPart part) {
    const bool ofField = part != FieldPart::Place, ofPlace = part != FieldPart::Field;
    std::string entries;
    if (ofField) entries += dictionary;
    if (ofPlace) entries += appearance;
    const bool isInput = type == TQXFieldSettings::Text || type == TQXFieldSettings::Signature;
    if (ofField && !hint.empty() && isInput) entries += "/TU" + holder.EncryptHex(hint);
    if (ofField && type == TQXFieldSettings::Choice) entries += Options(holder, items);
    if (ofField && !value.empty()) {
      // Some readers find the chosen item by its bytes.
      const std::string written = type == TQXFieldSettings::Choice ? "(" + holder.EncryptClean(value) + ")"
                                                                   : holder.EncryptHex(value);
      if (type != TQXFieldSettings::Signature) entries += "/V" + written + "\r";
      entries += "/DV" + written + "\r";
    }
    if (ofPlace) entries += Characteristics(holder, look, type == TQXFieldSettings::Button ? value : u"");
    if (ofField) entries += "/T" + holder.EncryptHex(name) + "\r";
    return entries + DefaultAppearance(holder, look);
  };
  TQXPDFLink& widget = AddFieldWidget(R);
  if (type != TQXFieldSettings::Text || !JoinTextField(widget, name, value, hint, entriesOf))
    widget.FValueStr += entriesOf(widget, FieldPart::Both);
}

// Fields of one name are one field with several places, as long as they say the same. It has the first hint.
// False for a widget that stays a field of its own.
bool TQXPDFDeviceEX::JoinTextField(TQXPDFLink& widget, const std::u16string& name,
                                   const std::u16string& value, std::u16string& hint,
                                   const FieldEntries& entriesOf) {
  TVEXAAcroForm& form = FormOf(*this);
  const auto [known, isNew] = form.FTextFields.try_emplace(name);
  TVEXAAcroForm::TextField& first = known->second;
  if (isNew) {
    first = {form.FFields.size() - 1, value, hint, widget.FValueStr + entriesOf(widget, FieldPart::Place)};
    return false;
  }
  if (first.value != value) {
    if (!std::exchange(form.FToldOfEqualNames, true))
      Error(qxeText,
            u"Fields of one name have different values, so programs fill in the first one alone: " + name);
    return false;
  }
  const auto addPlace = [&](TQXPDFLink& place) {
    std::string& field = first.field->FValueStr;
    field.insert(field.size() - 1, place.AsReferenceString() + " ");
    place.FValueStr += "/Parent " + first.field->AsReferenceString();
    place.FAnnotMode |= kNotAField;
  };
  if (!first.field) {
    if (!first.hint.empty()) hint = first.hint;  // entriesOf writes it
    first.field = PlaceAnnotation(std::make_unique<TQXPDFLink>(this), nullptr);
    first.field->FValueStr = entriesOf(*first.field, FieldPart::Field) + "/Kids []";
    TQXPDFLink& place = *std::exchange(form.FFields[first.listedAt], first.field);
    place.FValueStr = std::exchange(first.asPlace, {});
    addPlace(place);
  }
  widget.FValueStr += entriesOf(widget, FieldPart::Place);
  addPlace(widget);
  return true;
}

std::u16string TVEXAAcroForm::OwnNameOfCheckBox(const std::u16string& name) {
  const auto known = FCheckBoxes.find(name);
  if (known == FCheckBoxes.end()) return name;
  std::u16string own;
  do own = name + u'_' + IntToStr16(++known->second);
  while (FCheckBoxes.contains(own));
  return own;
}

// "name=1" or "1", also with a hint.
void TQXPDFDeviceEX::AddCheckBox(const TQXRect& R, std::u16string_view text) {
  if (!HasPageForField()) return;
  auto [field, hint] = SplitAt(text, kHintMark);
  auto [name, value, named] = SplitNameValue(field);
  if (!named) std::swap(name, value);
  std::u16string fieldName = !name.empty() ? std::u16string(name)
                             : named       ? UnnamedField()
                                           : CountedName(*this);
  TVEXAAcroForm& form = FormOf(*this);
  if (const int32_t number = std::exchange(FieldSettings.ownName, 0); number != 0) {
    std::u16string& own = form.FOwnNames[std::abs(number)];
    if (number > 0 || own.empty()) own = form.OwnNameOfCheckBox(fieldName);
    fieldName = own;
  }
  form.FCheckBoxes.try_emplace(fieldName, 1);
  const std::u16string state = value == u"1" || SameText(value, u"true") ? u"/Yes" : u"/Off";
  const std::u16string flags = IntToStr16(FieldSettings.fInitialFfValue);

  const TQXFieldLook look = LookOf(FieldSettings);
  TQXPDFLink& widget = *AddFormElement(R, u"003/Ff " + flags + u"/FT/Btn/V" + state + u"/AS" + state, look);
  std::string& entries = widget.FValueStr;
  entries += "/MK <</BC " + (look.borderColour == kNoColour ? "[0]" : ColourArray(look.borderColour));
  if (look.background != kNoColour) entries += "/BG " + ColourArray(look.background);
  entries += ">>/BS <</W 1/Type/Border>>";
  if (!hint.empty()) entries += "/TU(" + widget.EncryptClean(hint) + ")";
  entries += "/T(" + widget.EncryptClean(fieldName) + ")\r";
}

// Three digits of flags (1 a check box, 2 with a border), then the entries of the dictionary.
TQXPDFLink* TQXPDFDeviceEX::AddFormElement(const TQXRect& R, std::u16string_view text, TQXFieldLook look) {
  if (!HasPageForField()) return nullptr;
  constexpr size_t kFlagDigits = 3;
  const int32_t flags = StrToIntDef(text.substr(0, kFlagDigits), 0);
  const std::string entries = ToSystem(text.substr(std::min(kFlagDigits, text.size())));
  std::string appearance;
  if (flags & 1) {
    look.border = (flags & 2) != 0;
    appearance = "/AP << /N << " + DrawCheckAppearances(*this, R.Width(), R.Height(), look) + ">> >>\r";
  } else if (auto value = StringOfKey(entries, "/V")) {
    const int32_t fieldFlags = NumberOfKey(entries, "/Ff");
    look.multiLine = (fieldFlags & kMultiLine) != 0;
    look.secret = (fieldFlags & kPassword) != 0;
    look.align = NumberOfKey(entries, "/Q");
    appearance =
        "\r/AP <</N " + DrawTextAppearance(*this, value->Text(), R.Width(), R.Height(), look) + " >>";
  }
  TQXPDFLink& widget = AddFieldWidget(R);
  widget.FValueStr += EncipherStrings(widget, entries) + "\r/H /I" + appearance;
  return &widget;
}

TQXPDFLink* TQXPDFDeviceEX::AddHostField(const TQXHostField& field) {
  if (!HasPageForField()) return nullptr;
  const auto string = [](std::u16string_view text) { return FromUtf8(BinToHexString(UTF16BEString(text))); };
  std::u16string text;
  if (field.pushButton) {
    text = u"000/Ff " + IntToStr16(kPushButton) + u"/FT/Btn\r";
  } else if (field.checkBox) {
    text = u"001/Ff 0/FT/Btn\r";
    text += field.checked ? u"/V /Yes\r/AS/Yes\r" : u"/V /Off\r/AS/Off\r";
  } else {
    text = u"000/FT/Tx";
    if (field.multiLine) text += u"/Ff 4096";
    if (field.align != 0) text += field.align == 2 ? u"/Q 2\r" : u"/Q 1\r";
    text += u"/V" + string(field.value) + u"\r";
  }
  if (!field.hint.empty()) text += u"/TU " + string(field.hint);
  ++FieldNo;
  text += u"/DA (/Helv 0 Tf 0 g )/T(" + CountedName(*this) + u")";
  return AddFormElement(field.rect, text, {});
}

}  // namespace vexa
