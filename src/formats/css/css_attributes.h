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

// What lies behind the text of a rule's element. Of several declarations the last of these counts.
enum class CSSGround : uint8_t {
  NotSaid,
  Light,   // mostly for the time until a picture has come
  Unseen,  // it is not understood, as a picture is not, and probably dark
  Dark
};
CSSGround GroundOf(const TQXCSSParserStyle& rule);
bool TakesGroundAway(const TQXCSSParserStyleElement& background);
bool HasThinGround(const TQXCSSParserStyle& rule);  // more is seen of what lies below it
// The attr::NumberMode of "lower-roman", as lists and counters name it.
std::optional<int> NumberModeNamed(std::u16string_view word);

struct TQXCSSParserStyleQX {
  // These return the number of declarations, known or not.
  int ApplyToStyle(TQXTextStyle& style) const;  // with its own properties
  int ApplyToPar(TQXRTFProps& props, TQXTextStyle& par, int numLevel = 0) const;
  int ApplyToAttr(TQXRTFProps& props, TQXCharAttr& attributes) const;
  void GetQXValues(TStringList& values) const;  // appends lines such as "IndentLeft=1440"

  const TQXCSSParserStyle& rule;
  bool IsCharStyle = false;  // background and vertical alignment are those of characters and not of a cell
};

// Fill and empty core/attributes/css_hooks.h.
void StartCss();
void StopCss();

}  // namespace vexa
