// How an element gets its look. From weakest to strongest: what it inherits, the style of its tag or class,
// its parameters, its style attribute.
#include <algorithm>
#include <array>
#include <functional>
#include <utility>

#include "formats/html/reading.h"
#include "platform/http/download.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/ascii_runs.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/hex_data.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/io/abstract_interfaces.h"
#include "wordproc/core/io/number_format.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa::html {
namespace {

constexpr int kMostClasses = 16;  // of one element
constexpr float kMediumPoints = 12;

// Where automatic margins put a box, as "margin: 0 auto" does in the middle. 0 for a rule that says nothing
// of these margins.
int PlaceOfMargins(const TQXCSSParserStyle& rule) {
  std::optional<bool> left, right;  // whether they are automatic
  for (const TQXCSSParserStyleElement& d : rule.Elements()) {
    const auto isAutomatic = [&d](int value) { return d.GetAtoms(value).Is(u"auto"); };
    const int count = d.AtomCount();
    if (count == 0) continue;
    if (d.CSS() == qxcss_margin) {
      right = isAutomatic(count > 1);
      left = isAutomatic(count > 3 ? 3 : count > 1);
    }
    if (d.CSS() == qxcss_margin_left) left = isAutomatic(0);
    if (d.CSS() == qxcss_margin_right) right = isAutomatic(0);
  }
  if (!left && !right) return 0;
  return !left.value_or(false) ? kBoxLeft : right.value_or(false) ? kBoxCentred : kBoxRight;
}

// Null for what is no length. In mails many have no unit, and count pixels.
std::optional<BoxRule::Length> LengthOf(const TQXCSSParserStyleElement& d) {
  if (d.AtomCount() == 0) return std::nullopt;
  const TQXCSSParserAtom& value = d.GetAtoms(0);
  if (value.Is(u"auto") || value.Is(u"none")) return BoxRule::Length{};
  if (value.fValue < 0) return std::nullopt;
  if (value.Typ == qx_PHValue) return BoxRule::Length{.percent = value.fValue};
  if (value.IsNumber()) return BoxRule::Length{.twips = TwipsOfPixels(Round(value.fValue))};
  return value.IsLength() ? std::optional(BoxRule::Length{.twips = value.AsTwips()}) : std::nullopt;
}

// One that is loaded: those from the web are not.
bool HasPictureBehind(const TQXCSSParserStyle& rule) {
  return std::ranges::any_of(rule.Elements(), [](const TQXCSSParserStyleElement& d) {
    return d.CSS() == qxcss_background_image && d.AtomCount() > 0 && d.GetAtoms(0).Typ == qx_urlValue &&
           !IsWebAddress(d.GetAtoms(0).sValue);
  });
}

// Nothing for "inherit".
std::optional<KeptBlanks> BlanksKeptBy(const TQXCSSParserStyleElement& d) {
  if (d.HasValue(u"pre-line")) return KeptBlanks::LineEnds;
  if (d.HasValue(u"pre") || d.HasValue(u"pre-wrap") || d.HasValue(u"break-spaces")) return KeptBlanks::All;
  return d.HasValue(u"normal") || d.HasValue(u"nowrap") ? std::optional(KeptBlanks::None) : std::nullopt;
}

std::optional<int> IndexOfWord(std::u16string_view word, std::initializer_list<std::u16string_view> words) {
  const auto found = std::ranges::find_if(words, [word](auto each) { return SameText(word, each); });
  return found == words.end() ? std::nullopt : std::optional(static_cast<int>(found - words.begin()));
}

// Without what a paragraph takes from its parents.
std::optional<int> OwnOrOfStyle(const TQXTextStyle& style, uint8_t code) {
  const TQXTextStyle* giver = style.GiverOf({code});
  return giver ? giver->AGet(code) : std::nullopt;
}

// The codes of a group come together or not at all.
void TakeUnlessSet(const TQXTextStyle& from, TQXTextStyle& style, std::initializer_list<uint8_t> group) {
  if (std::ranges::any_of(group, [&](uint8_t code) { return OwnOrOfStyle(style, code).has_value(); })) return;
  for (uint8_t code : group)
    if (const std::optional<int> value = OwnOrOfStyle(from, code)) style.ASet(code, *value);
}

bool HasAnyOf(const TQXTextStyle& style, std::initializer_list<uint8_t> codes) {
  return std::ranges::any_of(codes, [&](uint8_t code) { return style.AHasAttrib(code); });
}

void UnderlayBorders(const TQXTextStyle& weaker, TQXTextStyle& style, int openSides) {
  // No sides at all is what "border: none" leaves.
  if (!weaker.AHasAttrib(attr::BorderFlags) || (openSides == 0 && style.AGet(attr::BorderFlags) == 0)) return;
  const int drawn = style.AGetDef(attr::BorderFlags, 0);
  style.AMerge(&weaker, false, attr::kFirstBorder, attr::BorderFlags);
  style.ASet(attr::BorderFlags, drawn | (weaker.AGetDef(attr::BorderFlags, 0) & ~openSides));
}

}  // namespace

void BoxRule::Add(const TQXCSSParserStyle& rule) {
  isBox |= rule.HasValue(u"display", {u"inline-block", u"block"});
  isThin |= HasThinGround(rule);
  ground = std::max(ground, HasPictureBehind(rule) ? CSSGround::Seen : GroundOf(rule));
  if (const int ofMargins = PlaceOfMargins(rule)) place = ofMargins;
  for (const TQXCSSParserStyleElement& d : rule.Elements()) {
    if (d.CSS() == qxcss_white_space && d.AtomCount() > 0) blanks = BlanksKeptBy(d);
    if (SameText(d.Name(), u"display")) isShown = !d.IsEqualTo(u"none");
    const bool limitsWidth = SameText(d.Name(), u"max-width");
    const bool isLimit = limitsWidth || SameText(d.Name(), u"max-height");
    const bool isWidth = d.CSS() == qxcss_width || limitsWidth;
    if (!isLimit && !isWidth && d.CSS() != qxcss_height) continue;
    std::optional<Length> length = LengthOf(d);
    if (!length) continue;
    // What holds a picture is as high as the picture.
    if (!isWidth) length->percent.reset();
    (isLimit ? isWidth ? mostWidth : mostHeight : isWidth ? width : height) = length;
  }
}

void BoxRule::Underlay(const BoxRule& weaker) {
  isBox |= weaker.isBox;
  if (!isShown) isShown = weaker.isShown;
  if (place == 0) place = weaker.place;
  openSides |= weaker.openSides;
  if (!blanks) blanks = weaker.blanks;
  if (ground == CSSGround::NotSaid) isThin |= weaker.isThin;
  ground = std::max(ground, weaker.ground);
  for (auto side : {&BoxRule::width, &BoxRule::height, &BoxRule::mostWidth, &BoxRule::mostHeight})
    if (!(this->*side)) this->*side = weaker.*side;
}

int PlaceOfTablesIn(const Tag& tag) {
  const auto align = IndexOfWord(tag.ParamString(u"align"), {u"left", u"center", u"right"});
  return tag.NameEqual(u"center") ? kBoxCentred : align ? BoxAligned(*align) : 0;
}

void Underlay(const TQXTextStyle& weaker, TQXTextStyle& style, int openSides) {
  InheritFrom(weaker, style, Inherit::All);
  for (uint8_t code :
       {attr::IndentFirst, attr::SpaceBefore, attr::SpaceAfter, attr::PaddingLeft, attr::PaddingRight,
        attr::PaddingTop, attr::PaddingBottom, attr::VertAlignment, attr::ParFlags, attr::NumberMode})
    TakeUnlessSet(weaker, style, {code});
  TakeUnlessSet(weaker, style, {attr::COLWIDTH, attr::COLWIDTH_PC});
  UnderlayBorders(weaker, style, openSides);
}

int TwipsOfPixels(int pixels) {
  constexpr int kMostPixels = 100'000;
  return MulDiv(std::clamp(pixels, -kMostPixels, kMostPixels), kTwipsPerInch, QXCSSPixelsPerInch);
}

Extent ExtentOf(std::u16string_view text) {
  text = Trim(text);
  const size_t end = text.find_first_not_of(u"+-0123456789");
  const size_t unit = text.find_first_not_of(u".0123456789 ", end);
  const bool percent = text.ends_with(u'%');
  if (unit != text.npos && !percent && !SameText(text.substr(unit), u"px")) return {};
  return {StrToIntDef(text.substr(0, end), 0), percent};
}

void InheritFrom(const TQXTextStyle& outer, TQXTextStyle& style, Inherit what) {
  const auto take = [&](std::initializer_list<uint8_t> group) { TakeUnlessSet(outer, style, group); };
  outer.FindInChain([&](const TQXTextStyle& link) {
    for (const uint32_t word : link.Words()) {
      const uint8_t code = AttrCode(word);
      if (code == attr::CharStyleMask || code == attr::CharStyleON || !attr::InnerBlocksTake(code)) continue;
      if (code == attr::LineHeight || code == attr::SpaceBetween)
        take({attr::LineHeight, attr::SpaceBetween});
      else if (code != attr::Alignment || what != Inherit::Text)
        take({code});
    }
    return false;
  });
  // The background of a shaded block would cover that of the blocks inside it.
  if (!OwnOrOfStyle(outer, attr::BGColor)) take({attr::CharBGColor});
  const auto bits = [](const TQXTextStyle& of, uint8_t code) { return OwnOrOfStyle(of, code).value_or(0); };
  if (const int added = bits(outer, attr::CharStyleMask) & ~bits(style, attr::CharStyleMask)) {
    style.ASet(attr::CharStyleON, bits(style, attr::CharStyleON) | (bits(outer, attr::CharStyleON) & added));
    style.ASet(attr::CharStyleMask, bits(style, attr::CharStyleMask) | added);
  }
  if (what != Inherit::All) return;
  take({attr::IndentLeft});
  take({attr::IndentRight});
  take({attr::BGColor, attr::FGColor, attr::ShadingValue});
}

void StandInside(const TQXTextStyle& outer, TQXTextStyle& block) {
  constexpr int kLargestIndent = 31'680;  // twips
  if (outer.ACountAttr() == 0 && outer.Style() == 0) return;
  InheritFrom(outer, block, Inherit::Lines);
  TakeUnlessSet(outer, block, {attr::BGColor, attr::FGColor, attr::ShadingValue});
  const auto said = [](const TQXTextStyle& of, uint8_t code) { return OwnOrOfStyle(of, code).value_or(0); };
  const int first = std::min(said(block, attr::IndentFirst), 0);
  int left = said(block, attr::IndentLeft), right = said(block, attr::IndentRight);
  const int lines = said(outer, attr::BorderFlags);
  const int besides = QXBorderCodesOf(BlLeft).flag | QXBorderCodesOf(BlRight).flag;
  const bool hasLine = lines != 0 && (lines & ~besides) == 0;
  // Other programs draw the line of an item between its number and its text.
  if (hasLine && first == 0 && !block.GiverOf({attr::BorderFlags})) {
    block.AMerge(outer.GiverOf({attr::BorderFlags}), false, attr::kFirstBorder, attr::BorderFlags);
    const int behindLine = std::max(left, 0);
    left -= behindLine;
    block.ASet(attr::PaddingLeft,
               said(outer, attr::PaddingLeft) + said(block, attr::PaddingLeft) + behindLine);
    TakeUnlessSet(outer, block, {attr::PaddingRight});
  } else if (hasLine) {
    left += said(outer, attr::PaddingLeft);
    right += said(outer, attr::PaddingRight);
  }
  const int around = said(outer, attr::IndentLeft);
  left += first < 0 ? std::max(around, 0) : around;
  right += said(outer, attr::IndentRight);
  for (const auto& [code, indent] : {std::pair{attr::IndentLeft, left}, {attr::IndentRight, right}})
    if (indent != said(block, code)) block.ASet(code, std::clamp(indent, -kLargestIndent, kLargestIndent));
}

void FinishBorders(TQXTextStyle& style) {
  constexpr int kMediumLine = 45;  // twips
  const TQXTextStyle* lines = style.GiverOf({attr::BorderFlags});
  if (!lines || lines->AGetDef(attr::BorderFlags, 0) == 0) return;
  const auto saysNone = [lines](uint8_t QXBorderCodes::*code) {
    return std::ranges::none_of(
        std::array{BlLeft, BlTop, BlRight, BLBottom, BLBox},
        [&](TOneBorderType side) { return lines->AHasAttrib(QXBorderCodesOf(side).*code); });
  };
  const bool needsWidth = saysNone(&QXBorderCodes::width), needsColour = saysNone(&QXBorderCodes::colour);
  if (lines != &style && (needsWidth || needsColour))
    style.AMerge(lines, false, attr::kFirstBorder, attr::BorderFlags);
  if (needsWidth) style.ASet(attr::BorderWidth, kMediumLine);
  if (const TQXTextStyle* text = style.GiverOf({attr::CharColor}); text && needsColour)
    style.ASetColor(attr::BorderColor, text->AGetColor(attr::CharColor));
}

void AddCharactersOfRule(const TQXTextStyle& rule, TQXTextStyle& style) {
  style.AMerge(&rule, false, attr::CharFont, attr::kLastChar);
  if (rule.AHasAttrib(attr::BGColor) && !style.AHasAttrib(attr::CharBGColor))
    style.ASetColor(attr::CharBGColor, rule.AGetColor(attr::BGColor));
}

// ---- Parameters

std::u16string Reading::Param(const Tag& tag, std::u16string_view name) const {
  const int index = tag.ParamIndex(name);
  if (index < 0) return {};
  // An apostrophe at one end only is part of the value: style="font-family:'Arial'".
  std::u16string value = tag.Params()[index].value;
  if (value.size() >= 2 && value.front() == u'\'' && value.back() == u'\'')
    value = value.substr(1, value.size() - 2);
  const auto isByte = [](char16_t c) { return c <= 0xFF; };
  if (!reader_.opt.utf8 && !IsAscii(value) && std::ranges::all_of(value, isByte))
    value = Decoded(std::string(value.begin(), value.end()));
  if (value.find(u'&') == value.npos) return value;
  Tag quoted;
  quoted.AddParam(name, u'"' + value + u'"');
  return quoted.NormalizedParamString(name, {}, true);
}

std::u16string WithoutPercentEscapes(std::u16string_view url) {
  std::string bytes;
  const std::string text = ToUtf8(url);
  for (size_t i = 0; i < text.size(); ++i) {
    const bool room = text[i] == '%' && i + 2 < text.size();
    const int high = room ? QXHexDigit(text[i + 1]) : -1, low = room ? QXHexDigit(text[i + 2]) : -1;
    bytes += high < 0 || low < 0 ? text[i] : static_cast<char>(high << 4 | low);
    if (high >= 0 && low >= 0) i += 2;
  }
  return IsValidUtf8(bytes) ? FromUtf8(bytes) : FromSystem(bytes);
}

// An address on the web keeps its escapes: "%26" in a query is not "&".
std::u16string Reading::GetURLParam(const Tag& tag, std::u16string_view name) const {
  std::u16string url(Trim(std::u16string_view(Param(tag, name))));
  if (url.find(u'%') == url.npos || IsWebAddress(url) || StartsWithText(url, u"mailto:")) return url;
  return WithoutPercentEscapes(url);
}

// What "em" means in a rule for such an element, or in its style attribute. The size around it is in points
// * 100, and not known to a rule.
CSSFontSizes Reading::FontSizesFor(const std::u16string& element, std::optional<int> around) {
  const bool isText = element == u"p";
  const TQXTextStyle* standard = isText || IsHeading(element) ? TemplateOf(element) : nullptr;
  const std::optional<int> ofElement = standard ? standard->AGet(attr::CharFontSize) : std::nullopt;
  if (!around && isText && !bodyHasFontSize_) around = ofElement;
  CSSFontSizes sizes{.root = rootFontSize_};
  sizes.around = around ? *around / 100.0 : document_.ANSITextAttr()->GetFontSize().value_or(kMediumPoints);
  sizes.own = ofElement && !isText ? *ofElement / 100.0 : sizes.around;
  return sizes;
}

std::optional<int> Reading::FontSizeAround(const Tag& tag) const {
  const Element element = ElementOfName(tag.LowercaseName()).element;
  if (element >= Element::CharStyle && element <= Element::Image) {
    if (const std::optional<int> size = attr_.CA().Get(attr::CharFontSize)) return size;
    if (flow_.text && !flow_.ended)
      if (const std::optional<int> size = flow_.text->AGetInherited(attr::CharFontSize)) return size;
  }
  const TQXHTMLReaderTableDef* table = flow_.tables.empty() ? nullptr : &flow_.tables.back();
  const TParagraph* part = !table ? nullptr : table->cell ? table->cell : table->row;
  const std::optional<int> ofTable =
      part ? part->ParentPar()->AGetInherited(attr::CharFontSize) : std::nullopt;
  if (ofTable && !table->cell) return ofTable;
  const std::optional<int> ofBlock = flow_.blockStyles.empty()
                                         ? std::nullopt
                                         : OwnOrOfStyle(*flow_.blockStyles.back().style, attr::CharFontSize);
  return ofBlock ? ofBlock : ofTable;
}

TQXCSSParserStyle Reading::InlineStyle(const Tag& tag) {
  if (Has(loIgnoreStyleParameter) || !tag.HasParam(u"style")) return {};
  // It is asked for several times for each tag, and many tags in a row have the same.
  if (std::u16string text = Param(tag, u"style"); text != inlineText_) {
    inlineStyle_.SetAsString(text);
    inlineText_ = std::move(text);
  }
  TQXCSSParserStyle style = inlineStyle_;
  style.MakeAbsolute(FontSizesFor(tag.LowercaseName(), FontSizeAround(tag)));
  return style;
}

void Reading::ApplyInlineStyle(const Tag& tag, TQXTextStyle& style, bool isCharStyle) {
  TQXCSSParserStyle own = InlineStyle(tag);
  if (own.ElementCount() == 0) return;
  TQXCSSParserStyleQX{own, isCharStyle, &reader_}.ApplyToPar(props_, style);
  const std::vector<StyleRule> important = ImportantRulesOf(tag);
  if (important.empty()) return;
  for (const StyleRule& rule : important) {
    style.AMerge(rule.look, true, 0, attr::kFirstBorder - 1);
    style.AMerge(rule.look, true, attr::BorderFlags + 1);
  }
  own.KeepImportant();
  TQXCSSParserStyleQX{own, isCharStyle, &reader_}.ApplyToPar(props_, style);
}

void Reading::ReadAlignment(const Tag& tag, TQXTextStyle& style) {
  const auto align = IndexOfWord(tag.ParamString(u"align"), {u"left", u"center", u"right", u"justify"});
  const auto valign = IndexOfWord(tag.ParamString(u"valign"), {u"top", u"middle", u"bottom"});
  if (align) style.ASet(attr::Alignment, *align);
  if (valign) style.ASet(attr::VertAlignment, *valign);
  if (tag.HasParam(u"align") || tag.HasParam(u"valign")) style.ASetAdd(attr::HTMLSyntax, kSyntaxAlignment);
}

void Reading::ReadTableAlignment(const Tag& tag, TQXTextStyle& table) {
  const auto align = IndexOfWord(tag.ParamString(u"align"), {u"left", u"center", u"right"});
  if (align && !Has(loIgnoreStdHTMLParams)) table.ASet(attr::Box_Align, BoxAligned(*align));
}

void Reading::ReadStdAttributes(const Tag& tag, TQXTextStyle& style) {
  if (tag.ParamCount() == 0) return;
  if (!Has(loIgnoreStdHTMLParams)) {
    ReadAlignment(tag, style);
    if (const std::u16string colour = Param(tag, u"bgcolor"); !colour.empty() && !Has(loIgnoreShading)) {
      style.ASetColorString(attr::BGColor, colour);
      style.ASetColorString(attr::FGColor, colour);
      if (style.AHasAttrib(attr::BGColor)) style.ASet(attr::ShadingValue, 100);
      style.ASetAdd(attr::HTMLSyntax, kSyntaxColour);
    }
  }
  ApplyInlineStyle(tag, style);
  if (tag.ParamEqual(u"nowrap", u"1") || tag.ParamEqual(u"nowrap", u"nowrap")) style.ASet(attr::NoWrap, 1);
}

// ---- Named styles

const TQXRTFStyleElement* Reading::FindStyle(const std::u16string& name, std::u16string_view cssClass) {
  if (name.empty() || props_.ParStyles().Count() == 0) return nullptr;
  const auto [found, isNew] = foundStyles_.try_emplace((name + u'<').append(cssClass));
  if (isNew) found->second = props_.ParStyles().FindStyle(name, cssClass);
  return found->second;
}

ElementNames Reading::NamesOf(const Tag& tag) const {
  ElementNames names{tag.LowercaseName()};
  if (tag.HasParam(u"id")) names.push_back(u'#' + FoldAscii(Param(tag, u"id")));
  if (!tag.HasParam(u"class")) return names;
  const std::u16string classes = FoldAscii(Param(tag, u"class"));
  NameValue<char16_t> list{{}, classes, true};
  for (int count = 0; list.hasValue && count < kMostClasses;) {
    list = SplitNameValue(list.value, u' ');
    const std::u16string_view name = Trim(list.name);
    if (name.empty()) continue;
    (names.emplace_back(u".")) += name;
    ++count;
  }
  return names;
}

// The strongest comes first: that of the id, those of the classes, that of the tag.
std::vector<StyleRule> Reading::RulesOf(const Tag& tag) {
  std::vector<StyleRule> rules;
  const auto add = [&](const TQXRTFStyleElement* style, int weight) {
    if (style && std::ranges::count(rules, style->ID(), &StyleRule::style) == 0)
      rules.push_back({&style->TextStyle(), style->ID(), weight});
  };
  const std::u16string& element = tag.LowercaseName();
  const auto addClass = [&](const std::u16string& name) {
    add(FindStyle(name, UpperAscii(element)), kWeightOfClass);
    add(FindStyle(name), kWeightOfClass);
  };
  std::u16string classes = Param(tag, u"class");
  if (!classes.empty() && reader_.rules && reader_.rules->HandleTypes.Has(qxreadruleStyle))
    reader_.rules->MapName(qxreadruleStyle, classes, flow_.text);
  if (props_.ParStyles().Count() > 0) {
    if (const std::u16string id = Param(tag, u"id"); !id.empty()) {
      add(FindStyle(element + u'#' + id), kWeightOfId);
      add(FindStyle(u'#' + id), kWeightOfId);
      if (classes.empty()) add(FindStyle(id), kWeightOfId);
    }
    // The name of a document's own style may hold blanks.
    const size_t ofId = rules.size();
    addClass(classes);
    if (rules.size() == ofId && classes.find(u' ') != classes.npos) {
      NameValue<char16_t> list{{}, classes, true};
      for (int count = 0; list.hasValue && count < kMostClasses; ++count) {
        list = SplitNameValue(list.value, u' ');
        addClass(std::u16string(Trim(list.name)));
      }
      // The later rule wins, whatever the order of the classes.
      std::ranges::sort(rules.begin() + ofId, rules.end(), std::greater(), &StyleRule::style);
    }
    if (const auto* style = FindStyle(element); style && !style->Name().starts_with(u'.'))
      add(style, kWeightOfTag);
  }
  if (contextRules_.Empty()) return rules;
  auto place = rules.begin();
  for (const ContextRule* rule : contextRules_.For(contextRules_.KindOf(NamesOf(tag)), open_)) {
    while (place != rules.end() && place->weight > rule->weight) ++place;
    place = rules.insert(place, {.look = rule->look.get(), .weight = rule->weight}) + 1;
  }
  return rules;
}

std::vector<StyleRule> Reading::ImportantRulesOf(const Tag& tag) {
  if (!rulesAreImportant_) return {};
  std::vector<StyleRule> rules = RulesOf(tag);
  std::erase_if(rules, [](const StyleRule& rule) { return rule.weight < kWeightOfImportant; });
  std::ranges::reverse(rules);
  return rules;
}

// The strongest style of the document becomes the base style. False when there is no rule.
bool Reading::ApplyRules(const Tag& tag, TQXTextStyle& style) {
  const std::vector<StyleRule> rules = RulesOf(tag);
  const bool hasRuleForAll = tag.NameEqual(u"table") && tableLook_.ACountAttr() > 0;
  if (hasRuleForAll && rules.empty()) Underlay(tableLook_, style);
  if (rules.empty()) return hasRuleForAll;
  const auto named = std::ranges::find_if(rules, [](const StyleRule& rule) { return rule.style != 0; });
  int openSides = 0, ofRule = 0;
  for (auto rule = rules.begin(); rule != rules.end(); ++rule, openSides |= ofRule) {
    const auto box = boxRules_.find(rule->look);
    ofRule = box == boxRules_.end() ? 0 : box->second.openSides;
    if (rule != named) {
      rule == rules.begin() ? style.AMerge(rule->look, false) : Underlay(*rule->look, style, openSides);
      continue;
    }
    style.ASetBaseStyle(rule->style);
    UnderlayBorders(*rule->look, style, openSides);
    // A rule is stronger than the parameter "cellpadding", which stands for all sides.
    style.AMerge(rule->look, false, attr::PaddingLeft, attr::PaddingBottom);
    if (const Element element = ElementOfName(tag.LowercaseName()).element;
        (element == Element::Cell || element == Element::Table) &&
        !HasAnyOf(style, {attr::COLWIDTH, attr::COLWIDTH_PC}))
      style.AMerge(rule->look, false, attr::COLWIDTH_PC, attr::COLWIDTH);
  }
  if (!hasRuleForAll) return true;
  const auto hasAutomaticWidth = [this](const StyleRule& rule) {
    const auto box = boxRules_.find(rule.look);
    return box != boxRules_.end() && box->second.width && box->second.width->IsAutomatic();
  };
  const bool hasNoWidth =
      std::ranges::any_of(rules, hasAutomaticWidth) && !style.GiverOf({attr::COLWIDTH, attr::COLWIDTH_PC});
  Underlay(tableLook_, style);
  if (hasNoWidth) style.ADelAllIn({attr::COLWIDTH, attr::COLWIDTH_PC});
  return true;
}

BoxRule Reading::BoxOf(const Tag& tag) {
  BoxRule box;
  const auto underlay = [&](const TQXTextStyle& look) {
    if (const auto known = boxRules_.find(&look); known != boxRules_.end()) box.Underlay(known->second);
  };
  const std::vector<StyleRule> rules = RulesOf(tag);
  TQXCSSParserStyle inlineStyle = InlineStyle(tag);
  BoxRule own;
  own.Add(inlineStyle);
  inlineStyle.KeepImportant();
  box.Add(inlineStyle);
  auto rule = rules.begin();
  for (; rule != rules.end() && rule->weight >= kWeightOfImportant; ++rule) underlay(*rule->look);
  box.Underlay(own);
  for (; rule != rules.end(); ++rule) underlay(*rule->look);
  if (tag.NameEqual(u"table")) underlay(tableLook_);
  return box;
}

KeptBlanks Reading::BlanksIn(const Tag& tag) {
  const bool saysInline = FoldAscii(tag.ParamString(u"style")).find(u"white-space") != std::u16string::npos;
  if (saysInline || rulesKeepBlanks_)
    if (const std::optional<KeptBlanks> said = BoxOf(tag).blanks) return *said;
  const bool endsHere = tag.NameEqual(u"table") && !alignsTextInTables_;
  return endsHere || open_.Count() == 0 ? KeptBlanks::None : open_.At(open_.Count() - 1).blanks;
}

bool Reading::IsHidden(const Tag& tag) {
  const bool isMarked = tag.HasParam(u"hidden") || tag.NameEqual(u"template");
  // Few say it, and many have a style.
  const bool maySay =
      isMarked || FoldAscii(tag.ParamString(u"style")).find(u"display") != std::u16string::npos;
  return maySay && !BoxOf(tag).isShown.value_or(!isMarked);
}

// Whether its page gives it a ground, itself or around it, that is not understood.
bool Reading::HasUnseenGround(const Tag& tag) {
  const bool around = open_.Count() > 0 && open_.At(open_.Count() - 1).hasUnseenGround;
  const bool hasPicture = tag.HasParam(u"background");
  if (!around && !hasPicture && !rulesHideGrounds_ &&
      FoldAscii(tag.ParamString(u"style")).find(u"background") == std::u16string::npos)
    return false;
  if (tag.HasParam(u"bgcolor")) return false;
  const CSSGround ground = BoxOf(tag).ground;
  return ground == CSSGround::NotSaid ? around || hasPicture : ground == CSSGround::Unseen;
}

// On paper a thin ground is light, and light words on it are meant for the dark one around.
void Reading::ShowThrough(Colour around, const Tag& tag, TQXTextStyle& style) {
  if (around == kNoColour || IsLightAsPaper(around) || !style.GiverOf({attr::BGColor}) || !BoxOf(tag).isThin)
    return;
  for (const uint8_t code : {attr::BGColor, attr::FGColor}) style.ASetColor(code, around);
  style.ASet(attr::ShadingValue, 100);
  if (style.GiverOf({attr::CharBGColor})) style.ASet(attr::CharBGColor, 0);  // a rule gives both
}

// Light words there would stand on white paper, and take the colour of words for which none is chosen.
void Reading::DarkenText(TQXTextStyle* ofLink) {
  constexpr int kNotChosen = 0;
  for (const Colour ground : {document_.state.paper, GroundOf(*flow_.text)})
    if (ground != kNoColour && !IsLightAsPaper(ground)) return;
  const auto isLight = [this](int colour) { return IsLightAsPaper(props_.GetColorTable(colour)); };
  if (ofLink && isLight(ofLink->AGetDef(attr::CharColor, kNotChosen)))
    ofLink->ASet(attr::CharColor, kNotChosen);
  if (isLight(flow_.text->AGetDefInherited(attr::CharColor, kNotChosen)))
    flow_.text->ASet(attr::CharColor, kNotChosen);
  TQXCharAttr now = attr_.CA();
  if (!isLight(now.Value(attr::CharColor))) return;
  now.Set(attr::CharColor, kNotChosen);
  attr_.SetCA(now);
}

// Of a table, or a division that is one. 0 at the left.
int Reading::PlaceOfBox(const Tag& tag) {
  int place = BoxOf(tag).place;
  if (place != kBoxCentred && place != kBoxRight)
    place = flow_.blockStyles.empty() ? 0 : flow_.blockStyles.back().tablesAt;
  return place == kBoxLeft ? 0 : place;
}

bool Reading::Says(const Tag& tag, uint8_t code) {
  TQXTextStyle own(&props_);
  ApplyInlineStyle(tag, own);
  return own.AHasAttrib(code) || std::ranges::any_of(RulesOf(tag), [code](const StyleRule& rule) {
           return rule.look->AHasAttrib(code);
         });
}

const TQXTextStyle* Reading::TemplateOf(const std::u16string& element) {
  const auto [known, isNew] = styleTemplates_.try_emplace(element);
  if (isNew) known->second = document_.RequestStyle(element);
  const TQXTextStyle* look = known->second.get();
  return look && (look->ACountAttr() > 0 || look->TabstopCount() > 0) ? look : nullptr;
}

void Reading::ApplyNamedStyle(const Tag& tag, TQXTextStyle& style) {
  const std::u16string& element = tag.LowercaseName();
  const bool isHeading = IsHeading(element), isText = element == u"p";
  const bool hasRule = ApplyRules(tag, style);
  const TQXTextStyle* standard = hasRule && !isHeading && !isText ? nullptr : TemplateOf(element);
  if (!standard) return;
  TQXTextStyle look(&props_);
  look.Assign(standard);
  if ((isText || isHeading) && !document_.OnRequestStyleEvent) {
    // The standard look gives way to what the page says around it.
    const TQXTextStyle* around = flow_.blockStyles.empty() ? nullptr : flow_.blockStyles.back().style.get();
    for (uint8_t code : {attr::CharFontSize, attr::IndentLeft, attr::IndentRight})
      if (around && OwnOrOfStyle(*around, code) && (isText || code != attr::CharFontSize)) look.ADel(code);
    if (bodyHasFontSize_ && isText) look.ADel(attr::CharFontSize);
  }
  // A heading that a rule only colours is still large and bold, and paragraphs keep their distance.
  hasRule ? Underlay(look, style) : style.Assign(&look);
}

// ---- Style sheets

void Reading::ApplyStyleSheet(std::u16string_view css) {
  TQXCSSParser sheet;
  sheet.SetAsString(css);
  foundStyles_.clear();
  // The sizes of the others may be parts of these.
  for (const char16_t* root : {u"html", u"body"})
    for (int i = 0; i < sheet.StyleCount(); ++i)
      if (SameText(sheet.GetAStyle(i).Name, root)) ApplyToBody(sheet.GetAStyle(i));
  const bool keepsStyles =
      reader_.opt.dontOverwriteStyles || reader_.LoadOptions().Has(loDontOverwriteExistingStyles);
  for (int i = 0; i < sheet.StyleCount(); ++i) {
    TQXCSSParserStyle& rule = sheet.GetAStyle(i);
    std::u16string_view name = rule.Name;
    while (name.size() >= 3 && name.starts_with(u"..")) name.remove_prefix(1);
    if (name.empty()) continue;
    if (SameText(name, u"html") || SameText(name, u"body")) continue;
    // The rule for all tables is no style of the document, which may get tables of its own.
    const bool isForTables = SameText(name, u"table");
    const TQXRTFStyleElement* known =
        isForTables || ContextRules::IsFor(name) ? nullptr : props_.ParStyles().FindStyle(name);
    // To the document "td" and ".td" are one style.
    const bool isForOthers =
        known && known->Name().starts_with(u'.') != name.starts_with(u'.') &&
        ElementOfName(FoldAscii(name.substr(name[0] == u'.'))).element != Element::Unknown;
    if (isForOthers) known = nullptr;
    // What is put into a text leaves the styles of that text alone; those of one field's value are no
    // other's.
    const bool isOfPart = !isForTables && (reader_.load.paramObj || (known && keepsStyles));
    if (isOfPart) known = nullptr;
    const bool isInContext = ContextRules::IsFor(name) || isForOthers || isOfPart;
    ContextRule* inContext = isInContext ? contextRules_.Add(name, props_) : nullptr;
    if (isInContext && !inContext) continue;
    if (known && known->Locked().Has(qxLoadDoesNotOverride)) continue;
    const std::u16string element = inContext ? inContext->element : FoldAscii(rule.selector.aClass);
    rule.MakeAbsolute(FontSizesFor(element, std::nullopt));
    TQXTextStyle& style = isForTables ? tableLook_
                          : inContext ? *inContext->look
                          : known     ? known->TextStyle()
                                      : *props_.ParStyles().AddStyle(name);
    ApplyRule(rule, style);

    if (std::ranges::none_of(rule.Elements(), &TQXCSSParserStyleElement::IsImportant)) continue;
    ContextRule* important = contextRules_.Add(name, props_);
    if (!important) continue;
    important->weight += kWeightOfImportant;
    rulesAreImportant_ = true;
    rule.KeepImportant();
    ApplyRule(rule, *important->look);
  }
  // Some pages have their rules within what these are for.
  for (int i = std::max(open_.Count() - kFarthestAncestor, 0); i < open_.Count(); ++i)
    open_.At(i).kind = contextRules_.KindOf(open_.At(i).names);
}

void Reading::ApplyRule(const TQXCSSParserStyle& rule, TQXTextStyle& look) {
  TQXCSSParserStyleQX{rule, false, &reader_}.ApplyToPar(props_, look);
  BoxRule& box = boxRules_[&look];
  box.Add(rule);
  rulesHideGrounds_ |= box.ground == CSSGround::Unseen;
  rulesKeepBlanks_ |= box.blanks.value_or(KeptBlanks::None) != KeptBlanks::None;
  // Style sheets hide nothing: what shows it again on paper may be a rule that is not read.
  if (box.isShown == false) box.isShown.reset();
  const auto isOfBorder = [](const TQXCSSParserStyleElement& d) {
    return d.CSS() >= qxcss_border && d.CSS() <= qxcss_border_width;
  };
  if (std::ranges::none_of(rule.Elements(), isOfBorder)) return;
  // A frame around all shows what the rule takes away.
  TQXTextStyle framed(&props_);
  framed.ASet(attr::BorderFlags, kOuterBorderFlags & ~box.openSides);
  TQXCSSParserStyleQX{rule}.ApplyToPar(props_, framed);
  box.openSides = kOuterBorderFlags & ~framed.AGetDef(attr::BorderFlags, 0);
}

void Reading::ReadBody(const Tag& tag) {
  const std::u16string font = Param(tag, u"basefont");
  if (!font.empty() && !reader_.load.bodyOnly) document_.ANSITextAttr()->SetFontName(font);
  // Rules are stronger than parameters. A colour for the text alone may be meant for a picture behind it.
  const std::u16string ground = Param(tag, u"bgcolor");
  TQXTextStyle body(&props_);
  if (!ground.empty() && !Has(loIgnoreStdHTMLParams) && !Has(loIgnoreShading) &&
      !bodyLook_.AHasAttrib(attr::BGColor)) {
    body.ASetColorString(attr::BGColor, ground);
    if (body.AHasAttrib(attr::BGColor)) body.ASet(attr::ShadingValue, 100);
    if (const std::u16string text = Param(tag, u"text");
        !text.empty() && !bodyLook_.AHasAttrib(attr::CharColor))
      body.ASetColorString(attr::CharColor, text);
    TakeLookOfBody(body);
  }
  if (tag.HasParam(u"style") && !Has(loIgnoreStyleParameter))
    ApplyToBody(TQXCSSParserStyle(Param(tag, u"style")));
}

void Reading::ApplyToBody(TQXCSSParserStyle rule) {
  TQXTextStyle body(&props_);
  rule.MakeAbsolute({.around = rootFontSize_, .own = rootFontSize_, .root = rootFontSize_});
  TQXCSSParserStyleQX{rule}.ApplyToPar(props_, body);
  TakeLookOfBody(body);
  if (SameText(rule.Name, u"html"))
    rootFontSize_ = body.AGetDef(attr::CharFontSize, kMediumPoints * 100) / 100.0;
}

void Reading::TakeLookOfBody(const TQXTextStyle& body) {
  if (reader_.load.paramObj) return;  // the value of a field looks like the text around it
  if (body.GiverOf({attr::LineHeight, attr::SpaceBetween}))
    bodyLook_.ADelAllIn({attr::LineHeight, attr::SpaceBetween});
  bodyLook_.AMerge(&body, true);
  bodyHasFontSize_ |= body.AHasAttrib(attr::CharFontSize);
  if (!reader_.load.bodyOnly) ApplyBodyToDocument(body);
  ApplyBodyToBlocks();
}

void Reading::ApplyBodyToDocument(const TQXTextStyle& body) {
  for (uint8_t code = 1; code <= attr::kLastChar; ++code)
    if (const std::optional<int> value = code == attr::CharBGColor ? std::nullopt : body.AGet(code))
      document_.ANSITextAttr()->SetIntValue(code, std::max<int>(*value, code == attr::CharFontSize));
  bodyColour_ = body.AGetDef(attr::CharColor, bodyColour_);
  if (body.AHasAttrib(attr::BGColor)) document_.state.paper = body.AGetColor(attr::BGColor);
  ApplyBodyToPages();
}

// What keeps the text of the body away from its edges does so on each page. Saved pages name their margins in
// this way.
void Reading::ApplyBodyToPages() {
  auto& page = *document_.Header();
  if (page.defaults.marginsOfHost) return;
  const auto margin = [this](uint8_t marginCode, uint8_t paddingCode) {
    constexpr int kMost = 2 * kTwipsPerInch;
    return std::clamp(bodyLook_.AGetDef(marginCode, 0) + bodyLook_.AGetDef(paddingCode, 0), kPageMargin,
                      kMost);
  };
  page.SetLeftMargin(margin(attr::IndentLeft, attr::PaddingLeft));
  page.SetTopMargin(margin(attr::SpaceBefore, attr::PaddingTop));
  page.SetRightMargin(margin(attr::IndentRight, attr::PaddingRight));
  page.SetBottomMargin(margin(attr::SpaceAfter, attr::PaddingBottom));
}

// The ground fills the pages, and lies behind each block as that of a division does, for whoever has no such
// pages. A page that becomes part of another text says all of its look there.
void Reading::ApplyBodyToBlocks() {
  TQXTextStyle look(&props_);
  for (const uint32_t word : bodyLook_.Words()) {
    const uint8_t code = AttrCode(word);
    const bool isOfGround = code >= attr::BGColor && code <= attr::ShadingValue;
    const bool isTaken = attr::OwnerOf(code) == AttrOwner::Lines || reader_.load.bodyOnly;
    if (isOfGround || (isTaken && attr::InnerBlocksTake(code))) look.ASet(code, AttrValue(word));
  }
  if (look.ACountAttr() == 0 || !flow_.tables.empty() || !outerFlows_.empty()) return;
  if (flow_.blockStyles.empty())
    flow_.blockStyles.push_back(
        {.style = std::make_unique<TQXTextStyle>(&props_), .plain = false, .ofBody = true});
  if (!flow_.blockStyles.front().ofBody) return;
  flow_.blockStyles.front().style->Assign(&look);
}

void Reading::LoadLinkedStyleSheet(const Tag& tag) {
  if (!tag.ParamEqual(u"rel", u"stylesheet") || Has(loIgnoreLinkedCSSStyleSheet)) return;
  const std::string bytes = document_.RequestHTTPString(&reader_, reader_.load.path, Param(tag, u"href"));
  ApplyStyleSheet(bytes.starts_with("\xEF\xBB\xBF") ? FromUtf8(bytes.substr(3)) : FromSystem(bytes));
}

}  // namespace vexa::html
