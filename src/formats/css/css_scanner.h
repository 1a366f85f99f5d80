// Takes the text of a style sheet apart: comments, rules with their selectors, and the parts of a selector.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/properties/string_list.h"

namespace vexa {

// p.note#top is the element p with the class note and the id top.
struct QXCSSSelector {
  std::u16string aNameSpace;  // in front of the first ":"
  std::u16string aClass;      // the element
  std::u16string aName;       // behind "."
  std::u16string aID;         // behind "#"
  bool valid = true;          // nothing but letters and digits in all parts
  bool isSingle = true;       // no other elements are named, and not more than one class or id
};

// Moves what follows a backslash from rest to text: up to six hexadecimal digits and one blank, or a
// character that stands for itself.
void TakeCssEscape(std::u16string_view& rest, std::u16string& text);
std::u16string WithoutCssEscapes(std::u16string_view text);

// Gets a selector as it is written with its declarations, or a comment with its delimiters and no name.
using QXCSSSetStyle =
    std::function<void(std::u16string_view name, std::u16string_view definition, bool isComment)>;

class QXCSS {
 public:
  static QXCSSSelector ParseName(std::u16string_view input);  // escaped signs are letters of a name
  // Splits a name at its first "-". Without one, the second part is empty.
  static std::pair<std::u16string, std::u16string> SplitName(std::u16string_view input);

  // Calls back for every comment between rules and every selector of a rule, in their order. The list, when
  // there is one, gets a line each: "#" with selectors, "=" and declarations, "*" with a block comment, "/"
  // with a line comment. False when something had to be repaired.
  static bool ParseCSSTable(std::u16string_view input, TStringList* list, const QXCSSSetStyle& callback,
                            bool addEmptyStyles);
};

}  // namespace vexa
