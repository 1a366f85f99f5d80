// Text, paragraphs, objects and sections that a program puts in at the cursor.
#include <algorithm>

#include "editor/editor.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

// Puts text, paragraphs, objects and sections into the active text at the cursor, and deletes
// characters there. The public calls check for a body, change the document through the cursor,
// Memo() or the paragraphs, and then ask for a layout, mostly a delayed one. Where qxActivateUndo
// is set, the old state is recorded beside the change, and calls made of several changes hold them
// together in one UndoStep. Text is cut into runs of plain characters and single keys, because
// keys such as return take another way into the engine.
void EditorText::InputStringW(std::u16string_view text) {
  constexpr std::u16string_view kKeys = u"\r\f\t\b\x7F";
  // One layout follows a longer text, and a program's run of keys that nobody looks at: each of them may
  // reach to the last page.
  constexpr int kMostUnreadLayouts = 4;
  // Only a single character has its layout mended at once; "ab" already waits for the delayed one.
  // A dynamic editor stops mending when four layouts are unread.
  const bool mendLayout = text.size() == 1 && (!IsDynamic() || unreadLayouts_ < kMostUnreadLayouts);
  if (!CheckHasBody()) return;
  TextCursor()->TypeLikeSelection();
  // The return key leaves a table from its last cell. Lines of one text stay together.
  std::u16string lines;
  if (const TParagraph* par = ActiveParagraph(); par && par->Cell() && text.find(u'\r') != text.npos) {
    // A line feed right after a return is dropped, so "a\r\nb" goes in as "a\rb". A line feed on
    // its own stays.
    for (size_t i = 0; i < text.size(); ++i)
      if (text[i] != u'\n' || i == 0 || text[i - 1] != u'\r') lines += text[i];
    Memo()->InputString(lines, mendLayout);
    return DelayedReformat(false);
  }
  // The body runs once even for an empty text, which is handed on as an empty run. "ab\r\ncd"
  // takes three rounds: "ab", the return, "cd".
  do {
    const size_t run = std::min(text.find_first_of(kKeys), text.size());
    if (run > 0 || text.empty()) {
      Memo()->InsertWideString(text.substr(0, run), mendLayout);
      text.remove_prefix(run);
    } else {
      Memo()->InputString(text.substr(0, 1), mendLayout);
      // Return and line feed together count as one key: one "\r" was sent, and both characters are
      // taken off here.
      text.remove_prefix(text.starts_with(u"\r\n") ? 2 : 1);
    }
  } while (!text.empty());
  // With the layout already mended, only the attributes and the cursor have to be brought up to
  // date.
  if (!mendLayout || Memo()->typing.needFullReformat) return DelayedReformat(false);
  StartUpdate(QXUPD_ATTRIBUTES);
  ShowCursor();
}

void EditorText::InputStringInt(int value) {
  InputStringW(IntToStr16(value));
}

// Gives back the paragraph that the caller is to fill and leaves the cursor alone; InputParagraph
// moves it. An empty text gets a paragraph at its end, a place in a table gets one behind the
// table, and any other place is split.
TParagraph* EditorText::NewParagraphAtCursor() {
  if (IsEmpty() || !CheckHasBody()) {
    TParagraph* par = CheckActiveText(true)->AppendNewPar();
    // The very first paragraph of a text is not recorded, as there is none before it.
    if (Has(qxActivateUndo) && par->PrevPar()) RTFData()->UndoBufferSaveTo(par, qxuDeletePar, qxutInput);
    return par;
  }
  const TextPlace place = TextCursor()->Place();
  if (place.par->IsTable()) {
    TParagraph* table = place.par->ParagraphType() == qxIsTable ? place.par : place.par->ParentTable();
    if (!table) table = place.par;
    TParagraph* behind = table->SetNextPar(TParagraph::Create(table->RTFData()));
    if (Has(qxActivateUndo)) RTFData()->UndoBufferSaveTo(behind, qxuDeletePar, qxutInput);
    return behind;
  }
  // Asked before the split, which changes the character count of this paragraph.
  const bool inside = place.pos < place.par->CharCount();
  const bool withUndo = Has(qxActivateUndo);
  TParagraph* second = place.par->SplitAt(place.pos, withUndo);
  if (inside) {
    // In the middle of text a second split at 0 keeps an empty paragraph between the halves:
    // "abcd" at 2 becomes "ab", an empty one and "cd". At the end of a paragraph one split is
    // enough.
    second->SplitAt(0, withUndo);
    second->SetHidden(false);
  }
  return second;
}

// Gives back the last paragraph made, or null when count is zero or less.
TParagraph* EditorText::InputParagraph(int count) {
  TParagraph* par = nullptr;
  {
    const UndoStep step(*RTFData(), Has(qxActivateUndo));
    for (; count > 0; --count) {
      // Read before the cursor moves, since ActiveParagraph() is the new paragraph afterwards.
      const Colour ground = ActiveParagraph() ? GroundOf(*ActiveParagraph()) : kNoColour;
      par = NewParagraphAtCursor();
      par->Include(paprMustInit);
      CheckHasBody();
      TextCursor()->MoveTo(par, 0);
      TextCursor()->LeaveGround(ground);
    }
  }
  DelayedReformat(false);
  return par;
}

TQXTextObj* EditorText::InputNewObject(TQXTextObjType type, ObjectHalf half, uint32_t charAttr) {
  if (!CheckHasBody()) return nullptr;
  TextCursor()->TypeLikeSelection();
  TQXRTFDataCursor& cursor = *TextCursor();
  const TextPlace place = cursor.Place();
  // Recorded before the insertion, so that the record holds the paragraph without the object.
  if (Has(qxActivateUndo)) RTFData()->UndoBufferSaveTo(place.par, qxuReplaceParTotal, qxutInput, place.pos);
  TQXTextObj* object = place.par->InsertNewObject(place.pos, type, half, charAttr);
  if (Inserting()) cursor.SetActivePosInPar(place.pos + 1);
  DelayedReformat(false);
  return object;
}

// Takes ownership: when one of the checks refuses, the object is destroyed on return.
TQXTextObj* EditorText::InputObject(std::unique_ptr<TQXObject> object) {
  if (!object || !Changing() || !CheckHasBody()) return nullptr;
  TQXTextObj* inserted = TextObjects()->Insert(std::move(object));
  DelayedReformat(false);
  return inserted;
}

TQXRTFSectionProps* EditorText::InputSection(TQXRTFSectionPropsSelect select, TQXInputSectionMode mode) {
  if (!CheckHasBody() || !Changing()) return nullptr;
  TParagraph* par = TextCursor()->ActiveParagraph();
  const bool withUndo = !mode.Has(qxWithoutUNDO) && Has(qxActivateUndo);
  TQXRTFSectionProps* section = nullptr;
  {
    const UndoStep step(*RTFData(), withUndo);
    if (mode.Has(qxCreateParAtStartOfText) && !par->Prev()) {
      // The new paragraph goes in front and par stays the same, so the section still starts at par
      // and the text now has a paragraph before it.
      TParagraph* first = par->SetPrevPar(TParagraph::Create(par->RTFData()));
      if (withUndo) RTFData()->UndoBufferSaveTo(first, qxuDeletePar, qxutAny);
    }
    if (mode.Has(qxStartNewPage)) {
      if (withUndo) RTFData()->UndoBufferSaveTo(par, qxuUpdatePROP, qxutAny);
      par->IncludeProp(paprNewPage);
    }
    section = par->StartNewSection(withUndo);
    if (section) section->SetSelect(select);
  }
  // A dynamic editor lays out when somebody asks for pages, so that many sections cost one layout.
  if (IsDynamic())
    DelayedReformat(false);
  else
    ReformatAll({}, true);
  return section;
}

void EditorText::DeleteChar(int count) {
  if (count <= 0 || Readonly() || !CheckHasBody()) return;
  bool needFullReformat = false;
  {
    // All deletions of one call share a step, which ends before the layout is asked for.
    const UndoStep step(*RTFData(), Has(qxActivateUndo));
    for (; count > 0; --count) Memo()->DeleteOne(needFullReformat);
  }
  DelayedReformat(false);
}

}  // namespace vexa
