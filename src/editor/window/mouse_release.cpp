// A button comes up: what the press and the drag have prepared is done.
#include "editor/window/mouse.h"
#include "platform/runtime/scope_exit.h"

namespace vexa {
namespace {

// Bits of attr::CellUIOpt.
enum CellButtonState : int {
  // The bits combine freely: 0x82 sorts descending and compares as text.
  kSortsDescending = 0x2,
  kNextRowCollapsed = 0x40,
  kComparesText = 0x80,
  kComparesCase = 0x100,
};

// A header cell stands for the first data cell of its style.
const TParagraph& CellToSortBy(const TParagraph& cell) {
  constexpr int kRowsToSearch = 20;
  const TParagraph* row = cell.ParentRow();
  // Only a named cell in a header row is looked up. Any other cell stands for itself.
  if (!row || !row->IsHeaderRow() || cell.Name().empty()) return cell;
  while (row && row->IsHeaderRow()) row = row->NextPar();
  // The count starts below the header rows, so a name that first appears in the 21st data row is
  // not found and the header cell itself is used. Label cells do not count as data.
  for (int searched = 0; row && searched < kRowsToSearch; ++searched, row = row->NextPar())
    for (const TParagraph* other = row->ChildPar(); other; other = other->NextPar())
      if (other->Name() == cell.Name() && !other->Has(paprIsCellLabel)) return *other;
  return cell;
}

}  // namespace

// The two early exits skip FinishRelease on purpose: the middle button must not end a gesture of
// the left one, and a release during a press handler must not clear the press that is still being
// set up.
void Mouse::Up(const MouseEvent& event) {
  if (event.button == mbMiddle) {
    EndMiddleButtonScroll();
    return Fire(events_.OnMouseUp, event);
  }
  if (inPress_ || !engine_.HasData()) return Fire(events_.OnMouseUp, event);
  // From here on each way out ends the press, also when an editor, a marker or a handler has taken
  // the release.
  const ScopeExit finish([this] { FinishRelease(); });
  if (InPlaceEditorTakes(event, {wmevMouseUp}) || ReleaseOnMarker(event.point)) return;
  const PositionHit hit = HitAt(event.point);
  if (press_.answered || (hit.pageHoverLink && editor_.DoClickPageHover(*hit.pageHoverLink))) return;
  ActOnRelease(event, hit);
}

void Mouse::ActOnRelease(const MouseEvent& event, const PositionHit& hit) {
  if (hit.place && events_.OnClickHotText)
    if (TQXTextObj* clickable = editor_.OpenCodeAt(hit.place, editor_.input.clickableCodes))
      events_.OnClickHotText(hit.place, event, *clickable);
  if (ObjectClassTakes(event, &TQXTextObjectClass::OnObjectClassMouseUp)) return;
  FireObjectEvent(events_.OnTextObjectMouseUp, event);

  // A moved or sized object is changed before OnMouseUp, a border after it. A handler thus finds
  // the object in its new state and the table in its old one.
  if (press_.gesture == Gesture::Frame) ApplyFrame();
  if (DragsBorder()) SelectTableZone(event.shift.Has(ssCtrl));
  Fire(events_.OnMouseUp, event);
  const bool selects = !press_.onImage && !Has(qxDisableSelection);
  if (DragsBorder())
    ApplyBorder(event);
  else if (selects && event.button == mbLeft && engine_.pointer.mouseDown && !press_.ignored)
    CompleteSelection(event.shift);
  if (selects) editor_.StartUpdate(QXUPD_SELECTION);
}

void Mouse::SelectTableZone(bool add) {
  // Border also covers the zones that select. When an edge is being sized, no selectCell is set
  // and nothing happens here.
  TParagraph* cell = Living(Cursor().mouse.selectCell);
  if (!cell) return;
  if (tableZone_.Has(qxIsTableOuterLeftBorder))
    Cursor().SelectThisRow(false, cell);
  else if (tableZone_.Has(qxLineBottomLeft))
    editor_.SelectCell(cell, add);
  else
    Cursor().SelectThisColumn(add, cell);
}

void Mouse::CompleteSelection(TShiftState shift) {
  TQXRTFDataCursor& cursor = Cursor();
  const auto [par, pos] = cursor.Place();
  if (!par) return;
  if (TParagraph* cell = AddsToCellSelection() ? par->Cell() : nullptr) {
    // Without Shift, a cell that is added again is toggled; with Shift the selection just
    // continues.
    const CellMarking marking{.continueSelection = true, .toggleSelection = !shift.Has(ssShift)};
    cursor.SetSelectText(false);
    Has(qxCellMultiSelect) ? cursor.SelectCell(cell, marking) : cursor.SelectRow(cell, marking);
  } else if (shift.Has(ssShift)) {
    if (!cursor.IsSelected()) cursor.SelectToHere(par, pos);
  } else if (!WasDrag() && cursor.ParBlockCount() > 0 && !par->Has(paprIsSelected)) {
    editor_.HideSelection();
  }
}

// Puts the state back for the next hover. press_ is not reset as a whole, since the next press
// still needs enteredBox.
void Mouse::FinishRelease() {
  // Has to be read before the gesture is cleared, or the test for a border below would fail.
  const bool wasBorder = DragsBorder();
  press_.gesture = Gesture::None;
  press_.handle = qxSizeNone;
  press_.ignored = press_.answered = false;
  engine_.pointer.mouseDown = false;
  engine_.desktopMarks.hoverDynamicObjectPressed = nullptr;
  if (!editor_.autoScroll.byMiddleButton) StopAutoScroll();
  frame_.Stop();
  window_.SetCapture(engine_.hooverPage >= 0);
  editor_.FrameLine(qxNoFrameLine, 0);
  // The edge may no longer be under the pointer after sizing, so its zone is forgotten. A
  // selecting zone stays, and with it the shape of the pointer.
  if (wasBorder && Cursor().mouse.sizePar) {
    tableZone_ = {};
    Cursor().mouse.sizePar = nullptr;
  }
  if (tableZone_.Empty()) window_.SetScreenCursorShape(kPointerDefault);
  if (ObjectUnderMouse() != Cursor().SelectedObject()) ObjectUnderMouse() = nullptr;

  // PrepareSelection measures its half second from here. Without a selection there is no time to
  // measure from.
  upInSelectionTime_ = editor_.IsSelected() ? std::optional(window_.Ticks()) : std::nullopt;
  if (!editor_.IsSelected())
    Cursor().HideSelection();  // an empty one, and the anchor of a drag that came back
  else if (editor_.BrushActive())
    editor_.BrushApply();
}

// ---- The buttons of header cells ----

// True when a marker was pressed, whatever has come of it.
bool Mouse::ReleaseOnMarker(TQXPoint point) {
  const TQXDynamicObject* marker = engine_.desktopMarks.hoverDynamicObjectPressed;
  if (!marker) return false;
  // Type and cell are taken before the repaint. After it the marker is merely compared by address.
  const TQXDynmicObjectType type = marker->objType;
  TParagraph* cell = Living(marker->par);
  engine_.Repaint();
  // The button acts only if the mouse comes up over the marker it went down on, so sliding off
  // cancels the click. True still tells Up that the release is used up.
  if (!cell || !FindMarker(point) || engine_.desktopMarks.hoverDynamicObject != marker) return true;
  IQXEditLinkCheck* link = cell->GetEditLink();
  // A link, where there is one, keeps the options in place of the cell, and they are written back
  // to wherever they were read from.
  int options = link ? link->CellUIOptions(*cell) : cell->AGetDef(attr::CellUIOpt, 0);
  if (!DoDynamicObjectClick(type, *cell, options)) return true;
  if (link)
    link->SetCellUIOptions(*cell, options);
  else
    cell->ASet(attr::CellUIOpt, options);
  Cursor().SetSelectText(false);
  editor_.ReformatAll({}, true);
  return true;
}

bool Mouse::DoDynamicObjectClick(TQXDynmicObjectType type, TParagraph& cell, int& options) {
  if (type == qxObjSort && editor_.Changing()) {
    SortByCell(cell, options);
    // Flipped after sorting, so clicks alternate: with the bit clear the first sorts upwards and
    // stores 0x2, the next sorts downwards and clears it.
    options ^= kSortsDescending;
    return true;
  }
  // Collapsing concerns the one row below the header's row. Without such a row nothing is done and
  // no options are stored.
  TParagraph* next = type == qxObjCollapse && cell.ParentRow() ? cell.ParentRow()->NextPar() : nullptr;
  if (!next) return false;
  next->SetHidden(!next->Has(paprHidden));
  next->IncludeProps({paprMustInit, paprMustReformat});
  // Taken from the row itself after the change, so that the button and the row agree.
  options = next->Has(paprHidden) ? options | kNextRowCollapsed : options & ~kNextRowCollapsed;
  return true;
}

void Mouse::SortByCell(TParagraph& cell, int options) {
  SortRequest request{.rowCompare = editor_.BasisRowComparison(),
                      .mode = {qxListSubListOnGROUPLEVEL, qxListSubListOnRowMerge}};
  // Rows with the same number stay together, and rows without any would all be one record.
  for (const TParagraph* row = cell.ParentRow(); row; row = row->NextPar())
    if (row->AGet(attr::ParID)) request.mode.Add(qxListCompareRowIDs);
  request.compareMode.Put(qxCompareCasesensitive, options & kComparesCase);
  // Numbers are compared as such only if neither text bit is set: 0 compares numbers, 0x80 text,
  // and 0x100 text with its case.
  request.compareMode.Put(qxCompareNumbers, !(options & (kComparesCase | kComparesText)));
  request.compareMode.Put(qxCompareSortReverse, options & kSortsDescending);
  editor_.TableFilterSort(request, &CellToSortBy(cell));
}

}  // namespace vexa
