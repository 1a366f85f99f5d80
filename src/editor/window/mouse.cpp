// What press, move and release share.
#include "editor/window/mouse.h"

#include "platform/runtime/numbers.h"
#include "wordproc/core/pages/page.h"

namespace vexa {
namespace {

// The number by which controls in the text know a message of the mouse.
int MouseMessageNumber(const MouseEvent& event, TQXCustomParagraphObjMouseMessages kind) {
  // Follows the Windows numbering: button 0 gives 513 for a press, 514 for a release and 515 for a
  // double click, and button 1 starts at 516. A release is tested before a double click, so it
  // keeps its own number when both apply.
  constexpr int kMove = 512, kMessagesOfButton = 3;
  if (kind.Empty()) return kMove;
  const int step = kind.Has(wmevMouseUp) ? 2 : event.shift.Has(ssDouble) ? 3 : 1;
  return kMove + event.button * kMessagesOfButton + step;
}

}  // namespace

// Besides its answer, this updates the shared state that the other methods read: the place under
// the mouse, the object there, and whether a paragraph was found.
PositionHit Mouse::HitAt(TQXPoint point, TQXRTFPositionAtXYModes modes) {
  editor_.CalcMousePageAtXY(point);
  const PagePoint at = editor_.mousePlace.twips;
  // Off the pages there is no place in twips, and the raw point of the window is used.
  const PositionHit hit = engine_.GetRTFPositionAtXY(at ? at : PagePoint{.point = point}, true, modes);
  ObjectUnderMouse() = hit.textObject;
  editor_.mousePlace.noParFound = !hit.place;
  return hit;
}

// Undo takes paragraphs out of the text and keeps them alive.
TParagraph* Mouse::Living(TParagraph* par) const {
  // The pointer is compared with the text's own paragraphs, so one that undo has taken out comes
  // back as null.
  return par && editor_.RTFData()->VerifyPar(par) ? par : nullptr;
}

std::optional<TQXRect> Mouse::RectOf(TQXTextObj& object) const {
  return engine_.ObjectWindowRect(object, editor_.mousePlace.twips.paintPage);
}

bool Mouse::InPlaceEditorTakes(const MouseEvent& event, TQXCustomParagraphObjMouseMessages kind) {
  const TQXPopupParagraphObjRect* found = engine_.GetPopupParagraphObj(event.point);
  if (!found) return false;
  TQXPopupParagraphObjRect area = *found;
  const int x = event.point.x - area.scRect.left, y = event.point.y - area.scRect.top;
  const int message = MouseMessageNumber(event, kind);
  // While the button is down, or if the control does not know the message, its MouseEvent decides
  // whether the event is taken. Otherwise Perform delivers the message and it counts as taken.
  if (engine_.pointer.mouseDown || !area.paragraphObj->HandleMessage(message))
    return area.paragraphObj->MouseEvent(&engine_, x, y, kind);
  // y fills the upper 16 bits and x the lower: x 5 and y 2 give 131077. The casts to 16 bits keep
  // a negative x from spilling into y.
  const uint32_t packedPoint = uint32_t{static_cast<uint16_t>(y)} << 16 | static_cast<uint16_t>(x);
  area.paragraphObj->Perform(&editor_, &engine_, area, message, event.shift.ToBits(), packedPoint);
  return true;
}

// The caller names the handler by a pointer to member. Without an object, a class or a handler the
// answer stays false, and the event is free for others.
bool Mouse::ObjectClassTakes(const MouseEvent& event,
                             TQXTextObjectClassEventMouse TQXTextObjectClass::*handler) {
  TQXTextObj* object = ObjectUnderMouse();
  const TQXTextObjectClass* kind = object && engine_.textObjectClasses
                                       ? engine_.textObjectClasses->Find(&editor_, &engine_, *object)
                                       : nullptr;
  bool handled = false;
  if (kind)
    Fire(kind->*handler, TextObjectClassCall{&editor_, &engine_, *kind, *object}, event.point.x,
         event.point.y, event.button, handled);
  return handled;
}

// The event is taken by value, so shifting its point does not affect the caller's.
void Mouse::FireObjectEvent(const TTextObjectMouseEvent& handler, MouseEvent event) {
  TQXTextObj* object = ObjectUnderMouse();
  if (!object || !handler) return;
  if (const std::optional<TQXRect> rect = RectOf(*object))
    event.point = {event.point.x - rect->left, event.point.y - rect->top};
  handler(*object, event);
}

// Makes the handle or the button of a cell at the point the engine's hovered one.
bool Mouse::FindMarker(TQXPoint point) {
  TQXDynamicObject* found = nullptr;
  if (const FormattedPoint at = engine_.GetRTFPageAtXY(point)) {
    for (const auto& marker : at.page->DynamicObjects) {
      const TQXRect& hot = marker->hotR;
      // The first match wins where areas overlap, the edges belong to the area, and markers of
      // another engine are ignored.
      if (!found && marker->owner == &engine_ && marker->used && at.point.x >= hot.left &&
          at.point.x <= hot.right && at.point.y >= hot.top && at.point.y <= hot.bottom)
        found = marker.get();
    }
  }
  // Repaints only when the hovered marker changes, which includes leaving one for none.
  if (std::exchange(engine_.desktopMarks.hoverDynamicObject, found) != found) engine_.Repaint();
  return found != nullptr;
}

bool Mouse::AddsToCellSelection() const {
  return (Has(qxRowMultiSelect) || Has(qxCellMultiSelect)) && window_.Held().Has(ssCtrl);
}

// So new that the mouse, which has made it, does not drop or drag it yet.
bool Mouse::SelectionIsFresh() const {
  constexpr uint32_t kFreshTime = 300;  // milliseconds
  // With no recorded time the selection does not count as fresh.
  return selectionTime_ && TimeSince(*selectionTime_) <= kFreshTime;
}

// Selecting and dragging text count at once, but a frame or a border only if it really moved; a
// press without movement remains a click.
bool Mouse::WasDrag() const {
  switch (press_.gesture) {
    case Gesture::Selecting:
    case Gesture::DragAndDrop: return true;
    case Gesture::Frame: return frame_.Changed();
    case Gesture::Border: return editor_.FrameLineWasMoved();
    default: return false;
  }
}

void Mouse::Crossed(bool entered) {
  editor_.ShowBrushCursor(entered && editor_.BrushActive());
  if (!entered) window_.SetScreenCursorShape(kPointerDefault);
  Fire(entered ? events_.OnMouseEnter : events_.OnMouseLeave);
}

void Mouse::EndDrag(TObject* target, TQXPoint point) {
  // Selection lock, scrolling and gesture are cleared before OnEndDrag fires, so its handler finds
  // no drag still running.
  Cursor().SetLockSelection(false);
  StopAutoScroll();
  press_ = {};
  editor_.Invalidate();
  Fire(events_.OnEndDrag, target, point);
}

void Mouse::SelectionChanged() {
  // The frame survives a change of selection only if its own object is still the selected one.
  if (frame_.Active() && !frame_.WorksOn(Cursor().SelectedObject())) frame_.Stop();
}

void Mouse::ObjectLeaves(const TQXTextObj* object) {
  // Compares running numbers, so a frame around another object stays.
  if (frame_.WorksOn(object)) frame_.Stop();
}

}  // namespace vexa
