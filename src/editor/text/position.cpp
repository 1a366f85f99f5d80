// The place of the cursor, counted in characters, paragraphs, lines and pages.
#include <algorithm>

#include "editor/editor.h"
#include "wordproc/core/pages/page.h"

namespace vexa {
namespace {

// Converts between the cursor's place, a paragraph with a position in it, and numbers for
// characters, paragraphs, lines and pages. Most of it walks the chain of paragraphs and adds up
// their characters or lines, and the setters walk the same way back. Line and page numbers come
// from the layout, so their methods bring it up to date before they read or use it. Logical
// positions differ from CPPosition in that objects other than text objects and images count for
// nothing.
bool TakesRoom(const TParagraph& par, int pos) {
  const TQXTextObj* object = par.GetObjectRef(pos);
  return !object || object->ObjType() == qxobjTextObject || object->ObjType() == qxobjImage;
}

// Takes the pointer by reference and clears it where it is stored once the paragraph belongs to no
// data block, so later callers find null as well.
TParagraph* IfInBlock(TParagraph*& par) {
  if (par && !par->RTFData()) par = nullptr;
  return par;
}

}  // namespace

// ---- Paragraphs ----

TParagraph* EditorText::ActiveParagraph() {
  return CheckHasBody() ? TextCursor()->ActiveParagraph() : nullptr;
}

void EditorText::SetActiveParagraph(TParagraph* par) {
  // The position is kept but cut to the new paragraph: from 10 into one of 4 characters it becomes
  // 4.
  TextCursor()->SetPlace({par, par ? std::min(CPPosInPar(), par->CharCount()) : CPPosInPar()});
}

// For callers that cannot go on without a paragraph: it throws where ActiveParagraph() gives null.
TParagraph* EditorText::ActivePar() {
  if (!TextCursor()->ActiveParagraph() && !CheckHasBody())
    throw Error("The ActiveParagraph has not been set. Please use CPPosition");
  return TextCursor()->ActiveParagraph();
}

TParagraph* EditorText::FirstPar() {
  CheckHasBody();
  return Memo()->FirstPar();
}

TParagraph* EditorText::LastPar() {
  const TParagraph* first = FirstPar();
  return first ? first->LastSibling() : nullptr;
}

TParagraph* EditorText::ActiveFirstPar() const {
  const TQXRTFDataBlock* text = ActiveText();
  return text && !text->Empty() ? text->_FirstPar() : nullptr;
}

TQXRTFSectionProps* EditorText::ActiveSection() {
  const TParagraph* par = ActiveParagraph();
  return par ? par->CurrentSection() : nullptr;
}

TParagraph* EditorText::MouseSizePar() const {
  return IfInBlock(TextCursor()->mouse.sizePar);
}

TParagraph* EditorText::MouseSelectCell() const {
  return IfInBlock(TextCursor()->mouse.selectCell);
}

// ---- Positions ----

void EditorText::SetCPPosition(int position) {
  if (!CheckHasBody()) return;
  TQXRTFDataCursor& cursor = *TextCursor();
  cursor.SetSelectText(false);
  // A negative position means the start of the text.
  cursor.SetPosition(std::max(position, 0));
  cursor.GetCharAttr();
}

// Counts from 0. Without an active paragraph in this chain the loop runs to the end and gives the
// number of paragraphs.
int EditorText::CPParNr() const {
  const TParagraph* active = TextCursor()->ActiveParagraph();
  int number = 0;
  for (const TParagraph* par = TextCursor()->FirstPar(); par && par != active; par = par->Next()) ++number;
  return number;
}

void EditorText::SetCPParNr(int number) {
  if (!CheckHasBody()) return;
  TParagraph* par = TextCursor()->FirstPar();
  // Stops at the last paragraph, so 9 in a text of three goes to the third; a negative number goes
  // to the first.
  for (; number > 0 && par->Next(); --number) par = par->Next();
  TextCursor()->MoveTo(par, 0);
}

void EditorText::SetCPPosInPar(int pos) {
  if (TParagraph* par = TextCursor()->ActiveParagraph()) TextCursor()->MoveTo(par, pos);
}

bool EditorText::Bof() const {
  const TextPlace place = TextCursor()->Place();
  return place && place.pos <= 0 && !place.par->Prev();
}

bool EditorText::Eof() const {
  const TextPlace place = TextCursor()->Place();
  return place && place.pos >= place.par->CharCount() && !place.par->Next();
}

// Walks back from the cursor; each earlier paragraph adds its characters and one for its end. At 1
// in the paragraph after "ab" that is 1 + 2 + 1 = 4.
int EditorText::GetLogCPPos() const {
  const TextPlace place = TextCursor()->Place();
  int count = 0;
  for (const TParagraph* par = place.par; par; par = par->Prev()) {
    const int end = par == place.par ? place.pos : par->CharCount();
    for (int pos = 0; pos < end; ++pos) count += TakesRoom(*par, pos);
    if (par != place.par) ++count;
  }
  return count;
}

// The way back from GetLogCPPos: 4 uses up "ab" and its end, then one character, and stops at 1 in
// the second paragraph. A number past the end of the text gives a place without a paragraph.
TextPlace EditorText::GetLogParPos(int logicalPosition) {
  TextPlace place{FirstPar(), 0};
  while (place && logicalPosition > 0) {
    if (place.pos < place.par->CharCount()) {
      // An object that takes no room is stepped over without using up any of the count.
      logicalPosition -= TakesRoom(*place.par, place.pos++);
    } else {
      --logicalPosition;
      place = {place.par->Next(), 0};
    }
  }
  return place;
}

int EditorText::CPLogicalParagraphEnd() {
  const TParagraph* par = ActiveParagraph();
  if (!par) return 0;
  while (const TParagraph* next = par->Next()) {
    const bool startsAnother = par->CharCount() == 0 && next->IsSpace(0) && next->IsSpace(1);
    par = next;
    if (startsAnother) break;
  }
  return ActiveText()->GetPosition(par, par->CharCount());
}

// ---- Lines ----

int EditorText::CPLineNr() {
  UpdateLayout();
  const TextPlace place = TextCursor()->Place();
  if (!place) return 0;
  int line = place.par->LineOfPos(place.pos);
  for (const TParagraph* par = place.par->Prev(); par; par = par->Prev()) line += par->LineCount();
  return line;
}

void EditorText::SetCPLineNr(int line) {
  if (line <= 0) return SetCPPosition(0);
  if (!CheckHasBody()) return;
  UpdateLayout();
  TParagraph* par = TextCursor()->FirstPar();
  for (; line >= par->LineCount() && par->Next(); par = par->Next()) line -= par->LineCount();
  TextCursor()->MoveTo(par, line < par->LineCount() ? par->LineOffset(line) : par->CharCount());
}

int EditorText::CPLineNrLog() {
  UpdateLayout();
  const TParagraph* par = TextCursor()->ActiveParagraph();
  return par ? par->LineStartNr() + TextCursor()->ActiveLine() : 0;
}

// The logical line less that of the first text line on the page: 40 on a page that begins with 30
// gives 10. Where the page has no text line, the logical number itself is returned.
int EditorText::CPPageLineNr() {
  const TQXVirtPage* page = Memo()->GetPaintPage(CPPage());
  const int first = page ? page->FindFirstTextLine() : -1;
  if (first < 0) return CPLineNrLog();
  const TQXVirtPageImageLineRef& line = page->Lines()[first];
  return CPLineNrLog() - (line.par->LineStartNr() + line.lineNr);
}

int EditorText::CPColNr() {
  UpdateLayout();
  return TextCursor()->CursorPos();
}

void EditorText::SetCPColNr(int column) {
  UpdateLayout();
  TextCursor()->SetCursorPos(column);
}

bool EditorText::CPMoveDownLine() {
  UpdateLayout();
  return TextCursor()->MoveDownLine();
}

bool EditorText::CPMoveUpLine() {
  UpdateLayout();
  return TextCursor()->MoveUpLine();
}

// ---- Pages ----

int EditorText::CPPage() {
  UpdateLayout();
  const TextPlace place = TextCursor()->Place();
  if (!place) return -1;
  const int page = Memo()->GetPageWithParEx(place.par, place.pos).paintPage;
  // Without a paint page for this place, the page noted in the paragraph's own layout has to do.
  return page >= 0 ? page : place.par->layout.pageNr;
}

void EditorText::SetCPPage(int page) {
  UpdateLayout();
  Memo()->SetTopOffset(Memo()->GetPaintPageTop(page));
  // The window scrolls in any case, but the cursor stays where it is when no paragraph starts the
  // page.
  if (const TextPlace start = Memo()->GetFirstParOnPage(page))
    TextCursor()->MoveTo(start, {.updateScreen = false});
  Invalidate();
}

int EditorText::CPPagenrAsDisplayed() {
  const int page = CPPage();
  if (page < 0) return page;
  const TQXRTFEnginePaintPages* shown = Memo()->PaintPage(page);
  // rtfPageNr counts from 1, GetAPage from 0.
  const TQXVirtPage* formatted = shown ? BodyText()->GetAPage(shown->rtfPageNr - 1) : nullptr;
  return formatted ? formatted->PageNr() : page + 1;
}

void EditorText::GotoBody(bool lastLine) {
  // Asked before the text is switched, while the cursor still tells which page the user is on.
  const int page = CPPage();
  SetActiveText(BodyText());
  if (!CheckHasBody() || page < 0) return;
  UpdateLayout();
  TextPlace place = lastLine ? Memo()->GetLastParOnPage(page) : TextPlace{};
  // Also the way out when the page has no last paragraph to offer.
  if (!place) place = Memo()->GetFirstParOnPage(page);
  if (place) TextCursor()->MoveTo(place, {.updateScreen = false});
}

// Finds the countOfChar-th character that is no object and gives the position in front of it: 2 in
// "abc" gives 1. Objects and paragraph ends move the position on but use up none of the count.
int EditorText::ConvertToCPPosition(int countOfChar, int countForCR) const {
  int position = 0;
  for (const TParagraph* par = FirstParOf(ActiveText()); par && countOfChar > 0; par = par->Next()) {
    for (int pos = 0; pos < par->CharCount(); ++pos, ++position)
      if (!par->IsCharObject(pos) && --countOfChar == 0) return position;
    position += countForCR;
  }
  return position;
}

}  // namespace vexa
