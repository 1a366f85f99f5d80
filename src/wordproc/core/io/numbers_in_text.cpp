#include "wordproc/core/io/numbers_in_text.h"

#include <algorithm>
#include <optional>

#include "platform/files/debug_output.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

struct Level {
  int mode;
  std::u16string_view before, after;
};
constexpr Level kNumbers[] = {
    {kNumberDecimal, u"", u")"},  {kNumberLowerLetter, u"", u")"},  {kNumberLowerRoman, u"", u")"},
    {kNumberDecimal, u"(", u")"}, {kNumberLowerLetter, u"(", u")"}, {kNumberLowerRoman, u"(", u")"},
    {kNumberDecimal, u"", u"."},  {kNumberLowerLetter, u"", u"."},  {kNumberLowerRoman, u"", u"."}};
constexpr Level kOutline[] = {
    {kNumberUpperRoman, u"", u"."},  {kNumberUpperLetter, u"", u"."},  {kNumberDecimal, u"", u"."},
    {kNumberLowerLetter, u"", u")"}, {kNumberDecimal, u"(", u")"},     {kNumberLowerLetter, u"(", u")"},
    {kNumberLowerRoman, u"(", u")"}, {kNumberLowerLetter, u"(", u")"}, {kNumberLowerRoman, u"(", u")"}};
constexpr std::u16string_view kNames[] = {u"NumberDefault", u"OutlineDefault", u"LegalDefault"};
constexpr int kLegal = 2;

// The number behind a switch.
std::optional<int> ValueOf(std::u16string_view arguments, std::u16string_view name) {
  const size_t found = arguments.find(name);
  if (found == arguments.npos) return std::nullopt;
  arguments.remove_prefix(
      std::min(arguments.find_first_not_of(u" \"", found + name.size()), arguments.size()));
  return StrToIntDef(arguments.substr(0, arguments.find_first_not_of(u"0123456789")), 1);
}

}  // namespace

std::u16string NumbersInText::NumberOf(const TQXTextObj& field, bool isInList) {
  constexpr int kHighestStart = 32'767;
  if (!field.NameIs(u"LISTNUM")) return {};
  const std::u16string arguments = field.Source();
  const std::u16string_view words = Trim(arguments);
  const auto named =
      std::ranges::find_if(kNames, [&](auto name) { return arguments.find(name) != arguments.npos; });
  const std::optional<int> said = ValueOf(arguments, u"\\l");
  const bool isOfAnother = named == std::end(kNames) && (isInList || (!words.empty() && words[0] != u'\\'));
  if (isOfAnother || (isInList && !said)) {
    DebugOutput(u"A number within a text is not shown: LISTNUM " + arguments);
    return {};
  }
  const auto list = named == std::end(kNames) ? 0 : static_cast<int>(named - kNames);
  const int level = std::clamp(said.value_or(1), 1, kLevels) - 1;
  std::array<int, kLevels>& counts = counts_[list];
  if (const std::optional<int> start = ValueOf(arguments, u"\\s"))
    counts[level] = std::clamp(*start, 0, kHighestStart);
  else
    ++counts[level];
  std::fill(counts.begin() + level + 1, counts.end(), 0);
  if (list != kLegal) {
    const auto& [mode, before, after] = (list == 0 ? kNumbers : kOutline)[level];
    return std::u16string(before).append(QXNumberText(counts[level], mode)).append(after);
  }
  std::u16string number;
  for (int i = 0; i <= level; ++i) number += IntToStr16(std::max(counts[i], i < level ? 1 : 0)) + u'.';
  return number;
}

}  // namespace vexa
