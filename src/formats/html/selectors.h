// Rules for elements in others, or with several classes: "table.items td", "ul.menu > li", "tr.item.last".
//
//   selector  part { blank part | ">" part }
//   part      [element] { "." class | "#" id | ":first-child" | ":nth-child(" places ")" | ":link" }
//   places    "odd" | "even" | number | [number] "n" [("+" | "-") number]
//
// Not read are siblings, attributes and other pseudo-classes. Where several elements could be meant by a
// part, the innermost is.
//
// Elements are of one kind when the rules cannot tell them apart. What fits an element depends on its kind
// and those around it alone, so the thousands of rows of a long table are looked up once.
#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "formats/css/css_parser.h"
#include "formats/html/elements.h"
#include "wordproc/core/attributes/text_style.h"

namespace vexa::html {

struct SelectorPart {
  std::vector<int> names;  // as the rules number them, in their order
  bool isChild = false;    // it stands directly in the part before
};

// As browsers weigh selectors.
constexpr int kWeightOfTag = 1, kWeightOfClass = 100, kWeightOfId = 10'000, kWeightOfImportant = 10'000'000;
constexpr int kFarthestAncestor = 100;

struct ContextRule {
  std::vector<SelectorPart> parts;  // the last is the element that it is for
  std::u16string element;           // the tag of that, if the rule names it
  int weight = 0, order = 0;
  std::unique_ptr<TQXTextStyle> look;
};

class ContextRules {
 public:
  ContextRules();

  // Whether the selector has more to it than one element, class or id.
  static bool IsFor(const TQXCSSParserStyle& rule);

  // Null for a selector that is not understood. Gives elements other kinds.
  ContextRule* Add(std::u16string_view selector, TQXRTFProps& props, int order);
  bool Empty() const { return rules_.empty(); }

  int KindOf(const OpenTag& element);
  // In no order.
  const std::vector<const ContextRule*>& For(int kind, const OpenTags& around);

 private:
  using Path = std::u32string;  // the kinds of an element and of those around it, from the inside

  // The children that an ":nth-child" means.
  struct Places {
    int name = 0;
    int step = 0, offset = 0;
    bool Has(int place) const;
  };

  int NumberOf(const std::u16string& name);
  int KindOfNumbers(std::vector<int> numbers);
  std::optional<int> ReadPlaces(std::u16string_view text);  // returns the number of their name
  bool ReadPart(std::u16string_view text, ContextRule& rule, SelectorPart& part);
  bool Fits(const SelectorPart& part, char32_t kind);
  bool Fits(const ContextRule& rule, const Path& path);

  std::deque<ContextRule> rules_;
  std::unordered_map<std::u16string, int> numbers_;      // of the names that rules ask for
  std::vector<std::vector<const ContextRule*>> byName_;  // by one of the names that they ask for
  std::vector<Places> places_;                           // that rules ask for
  std::map<std::vector<int>, int> kinds_;
  std::vector<const std::vector<int>*> namesOfKind_;
  std::unordered_map<Path, std::vector<const ContextRule*>> known_;
};

}  // namespace vexa::html
