#include "pdf/forms/field_settings.h"

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {

void TQXFieldSettings::Reset(bool keepInstalledFont) {
  std::u16string installed = std::move(fFieldFontEx);
  *this = {};
  if (keepInstalledFont) fFieldFontEx = std::move(installed);
}

void TQXFieldSettings::Apply(std::u16string_view setting) {
  const auto parts = SplitNameValue(setting);
  if (!parts.hasValue) return;
  const std::u16string_view key = parts.name, value = parts.value;
  auto is = [key](std::u16string_view name) { return SameText(key, name); };
  auto colour = [value] { return static_cast<Colour>(StrToIntDef(value, static_cast<int32_t>(kNoColour))); };

  if (is(u"RESET")) Reset(false);
  if (is(u"MULTI")) fFieldMulti = value == u"1";
  if (is(u"SIZE")) fFieldFontSize = value;
  if (is(u"FONT")) fFieldFont = value;
  if (is(u"FONTEX")) fFieldFontEx = value;
  if (is(u"CHARSET")) fFieldCharSet = StrToIntDef(value, 0);
  if (is(u"FIELDFLAGS")) fInitialFfValue = StrToIntDef(value, 0);
  if (is(u"OWNNAME")) ownName = StrToIntDef(value, 0);
  if (is(u"BORDER")) border = value == u"1";
  if (is(u"BGCOLOR")) fFieldBGColor = colour();
  if (is(u"FONTCOLOR")) fFieldFontColor = colour();
  if (is(u"BORDERCOLOR")) fFieldBorderColor = colour();
  if (is(u"LINECOLOR")) fFieldLineColor = colour();
  if (is(u"SIG")) fFieldType = Signature;
  if (is(u"BUTTON")) fFieldType = Button;
  if (is(u"ITEMS")) {
    fFieldType = Choice;
    fFieldItems = value;
  }
}

}  // namespace vexa
