/*
 * Searches forward or backward from start_ through the paragraphs of the cursor's block, and turns
 * a match into offsets, text, a selection or a marker. Next and Prev set the pattern and the
 * direction; FindAgain then builds a TextPattern and runs the search for that direction, and
 * Accept stores the match in start_ and end_. start_ is both the front of the match and the point
 * to go on from, so a failed search clears end_ but not start_. A candidate counts only when its
 * characters pass filter_.
 */
#include "wordproc/core/cursor/finder.h"

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_pattern.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/selection_attr.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

TQXTextFinder::TQXTextFinder(TQXRTFDataCursor& cursor)
    : cursor_(cursor),
      filter_(std::make_unique<TQXOwnedCharAttrInterface>(&cursor.DataCollection())),
      foundAttr_(std::make_unique<TQXFoundTextAttrInterface>(&cursor)) {}

TQXTextFinder::~TQXTextFinder() = default;

// ---- Searching

void TQXTextFinder::Forget() {
  start_ = end_ = {};
  found_ = backwards_ = false;
  foundAttr_->SetNeedReadCA();
}

void TQXTextFinder::ToStart() {
  if (!cursor_.RTFData()) cursor_.SetRTFData(cursor_.DataCollection().Body());
  Forget();
}

void TQXTextFinder::ToEnd() {
  ToStart();
  start_ = EndOfParagraph(cursor_.LastPar());
  backwards_ = true;
}

void TQXTextFinder::Clear() {
  Forget();
  options.dontIgnoreObjects = false;
  foundAttr_->Clear();
}

bool TQXTextFinder::Next(std::u16string_view text) {
  if (!text.empty()) pattern_ = text;
  // Goes on behind the last match: after one at 4 of length 3 the search starts at 7. FindAgain
  // alone would start at 4 and could meet the same match again.
  if (end_) start_ = end_;
  backwards_ = false;
  return FindAgain();
}

bool TQXTextFinder::Prev(std::u16string_view text) {
  if (!text.empty()) pattern_ = text;
  // start_ stays, because the front of the last match is already the bound for a search backward.
  backwards_ = true;
  return FindAgain();
}

bool TQXTextFinder::FindAgain() {
  // Cleared before the search, so that after a failure Match is empty and the next call of Next
  // goes on from start_.
  end_ = {};
  foundAttr_->SetNeedReadCA();
  const TextPattern pattern(pattern_, options);
  found_ = !pattern_.empty() && cursor_.RTFData() &&
           (backwards_ ? SearchBackward(pattern) : SearchForward(pattern));
  return found_;
}

bool TQXTextFinder::PassesFilter(const TParagraph& par, TextMatch match) const {
  // An empty filter ends the loop at once and the match passes. Otherwise one character without
  // the wanted attributes turns down the whole match.
  for (int pos = match.pos; pos < match.pos + match.length && !filter_->CA().Empty(); ++pos)
    if (!filter_->ContainedIn(par.RTFProps()->Attributes().GetCharAttr(par.CharAttr(pos)))) return false;
  return true;
}

std::optional<TextMatch> TQXTextFinder::NextIn(const TParagraph& par, int from,
                                               const TextPattern& pattern) const {
  // The limit cuts the text only in its own paragraph.
  const int limit = &par == limit_.par ? InsideText(limit_).pos : par.CharCount();
  // A rejected match is retried one character on and not behind it, since one that overlaps it may
  // pass: after 4 to 7 the next try starts at 5.
  std::optional<TextMatch> match = pattern.FindForward(par, from, limit);
  while (match && !PassesFilter(par, *match)) match = pattern.FindForward(par, match->pos + 1, limit);
  return match;
}

bool TQXTextFinder::Accept(TParagraph& par, TextMatch match) {
  start_ = {&par, match.pos};
  end_ = {&par, match.pos + match.length};
  return true;
}

bool TQXTextFinder::SearchForward(const TextPattern& pattern) {
  TextPlace place = start_ ? start_ : TextPlace{cursor_.FirstPar(), 0};
  // The paragraph of the limit is the last to be searched. Without a limit no paragraph equals it,
  // and the loop runs until Next gives none.
  for (; place; place = {place.par == limit_.par ? nullptr : place.par->Next(), 0})
    if (const std::optional<TextMatch> match = NextIn(*place.par, place.pos, pattern))
      return Accept(*place.par, *match);
  return false;
}

bool TQXTextFinder::SearchBackward(const TextPattern& pattern) {
  TextPlace place = start_ ? InsideText(start_) : EndOfParagraph(cursor_.LastPar());
  for (; place; place = EndOfParagraph(place.par->Prev())) {
    while (const std::optional<TextMatch> match = pattern.FindBackward(*place.par, place.pos)) {
      if (PassesFilter(*place.par, *match)) return Accept(*place.par, *match);
      // The bound moves to one before the end of the rejected match, so 4 to 7 gives 6, and an
      // overlapping match is still found.
      place.pos = match->pos + match->length - 1;
    }
  }
  return false;
}

// ---- The match

TextSpan TQXTextFinder::Match() const {
  // Both ends must be set and lie in one block, or the span is empty.
  if (!start_ || !end_ || start_.par->RTFData() != end_.par->RTFData()) return {};
  return OrderedSpan(InsideText(start_), InsideText(end_));
}

int TQXTextFinder::FoundPosition() const {
  if (!cursor_.RTFData()) return -1;
  return start_ ? cursor_.RTFData()->GetPosition(start_.par, start_.pos) : 0;
}

void TQXTextFinder::SetFoundPosition(int position) {
  // Zero or less leaves start_ nowhere, from where a search forward takes the first paragraph and
  // one backward the end of the last.
  start_ = position > 0 && cursor_.RTFData() ? cursor_.RTFData()->SetPosition(position) : TextPlace{};
}

void TQXTextFinder::SetPosition(int position) {
  SetFoundPosition(position);
  end_ = start_;
}

TParagraph* TQXTextFinder::FoundParagraph() const {
  return start_ && start_.par->RTFData() == cursor_.RTFData() ? start_.par : nullptr;
}

int TQXTextFinder::FoundLength() const {
  return SpanLength(Match());
}

std::u16string TQXTextFinder::FoundText() const {
  const TextSpan match = Match();
  // Has no text to look for; it is here only to apply the options that decide which characters are
  // passed over.
  const TextPattern pattern({}, options);
  std::u16string text;
  ForEachPiece(match, [&](const TParagraph& par, int from, int to) {
    if (&par != match.start.par) text += u'\r';
    for (int pos = from; pos < to; ++pos)
      if (!pattern.PassesOver(par, pos)) text += par.CharItem(pos);
  });
  return text;
}

void TQXTextFinder::SelectText() {
  const auto [start, end] = Match();
  // An end in another paragraph selects nothing. An empty match only moves the caret.
  if (!start || start.par != end.par) return;
  if (start != end) cursor_.HideSelection();
  if (!cursor_.MoveTo(end) || start == end) return;
  cursor_.SpeedSelectFromTo(start.par, start.pos, end.par, end.pos);
  cursor_.SelectionChanged();
}

bool TQXTextFinder::MoveToFoundPositionStart() {
  return start_ && cursor_.MoveTo(start_);
}

bool TQXTextFinder::MoveToFoundPositionEnd() {
  return end_ && cursor_.MoveTo(end_);
}

int TQXTextFinder::DropMarkerAtFoundPosition(int offset) {
  if (!start_) return -1;
  // The sum is made in 64 bits so that a large offset cannot overflow. Position 5 with offset -8
  // gives -3 and is raised to 0.
  return cursor_.DropMarkerAt(
      start_.par, static_cast<int>(std::clamp<int64_t>(int64_t{start_.pos} + offset, 0, INT32_MAX)));
}

}  // namespace vexa
