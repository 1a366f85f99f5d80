#include "formats/htmlwriter/harmless.h"

#include <algorithm>
#include <utility>

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// clang-format off
constexpr std::u16string_view kTextBlockTags[] = {
    u"div", u"p", u"h1", u"h2", u"h3", u"h4", u"h5", u"h6", u"h7", u"center", u"blockquote", u"code", u"pre",
    u"address", u"dl", u"dt", u"dd"};
constexpr std::u16string_view kOtherShowingTags[] = {
    u"a", u"abbr", u"b", u"big", u"br", u"caption", u"cite", u"del", u"em", u"font", u"hr", u"i", u"img", u"ins",
    u"li", u"mark", u"ol", u"q", u"s", u"small", u"span", u"strike", u"strong", u"sub", u"sup", u"table",
    u"tbody", u"td", u"tfoot", u"th", u"thead", u"tr", u"u", u"ul", u"wbr"};
// clang-format on

bool IsWordCharacter(char16_t c) {
  return (c >= u'0' && c <= u'9') || (FoldAscii(c) >= u'a' && FoldAscii(c) <= u'z');
}

// In small letters, or empty. Signs that no scheme can have are left out: writer and browser pass over some.
std::u16string SchemeOf(std::u16string_view url) {
  const size_t end = url.find(u':');
  std::u16string scheme = end == url.npos ? std::u16string() : FoldAscii(url.substr(0, end));
  std::erase_if(scheme, [](char16_t c) { return !IsWordCharacter(c); });
  return scheme;
}

// The parameters are: name, name="value" or name=word, with blanks between them.
bool AreHarmlessParams(std::u16string_view rest) {
  const auto word = [&rest](std::u16string_view also) {
    const auto end = std::ranges::find_if_not(
        rest, [&](char16_t c) { return IsWordCharacter(c) || also.find(c) != also.npos; });
    const std::u16string_view taken(rest.begin(), end);
    rest.remove_prefix(taken.size());
    return taken;
  };
  while (!(rest = TrimLeft(rest)).empty() && rest != u"/") {
    const std::u16string_view name = word(u"-");
    if (name.empty() || StartsWithText(name, u"on")) return false;
    if (!rest.starts_with(u'=')) continue;
    rest.remove_prefix(1);
    if (!rest.starts_with(u'"') && !rest.starts_with(u'\'')) {
      if (word(u"#%-._").empty() || (!rest.empty() && !IsBlank(rest[0]) && rest != u"/")) return false;
      continue;
    }
    const size_t end = rest.find(rest[0], 1);
    if (end == rest.npos) return false;
    // An entity could spell a scheme or a property.
    const std::u16string_view value = rest.substr(1, end - 1);
    const size_t entity = value.find(u'&');
    if (SameText(name, u"style") && (entity != value.npos || !IsHarmlessStyle(value))) return false;
    if (!IsHarmlessAddress(value) || entity < value.find_first_of(u"/?")) return false;
    rest.remove_prefix(end + 1);
  }
  return true;
}

}  // namespace

bool IsTextBlockTag(std::u16string_view name) {
  return std::ranges::count(kTextBlockTags, FoldAscii(name)) > 0;
}

bool IsHarmlessAddress(std::u16string_view url) {
  const std::u16string scheme = SchemeOf(url);
  return scheme != u"javascript" && scheme != u"vbscript" && scheme != u"data";
}

// Signs that no property can have are left out, as in a scheme. An escape or a comment could spell one.
bool IsHarmlessStyle(std::u16string_view css) {
  constexpr std::u16string_view kMoving[] = {
      u"position", u"transform", u"webkittransform", u"translate", u"scale", u"zoom", u"inset"};
  for (NameValue<char16_t> rest{{}, css, true}; rest.hasValue;) {
    rest = SplitNameValue(rest.value, u';');
    std::u16string property = FoldAscii(SplitNameValue(rest.name, u':').name);
    if (property.find_first_of(u"\\/") != property.npos) return false;
    std::erase_if(property, [](char16_t c) { return !IsWordCharacter(c); });
    if (std::ranges::count(kMoving, property) > 0) return false;
  }
  return true;
}

bool IsHarmlessMarkup(std::u16string_view markup, OpenTags& open) {
  OpenTags openThen = open;
  for (size_t start; (start = markup.find(u'<')) != markup.npos;) {
    const size_t end = markup.find(u'>', start);
    if (end == markup.npos) return false;
    std::u16string_view tag = markup.substr(start + 1, end - start - 1);
    const bool closes = tag.starts_with(u'/');
    if (closes) tag.remove_prefix(1);
    const std::u16string name = FoldAscii({tag.begin(), std::ranges::find_if_not(tag, IsWordCharacter)});
    tag.remove_prefix(name.size());
    if (!IsTextBlockTag(name) && std::ranges::count(kOtherShowingTags, name) == 0) return false;
    if ((!tag.empty() && !IsBlank(tag[0]) && tag != u"/") || !AreHarmlessParams(tag)) return false;
    if ((openThen[name] += closes ? -1 : 1) < 0) return false;
    markup.remove_prefix(end + 1);
  }
  open = std::move(openThen);
  return true;
}

StyleSelector SelectorOf(std::u16string_view styleName) {
  const size_t mark = styleName.find_first_of(u".#");
  if (mark == styleName.npos || mark + 1 == styleName.size()) return {.name = std::u16string(styleName)};
  const std::u16string element = FoldAscii(styleName.substr(0, mark));
  if (!element.empty() && !IsTextBlockTag(element) && std::ranges::count(kOtherShowingTags, element) == 0)
    return {.name = std::u16string(styleName)};
  return {.element = element,
          .name = std::u16string(styleName.substr(mark + 1)),
          .isId = styleName[mark] == u'#'};
}

}  // namespace vexa
