// The number or bullet in front of a paragraph. Numbering has counted already; this writes what it found.
#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/document/text_block.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/shown_number.h"
#include "wordproc/core/properties/number_styles.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

using LevelNumbers = std::array<std::optional<int>, kOutlineLevels>;  // level 1 first

NumberingInfo NumberingOf(const TParagraph& par) {
  if (par.ParagraphType() == qxIsHTML_LI && !par.AHasAttrib(attr::NumberMode)) {
    NumberingInfo info = par.GetNumberStyleEx();
    info.level = 0;
    return info;
  }
  if (DocumentHas(par, qxfNumberingControlledByStyles)) return par.TQXTextStyle::GetNumberStyleEx();
  return par.RTFProps() ? par.RTFProps()->NumberStyles().FindParNumberStyle(&par) : NumberingInfo{};
}

int GroupOf(const NumberingInfo& info) {
  return info.element ? info.element->Group() : 0;
}

int OwnLevel(const NumberingInfo& info) {
  return GroupOf(info) > 0 ? std::clamp(info.level, 1, kOutlineLevels) : 1;
}

// Codes 0 to 8 in the pattern stand for the numbers of the levels.
std::u16string FillPattern(const TParagraph& par, const NumberingInfo& info, std::u16string_view pattern,
                           const std::u16string& ownNumber, std::span<const OuterLevel> outerLevels) {
  const int group = GroupOf(info);
  const int ownLevel = OwnLevel(info);
  const bool isLegal = info.style->AGetFlag(attr::NumberFLAGS, kNumberLegal) == tsTRUE;
  LevelNumbers numbers;
  for (const OuterLevel& outer : outerLevels) numbers[outer.level - 1] = outer.par->Number();
  numbers[ownLevel - 1] = par.Number();

  const auto levelText = [&](int level) -> std::u16string {
    const TQXRTFNumberingStyle* element = level == ownLevel ? info.element
                                          : group > 0 ? par.RTFProps()->NumberStyles().FindLevel(group, level)
                                                      : nullptr;
    if (!element || level > ownLevel) return {};
    const TQXTextStyle& style = element->TextStyle();
    // A level that the text has skipped stands at its first number.
    const int number = numbers[level - 1].value_or(style.AGetDef(attr::Number_STARTAT, 1));
    const int mode = style.AGetDef(attr::NumberMode, kNumberDecimal);
    const bool isPlain = IsSymbolNumberMode(mode) || HasLeadingZeros(mode);
    return QXNumberText(number, isLegal && !isPlain ? kNumberDecimal : mode);
  };
  std::u16string text;
  bool filled = false;
  for (const char16_t c : pattern) {
    if (text.size() > kLongestMark) break;  // a Roman number may have dozens of letters
    const std::u16string part = c < kOutlineLevels ? levelText(c + 1) : std::u16string(1, c);
    filled |= c < kOutlineLevels && !part.empty();
    text += part;
  }
  return filled || HasWholeNumberText(*info.style) ? text : ownNumber + text;
}

// Of a level that the text has skipped.
std::u16string FirstNumber(const TQXRTFNumberingStyle* level) {
  const int mode = level ? level->TextStyle().AGetDef(attr::NumberMode, 0) : 0;
  if (mode == 0 || IsSymbolNumberMode(mode)) return {};
  const TQXTextStyle& style = level->TextStyle();
  return style.AGetDefStringProp(attr::NumberTEXTB, {}) +
         QXNumberText(style.AGetDef(attr::Number_STARTAT, 1), mode) +
         style.AGetDefStringProp(attr::NumberTEXTA, {});
}

}  // namespace

std::u16string WholeNumberText(const TQXRTFNumberingStyle& level) {
  const TQXTextStyle& style = level.TextStyle();
  std::u16string text = style.AGetDefStringProp(attr::NumberTEXT, {});
  const int mode = style.AGetDef(attr::NumberMode, 0);
  const bool isWhole = text.empty() || IsSymbolNumberMode(mode) || QXNumberText(1, mode).empty() ||
                       HasWholeNumberText(style) ||
                       std::ranges::any_of(text, [](char16_t c) { return c < kOutlineLevels; });
  if (!isWhole) text.insert(0, 1, static_cast<char16_t>(std::max(level.LevelInGroup(), 1) - 1));
  return text;
}

NumberingInfo TParagraph::GetNumberStyleEx() const {
  NumberingInfo info = TQXTextStyle::GetNumberStyleEx();
  const TParagraph* list = type_ == qxIsHTML_LI ? parent_ : this;
  if (info.style || !list || list->type_ != qxIsHTML_UOL || !RTFProps()) return info;
  const int mode = list->AGetDef(attr::NumberMode, -1);
  if (mode < 0 || mode > kNumberBullet) return info;
  const TQXRTFNumberStyleCollection& styles = RTFProps()->NumberStyles();
  TQXRTFNumberingStyle* element = styles.FindBasicStyle(NumberStyleOfMode(mode));
  if (!element) return info;
  int level = 0;
  if (mode != kNumberCircle && mode != kNumberBullet) {
    level = 1;
    for (; list; list = list->parent_) level += list->type_ == qxIsHTML_UOL;
    element = styles.FindNumberStyle(element->ID(), level);
  }
  return {.style = element ? &element->TextStyle() : nullptr, .element = element, .level = level};
}

void TParagraph::SetNumber(int number) {
  number_ = number;
  if (TQXRTFDataBlock* block = RTFData(); block && !block->listItems_.empty()) block->listItems_.erase(this);
}

std::span<const TQXRTFDataBlock::ListIndex::Item> TQXRTFDataBlock::ListItemsUpTo(const TParagraph& par,
                                                                                 int group) {
  auto& [last, places, ofGroup] = listIndex_;
  while (!places.contains(&par)) {
    const TParagraph* next = last ? last->Next() : _FirstPar();
    if (!next) return {};
    last = next;
    const int place = static_cast<int>(places.size());
    places.emplace(last, place);
    if (const NumberingInfo info = NumberingOf(*last); info.style)
      ofGroup[GroupOf(info)].push_back({place, last});
  }
  const auto& items = ofGroup[group];
  return {items.begin(), std::ranges::upper_bound(items, places[&par], {}, &ListIndex::Item::place)};
}

// Going outwards; paragraphs of other lists do not count. Asking for one item after the other takes one walk
// in all: an item that has asked knows what lies before it, and items far away are found through their list.
std::vector<OuterLevel> TParagraph::OuterLevels(int group, int level) const {
  if (level <= 1) return {};
  constexpr int kNear = 32;
  TQXRTFDataBlock* block = RTFData() && InBlockTree() ? RTFData() : nullptr;
  std::vector<OuterLevel> levels;
  int reached = level;
  const auto meet = [&](OuterLevel outer) {
    if (outer.level >= reached) return;
    levels.push_back(outer);
    reached = outer.level;
  };
  // Returns whether all are found.
  const auto pass = [&](const TParagraph& par) {
    if (par.Number() == 0 && !ShowsNumber(par)) return false;
    const NumberingInfo info = NumberingOf(par);
    if (!info.style || GroupOf(info) != group || (group == 0 && info.level < 1)) return false;
    meet({&par, std::max(info.level, 1)});
    if (block) {
      const auto known = block->listItems_.find(&par);
      if (known != block->listItems_.end() && group == known->second.group &&
          reached <= known->second.level) {
        std::ranges::for_each(known->second.outerLevels, meet);
        return true;
      }
    }
    return reached == 1;
  };
  const TParagraph* par = Prev();
  bool found = false;
  for (int passed = 0; par && !found && (passed < kNear || !block); ++passed, par = par->Prev())
    found = pass(*par);
  if (par && !found) {
    const auto items = block->ListItemsUpTo(*par, group);
    std::ranges::any_of(items.rbegin(), items.rend(), [&](const auto& item) { return pass(*item.par); });
  }
  if (block) block->listItems_[this] = {group, level, levels};
  return levels;
}

NumberText TParagraph::GetNumberText(bool ignoreUsePrev) const {
  const NumberingInfo info = NumberingOf(*this);
  const TQXTextStyle* style = info.style;
  const bool isHidden =
      !ignoreUsePrev && style && style->AGetFlag(attr::CharStyleON, 1u << afsHidden) == tsTRUE;
  if (!style || info.skipNumber || isHidden) return {{}, style};
  const std::u16string number =
      QXNumberText(number_, style->AGetDef(attr::NumberMode, AGetDef(attr::NumberMode, 0)));
  const std::u16string pattern = style->AGetDefStringProp(attr::NumberTEXT, {});
  if (!pattern.empty() || HasWholeNumberText(*style)) {
    const int ownLevel = OwnLevel(info);
    const bool showsOuterLevels = std::ranges::any_of(pattern, [&](char16_t c) { return c + 1 < ownLevel; });
    return {FillPattern(*this, info, pattern, number,
                        OuterLevels(GroupOf(info), showsOuterLevels ? ownLevel : 1)),
            style};
  }

  std::u16string text = style->AGetDefStringProp(attr::NumberTEXTB, {}) + number +
                        style->AGetDefStringProp(attr::NumberTEXTA, {});
  const bool usesOuterLevels = info.element ? GroupOf(info) > 0 && info.element->UsePrev() : true;
  if (usesOuterLevels && !ignoreUsePrev) {
    int reached = info.level;
    const auto isLong = [&text] { return text.size() > kLongestMark; };
    const auto insertSkipped = [&](int outerLevel) {
      while (info.element && --reached > outerLevel && !isLong())
        text.insert(0, FirstNumber(RTFProps()->NumberStyles().FindLevel(GroupOf(info), reached)));
      reached = outerLevel;
    };
    for (const OuterLevel& outer : OuterLevels(GroupOf(info), info.level)) {
      if (isLong()) break;
      insertSkipped(outer.level);
      text.insert(0, outer.par->GetNumberText(true).text);
    }
    insertSkipped(0);
  }
  return {std::move(text), style};
}

}  // namespace vexa
