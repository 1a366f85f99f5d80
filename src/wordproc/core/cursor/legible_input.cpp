/*
 * Makes a paragraph readable before something is put in at the caret. The cursor overload first
 * adapts the typing attributes when the paragraph is empty, since there are no characters yet to
 * take a look from, and then hands the paragraph to the other overload. That one adjusts the
 * paragraph itself and, where it is hidden as a whole, moves the hiding to its words.
 */
#include "wordproc/core/cursor/legible_input.h"

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/habits.h"
#include "wordproc/core/paragraph/legible.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/text_paragraph.h"

namespace vexa {
namespace {

// A file does, while a host may hide a paragraph as a whole that shows its words again later.
bool HidesItsWords(const TParagraph& par) {
  // For an empty paragraph this is the whole answer. Otherwise one character that is neither
  // hidden nor an object without room makes it false.
  bool hidden = EndsHidden(par);
  for (int pos = 0; pos < par.CharCount(); ++pos)
    if (par.IsCharStyle(pos, {afsHidden}))
      hidden = true;
    else if (!TakesNoRoom(par.GetObjectRef(pos)))
      return false;
  return hidden;
}

void TypeLegibly(TQXRTFDataCursor& cursor, const TParagraph& par) {
  TQXRTFDataCollectionBase& document = *par.Document();
  const TQXCharAttr look = document.DefaultAttr()->CA(), legible = Legible(look, par);
  const auto& typing = document.state.typingAttr;
  const int colour = look.Value(attr::CharColor);
  // The document's default changes only if its colour is still that of the typing attributes and
  // the legible look needs another one.
  if (cursor.TypesLikeText())
    cursor.TypeLike(legible);
  else if (typing && typing->ofText.Value(attr::CharColor) == colour &&
           legible.Value(attr::CharColor) != colour)
    document.DefaultAttr()->SetCA(legible);
}

}  // namespace

void LetBeSeen(TQXRTFDataCursor& cursor) {
  TParagraph* par = cursor.ActiveParagraph();
  if (!par) return;
  if (par->CharCount() == 0) TypeLegibly(cursor, *par);
  LetBeSeen(*par);
}

void LetBeSeen(TParagraph& par) {
  const TQXRTFDataCollectionBase* document = par.Document();
  if (!document || document->Cursor()->switches.noManualChange) return;
  PutOnPaper(par);
  if (!par.Has(paprHidden) || document->DefaultAttr()->CA().StylesOn().Has(afsHidden) || !HidesItsWords(par))
    return;
  // Saved before the change, as undo needs the old state.
  paragraph_tools::SaveUndo(par, qxuReplaceParTotal, qxutInput);
  HideOnlyWords(par);
  // An empty paragraph has no last character to take the attributes from.
  if (const int count = par.CharCount()) par.SetLoadedCharAttr(CharAttrIndex(par.CharAttr(count - 1)));
  par.MarkStale();
}

}  // namespace vexa
