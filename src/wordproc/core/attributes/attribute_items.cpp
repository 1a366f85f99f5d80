/*
 * Cuts an attribute text into items without copying: name and value are views into the text passed
 * in and live no longer than it does. The caller repeats TakeAttributeItem, which shortens the
 * text each time, until it returns nothing.
 */
#include "wordproc/core/attributes/attribute_items.h"

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

void DropBlanks(std::string_view& text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
}

std::string_view TakeUntil(std::string_view& text, char end) {
  const auto halves = SplitNameValue(text, end);
  text = halves.value;
  return halves.name;
}

}  // namespace

std::optional<int> AttributeItem::Number() const {
  const auto number = ParseInteger(FromUtf8(value));
  // A number that does not fit into an int counts as none.
  if (!number || *number != static_cast<int>(*number)) return std::nullopt;
  return static_cast<int>(*number);
}

std::optional<int> AttributeItem::NumberedCode() const {
  // The digit keeps names such as "PAR_NAME" from being taken for codes.
  if (name.size() < 2 || name[0] != 'P' || name[1] < '1' || name[1] > '9') return std::nullopt;
  return StrToIntDef(name.substr(1), 0);
}

std::optional<AttributeItem> TakeAttributeItem(std::string_view& text) {
  if (text.find(':') == text.npos) return std::nullopt;
  DropBlanks(text);
  const std::string_view name = TakeUntil(text, ':');
  DropBlanks(text);
  if (text.empty()) return std::nullopt;
  const char first = text.front();
  if (first != '\'' && first != '"') {
    const bool isNumber = first == '-' || (first >= '0' && first <= '9');
    return AttributeItem{name, Trim(TakeUntil(text, ';')),
                         isNumber ? AttributeItem::kNumber : AttributeItem::kColour};
  }
  text.remove_prefix(1);
  // Only the same quote ends the value, so ";", ":" and the other quote may stand in it.
  const std::string_view value = TakeUntil(text, first);
  DropBlanks(text);
  if (text.starts_with(';')) text.remove_prefix(1);
  return AttributeItem{name, value, AttributeItem::kText};
}

std::string QuotedAttributeText(std::u16string_view text) {
  std::string bytes = ToUtf8(text);
  const char quote = bytes.find('\'') == bytes.npos ? '\'' : '"';
  // Erases nothing when the single quote was chosen, since the text then has none.
  std::erase(bytes, quote);
  return quote + bytes + quote;
}

}  // namespace vexa
