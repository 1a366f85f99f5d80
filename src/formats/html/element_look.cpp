#include "formats/html/element_look.h"

#include <algorithm>
#include <array>
#include <utility>

#include "formats/html/reading.h"
#include "platform/http/download.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/attributes/values.h"
#include "wordproc/core/basics/double_lines.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/paragraph/look.h"

namespace vexa::html {
namespace {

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

// The address of one that is loaded: those from the web are not.
std::u16string PictureIn(const TQXCSSParserStyleElement& d) {
  const auto address = std::ranges::find(d.Atoms(), qx_urlValue, &TQXCSSParserAtom::Typ);
  return address == d.Atoms().end() || IsWebAddress(address->sValue) ? std::u16string() : address->sValue;
}

// Nothing for "inherit".
std::optional<KeptBlanks> BlanksKeptBy(const TQXCSSParserStyleElement& d) {
  if (d.HasValue(u"pre-line")) return KeptBlanks::LineEnds;
  if (d.HasValue(u"pre") || d.HasValue(u"pre-wrap") || d.HasValue(u"break-spaces")) return KeptBlanks::All;
  if (d.HasValue(u"nowrap")) return KeptBlanks::InOneLine;
  return d.HasValue(u"normal") ? std::optional(KeptBlanks::None) : std::nullopt;
}

constexpr int kBlankWidth = 60;          // twips, in text of usual size
constexpr int kWidthBetweenWords = 120;  // twips: less only loosens the letters of a word

// How far, in twips, it keeps what stands to the left or right away. Nothing for other properties and sides.
struct RoomBeside {
  std::optional<int> left = {}, right = {};
};

RoomBeside RoomBesideSaidBy(const TQXCSSParserStyleElement& d) {
  const int count = d.AtomCount();
  const auto room = [&d](int value) {
    const TQXCSSParserAtom& atom = d.GetAtoms(value);
    return atom.fValue <= 0 ? 0 : atom.IsLength() ? atom.AsTwips() : kWidthBetweenWords;
  };
  if (count == 0) return {};
  if (d.CSS() == qxcss_margin || d.CSS() == qxcss_padding)
    return {.left = room(count > 3 ? 3 : count > 1), .right = room(count > 1)};
  if (d.CSS() == qxcss_margin_left || d.CSS() == qxcss_padding_left) return {.left = room(0)};
  const bool isAtRight = d.CSS() == qxcss_margin_right || d.CSS() == qxcss_padding_right;
  return isAtRight || SameText(d.Name(), u"min-width") ? RoomBeside{.right = room(0)} : RoomBeside{};
}

// Whether letters would not stand in its lines. Nothing for other properties.
std::optional<bool> LowLinesSaidBy(const TQXCSSParserStyleElement& d) {
  constexpr int kLowest = 120;  // twips
  if (d.AtomCount() == 0 || (d.CSS() != qxcss_line_height && d.CSS() != qxcss_font_size)) return std::nullopt;
  const TQXCSSParserAtom& size = d.GetAtoms(0);
  const bool isLow = size.IsLength() ? size.AsTwips() < kLowest : size.IsNumber() && size.fValue == 0;
  return d.CSS() == qxcss_line_height || isLow ? std::optional(isLow) : std::nullopt;
}

// By the present names of these properties. The older ones are attributes of documents.
int BreaksSaidBy(const TQXCSSParserStyleElement& d) {
  if (d.CSS() == qxcss_clear)
    return d.HasValue(u"both")    ? kBelowPictures
           : d.HasValue(u"left")  ? kBelowLeftPictures
           : d.HasValue(u"right") ? kBelowRightPictures
                                  : 0;
  const bool isBefore = SameText(d.Name(), u"break-before") || d.CSS() == qxcss_pageBreakBefore;
  if (!isBefore && !SameText(d.Name(), u"break-after") && d.CSS() != qxcss_pageBreakAfter) return 0;
  const auto says = [&d](std::u16string_view word) { return d.HasValue(word); };
  const bool breaks = says(u"always") || says(u"page") || says(u"left") || says(u"right");
  return !breaks ? 0 : isBefore ? kPageBreakBefore : kPageBreakAfter;
}

// The codes of a group come together or not at all.
void TakeUnlessSet(const TQXTextStyle& from, TQXTextStyle& style, std::initializer_list<uint8_t> group) {
  if (style.GiverOf(group)) return;
  for (uint8_t code : group)
    if (const std::optional<int> value = from.AGetSaid(code)) style.ASet(code, *value);
}

// All that a style says with its base styles and another one does not, as far as it is wanted. Borders come
// on their own.
template <class IsWanted>
void TakeWhatIsMissing(const TQXTextStyle& from, TQXTextStyle& style, IsWanted isWanted) {
  from.FindInChain([&](const TQXTextStyle& link) {
    for (const uint32_t word : link.Words()) {
      const uint8_t code = AttrCode(word);
      if (!isWanted(code)) continue;
      switch (code) {
        case attr::CharStyleMask:
        case attr::CharStyleON: break;
        case attr::LineHeight:
        case attr::SpaceBetween: TakeUnlessSet(from, style, {attr::LineHeight, attr::SpaceBetween}); break;
        case attr::BGColor:
        case attr::FGColor:
        case attr::ShadingValue:
          TakeUnlessSet(from, style, {attr::BGColor, attr::FGColor, attr::ShadingValue});
          break;
        case attr::COLWIDTH:
        case attr::COLWIDTH_PC: TakeUnlessSet(from, style, {attr::COLWIDTH, attr::COLWIDTH_PC}); break;
        default:
          if (code < attr::kFirstBorder || code > attr::BorderFlags) TakeUnlessSet(from, style, {code});
      }
    }
    return false;
  });
  const auto bits = [](const TQXTextStyle& of, uint8_t code) { return of.AGetSaid(code).value_or(0); };
  if (const int added = bits(from, attr::CharStyleMask) & ~bits(style, attr::CharStyleMask)) {
    style.ASet(attr::CharStyleON, bits(style, attr::CharStyleON) | (bits(from, attr::CharStyleON) & added));
    style.ASet(attr::CharStyleMask, bits(style, attr::CharStyleMask) | added);
  }
}

bool IsOfGround(uint8_t code) {
  return code >= attr::BGColor && code <= attr::BGBitMapMode;
}

bool IsNothing(const TQXCSSParserAtom& size) {
  return (size.IsLength() || size.IsNumber()) && size.fValue == 0;
}

void ReadDisplay(const TQXCSSParserStyle& rule, const TQXCSSParserStyleElement& d, BoxRule& box) {
  const auto isAny = [&d](std::initializer_list<std::u16string_view> words) {
    return std::ranges::any_of(words, [&d](std::u16string_view word) { return d.IsEqualTo(word); });
  };
  box.isShown = !d.IsEqualTo(u"none");
  box.hasOwnLines = isAny({u"block", u"flex", u"grid", u"table", u"list-item", u"flow-root"});
  box.isColumn = d.IsEqualTo(u"table-cell");
  box.isInlineBox = isAny({u"inline-block", u"inline-flex", u"inline-grid", u"inline-table"});
  box.items = !isAny({u"flex", u"inline-flex", u"grid", u"inline-grid"}) ? BoxRule::Items::InText
              : rule.HasValue(u"flex-direction", {u"column"})            ? BoxRule::Items::Lines
                                                                         : BoxRule::Items::Apart;
}

// Many a page fades in what it shows, so that alone hides nothing.
bool IsClearAndFlat(const TQXCSSParserStyle& rule) {
  constexpr std::u16string_view kSizes[] = {u"height", u"max-height", u"width", u"max-width", u"font-size"};
  bool isClear = false, isFlat = false;
  for (const TQXCSSParserStyleElement& d : rule.Elements()) {
    if (d.AtomCount() != 1 || !IsNothing(d.GetAtoms(0))) continue;
    isClear |= SameText(d.Name(), u"opacity");
    isFlat |= std::ranges::any_of(kSizes, [&d](auto size) { return SameText(d.Name(), size); });
  }
  return isClear && isFlat;
}

}  // namespace

std::optional<double> FontShareOf(const TQXCSSParserStyle& rule) {
  std::optional<double> share;
  for (const TQXCSSParserStyleElement& d : rule.Elements()) {
    if (d.CSS() != qxcss_font && d.CSS() != qxcss_font_size) continue;
    const auto isSize = [](const TQXCSSParserAtom& atom) {
      return atom.IsLength() || atom.Typ == qx_emValue || atom.Typ == qx_PHValue;
    };
    const auto size = std::ranges::find_if(d.Atoms(), isSize);
    const bool isShare = size != d.Atoms().end() && (size->Typ == qx_emValue || size->Typ == qx_PHValue);
    share = isShare ? size->fValue / (size->Typ == qx_PHValue ? 100 : 1) : 0;
  }
  return share;
}

void BoxRule::Add(const TQXCSSParserStyle& rule) {
  bool isSinglePicture = false;
  isBox |= rule.HasValue(u"display", {u"inline-block", u"block"});
  isThin |= HasThinGround(rule);
  ground = std::max(ground, GroundOf(rule));
  for (const TQXCSSParserStyleElement& d : rule.Elements()) {
    const bool isColour = d.CSS() == qxcss_background || d.CSS() == qxcss_background_color;
    if (isColour && d.AtomCount() > 0) isClear = TakesGroundAway(d);
    if (d.CSS() == qxcss_background_image) picture = PictureIn(d);
    // One that is not laid like tiles is hardly ever what light words stand on, and could not be shown.
    isSinglePicture |= d.HasValue(u"no-repeat") || d.HasValue(u"repeat-x") || d.HasValue(u"repeat-y");
  }
  if (isSinglePicture) picture.clear();
  if (const int ofMargins = PlaceOfMargins(rule)) place = ofMargins;
  if (const std::optional<double> share = FontShareOf(rule)) fontShare = share;
  for (const TQXCSSParserStyleElement& d : rule.Elements()) {
    if (d.CSS() == qxcss_border) {
      const auto width = std::ranges::find_if(d.Atoms(), &TQXCSSParserAtom::IsLength);
      saysWholeLines = true;
      clearFrame = d.HasValue(u"transparent") && width != d.Atoms().end() ? width->AsTwips() : 0;
    }
    if (d.CSS() == qxcss_white_space && d.AtomCount() > 0) blanks = BlanksKeptBy(d);
    if (d.CSS() == qxcss_list_style || d.CSS() == qxcss_list_style_type) {
      const auto text = std::ranges::find(d.Atoms(), qx_strValue, &TQXCSSParserAtom::Typ);
      mark = text == d.Atoms().end() ? std::u16string() : std::u16string(CutMark(text->sValue));
    }
    if (SameText(d.Name(), u"-qx-behind-numbers")) behindNumbers = CutMark(d.GetStringValue({}));
    if (SameText(d.Name(), u"-qx-number-indent") && d.AtomCount() > 0) numberIndent = d.GetAtoms(0).AsTwips();
    if (SameText(d.Name(), u"-qx-keeps-words")) keepsWords = true;
    if (SameText(d.Name(), u"display")) ReadDisplay(rule, d, *this);
    if (d.CSS() == qxcss_font_size && d.AtomCount() > 0) hasNoSize = IsNothing(d.GetAtoms(0));
    if (d.CSS() == qxcss_font) hasNoSize = false;
    if (d.CSS() == qxcss_float) floats = d.HasValue(u"left") || d.HasValue(u"right");
    if (d.CSS() == qxcss_position) isPlaced = d.HasValue(u"absolute") || d.HasValue(u"fixed");
    if (d.CSS() == qxcss_left || d.CSS() == qxcss_right) saysPlaceInLine = !d.IsEqualTo(u"auto");
    if (const std::optional<bool> isLow = LowLinesSaidBy(d))
      if (!hasLowLines || d.CSS() == qxcss_line_height) hasLowLines = isLow;
    const RoomBeside beside = RoomBesideSaidBy(d);
    if (SameText(d.Name(), u"min-width")) hasLeastWidth = beside.right > 0;
    for (const auto& [room, hasBlank] : {std::pair(beside.left, &BoxRule::hasBlankAtLeft),
                                         std::pair(beside.right, &BoxRule::hasBlankAtRight)}) {
      if (!room) continue;
      hasBlankBeside = *room >= kBlankWidth || hasBlankBeside == true;
      const bool isMargin =
          d.CSS() == qxcss_margin || d.CSS() == qxcss_margin_left || d.CSS() == qxcss_margin_right;
      if (isMargin) this->*hasBlank = *room >= kWidthBetweenWords;
    }
    if (d.CSS() == qxcss_color && d.AtomCount() > 0)
      takesColour = d.HasValue(u"inherit") || d.HasValue(u"currentcolor");
    if (d.CSS() == qxcss_border_collapse) joinsCells = d.HasValue(u"collapse");
    if (SameText(d.Name(), u"border-spacing") && d.AtomCount() > 0)
      roomBetweenCells = d.GetAtoms(0).IsLength() ? d.GetAtoms(0).AsTwips() : 0;
    if (d.CSS() == qxcss_direction) runsToLeft = d.HasValue(u"rtl");
    breaks |= BreaksSaidBy(d);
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
  if (IsClearAndFlat(rule)) isShown = false;
}

void BoxRule::Underlay(const BoxRule& weaker) {
  isBox |= weaker.isBox;
  if (!isShown) isShown = weaker.isShown;
  if (!hasNoSize) hasNoSize = weaker.hasNoSize;
  if (!fontShare) fontShare = weaker.fontShare;
  keepsWords |= weaker.keepsWords;
  if (!hasOwnLines) hasOwnLines = weaker.hasOwnLines;
  if (!items) items = weaker.items;
  for (auto setsOff : {&BoxRule::floats, &BoxRule::isPlaced, &BoxRule::isColumn, &BoxRule::isInlineBox,
                       &BoxRule::saysPlaceInLine, &BoxRule::hasLeastWidth, &BoxRule::hasBlankBeside,
                       &BoxRule::hasBlankAtLeft, &BoxRule::hasBlankAtRight, &BoxRule::hasLowLines})
    if (!(this->*setsOff)) this->*setsOff = weaker.*setsOff;
  if (place == 0) place = weaker.place;
  openSides |= weaker.openSides;
  if (!saysWholeLines) {
    saysWholeLines = weaker.saysWholeLines;
    clearFrame = weaker.clearFrame;
  }
  if (!blanks) blanks = weaker.blanks;
  if (!runsToLeft) runsToLeft = weaker.runsToLeft;
  if (!mark) mark = weaker.mark;
  if (!behindNumbers) behindNumbers = weaker.behindNumbers;
  if (!numberIndent) numberIndent = weaker.numberIndent;
  if (!sign) sign = weaker.sign;
  if (!takesColour) takesColour = weaker.takesColour;
  if (!roomBetweenCells) roomBetweenCells = weaker.roomBetweenCells;
  if (!joinsCells) joinsCells = weaker.joinsCells;
  breaks |= weaker.breaks;
  if (picture.empty() && !isClear) picture = weaker.picture;
  if (ground == CSSGround::NotSaid && !isClear) {
    ground = weaker.ground;
    isThin = weaker.isThin;
    isClear = weaker.isClear;
  }
  for (auto side : {&BoxRule::width, &BoxRule::height, &BoxRule::mostWidth, &BoxRule::mostHeight})
    if (!(this->*side)) this->*side = weaker.*side;
}

// Many an inline block only keeps a part of a word or number in one line.
bool BoxRule::StandsApart() const {
  const bool hasWidth = hasLeastWidth == true || (width && !width->IsAutomatic());
  return floats == true || (isPlaced == true && saysPlaceInLine == true) || isColumn == true ||
         (isInlineBox == true && hasWidth);
}

void UnderlayBorders(const TQXTextStyle& weaker, TQXTextStyle& style, ClosedBy stronger) {
  const TQXTextStyle* lines = weaker.GiverOf({attr::BorderFlags});
  // It may give a colour to the lines of another rule.
  if (!lines && !stronger.saysWholeLines)
    style.AMerge(&weaker, false, attr::kFirstBorder, attr::BorderFlags - 1);
  // No sides at all is what "border: none" leaves.
  if (!lines || (stronger.openSides == 0 && style.AGet(attr::BorderFlags) == 0)) return;
  const int drawn = style.AGetDef(attr::BorderFlags, 0);
  style.AMerge(lines, false, attr::kFirstBorder, attr::BorderFlags);
  style.ASet(attr::BorderFlags, drawn | (lines->AGetDef(attr::BorderFlags, 0) & ~stronger.openSides));
}

void Underlay(const TQXTextStyle& weaker, TQXTextStyle& style, ClosedBy stronger) {
  TakeWhatIsMissing(weaker, style, [&](uint8_t code) {
    const AttrOwner owner = attr::OwnerOf(code);
    return owner != AttrOwner::Paragraph && (owner != AttrOwner::Other || code == attr::ParFlags) &&
           !(stronger.isClear && IsOfGround(code));
  });
  UnderlayBorders(weaker, style, stronger);
  if (style.TabstopCount() == 0 && weaker.TabstopCount() > 0) style.TabstopAssign(&weaker);
}

void InheritFrom(const TQXTextStyle& outer, TQXTextStyle& style, Inherit what) {
  if (outer.ACountAttr() == 0 && outer.Style() == 0) return;
  TakeWhatIsMissing(outer, style, [what](uint8_t code) {
    if (what == Inherit::All && (IsOfGround(code) || code == attr::IndentLeft || code == attr::IndentRight))
      return true;
    if (what == Inherit::Ground) return IsOfGround(code);
    return attr::InnerBlocksTake(code) && (what != Inherit::Text || code != attr::Alignment);
  });
}

void StandInside(const TQXTextStyle& outer, TQXTextStyle& block) {
  constexpr int kLargestIndent = 31'680;  // twips
  if (outer.ACountAttr() == 0 && outer.Style() == 0) return;
  InheritFrom(outer, block, Inherit::Lines);
  TakeUnlessSet(outer, block, {attr::BGColor, attr::FGColor, attr::ShadingValue});
  const auto said = [](const TQXTextStyle& of, uint8_t code) { return of.AGetSaid(code).value_or(0); };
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
  if (needsWidth) {
    style.ASet(attr::BorderWidth, kMediumLine);
    for (const TOneBorderType side : {BlLeft, BlTop, BlRight, BLBottom})
      if (style.AGetBorderType(side) == kLineDouble)
        style.ASet(QXBorderCodesOf(side).width, WidthOfCssLine(kLineDouble, kMediumLine));
  }
  if (const TQXTextStyle* text = style.GiverOf({attr::CharColor}); text && needsColour)
    style.ASetColor(attr::BorderColor, text->AGetColor(attr::CharColor));
}

}  // namespace vexa::html
