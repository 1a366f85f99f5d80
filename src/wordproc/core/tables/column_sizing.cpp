// Sizing the columns of a table by what its cells hold. Lengths are device units.
#include <algorithm>
#include <numeric>

#include "platform/runtime/numbers.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/nesting.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/tables/row_col_array.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

// Added to the padding of each cell in the grid when it is measured.
constexpr int kCellSpacingTwips = 150;

// The width is what there is room for. With alignToWidth it is also to be filled, and paragraphs
// take it as their own.
struct SizingRequest {
  int width;
  bool alignToWidth;
  // A table measures its cells and then sizes them. If measuring sized nested tables too, the work would
  // double with every level.
  bool measureOnly = false;
  // Counts levels of paragraphs: a table's cells are two below it, past the row, and a table in a
  // cell is three below. SizeParagraph stops beyond kMaxNesting and leaves the range as it was.
  int depth = 0;
};

void SizeParagraph(TParagraph& par, SizingRequest request, WidthRange& range);

int NearestX(const TParagraph& par, int twips) {
  return MulDiv(twips, XResolution(par), kTwipsPerInch);
}

// Sums of widths from a file stay far from overflowing.
int AddWidths(int a, int b) {
  return static_cast<int>(std::clamp<int64_t>(int64_t{a} + b, INT32_MIN / 4, INT32_MAX / 4));
}

// Both ends only grow, so one range can gather many paragraphs.
void Raise(WidthRange& range, int min, int max) {
  range = {std::max(range.min, min), std::max(range.max, max)};
}

// Sizes one table in a single Run. Measure finds for each column the least right edge and the
// widest content, then the edges are settled, and Apply hands them to the cells. Nested tables
// come back here through SizeParagraph.
class TableSizing {
 public:
  TableSizing(TParagraph& table, SizingRequest request)
      : table_(table),
        request_(request),
        grid_(&table),
        columns_(grid_.ColCount()),
        available_(request.width) {}

  // There are three outcomes. Content that fits with room to spare gets its full width: maxima of
  // 100 and 200 in 600 give edges at 100 and 300. With alignToWidth the columns are fitted to the
  // available width. Otherwise they keep their least edges, which are applied only when every cell
  // has a width of its own. The range is raised in each case, as the outer table needs it even
  // when only measuring.
  void Run(WidthRange& range) {
    ChooseWidth();
    if (columns_.empty()) return;
    Measure();
    int contentMax = 0;
    for (const Column& column : columns_) contentMax = AddWidths(contentMax, column.max);
    const int edge = columns_.back().edge;
    if (!request_.alignToWidth && contentMax < available_) {
      table_.layout.isWidth = contentMax;
      Raise(range, edge, contentMax);
      for (int col = 0; col < Count(); ++col)
        columns_[col].edge = AddWidths(EdgeBefore(col), columns_[col].max);
      return Apply();
    }
    Raise(range, edge, widestRow_);
    if (!hasAutomaticCells_) SettleOnFixedWidths(edge);
    if (request_.alignToWidth) {
      FillAvailable(edge);
      Raise(range, available_, available_);
    }
    if (request_.alignToWidth || !hasAutomaticCells_)
      Apply();
    else if (!request_.measureOnly)
      SizeNestedTables();
  }

 private:
  struct Column {
    int min = 0;
    int max = 0;
    int edge = 0;  // the right one
  };

  int Count() const { return grid_.ColCount(); }
  int EdgeBefore(int col) const { return col > 0 ? columns_[col - 1].edge : 0; }
  // The first cell of a span must not carry qxflIsColSpan itself, as the search stops there.
  int SpanStart(int row, int col) const {
    while (grid_.GetFlags(row, col).Has(qxflIsColSpan)) --col;
    return col;
  }
  bool EndsSpan(int row, int col) const {
    const TQXRowColArrayFlags flags = grid_.GetFlags(row, col);
    return flags.Has(qxflIsColSpanLast) || !flags.HasAny({qxflIsColSpanFirst, qxflIsColSpan});
  }

  // A width in twips comes before a share, and a share counts only with alignToWidth. Without
  // either the table's width is 0 for now and the available width stays. A table wider than its
  // room keeps that width, but its columns get no more than the room.
  void ChooseWidth() {
    const int share = table_.AGetDef(attr::BoxWidth_PC, 0);
    int& width = table_.layout.isWidth;
    if (const auto twips = table_.AGet(attr::BoxWidth))
      width = NearestX(table_, *twips);
    else if (request_.alignToWidth)
      width = share >= 1 ? MulDiv(available_, share, kWholeWidthPC) : available_;
    else
      return void(width = 0);
    available_ = std::min(available_, width);
  }

  // How the cell that ends at this place is measured; aligned when it has a width of its own.
  SizingRequest RequestFor(int row, int col) const {
    SizingRequest request{available_, false, true, request_.depth + 2};
    const TParagraph& cell = *grid_.GetCells(row, col);
    // What the span can use begins at its first column. The edges left of it are final by now,
    // because Measure goes column by column.
    if (const int start = SpanStart(row, col); start < col) {
      request.width -= EdgeBefore(start);
    } else if (const auto twips = cell.AGet(attr::COLWIDTH)) {
      request.width = std::min(available_, NearestX(cell, *twips));
      request.alignToWidth = true;
    } else if (const auto share = table_.ParentPar() ? std::nullopt : cell.AGet(attr::COLWIDTH_PC)) {
      // Shares are relative to the sum of those in the first row: with 20, 30 and 50 there and 600
      // available, 30 gives 180. A later row can hold a share above that sum; its cell is then cut
      // to the available width and counts as automatic.
      const int width = MulDiv(available_, *share, allShares_);
      request.alignToWidth = width <= available_;
      request.width = std::min(width, available_);
    }
    request.width = std::max(request.width, 0);
    return request;
  }

  // Columns must be the outer loop. A cell needs the edge before its column, and a span needs its
  // row's B from before its start. Each edge starts at the one before it, so edges never go back.
  void Measure() {
    for (int col = 0; col < Count(); ++col)
      allShares_ = AddWidths(allShares_, AGetDef(grid_.GetCells(0, col), attr::COLWIDTH_PC, 0));
    if (allShares_ == 0) allShares_ = kWholeWidthPC;
    for (int col = 0; col < Count(); ++col) {
      columns_[col].edge = EdgeBefore(col);
      for (int row = 0; row < grid_.RowCount(); ++row)
        if (grid_.GetCells(row, col)) MeasureCell(row, col);
    }
  }

  void MeasureCell(int row, int col) {
    const int start = SpanStart(row, col);
    WidthRange content;
    bool fixed = false;
    // The content of a span is measured once, at its last column; the places before that only
    // count padding and spacing.
    if (EndsSpan(row, col)) {
      const SizingRequest request = RequestFor(row, col);
      fixed = request.alignToWidth;
      // A width of its own is the least that the cell takes, and wider content can still raise it.
      if (fixed) content.min = request.width;
      SizeParagraph(*grid_.GetCells(row, start), request, content);
    }
    // A place inside a span counts as automatic too, so a table with such spans does not settle on
    // fixed widths.
    hasAutomaticCells_ |= !fixed;
    const TParagraph& cell = *grid_.GetCells(row, col);
    // Padding is in twips, so it is converted together with the spacing: 100 on each side makes
    // 350 twips, or 23 units at 96 to the inch.
    const int padding = PaddingOfCell(cell, attr::PaddingLeft).value_or(0) +
                        PaddingOfCell(cell, attr::PaddingRight).value_or(0);
    const int spacing = NearestX(table_, padding + kCellSpacingTwips);
    content = {AddWidths(content.min, spacing), AddWidths(content.max, spacing)};

    Column& column = columns_[col];
    column.min = std::max(column.min, content.min);
    column.max = std::max(column.max, content.max);
    // A span pushes only the right edge of its last column. If it starts at 0 and needs 300, that
    // edge is at 300 or more, wherever the edges inside it are.
    column.edge = std::max(column.edge, AddWidths(EdgeBefore(start), content.min));
    grid_.SetB(row, col, AddWidths(grid_.GetB(row, start - 1), content.max));
    widestRow_ = std::max(widestRow_, grid_.GetB(row, col));
  }

  // Every cell has a width here, so a table that asks for more than their sum is narrowed to it.
  // The new width is also written as an attribute, in twips, to agree with the layout.
  void SettleOnFixedWidths(int edge) {
    table_.Include(paprDisableAutoFit);
    if (edge >= table_.layout.isWidth) return;
    table_.layout.isWidth = edge;
    table_.ASet(attr::BoxWidth, MulDiv(edge, kTwipsPerInch, XResolution(table_)));
    available_ = std::min(available_, edge);
  }

  // Columns grow or shrink by the widths that their content could use. Only wide ones that can wrap shrink.
  void FillAvailable(int edge) {
    // With fewer units than columns nothing can be shared out. The edges 0, 1, 2 and so on are at
    // least in order.
    if (available_ < Count()) {
      for (int col = 0; col < Count(); ++col) columns_[col].edge = col;
      return;
    }
    const int extra = available_ - edge;
    // Two thirds of an average column: with an edge of 900 and three columns, 200. Narrower ones
    // do not shrink.
    const int wide = MulDiv(edge, 2, 3 * Count());
    std::vector<int> weights;
    for (const Column& column : columns_) {
      const bool takesPart = extra > 0 || (column.min >= wide && column.max != column.min);
      weights.push_back(Count() == 1 ? 1 : takesPart ? column.max : 0);
    }
    const int total = std::accumulate(weights.begin(), weights.end(), 0, AddWidths);
    // This column takes what rounding leaves over. If no column has a weight, the first takes all
    // the growth, while a shrinking is left to the last column.
    int lastWeighted = Count() - 1;
    while (lastWeighted > 0 && weights[lastWeighted] == 0) --lastWeighted;
    if (total <= 0) lastWeighted = extra > 0 ? 0 : -1;
    int given = 0;
    for (int col = 0; col < Count(); ++col) {
      const bool takesRest = col == lastWeighted || col == Count() - 1;
      // The changes add up from left to right because each one moves all edges after it. Edges 100
      // and 300 with 60 to give and weights 100 and 200 become 120 and 360.
      const int change = takesRest ? extra - given : total > 0 ? MulDiv(extra, weights[col], total) : 0;
      // A column that would lose more than its minimum is passed over, and what it leaves is still
      // in the rest.
      if (-change <= columns_[col].min) given += change;
      columns_[col].edge += given;
    }
  }

  template <class Visit>
  void ForSpans(Visit visit) {
    // Visits each span once, at its last place, and a single cell as a span of one. A row ends at
    // the first place without a cell, so rows may be of different length.
    for (int row = 0; row < grid_.RowCount(); ++row)
      for (int col = 0; grid_.GetCells(row, col); ++col)
        if (EndsSpan(row, col)) visit(row, SpanStart(row, col), col);
  }

  void Apply() {
    if (request_.measureOnly) return;
    ForSpans([&](int row, int start, int end) {
      // The first cell of a span gets the whole width, so the merged ones must have none.
      for (int col = start + 1; col <= end; ++col) grid_.GetCells(row, col)->layout.isWidth = 0;
      // A row's last cell reaches to the table's right edge. With edges 100, 200 and 300, the
      // second of only two cells gets 200.
      const int right = columns_[grid_.GetCells(row, end + 1) ? end : Count() - 1].edge;
      WidthRange unused;
      SizeParagraph(*grid_.GetCells(row, start),
                    {std::max(right - EdgeBefore(start), 0), true, false, request_.depth + 2}, unused);
    });
  }

  // The columns keep their widths, but the nested tables have only been measured so far. They get
  // the same request again, now to be carried out.
  void SizeNestedTables() {
    ForSpans([&](int row, int start, int end) {
      SizingRequest request = RequestFor(row, end);
      request.measureOnly = false;
      WidthRange unused;
      SizeParagraph(*grid_.GetCells(row, start), request, unused);
    });
  }

  TParagraph& table_;
  const SizingRequest request_;
  // Declared before columns_, whose size is taken from it.
  TQXRowColArray grid_;  // B: the right edge that the row's content could reach
  std::vector<Column> columns_;
  int available_;
  int allShares_ = 0;
  int widestRow_ = 0;
  bool hasAutomaticCells_ = false;
};

// Walks the paragraph and its descendants. A table among them is sized as a whole and then stepped
// over, so its cells are not counted twice.
void SizeParagraph(TParagraph& root, SizingRequest request, WidthRange& range) {
  if (request.depth > kMaxNesting) return;
  if (root.ParagraphType() == qxIsTable) return TableSizing(root, request).Run(range);
  if (IsRow(&root)) return;
  EngineLink* engine = root.Document() ? root.Document()->RTFEngine() : nullptr;
  ++request.depth;
  for (TParagraph* par = &root; par;) {
    if (par->ParagraphType() == qxIsTable) {
      SizeParagraph(*par, request, range);
      par = par->NextAfter(&root);
      continue;
    }
    // Must come before the widths are read, as a paragraph that is still to be initialised has no
    // valid ones.
    if (engine && par->Has(paprMustInit)) engine->InitializePar(par->RTFData(), par, 0, par->CharCount());
    if (request.alignToWidth) par->layout.isWidth = request.width;
    Raise(range, par->layout.minWidth, par->layout.maxWidth);
    par = par->NextWithin(&root);
  }
}

// Twips fix the maximum and leave the minimum as it was, while a share fixes both. An automatic
// cell starts from an equal part of the page.
void SetOwnWidthRange(TParagraph& cell, int pageWidth, int columnCount) {
  ParagraphLayout& layout = cell.layout;
  cell.Exclude(qxstCellAutoWidth);
  if (const auto twips = cell.AGet(attr::COLWIDTH)) {
    layout.isWidth = layout.maxWidth = NearestX(cell, *twips);
  } else if (const auto share = cell.AGet(attr::COLWIDTH_PC)) {
    layout.isWidth = layout.minWidth = layout.maxWidth = MulDiv(pageWidth, *share, kWholeWidthPC);
  } else {
    // CalcMinimumWidth only raises this value, so an old one would stay.
    layout.maxWidth = 0;
    layout.minWidth = cell.CalcMinimumWidth(layout.maxWidth);
    layout.isWidth = MulDiv(pageWidth, 1, columnCount);
    cell.Include(qxstCellAutoWidth);
  }
}

// Turns each column's minimum into its width, so that they add up to the page's.
void ShareOut(std::vector<WidthRange>& columns, int pageWidth) {
  double sumMin = 0;
  double sumMax = 0;
  for (const WidthRange& column : columns) {
    sumMin += column.min;
    sumMax += column.max;
  }
  // If even the widest content leaves room, growth starts from the maxima. For a page of 600 and
  // maxima of 100 and 300, the 200 left are split 50 to 150, which gives 150 and 450.
  if (sumMax < pageWidth) {
    for (WidthRange& column : columns) column.min = column.max;
    sumMin = sumMax;
  }
  int rest = pageWidth;
  for (WidthRange& column : columns) {
    const double share = sumMax > 0 ? column.max / sumMax : 1.0 / static_cast<double>(columns.size());
    const int width = AddWidths(column.min, Round((pageWidth - sumMin) * share));
    // The last column takes the rest, and with it the rounding. A width that comes out negative
    // falls back to half the minimum.
    column.min = &column == &columns.back() ? std::max(rest, 0) : width >= 0 ? width : column.min / 2;
    rest = AddWidths(rest, -column.min);
  }
}

}  // namespace

int TParagraph::UpdateMinMaxWidth(int pageWidth, bool alignToWidth, WidthRange& range) {
  // Sizing can write attributes, such as the table's width in SettleOnFixedWidths.
  const UndoPause pause(*this);
  SizeParagraph(*this, {pageWidth, alignToWidth}, range);
  return layout.isWidth;
}

// Two passes, because a column's width depends on its cells in all rows. Merged cells add nothing
// to the column but get its width as well.
void TParagraph::UpdateTableMinMaxWidth(int pageWidth) {
  if (type_ != qxIsTable) return;
  const TQXRowColArray grid(this);
  const auto forCells = [&](auto visit) {
    for (int row = 0; row < grid.RowCount(); ++row)
      for (int col = 0; grid.GetCells(row, col); ++col) visit(*grid.GetCells(row, col), col);
  };
  std::vector<WidthRange> columns(grid.ColCount());
  forCells([&](TParagraph& cell, int col) {
    SetOwnWidthRange(cell, pageWidth, grid.ColCount());
    if (!cell.Has(paprColMerge)) Raise(columns[col], cell.layout.minWidth, cell.layout.maxWidth);
  });
  ShareOut(columns, pageWidth);
  forCells([&](TParagraph& cell, int col) {
    cell.SetMinMaxWidth(columns[col].min, columns[col].max);
    cell.layout.isWidth = columns[col].min;
  });
}

int TParagraph::CalcMinimumWidth(int& maximum) {
  if (Document() && Document()->Formatter()) return Document()->Formatter()->CalcMinimumWidth(this, maximum);
  int widestWord = 0;
  // A cell is measured with all that stands in it, another paragraph alone.
  for (const TParagraph* par = this; par; par = Has(paprIsTable) ? par->NextWithin(this) : nullptr) {
    int word = 0;
    int all = 0;
    for (int pos = 0; !par->charPos_.empty() && pos < par->CharCount(); ++pos) {
      all = AddWidths(all, par->charPos_[pos].width);
      // A space or control character ends a word: "ab cde" with 10 for each character gives 30 as
      // the widest word and 60 as the maximum.
      word = par->text_[pos] > u' ' ? AddWidths(word, par->charPos_[pos].width) : 0;
      widestWord = std::max(widestWord, word);
    }
    maximum = std::max(maximum, all);
  }
  return widestWord;
}

}  // namespace vexa
