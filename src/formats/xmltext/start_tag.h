// A tag in the making, which stays well-formed whatever names and values a document offers.
#pragma once

#include <string>
#include <string_view>
#include <unordered_set>

namespace vexa::xmltext {

bool IsName(std::u16string_view text);                   // for XML, and for the parser of tags
void AppendEscaped(std::u16string& markup, char16_t c);  // nothing for what XML cannot hold

class StartTag {
 public:
  explicit StartTag(std::u16string_view name) : name_(name) {}

  // These leave out namespaces, and what has no proper name or that of an earlier attribute.
  StartTag& Set(std::u16string_view name, std::u16string_view value);
  StartTag& SetIfAny(std::u16string_view name, std::u16string_view value);
  StartTag& SetPairs(std::u16string_view commaText);  // "a=1","b=2"

  const std::u16string& Name() const { return name_; }
  std::u16string Opening() const { return u'<' + name_ + attributes_ + u'>'; }
  std::u16string Empty() const { return u'<' + name_ + attributes_ + u"/>"; }

 private:
  std::u16string name_, attributes_;
  std::unordered_set<std::u16string> taken_;
};

}  // namespace vexa::xmltext
