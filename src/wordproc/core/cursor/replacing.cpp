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

// An offset outside the text gives null, so callers may ask for the places just before and just
// behind a match.
const TQXTextObj* HalfOfField(const TParagraph& par, int pos) {
  const TQXTextObj* object = pos >= 0 && pos < par.CharCount() ? par.GetObjectRef(pos) : nullptr;
  return object && object->ObjType() == qxobjMergeField && (IsStartTag(object) || IsEndTag(object)) ? object
                                                                                                    : nullptr;
}

// Looks only there: a paragraph can have thousands of fields.
bool HoldsPartner(const TParagraph& par, const TQXTextObj& half, int from, int to) {
  // The partner is a half of the opposite kind with the same tag.
  for (int pos = from; pos < to; ++pos)
    if (const TQXTextObj* other = HalfOfField(par, pos);
        other && other->IsStartTag() != half.IsStartTag() && other->Tag() == half.Tag())
      return true;
  return false;
}

// A match that reaches into a merge field and over all its text takes the field as a whole.
TextMatch WithWholeFields(const TParagraph& par, TextMatch match) {
  // With field halves at 4 and 9, a match from 5 to 12 holds the closing half and grows to start
  // at 4 with length 8. One from 5 to 9 holds neither half and stays inside the field.
  const int from = match.pos, to = match.pos + match.length;
  if (const TQXTextObj* half = HalfOfField(par, from - 1);
      half && half->IsStartTag() && HoldsPartner(par, *half, from, to))
    match = {match.pos - 1, match.length + 1};
  if (const TQXTextObj* half = HalfOfField(par, to);
      half && half->IsEndTag() && HoldsPartner(par, *half, from, to))
    ++match.length;
  return match;
}

// The stretch of a paragraph from its first match to its last, as it will be.
class RewrittenText {
 public:
  // Needs at least one match, in ascending order and without overlap. One walk copies what lies
  // between matches and replaces the rest; the paragraph is not touched before WriteTo().
  RewrittenText(const TParagraph& par, std::span<const TextMatch> matches, std::u16string_view replacement,
                const TextPattern& pattern)
      : par_(par),
        pattern_(pattern),
        from_(matches.front().pos),
        to_(matches.back().pos + matches.back().length) {
    int pos = from_;
    for (const TextMatch& match : matches) {
      while (pos < match.pos) Keep(pos++);
      Replace(match, replacement);
      pos += match.length;
    }
  }

  // A place inside a match goes to the start of what replaces it.
  int NewOffset(int pos) const {
    // Finds the last change that starts before the place. If 3 to 6 became 3 to 8, then 4 goes to
    // 3, 6 to 8 and 9 to 11, while 3 itself stays.
    const auto next = std::ranges::lower_bound(changes_, pos, {}, &Change::oldStart);
    if (next == changes_.begin()) return pos;
    const Change& change = next[-1];
    return pos < change.oldEnd ? change.newStart : change.newEnd + pos - change.oldEnd;
  }

  TextMatch LastReplacement() const { return {startOfLast_, endOfLast_ - startOfLast_}; }

  // The new text goes in first, so that the objects that stay never are without a character.
  void WriteTo(TParagraph& par) const {
    // Inserted behind the old stretch, so the old offsets remain valid while objects are handed
    // over. With a stretch from 2 to 6, new index 1 is at 7 for now and at 3 once the old text is
    // gone.
    par.InsertQuickly(to_, text_, 0);
    if (par.HasAttr()) std::ranges::copy(attrs_, par.CharAttr().begin() + to_);
    for (const KeptObject& object : objects_) {
      par.SetObjectIndex(to_ + object.newIndex, par.GetObjectIndex(object.oldPos));
      // Clears the old reference, so that deleting the old text does not take the object with it.
      par.SetObjectIndex(object.oldPos, 0);
    }
    if (!par.DeleteChars(from_, to_ - from_)) par.NotifyChange();
    par.MarkStale();
  }

 private:
  // Half-open ranges, the old ones in the paragraph as it was, the new ones as it will be. They
  // are appended in ascending order, which the search in NewOffset() needs.
  struct Change {
    int oldStart, oldEnd, newStart, newEnd;
  };
  struct KeptObject {
    int oldPos, newIndex;
  };

  // The offset that the next character will have in the finished paragraph.
  int Here() const { return from_ + static_cast<int>(text_.size()); }

  void Keep(int pos) {
    // Noted before text_ grows, while Here() is still this character's own offset.
    if (par_.IsCharObject(pos)) objects_.push_back({pos, Here() - from_});
    text_ += par_.CharItem(pos);
    attrs_.push_back(par_.CharAttr(pos));
  }

  bool IsHalf(int pos) const { return pattern_.PassesOver(par_, pos); }

  bool Stays(int pos, char16_t c) const {
    return IsHalf(pos) || (!par_.IsCharObject(pos) && par_.CharAtIs(pos, c));
  }

  // Over the ends of a link or field, what the old and the new text begin and end with stays where it is.
  void Replace(TextMatch match, std::u16string_view text) {
    // Take "ab[cd]", with brackets for the halves of a link, and "abXd" as the new text. "ab"
    // stays in front and "d" at the back, so only "[c" is replaced by "X", and the result is
    // "ab[Xd]". Without a half in the match nothing is trimmed and all of it is replaced.
    const int end = match.pos + match.length;
    int from = match.pos, to = end, half = from, shown = from;
    while (half < end && !IsHalf(half)) ++half;
    while (IsHalf(shown)) ++shown;
    if (half < end) {
      for (int pos = from; pos < end && !text.empty() && Stays(pos, text.front()); ++pos)
        if (!IsHalf(pos)) {
          text.remove_prefix(1);
          from = pos + 1;
        }
      for (int pos = end; pos > from && !text.empty() && Stays(pos - 1, text.back()); --pos)
        if (!IsHalf(pos - 1)) {
          text.remove_suffix(1);
          to = pos - 1;
        }
    }
    startOfLast_ = Here();
    for (int pos = match.pos; pos < from; ++pos) Keep(pos);
    // The new text looks like the last character kept in front of it, or else like the first
    // character of the match that is no half.
    ReplacePart(from, to, text, par_.GetCharAttr(std::max(from - 1, shown)), from == match.pos);
    for (int pos = to; pos < end; ++pos) Keep(pos);
    endOfLast_ = Here();
  }

  void ReplacePart(int from, int to, std::u16string_view text, uint32_t look, bool first) {
    const int newStart = Here(), place = PlaceOfText(from, to);
    // A merge field with both halves in the replaced part disappears. Other halves are kept, so
    // that no partner is left alone.
    const auto keepHalves = [&](int pos, int end) {
      for (; pos < end; ++pos)
        if (const TQXTextObj* field = HalfOfField(par_, pos);
            IsHalf(pos) && !(field && HoldsPartner(par_, *field, from, to)))
          Keep(pos);
    };
    keepHalves(from, place);
    // If nothing was kept in front, the replacement starts at its text and not at the halves
    // before it.
    if (first) startOfLast_ = Here();
    text_ += text;
    // Spelling and hyphen flags belonged to the old word and are not passed on.
    attrs_.resize(text_.size(), look & ~(kCharSpellFlags | kCharHyphen));
    keepHalves(place, to);
    changes_.push_back({from, to, newStart, Here()});
  }

  // Behind the halves that open, up to the first that closes. But merging would take the text out of a merge
  // field that it was not in, or not wholly.
  int PlaceOfText(int from, int to) const {
    // Each new low in depth is a field closing that opened before this part, and the text goes
    // behind the last of them. With only an opening half, the place stays in front of it.
    int depth = 0, lowest = 0, place = from;
    bool fields = false;
    for (int pos = from; pos < to; ++pos) {
      const TQXTextObj* half = HalfOfField(par_, pos);
      if (!half || !IsHalf(pos)) continue;
      fields = true;
      depth += half->IsStartTag() ? 1 : -1;
      if (depth < lowest) {
        lowest = depth;
        place = pos + 1;
      }
    }
    if (fields) return place;
    while (place < to && !(IsHalf(place) && IsEndTag(par_.GetObjectRef(place)))) ++place;
    return place;
  }

  const TParagraph& par_;
  const TextPattern& pattern_;
  int from_, to_;
  int startOfLast_ = 0, endOfLast_ = 0;
  std::u16string text_;
  std::vector<uint32_t> attrs_;
  std::vector<KeptObject> objects_;
  std::vector<Change> changes_;
};

}  // namespace

bool TQXTextFinder::IsProtected(TParagraph& par, TextMatch match) const {
  // One protected character is enough to protect the match. With protection switched off the loop
  // does not run at all.
  for (int pos = match.pos; pos < match.pos + match.length && cursor_.ProtectionIsOn(); ++pos)
    if (cursor_.RTFEngine()->IsProtected(&par, pos, false).Has(qxNoDeleteChar)) return true;
  return false;
}

// The last replacement becomes the match.
void TQXTextFinder::ReplaceIn(TParagraph& par, std::span<const TextMatch> matches, std::u16string_view text) {
  // The whole paragraph is saved once, before it changes; recording is then paused so that the
  // single edits are not recorded on top.
  if (cursor_.RecordsUndo()) cursor_.DataCollection().UndoBufferSaveTo(&par, qxuReplaceParText, qxutReplace);
  const TextPattern pattern({}, options);
  std::vector<TextMatch> whole(matches.begin(), matches.end());
  if (!options.dontIgnoreObjects)
    for (TextMatch& match : whole) match = WithWholeFields(par, match);
  const RewrittenText rewritten(par, whole, text, pattern);
  const BlockRecording paused(par.RTFData(), false);
  // The cursor gets the rewriting together with the mapping from old offsets to new ones, so that
  // places in the paragraph can follow the text.
  cursor_.RewriteText(
      par, [&] { rewritten.WriteTo(par); }, [&](int pos) { return rewritten.NewOffset(pos); });
  Accept(par, rewritten.LastReplacement());
  foundAttr_->SetNeedReadCA();
}

void TQXTextFinder::ReplaceAcrossParagraphs(TextSpan match, std::u16string_view text) {
  wasProtected_ = cursor_.HoldsProtectedText(match);
  if (wasProtected_) return;
  // Read before the matched text, which supplies the look, is deleted.
  const uint32_t attr = foundAttr_->ReadAttributes(true) ? foundAttr_->CharAttr() : 0;
  const bool withUndo = cursor_.RecordsUndo();
  const UndoStep step(cursor_.DataCollection(), withUndo);
  // Deleting may remove or join the paragraph in which the match starts. The marker tells
  // afterwards where the gap is.
  const int marker = cursor_.DropMarkerAt(match.start.par, match.start.pos);
  const ClearedText cleared = cursor_.ClearTextInbetween(match.start.par, match.start.pos, match.end.par,
                                                         match.end.pos, {.withUndo = withUndo});
  TextPlace gap = cursor_.MarkerPlace(marker);
  cursor_.CollectMarker(marker);
  if (!cleared || !gap) return;
  // The text goes in no further right than the match began, even if the marker now stands behind
  // that.
  gap.pos = std::min(gap.pos, match.start.pos);
  const BlockRecording recording(gap.par->RTFData(), withUndo);
  // The inserted text becomes the new match, so a search can go on behind it.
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
  // The placeholder goes in like any other replacement, with the same protection and undo. The
  // object is attached only if the match is then exactly that one character.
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
  // An empty source repeats the search with the previous pattern.
  if (!source.empty()) pattern_ = source;
  wasProtected_ = backwards_ = false;
  if (!cursor_.RTFData()) return 0;
  const TextPattern pattern(pattern_, options);
  const UndoStep step(cursor_.DataCollection(), cursor_.RecordsUndo());
  std::vector<TextMatch> matches;
  size_t count = 0;
  // Goes on behind the current match if there is one, otherwise from the start of the block.
  TextPlace place = end_ ? end_ : start_ ? start_ : TextPlace{cursor_.FirstPar(), 0};
  for (; place; place = {place.par == limit_.par ? nullptr : place.par->Next(), 0}) {
    matches.clear();
    // All matches are collected before the paragraph changes, so replaced text is not searched
    // again: "a" can be replaced by "aa" without running on forever.
    while (const std::optional<TextMatch> match = NextIn(*place.par, place.pos, pattern)) {
      place.pos = match->pos + match->length;
      // A protected match is skipped and not counted, but remembered in wasProtected_, and the
      // search goes on behind it.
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
