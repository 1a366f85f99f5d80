// A button goes down: what it means at that point.
#include "editor/window/mouse.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/cursor/text_walk.h"

namespace vexa {
namespace {

// Such an image leaves a click to the text over it.
bool LiesBehindText(const TQXTextObj& object) {
  // All the conditions must hold. An image that stands in the line like a character, or that text
  // flows around, keeps its clicks.
  return object.ObjType() == qxobjImage && object.Has(qxobjObjectUnderText) &&
         object.PositionMode() != qxotChar && object.Wrap() == qxwrNone;
}

}  // namespace

// The press first settles who answers it: an in-place editor, a marker, the middle button, the
// object's class, a check box or an event handler. Only if none of them ends it does ActOnPress
// move the cursor or start a gesture. The second press of a double click returns at once, so
// press_ keeps what the first one found.
void Mouse::Down(const MouseEvent& event) {
  if (inPress_ || InPlaceEditorTakes(event, {wmevMouseDown}) || event.shift.Has(ssDouble)) return;
  if (DesktopMarks& marks = engine_.desktopMarks; marks.hoverDynamicObject) {
    marks.hoverDynamicObjectPressed = marks.hoverDynamicObject;
    return engine_.Repaint();
  }
  if (event.button == mbMiddle) StartMiddleButtonScroll(event.point);
  if (event.button == mbMiddle || !engine_.HasData() || !editor_.CheckHasBody())
    return Fire(events_.OnMouseDown, event);

  // Handlers called from here may let further mouse events in. While this is set, a nested press
  // or move is dropped and a nested release does no more than raise its event.
  const Restored busy(inPress_, true);
  const int boxBefore = press_.enteredBox;
  frame_.Stop();
  editor_.FrameLine(qxNoFrameLine, 0);
  // This also sets mouseDown to false, and it becomes true near the end. A press that a handler
  // ends on the way therefore leaves no drag behind.
  engine_.pointer = {.altKeyDown = event.shift.Has(ssAlt), .touchOP = event.shift.Has(ssTouch)};
  // Fields not named here return to their defaults, which drops the border limits and the ignored
  // and answered flags of the last press.
  press_ = {.gesture = Gesture::Undecided, .point = event.point, .byTouch = event.shift.Has(ssTouch)};
  TQXRTFPositionAtXYModes modes{qxLocateDisplacedImages};
  modes.Put(qxLocateObjectsLinkedInOtherLayers, Has(qxDetectClickOnObjectsOfOtherLayers));
  const PositionHit hit = HitAt(event.point, modes);
  press_.zone = hit.frameBorder;
  // The order matters: each of these can end the press before an undo level is opened or the focus
  // moves.
  if (ObjectClassTakes(event, &TQXTextObjectClass::OnObjectClassMouseDown) || ToggleCheckBox() ||
      !TellOfPress(event, hit))
    return;

  editor_.RTFData()->NewUndolevel();
  if (!window_.Focused()) editor_.SetFocus();
  if (!press_.ignored) ActOnPress(event, hit);
  // The number survives only if this press has newly entered the box. For box 7, the first press
  // goes from 0 to 7 and keeps 7; a second one finds 7 before and after, and leaves 0.
  if (press_.enteredBox == boxBefore) press_.enteredBox = 0;
  engine_.pointer.mouseDown = event.button == mbLeft;
  if (event.button == mbLeft && !Has(qxNoAutoScroll) && !press_.byTouch) window_.SetCapture(true);
  editor_.lastKeyTime = window_.Ticks();
}

void Mouse::StartMiddleButtonScroll(TQXPoint point) {
  if (Has(qxNoVertScrolling) || Has(qxNoMiddleMouseBtnScroll)) return;
  StopAutoScroll();
  editor_.autoScroll = {.startMiddleButtonX = point.x, .startMiddleButtonY = point.y, .byMiddleButton = true};
  window_.SetScreenCursorShape(kPointerSizeVertical);
}

void Mouse::EndMiddleButtonScroll() {
  // ScrollsWithMove calls this on each move without the middle button, so it must do nothing, not
  // even touch the pointer, unless such a scroll was running.
  if (!std::exchange(editor_.autoScroll.byMiddleButton, false)) return;
  StopAutoScroll();
  window_.SetScreenCursorShape(kPointerDefault);
}

bool Mouse::ToggleCheckBox() {
  TQXTextObj* box = ObjectUnderMouse();
  // Changing() comes last, so it is asked only for a box that is about to be toggled.
  if (!box || !box->IsFORMCHECKBOX() || !Has(qxInteractiveFORMTextObjects) || !editor_.Changing())
    return false;
  editor_.RTFData()->NewUndolevel();
  // The old value has to be saved before it is switched, or undo would have nothing to return to.
  if (Has(qxActivateUndo))
    editor_.RTFData()->UndoBufferSaveTo(box->ParentPar(), qxuSetObjectData, qxutChangeObject,
                                        box->ParentPosInPar());
  QXSetFormCheckboxValue(box, !QXGetFormCheckboxValue(box));
  editor_.ChangeApplied();
  engine_.Repaint();
  return true;
}

// Raises the events. False when one of them has ended the press.
bool Mouse::TellOfPress(const MouseEvent& event, const PositionHit& hit) {
  // A reference to the cursor's own slot, not a copy. Clearing it below takes the object from the
  // handlers and from ActOnPress too, and a handler that clears the slot is noticed here.
  TQXTextObj*& object = ObjectUnderMouse();
  const bool shift = event.shift.Has(ssShift), onCharacterObject = ObjectAt(hit.place) != nullptr;
  // Shift reaches an image behind the text, and one that is already selected stays within reach
  // without it.
  if (object && !shift && LiesBehindText(*object) && object != Cursor().SelectedObject()) object = nullptr;
  if (object && !shift && object->ObjType() == qxobjMergeField && editor_.ShowMergeFieldNames() &&
      Cursor().HasFieldSelection())
    Cursor().HideSelection();

  FireObjectEvent(events_.OnTextObjectMouseDown, event);
  if (press_.ignored) {
    window_.SetScreenCursorShape(kPointerDefault);
    return false;
  }
  const bool menusOnPress = Has(qxDontTriggerPopupInContextEvent);
  // The menu of a picture replaces OnMouseDown, so one press does not raise both.
  if (menusOnPress && event.button == mbRight && events_.GraphicPopupMenu && object && object->IsImage())
    events_.GraphicPopupMenu(window_.ClientToScreen(event.point));
  else
    Fire(events_.OnMouseDown, event);
  // The word under the mouse is reported only for plain text, and only if the handlers above have
  // left its paragraph alive.
  if (!menusOnPress || object || onCharacterObject || !Living(hit.place.par)) return true;
  WordUnderMouse word{.mouse = event};
  editor_.DoMouseDownWord(hit.place, word);
  return !word.abort;
}

void Mouse::ActOnPress(const MouseEvent& event, const PositionHit& hit) {
  const bool left = event.button == mbLeft;
  if (left && !tableZone_.Empty()) return StartBorderDrag();
  if (!editor_.mousePlace.twips) {
    const int last = engine_.PaintPageCount() - 1;
    // The lower end of the last page in window pixels: top 2000 and height 1000 with an offset of
    // 2400 give 600. A left click at 650 then puts the cursor at the end of the text, in the
    // layouts tested below.
    const int endOfText =
        engine_.GetPaintPageTop(last) + engine_.GetPaintPageHeight(last) - engine_.TopOffset();
    if (editor_.LayoutMode() <= qxlayShowManualPageBreaks && event.point.y >= endOfText && left) {
      PrepareSelection(event);
      Cursor().MoveTo(EndOfParagraph(Cursor().LastPar()));
    }
    return;
  }
  TQXTextObj* object = ObjectUnderMouse();
  // Set for the right button too. DecideGesture and the release read it to keep a press on an
  // image from selecting text.
  press_.onImage = object && object->ObjType() == qxobjImage;
  if (!object) {
    if (!left) return;
    if (Cursor().SelectedObject() && !event.shift.Has(ssShift)) editor_.SetSelectedObject(nullptr);
    // This has to come before CPMoveTo, because it decides whether that move extends a selection.
    PrepareSelection(event);
    editor_.CPMoveTo(editor_.mousePlace.twips, editor_.BodyIsActiveAndRestricted());
  } else if (const std::optional<TQXRect> rect = RectOf(*object);
             rect && left && hit.sizerElement != qxSizeNone && object == Cursor().SelectedObject()) {
    // Handles count only on the object that is already selected. The gesture is settled at once,
    // and Drag sizes from the first move on.
    frame_.Start(*object, *rect);
    press_.gesture = Gesture::Frame;
    press_.handle = hit.sizerElement;
  } else if (press_.onImage) {
    PressOnImage(*object);
  } else {
    if (left) PrepareSelection(event);
    PressOnTextObject(*object);
  }
}

// The zones that select cells act at the release, and need no more than that the cursor stays.
void Mouse::StartBorderDrag() {
  press_.gesture = Gesture::Border;
  const TParagraph* cell = Living(Cursor().mouse.sizePar);
  // Only the right edge of an inner cell gets limits. Other edges and the selecting zones keep the
  // full range of int.
  if (!cell || !tableZone_.Has(qxLineRight) || tableZone_.Has(qxIsTableBorder)) return;
  const TParagraph* first = cell->StartSpan() ? cell->StartSpan() : cell;
  // The edge may travel as far as the cells beside it are wide. Pressed at x = 300, with 80 pixels
  // to the left and 120 to the right, it stays between 220 and 420, and Drag passes over points
  // beyond. Without a right neighbour maxX remains open.
  press_.minX = press_.point.x - engine_.TwipToScreen(first->AGetDef(attr::COLWIDTH, first->IsWidthTw()));
  if (const TParagraph* next = cell->ColRight())
    press_.maxX = press_.point.x + engine_.TwipToScreen(next->IsWidthTw());
}

// Says whether the move of the cursor that follows extends the selection. What is selected stays until the
// click, since it may be dragged.
void Mouse::PrepareSelection(const MouseEvent& event) {
  constexpr uint32_t kTimeToGrowInMargin = 500;  // milliseconds
  if (event.shift.Has(ssShift) && !Has(qxDisableSelection)) {
    // Shift extends what is already selected: the anchor goes back to its start, and the cursor's
    // next move sets the other end. Blocks counted by ParBlockCount are left out of this.
    if (!Cursor().SelectText() && editor_.IsSelected() && Cursor().ParBlockCount() == 0)
      Cursor().SelectFromHere(Cursor().BlockS().par, Cursor().BlockS().pos);
    Cursor().SetSelectText(true);
    press_.gesture = Gesture::Selecting;
  } else {
    Cursor().SetSelectText(false);
    const bool inMargin = press_.zone.HasAny({qxClickLeftMargin, qxClickRightMargin});
    // Quick clicks in the margin keep the selection so that it can grow: a press 300 milliseconds
    // after the last release leaves it, one after 700 hides it.
    if (inMargin && !AddsToCellSelection() && upInSelectionTime_ &&
        TimeSince(*upInSelectionTime_) > kTimeToGrowInMargin)
      editor_.HideSelection();
  }
}

void Mouse::SelectObject(TQXTextObj& object) {
  editor_.SetSelectedObject(&object);
  // FinishRelease clears the object under the mouse unless it is the selected one, so both have to
  // name the same object.
  ObjectUnderMouse() = &object;
  selectionTime_ = window_.Ticks();
  engine_.Repaint();
  editor_.StartUpdate(QXUPD_SELECTION);
  Fire(events_.AfterObjectSelection, object);
}

void Mouse::PressOnImage(TQXTextObj& image) {
  IQXEditLinkCheck* link = editor_.GetEditLink();
  bool ignore = !Has(qxObjectSelecting) || (image.InplaceEditor() && !Has(qxObjectInplaceEditorSelecting)) ||
                (link && !link->CheckObject(editor_, image));
  // The handler gets the verdict of the options and the link check, and may turn it either way.
  Fire(events_.BeforeObjectSelection, image, ignore);
  // The handler may have removed the image. Comparing addresses comes before any further use of
  // it.
  if (ignore || ObjectUnderMouse() != &image) return;
  if (TQXObject* embedded = image.ObjRef()) {
    embedded->Select(true);
    if (embedded->GetRTFDataBlock()) press_.enteredBox = image.RunningNr();
    // An embedded object without a frame has been selected in itself by now, and the cursor of the
    // document stays where it is.
    if (!embedded->AllowFrame()) return;
  }
  // If selecting were still on, the move to the image would extend the selection up to it.
  Cursor().SetSelectText(false);
  Cursor().MoveTo(PlaceOfObject(&image), {.updateScreen = image.PositionMode() == qxotChar});
  SelectObject(image);
}

void Mouse::PressOnTextObject(TQXTextObj& object) {
  const TQXTextObj* closing =
      editor_.ShowMergeFieldNames() && object.IsStartTag() ? object.EndTag() : nullptr;
  // With field names shown, a cursor that already stands behind the closing tag of the pressed
  // field stays there. Attributes and the typing history are touched only when the cursor has
  // really moved.
  if ((!closing || Cursor().ObjBeforeCP() != closing) && Cursor().MoveTo(&object) &&
      Cursor().switches.moved) {
    Cursor().GetCharAttr();
    editor_.typedHistory.Break();
  }
  bool ignore = !Has(qxTextObjectSelecting);
  if (ObjectUnderMouse() == &object) Fire(events_.BeforeObjectSelection, object, ignore);
  if (!ignore && ObjectUnderMouse() == &object) SelectObject(object);
}

}  // namespace vexa
