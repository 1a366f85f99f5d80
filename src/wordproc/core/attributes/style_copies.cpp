// Copying, merging and comparing whole lists of attributes.
#include <algorithm>

#include "platform/runtime/restored.h"
#include "wordproc/core/attributes/code_values.h"
#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/interfaces/attr_interface.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

constexpr size_t kMostCopiedWords = 256;

int TranslateColour(int index, const TQXRTFProps& from, TQXRTFProps& to) {
  const Colour colour = from.PaletteEntries(index);
  return index == 0 || colour == kNoColour ? 0 : to.AddVisibleColor(colour);
}

// Nothing for a font that the other properties refuse.
std::optional<int> TranslateValue(uint8_t code, int value, const TQXRTFProps& from, TQXRTFProps& to) {
  if (HoldsText(code)) return to.AStringToNumber(from.ANumberToString(value));
  if (HoldsColour(code)) return TranslateColour(value, from, to);
  if (KindOfCode(code) == qxexFONT) {
    const int font = to.AddFontOf(from, value);
    return font < 0 ? std::nullopt : std::optional(font);
  }
  if (code == attr::CharStyleSheet)
    if (const int id = to.ParStyles().GetID(from.ParStyles().GetStyleName(value))) return id;
  return value;
}

bool IsStyleBitsCode(uint8_t code) {
  return code == attr::CharStyleMask || code == attr::CharStyleON;
}

// The words of a style that the other one has too. The two codes of the style bits mean something only
// together, so they count as shared only together.
std::vector<uint32_t> SharedWords(const std::vector<uint32_t>& own, const std::vector<uint32_t>& other) {
  std::vector<uint32_t> shared;
  bool stylesDiffer = false;
  for (uint32_t word : own) {
    if (std::ranges::find(other, word) != other.end())
      shared.push_back(word);
    else if (IsStyleBitsCode(AttrCode(word)))
      stylesDiffer = true;
  }
  if (stylesDiffer) std::erase_if(shared, [](uint32_t word) { return IsStyleBitsCode(AttrCode(word)); });
  return shared;
}

// Who says anything of these decides all of them, so they can only go together.
struct CodeRange {
  uint8_t first, last;
  bool Has(uint32_t word) const { return AttrCode(word) >= first && AttrCode(word) <= last; }
};
constexpr CodeRange kGroups[] = {{attr::LineHeight, attr::SpaceBetween},
                                 {attr::BGColor, attr::FGColor},
                                 {attr::kFirstBorder, attr::BorderFlags}};

bool SaysTheSame(const std::vector<uint32_t>& own, const std::vector<uint32_t>& other,
                 const CodeRange& group) {
  const auto missingIn = [&](const std::vector<uint32_t>& there) {
    return [&](uint32_t word) { return group.Has(word) && std::ranges::find(there, word) == there.end(); };
  };
  return std::ranges::none_of(own, missingIn(other)) && std::ranges::none_of(other, missingIn(own));
}

}  // namespace

std::unique_ptr<TQXTextStyle> Flattened(const TQXTextStyle& style) {
  auto flat = std::make_unique<TQXTextStyle>(style.RTFProps());
  flat->TakeLook(style);
  flat->SetStyleNr(0);
  const TQXTextStyle* base = style.ABaseStyle();
  for (int step = 0; base && step < kMaxBaseStyles; ++step, base = base->ABaseStyle()) {
    const std::vector<uint32_t> decided = flat->Words();
    flat->AMerge(base, false, 1, attr::kLastChar);
    for (const uint32_t word : base->Words()) {
      const uint8_t code = AttrCode(word);
      const auto isSame = [&](uint32_t own) {
        return AttrCode(own) == code || std::ranges::any_of(kGroups, [&](const CodeRange& group) {
                 return group.Has(word) && group.Has(own);
               });
      };
      if (code > attr::kLastChar && std::ranges::none_of(decided, isSame)) flat->ASet(code, AttrValue(word));
    }
    if (flat->TabstopCount() == 0) flat->TabstopAssign(base);
  }
  return flat;
}

void TQXTextStyle::TakeLook(const TQXTextStyle& source, LookPart part) {
  if (&source == this) return;
  if (template_ && !Has(qxstyIgnoreTemplate)) return template_->TakeLook(source, part);
  const bool foreign = props_ && source.props_ && props_ != source.props_;
  const auto isTaken = [part](uint32_t word) { return AttrCode(word) <= static_cast<uint8_t>(part); };
  RecordUndo();
  std::erase_if(words_, isTaken);
  // The style goes first, so that the attributes that name it find it.
  LinkBaseStyle(foreign ? paragraph_tools::TranslateStyle(source.style_, *source.props_, *props_)
                        : source.style_);
  for (const TQXTextStyle* holder = &source; holder; holder = holder->template_) {
    for (const uint32_t word : holder->words_) {
      const uint8_t code = AttrCode(word);
      if (!isTaken(word) || &source.Holder(code) != holder) continue;
      const auto value = foreign ? TranslateValue(code, AttrValue(word), *source.props_, *props_)
                                 : std::optional(AttrValue(word));
      if (value) words_.push_back(AttrWord(code, *value));
    }
  }
  if (foreign)
    TranslateTabs(source);
  else if (!Has(qxstystateProtectTabs))
    TabstopAssign(&source);
  ANeedUpdateProps();
}

void TQXTextStyle::Assign(const TQXTextStyle* source) {
  if (!source || source == this) return;
  if (props_ && source->props_ && props_ != source->props_) return TranslateFrom(*source);
  words_ = source->words_;
  if (!Has(qxstystateProtectTabs)) TabstopAssign(source);
}

void TQXTextStyle::TranslateFrom(const TQXTextStyle& source) {
  Clear();
  if (!source.Name().empty() && source.Name() != Name()) SetName(source.Name());
  for (uint32_t word : source.words_)
    if (const auto value = TranslateValue(AttrCode(word), AttrValue(word), *source.props_, *props_))
      ASet(AttrCode(word), *value);
  if (const TQXTextStyle* base = source.ABaseStyle()) BindBaseStyleByName(base->Name());
  TranslateTabs(source);
}

void TQXTextStyle::TranslateTabs(const TQXTextStyle& source) {
  if (Has(qxstystateProtectTabs)) return;
  TQXTextStyle translated;
  for (uint32_t word : source.TabHolder().TabWords()) {
    const TabStop stop = TabStop::FromWord(word);
    translated.TabstopAdd(stop.position, stop.kind, stop.fill,
                          TranslateColour(stop.colour, *source.props_, *props_));
  }
  TabstopAssign(&translated);
}

void TQXTextStyle::Assign(TQXAbstractCharAttrInterface* source) {
  if (source) ASetQXSS(source->AGetQXSS(), {.abbreviated = true});
}

void TQXTextStyle::ACopy(const TQXTextStyle* source, uint8_t from, uint8_t to) {
  if (!source) return;
  RecordUndo();
  from = std::max<uint8_t>(from, 1);
  std::vector<uint32_t> copied;
  copied.reserve(source->words_.size());
  for (uint32_t word : source->words_)
    if (AttrCode(word) >= from && AttrCode(word) <= to && copied.size() < kMostCopiedWords)
      copied.push_back(word);
  words_ = std::move(copied);
  ANeedUpdateProps();
}

void TQXTextStyle::AMerge(const TQXTextStyle* source, bool overwrite, uint8_t from, uint8_t to) {
  if (!source || source == this) return;
  RecordUndo();
  if (words_.empty() && from <= 1 && to == 255) {
    const Restored state(state_, state_ | TQXTextStyleStates{qxstystateProtectTabs});
    return Assign(source);
  }
  const uint32_t* mask = FindWord(attr::CharStyleMask);
  const uint32_t decided = mask ? *mask & kAttrValueMask : 0;
  for (uint32_t word : source->words_) {
    const uint8_t code = AttrCode(word);
    if (code < from || code > to) continue;
    uint32_t* own = FindWord(code);
    if (!own)
      words_.push_back(word);
    else if (overwrite)
      *own = word;
    else if (code == attr::CharStyleMask)
      *own |= word;
    else if (code == attr::CharStyleON)
      *own |= word & ~decided;
  }
}

bool TQXTextStyle::AIsEqual(const TQXTextStyle* other) const {
  if (!other || other->words_.size() != words_.size()) return false;
  return std::ranges::all_of(words_, [&](uint32_t word) {
    const uint32_t* theirs = other->FindWord(AttrCode(word));
    if (!theirs) return false;
    if (props_ == other->props_ || !HoldsText(AttrCode(word))) return *theirs == word;
    return ANumberToString(AttrValue(word)) == other->ANumberToString(AttrValue(*theirs));
  });
}

void TQXTextStyle::ADeleteEqualSettings(const TQXTextStyle* other) {
  if (!other || other->words_.empty()) return;
  std::vector<uint32_t> shared = SharedWords(words_, other->words_);
  for (const CodeRange& group : kGroups)
    if (!SaysTheSame(words_, other->words_, group))
      std::erase_if(shared, [&](uint32_t word) { return group.Has(word); });
  for (const uint32_t word : shared) std::erase(words_, word);
}

void TQXTextStyle::ADeleteDifferentSettings(const TQXTextStyle* other) {
  if (template_) return template_->ADeleteDifferentSettings(other);
  if (other && !other->words_.empty()) words_ = SharedWords(words_, other->words_);
}

void TQXTextStyle::ASetUndefinedParSettingsToNull(const TQXTextStyle* other, uint8_t from, uint8_t to) {
  if (!other) return;
  for (uint32_t word : other->words_) {
    const uint8_t code = AttrCode(word);
    if (code >= from && code <= to && !FindWord(code)) words_.push_back(AttrWord(code, 0));
  }
}

}  // namespace vexa
