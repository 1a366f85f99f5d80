// What a page says of the look of one element.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "formats/css/css_attributes.h"
#include "wordproc/core/attributes/text_style.h"

namespace vexa::html {

// Which of the blanks in a text are seen.
enum class KeptBlanks : uint8_t {
  None,       // a single one stands for all that follow each other
  InOneLine,  // the same, and the line does not break at it
  LineEnds,
  All
};

// What stands before an item of a list: its number between two texts, or a text alone.
constexpr std::u16string_view kBullet = u"\u2022";
struct ItemMark {
  std::u16string before = {}, after = {};
  int mode = 0;                                      // attr::NumberMode of the number; 0 for a text alone
  std::u16string counter = {};                       // as the style sheet names it
  std::optional<std::u16string> betweenLevels = {};  // the numbers of the items around it come first
};

// What CSS says of an element that no attribute of a document holds, or that means another thing for each
// kind of element.
struct BoxRule {
  enum class Items : uint8_t {  // how the elements in it stand
    InText,
    Apart,  // beside each other, also without a blank between them
    Lines   // each in lines of its own
  };
  // Has neither value for "auto" and "none".
  struct Length {
    std::optional<int> twips = {};
    std::optional<double> percent = {};
    bool IsAutomatic() const { return !twips && !percent; }
  };

  bool isBox = false;                    // "display" makes a box of a link
  std::optional<bool> hasOwnLines = {};  // by "display", if its tag alone would leave it within a line
  std::optional<Items> items = {};
  // What sets an element within a line off from the text beside it.
  std::optional<bool> floats = {}, isColumn = {}, isInlineBox = {}, hasLeastWidth = {};
  std::optional<bool> isPlaced = {}, saysPlaceInLine = {};        // by "position", and by "left" or "right"
  std::optional<bool> hasBlankBeside = {};                        // padding or margin as wide as a blank
  std::optional<bool> hasBlankAtLeft = {}, hasBlankAtRight = {};  // a margin wide enough to part words
  std::optional<bool> hasLowLines = {};  // lower than letters: such cells are rules or gaps
  // The font size as a multiple of that around the element; 0 if the rule names a size of its own.
  std::optional<double> fontShare = {};
  std::optional<bool> isShown = {};
  // "font-size: 0" hides the words that stand directly in the element. Pages close the gaps between pictures
  // so, and newsletters hide their preview.
  std::optional<bool> hasNoSize = {};
  bool keepsWords = false;      // in a page of ours: the paragraph or row is hidden, but not its words
  int place = 0;                // where automatic margins put it, as attr::Box_Align; 0 if there are none
  int openSides = 0;            // the sides without a line, as attr::BorderFlags
  bool saysWholeLines = false;  // by "border": weaker rules add no colour, kind or width
  int clearFrame = 0;           // twips: width of a transparent border, which a stronger rule may colour
  std::optional<KeptBlanks> blanks = {};
  std::optional<bool> runsToLeft = {};  // by "direction"
  int breaks = 0;                       // page breaks and "clear", as attr::ParFlags
  CSSGround ground = CSSGround::NotSaid;
  std::optional<bool> takesColour = {};  // of the text around, as "color: inherit" does
  bool isThin = false;                   // the ground lets more through than it covers
  bool isClear = false;                  // there is no ground, by "background: none" or the like
  // The address of the background picture. Empty for one from the web, which is not loaded.
  std::u16string picture = {};
  std::optional<std::u16string> mark = {};  // text that marks the items of a list; empty for a usual mark
  std::optional<std::u16string> behindNumbers = {};  // text behind the numbers of a list
  std::optional<int> numberIndent = {};              // twips, of an item's first line, in a page of ours
  std::optional<ItemMark> sign = {};  // by "li::before": what an item shows in place of its mark
  std::optional<Length> width = {}, height = {}, mostWidth = {}, mostHeight = {};
  std::optional<int> roomBetweenCells = {};  // twips, of a table
  std::optional<bool> joinsCells = {};       // by "border-collapse": there is no such room

  void Add(const TQXCSSParserStyle& rule);
  void Underlay(const BoxRule& weaker);
  bool StandsApart() const;
};

// As BoxRule::fontShare; null for a rule that says nothing of the size.
std::optional<double> FontShareOf(const TQXCSSParserStyle& rule);

struct ElementLook {
  // All attributes of a block, or those of characters for a link or span. Null for an element without text of
  // its own.
  std::unique_ptr<TQXTextStyle> text = {};
  BoxRule box = {};
  KeptBlanks blanks = KeptBlanks::None;
  bool runsToLeft = false;  // the text of its blocks
  bool isShown = true;
  // The ground behind its text: that of the innermost element that names one.
  CSSGround ground = CSSGround::NotSaid;
  // Whether the page says these itself. Else they come from the standard look of the tag.
  bool saysRoomAbove = false, saysRoomBelow = false, saysFontSize = false;
  int tablesAt = 0;  // attr::Box_Align of the tables in it, by the parameter "align"; 0 where it says none
};

// What an element takes from the one around it. InheritFrom gives it to the style where that says nothing
// itself.
enum class Inherit : uint8_t {
  Text,   // what inner blocks take, but for the alignment of the lines
  Lines,  // the same with that alignment
  All,    // the same with indents and ground
  Ground  // the ground alone
};
void InheritFrom(const TQXTextStyle& outer, TQXTextStyle& style, Inherit what);
// A block in another one: indents add up, and a line beside the outer one, such as that of a quotation, runs
// along the paragraphs in it.
void StandInside(const TQXTextStyle& outer, TQXTextStyle& block);

// What stronger rules have taken away, so that weaker ones do not bring it back.
struct ClosedBy {
  int openSides = 0;  // these three are as in BoxRule
  bool saysWholeLines = false;
  bool isClear = false;
};
// Gives the style what a weaker rule of the same element says and it does not.
void Underlay(const TQXTextStyle& weaker, TQXTextStyle& style, ClosedBy stronger = {});
void UnderlayBorders(const TQXTextStyle& weaker, TQXTextStyle& style, ClosedBy stronger);

// Lines that name no colour have that of the text, and those that name no width are of medium width.
void FinishBorders(TQXTextStyle& style);

}  // namespace vexa::html
