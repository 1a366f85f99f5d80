// From the pixels of a dragged frame or border to sizes and places in the document.
#include <algorithm>

#include "editor/tables/table_change.h"
#include "editor/window/mouse.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/textobjects/object_env.h"

namespace vexa {

// SaveChanging is not called if Changing refuses. Callers ask this after their own checks, so a
// drag without a target never gets here.
bool Mouse::MayApplyDrag() {
  return editor_.Changing() && editor_.SaveChanging();
}

int Mouse::TwipsOf(int pixels) const {
  return engine_.ScreenToTwip(pixels);
}

// ---- Objects ----

void Mouse::ApplyFrame() {
  if (!frame_.Active() || !frame_.Changed()) return;
  const std::vector<TQXTextObj*> all = editor_.TextObjects()->ObjList();
  // The object may have gone since the drag began, so the frame is matched against the objects
  // that exist now.
  const auto found =
      std::ranges::find_if(all, [this](const TQXTextObj* each) { return frame_.WorksOn(each); });
  const TQXRect frame = frame_.Rect();
  // The rectangle has been read before this. The frame ends here whether or not the drag can be
  // applied.
  frame_.Stop();
  if (found == all.end()) return;
  TQXTextObj& object = **found;
  // A grabbed handle means a new size, and no handle means a move.
  const bool sizes = press_.handle != qxSizeNone, inText = object.PositionMode() == qxotChar;
  const FormattedPoint corner = editor_.ScreenToRTFPage({frame.left, frame.top}, true);
  const TextPlace caret = Cursor().Place();
  // An object in the text can be moved only to a caret in an unprotected text paragraph, but
  // resized without one. An object on the page needs its corner on a page in both cases.
  const bool hasTarget = inText ? sizes || (caret && IsTextParagraph(*caret.par) &&
                                            engine_.IsProtected(caret.par, caret.pos, true).Empty())
                                : static_cast<bool>(corner);
  if (!hasTarget || !MayApplyDrag()) return;

  bool moved = false;
  editor_.NewUndolevel();
  {
    const UndoStep step(*editor_.RTFData(), Has(qxActivateUndo));
    if (sizes) ResizeObject(object, frame);
    // An object on the page is also placed after resizing, because dragging a left or top handle
    // shifts its corner. One in the text moves only if no handle was held.
    moved = inText ? !sizes && MoveObjectToCursor(object) : MoveObjectOnPage(object, corner);
  }
  editor_.HideSelection();
  editor_.SetSelectedObject(&object);
  Cursor().SetPlace(PlaceOfObject(&object));
  ObjectUnderMouse() = &object;
  if (sizes) Fire(events_.OnTextObjectResize, object);
  // The handler for the new size may have deleted the object. The cursor then no longer holds it,
  // and it must not be touched.
  if (moved && ObjectUnderMouse() == &object) Fire(events_.OnTextObjectMovePosition, object);
  editor_.ReformatAndApplyChanges();
}

void Mouse::ResizeObject(TQXTextObj& object, const TQXRect& frame) {
  const int width = TwipsOf(frame.Width());
  // A corner keeps the proportions and ignores the height of the frame: 3000 by 2000 twips drawn
  // to a width of 1500 becomes 1000 high. A width of 0 has no ratio and takes the frame as it is.
  const bool keepsRatio = TQXDrawFrameVar::IsCorner(press_.handle) && object.Width() != 0;
  const int height =
      keepsRatio ? Round(double(width) * object.Height() / object.Width()) : TwipsOf(frame.Height());
  editor_.TextObjects()->TextObjectBounds(&object, width, height);
}

bool Mouse::MoveObjectToCursor(TQXTextObj& object) {
  // The target is read before the selection is hidden.
  const TextPlace to = Cursor().Place();
  editor_.HideSelection();
  return editor_.TextObjects()->MoveCharObjectTo(&object, to.par, to.pos);
}

bool Mouse::MoveObjectOnPage(TQXTextObj& object, FormattedPoint to) {
  if (object.Has(qxobjLockedPos)) return false;
  const TQXRTFDataBlock* block = object.ParentPar()->RTFData();
  // Outside the body, places count from the block's own offset on the page: x 2000 with an offset
  // of 500 becomes 1500.
  if (const auto layer =
          block->Kind() != qxIsBody ? engine_.RTFDataOffset(to.rtfPageNr, block) : std::nullopt)
    to.point = {to.point.x - layer->x, to.point.y - layer->y};
  editor_.HideSelection();
  // The old state is saved before the alignment is removed, so that undo brings it back with the
  // place.
  if (Has(qxActivateUndo))
    editor_.RTFData()->UndoBufferSaveTo(object.ParentPar(), qxuSetObjectData, qxutChangeObject,
                                        object.ParentPosInPar());
  object.SetMode(object.Mode() - TQXTextObjModes{qxobjPositionAtRight, qxobjPositionAtCenter});
  return editor_.TextObjects()->MoveParObjectTo(&object, nullptr, to.rtfPageNr, to.point, qxwrUnchanged);
}

// ---- Borders of tables ----

void Mouse::ApplyBorder(const MouseEvent& event) {
  TParagraph* cell = Living(Cursor().mouse.sizePar);
  TParagraph* table = cell ? cell->ParentTable() : nullptr;
  // Asked before the line is taken away in the next step, which happens even if nothing is
  // applied.
  const bool moved = editor_.FrameLineWasMoved();
  editor_.FrameLine(qxNoFrameLine, 0);
  if (!table || !moved || !MayApplyDrag()) return;
  const TQXFrameBorder zone = tableZone_;
  // The pointer counts only within the limits set at the press: pressed at 200 with a limit of
  // 400, a release at 450 moves the border by 200 pixels. A move to the left gives a negative
  // number.
  const int twips = TwipsOf(std::clamp(event.point.x, press_.minX, press_.maxX) - press_.point.x);
  const bool control = event.shift.Has(ssCtrl);
  {
    TableChange change(editor_);
    change.Keep(*table);
    // A border that is neither left nor right belongs to a row and changes its height.
    if (!zone.HasAny({qxLineLeft, qxLineRight})) {
      SetRowHeight(*cell->ParentRow(), event.point.y, control);
    } else if (zone.Has(qxLineLeft)) {
      table->ASet(attr::BoxMarginLeft, table->AGetDef(attr::BoxMarginLeft, 0) + twips);
      if (control)
        table->FixAllRightCellWidths({.adjustByPercent = true, .convertToPercent = Has(qxAlwaysColWidthPC)});
    } else if (zone.Has(qxIsTableBorder)) {
      MoveRightBorder(*table, twips, control);
    } else {
      MoveInnerBorder(*cell, twips, control);
    }
    table->ParentParentPar()->IncludeProps({paprMustInit, paprMustReformat});
  }
  editor_.ReformatAndApplyChanges();
}

void Mouse::SetRowHeight(TParagraph& row, int y, bool exact) {
  constexpr int kLowestRow = 11;  // twips
  const std::optional<TQXRect> top = editor_.GetTextScreenRect(row.ChildPar(), 0, false);
  if (!top) return;
  // The height runs from the top of the text in the row's first cell to the pointer. Below 11
  // twips no height is set, and the old one is removed.
  const int height = TwipsOf(y - top->top);
  const bool noMinimum = editor_.RTFData()->Has(qxfIgnoreMinimumRowheight);
  const bool noMaximum = editor_.RTFData()->Has(qxfIgnoreMaximumRowheight);
  const auto put = [&](uint8_t code, bool wanted) {
    if (wanted && height >= kLowestRow)
      row.ASet(code, height);
    else
      row.ADel(code);
  };
  // If only minimum heights are ignored, the height is stored as the maximum alone, and if only
  // maximum heights are ignored, as the minimum alone. With neither or both ignored the minimum is
  // stored, and the maximum joins it only with Ctrl.
  put(attr::BoxMinHeight, !noMinimum || noMaximum);
  put(attr::BoxMaxHeight, noMinimum != noMaximum ? noMinimum : exact);
}

void Mouse::MoveInnerBorder(TParagraph& cell, int twips, bool control) {
  TParagraph& table = *cell.ParentTable();
  // A spanned cell is represented by the cell where its span starts, and that one carries the
  // width.
  TParagraph& first = cell.StartSpan() ? *cell.StartSpan() : cell;
  const int width = first.IsWidthTw();
  if (width + twips <= 0) return;
  table.FixAllCellWidthsOfGroup();
  const bool oneCell = Has(qxTableOneCellResizing);
  // Ctrl reverses the option. When the two agree, the edge of the column is moved, otherwise only
  // this cell and its neighbour change.
  if (control == oneCell) {
    int left = 0;
    for (const TParagraph* before = first.PrevPar(); before; before = before->PrevPar())
      left += before->AGetDef(attr::COLWIDTH, before->IsWidthTw());
    // The edges count from the start of the row: after cells of 1000 and 1500, a cell of 1200
    // widened by 300 moves its right edge from 3700 to 4000.
    first.ASetColumnWidth(left + width, left + width + twips, oneCell);
  } else {
    // The width in percent is removed, so that the new one in twips is the only one left.
    first.ADel(attr::COLWIDTH_PC);
    first.ASet(attr::COLWIDTH, width + twips);
    // The next cell gives way, or the row would be wider than its table, and narrow all others.
    if (TParagraph* next = cell.NextPar(); next && next->IsWidthTw() > twips)
      next->ASet(attr::COLWIDTH, next->IsWidthTw() - twips);
  }
  if (Has(qxAlwaysColWidthPC)) table.FixAllRightCellWidths({.convertToPercent = true});
}

void Mouse::MoveRightBorder(TParagraph& table, int twips, bool control) {
  // Without a width of its own, the table counts as its laid out width less the left margin. A
  // drag that would leave nothing of it is ignored below.
  const int width = table.AGetDef(attr::BoxWidth, table.IsWidthTw() - table.AGetDef(attr::BoxMarginLeft, 0));
  if (width + twips <= 0) return;
  if (editor_.RTFData()->Has(qxfKeepTablesInTextArea) || width >= editor_.mousePlace.pageSize.cx)
    table.Include(qxstAdjustBoxWidth);
  table.ASet(attr::BoxWidth, width + twips);
  // With Ctrl the cells share the change in proportion and are kept in percent.
  table.FixAllRightCellWidths({.adjustByPercent = control,
                               .tableDefWidth = width + twips,
                               .convertToPercent = control || Has(qxAlwaysColWidthPC)});
}

}  // namespace vexa
