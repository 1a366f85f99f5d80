// The style sheets of a page, and what they make of its elements. From weakest to strongest: the standard
// look of a tag, its parameters, the rules for its tag, its classes and its id, its style attribute, and what
// is marked as important. Of equally strong rules the last one counts.
//
// Each tag asks once. An element that a style sheet hides is shown, since the rule that shows it again on
// paper may be one that we do not read. Only what its own tag says can hide an element.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "formats/css/css_parser.h"
#include "formats/html/element_look.h"
#include "formats/html/elements.h"
#include "formats/html/html_reader.h"
#include "formats/html/selectors.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/tag_parser.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa::html {

using Tag = TQXCustomHTMLTag;

// Bits of attr::HTMLSyntax: what came from a parameter and not from CSS.
constexpr uint32_t kSyntaxAlignment = 1, kSyntaxColour = 2, kSyntaxWidth = 8;

// Where the parameter "align" of an element puts the tables in it, as attr::Box_Align; 0 if it says nothing.
// CSS rules for the element do not move these tables.
int PlaceOfTablesIn(const Tag& tag);

std::u16string DecodedText(const TQXHTMLReader& reader, std::string_view bytes);
std::u16string ParamOf(const TQXHTMLReader& reader, const Tag& tag, std::u16string_view name);

class Cascade {
 public:
  // Where an element stands.
  struct Place {
    const OpenTags& around;
    std::optional<int> fontSize = {};     // points * 100
    const TQXTextStyle* block = nullptr;  // the innermost one
    TParagraph* text = nullptr;           // for the rules of a host
    bool tablesTakeText = false;          // tables take the look of the text around them
  };

  Cascade(TQXHTMLReader& reader, bool divTree);

  void AddRule(TQXCSSParserStyle rule);  // not for rules of the body: Reading applies these
  void EndSheet(OpenTags& open);         // a sheet can stand inside the elements that its rules are for

  void Name(const Tag& tag, OpenTag& open);  // stores what selectors call the element
  ElementLook LookOf(const Tag& tag, const OpenTag& open, const Place& place);
  // As LookOf, but as a block also for a link.
  ElementLook LookOfBox(const Tag& tag, const OpenTag& open, const Place& place);
  bool MayBeBox(std::string_view link) const;  // takes the text of its tag
  TQXCSSParserStyle InlineStyle(const Tag& tag, std::optional<int> fontSizeAround);

  double rootFontSize = kMediumFontSize;
  bool bodyHasFontSize = false;  // then paragraphs take that size, and not their own standard one
  CSSGround groundOfPage = CSSGround::NotSaid;

 private:
  struct Rule {
    const TQXTextStyle* look;
    int style = 0;  // the number of the document's style, if it is one
    int weight = 0, order = 0;
  };
  // All rules of an element as one. Elements of one kind share it.
  struct Sum {
    std::unique_ptr<TQXTextStyle> look;
    std::vector<const TQXTextStyle*> important;  // the strongest comes last
    BoxRule ofImportant, box;                    // of the important declarations, and of all others
  };

  bool Has(TLoadHTMLOption option) const { return reader_.LoadHTMLOptions().Has(option); }
  std::vector<Rule> FindRules(const Tag& tag, const OpenTag& open, const Place& place);
  std::vector<Rule> FindStyles(const std::u16string& element, const std::u16string& id,
                               const std::u16string& classes);
  const Sum& SumOf(const Tag& tag, const OpenTag& open, const Place& place);
  ElementLook Answer(const Tag& tag, const OpenTag& open, const Place& place, bool isSpan);
  void ApplyOwn(const Sum& rules, TQXCSSParserStyle own, bool isSpan, TQXTextStyle& style);
  void FinishBlock(const Tag& tag, const OpenTag& open, const Place& place, ElementLook& look);
  void UnderlayParameters(const Tag& tag, Element element, ElementLook& look);
  void UnderlayStandard(const std::u16string& element, const Place& place, TQXTextStyle& style);
  const TQXTextStyle* StandardLookOf(const std::u16string& element);
  CSSFontSizes FontSizesFor(const std::u16string& element, std::optional<int> around);
  const TQXRTFStyleElement* FindStyle(const std::u16string& name, std::u16string_view cssClass = {});
  void ApplyRule(const TQXCSSParserStyle& rule, std::optional<double> fontShare, TQXTextStyle& look);
  void AddSign(std::u16string_view selector, const TQXCSSParserStyle& rule);

  TQXHTMLReader& reader_;
  TQXRTFDataCollectionBase& document_;
  TQXRTFProps& props_;
  const bool divTree_;

  ContextRules contextRules_;
  int rulesRead_ = 0;
  bool rulesMakeBoxes_ = false;
  std::unordered_map<int, int> orderOfStyle_;                  // by the number of the document's style
  std::unordered_map<const TQXTextStyle*, BoxRule> boxRules_;  // by their looks
  TQXTextStyle tableLook_{&props_};                            // by the rule for all tables
  std::unordered_map<std::u16string, std::unique_ptr<TQXTextStyle>> standardLooks_;  // by tag

  // What has been worked out since the last sheet.
  std::unordered_map<std::u16string, const TQXRTFStyleElement*> foundStyles_;
  std::unordered_map<std::u16string, std::vector<Rule>> foundRules_;
  std::map<std::vector<const void*>, Sum> sums_;
  std::unordered_map<std::u16string, TQXCSSParserStyle> inlineStyles_;  // by the text of the attribute
};

}  // namespace vexa::html
