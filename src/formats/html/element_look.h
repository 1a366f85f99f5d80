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
  // Neither for one that follows from the other side, and for no limit.
  struct Length {
    std::optional<int> twips = {};
    std::optional<double> percent = {};
    bool IsAutomatic() const { return !twips && !percent; }
  };

  bool isBox = false;                    // it makes one of a link
  std::optional<bool> hasOwnLines = {};  // where its kind would stand in those of the text around
  std::optional<Items> items = {};
  // What sets an element within a line off from the text beside it.
  std::optional<bool> floats = {}, isColumn = {}, isInlineBox = {}, hasLeastWidth = {};
  std::optional<bool> isPlaced = {}, saysPlaceInLine = {};        // by "position", and by "left" or "right"
  std::optional<bool> hasBlankBeside = {};                        // as much room, within it or outside
  std::optional<bool> hasBlankAtLeft = {}, hasBlankAtRight = {};  // a margin that parts words
  std::optional<bool> hasLowLines = {};  // lower than letters, as those of cells that are lines or room
  // Of its text, in sizes of the text around it; 0 where the rule says the size itself.
  std::optional<double> fontShare = {};
  std::optional<bool> isShown = {};
  // Nothing is seen of the words that stand in the element itself. Pages set pictures and boxes without gaps
  // so, and newsletters hide their preview.
  std::optional<bool> hasNoSize = {};
  bool keepsWords = false;      // of a hidden paragraph or row that we have saved: they are not hidden
  int place = 0;                // by automatic margins, as attr::Box_Align; 0 where it says nothing of them
  int openSides = 0;            // attr::BorderFlags of those that have no line
  bool saysWholeLines = false;  // and so none of their colour, kind and width are those of weaker rules
  int clearFrame = 0;  // twips: how wide one is that has no colour until a stronger rule gives it one
  std::optional<KeptBlanks> blanks = {};
  std::optional<bool> runsToLeft = {};  // its writing
  int breaks = 0;                       // of the page, or of the room beside pictures, as attr::ParFlags
  CSSGround ground = CSSGround::NotSaid;
  std::optional<bool> takesColour = {};  // of the text around, as "color: inherit" does
  bool isThin = false;                   // the ground
  bool isClear = false;                  // it says that there is no ground
  // The address of the one behind it. Empty for one from the web, which is not loaded.
  std::u16string picture = {};
  std::optional<std::u16string> mark = {};           // of a list or item, as a text; empty for a usual one
  std::optional<std::u16string> behindNumbers = {};  // of a list
  std::optional<int> numberIndent = {};              // twips, of an item's first line, where we have saved it
  std::optional<ItemMark> sign = {};                 // of an item, which has it in place of a mark
  std::optional<Length> width = {}, height = {}, mostWidth = {}, mostHeight = {};
  std::optional<int> roomBetweenCells = {};  // twips, of a table
  std::optional<bool> joinsCells = {};       // and so there is none

  void Add(const TQXCSSParserStyle& rule);
  void Underlay(const BoxRule& weaker);
  bool StandsApart() const;
};

// As BoxRule::fontShare; null for a rule that says nothing of the size.
std::optional<double> FontShareOf(const TQXCSSParserStyle& rule);

struct ElementLook {
  // As the document holds it: of a block all, of a link or span its characters. None for elements that have
  // no text of their own.
  std::unique_ptr<TQXTextStyle> text = {};
  BoxRule box = {};
  KeptBlanks blanks = KeptBlanks::None;
  bool runsToLeft = false;  // its blocks
  bool isShown = true;
  // What lies behind its text, as the innermost element says that says anything of it.
  CSSGround ground = CSSGround::NotSaid;
  // Its page says them, and not the standard look of its tag.
  bool saysRoomAbove = false, saysRoomBelow = false, saysFontSize = false;
  int tablesAt = 0;  // attr::Box_Align of the tables in it, by the parameter "align"; 0 where it says none
};

// Gives the style what it does not say itself and takes from the element around it.
enum class Inherit : uint8_t {
  Text,   // what inner blocks take, but for the alignment of the lines
  Lines,  // with that
  All,    // and indents and ground
  Ground  // nothing else
};
void InheritFrom(const TQXTextStyle& outer, TQXTextStyle& style, Inherit what);
// A block in another one: indents add up, and a line beside the outer one, such as that of a quotation, runs
// along the paragraphs in it.
void StandInside(const TQXTextStyle& outer, TQXTextStyle& block);

// Gives the style what a weaker rule of the same element says and it does not. Stronger ones want no line at
// the open sides, or no ground.
struct ClosedBy {
  int openSides = 0;
  bool saysWholeLines = false;
  bool isClear = false;
};
void Underlay(const TQXTextStyle& weaker, TQXTextStyle& style, ClosedBy stronger = {});
void UnderlayBorders(const TQXTextStyle& weaker, TQXTextStyle& style, ClosedBy stronger);

// Lines that name no colour have that of the text, and those that name no width are of medium width.
void FinishBorders(TQXTextStyle& style);

}  // namespace vexa::html
