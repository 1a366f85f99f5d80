#include "wordproc/core/paragraph/piece_styles.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "wordproc/core/document/document.h"
#include "wordproc/core/document/headings.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

// Headings that are numbered by their styles go on counting in the text that they are put into. So their list
// is that of the document's headings, if the numbers of both look the same. So do items that are put between
// two of their own list. Other lists are the piece's own.
class JoinedLists {
 public:
  JoinedLists(const TQXRTFProps& props, uint32_t document, const std::vector<TQXRTFDataBlock*>& texts,
              const TParagraph* into)
      : lists_(props.NumberStyles()) {
    const int around = ListRound(into);
    const TQXRTFStyleCollection& styles = props.ParStyles();
    std::vector<const TQXTextStyle*> brought;
    for (int index = 0; index < styles.Count(); ++index) {
      const TQXRTFStyleElement& style = *styles.Items(index);
      if (style.UsedBy() != kPieceBeingRead) continue;
      brought.push_back(&style.TextStyle());
      const TQXRTFStyleElement* known = styles.GetStyle(style.Name(), document);
      const TQXRTFNumberingStyle* theirs = known ? LevelOf(known->TextStyle()) : nullptr;
      if (known && (IsHeadingStyle(style) || (theirs && ListOf(*theirs) == around)))
        Join(LevelOf(style.TextStyle()), theirs);
    }
    if (joined_.empty()) return;
    for (const TQXTextStyle* style : brought) KeepApartIfOther(*style);
    for (TQXRTFDataBlock* text : texts)
      for (const TParagraph* par = text->_FirstPar(); par; par = par->Next()) KeepApartIfOther(*par);
  }

  void Apply(TQXTextStyle& style) const {
    const std::optional<int> number = joined_.empty() ? std::nullopt : style.AGet(attr::NumberStyle);
    const auto* level = number ? static_cast<const TQXRTFNumberingStyle*>(lists_.GetStyle(*number)) : nullptr;
    if (const TQXRTFNumberingStyle* other = level ? Counterpart(*level) : nullptr)
      style.ASet(attr::NumberStyle, other->ID());
  }

 private:
  static constexpr int kNone = 0;

  // The number of its group, or with a minus its own.
  static int ListOf(const TQXRTFNumberingStyle& level) {
    return level.Group() > 0 ? level.Group() : -level.ID();
  }

  const TQXRTFNumberingStyle* LevelOf(const TQXTextStyle& style) const {
    const int number = style.AGetDef(attr::NumberStyle, 0);
    return number > 0 ? lists_.FindNumberStyle(number, style.AGetDef(attr::NumberLevel, 0)) : nullptr;
  }

  int ListAt(const TParagraph* par) const {
    const TQXRTFStyleElement* level = par ? lists_.FindParNumberStyle(par).element : nullptr;
    return level ? ListOf(static_cast<const TQXRTFNumberingStyle&>(*level)) : kNone;
  }
  // Of the item, or of those before and after a line between them.
  int ListRound(const TParagraph* par) const {
    const int next = par ? ListAt(par->NextPar()) : kNone;
    return next != kNone && (next == ListAt(par) || next == ListAt(par->PrevPar())) ? next : kNone;
  }

  const TQXRTFNumberingStyle* Counterpart(const TQXRTFNumberingStyle& level) const {
    const auto found = joined_.find(ListOf(level));
    if (found == joined_.end() || found->second == kNone) return nullptr;
    return found->second > 0 ? lists_.FindLevel(found->second, std::max(level.LevelInGroup(), 1))
                             : static_cast<const TQXRTFNumberingStyle*>(lists_.GetStyle(-found->second));
  }

  void Join(const TQXRTFNumberingStyle* ours, const TQXRTFNumberingStyle* theirs) {
    if (!ours) return;
    const int list = theirs && theirs->LevelInGroup() == ours->LevelInGroup() ? ListOf(*theirs) : kNone;
    const auto [known, isNew] = joined_.try_emplace(ListOf(*ours), list);
    if (!isNew && known->second != list) known->second = kNone;
  }

  void KeepApartIfOther(const TQXTextStyle& item) {
    const TQXRTFStyleElement* element = lists_.FindParNumberStyle(&item).element;
    const auto* ours = static_cast<const TQXRTFNumberingStyle*>(element);
    const auto found = ours ? joined_.find(ListOf(*ours)) : joined_.end();
    if (found == joined_.end()) return;
    const TQXRTFNumberingStyle* theirs = Counterpart(*ours);
    if (!theirs || theirs->Style() != ours->Style() || theirs->UsePrev() != ours->UsePrev() ||
        theirs->NumberText() != ours->NumberText())
      found->second = kNone;
  }

  const TQXRTFNumberStyleCollection& lists_;
  std::unordered_map<int, int> joined_;
};

}  // namespace

void SettleStylesOfPiece(TQXRTFDataCollectionBase& document, const std::vector<TQXRTFDataBlock*>& texts,
                         const TParagraph* into, bool withUnused) {
  TQXRTFProps& props = *document.RTFProps();
  TQXRTFStyleCollection& styles = props.ParStyles();
  const uint32_t bit = document.DocumentBit();
  const JoinedLists lists(props, bit, texts, into);
  std::vector<const TQXRTFStyleElement*> brought;
  for (int index = 0; index < styles.Count(); ++index) {
    if (styles.Items(index)->UsedBy() != kPieceBeingRead) continue;
    brought.push_back(styles.Items(index));
    lists.Apply(brought.back()->TextStyle());
  }

  JoiningLists joining;
  const auto settle = [&](int id) {
    const TQXRTFStyleElement* style = styles.GetStyle(id);
    return style && style->UsedBy() == kPieceBeingRead ? styles.ForCopy(id, bit, &joining) : id;
  };
  for (TQXRTFDataBlock* text : texts) {
    for (TParagraph* par = text->_FirstPar(); par; par = par->Next()) {
      lists.Apply(*par);
      paragraph_tools::TakeStyles(*par, settle);
    }
  }
  if (!withUnused) return;
  for (const TQXRTFStyleElement* style : brought)
    if (!styles.GetStyle(style->Name(), bit)) settle(style->ID());
}

}  // namespace vexa
