// One number style.
#include <algorithm>

#include "platform/canvas/canvas.h"
#include "platform/graphics/colours.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/paragraph/shown_number.h"
#include "wordproc/core/properties/number_interface.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

constexpr std::array<int, qx_01 + 1> kModeOfKind{0, 24, 19, 1, 2, 3, 4, 5, 6, 7, 8, 15, 16, 23};

}  // namespace

int NumberModeOf(TQXNumberStyle kind) {
  return kind < kModeOfKind.size() ? kModeOfKind[kind] : 0;
}

TQXNumberStyle NumberStyleOfMode(int mode) {
  const auto found = std::ranges::find(kModeOfKind, mode);
  return found == kModeOfKind.end() ? qx_none : static_cast<TQXNumberStyle>(found - kModeOfKind.begin());
}

TQXRTFNumberingStyle::TQXRTFNumberingStyle(TQXRTFNumberStyleCollection& collection, int id)
    : TQXRTFStyleElement(collection, id), numberStyles_(collection) {
  SetKind(qxIsNumberStyle);
}

TQXRTFNumberingStyle::~TQXRTFNumberingStyle() = default;

// That of the first level counts for every style.
bool TQXRTFNumberingStyle::IsOwnPlaceholder(char16_t c) const {
  return c == 0 || c + 1 == LevelInGroup();
}

std::u16string TQXRTFNumberingStyle::TextB() const {
  const auto pattern = TextStyle().AGetStringProp(attr::NumberTEXT);
  if (!pattern) return TextStyle().AGetDefStringProp(attr::NumberTEXTB, {});
  const auto number = std::ranges::find_if(*pattern, [this](char16_t c) { return IsOwnPlaceholder(c); });
  return number == pattern->end() ? std::u16string() : std::u16string(pattern->begin(), number);
}

std::u16string TQXRTFNumberingStyle::TextA() const {
  const auto pattern = TextStyle().AGetStringProp(attr::NumberTEXT);
  if (!pattern) return TextStyle().AGetDefStringProp(attr::NumberTEXTA, {});
  const auto number =
      std::find_if(pattern->rbegin(), pattern->rend(), [this](char16_t c) { return IsOwnPlaceholder(c); });
  return {number.base(), pattern->end()};
}

std::u16string TQXRTFNumberingStyle::TextOfOuterLevels() const {
  std::u16string text;
  for (int level = 1; UsePrev() && Group() > 0 && level < LevelInGroup(); ++level) {
    const TQXRTFNumberingStyle* outer = numberStyles_.FindLevel(Group(), level);
    const int mode = outer ? outer->TextStyle().AGetDef(attr::NumberMode, 0) : 0;
    if (mode == 0 || IsSymbolNumberMode(mode)) continue;
    const std::u16string pattern = outer->TextStyle().AGetDefStringProp(attr::NumberTEXT, {});
    text += !pattern.empty() ? pattern : outer->TextB() + static_cast<char16_t>(level - 1) + outer->TextA();
  }
  return text;
}

std::u16string TQXRTFNumberingStyle::NumberText() const {
  const auto stored = TextStyle().AGetStringProp(attr::NumberTEXT);
  if (!stored) return TextB() + TextA();
  std::u16string pattern;
  for (char16_t c : *stored) {
    if (c < kOutlineLevels)
      pattern += {u'{', static_cast<char16_t>(u'1' + c), u'}'};
    else
      pattern += c;
  }
  return pattern;
}

void TQXRTFNumberingStyle::SetNumberText(std::u16string_view pattern) {
  std::u16string stored;
  while (!pattern.empty()) {
    const bool isLevel = pattern.size() >= 3 && pattern[0] == u'{' && pattern[1] >= u'1' &&
                         pattern[1] <= u'9' && pattern[2] == u'}';
    stored += isLevel ? static_cast<char16_t>(pattern[1] - u'1') : pattern[0];
    pattern.remove_prefix(isLevel ? 3 : 1);
  }
  TextStyle().ASetStringProp(attr::NumberTEXT, stored);
  TextStyle().ADelAllIn({attr::NumberTEXTA, attr::NumberTEXTB});
  SetFlag(kNumberWholeText, false);
}

void TQXRTFNumberingStyle::SetSize(int points) {
  TextStyle().ASetNeutral(attr::CharFontSize, QXMulDiv(points, 100, 1));
}

void TQXRTFNumberingStyle::SetFlag(uint32_t flag, bool on) {
  if (on)
    TextStyle().ASetAdd(attr::NumberFLAGS, flag);
  else
    TextStyle().ASetNeutral(attr::NumberFLAGS,
                            TextStyle().AGetDef(attr::NumberFLAGS, 0) & ~static_cast<int>(flag));
}

TQXTextStyle& TQXRTFNumberingStyle::TextStyleInherited() const {
  const int group = TextStyle().AGetDef(attr::Number_Abstract, 0);
  for (int index = 0; group >= 1 && index < numberStyles_.Count(); ++index) {
    if (numberStyles_.Items(index)->Group() != group) continue;
    if (!inherited_) inherited_ = std::make_unique<TQXTextStyle>();
    inherited_->BindRTFProps(nullptr);  // so that no undo record is made of it
    inherited_->Assign(&numberStyles_.Items(index)->TextStyle());
    inherited_->AMerge(&TextStyle(), true);
    inherited_->BindRTFProps(TextStyle().RTFProps());
    return *inherited_;
  }
  return TextStyle();
}

bool TQXRTFNumberingStyle::ApplyIndents(TQXTextStyle* target) const {
  if (!target) return false;
  int64_t left = Indent();
  for (int index = 0; Group() != 0 && LevelInGroup() > 1 && index < numberStyles_.Count(); ++index) {
    const TQXRTFNumberingStyle& other = *numberStyles_.Items(index);
    if (other.Group() == Group() && other.LevelInGroup() < LevelInGroup() && !other.IsAbstract())
      left += other.Indent();
  }
  target->ASet(attr::IndentLeft, static_cast<int>(left));
  target->ASet(attr::IndentFirst, -Indent());
  return true;
}

bool ApplyIndents(const TQXRTFNumberingStyle* style, TQXTextStyle* target) {
  if (style) return style->ApplyIndents(target);
  if (target) target->ADelAllIn({attr::IndentLeft, attr::IndentFirst});
  return target != nullptr;
}

std::u16string TQXRTFNumberingStyle::TmpLevelText() const {
  return QXNumberText(1, TextStyle().AGetDef(attr::NumberMode, kNumberDecimal));
}

std::u16string TQXRTFNumberingStyle::GetNumberString(int value) const {
  const ParagraphPtr sample = TParagraph::Create(TextStyle().RTFProps(), nullptr);
  sample->SetWords({AttrWord(attr::NumberStyle, ID()), AttrWord(attr::NumberLevel, LevelInGroup())});
  sample->SetLevel(LevelInGroup());
  sample->SetNumGroup(Group());
  sample->SetNumber(value);
  return sample->GetNumberText().text;
}

void TQXRTFNumberingStyle::DrawTo(TCanvas& canvas, int value, int x, int y, int maxWidth) const {
  TFont& font = canvas.Font();
  if (!Font().empty()) font.SetName(Font());
  if (Size() != 0) font.SetSize(Size());
  const Colour colour = TextStyle().AGetColor(attr::CharColor);
  font.SetColour(colour == kNoColour ? kWindowText : colour);

  const std::u16string text = GetNumberString(value);
  const int width = canvas.TextWidth(text);
  if (maxWidth > 0 && width > maxWidth)
    font.SetHeight(Round(static_cast<double>(font.Height()) * maxWidth / width));
  const uint32_t alignment = canvas.Context().State().textAlign;
  canvas.Context().SetTextAlign(kAlignBaseline);
  canvas.TextOut(x, y, text);
  canvas.Context().SetTextAlign(alignment);
}

IQXNumberStyle* TQXRTFNumberingStyle::HostInterface() {
  if (!hostObject_) hostObject_ = std::make_unique<TQXComNumberStyle>(*this);
  return hostObject_.get();
}

}  // namespace vexa
