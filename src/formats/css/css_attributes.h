// What the declarations of a rule mean to a document.
//
//   const TQXCSSParserStyle rule(u"font-weight: bold; margin: 0 10pt");
//   TQXCSSParserStyleQX{rule}.ApplyToPar(props, paragraph);
#pragma once

#include <optional>
#include <string_view>

#include "formats/css/css_parser.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TStringList;
struct TQXCharAttr;

// The ground (background) that a rule gives its element. Where declarations of one rule differ, the value
// that stands last in this list counts.
enum class CSSGround : uint8_t {
  NotSaid,
  Light,   // counts less than a picture: it is mostly meant for the time until that has come
  Unseen,  // a picture, or a value that we do not understand; it is probably dark
  Dark
};
CSSGround GroundOf(const TQXCSSParserStyle& rule);
bool TakesGroundAway(const TQXCSSParserStyleElement& background);
bool HasThinGround(const TQXCSSParserStyle& rule);  // a colour that lets more through than it covers
// The attr::NumberMode of "lower-roman", as lists and counters name it.
std::optional<int> NumberModeNamed(std::u16string_view word);

struct TQXCSSParserStyleQX {
  // These return the number of declarations, known or not.
  int ApplyToStyle(TQXTextStyle& style) const;  // with the TQXRTFProps that the style uses
  int ApplyToPar(TQXRTFProps& props, TQXTextStyle& par, int numLevel = 0) const;
  int ApplyToAttr(TQXRTFProps& props, TQXCharAttr& attributes) const;
  void GetQXValues(TStringList& values) const;  // appends lines such as "IndentLeft=1440"

  const TQXCSSParserStyle& rule;
  bool IsCharStyle = false;  // background and vertical alignment go to the characters, and not to a cell
};

// Fills core/attributes/css_hooks.h.
void StartCss();

}  // namespace vexa
