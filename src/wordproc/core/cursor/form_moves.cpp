// In a form, where only edit fields can be changed, a caret that leaves one goes on to the next.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"

namespace vexa {

namespace {

// The opening object of the nearest edit field after the place, or before it.
TQXTextObj* NeighbourEditField(TextPlace place, bool back) {
  while (TQXRTFDataCursor::CPMoveStep(back, place)) {
    if (!place.par->HasObjects()) place.pos = back ? 0 : place.par->CharCount();
    TQXTextObj* object = ObjectAt(place);
    if (back && IsEndTag(object) && object->ObjType() == qxobjMergeField) object = object->StartTag();
    if (IsEditField(object) && object->IsStartTag()) return object;
  }
  return nullptr;
}

}  // namespace

bool TQXRTFDataCursor::MayChangeFocus(TQXTextObj* from, TQXTextObj* to) {
  if (switches.dontCallOnEditFieldFocus || from == to || !engine_->OnEditFieldFocus) return true;
  bool abort = false;
  if (from) engine_->OnEditFieldFocus(*engine_, from->Name(), false, from, abort);
  if (to && !abort) engine_->OnEditFieldFocus(*engine_, to->Name(), true, to, abort);
  return !abort;
}

// A selection does not reach from one field into another.
bool TQXRTFDataCursor::EnterEditField(TQXTextObj* from, TQXTextObj& to) {
  if (!MayChangeFocus(from, &to)) return false;
  if (selectText_) {
    const TextPlace end = reversed_ ? to.GetEndTag() : TextPlace{};
    HideSelection();
    Anchor(end ? end : PlaceOfObject(&to, 1));
    selectText_ = true;
  }
  if (EngineHas(qxRepaintOnFieldMove)) owner_.BroadcastToEngines(EngineMessage::Repaint);
  return true;
}

// False refuses the move.
bool TQXRTFDataCursor::LeadToEditField(TextPlace& target) {
  TQXTextObj* from = OpenFieldAt(caret_);
  TQXTextObj* to = OpenFieldAt(target);
  // Just behind a field counts as its end.
  if (const TQXTextObj* before = ObjectAt(target, -1); IsEndTag(before) && IsEditField(before->StartTag())) {
    to = before->StartTag();
    --target.pos;
  }
  if (IsEditField(to)) return to == from || EnterEditField(from, *to);
  if (!from) return true;

  const bool back = PlaceIsBefore(target, caret_);
  const TextPlace edge = back ? PlaceOfObject(from) : from->GetEndTag();
  if (!edge) return false;
  TQXTextObj* next = NeighbourEditField(edge, back);
  if (!next) {
    target = back ? PlaceOfObject(from, 1) : edge;
    return target != caret_;
  }
  const TextPlace endOfNext = back ? next->GetEndTag() : TextPlace{};
  target = endOfNext ? endOfNext : PlaceOfObject(next, 1);
  if (!EnterEditField(from, *next)) return false;
  switches.maxPosInLine = back ? 0 : target.pos;
  switches.positionedAtField = true;
  return true;
}

}  // namespace vexa
