// Appending copies of the paragraphs that another editor displays.
#include "editor/editor.h"
#include "wordproc/core/document/insertion_undo.h"

namespace vexa {

TQXRTFSectionProps* EditorText::AppendAsSection(EditorText& source, TQXAppendAsSectionOptions options) {
  return RTFData()->AppendAsSection(*source.RTFData(), options);
}

// Throws before anything is touched when both editors are the same object. A false result tells
// the caller to leave without appending.
bool EditorText::MayAppendFrom(EditorText* source) {
  if (source == this) throw Error("Cannot use FastAppendText with same Object!");
  SaveChanging();
  if (!source || !source->ActiveText() || !CheckHasBody()) return false;
  return true;
}

// Both editors may show one text, so the last paragraph to copy is fixed before the first copy is made.
void EditorText::AppendCopies(EditorText& source, const std::function<bool(const TParagraph&)>& wanted,
                              const std::function<void(TParagraph& copy)>& finish) {
  const TParagraph* last = source.LastPar();
  TQXRTFDataBlock& text = *ActiveText();
  TParagraph* par = source.FirstPar();
  for (bool done = !par; !done;) {
    // Noted before the copy, so that the last paragraph is still copied and the loop ends behind
    // it.
    done = par == last;
    if (wanted && !wanted(*par)) {
      par = par->NextPar();
      continue;
    }
    // AppendParCopy takes the pointer by reference and moves it on to the next source paragraph,
    // which is why only the skipping branch above calls NextPar.
    TParagraph* copy = text.AppendParCopy(par);
    if (finish) finish(*copy);
  }
}

void EditorText::FinishAppend() {
  // Goes to the last paragraph of the top level and puts the cursor behind its last character. The
  // active text must have a paragraph by now.
  TParagraph* last = ActiveText()->FirstPar()->LastSibling();
  TextCursor()->SetPlace({last, last->CharCount()});
  DelayedReformat(false);
}

bool EditorText::AppendRowsToLastTable(const TParagraph& table) {
  TParagraph* target = ActiveText()->LastPar();
  // An empty paragraph behind the table does not prevent joining: one without objects and visible
  // text is stepped over, if something stands before it.
  if (target && target->ParagraphType() != qxIsTable && !target->HasObjects() && !target->IsNonSpace() &&
      target->PrevPar())
    target = target->PrevPar();
  if (!target || target->ParagraphType() != qxIsTable) return false;
  const InsertionUndo undo(*target);
  const TParagraph* row = table.ChildPar();
  // The rows are counted before the first is added. If both editors show one text, the source
  // table can be the target itself, and a walk to its end would keep meeting its own copies.
  for (int rows = table.ChildrenCount(); rows > 0; --rows, row = row->NextPar())
    target->AppendChildren(row->CreateCopy(ActiveText()));
  return true;
}

TQXRTFSectionProps* EditorText::FastAppendText(EditorText* source, bool asNewSection,
                                               TQXFastAppendTextMode mode) {
  if (!MayAppendFrom(source)) return nullptr;
  const TParagraph* first = source->FirstPar();
  if (!first) return nullptr;
  // The mark is set on the source's paragraph before anything is copied.
  if (mode.Has(qxReuseLastPar)) source->LastPar()->Include(paprCanRemoveInAppend);
  if (mode.Has(qxCombineTableIfPossible) && first->ParagraphType() == qxIsTable &&
      AppendRowsToLastTable(*first)) {
    FinishAppend();
    // No section is made on this way, so the result is nullptr, just as when nothing could be
    // appended.
    return nullptr;
  }

  const JoinedText joined =
      RTFData()->AppendText(*source->ActiveText(), *ActiveText(),
                            {.onNewPage = mode.Has(qxCreateNewPage),
                             .newSection = asNewSection,
                             .lists = mode.Has(qxCreateNewPage) || asNewSection ? ListsOfJoinedText::StartNew
                                                                                : ListsOfJoinedText::GoOn});
  FinishAppend();
  return joined.section;
}

void EditorText::FastAppendTextParID(EditorText* source, int id, bool protect) {
  if (!MayAppendFrom(source)) return;
  const AppendUndo undo(*ActiveText());
  // An empty filter means that each paragraph is copied. The callback then marks the copy with its
  // children and leaves the source's paragraphs as they are.
  AppendCopies(*source, {}, [&](TParagraph& copy) {
    copy.ASetRecursive(attr::ParID, id);
    if (protect)
      copy.ASetRecursive(attr::ParProtected, 1);
    else
      copy.ADelRecursive(attr::ParProtected);
  });
  FinishAppend();
}

void EditorText::FastAppendTextWithParID(EditorText* source, int id) {
  if (!MayAppendFrom(source)) return;
  const AppendUndo undo(*ActiveText());
  // AGet gives an optional, so a paragraph without the mark does not match, not even for an id of
  // 0.
  AppendCopies(*source, [id](const TParagraph& par) { return par.AGet(attr::ParID) == id; }, {});
  FinishAppend();
}

bool EditorText::FastAppendActiveLine(EditorText* source) {
  SaveChanging();
  if (!source || !source->ActiveText() || !CheckHasBody()) return false;
  if (TParagraph* par = source->ActiveParagraph()) {
    const AppendUndo undo(*ActiveText());
    ActiveText()->AppendParCopy(par);
    // The copying has moved par on to the next paragraph. Behind the last one it is null, and the
    // source's cursor stays where it was.
    if (par) source->SetActiveParagraph(par);
    if (!IsDynamic()) ReformatAll();
  }
  FinishAppend();
  return true;
}

}  // namespace vexa
