// The mouse moves. Without a press, the pointer's shape and the look of the text tell what a press would do.
#include <array>

#include "editor/window/mouse.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/textobjects/object_env.h"

namespace vexa {

// A move runs through a chain in which an early step can use it up: a press handler still at work,
// an in-place editor, scrolling, a marker and the class of the object under the mouse all end it
// without OnMouseMove. What is left either hovers or, with the left button held, goes to Drag.
// After Ignore() a held button neither hovers nor drags, and the move is just reported.
void Mouse::Move(const MouseEvent& event) {
  if (inPress_ || InPlaceEditorTakes(event, {}) || ScrollsWithMove(event)) return;
  StopAutoScroll();
  if (event.shift.Has(ssMiddle) || !engine_.HasData() || !editor_.DisplayedText())
    return Fire(events_.OnMouseMove, event);
  const Restored quiet(Cursor().switches.dontCallShowCursor, true);
  engine_.pointer.altKeyDown = event.shift.Has(ssAlt);
  // HoverOverPage, HoverOverText and Drag read mousePlace, so it has to be current before they
  // run.
  editor_.CalcMousePageAtXY(event.point);
  if (!engine_.pointer.mouseDown && HoverOverMarker(event.point)) return;
  if (HoverOverPage()) return Fire(events_.OnMouseMove, event);
  if (!engine_.pointer.mouseDown) {
    if (!HoverOverText(event)) return;
  } else if (!press_.ignored) {
    Drag(event.point);
  }
  Fire(events_.OnMouseMove, event);
}

// True when scrolling has used the move up, and Move then does nothing more with it.
bool Mouse::ScrollsWithMove(const MouseEvent& event) {
  if (!event.shift.Has(ssMiddle)) EndMiddleButtonScroll();  // it came up over another window
  if (editor_.autoScroll.byMiddleButton) return editor_.DoMiddleButtonAutoScroll(event.point);
  // Sizes count from where the press was, and so the desktop must stay.
  if (!engine_.pointer.mouseDown || press_.handle != qxSizeNone || DragsBorder() || press_.ignored)
    return false;
  if (!editor_.CheckAutoScroll(event.point)) return false;
  // Scrolling settles an undecided press at once, without the two pixels that Drag waits for.
  if (press_.gesture == Gesture::Undecided) DecideGesture(event.point);
  // Move returns right after this and does not get to its own calculation, so the position is
  // brought up to date here.
  editor_.CalcMousePageAtXY(event.point);
  return true;
}

// A press on a marker leaves mouseDown false, so its drag arrives here and not in Drag. The
// pressed marker follows the pointer until FinishRelease lets go of it, even when the pointer is
// no longer over it.
bool Mouse::HoverOverMarker(TQXPoint point) {
  TQXDynamicObject* pressed = engine_.desktopMarks.hoverDynamicObjectPressed;
  if (!pressed) return FindMarker(point);
  DragMarker(*pressed, point);
  return true;
}

// Where pages get a frame under the mouse, nothing else is hovered over.
bool Mouse::HoverOverPage() {
  const bool frames =
      Has(qxShowPageHoverframe) || (Has(qxAutoThumbnailMode) && editor_.LayoutMode() == qxThumbNailView);
  const int page = frames ? editor_.mousePlace.twips.paintPage : -1;
  // The work is done once for each change of page, with -1 for none: moving about on page 2 does
  // nothing, and going from 2 to -1 gives the capture back and repaints. Switching the options off
  // while a page is framed takes the same way out.
  if (std::exchange(engine_.hooverPage, page) != page) {
    // During a press the capture belongs to the press. FinishRelease then sets it again from
    // hooverPage.
    if (!engine_.pointer.mouseDown) window_.SetCapture(page >= 0);
    engine_.dBufferIsValid = false;
    editor_.Invalidate();
  }
  // A zone left over from hovering over text would turn the next left press into a border drag.
  if (frames) tableZone_ = {};
  return frames;
}

// False when the class of the object under the mouse has taken the move.
bool Mouse::HoverOverText(const MouseEvent& event) {
  const PositionHit hit = HitAt(event.point);
  if (ObjectClassTakes(event, &TQXTextObjectClass::OnObjectClassMouseMove)) return false;
  if (hit.place && Has(qxCursorPreview)) ShowCaretPreview(hit.place);

  // Zone and target cells are cleared together and found anew on each hover. The press does not
  // look for them itself but takes what the last hover left here.
  tableZone_ = {};
  Cursor().mouse.sizePar = Cursor().mouse.selectCell = nullptr;
  // Outside the paper there is no text to click into, so the text pointer gives way to an arrow
  // there. Other shapes fall back to the default.
  const bool besidePaper = !editor_.mousePlace.twips && editor_.LayoutMode() > qxlayShowManualPageBreaks;
  window_.SetScreenCursorShape(besidePaper && window_.CursorShape() == kPointerText ? kPointerArrow
                                                                                    : kPointerDefault);
  // The first match wins: a page link before an object, and an object before a table edge. While a
  // field is selected, objects are passed over and the table gets its turn.
  if (hit.pageHoverLink && Has(qxTriggerOpenDialogForSectionProps))
    window_.SetScreenCursorShape(kPointerHand);
  else if (ObjectUnderMouse() && !Cursor().HasFieldSelection())
    HoverOverObject(event, hit);
  else if (hit.place)
    HoverOverTable(hit);
  FrameMovableField();
  // This reads tableZone_ and so must follow HoverOverTable. Where a press would take hold of an
  // edge, the text under it stays cold.
  const bool onText = !press_.ignored && !hit.frameBorder.Has(qxLineSmallerThanX) && tableZone_.Empty();
  const bool placeHolds = onText && (!hit.textObject || Living(hit.place.par));  // its handler may have run
  // An empty place is passed on as well, since that is how a style shown earlier is taken back.
  ShowHotStyle(placeHolds ? hit.place : TextPlace{}, !hit.frameBorder.Has(qxNoStandardPar));
  return true;
}

void Mouse::ShowCaretPreview(TextPlace place) {
  constexpr int kShownFor = 100;  // milliseconds
  window_.Draw([&](TCanvas& canvas) { engine_.PaintCursor(qxDottedLine, place, &canvas); });
  window_.StartTimer(kShownFor);
}

void Mouse::HideCaretPreview() {
  if (Has(qxCursorPreview))
    window_.Draw([this](TCanvas& canvas) { engine_.PaintCursor(qxDontDrawCaret, {}, &canvas); });
}

// ---- The shape of the pointer ----

int Mouse::PointerOfHandle(TQXPaintSizerRects handle) {
  constexpr std::array kShapes{kPointerSizeFalling, kPointerSizeVertical, kPointerSizeRising,
                               kPointerSizeHorizontal};
  // Handles that are four apart share a shape: the offsets 0 and 4 from qxSiz_TL both give
  // kPointerSizeFalling, and 5 gives 5 % 4 = 1, kPointerSizeVertical.
  return handle == qxSizeNone ? kPointerSizeAll : kShapes[(handle - qxSiz_TL) % kShapes.size()];
}

void Mouse::HoverOverObject(const MouseEvent& event, const PositionHit& hit) {
  FireObjectEvent(events_.OnTextObjectMouseMove, event);
  // The handler may have cleared the object, and then its pointer shape must not be set.
  if (!ObjectUnderMouse()) return;
  window_.SetScreenCursorShape(hit.sizerElement != qxSizeNone ? PointerOfHandle(hit.sizerElement)
                                                              : editor_.input.textObjectCursor);
}

void Mouse::HoverOverTable(const PositionHit& hit) {
  const TQXFrameBorder zone = hit.frameBorder;
  // The caller has checked that the place is set, and its paragraph is used here without another
  // test.
  TParagraph* cell = hit.place.par->Cell();
  if (!cell) return;
  // Zone, target cell and shape are set together and only where the options allow the action. A
  // forbidden zone leaves tableZone_ empty, so a press there counts as a press in the text. The
  // role tells the release what to do: selectCell selects, sizePar sizes.
  const auto take = [&](int shape, TParagraph*& role) {
    tableZone_ = zone;
    role = cell;
    window_.SetScreenCursorShape(shape);
  };
  CursorMouseTargets& targets = Cursor().mouse;
  const bool selects = !Has(qxIgnoreSingleCellSelection) && !Has(qxDisableSelection);
  // With the CTRL option the key must be held and the editor be writable, and qxTableRowResizing
  // is not looked at.
  const bool sizesRows = Has(qxTableRowResizingWithCTRL) ? window_.Held().Has(ssCtrl) && !editor_.Readonly()
                                                         : Has(qxTableRowResizing);
  // This compares the whole set: the bottom left flag together with any other one falls through to
  // the branches below.
  if (zone == TQXFrameBorder{qxLineBottomLeft}) {
    if (selects && !editor_.FormCompletion()) take(kPointerSelectCell, targets.selectCell);
  } else if (zone.HasAny({qxLineLeft, qxLineRight}) && !editor_.FormCompletion()) {
    // Left and right edges come before the bottom one, so a corner with both sizes columns. If the
    // option for it is off, the corner does nothing, as the later branches are no longer tried.
    const bool outer = zone.Has(qxIsTableBorder);
    if (Has(outer ? qxTableResizing : qxTableColumnResizing))
      take(outer ? kPointerSizeHorizontal : kPointerSplitColumns, targets.sizePar);
  } else if (zone.Has(qxLineBottom)) {
    if (sizesRows) take(kPointerSplitRows, targets.sizePar);
  } else if (selects && zone.Has(qxLineTop) && zone.Has(qxIsTableBorder)) {
    take(kPointerSelectColumn, targets.selectCell);
  } else if (selects && zone.Has(qxIsTableOuterLeftBorder)) {
    take(kPointerSelectRow, targets.selectCell);
  }
}

// A field that can be moved shows its frame while the mouse is over it.
void Mouse::FrameMovableField() {
  TQXTextObj* object = ObjectUnderMouse();
  const bool movable = object && object->ObjType() == qxobjTextObject && Has(qxTextObjectMoving) &&
                       !editor_.FieldObjectTextAttr()->Hidden();
  // A frame that is already on this object is left alone, or it would be stopped and started with
  // each move.
  if (movable && frame_.WorksOn(object)) return;
  frame_.Stop();
  if (const std::optional<TQXRect> rect = movable ? RectOf(*object) : std::nullopt)
    frame_.Start(*object, *rect);
}

// ---- Hot styles and hints ----

// False when this kind of text does not answer to the mouse.
bool Mouse::HeatUp(const TCharacterAttr& kind, TextSpan span, TQXTextObj* object) {
  const bool hints = kind.options.onHintEventIsActive && events_.OnActivateHint;
  const bool hidden = kind.Hidden() && kind.CharStyle() != qxHyperlink;
  if (hidden || !(kind.hot.styleIsActive || hints)) return false;
  // A contents field may give a hint but does not heat up. The empty span then removes the style
  // from whatever was hot before.
  const bool heats = kind.hot.styleIsActive && !(object && object->NameIs(kContentsFieldName));
  const TextSpan before{Cursor().hot.start, Cursor().hot.end};
  engine_.SetHOTStyle(heats ? span.start : TextPlace{}, heats ? span.end : TextPlace{}, 0);
  // Moving about within the same hot text leaves the span as it was and costs no repaint.
  if (before != TextSpan{Cursor().hot.start, Cursor().hot.end}) editor_.Invalidate();
  if (hints && kind.CharStyle() != qxProtectedText) events_.OnActivateHint(object, span.start);
  return true;
}

// Kinds of text are tried in a fixed order, and the first one for which HeatUp returns true ends
// the search. If none does, the last line cools down what was hot.
void Mouse::ShowHotStyle(TextPlace place, bool inPlainParagraph) {
  // The run is empty if the character at the place lacks the style, and the kind is then skipped.
  const auto run = [place](TOneWrtStyle style) -> TextSpan {
    const auto [start, end] = RunAround(
        place.pos, [&](int pos) { return place.par->InText(pos) && place.par->IsCharStyle(pos, {style}); });
    return {{place.par, start}, {place.par, end}};
  };
  if (place) {
    const bool onAddress = !editor_.GetHotTextAt(place).empty();
    if (onAddress) window_.SetScreenCursorShape(editor_.input.hyperLinkCursor);
    // An address in the text takes precedence over an object at the same place, but the styles
    // below are still tried.
    if (TQXTextObj* object = onAddress ? nullptr : ObjectAt(place)) {
      const TCharacterAttr* kind = object->ObjType() == qxobjTextObject   ? editor_.FieldObjectTextAttr()
                                   : object->ObjType() == qxobjMergeField ? editor_.InsertPointAttr()
                                                                          : nullptr;
      if (kind && HeatUp(*kind, {place, {place.par, place.pos + 1}}, object)) return;
    }
    if (const TextSpan text = run(afsProtected);
        !text.Empty() && HeatUp(*editor_.ProtectedTextAttr(), text, nullptr))
      return;
    if (const TextSpan text = run(afsHidden);
        !text.Empty() && HeatUp(*editor_.HiddenTextAttr(), text, nullptr))
      return;
  }
  if (place && inPlainParagraph) {
    const TQXObjectEnv& objects = *editor_.TextObjects();
    // Links are looked for on their own first, so a link wins over a field or bookmark around the
    // same place. Once a link is found, those two are not tried, even if the link stays cold.
    if (const QXObjectPair link = objects.LocateInner(place, {qxobjHyperlink})) {
      if (editor_.HyperlinkTextAttr()->hot.styleIsActive)
        window_.SetScreenCursorShape(editor_.input.hyperLinkCursor);
      if (HeatUp(*editor_.HyperlinkTextAttr(), {link.start, link.end}, link.opening)) return;
    } else if (const QXObjectPair pair = objects.LocateInner(place, {qxobjMergeField, qxobjBookmark})) {
      const bool isField = pair.opening->ObjType() == qxobjMergeField;
      // The hot span leaves out the opening mark: with the mark at 12 it starts at 13. A link's
      // span includes its mark.
      if (HeatUp(isField ? *editor_.AutomaticTextAttr() : *editor_.BookmarkTextAttr(),
                 {{pair.start.par, pair.start.pos + 1}, pair.end}, pair.opening))
        return;
    }
  }
  if (engine_.SetHOTStyle({}, {}, 0)) editor_.Invalidate();
}

}  // namespace vexa
