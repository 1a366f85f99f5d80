#include "wordproc/engine/merge/paragraph_cuts.h"

#include <algorithm>

#include "wordproc/core/attributes/values.h"
#include "wordproc/core/basics/border_types.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/text_block.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

constexpr int kManyObjects = 2'000, kObjectsOfPiece = 500, kPiece = 20'000;

// Each of the fields moves all that stands behind it.
bool IsLong(const TParagraph& par) {
  return int64_t{par.ObjectSlotCount()} * std::max(par.CharCount(), kPiece) > int64_t{kManyObjects} * kPiece;
}

// The places behind the field that lie in no field, and have enough text or objects between them.
std::vector<int> PlacesToCut(const TextPlace& field) {
  const TParagraph& par = *field.par;
  std::vector<int> places;
  int openFields = 0, objects = 0, pieceEnd = field.pos + kPiece;
  for (int pos = 0; pos < par.CharCount(); ++pos) {
    if ((pos >= pieceEnd || objects >= kObjectsOfPiece) && openFields == 0 &&
        !SplitsCharacter({field.par, pos})) {
      places.push_back(pos);
      pieceEnd = pos + kPiece;
      objects = 0;
    }
    const TQXTextObj* object = par.GetObjectRef(pos);
    if (object && pos >= field.pos) ++objects;
    if (object && object->ObjType() == qxobjMergeField)
      openFields = std::max(openFields + (object->IsStartTag() ? 1 : object->IsEndTag() ? -1 : 0), 0);
  }
  return places;
}

}  // namespace

void ParagraphCuts::CutBehind(const TextPlace& field) {
  TParagraph& par = *field.par;
  // Undo would keep a copy of all that follows each cut.
  if (!IsLong(par) || par.CharCount() - field.pos <= kObjectsOfPiece || par.RTFData()->ActivateUNDO() ||
      par.AGetDefInherited(attr::ParFlags, 0) & kNoJoining)
    return;
  // The last one first, so that each moves its own piece only.
  const std::vector<int> places = PlacesToCut(field);
  auto next = cuts_.end();
  for (auto pos = places.rbegin(); pos != places.rend(); ++pos)
    next = cuts_.emplace(next, cursor_, par, *par.SplitAt(*pos));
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
