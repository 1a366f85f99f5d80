#include "wordproc/engine/layout/column_sizing.h"

#include <algorithm>
#include <numeric>

#include "platform/runtime/limits.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/tables/row_col_array.h"
#include "wordproc/engine/base/engine_basis.h"

namespace vexa::layout {
namespace {

constexpr int kCellSpacingTwips = 150;

struct SizingRequest {
  int width;
  bool alignToWidth;
  // A table measures its cells and then sizes them. If measuring sized nested tables too, the work would
  // double with every level.
  bool measureOnly = false;
  int depth = 0;
};

void SizeParagraph(const Settings& settings, TParagraph& par, SizingRequest request, WidthRange& range);

// Sums of widths from a file stay far from overflowing.
int AddWidths(int a, int b) {
  return static_cast<int>(std::clamp<int64_t>(int64_t{a} + b, INT32_MIN / 4, INT32_MAX / 4));
}

void Raise(WidthRange& range, int min, int max) {
  range = {std::max(range.min, min), std::max(range.max, max)};
}

class TableSizing {
 public:
  TableSizing(const Settings& settings, TParagraph& table, SizingRequest request)
      : settings_(settings),
        table_(table),
        request_(request),
        grid_(&table),
        columns_(grid_.ColCount()),
        available_(request.width) {}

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
  int SpanStart(int row, int col) const {
    while (grid_.GetFlags(row, col).Has(qxflIsColSpan)) --col;
    return col;
  }
  bool EndsSpan(int row, int col) const {
    const TQXRowColArrayFlags flags = grid_.GetFlags(row, col);
    return flags.Has(qxflIsColSpanLast) || !flags.HasAny({qxflIsColSpanFirst, qxflIsColSpan});
  }

  void ChooseWidth() {
    const int share = table_.AGetDef(attr::BoxWidth_PC, 0);
    int& width = table_.layout.isWidth;
    if (const auto twips = table_.AGet(attr::BoxWidth))
      width = settings_.X(*twips);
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
    if (const int start = SpanStart(row, col); start < col) {
      request.width -= EdgeBefore(start);
    } else if (const auto twips = cell.AGet(attr::COLWIDTH)) {
      request.width = std::min(available_, settings_.X(*twips));
      request.alignToWidth = true;
    } else if (const auto share = table_.ParentPar() ? std::nullopt : cell.AGet(attr::COLWIDTH_PC)) {
      const int width = MulDiv(available_, *share, allShares_);
      request.alignToWidth = width <= available_;
      request.width = std::min(width, available_);
    }
    request.width = std::max(request.width, 0);
    return request;
  }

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
    if (EndsSpan(row, col)) {
      const SizingRequest request = RequestFor(row, col);
      fixed = request.alignToWidth;
      if (fixed) content.min = request.width;
      SizeParagraph(settings_, *grid_.GetCells(row, start), request, content);
    }
    hasAutomaticCells_ |= !fixed;
    const TParagraph& cell = *grid_.GetCells(row, col);
    const int padding = PaddingOfCell(cell, attr::PaddingLeft).value_or(0) +
                        PaddingOfCell(cell, attr::PaddingRight).value_or(0);
    const int spacing = settings_.X(padding + kCellSpacingTwips);
    content = {AddWidths(content.min, spacing), AddWidths(content.max, spacing)};

    Column& column = columns_[col];
    column.min = std::max(column.min, content.min);
    column.max = std::max(column.max, content.max);
    column.edge = std::max(column.edge, AddWidths(EdgeBefore(start), content.min));
    grid_.SetB(row, col, AddWidths(grid_.GetB(row, start - 1), content.max));
    widestRow_ = std::max(widestRow_, grid_.GetB(row, col));
  }

  void SettleOnFixedWidths(int edge) {
    table_.Include(paprDisableAutoFit);
    if (edge >= table_.layout.isWidth) return;
    table_.layout.isWidth = edge;
    table_.ASet(attr::BoxWidth, settings_.XInTwips(edge));
    available_ = std::min(available_, edge);
  }

  // Columns grow or shrink by the widths that their content could use. Only wide ones that can wrap shrink.
  void FillAvailable(int edge) {
    if (available_ < Count()) {
      for (int col = 0; col < Count(); ++col) columns_[col].edge = col;
      return;
    }
    const int extra = available_ - edge;
    const int wide = MulDiv(edge, 2, 3 * Count());
    std::vector<int> weights;
    for (const Column& column : columns_) {
      const bool takesPart = extra > 0 || (column.min >= wide && column.max != column.min);
      weights.push_back(Count() == 1 ? 1 : takesPart ? column.max : 0);
    }
    const int total = std::accumulate(weights.begin(), weights.end(), 0, AddWidths);
    int lastWeighted = Count() - 1;
    while (lastWeighted > 0 && weights[lastWeighted] == 0) --lastWeighted;
    if (total <= 0) lastWeighted = extra > 0 ? 0 : -1;
    int given = 0;
    for (int col = 0; col < Count(); ++col) {
      const bool takesRest = col == lastWeighted || col == Count() - 1;
      const int change = takesRest ? extra - given : total > 0 ? MulDiv(extra, weights[col], total) : 0;
      if (-change <= columns_[col].min) given += change;
      columns_[col].edge += given;
    }
  }

  template <class Visit>
  void ForSpans(Visit visit) {
    for (int row = 0; row < grid_.RowCount(); ++row)
      for (int col = 0; grid_.GetCells(row, col); ++col)
        if (EndsSpan(row, col)) visit(row, SpanStart(row, col), col);
  }

  void Apply() {
    if (request_.measureOnly) return;
    ForSpans([&](int row, int start, int end) {
      for (int col = start + 1; col <= end; ++col) grid_.GetCells(row, col)->layout.isWidth = 0;
      const int right = columns_[grid_.GetCells(row, end + 1) ? end : Count() - 1].edge;
      WidthRange unused;
      SizeParagraph(settings_, *grid_.GetCells(row, start),
                    {std::max(right - EdgeBefore(start), 0), true, false, request_.depth + 2}, unused);
    });
  }

  void SizeNestedTables() {
    ForSpans([&](int row, int start, int end) {
      SizingRequest request = RequestFor(row, end);
      request.measureOnly = false;
      WidthRange unused;
      SizeParagraph(settings_, *grid_.GetCells(row, start), request, unused);
    });
  }

  const Settings& settings_;
  TParagraph& table_;
  const SizingRequest request_;
  TQXRowColArray grid_;  // B: the right edge that the row's content could reach
  std::vector<Column> columns_;
  int available_;
  int allShares_ = 0;
  int widestRow_ = 0;
  bool hasAutomaticCells_ = false;
};

void SizeParagraph(const Settings& settings, TParagraph& root, SizingRequest request, WidthRange& range) {
  if (request.depth > kMaxNesting) return;
  if (root.ParagraphType() == qxIsTable) return TableSizing(settings, root, request).Run(range);
  if (root.ParagraphType() == qxIsTableRow) return;
  ++request.depth;
  for (TParagraph* par = &root; par;) {
    if (par->ParagraphType() == qxIsTable) {
      SizeParagraph(settings, *par, request, range);
      par = par->NextAfter(&root);
      continue;
    }
    if (settings.engine && par->Has(paprMustInit))
      settings.engine->InitializePar(&settings.block, par, 0, kMaxTextPosition);
    if (request.alignToWidth) par->layout.isWidth = request.width;
    Raise(range, par->layout.minWidth, par->layout.maxWidth);
    par = par->NextWithin(&root);
  }
}

int CalcMinimumWidth(TParagraph& cell, int& maximum) {
  if (auto* formatter = cell.Document()->Formatter()) return formatter->CalcMinimumWidth(&cell, maximum);
  int widestWord = 0;
  for (TParagraph* par = &cell; par; par = cell.Has(paprIsTable) ? par->NextWithin(&cell) : nullptr) {
    const std::span<const TQXCharPos> measured = par->CharPos();
    int word = 0;
    int all = 0;
    for (size_t pos = 0; pos < measured.size() && pos < par->CharItem().size(); ++pos) {
      all = AddWidths(all, measured[pos].width);
      word = par->CharItem()[pos] > u' ' ? AddWidths(word, measured[pos].width) : 0;
      widestWord = std::max(widestWord, word);
    }
    maximum = std::max(maximum, all);
  }
  return widestWord;
}

void SetOwnWidthRange(const Settings& settings, TParagraph& cell, int pageWidth, int columnCount) {
  ParagraphLayout& layout = cell.layout;
  cell.Exclude(qxstCellAutoWidth);
  if (const auto twips = cell.AGet(attr::COLWIDTH)) {
    layout.isWidth = layout.maxWidth = settings.X(*twips);
  } else if (const auto share = cell.AGet(attr::COLWIDTH_PC)) {
    layout.isWidth = layout.minWidth = layout.maxWidth = MulDiv(pageWidth, *share, kWholeWidthPC);
  } else {
    layout.maxWidth = 0;
    layout.minWidth = CalcMinimumWidth(cell, layout.maxWidth);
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
  if (sumMax < pageWidth) {
    for (WidthRange& column : columns) column.min = column.max;
    sumMin = sumMax;
  }
  int rest = pageWidth;
  for (WidthRange& column : columns) {
    const double share = sumMax > 0 ? column.max / sumMax : 1.0 / static_cast<double>(columns.size());
    const int width = AddWidths(column.min, Round((pageWidth - sumMin) * share));
    column.min = &column == &columns.back() ? std::max(rest, 0) : width >= 0 ? width : column.min / 2;
    rest = AddWidths(rest, -column.min);
  }
}

}  // namespace

int UpdateMinMaxWidth(const Settings& settings, TParagraph& table, int pageWidth, bool alignToWidth,
                      WidthRange& range) {
  const paragraph_tools::UndoPause pause(table);
  SizeParagraph(settings, table, {pageWidth, alignToWidth}, range);
  return table.layout.isWidth;
}

void UpdateTableMinMaxWidth(const Settings& settings, TParagraph& table, int pageWidth) {
  if (table.ParagraphType() != qxIsTable) return;
  const TQXRowColArray grid(&table);
  const auto forCells = [&](auto visit) {
    for (int row = 0; row < grid.RowCount(); ++row)
      for (int col = 0; grid.GetCells(row, col); ++col) visit(*grid.GetCells(row, col), col);
  };
  std::vector<WidthRange> columns(grid.ColCount());
  forCells([&](TParagraph& cell, int col) {
    SetOwnWidthRange(settings, cell, pageWidth, grid.ColCount());
    if (!cell.Has(paprColMerge)) Raise(columns[col], cell.layout.minWidth, cell.layout.maxWidth);
  });
  ShareOut(columns, pageWidth);
  forCells([&](TParagraph& cell, int col) {
    cell.SetMinMaxWidth(columns[col].min, columns[col].max);
    cell.layout.isWidth = columns[col].min;
  });
}

}  // namespace vexa::layout
