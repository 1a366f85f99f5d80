// The writing mode: what the next typed character gets.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/char_changes.h"
#include "wordproc/core/interfaces/merged_attributes.h"
#include "wordproc/core/interfaces/selection_attr.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

// This record belongs to the document, so a change made through it holds for everything that reads
// DefaultAttr. It needs a cursor.
TQXOwnedCharAttrInterface& TQXCurrentWritingmodeAttrInterface::Typing() const {
  return *Cursor()->DataCollection().DefaultAttr();
}

// Nobody says when the caret's paragraph changes, so nothing is kept.
bool TQXCurrentWritingmodeAttrInterface::ReadAttributes(bool /*always*/) const {
  return TQXSelectedTextAttrInterface::ReadAttributes(true);
}

// Character values come from the typing record and the rest from the caret's paragraph. Without a
// paragraph the result is false, though the character part is already filled.
bool TQXCurrentWritingmodeAttrInterface::Gather(MergedAttributes& merged) const {
  const TParagraph* par = Cursor()->ActiveParagraph();
  merged.ca = Typing().CA();
  if (par) merged.AddParagraph(*par);
  return par != nullptr;
}

std::optional<int> TQXCurrentWritingmodeAttrInterface::GetIntValue(int code) const {
  // Higher codes belong to the paragraph. Without one, character values are undefined as well.
  if (code > attr::kLastChar) return AGet(static_cast<uint8_t>(code));
  return Cursor()->ActiveParagraph() ? Typing().GetIntValue(code) : std::nullopt;
}

std::optional<int> TQXCurrentWritingmodeAttrInterface::AGetInherited(uint8_t code) const {
  const MergedAttributes* merged = Merged();
  return merged ? merged->style.AGetInherited(code) : std::nullopt;
}

uint32_t TQXCurrentWritingmodeAttrInterface::CharAttr() const {
  return Typing().CharAttr();
}

// Goes straight to the typing record, past the queue: an open bracket does not delay it, and
// ApplyIt opens no undo step for it.
void TQXCurrentWritingmodeAttrInterface::SetCharAttr(uint32_t word) {
  Typing().SetCharAttr(word);
}

void TQXCurrentWritingmodeAttrInterface::ToggleStyle(int style) {
  if (style >= 0 && style <= afsUserdefined) ToggleCharstyle({static_cast<TOneWrtStyle>(style)});
}

void TQXCurrentWritingmodeAttrInterface::ToggleCharstyle(WrtStyle styles) {
  Typing().ToggleCharstyle(styles);
}

void TQXCurrentWritingmodeAttrInterface::Clear() {
  // The queue goes first, so that no waiting change is played onto the cleared record later.
  TQXSelectedTextAttrInterface::Clear();
  Typing().Clear();
}

void TQXCurrentWritingmodeAttrInterface::ApplyIt(std::span<const TQXTextStyleApplyRec> changes) {
  const ChangeKinds kinds(changes);
  TQXRTFDataCollectionBase& document = Cursor()->DataCollection();
  // Opened before anything is saved, so that the paragraph's part and the typing part are undone
  // together.
  const UndoStep step(document, Cursor()->RecordsUndo());
  const bool allToParagraph = kinds.values && Cursor()->EngineHas(qxAttrChangeOperateOnParAttr);
  // A queue can serve both targets: with a paragraph change and a font size, the paragraph is
  // played here and the size goes on to the typing record. With the engine option both end in the
  // paragraph, and the next line returns.
  if (kinds.paragraphs || kinds.clearsCharacters || allToParagraph) ApplyToParagraph(changes, allToParagraph);
  if (!kinds.values || allToParagraph) return;

  // The document gives an empty paragraph the attributes for typing.
  if (TParagraph* par = Cursor()->ActiveParagraph(); par && par->CharCount() == 0 && Cursor()->RecordsUndo())
    document.UndoBufferSaveTo(par, qxuReplaceParText, qxutChangeAttributes);
  // The changes are played on a copy, and only codes that came out different are set. Going
  // through SetIntValue makes the typing record report them, which SetCA would not; the bracket
  // joins them into one report. A code that the copy has lost is set to -1, which deletes it.
  TQXCharAttr ca = Typing().CA();
  PlayCharChanges(changes, ca, nullptr, document.ANSITextAttr()->CA());
  const AttrUpdate update(Typing());
  for (int code = 1; code <= attr::kLastChar; ++code)
    if (ca.Get(code) != Typing().GetIntValue(code)) Typing().SetIntValue(code, ca.GetDef(code, -1));
}

void TQXCurrentWritingmodeAttrInterface::ApplyToParagraph(std::span<const TQXTextStyleApplyRec> changes,
                                                          bool withCharAttr) {
  TParagraph* par = Cursor()->ActiveParagraph();
  if (!par) return;
  SetReformatNotRequired(false);
  TQXRTFDataCollectionBase& document = Cursor()->DataCollection();
  // The undo copy must include the text whenever its character attributes can change; otherwise
  // the paragraph's attributes are enough.
  const bool reachesText = withCharAttr || ChangeKinds(changes).styleClearsCharacters;
  if (Cursor()->RecordsUndo())
    document.UndoBufferSaveTo(par, reachesText ? qxuReplaceParText : qxuUpdateAttr, qxutChangeAttributes);
  // Must precede the playback, so that the characters' old attributes do not cover the values the
  // paragraph is about to get.
  if (withCharAttr) par->ClearCharAttributes(false);
  par->DoPlayback(changes, withCharAttr);
  par->Include(paprMustInit);
}

}  // namespace vexa
