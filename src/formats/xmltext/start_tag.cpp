/*
 * Builds the text of one XML tag from names and values that may hold anything. Each attribute
 * passes through Set, which checks the name and escapes the value, and the accepted ones gather in
 * one string that Opening and Empty wrap in brackets. The element's own name is not checked, so
 * callers can test it with IsName.
 */
#include "formats/xmltext/start_tag.h"

#include <algorithm>

#include "formats/xml/xml_escape.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"

namespace vexa::xmltext {

bool IsName(std::u16string_view text) {
  constexpr size_t kLongestName = 49;
  const auto starts = [](char16_t c) { return c == u'_' || (FoldAscii(c) >= u'a' && FoldAscii(c) <= u'z'); };
  const auto goesOn = [&](char16_t c) {
    // The range up to ':' takes in the digits and the colon, which follows '9'.
    return starts(c) || (c >= u'0' && c <= u':') || c == u'-' || c == u'.';
  };
  return !text.empty() && text.size() <= kLongestName && starts(text[0]) && std::ranges::all_of(text, goesOn);
}

// Without one no element means anything to a browser, such as the script of a stranger's text.
bool IsNamespace(std::u16string_view name) {
  return SameText(name.substr(0, name.find(u':')), u"xmlns");
}

void AppendEscaped(std::u16string& markup, char16_t c) {
  AppendXmlEscaped(markup, c, XmlQuotes::ByNumber);
}

StartTag& StartTag::Set(std::u16string_view name, std::u16string_view value) {
  // The insertion comes last, so a refused name is not recorded. The first value of a name wins,
  // whatever its case.
  if (!IsName(name) || IsNamespace(name) || !taken_.insert(FoldAscii(name)).second) return *this;
  attributes_.append(u" ").append(name).append(u"=\"");
  for (char16_t c : value) AppendEscaped(attributes_, c);
  attributes_ += u'"';
  return *this;
}

StartTag& StartTag::SetIfAny(std::u16string_view name, std::u16string_view value) {
  return value.empty() ? *this : Set(name, value);
}

StartTag& StartTag::SetPairs(std::u16string_view commaText) {
  TStringList pairs;
  pairs.SetCommaText(commaText);
  for (int i = 0; i < pairs.Count(); ++i)
    if (const auto pair = SplitNameValue(pairs.Line(i)); pair.hasValue) Set(pair.name, pair.value);
  return *this;
}

}  // namespace vexa::xmltext
