// What each tag is for, and the stack of those that are open.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "formats/html/element_look.h"
#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/fwd.h"

namespace vexa::html {

// clang-format off
enum class Element : uint8_t {
  Unknown,
  Html, Head, Body, Title, Script, Style, Link, Meta, NoFrames, Skipped,   // the document
  Division, Paragraph, Item, List, Pre, Quote, Break, Rule,                // blocks
  Table, Caption, Column, Row, Cell,                                       // tables
  CharStyle, Font, Span,                                                   // characters
  Anchor, Image, Input, MergeField, TextObject, TextBox, Tab,              // objects
  PageNumber, PageCount, PageReference, PageBreak, Page, Section,          // pages
};
// clang-format on
constexpr Element kFirstBodyElement = Element::Division;
constexpr size_t kElementCount = static_cast<size_t>(Element::Section) + 1;

struct ElementInfo {
  Element element = Element::Unknown;
  bool isEmpty = false;          // it has no closing tag
  TOneWrtStyle style = afsBold;  // of Element::CharStyle
};
ElementInfo ElementOfName(std::u16string_view lowercaseName);
// True also for names of tags that the reader ignores.
bool IsElementName(std::u16string_view lowercaseName);
constexpr bool IsHeading(std::u16string_view lowercaseName) {
  return lowercaseName.size() == 2 && lowercaseName[0] == u'h' && lowercaseName[1] >= u'1' &&
         lowercaseName[1] <= u'7';
}

constexpr bool IsAsciiLetter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

constexpr bool IsPartOfTable(std::u16string_view lowercaseName) {
  return lowercaseName == u"thead" || lowercaseName == u"tbody" || lowercaseName == u"tfoot";
}

// What selectors call an element, in small letters: "td", "#total", ".item".
using ElementNames = std::vector<std::u16string>;

// An element between its tags, with what its closing has to take back.
struct OpenTag {
  std::u16string name;
  ElementInfo info;
  bool acted = false;  // an opening that was ignored has no closing either
  bool closed = false;
  bool breaksPageAfter = false;
  bool hasLook = false;      // a character style or link that changed other attributes, too
  bool hides = false;        // browsers do not show it
  bool standsApart = false;  // from the text beside it in its line
  bool lineHadText = false;  // Flow::lineHasText before a hidden element, which holds again behind it
  int roomAbove = 0;         // likewise Flow::roomAbove
  TQXCharAttr savedAttr = {};
  TParagraph* savedContainer = nullptr;
  size_t ownTable = 0;  // of a link that looks like a button: the number of its table among the open ones
  TQXTextObj* object = nullptr;  // the opening half of a pair, or a field that collects its text
  ElementNames names = {};
  int place = 0;     // its number among the children of its parent, from 1; 0 if unknown
  int children = 0;  // how many elements stand in it so far
  int kind = 0;      // see ContextRules::KindOf
  ElementLook look = {};
};

inline bool IsInLine(const OpenTag& open) {
  return open.info.element == Element::Unknown ||
         (open.info.element >= Element::CharStyle && open.info.element <= Element::Anchor);
}

// Every question takes constant time, however many elements a page leaves open.
class OpenTags {
 public:
  static constexpr int kNone = -1;

  int Count() const { return static_cast<int>(tags_.size()); }
  const OpenTag& At(int index) const { return tags_[index]; }
  OpenTag& At(int index) { return tags_[index]; }
  int Innermost(const std::u16string& name) const;
  int Innermost(std::initializer_list<Element> elements) const;

  void Push(OpenTag tag);
  OpenTag Pop();
  OpenTag TakeOut(int index);  // the innermost of its element, from beneath others that stay open

 private:
  std::deque<OpenTag> tags_;  // a page may leave a hundred thousand open
  std::unordered_map<std::u16string, std::vector<int>> ofName_;
  std::array<std::vector<int>, kElementCount> ofElement_;
};

}  // namespace vexa::html
