#include "wordproc/engine/merge/paragraph_cuts.h"

#include "wordproc/core/attributes/values.h"
#include "wordproc/core/basics/border_types.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/text_block.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

constexpr int kPiece = 20'000, kManyObjects = 2'000;

// The first place from there on that lies in no field.
int PlaceToCut(TParagraph& par, int from) {
  int openFields = 0;
  for (int pos = 0; pos < par.CharCount(); ++pos) {
    if (pos >= from && openFields == 0 && !SplitsCharacter({&par, pos})) return pos;
    const TQXTextObj* object = par.GetObjectRef(pos);
    if (object && object->ObjType() == qxobjMergeField)
      openFields += object->IsStartTag() ? 1 : object->IsEndTag() ? -1 : 0;
  }
  return par.CharCount();
}

}  // namespace

void ParagraphCuts::CutBehind(TextPlace field) {
  TParagraph& par = *field.par;
  const bool isLong = par.CharCount() - field.pos > 2 * kPiece && par.ObjectSlotCount() > kManyObjects;
  // Undo would keep a copy of all that follows each cut.
  if (!isLong || par.RTFData()->ActivateUNDO() || par.AGetDefInherited(attr::ParFlags, 0) & kNoJoining)
    return;
  const int pos = PlaceToCut(par, field.pos + kPiece);
  if (pos < par.CharCount()) cuts_.emplace_back(cursor_, par, *par.SplitAt(pos));
}

void ParagraphCuts::Join() {
  for (const Cut& cut : cuts_) {
    TParagraph *first = cut.end.Place().par, *second = cut.start.Place().par;
    if (!first || !second || second->Prev() != first) continue;  // a handler has changed the text
    const bool endsFrame = second->AGetDef(attr::BorderFlags, 0) & kLastOfBorderRun;
    first->DeleteParagraphEnd();
    if (endsFrame) first->ASetAdd(attr::BorderFlags, kLastOfBorderRun);
  }
}

}  // namespace vexa
