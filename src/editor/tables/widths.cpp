// The widths of cells and tables.
#include <set>
#include <utility>

#include "editor/editor.h"
#include "editor/tables/table_change.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {

namespace {

// The tables are gathered before any is changed, so cells that are added later do not disturb the
// walk. Nested tables are in the list, each behind the one that holds it.
std::vector<TParagraph*> TablesFrom(TParagraph* first, bool allTexts) {
  std::vector<TParagraph*> tables;
  for (TParagraph* par = first; par; par = allTexts ? par->GlobalNext() : par->Next())
    if (IsTablePar(par)) tables.push_back(par);
  return tables;
}

// Widths are read from the layout, and so it is made first.
template <class Change>
void ChangeWidths(EditorTables& editor, const std::vector<TParagraph*>& tables, Change changeOne) {
  // With nothing to change, no layout is made and no change is opened.
  if (tables.empty() || editor.Readonly()) return;
  editor.UpdateLayout();
  // Encloses the separate change of each table, so that they belong together.
  const EditorChange oneStep(editor);
  for (TParagraph* table : tables) {
    TableChange change(editor);
    change.Keep(*table);
    changeOne(*table);
    change.Done();
  }
}

// Cuts the cells of a table at the edges of all its rows.
class ColumnGrid {
 public:
  // Measures all rows before Apply cuts any of them. Each cell leaves its rounded right edge in
  // rightEdges_, and the set edges_ holds the same values once and in order.
  ColumnGrid(TParagraph& table, TQXTableFillinColspanCellsModes modes, int res)
      : table_(table), modes_(modes), res_(res) {
    for (TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
      // A row without cells gets one, because the next line reads its first child.
      if (!row->HasChildren()) row->AppendNewCell(true);
      // Decided once for each row by its first cell: without a width from the layout, the whole
      // row uses the widths that its cells ask for.
      const bool laidOut = row->ChildPar()->layout.isWidth > 0;
      int x = 0;
      for (const TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) {
        x += laidOut ? cell->CellWidthTwips() : cell->IsWidthTw();
        // Goes up to the next multiple of res_, even from an exact one. With 72, edges at 1000 and
        // 1007 both become 1008, while 1008 becomes 1080. Edges that fall together this way cause
        // no cut.
        rightEdges_.push_back((x + res_) / res_ * res_);
      }
      width_ = std::max(width_, x);
    }
    edges_.insert(rightEdges_.begin(), rightEdges_.end());
  }

  // Takes the cells in the order of the constructor, so that right points at the edge of the
  // current one. Suppose one row has two cells of 2000 and another has one of 4000, on a grid of
  // 72. The edges are 2016 and 4032, and the wide cell is cut at 2016 into pieces of 2016 and
  // 1984.
  void Apply() {
    auto right = rightEdges_.begin();
    // A width_ of 0 stops the work here, and so SetWidth never divides by zero.
    for (TParagraph* row = table_.ChildPar(); row && width_ > 0; row = row->NextPar()) {
      int left = 0;
      for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) {
        const int end = *right++;
        for (auto edge = edges_.upper_bound(left); edge != edges_.end() && *edge < end; ++edge) {
          SetWidth(*cell, std::exchange(left, *edge), *edge);
          // The cells that it spans already have no width of their own in the layout.
          const bool spansNext = cell->NextPar() && cell->NextPar()->Has(paprColMerge) && *right == end;
          // A spanned cell that serves as the next piece has an entry of its own, which is passed
          // over here. A new piece has none.
          right += spansNext;
          cell = spansNext ? cell->NextPar() : NewPiece(*cell);
        }
        SetWidth(*cell, std::exchange(left, end), end);
      }
    }
  }

 private:
  TParagraph* NewPiece(TParagraph& cell) const {
    TParagraph* piece = cell.AppendNewCell();
    if (modes_.Has(qxDoNotAddColspan)) return piece;
    // Only the leftmost piece starts the merge. When a piece is cut again it already has
    // paprColMerge, so it does not become a first one.
    cell.Put(paprColMergeFirst, !cell.Has(paprColMerge));
    piece->Include(paprColMerge);
    piece->Put(paprRowMerge, cell.Has(paprRowMerge));
    return piece;
  }

  // The last edge is that of the widest row itself.
  void SetWidth(TParagraph& cell, int left, int right) const {
    // Rounded edges can lie beyond the widest row, so both are limited to width_. The pieces of
    // that row then add up to its real width.
    const int width = std::min(right, width_) - std::min(left, width_);
    const bool relative = modes_.Has(qxSetColWidthPC);
    // Both kinds of width go before one is set, so that a cell never keeps the two side by side.
    cell.ADelAllIn({attr::COLWIDTH, attr::COLWIDTH_PC, attr::GridSpan});
    cell.ASet(relative ? attr::COLWIDTH_PC : attr::COLWIDTH,
              relative ? MulDiv(width, kWholeWidthPC, width_) : width);
  }

  TParagraph& table_;
  const TQXTableFillinColspanCellsModes modes_;
  const int res_;
  std::vector<int> rightEdges_;  // of all cells, in their order
  std::set<int> edges_;
  int width_ = 0;
};

}  // namespace

int EditorTables::TableCellWidth() {
  if (TableCell()) UpdateLayout();
  // The cell is asked for again after the layout. Outside a table the result is 0.
  return TableCell() ? TableCell()->CellWidthTwips() : 0;
}

void EditorTables::SetTableCellWidth(int twips) {
  TParagraph* cell = TableCell();
  if (!cell || Readonly()) return;
  TableChange change(*this);
  change.Save(cell, qxuUpdateAttr, qxutChangeTable);
  // A relative width left in place would stand beside the new one in twips.
  cell->ADel(attr::COLWIDTH_PC);
  cell->ASet(attr::COLWIDTH, twips);
  cell->ParentPar()->IncludeProps({paprMustInit, paprMustReformat});
  change.Done();
}

void EditorTables::TableFixAllCellWidths(int snapValue) {
  ChangeWidths(*this, TablesFrom(RTFData()->FirstPar(), true),
               [&](TParagraph& table) { table.FixAllCellWidths(snapValue); });
}

// Returns twips from one of three sources: the cell around a nested table, the area on the page,
// or the window when word wrap is on.
int EditorTables::RoomForTable(const TParagraph& table) {
  if (const TParagraph* cell = table.ParentCell()) return cell->IsWidthTw();
  if (!WordWrap()) {
    // The page or the column in which the layout has put it.
    const TQXVirtPage* page = table.RTFData() ? table.RTFData()->GetAPage(table.layout.pageNr) : nullptr;
    const TQXVirtPageImageLineRef* box = page ? page->GetLine(page->FindPar(&table)) : nullptr;
    if (box && box->rectNr < page->FreeRectCount() && page->XPixelsPerInch() > 0)
      return MulDiv(page->FreeRects()[box->rectNr].w, kTwipsPerInch, page->XPixelsPerInch());
    return RTFData()->GetPageProps(&table)->TextAreaWidth();
  }
  const DesktopSettings& desktop = Memo()->desktop;
  // Takes the zoom out, so 960 pixels at 200 percent count as 480. The lower limit of 1 avoids a
  // division by zero.
  const double pixels = desktop.windowWidth * 100.0 / std::max(CurrentZooming(), 1);
  return Trunc((pixels * kTwipsPerInch - desktop.xOffset) / Memo()->screenPixelsPerInch);
}

void EditorTables::TableMakeCellWidthPC(bool alsoSetTableWidthPC) {
  ChangeWidths(*this, TablesFrom(RTFData()->FirstPar(), true), [&](TParagraph& table) {
    table.FixAllRightCellWidths({.adjustByPercent = true, .convertToPercent = true});
    const std::optional<int> width = table.AGet(attr::BoxWidth);
    if (!alsoSetTableWidthPC || !width) return;
    table.ADel(attr::BoxWidth);
    // The share is worked out as a double and limited to the whole: 4500 in a room of 9000 gives
    // half of kWholeWidthPC, and 12000 gives kWholeWidthPC.
    if (const int room = RoomForTable(table); room > 0)
      table.ASet(attr::BoxWidth_PC, std::min(Round(1.0 * *width / room * kWholeWidthPC), kWholeWidthPC));
  });
}

void EditorTables::TableAdjustCellWidth(int minimumRightMargin) {
  ChangeWidths(*this, TablesFrom(RTFData()->FirstBodyPar(), false), [&](TParagraph& table) {
    const TQXRTFSectionProps& page = *RTFData()->GetPageProps(&table);
    const int toPageEdge = page.PageWidth() - page.LeftMargin() - table.AGetDef(attr::BoxMarginLeft, 0);
    int width = table.AGetDef(attr::BoxWidth,
                              table.ParentCell() ? RoomForTable(table) : toPageEdge - page.RightMargin());
    // Only a width that the table itself has is reduced. With 11000 to the page edge and a minimum
    // margin of 500, 10800 becomes 10500.
    if (table.AHasAttrib(attr::BoxWidth) && toPageEdge - width < minimumRightMargin) {
      width = toPageEdge - minimumRightMargin;
      table.ASet(attr::BoxWidth, width);
    }
    table.FixAllRightCellWidths({.adjustByPercent = true, .tableDefWidth = width});
  });
}

void EditorTables::TableNormalizeColCount(TParagraph* table, TQXTableFillinColspanCellsModes modes, int res) {
  constexpr int kFinestGrid = 72;  // twips
  if (table && !IsTablePar(table)) return;
  const bool allTexts = !table && modes.Has(qxLoopAllTexts);
  std::vector<TParagraph*> tables = TablesFrom(table      ? table
                                               : allTexts ? RTFData()->FirstPar()
                                                          : FirstPar(),
                                               allTexts);
  // With a given table, the walk ran on to the end of its text, so only that table stays, plus
  // those inside it if nested ones are wanted. Without one, tables at the top level stay and
  // nested ones need the flag.
  std::erase_if(tables, [&](const TParagraph* each) {
    if (table ? each == table : !each->ParentPar()) return false;
    return !modes.Has(qxLoopNestedTables) || (table && !table->Contains(each));
  });
  ChangeWidths(*this, tables, [&](TParagraph& each) {
    HideSelection();
    ColumnGrid(each, modes, std::max(res, kFinestGrid)).Apply();
  });
}

}  // namespace vexa
