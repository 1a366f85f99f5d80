// The items of an attribute text, one after the other: a name, ":", a value and ";".
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vexa {

struct AttributeItem {
  // What the value is, by its first character: a quote, a digit or "-", anything else.
  enum Kind { kText, kNumber, kColour };

  std::string_view name;
  std::string_view value;  // without its quotes
  Kind kind = kColour;

  std::optional<int> Number() const;
  std::optional<int> NumberedCode() const;  // 17 for the name "P17"; 0 when the rest of it is no number
};

// Takes the first item off the text. Nothing when no ":" is left.
std::optional<AttributeItem> TakeAttributeItem(std::string_view& text);

// The text in UTF-8, between quotes. Nothing is escaped, so a text with quotes of both kinds loses the double
// ones.
std::string QuotedAttributeText(std::u16string_view text);

}  // namespace vexa
