// The attributes of a style as lines that people can read and write:
//
//   Name=Heading   CharFont=Arial   CharColor=clRed   IndentLeft=720   TabR=9000.@clBlack
//
// A tab stop has its position, a sign for its fill, and the colour of that. The reader knows some friendly
// names too (Bold=1, Size=12).
#include <algorithm>

#include "platform/graphics/colours.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/attributes/code_values.h"
#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

// Writes a style as Name=value lines and reads such lines back into a style. Both ways use the
// same options, which a table of code ranges turns into the attributes that take part. Fonts,
// colours and texts are held as indexes, so they pass through the style's TQXRTFProps to become
// names. The writer puts names first, then attributes, then tab stops. The reader clears the
// chosen attributes unless told to keep them, then tries each line as a name, a default mark, a
// tab stop and an attribute, in that order.
struct IniRange {
  TQXStyleAsIniOption option;
  uint8_t first, last;
};
// Both ends of a range belong to it. Writing, reading and the clearing in ASetAsINI all go by this
// table, so a changed range changes all three.
constexpr IniRange kIniRanges[] = {{qxINI_CharAttr, 1, attr::kLastChar},
                                   {qxINI_ParAttr, attr::kFirstPar, attr::kLastLayout},
                                   {qxINI_Borders, attr::kFirstBorder, attr::kLastPar},
                                   {qxINI_ParSpecial, attr::kFirstSpecial, attr::kLastSpecial}};

// Known to the reader only. IniCode looks here first, so an alias wins over an attribute's own
// name.
constexpr std::pair<std::string_view, uint8_t> kCodeAliases[] = {
    {"Font", attr::CharFont},           {"Size", attr::CharFontSize},       {"BrdWidth", attr::BorderWidth},
    {"BrdLines", attr::BorderFlags},    {"BrdColor", attr::BorderColor},    {"Align", attr::Alignment},
    {"VertAlign", attr::VertAlignment}, {"Color", attr::BGColor},           {"Shading", attr::ShadingValue},
    {"FontColor", attr::CharColor},     {"FontBGColor", attr::CharBGColor}, {"Number", attr::NumberMode},
    {"NumLevel", attr::NumberLevel},    {"IsOutline", attr::ParIsOutline},  {"KeepTogther", attr::ParKeep},
    {"KeepWithNext", attr::ParKeepN}};

constexpr std::pair<std::string_view, TOneWrtStyle> kStyleAliases[] = {{"Bold", afsBold},
                                                                       {"Italic", afsItalic},
                                                                       {"Underlined", afsUnderline},
                                                                       {"Underline", afsUnderline},
                                                                       {"Strikeout", afsStrikeOut}};

// The place of a sign is its fill minus tkDots: "." is tkDots itself and "-" is two further.
// AddIniTabStops uses the fill as an index unchecked, so a new fill needs its sign at the matching
// place.
constexpr std::u16string_view kFillSigns = u".*-_~=>";  // from tkDots on

bool IsSelected(uint8_t code, TQXStyleAsIniOptions options) {
  return std::ranges::any_of(kIniRanges, [&](const IniRange& range) {
    return options.Has(range.option) && code >= range.first && code <= range.last;
  });
}

std::u16string IniColour(const TQXRTFProps* props, int index) {
  return FromUtf8(ColourToIdent(props ? props->PaletteEntries(index) : kNoColour));
}

// Without props there are no names to look up, and the bare number is written. A missing colour
// also stays a number, as ReadIniAttribute takes "0" for a colour as an index and not as a name.
std::u16string IniValue(const TQXRTFProps* props, uint8_t code, int value) {
  if (!props || IsNoColour(code, value)) return IntToStr16(value);
  if (code == attr::CharFont) return props->GetFontName(value);
  if (HoldsText(code)) return props->ANumberToString(value);
  return HoldsColour(code) ? IniColour(props, value) : IntToStr16(value);
}

void AddIniWords(const TQXTextStyle& style, TQXStyleAsIniOptions options, TStringList& lines) {
  for (uint32_t word : style.Words()) {
    const uint8_t code = AttrCode(word);
    // With qxINI_GetNumberDescription, AGetAsINI writes the words of the numbering style
    // themselves, so the reference to that style is left out.
    if (!IsSelected(code, options) || (code == attr::NumberStyle && options.Has(qxINI_GetNumberDescription)))
      continue;
    lines.Add(FromUtf8(QXCodeRecord(code).name) + u'=' + IniValue(style.RTFProps(), code, AttrValue(word)));
  }
}

void AddIniNames(const TQXTextStyle& style, TStringList& lines) {
  if (!style.Name().empty()) lines.Add(u"Name=" + style.Name());
  // The name comes from the base style if one is bound, and otherwise from the text kept in
  // OpenBaseStyle.
  const auto base = style.ABaseStyle() ? style.ABaseStyleName() : style.AGetStringProp(attr::OpenBaseStyle);
  if (base) lines.Add(u"StyleBaseOn=" + *base);
  if (const auto next = style.AGetStringProp(attr::NextStyle)) lines.Add(u"StyleNextName=" + *next);
}

void AddIniTabStops(const TQXTextStyle& style, TStringList& lines) {
  for (int index = 0; index < style.TabstopCount(); ++index) {
    const TabStop stop = style.TabstopGet(index);
    // A kind without a name could not be read back, so the stop is passed over.
    if (stop.kind >= kTabKindNames.size()) continue;
    std::u16string line = FromUtf8(kTabKindNames[stop.kind]) + u'=' + IntToStr16(stop.position);
    if (stop.fill != tkNoFill) line += kFillSigns[stop.fill - tkDots];
    lines.Add(line + u'@' + IniColour(style.RTFProps(), stop.colour));
  }
}

// True means that the line is used up. ASetAsINI then goes to the next line without counting this
// one.
bool ReadIniName(TQXTextStyle& style, std::string_view name, std::u16string_view value) {
  if (SameText(name, "Name"))
    style.SetName(value);
  else if (SameText(name, "StyleBaseOn"))
    style.BindBaseStyleByName(value);
  else if (SameText(name, "StyleNextName"))
    style.ASetStringProp(attr::NextStyle, value);
  else
    return false;
  return true;
}

// Takes "9000.@clBlack" apart into "9000." and the colour, then cuts the "." off as the fill,
// leaving 9000. If no number remains, it returns false before touching the style, and the line is
// tried as an attribute.
bool ReadIniTabStop(TQXTextStyle& style, std::string_view name, std::u16string_view value) {
  const auto kind =
      std::ranges::find_if(kTabKindNames, [=](std::string_view known) { return SameText(known, name); });
  if (kind == kTabKindNames.end()) return false;
  auto [digits, colour, hasColour] = SplitNameValue(value, u'@');
  const size_t sign = digits.empty() ? kFillSigns.npos : kFillSigns.find(digits.back());
  if (sign != kFillSigns.npos) digits.remove_suffix(1);
  if (!ParseInteger(digits)) return false;
  // The colour is entered into the table of the props. Without props or an "@" part, index 0 is
  // used.
  style.TabstopAdd(StrToIntDef(digits, 0), static_cast<TTabKind>(kind - kTabKindNames.begin()),
                   sign == kFillSigns.npos ? tkNoFill : static_cast<TTabFill>(sign + tkDots),
                   hasColour && style.RTFProps() ? style.RTFProps()->AddColor(colour) : 0);
  return true;
}

uint8_t IniCode(std::string_view name) {
  for (const auto& [alias, code] : kCodeAliases)
    if (SameText(alias, name)) return code;
  return QXCodeOfName(name, false);
}

// Returns whether the line counts.
bool ReadIniAttribute(TQXTextStyle& style, std::string_view name, std::u16string_view value,
                      TQXStyleAsIniOptions options) {
  // Text that is no number gives 0, which switches a style such as Bold off.
  const int number = StrToIntDef(value, 0);
  for (const auto& [alias, bit] : kStyleAliases)
    if (SameText(alias, name)) style.ASetCharStyle(number >= 1, {bit});
  const uint8_t code = IniCode(name);
  if (!IsSelected(code, options)) return false;
  if (code == attr::CharFont)
    style.ASetFontName(value);
  else if (HoldsText(code))
    style.ASetStringProp(code, value);
  else if (HoldsColour(code) && value != u"0")
    style.ASetColorString(code, value);
  else
    style.ASet(code, SameText(name, "Size") ? QXMulDiv(number, 100, 1) : number);
  return code != attr::CharFont;
}

}  // namespace

int TQXTextStyle::AGetAsINI(TStringList& lines, TQXStyleAsIniOptions options) const {
  if (options.Has(qxINI_Names)) AddIniNames(*this, lines);
  if (options.Has(qxINI_IsDefaultStyle)) lines.Add(u"IsDefault=1");
  // Counting starts here, so names and the default mark are not part of the result.
  const int before = lines.Count();
  const TQXTextStyle* numbering = options.Has(qxINI_GetNumberDescription) ? GetNumberStyle() : nullptr;
  // The words of the numbering style go first, so a reader that takes the lines in order meets the
  // style's own values last. A style that is its own numbering style is not written twice.
  if (numbering && numbering != this) AddIniWords(*numbering, options, lines);
  AddIniWords(*this, options, lines);
  if (options.Has(qxINI_Tabstops)) AddIniTabStops(*this, lines);
  return lines.Count() - before;
}

int TQXTextStyle::ASetAsINI(const TStringList& lines, TQXStyleAsIniOptions options,
                            TQXRTFStyleElement* element) {
  // Only ranges chosen by the options are emptied; attributes outside them survive.
  if (!options.Has(qxINI_KeepExisting)) {
    for (const IniRange& range : kIniRanges)
      if (options.Has(range.option)) ADelAllFromTo(range.first, range.last);
    if (options.Has(qxINI_Tabstops)) TabstopClear();
  }
  int count = 0;
  for (int index = 0; index < lines.Count(); ++index) {
    const auto line = SplitNameValue(lines.Line(index));
    const std::string name = ToUtf8(line.name);
    if (options.Has(qxINI_Names) && ReadIniName(*this, name, line.value)) continue;
    // Only the value "1" sets the mark. No line clears it.
    if (element && line.value == u"1" && (SameText(name, "IsDefault") || SameText(name, "IsDefaultStyle")))
      element->SetIsDefault(true);
    else if ((options.Has(qxINI_Tabstops) && ReadIniTabStop(*this, name, line.value)) ||
             ReadIniAttribute(*this, name, line.value, options))
      ++count;
  }
  // Name lines changed only the style, so the element is given the name here, provided it holds
  // this very style.
  if (element && &element->TextStyle() == this) element->SetName(std::u16string(Name()));
  return count;
}

}  // namespace vexa
