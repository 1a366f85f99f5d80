// The words that the editor hands to the application: the one just typed, the one under a press, and one that
// may be an address.
#include "editor/window/editor_window.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

void EditorInput::DoAfterCompleteWord(char16_t& lastChar) {
  const Restored inEvent(cursorWord.inAfterCompleteWordEvent, true);
  cursorWord.modified = false;
  bool ignoreExtern = false;
  Fire(inputEvents.InternalAfterCompleteWord, lastChar, ignoreExtern);
  if (!ignoreExtern) Fire(inputEvents.AfterCompleteWordEvent, lastChar);
}

void EditorInput::DoMouseDownWord(TextPlace place, WordUnderMouse& word) {
  TParagraph* par = place.par;
  if (!par || !(inputEvents.OnMouseDownWord || inputEvents.InternalOnMouseDownWord)) return;
  const auto [start, end] = RunAround(place.pos, [par](int pos) {
    return par->InText(pos) && !par->IsWordDelimiter(pos) && !par->IsCharStyle(pos, {afsHidden});
  });
  if (start == end) return;
  const std::u16string oldText = par->GetSubText(start, end - start);
  const uint32_t oldAttr = par->CharAttr(start);
  word = {word.mouse, {par, start}, par->RTFData()->GetPosition(par, start), end - start, oldText, oldAttr};
  if (!Memo()->dontUseQXSpell) Fire(inputEvents.InternalOnMouseDownWord, word);
  if (!word.abort) Fire(inputEvents.OnMouseDownWord, word);
  lastKeyTime = Ticks();

  const bool newText = word.text != oldText, newAttr = CharAttrIndex(word.charAttr) != CharAttrIndex(oldAttr);
  if (!(newText || newAttr) || !RTFData()->VerifyPar(par) || !Changing()) return;
  const int newEnd = start + static_cast<int>(word.text.size());
  const bool endsSelection = !TextCursor()->BlockReverse() && TextCursor()->BlockE() == TextPlace{par, end};
  RTFData()->NewUndolevel();
  if (Has(qxActivateUndo)) UndoBufferSaveTo(par, qxuReplaceParText, qxutReplace);
  if (newText) par->ReplaceW(start, end - start, word.text);
  if (endsSelection) TextCursor()->SetBlockE({par, newEnd});
  for (int pos = start; newAttr && pos < newEnd; ++pos) par->SetCharAttr(pos, word.charAttr);
  par->MarkStale();
  DelayedReformat(true);
  ChangeApplied();
}

std::u16string EditorInput::GetHotTextAt(TextPlace place) {
  TParagraph* par = place.par;
  if (!par) return {};
  if (Has(qxUnderlineWebLinks)) {
    const auto [start, end] = RunAround(place.pos, [par](int pos) { return par->CharAttr(pos) & kCharHot; });
    if (start < end) return par->GetSubText(start, end - start);
  }
  if (!inputEvents.OnTestForLinkEvent) return {};
  auto [start, end] =
      RunAround(place.pos, [par](int pos) { return par->InText(pos) && !par->IsLinkDelimiter(pos); });
  int length = end - start;
  bool isLink = false;
  if (length > 0) inputEvents.OnTestForLinkEvent(*par, start, length, isLink);
  return isLink ? par->GetSubText(start, length) : std::u16string();
}

}  // namespace vexa
