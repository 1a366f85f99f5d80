// The mouse moves while the left button is down. The document does not change before the release.
#include <cstdlib>

#include "editor/window/mouse.h"
#include "wordproc/core/cursor/text_walk.h"

namespace vexa {

void Mouse::Drag(TQXPoint point) {
  constexpr int kLeastDrag = 2;  // pixels
  const TQXPoint way{point.x - press_.point.x, point.y - press_.point.y};
  if (press_.gesture == Gesture::Undecided &&
      (std::abs(way.x) >= kLeastDrag || std::abs(way.y) >= kLeastDrag))
    DecideGesture(point);
  if (editor_.CalcMousePageAtXY(point) < 0) editor_.CalcMousePageAtXY(point, true);
  switch (press_.gesture) {
    case Gesture::Selecting: return MoveCursorAlong();
    case Gesture::Frame:
      if (press_.handle != qxSizeNone) return frame_.Size(way, press_.handle);
      frame_.Move(way);
      // An object that stands in the text will go to where the cursor is.
      if (const TQXTextObj* object = ObjectUnderMouse(); object && object->PositionMode() == qxotChar)
        MoveCursorAlong();
      return;
    case Gesture::Border:
      if (!editor_.MouseSizePar() || point.x < press_.minX || point.x > press_.maxX) return;
      if (tableZone_.HasAny({qxLineLeft, qxLineRight})) return editor_.FrameLine(qxVertFrameLine, point.x);
      return editor_.FrameLine(qxHorzFrameLine, point.y);
    default: return;
  }
}

// By what was pressed on: a quick mouse has left that behind by now.
void Mouse::DecideGesture(TQXPoint point) {
  const TQXTextObj* pressed = ObjectUnderMouse();
  PositionHit hit = HitAt(press_.point);
  TQXTextObj* object = ObjectUnderMouse() = hit.textObject == pressed ? hit.textObject : nullptr;
  if (IQXEditLinkCheck* link = editor_.GetEditLink(); link && hit.found)
    hit.found = link->CheckChange(editor_, Cursor().ActiveParagraph(), Cursor().ActivePosInPar());
  if (DragField(hit, point)) return;

  if (object && Has(qxObjectMoving) && !object->Has(qxobjLockedPos)) {
    if (const std::optional<TQXRect> rect = RectOf(*object)) {
      frame_.Start(*object, *rect);
      press_.gesture = Gesture::Frame;
      return window_.SetScreenCursorShape(kPointerMultiDrag);
    }
  }
  if (Has(qxDisableSelection) || press_.onImage) return;
  const TQXSelectionContents contents = Cursor().SelectionContents();
  const bool draggable = hit.found && Cursor().IsTextSelected(hit.place.par, hit.place.pos) &&
                         (!contents.Has(qxSelTableCells) || contents.Has(qxSelCompleteTable));
  if (!SelectionIsFresh() && StartDragAndDrop(draggable, point)) return;
  editor_.HideSelection();
  Cursor().SetSelectText(true);
  press_.gesture = Gesture::Selecting;
}

// Where fields show their names, each is dragged as a whole. True for a press on one.
bool Mouse::DragField(const PositionHit& hit, TQXPoint point) {
  const TQXTextObj* half = hit.found ? ObjectAt(hit.place) : nullptr;
  if (!half || half->ObjType() != qxobjMergeField || !editor_.ShowMergeFieldNames() ||
      Has(qxDisableDragDropInShowFieldsMode))
    return false;
  if (!Cursor().IsTextSelected(hit.place.par, hit.place.pos)) {
    if (!editor_.CodeSelectText(half, true)) return false;
    Cursor().SetHasFieldSelection(true);
  }
  StartDragAndDrop(true, point);
  return true;
}

bool Mouse::StartDragAndDrop(bool allow, TQXPoint point) {
  editor_.DoQueryDrag(allow, point);
  if (!allow) return false;
  Cursor().SetLockSelection(true);
  engine_.pointer.mouseDown = false;
  press_.gesture = Gesture::DragAndDrop;
  Fire(events_.OnStartDrag);
  window_.BeginDrag();
  return true;
}

void Mouse::MoveCursorAlong() {
  const MousePlace& place = editor_.mousePlace;
  // A handle hides the text under it.
  if (!place.twips || engine_.GetRTFPositionAtXY(place.twips, true).sizerElement != qxSizeNone) return;
  const bool placed = editor_.CPMoveTo(place.twips, editor_.BodyIsActiveAndRestricted());
  // A selection that runs up into the margin takes the whole of its line.
  if (const auto [par, pos] = Cursor().BlockE();
      !placed && par && place.marginArea == qxTopMargin && Cursor().BlockReverse())
    Cursor().MoveTo(par, par->LineOffset(par->LineOfPos(pos)));
  if (Cursor().SelectText()) selectionTime_ = window_.Ticks();
}

// The handles for fingers hang below their text.
void Mouse::DragMarker(TQXDynamicObject& marker, TQXPoint point) {
  constexpr int kTextAbovePointer = 10;  // pixels
  editor_.CalcMousePageAtXY({point.x, point.y - kTextAbovePointer}, true);
  const TextPlace to = engine_.GetRTFPositionAtXY(editor_.mousePlace.twips, true).place;
  const TextPlace anchor = Cursor().BlockS(), reach = Cursor().BlockE();
  if (!to || to.par->RTFData() != Cursor().RTFData()) return;
  if (marker.objType == qxObjCPPos) {
    Cursor().MoveTo(to);
  } else if ((marker.objType == qxObjSelStart || marker.objType == qxObjSelEnd) && anchor && reach) {
    const TextSpan ends = marker.objType == qxObjSelStart ? TextSpan{to, reach} : TextSpan{anchor, to};
    Cursor().SelectFromHere(ends.start.par, ends.start.pos);
    Cursor().SelectToHere(ends.end.par, ends.end.pos);
  } else {
    return;
  }
  engine_.Repaint();
}

}  // namespace vexa
