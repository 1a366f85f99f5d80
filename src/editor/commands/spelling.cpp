// The editor's side of a spell checker: starting it, handing it words, and its marks in the text.
#include "editor/editor.h"
#include "editor/environment.h"

namespace vexa {
namespace {

void RemoveSpellMarks(TParagraph& par) {
  par.DelFlagAttr(0, par.CharCount(), kCharSpellChecked | kCharMisspelled);
}

}  // namespace

bool EditorCommands::StartSpellCheck(TQXStartSpellcheckMode mode) {
  if (mode == qxStopSpellAsYouGo || mode == qxRefreshSpellAsYouGo) {
    for (TParagraph* par = RTFData()->FirstPar(); par; par = par->GlobalNext()) {
      RemoveSpellMarks(*par);
      par->Exclude(paprNeedSpellCheckBeforePaint);
    }
  }
  if (mode == qxStopSpellAsYouGo) {
    spellAsYouGo_ = false;
    ReformatAll({}, true);
  }
  if (const TParagraph* par = mode == qxStartSpellCheck ? ActiveParagraph() : nullptr)
    while (!par->IsWordDelimiter(ActivePosInPar() - 1)) CPMoveBack();

  const auto& shared = EditorEnviroment().SpellEngine_OnStartSpellcheck;
  const bool hasChecker = OnStartSpellCheck || shared;
  if (OnStartSpellCheck)
    OnStartSpellCheck(mode);
  else if (shared)
    shared(Self(), mode);

  if (mode == qxStartSpellAsYouGo || (mode == qxRefreshSpellAsYouGo && spellAsYouGo_)) {
    spellAsYouGo_ = true;
    for (TParagraph* par = RTFData()->FirstPar(); par; par = par->GlobalNext()) {
      par->Include(paprNeedSpellCheckBeforePaint);
      if (Memo()->spellCheckStrategie != qxspCheckInPaint) Memo()->SpellcheckPar(par, true, Readonly());
    }
    ReformatAll({}, true);
  }
  DoUpdateEditState();
  return hasChecker;
}

std::u16string EditorCommands::Spell_GetNextWord() {
  TQXRTFDataCursor& cursor = *TextCursor();
  if (!cursor.Place()) return {};
  while (cursor.IsWordDelimiter())
    if (!CPMoveNext()) return {};
  const auto [par, start] = cursor.Place();
  while (!cursor.IsWordDelimiter() && CPMoveNext()) {
  }
  cursor.SpeedSelectFromTo(par, start, par, ActivePosInPar());
  return par->GetSubText(start, ActivePosInPar() - start);
}

void EditorCommands::Spell_ReplaceWord(std::u16string_view text) {
  if (Readonly()) return;
  TextCursor()->TypeLikeSelection();
  Memo()->InsertWideString(text, false);
  DelayedReformat(false);
  SaveChanging();
}

void EditorCommands::Spell_SelectWord() {
  Memo()->dBufferIsValid = false;
  Invalidate();
  ShowCursor();
}

void EditorCommands::Spell_FromCursorPos() {
  if (const TextSpan selection = TextCursor()->Selection()) TextCursor()->SetPlace(selection.end);
}

int EditorCommands::Spell_TopPosition() {
  ShowCursor();
  const TQXRect rect = SelRect();
  return GetWindow().ClientToScreen({rect.left, rect.top}).y;
}

void EditorCommands::Spell_RemoveMarkers() {
  for (TParagraph* par = FirstParOf(DisplayedText()); par; par = par->Next()) RemoveSpellMarks(*par);
  Repaint();
}

void EditorCommands::Spell_IgnoreWord(std::u16string_view word, bool markCorrect) {
  const int length = static_cast<int>(word.size());
  for (TParagraph* par = FirstParOf(DisplayedText()); par && length > 0; par = par->Next()) {
    for (int pos = 0; pos + length <= par->CharCount(); ++pos) {
      if (!par->IsWordDelimiter(pos - 1) || !par->IsWordDelimiter(pos + length) ||
          !par->Compare(pos, word, false))
        continue;
      par->DelFlagAttr(pos, pos + length, kCharSpellChecked | kCharMisspelled);
      if (markCorrect) par->AddFlagAttr(pos, pos + length, kCharSpellChecked);
    }
  }
  Repaint();
}

}  // namespace vexa
