// The collection of number styles: finding, adding, outline groups and the standard set.
#include "wordproc/core/properties/number_styles.h"

#include <algorithm>
#include <cstdlib>

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/document/document.h"

namespace vexa {
namespace {

constexpr std::u16string_view kSimpleStylePrefix = u"NumSty_";
constexpr std::u16string_view kOutlineStylePrefix = u"OutSty";

struct LevelLook {
  TQXNumberStyle kind;
  std::u16string_view before, after;
};
constexpr LevelLook kNewGroupLooks[kOutlineLevels] = {
    {qx_1, u"", u")"},  {qx_a, u"", u")"}, {qx_i, u"", u")"}, {qx_1, u"(", u")"}, {qx_a, u"(", u")"},
    {qx_i, u"(", u")"}, {qx_1, u"", u"."}, {qx_a, u"", u"."}, {qx_i, u"", u"."}};
constexpr LevelLook kFirstGroupLooks[kOutlineLevels] = {
    {qx_lg_i, u"", u"."}, {qx_lg_a, u"", u"."}, {qx_1, u"", u"."},  {qx_a, u"", u")"}, {qx_i, u"(", u")"},
    {qx_a, u"(", u")"},   {qx_1, u"(", u")"},   {qx_1, u"(", u")"}, {qx_1, u"(", u")"}};

struct Bullet {
  std::u16string_view text, font;
};
constexpr Bullet kBullets[] = {{u"p", u"Wingdings"},      {u"n", u"Wingdings"},   {u"v", u"Wingdings"},
                               {u"\u0178", u"Wingdings"}, {u"\u00B7", u"Symbol"}, {u"\u00A7", u"Wingdings"}};

std::u16string LevelPlaceholder(int level) {
  return u'{' + IntToStr16(level) + u'}';
}

void MakeLegal(TQXRTFNumberingStyle& style) {
  std::u16string pattern;
  for (int level = 1; level <= style.LevelInGroup(); ++level) pattern += LevelPlaceholder(level) + u'.';
  style.SetStyle(qx_1);
  style.SetNumberText(pattern);
}

bool Fulfils(const TQXRTFNumberingStyle& style, const NumberStyleRequest& request) {
  return style.Group() == request.group && style.LevelInGroup() == request.levelInGroup &&
         style.Style() == request.kind && style.UsePrev() == request.usePrev &&
         (request.indent <= 0 || style.Indent() == request.indent) &&
         (request.size <= 0 || style.Size() == request.size) && style.TextA() == request.textA &&
         style.TextB() == request.textB && SameText(style.Font(), request.font);
}

NumberStyleRequest WithCutTexts(NumberStyleRequest request) {
  request.textB = CutMark(request.textB);
  request.textA = CutMark(request.textA);
  return request;
}

int MakeStyle(TQXRTFNumberStyleCollection& styles, const NumberStyleRequest& request) {
  TQXRTFNumberingStyle& style = *styles.Add();
  style.SetStyle(request.kind);
  style.SetTextA(request.textA);
  style.SetTextB(request.textB);
  style.SetFont(request.font);
  style.SetIndent(std::max(request.indent, 0));
  style.SetSize(std::max(request.size, 0));
  style.SetUsePrev(request.usePrev);
  style.SetGroup(request.group);
  style.SetLevelInGroup(request.levelInGroup);
  return style.ID();
}

}  // namespace

std::unique_ptr<TQXRTFStyleElement> TQXRTFNumberStyleCollection::NewElement(int id) {
  return std::make_unique<TQXRTFNumberingStyle>(*this, id);
}

std::u16string TQXRTFNumberStyleCollection::QXCSSLine(const TQXRTFStyleElement& element) const {
  std::u16string line;
  if (element.Group() >= 1)
    line.append(kOutlineStylePrefix) += IntToStr16(element.Group()) + u'_' + IntToStr16(element.ID()) +
                                        u"=LevelInGroup:" + IntToStr16(element.LevelInGroup()) + u';';
  else
    line.append(kSimpleStylePrefix) += IntToStr16(element.ID()) + u'=';
  return line + FromUtf8(element.TextStyle().AGetQXSS({.tabAttr = false}));
}

TQXRTFNumberingStyle* TQXRTFNumberStyleCollection::Add(std::u16string_view name, uint32_t usedBy) {
  const auto [start, number, hasNumber] = SplitNameValue(name, u'_');
  const std::u16string_view group =
      start.starts_with(kOutlineStylePrefix) ? start.substr(kOutlineStylePrefix.size()) : u"";
  const bool isOutline = hasNumber && !group.empty() && group[0] >= u'0' && group[0] <= u'9';
  if (!name.empty() && !isOutline && !name.starts_with(kSimpleStylePrefix))
    throw Error("Numberstyle name does not start with NumSty_");

  auto* style = name.empty() ? static_cast<TQXRTFNumberingStyle*>(AppendNumbered())
                             : GetOrAddStyle(StrToIntDef(number, -1));
  style->SetGroup(isOutline ? StrToIntDef(group, -1) : 0);
  if (usedBy != kAllDocuments) style->usedBy_ = usedBy;
  return style;
}

TQXRTFNumberingStyle* TQXRTFNumberStyleCollection::GetOrAddStyle(int id) {
  TQXRTFStyleElement* found = id >= 1 ? GetStyle(id) : nullptr;
  return static_cast<TQXRTFNumberingStyle*>(found ? found : Append(id));
}

int TQXRTFNumberStyleCollection::AddNumberStyle(const NumberStyleRequest& request) {
  const NumberStyleRequest wanted = WithCutTexts(request);
  for (int index = 0; index < Count(); ++index)
    if (Fulfils(*Items(index), wanted)) return Items(index)->ID();
  return MakeStyle(*this, wanted);
}

int MarkStyles::StyleOf(const NumberStyleRequest& request) {
  const NumberStyleRequest mark = WithCutTexts(request);
  const auto keyOf = [](std::u16string_view before, std::u16string_view behind) {
    return std::u16string(before).append(1, u'\0').append(behind);
  };
  for (; seen_ < styles_.Count(); ++seen_) {
    const TQXRTFNumberingStyle& style = *styles_.Items(seen_);
    byText_[keyOf(style.TextB(), style.TextA())].push_back(style.ID());
  }
  for (const int id : byText_[keyOf(mark.textB, mark.textA)]) {
    const auto* style = static_cast<const TQXRTFNumberingStyle*>(styles_.GetStyle(id));
    if (style && Fulfils(*style, mark)) return id;
  }
  return MakeStyle(styles_, mark);
}

TQXRTFNumberingStyle* TQXRTFNumberStyleCollection::AddMember(int group, int level) {
  TQXRTFNumberingStyle* style = Add();
  style->SetGroup(group);
  style->SetLevelInGroup(level);
  return style;
}

TQXRTFNumberingStyle* TQXRTFNumberStyleCollection::AddOutlineStyle(int group, int level) {
  if (group < 1) return nullptr;
  if (level < 1 || level > kOutlineLevels) level = kOutlineLevels;
  if (TQXRTFNumberingStyle* found = FindLevel(group, level)) return found;
  TQXRTFNumberingStyle* style = AddMember(group, level);
  style->TextStyle().ASet(attr::NumberLevel, level);
  return style;
}

int TQXRTFNumberStyleCollection::UnusedGroup() const {
  return HighestGroupBelow(kLargestAttrValue) + 1;
}

int TQXRTFNumberStyleCollection::AddOutlineGroup(std::span<TQXRTFNumberingStyle*> levels, int abstractGroup) {
  const int group = UnusedGroup();
  for (int index = 0; index < std::ssize(levels); ++index) {
    TQXRTFNumberingStyle* style = levels[index] = AddMember(group, index + 1);
    if (abstractGroup >= 1)
      style->TextStyle().ASet(attr::Number_Abstract, abstractGroup);
    else
      style->SetIsAbstract(true);
    style->TextStyle().ASet(attr::NumberLevel, index);
  }
  return group;
}

int TQXRTFNumberStyleCollection::NewOutlineGroup(bool legal, OutlineLevels& levels, int indent) {
  const int abstractGroup = AddOutlineGroup(levels, 0);
  for (TQXRTFNumberingStyle* style : levels) style->SetStyle(qx_1);
  defaultGroup_ = AddOutlineGroup(levels, abstractGroup);
  for (TQXRTFNumberingStyle* style : levels) {
    const LevelLook& look = kNewGroupLooks[style->LevelInGroup() - 1];
    if (legal) {
      MakeLegal(*style);
    } else {
      style->SetStyle(look.kind);
      style->SetNumberText(
          std::u16string(look.before).append(LevelPlaceholder(style->LevelInGroup())).append(look.after));
    }
    if (indent > 0) style->SetIndent(indent);
  }
  return defaultGroup_;
}

// The paragraph's own choice wins over that of its style, and that over the one of the style's base.
NumberingInfo TQXRTFNumberStyleCollection::FindParNumberStyle(const TQXTextStyle* paragraph) const {
  if (!paragraph) return {};
  const TQXRTFDataBlock* block = paragraph->RTFDataBlock();
  const bool stylesCount = !block || !block->DataCollection()->Has(qxDisableNumberPropsInStyles);
  const auto find = [&](uint8_t code) {
    return stylesCount ? paragraph->AGetSaid(code) : paragraph->AGet(code);
  };
  NumberingInfo numbering;
  if (const std::optional<int> id = find(attr::NumberStyle)) {
    const std::optional<int> level = find(attr::NumberLevel);
    numbering.level = level ? *level : paragraph->AGetDefInherited(attr::NumberLevel, 0);
    if (*id >= 1) numbering.element = FindNumberStyle(*id, numbering.level);
  }
  if (numbering.element) {
    numbering.style = &numbering.element->TextStyle();
    // An item that names no level is on the first.
    if (numbering.element->Group() > 0 && numbering.level == 0) numbering.level = 1;
  }
  numbering.skipNumber = paragraph->AGetFlag(attr::NumberFLAGS, kNumberSkip) == tsTRUE;
  return numbering;
}

TQXRTFNumberingStyle* TQXRTFNumberStyleCollection::FindNumberStyle(int id, int level) const {
  if (id < 0 && level >= 1) return FindLevel(1, level);
  auto* named = static_cast<TQXRTFNumberingStyle*>(GetStyle(id));
  if (!named || named->Group() == 0 || level < 0) return named;
  level = std::max(level, 1);
  return named->LevelInGroup() == level ? named : FindLevel(named->Group(), level);
}

TQXRTFNumberingStyle* TQXRTFNumberStyleCollection::FindLevel(int group, int level) const {
  return level >= 1 ? static_cast<TQXRTFNumberingStyle*>(FindInGroup(group, level)) : nullptr;
}

TQXRTFNumberingStyle* TQXRTFNumberStyleCollection::FindBasicStyle(TQXNumberStyle kind, int group) const {
  for (int index = 0; index < Count(); ++index)
    if (Items(index)->Style() == kind && (group == -1 || Items(index)->Group() == group)) return Items(index);
  return nullptr;
}

TQXRTFNumberingStyle* TQXRTFNumberStyleCollection::FindBulletStyle() {
  for (TQXNumberStyle kind : {qx_bullet, qx_circle})
    if (TQXRTFNumberingStyle* found = FindBasicStyle(kind)) return found;
  return GetOrAddStyle(AddNumberStyle(
      {.kind = qx_bullet, .textB = kBullets[0].text, .font = kBullets[0].font, .indent = QXBulletIndent}));
}

TQXRTFStyleElement* TQXRTFNumberStyleCollection::FindEqual(const TQXRTFStyleElement* element,
                                                           int maxIndex) const {
  if (!dynamic_cast<const TQXRTFNumberingStyle*>(element))
    return TQXRTFStyleCollection::FindEqual(element, maxIndex);
  for (int index = 0; index < Count() && index <= maxIndex; ++index) {
    TQXRTFNumberingStyle* other = Items(index);
    if (other != element && other->Group() == element->Group() &&
        other->LevelInGroup() == element->LevelInGroup() && !other->IsAbstract() &&
        SameText(other->Name(), element->Name()) && other->TextStyle().AIsEqual(&element->TextStyle()))
      return other;
  }
  return nullptr;
}

bool TQXRTFNumberStyleCollection::IsSameList(const TQXRTFStyleElement& one,
                                             const TQXRTFStyleElement& other) const {
  if (one.marks.rtfId == 0 || one.marks.rtfId != other.marks.rtfId) return false;
  for (int level = 1; level <= kOutlineLevels; ++level) {
    const TQXRTFStyleElement* first = FindLevel(one.Group(), level);
    const TQXRTFStyleElement* second = FindLevel(other.Group(), level);
    if (!first != !second || (first && !first->TextStyle().AIsEqual(&second->TextStyle()))) return false;
  }
  return true;
}

int TQXRTFNumberStyleCollection::SameOf(int id, uint32_t document, JoiningLists* joining) const {
  const TQXRTFStyleElement* list = joining ? GetStyle(id) : nullptr;
  if (!list || list->Group() == 0 || document == 0 || (list->usedBy_ & document) != 0) return id;
  const auto [known, isNew] = joining->same.try_emplace(id, id);
  // The latest one goes on.
  for (int index = Count(); isNew && known->second == id && index-- > 0;) {
    const TQXRTFStyleElement& own = *Items(index);
    if ((own.usedBy_ & document) != 0 && own.LevelInGroup() == list->LevelInGroup() && IsSameList(*list, own))
      known->second = own.ID();
  }
  return known->second;
}

void TQXRTFNumberStyleCollection::NoteUse(const TQXRTFStyleElement& list, uint32_t document) {
  if ((list.usedBy_ & document) == document) return;
  for (int level = 1; level <= kOutlineLevels; ++level)
    if (TQXRTFStyleElement* style = FindLevel(list.Group(), level)) style->usedBy_ |= document;
}

void TQXRTFNumberStyleCollection::PassOn(uint32_t from, uint32_t to) {
  for (int index = 0; index < Count(); ++index)
    if (uint32_t& users = Items(index)->usedBy_; users != kAllDocuments && (users & from) != 0)
      users = (users & ~from) | to;
}

int TQXRTFNumberStyleCollection::ResolveGroup(int group) const {
  return group == -1 ? std::max(defaultGroup_, 1) : group;
}

int TQXRTFNumberStyleCollection::InitGroupArray(int group, OutlineLevels& levels) const {
  group = ResolveGroup(group);
  levels = {};
  int count = 0;
  for (int index = 0; index < Count() && count < kOutlineLevels; ++index) {
    const int level = Items(index)->LevelInGroup();
    if (Items(index)->Group() != group || level < 1 || level > kOutlineLevels || levels[level - 1]) continue;
    levels[level - 1] = Items(index);
    ++count;
  }
  return count;
}

int TQXRTFNumberStyleCollection::InitGroupArray(int group) {
  chosenGroup_ = ResolveGroup(group);
  OutlineLevels levels;
  return InitGroupArray(group, levels);
}

int TQXRTFNumberStyleCollection::GetOutlineGroupId(int id) const {
  const TQXRTFStyleElement* style = GetStyle(id);
  return style ? style->Group() : -1;
}

std::vector<OutlineSample> TQXRTFNumberStyleCollection::GetOutlineList() const {
  std::vector<OutlineSample> samples;
  for (int index = 0; index < Count(); ++index) {
    const int group = Items(index)->Group();
    if (group < 1 || Items(index)->IsAbstract() ||
        std::ranges::count(samples, group, &OutlineSample::group) > 0)
      continue;
    OutlineLevels levels;
    InitGroupArray(group, levels);
    samples.push_back({group});
    for (const TQXRTFNumberingStyle* level : levels)
      if (level) samples.back().text += level->GetNumberString(1) + u' ';
  }
  return samples;
}

void TQXRTFNumberStyleCollection::ClearStyles() {
  if (!LockMode().Has(qxNeverClearStyles))
    DeleteIf([](const TQXRTFStyleElement& style) { return !style.Locked().Has(qxClearDoesNotDelete); });
  int last = kLastReservedId;
  for (int index = 0; index < Count(); ++index)
    if (Items(index)->ID() < kLargestAttrValue) last = std::max(last, Items(index)->ID() + 1);
  SetLastID(last);
  // A later group with the same number is none of the user's choosing.
  if (!FindLevel(defaultGroup_, 1)) defaultGroup_ = 0;
}

void TQXRTFNumberStyleCollection::InitOutlineStyles(bool onlyWhenEmpty) {
  ClearStyles();
  if (onlyWhenEmpty && Count() > 0) return;
  AddSimpleStyles();
  AddBulletStyles();
  if (InitGroupArray(1) == 0) AddFirstOutlineGroup();
}

void TQXRTFNumberStyleCollection::AddSimpleStyles() {
  for (int number = qx_bullet; number <= qx_01; ++number) {
    if (GetStyle(number)) continue;
    SetLastID(LastID() + 1);  // each uses one up, so that the others get the numbers that files know them by
    const auto kind = static_cast<TQXNumberStyle>(number);
    TQXRTFNumberingStyle& style = *GetOrAddStyle(number);
    style.SetStyle(kind);
    style.SetIndent(QXBulletIndent);
    if (kind == qx_bullet || kind == qx_circle) {
      style.SetTextB({&QXBulletChar, 1});
      style.SetFont(QXBulletFont());
    }
    if (kind == qx_1 || kind == qx_lg_i || kind == qx_i) style.SetTextA(u".");
    if (kind == qx_lg_a || kind == qx_a) style.SetTextA(u")");
  }
}

void TQXRTFNumberStyleCollection::AddBulletStyles() {
  for (const Bullet& bullet : kBullets) {
    TQXRTFNumberingStyle& style = *Add();
    style.SetStyle(qx_bullet);
    style.SetIndent(QXBulletIndent);
    style.SetTextB(bullet.text);
    style.SetFont(bullet.font);
  }
}

void TQXRTFNumberStyleCollection::AddFirstOutlineGroup() {
  for (int level = 1; level <= kOutlineLevels; ++level) {
    TQXRTFNumberingStyle& style = *AddMember(1, level);
    style.SetIndent(QXBulletIndent);
    if (legalByDefault_) {
      MakeLegal(style);
    } else {
      const LevelLook& look = kFirstGroupLooks[level - 1];
      style.SetStyle(look.kind);
      style.SetTextB(look.before);
      style.SetTextA(look.after);
    }
  }
}

}  // namespace vexa
