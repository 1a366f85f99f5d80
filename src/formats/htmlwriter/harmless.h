// What a document may put into a page unescaped. A document comes from anywhere, and a page runs scripts.
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace vexa {

bool IsTextBlockTag(std::u16string_view name);    // "p", "h1", "div" and the like, in any letter case
bool IsHarmlessAddress(std::u16string_view url);  // following it runs no script
// Whether a style attribute leaves the element in its text. Others could cover the page, or the site that
// shows it.
bool IsHarmlessStyle(std::u16string_view css);

using OpenTags = std::map<std::u16string, int>;  // how many of each name
// Whether markup is text and whole tags that only show something. It may close no more tags than markup has
// opened before: the page may stand within another one.
bool IsHarmlessMarkup(std::u16string_view markup, OpenTags& open);

// What the name of a style is to a page: "h2.title" and "#top" are selectors, all others classes. A rule and
// the tag that it is for must both ask.
struct StyleSelector {
  std::u16string element;  // in front of a class, when the name begins with a tag
  std::u16string name;
  bool isId = false;
};
StyleSelector SelectorOf(std::u16string_view styleName);

}  // namespace vexa
