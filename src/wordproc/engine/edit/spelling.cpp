// Hands the words of a paragraph to the host's spell checker, and marks them as it answers.
#include <algorithm>
#include <utility>

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/engine/edit/engine_edit.h"

namespace vexa {
namespace {

// Being false outside the text, this also ends the scan for the end of a word at the end of the
// paragraph. Hidden characters separate words just as delimiters do.
bool IsLetterOfWord(const TParagraph& par, int pos) {
  if (!par.InText(pos) || par.IsWordDelimiter(pos) || par.IsCharObject(pos)) return false;
  const TQXCharAttr& look = par.RTFProps()->Attributes().GetCharAttr(par.CharAttr(pos));
  return !(look.StyleMask() & look.StylesOn()).Has(afsHidden);
}

// True for an empty range, which makes SpellcheckPar pass over delimiters.
bool AllChecked(const TParagraph& par, int from, int to) {
  while (from < to && (par.CharAttr(from) & kCharSpellChecked)) ++from;
  return from == to;
}

// Old marks go first, so a corrected word loses its misspelled flag. Hyphen marks are replaced
// only if the checker delivered some. Its numbers count from 1: number 3 in a word that starts at
// 10 marks character 12. Numbers outside the word, such as the zeros of unused entries, are
// skipped.
void MarkWord(TParagraph& par, int from, int to, TSpellCheckResult result, const TSpellCheckHyphen& hyphens) {
  par.DelFlagAttr(from, to, kCharMisspelled | (result.Has(spHyphenate) ? kCharHyphen : 0));
  par.AddFlagAttr(from, to, kCharSpellChecked | (result.Has(spMisSpelled) ? kCharMisspelled : 0));
  if (!result.Has(spHyphenate)) return;
  for (const int number : hyphens)
    if (number >= 1 && number <= to - from) par.AddFlagAttr(from + number - 1, from + number, kCharHyphen);
}

// Returns the end of the new word.
int ReplaceWord(TQXRTFDataCursor& cursor, TParagraph& par, int from, int to, std::u16string_view word) {
  // Taken before the text changes. If a word from 5 to 9 gets six letters, a caret at 12 moves to
  // 14 and one at 7 stays.
  const TextPlace caret = cursor.Place();
  const int end = from + static_cast<int>(word.size());
  par.Replace(from, to - from, word);
  if (caret.par == &par)
    cursor.SetActivePosInPar(caret.pos >= to ? caret.pos + end - to : std::min(caret.pos, end));
  return end;
}

}  // namespace

// The result tells whether text was replaced, not whether errors were found.
bool TQXRTFEngineEdit::SpellcheckPar(TParagraph* par, bool /*checkAll*/, bool dontModify) {
  if ((!OnSpellCheckWord && !ThirdPartyOnSpellCheckWord) || !par || par->CharCount() == 0 ||
      paintState.Has(qxLockPaint) || (par->AGetDef(attr::ParFlags, 0) & kNoSpellCheck))
    return false;
  par->Exclude(paprNeedSpellCheckBeforePaint);
  TQXRTFDataCursor& cursor = *Cursor();
  const bool beingTyped = par == lastTypedPar_ && par == cursor.ActiveParagraph();
  if (beingTyped) hasSkippedSpellchecks_ = false;

  bool replaced = false;
  // Steps on by at least one character, since a delimiter gives an empty word with to equal to
  // from.
  for (int from = 0, to = 0, ignoredDepth = 0; from < par->CharCount(); from = std::max(to, from + 1)) {
    // The depth does not fall below 0, so a stray end tag cannot cancel a later start tag.
    if (const TQXTextObj* object = par->GetObjectRef(from);
        object && spellIgnoredForObj.Has(object->ObjType()))
      ignoredDepth = std::max(ignoredDepth + object->IsStartTag() - object->IsEndTag(), 0);
    for (to = from; IsLetterOfWord(*par, to);) ++to;
    if (ignoredDepth > 0) par->DelFlagAttr(from, to, kCharMisspelled);
    if (ignoredDepth > 0 || AllChecked(*par, from, to)) continue;
    // A word that ends at the caret is probably unfinished and waits for CompleteSpellCheck. One
    // already marked as misspelled is checked at once, so its mark can go as soon as it is right.
    if (beingTyped && to == cursor.ActivePosInPar() &&
        !((par->CharAttr(from) | par->CharAttr(std::max(to - 2, from))) & kCharMisspelled)) {
      hasSkippedSpellchecks_ = true;
      continue;
    }

    std::u16string word(par->CharItem().substr(from, to - from));
    TSpellCheckResult result;
    TSpellCheckHyphen hyphens{};
    if (OnSpellCheckWord) OnSpellCheckWord(word, result, hyphens, *par, from);
    if (ThirdPartyOnSpellCheckWord && !dontUseQXSpell)
      ThirdPartyOnSpellCheckWord(word, result, hyphens, *par, from);
    if (result.Has(spReplaceWord) && !dontModify && !word.empty()) {
      to = ReplaceWord(cursor, *par, from, to, word);
      replaced = true;
    }
    // An ignored word gets no checked flag and is handed over again next time.
    if (!result.Has(spIgnored)) MarkWord(*par, from, to, result, hyphens);
  }
  return replaced;
}

void TQXRTFEngineEdit::CompleteSpellCheck() {
  // Cleared first, because SpellcheckPar would otherwise take the paragraph as still being typed
  // and skip the same word again.
  lastTypedPar_ = nullptr;
  if (std::exchange(hasSkippedSpellchecks_, false)) SpellcheckPar(Cursor()->ActiveParagraph(), true, false);
}

}  // namespace vexa
