// Replacing what the finder found. All matches of a paragraph are replaced in one pass, so that the cost goes
// with its length and not with length times matches.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/finder.h"
#include "wordproc/core/cursor/text_pattern.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/interfaces/selection_attr.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

namespace {

// The stretch of a paragraph from its first match to its last, as it will be.
class RewrittenText {
 public:
  RewrittenText(const TParagraph& par, std::span<const TextMatch> matches, std::u16string_view replacement,
                const TextPattern& pattern)
      : par_(par), from_(matches.front().pos), to_(matches.back().pos + matches.back().length) {
    int pos = from_;
    for (const TextMatch& match : matches) {
      while (pos < match.pos) Keep(pos++);
      Replace(match, replacement, pattern);
      pos += match.length;
    }
  }

  // A place inside a match goes to the start of what replaces it.
  int NewOffset(int pos) const {
    const auto next = std::ranges::lower_bound(changes_, pos, {}, &Change::oldStart);
    if (next == changes_.begin()) return pos;
    const Change& change = next[-1];
    return pos < change.oldEnd ? change.newStart : change.newEnd + pos - change.oldEnd;
  }

  int EndOfLastReplacement() const { return endOfLast_; }

  // The new text goes in first, so that the objects that stay never are without a character.
  void WriteTo(TParagraph& par) const {
    par.InsertQuickly(to_, text_, 0);
    if (par.HasAttr()) std::ranges::copy(attrs_, par.CharAttr().begin() + to_);
    for (const KeptObject& object : objects_) {
      par.SetObjectIndex(to_ + object.newIndex, par.GetObjectIndex(object.oldPos));
      par.SetObjectIndex(object.oldPos, 0);
    }
    if (!par.DeleteChars(from_, to_ - from_)) par.NotifyChange();
    par.MarkStale();
  }

 private:
  struct Change {
    int oldStart, oldEnd, newStart, newEnd;
  };
  struct KeptObject {
    int oldPos, newIndex;
  };

  int Here() const { return from_ + static_cast<int>(text_.size()); }

  void Keep(int pos) {
    if (par_.IsCharObject(pos)) objects_.push_back({pos, Here() - from_});
    text_ += par_.CharItem(pos);
    attrs_.push_back(par_.CharAttr(pos));
  }

  // Paired objects stay in their order: those that open go before the new text, up to the first that closes.
  void Replace(TextMatch match, std::u16string_view replacement, const TextPattern& pattern) {
    const int end = match.pos + match.length, newStart = Here();
    int pos = match.pos;
    for (; pos < end && !(IsEndTag(par_.GetObjectRef(pos)) && pattern.PassesOver(par_, pos)); ++pos)
      if (pattern.PassesOver(par_, pos)) Keep(pos);
    text_ += replacement;
    attrs_.resize(text_.size(), par_.GetCharAttr(match.pos) & ~(kCharSpellFlags | kCharHyphen));
    endOfLast_ = Here();
    for (; pos < end; ++pos)
      if (pattern.PassesOver(par_, pos)) Keep(pos);
    changes_.push_back({match.pos, end, newStart, Here()});
  }

  const TParagraph& par_;
  int from_, to_;
  int endOfLast_ = 0;
  std::u16string text_;
  std::vector<uint32_t> attrs_;
  std::vector<KeptObject> objects_;
  std::vector<Change> changes_;
};

}  // namespace

bool TQXTextFinder::IsProtected(TParagraph& par, TextMatch match) const {
  for (int pos = match.pos; pos < match.pos + match.length && cursor_.ProtectionIsOn(); ++pos)
    if (cursor_.RTFEngine()->IsProtected(&par, pos, false).Has(qxNoDeleteChar)) return true;
  return false;
}

// The last replacement becomes the match.
void TQXTextFinder::ReplaceIn(TParagraph& par, std::span<const TextMatch> matches, std::u16string_view text) {
  if (cursor_.RecordsUndo()) cursor_.DataCollection().UndoBufferSaveTo(&par, qxuReplaceParText, qxutReplace);
  const RewrittenText rewritten(par, matches, text, TextPattern({}, options));
  const BlockRecording paused(par.RTFData(), false);
  cursor_.RewriteText(
      par, [&] { rewritten.WriteTo(par); }, [&](int pos) { return rewritten.NewOffset(pos); });
  end_ = {&par, rewritten.EndOfLastReplacement()};
  start_ = {&par, end_.pos - static_cast<int>(text.size())};
  foundAttr_->SetNeedReadCA();
}

void TQXTextFinder::ReplaceAcrossParagraphs(TextSpan match, std::u16string_view text) {
  wasProtected_ = cursor_.HoldsProtectedText(match);
  if (wasProtected_) return;
  const uint32_t attr = foundAttr_->ReadAttributes(true) ? foundAttr_->CharAttr() : 0;
  const bool withUndo = cursor_.RecordsUndo();
  const UndoStep step(cursor_.DataCollection(), withUndo);
  const int marker = cursor_.DropMarkerAt(match.start.par, match.start.pos);
  const ClearedText cleared = cursor_.ClearTextInbetween(match.start.par, match.start.pos, match.end.par,
                                                         match.end.pos, {.withUndo = withUndo});
  TextPlace gap = cursor_.MarkerPlace(marker);
  cursor_.CollectMarker(marker);
  if (!cleared || !gap) return;
  gap.pos = std::min(gap.pos, match.start.pos);
  const BlockRecording recording(gap.par->RTFData(), withUndo);
  end_ = {gap.par, gap.par->Insert(gap.pos, text, attr)};
  start_ = gap;
}

void TQXTextFinder::SetFoundText(std::u16string_view text) {
  wasProtected_ = false;
  const auto [start, end] = Match();
  if (!start) return;
  if (start.par != end.par) return ReplaceAcrossParagraphs({start, end}, text);
  const TextMatch match{start.pos, end.pos - start.pos};
  wasProtected_ = IsProtected(*start.par, match);
  if (!wasProtected_) ReplaceIn(*start.par, {&match, 1}, text);
}

TQXTextObj* TQXTextFinder::SetFoundImage(TQXObject* image) {
  if (!Match()) return nullptr;
  SetFoundText({&kObjectChar, 1});
  if (wasProtected_ || FoundLength() != 1 || !start_.par->CharAtIs(start_.pos, kObjectChar)) return nullptr;
  TQXTextObj* object = start_.par->SetObjectRef(start_.pos, std::make_unique<TQXTextObj>(qxobjImage));
  object->SetObjRef(image);
  if (image) {
    object->SetWidth(image->WidthTW());
    object->SetHeight(image->HeightTW());
  }
  return object;
}

int TQXTextFinder::ReplaceAll(std::u16string_view source, std::u16string_view dest) {
  if (!source.empty()) pattern_ = source;
  wasProtected_ = backwards_ = false;
  if (!cursor_.RTFData()) return 0;
  const TextPattern pattern(pattern_, options);
  const UndoStep step(cursor_.DataCollection(), cursor_.RecordsUndo());
  std::vector<TextMatch> matches;
  size_t count = 0;
  TextPlace place = end_ ? end_ : start_ ? start_ : TextPlace{cursor_.FirstPar(), 0};
  for (; place; place = {place.par == limit_.par ? nullptr : place.par->Next(), 0}) {
    matches.clear();
    while (const std::optional<TextMatch> match = NextIn(*place.par, place.pos, pattern)) {
      place.pos = match->pos + match->length;
      if (IsProtected(*place.par, *match))
        wasProtected_ = true;
      else
        matches.push_back(*match);
    }
    if (!matches.empty()) ReplaceIn(*place.par, matches, dest);
    count += matches.size();
  }
  return static_cast<int>(count);
}

int TQXTextFinder::ReplaceAllW(std::u16string_view source, std::u16string_view dest) {
  ToStart();
  return ReplaceAll(source, dest);
}

}  // namespace vexa
