// Counting paragraphs, lines and words, and going through all characters.
#include "editor/editor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {
namespace {

template <class Measure>
int SumOverText(EditorCommands& editor, int ofNoText, Measure measure) {
  const TQXRTFDataBlock* block =
      editor.DisplayedText() ? editor.DisplayedText() : editor.RTFData()->FindBody();
  if (!block || block->Empty()) return ofNoText;
  int sum = 0;
  for (const TParagraph* par = block->_FirstPar(); par; par = par->Next())
    if (!par->IsTable() && !IsReportBand(par)) sum += measure(*par);
  return sum;
}

int WordsOf(const TParagraph& par) {
  int words = 0;
  bool inWord = false;
  for (const char16_t c : par.CharItem()) {
    const bool isLetter = c > u' ' && c != u'.' && c != u',' && c != u'!' && c != u'?';
    if (isLetter && !inWord) ++words;
    inWord = isLetter;
  }
  return words;
}

bool DeleteEnumerated(TParagraph& par, int pos) {
  const BlockRecording recording(par.RTFData(), par.Document()->Cursor()->RecordsUndo());
  if (!par.DeleteChar(pos)) return false;
  par.MarkStale();
  par.Document()->NeedReformat();
  return true;
}

void EnumParagraph(TParagraph& par, const TQXEnumTextCallback& callback, TQXEnumTextModes mode,
                   bool mayDelete, bool& abort) {
  bool deleteIt = false;
  if (par.CharCount() == 0 && mode.Has(qxAlsoReportEmptyParagraphs))
    return callback(par, -1, nullptr, deleteIt, abort);
  for (int pos = 0; pos < par.CharCount() && !abort; deleteIt = false) {
    TQXTextObj* object = par.GetObjectRef(pos);
    if (!mode.Has(object ? qxSkipTextObjects : qxSkipText)) callback(par, pos, object, deleteIt, abort);
    if (!deleteIt || !mayDelete || !DeleteEnumerated(par, pos)) ++pos;
  }
}

}  // namespace

int EditorCommands::CountParagraphs() {
  return SumOverText(*this, 1, [](const TParagraph&) { return 1; });
}

int EditorCommands::CountLines() {
  UpdateLayout();
  return SumOverText(*this, 1, [](const TParagraph& par) { return par.LineCount(); });
}

int EditorCommands::CountWords() {
  return SumOverText(*this, 0, WordsOf);
}

int EditorCommands::CountPages() {
  UpdateLayout();
  return std::max(Memo()->PaintPageCount(), 1);
}

void EditorCommands::EnumText(const TQXEnumTextCallback& callback, TQXEnumTextModes mode, bool allTexts) {
  if (!callback) return;
  const UndoStep step(*RTFData(), TextCursor()->RecordsUndo());
  bool abort = false;
  const auto enumerate = [&](const TQXRTFDataBlock& block) {
    for (TParagraph* par = block._FirstPar(); par && !abort; par = par->Next())
      EnumParagraph(*par, callback, mode, !Readonly(), abort);
  };
  if (!allTexts) return enumerate(*BodyText());
  for (int i = RTFData()->Count(); i-- > 0;)
    if (i < RTFData()->Count()) enumerate(*RTFData()->Items(i));
}

}  // namespace vexa
