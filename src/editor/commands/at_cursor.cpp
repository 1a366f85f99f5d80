// The paragraph, line, word and characters at the cursor.
#include "editor/editor.h"
#include "editor/objects/editor_change.h"

namespace vexa {

// The cursor's, when its characters may be changed. The pages are then no longer up to date.
TParagraph* EditorCommands::ParagraphToChange() {
  TParagraph* par = ActiveParagraph();
  if (!par || par->IsTable() || Readonly()) return nullptr;
  RTFData()->NeedReformat();
  return par;
}

TParagraph* EditorCommands::InsertPar() {
  CheckHasBody();
  ActivePar();
  TParagraph* par = ParagraphToChange();
  if (!par) return nullptr;
  const EditorChange change(*this);
  const TextPlace caret = TextCursor()->Place();
  TParagraph* rest = par->SplitAt(caret.pos);
  if (rest->CharCount() > 0) rest->SplitAt(0);
  TextCursor()->SetPlace(caret);
  return rest;
}

std::u16string EditorCommands::CPPar() {
  return ActiveParagraph() ? ActiveParagraph()->GetText() : std::u16string();
}

void EditorCommands::SetCPPar(std::u16string_view text) {
  TParagraph* par = ParagraphToChange();
  if (!par) return;
  const EditorChange change(*this);
  change.Save(par, qxuReplaceParText, qxutReplace);
  change.RemovePartnersOutside({{par, 0}, EndOfParagraph(par)});
  par->SetText(text);
}

std::u16string EditorCommands::CPLine() {
  const int start = ActiveLineStart(), length = ActiveLineLen();
  return ActiveParagraph() ? ActiveParagraph()->GetSubText(start, length) : std::u16string();
}

void EditorCommands::SetCPLine(std::u16string_view text) {
  const int start = ActiveLineStart(), length = ActiveLineLen();
  TParagraph* par = ParagraphToChange();
  if (!par) return;
  const EditorChange change(*this);
  const uint32_t word = par->GetCharAttr(start);
  const TextMarker line(*TextCursor(), {par, start});
  change.RemovePartnersOutside({{par, start}, {par, start + length}});
  const int pos = line.Place().pos;
  par->DeleteChars(pos, length);
  par->Insert(pos, text, word);
}

std::u16string EditorCommands::CPWord() {
  const auto [par, caret] = TextCursor()->Place();
  cursorWord.spaceAtFoundPos = false;
  cursorWord.foundPos = caret;
  cursorWord.foundLen = 0;
  if (!par) return {};

  int start = caret > 0 && par->IsWordDelimiter(caret) ? caret - 1 : caret;
  while (start > 0 && !par->IsWordDelimiter(start)) --start;
  cursorWord.spaceAtFoundPos = par->IsWordDelimiter(start);
  if (cursorWord.spaceAtFoundPos) ++start;
  if (par->IsCharObject(start)) ++start;
  int end = start = std::min(start, par->CharCount());
  while (!par->IsWordDelimiter(end) && !(cursorWord.inAfterCompleteWordEvent && end >= caret)) ++end;
  cursorWord.foundPos = start;
  cursorWord.foundLen = end - start;
  return par->GetSubText(start, end - start);
}

void EditorCommands::SetCPWord(std::u16string_view text) {
  TParagraph* par = ParagraphToChange();
  if (!par) return;
  CPWord();
  const EditorChange change(*this);
  par->Replace(cursorWord.foundPos, cursorWord.foundLen, text);
  TextCursor()->SetActivePosInPar(cursorWord.foundPos + static_cast<int>(text.size()));
  cursorWord.modified = true;
  StartUpdate(QXUPD_REFORMAT);
}

char16_t EditorCommands::GetCPCharPlusIndex(int index) const {
  const auto [par, pos] = TextCursor()->Place();
  return !par ? u'\0' : par->InText(pos + index) ? par->CharItem(pos + index) : u'\r';
}

void EditorCommands::SetCPCharPlusIndex(int index, char16_t c) {
  if (TParagraph* par = ParagraphToChange()) par->SetCharItem(ActivePosInPar() + index, c);
}

uint32_t EditorCommands::CPCharAttr() const {
  TextPlace place = TextCursor()->Place();
  while (place && !place.par->InText(place.pos)) place = {place.par->Next(), 0};
  return place ? place.par->CharAttr(place.pos) : 0;
}

void EditorCommands::SetCPCharAttr(uint32_t word) {
  TParagraph* par = ParagraphToChange();
  if (!par || !par->InText(ActivePosInPar()) || !par->NeedAttr()) return;
  par->CharAttr()[ActivePosInPar()] = word;
  par->Include(paprMustInit);
}

}  // namespace vexa
