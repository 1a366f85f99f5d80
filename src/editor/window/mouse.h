// What the mouse does in an editor. Hovering notes what a press would mean, the press chooses a gesture,
// moves carry it on, and the release makes a change of it.
//
//   None --press--> Undecided --2 pixels--> Selecting | DragAndDrop | Frame
//        --press on a handle--> Frame      --press on an edge of a table--> Border
#pragma once

#include <climits>

#include "editor/window/frame_tracker.h"
#include "editor/window/window_part.h"
#include "wordproc/engine/base/text_object_classes.h"

namespace vexa {

class Mouse : WindowPart {
 public:
  Mouse(TQXCustomRtfEdit& editor, Window& window) : WindowPart(editor, window), frame_(window) {}

  void Down(const MouseEvent& event);  // mouse_press.cpp
  void Move(const MouseEvent& event);  // mouse_hover.cpp, mouse_drag.cpp
  void Up(const MouseEvent& event);    // mouse_release.cpp, applying_drags.cpp

  // ---- clicks.cpp
  void Click();
  void DblClick();
  void ProcessClick(PagePoint twips);
  void ProcessDblClick(PagePoint twips, DoubleClickMode mode);
  bool ContextPopup(TQXPoint point, bool asksImagesAndWords);

  // ---- mouse.cpp
  void Crossed(bool entered);
  void EndDrag(TObject* target, TQXPoint point);
  void SelectionChanged();
  void ObjectLeaves(const TQXTextObj* object);
  void HideCaretPreview();
  void Ignore() { press_.ignored = true; }  // until the button comes up
  bool DragsBorder() const { return press_.gesture == Gesture::Border; }
  const TQXDrawFrameVar& Frame() const { return frame_; }

 private:
  enum class Gesture : uint8_t { None, Undecided, Selecting, DragAndDrop, Frame, Border };

  // All that the last press has left for the moves and the release.
  struct Press {
    Gesture gesture = Gesture::None;
    TQXPoint point = {};
    TQXFrameBorder zone = {};
    TQXPaintSizerRects handle = qxSizeNone;  // of a frame that is sized, and not moved
    int minX = INT_MIN, maxX = INT_MAX;      // of a border
    int enteredBox = 0;                      // the running number of a text box that it has selected
    bool onImage = false;
    bool byTouch = false;
    bool ignored = false;
    bool answered = false;  // a handler has taken the click, and the release does nothing
  };

  // ---- mouse.cpp
  PositionHit HitAt(TQXPoint point, TQXRTFPositionAtXYModes modes = {qxLocateDisplacedImages});
  TQXTextObj*& ObjectUnderMouse() const { return Cursor().mouse.textObjectUnderMouse; }
  TParagraph* Living(TParagraph* par) const;
  std::optional<TQXRect> RectOf(TQXTextObj& object) const;
  bool InPlaceEditorTakes(const MouseEvent& event, TQXCustomParagraphObjMouseMessages kind);
  bool ObjectClassTakes(const MouseEvent& event, TQXTextObjectClassEventMouse TQXTextObjectClass::*handler);
  void FireObjectEvent(const TTextObjectMouseEvent& handler, MouseEvent event);
  bool FindMarker(TQXPoint point);
  bool AddsToCellSelection() const;
  bool SelectionIsFresh() const;
  bool WasDrag() const;

  // ---- mouse_press.cpp
  void StartMiddleButtonScroll(TQXPoint point);
  void EndMiddleButtonScroll();
  bool ToggleCheckBox();
  bool TellOfPress(const MouseEvent& event, const PositionHit& hit);
  void ActOnPress(const MouseEvent& event, const PositionHit& hit);
  void StartBorderDrag();
  void PrepareSelection(const MouseEvent& event);
  void PressOnImage(TQXTextObj& image);
  void PressOnTextObject(TQXTextObj& object);
  void SelectObject(TQXTextObj& object);

  // ---- mouse_hover.cpp
  bool ScrollsWithMove(const MouseEvent& event);
  bool HoverOverMarker(TQXPoint point);
  bool HoverOverPage();
  bool HoverOverText(const MouseEvent& event);
  void ShowCaretPreview(TextPlace place);
  void HoverOverObject(const MouseEvent& event, const PositionHit& hit);
  void HoverOverTable(const PositionHit& hit);
  void FrameMovableField();
  void ShowHotStyle(TextPlace place, bool inPlainParagraph);
  bool HeatUp(const TCharacterAttr& kind, TextSpan span, TQXTextObj* object);
  static int PointerOfHandle(TQXPaintSizerRects handle);

  // ---- mouse_drag.cpp
  void Drag(TQXPoint point);
  void DecideGesture(TQXPoint point);
  bool DragField(const PositionHit& hit, TQXPoint point);
  bool StartDragAndDrop(bool allow, TQXPoint point);
  void MoveCursorAlong();
  void DragMarker(TQXDynamicObject& marker, TQXPoint point);

  // ---- mouse_release.cpp
  bool ReleaseOnMarker(TQXPoint point);
  bool DoDynamicObjectClick(TQXDynmicObjectType type, TParagraph& cell, int& options);
  void SortByCell(TParagraph& cell, int options);
  void ActOnRelease(const MouseEvent& event, const PositionHit& hit);
  void SelectTableZone(bool add);
  void CompleteSelection(TShiftState shift);
  void FinishRelease();

  // ---- applying_drags.cpp
  bool MayApplyDrag();
  int TwipsOf(int pixels) const;
  void ApplyFrame();
  void ResizeObject(TQXTextObj& object, const TQXRect& frame);
  bool MoveObjectToCursor(TQXTextObj& object);
  bool MoveObjectOnPage(TQXTextObj& object, FormattedPoint to);
  void ApplyBorder(const MouseEvent& event);
  void SetRowHeight(TParagraph& row, int y, bool exact);
  void MoveInnerBorder(TParagraph& cell, int twips, bool control);
  void MoveRightBorder(TParagraph& table, int twips, bool control);

  // ---- clicks.cpp
  bool TakesClicks() const;
  TQXTextObj* ClickedObject();
  bool ClickOnObject();
  void DropSelectionOnClick(bool followsDoubleClick);
  bool FollowLink();
  void EnterMarginText();
  bool SelectFieldUnderMouse();
  void SelectFromMargin();

  TQXDrawFrameVar frame_;
  Press press_;
  // The edge or selection zone that a press would take hold of. Its cell is one of the cursor's mouse
  // targets.
  TQXFrameBorder tableZone_;
  bool inPress_ = false;  // a handler of the press is running
  // By the window's clock.
  std::optional<uint32_t> selectionTime_, doubleClickTime_, upInSelectionTime_;
};

}  // namespace vexa
