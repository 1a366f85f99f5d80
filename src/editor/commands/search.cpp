// The commands behind a dialog for finding and replacing.
#include <array>
#include <utility>

#include "editor/editor.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/texts.h"
#include "wordproc/core/cursor/finder.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {
namespace {

// Handles the finder's matches one by one.
class MatchReplacer {
 public:
  MatchReplacer(EditorCommands& editor, const ReplaceRequest& request)
      : editor_(editor), finder_(*editor.Finder()), request_(request), text_(request.replaceText) {
    // Leaves one carriage return for each line break, which is what ReplaceText splits at.
    for (size_t at; (at = text_.find(u"\r\n")) != text_.npos;) text_.erase(at + 1, 1);
  }

  // Passes over what is protected, and over the empty matches of a lone wildcard.
  bool FindNext() {
    while (finder_.Next(request_.findText)) {
      match_ = finder_.Match();
      if (!match_.Empty()) {
        // A protected match is simply passed over, as the loop asks for the next one. After an
        // empty match the finder is moved on by one character, or it could meet the same place
        // again; at the end of the text the search stops.
        if (!IsProtected()) return true;
      } else if (TQXRTFDataCursor::CPMoveStep(false, match_.end)) {
        finder_.SetPlace(match_.end);
      } else {
        break;
      }
    }
    return false;
  }

  void GoBackToStart() {
    finder_.ToStart();
    // The counts hold only for a walk forwards from upTo, so a new start needs new ones.
    pairs_ = {};
  }

  // Returns by how much the text has grown.
  int Replace() {
    grown_ = 0;
    // Pairs are counted while the match is still unchanged. Each Wrap then goes around the one
    // before, so a bookmark encloses a field, and that a hyperlink.
    if (Asks(qxedConvertToLink) || Asks(qxedConvertToField) || Asks(qxedConvertToBookmark)) CountPairs();
    if (!Asks(qxedDontReplaceText)) ReplaceText();
    const std::u16string source = Asks(qxedDontReplaceText) ? finder_.FoundText() : text_;
    if (Asks(qxedConvertToLink)) Wrap(qxobjHyperlink, source);
    if (Asks(qxedConvertToField)) Wrap(qxobjMergeField, source);
    if (Asks(qxedConvertToBookmark)) Wrap(qxobjBookmark, source);
    // Style and attributes act on the selection, so the match must be selected first. A single
    // replacement is selected as well, and ReplaceTextMethod remembers that selection.
    if (!Asks(qxedReplaceAll) || Asks(qxedSetParStyle) || Asks(qxedPasteAttributes)) Select();
    if (Asks(qxedSetParStyle)) editor_.SetActiveStyleName(request_.styleName);
    if (Asks(qxedPasteAttributes)) editor_.PasteAttr();
    // The search goes on behind the new text, so a replacement that contains the search text is
    // not replaced again.
    finder_.SetPlace(match_.end);
    return grown_;
  }

 private:
  bool Asks(TQXReplaceTextMethodOption option) const { return request_.options.Has(option); }

  bool IsProtected() const {
    for (int pos = match_.start.pos; pos < match_.end.pos; ++pos)
      if (editor_.Memo()->IsProtected(match_.start.par, pos, false).Has(qxNoDeleteChar)) return true;
    return false;
  }

  void ReplaceText() {
    TParagraph& par = *match_.start.par;
    const int before = par.CharCount();
    finder_.SetFoundText(text_);
    grown_ = par.CharCount() - before;
    match_ = finder_.Match();
    // Each carriage return becomes a paragraph break. For a text a, return, bc put at 10,
    // match_.end is 14 and the return is at 11; after the split the end is 14 - 11 - 1 = 2 in the
    // new paragraph. Only the first search starts at the match, the later ones at 0.
    for (size_t from = match_.start.pos, cr;
         (cr = match_.end.par->CharItem().substr(0, match_.end.pos).find(u'\r', from)) != text_.npos;
         from = 0) {
      const int pos = static_cast<int>(cr);
      match_.end.par->DeleteChar(pos);
      match_.end = {match_.end.par->SplitAt(pos), match_.end.pos - pos - 1};
    }
  }

  // Goes on from the match before: looking back at all earlier pairs would take ever longer.
  void CountPairs() {
    if (!pairs_.upTo) pairs_.upTo = {match_.start.par->RTFData()->_FirstPar(), 0};
    for (const TQXTextObj* object : ObjectsIn({pairs_.upTo, match_.start})) {
      int& open = pairs_.open.at(object->ObjType());
      if (object->IsStartTag()) ++open;
      if (object->IsEndTag() && open > 0) --open;
    }
  }

  void Wrap(TQXTextObjType type, std::u16string_view source) {
    auto& [start, end] = match_;
    // The next count starts here and meets both halves of the new pair, which cancel each other
    // out.
    pairs_.upTo = start;
    // Inside an open object of the same type nothing is inserted, so objects of one type are not
    // nested.
    if (pairs_.open.at(type) > 0) return;
    const uint32_t look = CharAttrIndex(start.par->GetCharAttr(start.pos));
    // The closing half goes in first, as the opening one would shift its place. A match from 4 to
    // 7 in one paragraph then ends at 9; when the end is in another paragraph, only the closing
    // half moves it, by 1.
    TQXTextObj* closing = end.par->InsertNewObject(end.pos, type, ObjectHalf::Closing, look);
    TQXTextObj* opening = start.par->InsertNewObject(start.pos, type, ObjectHalf::Opening, look);
    opening->SetSource(source);
    closing->SetTag(opening->NewTag());
    end.pos += end.par == start.par ? 2 : 1;
    grown_ += 2;
  }

  void Select() {
    editor_.SetSelPosLen(editor_.CursorOnText()->GetPosition(match_.start.par, match_.start.pos),
                         SpanLength(match_));
  }

  EditorCommands& editor_;
  TQXTextFinder& finder_;
  const ReplaceRequest& request_;
  std::u16string text_;
  TextSpan match_;
  int grown_ = 0;
  struct {
    TextPlace upTo;
    std::array<int, qxobjCondition + 1> open{};  // by type
  } pairs_;
};

}  // namespace

// Only a handler can ask for another round. With the message box, or with neither, the answer is
// false and the caller's loop ends.
bool EditorCommands::AskToSearchAgain(int count, bool showMessageBox) {
  std::u16string message = QXLoadStr(count == 0 ? meTextNotFound : meTextFoundAndReplaced);
  if (const size_t at = message.find(u"%d"); at != message.npos) message.replace(at, 2, IntToStr16(count));
  bool againFromStart = false;
  if (OnSearchReplaceMessage)
    OnSearchReplaceMessage(message, count, againFromStart);
  else if (showMessageBox)
    GetWindow().ShowMessage(message);
  return againFromStart;
}

bool EditorCommands::FindTextMethod(const FindRequest& request) {
  lastFind_ = request;
  if (!CheckHasBody()) return false;
  TQXTextFinder& finder = *Finder();
  const bool back = request.options.Has(qxedFindBackwards);
  finder.options.wildCard = request.wildCard;
  finder.options.wholeWord = request.options.Has(qxedFindWholeWord);
  finder.options.caseSensitive = request.options.Has(qxedFindMatchCase);
  finder.options.endAtWord = finder.options.endAtSpace = false;
  // The search starts beyond the selection in its own direction, so repeating it does not find the
  // selected match again.
  const TextSpan selection = IsSelected() ? TextCursor()->Selection() : TextSpan{};
  if (request.options.Has(qxedFindFromStart))
    finder.ToStart();
  else
    finder.SetPlace(!selection ? TextCursor()->Place() : back ? selection.start : selection.end);

  bool found = false;
  // Each time the handler agrees, the search starts again from the far end, until there is a match
  // or it declines.
  while (!(found = back ? finder.Prev(request.findText) : finder.Next(request.findText)) &&
         AskToSearchAgain(0, true))
    back ? finder.ToEnd() : finder.ToStart();
  if (found) {
    const TextSpan match = finder.Match();
    SetSelPosLen(finder.FoundPosition(), finder.FoundLength());
    TextCursor()->SetPlace(back ? match.end : match.start);
    Memo()->CheckCursor();
    ShowCursor();
  }
  IgnoreMouse();
  return found;
}

int EditorCommands::ReplaceTextMethod(const ReplaceRequest& request) {
  if (request.findText.empty() || !CheckHasBody() || !Changing()) return 0;
  TQXTextFinder& finder = *Finder();
  finder.options.wildCard = request.wildCard;
  finder.options.wholeWord = request.options.Has(qxedWholeWord);
  finder.options.caseSensitive = request.options.Has(qxedMatchCase);

  std::optional<TQXRTFDataCursor::PosLen> within = IsSelected() ? GetSelPosLen() : std::nullopt;
  // The remembered replacement serves one call. If it is still what is selected, the user is
  // stepping through the matches, so the search goes on behind it and is not limited to it.
  const auto last = std::exchange(lastReplacement_, std::nullopt);
  finder.SetPlace(within ? TextCursor()->Selection().start : TextCursor()->Place());
  if (request.options.Has(qxedFromStart)) {
    finder.ToStart();
    within.reset();
  } else if (within && last && within->pos == last->pos && within->len == last->len) {
    finder.SetPlace(TextCursor()->Selection().end);
    within.reset();
    HideSelection();
  }

  const bool withUndo = TextCursor()->RecordsUndo();
  if (withUndo) RTFData()->NewUndolevel();
  const UndoStep step(*RTFData(), withUndo);
  const BlockRecording recording(CursorOnText(), withUndo);
  MatchReplacer replacer(*this, request);
  int count = 0;
  for (bool goesOn = true; goesOn;) {
    // A match counts when it begins inside the selection, whose length follows the changes. With
    // 10 characters from 10 the limit is 20; a replacement that adds 2 moves it to 22.
    if (replacer.FindNext() && (!within || finder.FoundPosition() < within->pos + within->len)) {
      // The cursor position is stored once, before the first change, and not at all when nothing
      // matches.
      if (count++ == 0 && withUndo) UndoBufferSaveTo(nullptr, qxuStoreCursorPos, qxutInput);
      const int grown = replacer.Replace();
      if (within) within->len += grown;
      goesOn = request.options.Has(qxedReplaceAll);
      if (!goesOn) lastReplacement_ = GetSelPosLen();
    } else if ((goesOn = AskToSearchAgain(count, request.showMessageBox))) {
      // A new round covers the whole text, and count runs on.
      replacer.GoBackToStart();
      within.reset();
    }
  }
  // A match may reach beyond the end of the selection. If 5 characters are deleted from a match
  // that begins in a selection of 1, the length would be -4, so it is held at 0.
  if (within) SetSelPosLen(within->pos, std::max(within->len, 0));
  if (count > 0) {
    DelayedReformat(false);
    ChangeApplied();
  }
  return count;
}

}  // namespace vexa
