// Rules for elements in others, or with several classes: "table.items td", "ul.menu > li", "tr.item.last".
//
//   selector  part { blank part | ">" part }
//   part      [element] { "." class | "#" id }
//
// Not read are siblings, attributes and pseudo-classes. Where several elements could be meant by a part, the
// innermost is.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "formats/html/elements.h"
#include "wordproc/core/attributes/text_style.h"

namespace vexa::html {

struct SelectorPart {
  std::u16string tag, id;
  std::vector<std::u16string> classes;
  bool isChild = false;  // it stands directly in the part before
};

// As browsers weigh selectors.
constexpr int kWeightOfTag = 1, kWeightOfClass = 100, kWeightOfId = 10'000;

struct ContextRule {
  std::vector<SelectorPart> parts;  // the last is the element that it is for
  bool inTableBody = false;         // not in the head or foot
  int weight = 0, order = 0;
  std::unique_ptr<TQXTextStyle> look;
};

class ContextRules {
 public:
  // Whether the selector has more to it than one element, class or id.
  static bool IsFor(std::u16string_view selector);

  // Null for a selector that is not understood.
  ContextRule* Add(std::u16string_view selector, TQXRTFProps& props);
  bool Empty() const { return rules_.empty(); }

  // The strongest comes first.
  std::vector<const ContextRule*> For(const ElementNames& element, const OpenTags& around) const;

 private:
  std::deque<ContextRule> rules_;
  std::unordered_map<std::u16string, std::vector<const ContextRule*>> byLastPart_;
};

}  // namespace vexa::html
