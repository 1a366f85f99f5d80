/*
 * Stores the name and parameters of a tag and converts parameter values on request. Values are
 * kept as they were added, quotes included; ParamString and ParamStringValue strip these, and the
 * numeric, comparing and decoding methods build on those two. Names go through ParamIndex, whose
 * -1 for an absent parameter ParamStringValue turns into an empty text. Entities and percent
 * escapes are decoded only by the Normalized methods.
 */
#include "wordproc/core/io/tag_parser.h"

#include <algorithm>

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/basics/hex_data.h"
#include "wordproc/core/basics/html_entities.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

std::u16string_view WithoutQuotes(std::u16string_view value) {
  // Each end is tested by itself, so an unpaired quote goes too. A lone quote leaves an empty
  // view, on which the second test fails harmlessly.
  if (value.starts_with(u'"') || value.starts_with(u'\'')) value.remove_prefix(1);
  if (value.ends_with(u'"') || value.ends_with(u'\'')) value.remove_suffix(1);
  return value;
}

void AppendEscapedCode(std::u16string& text, int code) {
  // Codes from 128 to 255 are handed on as single ANSI bytes, not as code points.
  if (code >= 128 && code <= 255)
    text += QXAnsiCharacter(static_cast<uint8_t>(code));
  else
    text += code == 0 ? std::u16string(1, u'\0') : QXCodePointToString(code);
}

// Both answer how many characters they have taken.
size_t AppendEntity(std::u16string& text, std::u16string_view rest) {
  constexpr size_t kLongestEntity = 32;
  const std::u16string_view start = rest.substr(1, kLongestEntity);
  const std::u16string_view name = start.substr(0, start.find(u';'));
  const int code = QXNamedEntityLookup(ToUtf8(name));
  // A result of 0 or less counts as unknown, and the "&" stays as text. Only the name "#0" may
  // really mean character 0.
  if (code <= 0 && name != u"#0") {
    text += u'&';
    return 1;
  }
  AppendEscapedCode(text, code);
  // The 2 covers "&" and ";": "&amp;" takes 3 + 2 = 5. At the end of the input the ";" may be
  // absent, and the limit keeps "&amp" at 4.
  return std::min(name.size() + 2, rest.size());
}

size_t AppendPercentEscape(std::u16string& text, std::u16string_view rest) {
  if (rest[1] == u'%') {
    text += u'%';
    return 2;
  }
  // The caller guarantees at least three characters. "%20" gives 2 and 0, so 2 << 4 | 0 = 32, a
  // space.
  const int high = QXHexDigit(rest[1]), low = QXHexDigit(rest[2]);
  if (high < 0 || low < 0) return 1;
  AppendEscapedCode(text, high << 4 | low);
  return 3;
}

}  // namespace

TQXCustomHTMLTag::TQXCustomHTMLTag(std::u16string_view name, TQXCustomHTMLTagTyp typ) : typ_(typ) {
  SetName(name);
}

void TQXCustomHTMLTag::SetName(std::u16string_view name) {
  // Both forms change together, since NameEqual compares with the lower-case one exactly.
  name_ = name;
  lowercaseName_ = FoldAscii(name_);
}

void TQXCustomHTMLTag::AddParam(std::u16string_view name, std::u16string_view value) {
  // Nothing is replaced. ParamIndex finds the first of two equal names, so the second is reached
  // only by its index.
  params_.push_back({FoldAscii(name), std::u16string(value)});
}

int TQXCustomHTMLTag::ParamIndex(std::u16string_view name) const {
  for (int i = 0; i < ParamCount(); ++i)
    if (SameText(params_[i].name, name)) return i;
  return -1;
}

std::u16string TQXCustomHTMLTag::GetParam(int index) const {
  return params_.at(index).name + u'=' + params_[index].value;
}

std::u16string TQXCustomHTMLTag::GetDelimitedText(char16_t delimiter) const {
  std::u16string text;
  for (int i = 0; i < ParamCount(); ++i) {
    if (i > 0) text += delimiter;
    text += GetParam(i);
  }
  return text;
}

std::u16string TQXCustomHTMLTag::ParamString(std::u16string_view name, std::u16string_view fallback) const {
  const int index = ParamIndex(name);
  // The fallback is returned with any quotes it has. It stands in for an absent parameter, not for
  // an empty one.
  return std::u16string(index < 0 ? fallback : WithoutQuotes(params_[index].value));
}

std::u16string TQXCustomHTMLTag::ParamStringValue(int index) const {
  if (index < 0 || index >= ParamCount()) return {};
  return std::u16string(WithoutQuotes(WithoutQuotes(params_[index].value)));
}

int TQXCustomHTMLTag::ParamValue(std::u16string_view name, int fallback) const {
  std::u16string value = ParamStringValue(ParamIndex(name));
  // Cuts behind the last digit: "50%" becomes "50". Without a digit npos + 1 is 0, the text
  // becomes empty and the fallback is used. Hexadecimal values are spared, as "$1F" would shrink
  // to "$1".
  if (!value.starts_with(u'$')) value.resize(value.find_last_of(u"0123456789") + 1);
  return StrToIntDef(value, fallback);
}

int TQXCustomHTMLTag::ParamValue(int index, int fallback) const {
  return StrToIntDef(ParamStringValue(index), fallback);
}

TQXCustomHTMLTag::Measure TQXCustomHTMLTag::ParamValueF(std::u16string_view name, double fallback) const {
  const int index = ParamIndex(name);
  if (index < 0) return {fallback, {}};
  const std::u16string value = ParamStringValue(index);
  // For "1.25in" the end is first 1, at the dot, then 4, which gives 1.25 and "in". Reading
  // value[end] at the very end is allowed and yields a null character.
  size_t end = std::min(value.find_first_not_of(u"0123456789"), value.size());
  if (value[end] == u'.') end = std::min(value.find_first_not_of(u"0123456789", end + 1), value.size());
  // The leading zero makes ".5em" read as 0.5 and gives "auto" the number 0, with "auto" as its
  // unit.
  const double number = ParseFloat(u'0' + value.substr(0, end)).value_or(0);
  return {number, value[end] == u'.' ? std::u16string() : value.substr(end)};
}

bool TQXCustomHTMLTag::ParamEqual(std::u16string_view name, std::u16string_view value) const {
  // An absent parameter reads as empty and so equals an empty value.
  return SameText(ParamString(name), value);
}

// Not the opposite of ParamEqualsFalse: for an absent parameter or a value such as "yes" both
// answer false.
bool TQXCustomHTMLTag::ParamEqualsTrue(std::u16string_view name) const {
  return ParamEqual(name, u"1") || ParamEqual(name, u"true");
}

bool TQXCustomHTMLTag::ParamEqualsFalse(std::u16string_view name) const {
  return ParamEqual(name, u"0") || ParamEqual(name, u"false");
}

int TQXCustomHTMLTag::ParamStringInArray(std::u16string_view name,
                                         std::span<const std::u16string_view> values,
                                         bool exceptionIfNotFound, int offset) const {
  const int index = ParamIndex(name);
  const std::u16string value = ParamStringValue(index);
  // The search starts behind the offset, so by default entry 0 is passed over and 0 is free to
  // mean "not found". The answer counts from the start of the array: "right" in {"", "left",
  // "right"} is 2. Letter case matters here.
  for (int i = std::max(offset + 1, 0); index >= 0 && i < std::ssize(values); ++i)
    if (values[i] == value) return i;
  if (!exceptionIfNotFound) return 0;
  const std::string param = "Param " + ToUtf8(name), tag = "<" + ToUtf8(name_) + ">";
  if (index < 0) throw Error(param + " not found in " + tag + "!");
  throw Error(param + " in " + tag + " has unexpected value " + ToUtf8(value) + "!");
}

std::u16string TQXCustomHTMLTag::NormalizedParamString(std::u16string_view name, std::u16string_view fallback,
                                                       bool ignorePercentSigns) const {
  const std::u16string value = ParamString(name, fallback);
  std::u16string text;
  // Each round takes at least one character, so the loop ends. Decoded text is not read again:
  // "&amp;lt;" becomes "&lt;" and not "<".
  for (std::u16string_view rest = value; !rest.empty();) {
    size_t taken = 1;
    if (rest[0] == u'&')
      taken = AppendEntity(text, rest);
    else if (rest[0] == u'%' && rest.size() > 2 && !ignorePercentSigns)
      taken = AppendPercentEscape(text, rest);
    else
      text += rest[0];
    rest.remove_prefix(taken);
  }
  return text;
}

std::string TQXCustomHTMLTag::NormalizedParamUTF8String(std::u16string_view name,
                                                        std::u16string_view fallback,
                                                        bool ignorePercentSigns) const {
  return ToUtf8(NormalizedParamString(name, fallback, ignorePercentSigns));
}

void TQXCustomHTMLTag::AssignParamsTo(TStringList& lines) const {
  lines.Clear();
  // The text of a CDATA section comes first, ahead of any parameters.
  if (typ_ == qxXMLCDATA) lines.Add(text_);
  for (int i = 0; i < ParamCount(); ++i) lines.Add(GetParam(i));
}

void TQXCustomHTMLTag::AddExtraParamToObject(std::u16string_view name, TQXTextObj& textObj) const {
  const std::u16string value = ParamString(name);
  // An absent or empty parameter adds no entry, and MakeExtra is not called for it.
  if (!value.empty()) textObj.MakeExtra()->Add(std::u16string(name) + u'=' + value);
}

}  // namespace vexa
