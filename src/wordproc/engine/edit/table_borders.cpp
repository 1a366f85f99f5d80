/*
 * Finds the edge of a table or cell near a point on a page and says which side it is.
 * FindTableBorderXY puts the point, the tolerances and the options into one BorderSearch and walks
 * the page's boxes from the last to the first. Table boxes are tested by TableEdge, cell boxes by
 * RightEdge or HorizontalEdge, depending on where the point lies. The first box that yields an
 * edge ends the search. Nothing is kept between calls.
 */
#include "wordproc/engine/edit/table_borders.h"

#include <algorithm>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

struct BorderSearch {
  TQXPoint point;
  int tolerance = 0;
  int near = 0;  // the tip of the mouse lies this far below the point
  TQXEditOptions options;
  bool rowsResize = false;
};

using BorderBox = TQXVirtPageImageLineRef;

bool IsLevelWith(const BorderBox& box, const BorderSearch& search) {
  return box.y <= search.point.y && search.point.y <= box.y + box.h;
}

// The zones lie outside the table, apart from the edge itself. With a tolerance of 5, a box from
// 100 to 300 is hit on the left at 96 to 100 and on the right at 300 to 305.
TQXFrameBorder TableEdge(const BorderBox& box, const BorderSearch& search) {
  if (!IsLevelWith(box, search)) return {};
  const int x = search.point.x, right = box.x + box.w;
  if (box.x - search.tolerance < x && x <= box.x) return {qxLineLeft, qxIsTableBorder};
  if (right <= x && x <= right + search.tolerance) return {qxLineRight, qxIsTableBorder};
  return {};
}

bool EndsRow(const TParagraph& cell) {
  const TParagraph* next = cell.NextPar();
  // Cells merged into this one still have records of their own behind it, so one or two of them
  // are passed over.
  for (int merged = 0; merged < 2 && next && next->Has(paprColMerge); ++merged) next = next->NextPar();
  return !next;
}

// The last edge of a row is that of the table and the others belong to columns; each kind needs
// its own option.
TQXFrameBorder RightEdge(const TParagraph& cell, const BorderSearch& search) {
  if (EndsRow(cell))
    return search.options.Has(qxTableResizing) ? TQXFrameBorder{qxLineRight, qxIsTableBorder}
                                               : TQXFrameBorder{};
  return search.options.Has(qxTableColumnResizing) ? TQXFrameBorder{qxLineRight} : TQXFrameBorder{};
}

TQXFrameBorder HorizontalEdge(const BorderBox& box, const BorderSearch& search) {
  const TParagraph* row = box.par->ParentPar();
  const int x = search.point.x, y = search.point.y, tolerance = search.tolerance;
  // Measured from the tip of the mouse: with near 3 and a bottom at 200, a point at 198 lies 1
  // below it.
  const int right = box.x + box.w, belowBottom = y + search.near - (box.y + box.h);
  if (!row || x <= box.x || x >= right) return {};
  auto edge = [](TQXFrameBorderFlag side, bool ofTable) {
    return ofTable ? TQXFrameBorder{side, qxIsTableBorder} : TQXFrameBorder{side};
  };
  // Tested before the bottom edge, whose zone overlaps this corner. At a tolerance of 5 it covers
  // the first 10 pixels of the width.
  if (-tolerance < belowBottom && belowBottom <= tolerance / 2 && x < box.x + 2 * tolerance)
    return {qxLineBottomLeft};
  if (box.y - tolerance / 2 <= y && y < box.y && box.x + 2 * tolerance < x && x < right - 2 * tolerance)
    return edge(qxLineTop, !row->PrevPar());
  if (!search.rowsResize) return {};
  if (-(tolerance / 3) <= belowBottom && belowBottom <= tolerance) return edge(qxLineBottom, !row->NextPar());
  if (y == box.y + tolerance && !row->PrevPar()) return edge(qxLineTop, true);
  return {};
}

}  // namespace

BorderHit FindTableBorderXY(const TQXVirtPage& page, TQXPoint point, bool findCells,
                            TQXEditOptions editOptions, float zoom) {
  const TQXRTFDataCollectionBase* document = page.RTFData() ? page.RTFData()->DataCollection() : nullptr;
  const bool heightsIgnored =
      document && document->Has(qxfIgnoreMinimumRowheight) && document->Has(qxfIgnoreMaximumRowheight);
  // The tolerance shrinks as the zoom grows, but not below 2. At 96 pixels per inch it is 5 at
  // zoom 1 and 10 at zoom 0.5, while near is 3 at either.
  const BorderSearch search{.point = point,
                            .tolerance = std::clamp(Round(page.XPixelsPerInch() / 20.0 / zoom), 2, 1 << 20),
                            .near = Round(page.XPixelsPerInch() * 40.0 / kTwipsPerInch + 0.5),
                            .options = editOptions,
                            .rowsResize = editOptions.Has(qxTableRowResizing) && !heightsIgnored};
  BorderHit candidate;
  for (int index = page.LineCount(); index-- > 0;) {
    const BorderBox& box = page.Lines()[index];
    if (!box.par || !box.Has(lineflag::Box) || box.Has(lineflag::Inactive)) continue;
    TQXFrameBorder edge;
    if (!findCells) {
      if (box.par->ParagraphType() == qxIsTable) edge = TableEdge(box, search);
    } else if (box.par->Has(paprIsTable)) {
      const bool level = IsLevelWith(box, search), leftmost = level && !box.par->PrevPar();
      const int leftOf = box.x - point.x;
      // A strip further out, beside the first cell of a row: at a tolerance of 5, from 6 to 14
      // pixels left of it.
      if (leftmost && search.tolerance < leftOf && leftOf < 3 * search.tolerance) {
        edge = {qxIsTableOuterLeftBorder};
      } else if (leftmost && 0 <= leftOf && leftOf < search.tolerance) {
        if (editOptions.Has(qxTableResizing)) edge = {qxLineLeft, qxIsTableBorder};
      } else if (!level || std::abs(point.x - (box.x + box.w)) > search.tolerance) {
        edge = HorizontalEdge(box, search);
      } else if (!box.par->NextPar() && box.par->IsNestedTable()) {
        candidate.line = index;  // the edge of the cell around it comes first
      } else {
        edge = RightEdge(*box.par, search);
      }
    }
    if (!edge.Empty()) return {index, edge};
  }
  // The border is empty here, though line may name a cell of a nested table. A line other than -1
  // therefore does not prove that an edge was hit.
  return candidate;
}

}  // namespace vexa
