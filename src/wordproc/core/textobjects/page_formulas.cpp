#include "wordproc/core/textobjects/page_formulas.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/textobjects/nested_fields.h"

namespace vexa {
namespace {

constexpr std::u16string_view kChoice = u"IF ", kComparing = u"<>=";

// Empty where it holds other fields, or none.
std::u16string WithPageNumbers(std::u16string_view instruction, const PageNumberOf& numberOf) {
  constexpr std::u16string_view kFields[] = {u"PAGE", u"NUMPAGES", u"SECTIONPAGES"};
  constexpr size_t kLongest = 1000;  // it is read again for each page
  if (instruction.size() > kLongest || instruction.find(kNestedFieldStart) == instruction.npos) return {};
  std::u16string text, inner;
  bool inField = false;
  for (const InstructionPart& part : PartsOfInstruction(instruction)) {
    if (part.mark == kNestedFieldStart && std::exchange(inField, true)) return {};
    if (!part.isResult) (inField ? inner : text) += part.text;
    if (part.mark != kNestedFieldEnd) continue;
    const std::u16string_view field = Trim(inner), name = field.substr(0, field.find(u' '));
    const auto known = std::ranges::find_if(kFields, [&](auto each) { return SameText(name, each); });
    if (known == std::end(kFields)) return {};
    text += numberOf(*known);
    inner.clear();
    inField = false;
  }
  return std::u16string(Trim(std::u16string_view(text).substr(0, text.find(u"\\* MERGEFORMAT"))));
}

std::optional<int64_t> TakeNumber(std::u16string_view& text) {
  constexpr size_t kMostDigits = 9;
  text = Trim(text);
  const size_t end = std::min(text.find_first_not_of(u"0123456789"), text.size());
  if (end > kMostDigits) return std::nullopt;
  const std::optional<int64_t> number = ParseInteger(text.substr(0, end));
  text.remove_prefix(end);
  text = Trim(text);
  return number;
}

std::u16string Sum(std::u16string_view text) {
  std::optional<int64_t> sum = TakeNumber(text);
  while (sum && !text.empty()) {
    const char16_t sign = text[0];
    text.remove_prefix(1);
    const std::optional<int64_t> next = TakeNumber(text);
    if (!next || (sign != u'+' && sign != u'-')) return {};
    *sum += sign == u'+' ? *next : -*next;
  }
  return sum ? IntToStr16(*sum) : std::u16string();
}

std::u16string_view TakeText(std::u16string_view& text) {
  text = Trim(text);
  const bool isQuoted = text.starts_with(u'"');
  text.remove_prefix(isQuoted);
  const size_t end = std::min(text.find(isQuoted ? u'"' : u' '), text.size());
  const std::u16string_view taken = text.substr(0, end);
  text.remove_prefix(std::min(end + 1, text.size()));
  return taken;
}

std::u16string Choice(std::u16string_view text) {
  const std::optional<int64_t> left = TakeNumber(text);
  const std::u16string_view sign = text.substr(0, text.find_first_not_of(kComparing));
  text.remove_prefix(sign.size());
  const std::optional<int64_t> right = TakeNumber(text);
  if (!left || !right || sign.empty()) return {};
  const char16_t found = *left < *right ? u'<' : *left > *right ? u'>' : u'=';
  const std::u16string_view first = TakeText(text), second = TakeText(text);
  const std::u16string_view chosen = sign.find(found) != sign.npos ? first : second;
  return std::u16string(chosen.empty() ? u" " : chosen);
}

}  // namespace

std::u16string TextOfPageFormula(std::u16string_view instruction, const PageNumberOf& numberOf) {
  const std::u16string text = WithPageNumbers(instruction, numberOf);
  if (text.starts_with(u'=')) return Sum(std::u16string_view(text).substr(1));
  return StartsWithText(text, kChoice) ? Choice(std::u16string_view(text).substr(kChoice.size())) : u"";
}

bool IsPageFormula(std::u16string_view instruction) {
  return !TextOfPageFormula(instruction, [](std::u16string_view) { return u"1"; }).empty();
}

}  // namespace vexa
