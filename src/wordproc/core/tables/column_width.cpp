/*
 * Sets the width of one column and rewrites the cell widths of the table's rows to suit.
 * ColumnChange first takes the columns of the cell's row, with their old edges and what they ask
 * for, and decides on a new length for each. Apply then goes through the rows and gives each cell
 * the lengths of the columns that it covers. Columns whose width was given hold on to it, and the
 * others give way.
 */
#include "wordproc/core/tables/column_width.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/tables/asked_width.h"
#include "wordproc/core/tables/saved_widths.h"

namespace vexa {
namespace {

using paragraph_tools::IsRow;

constexpr int kNearEdge = 72;  // twips that cells in line may be apart

struct Length {
  double twips = 0, share = 0;  // the second of what the first leave in the row, from 0 to 1
  // The part is how much of a column is covered, from 0 to 1; a cell over half a column of 4000
  // twips gets 2000.
  void Add(const Length& other, double part) {
    twips += other.twips * part;
    share += other.share * part;
  }
};

struct Column {
  double left, right;  // twips, before the change
  bool isGiven;        // else its width gives way
  Length now = {};     // at first what the cell asks for
  double Width() const { return right - left; }
};

// Of the cells of a row, each with the parts that are merged into it.
std::vector<Column> ColumnsOf(const TParagraph& row, const std::vector<int>& edges) {
  // The edges are the right ones, one for each cell. A merged cell widens the column before it and
  // adds what it asks for, but the first cell starts a column even when it is marked as merged.
  std::vector<Column> columns;
  auto edge = edges.begin();
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar(), ++edge) {
    if (columns.empty() || !cell->Has(paprColMerge)) {
      const double left = columns.empty() ? 0 : columns.back().right;
      columns.push_back({left, left, cell->AHasAttrib(attr::GivenWidth)});
    }
    Column& column = columns.back();
    column.right = std::max<double>(*edge, column.right);
    const AskedWidth asked = AskedWidth::Of(*cell);
    column.now.twips += asked.twips;
    column.now.share += asked.share / static_cast<double>(kWholeWidthPC);
  }
  return columns;
}

class ColumnChange {
 public:
  ColumnChange(TParagraph& cell, int width, bool isShare)
      : firstRow_(*cell.ParentPar()->FirstSibling()),
        tableWidth_(WidthOfTable(firstRow_)),
        shared_(&firstRow_, tableWidth_, {}) {
    std::vector<int> edges;
    shared_.GetEdges(*cell.ParentPar(), edges);
    columns_ = ColumnsOf(*cell.ParentPar(), edges);
    // Counts the columns that start after the first, up to the cell, so a merged cell names the
    // column that it belongs to.
    size_t named = 0;
    for (const TParagraph* left = &cell; left->PrevPar(); left = left->PrevPar())
      named += !left->Has(paprColMerge);
    named_ = std::min(named, columns_.size() - 1);
    // If all widths were given already, nothing could make room for the change. Then only the
    // named column stays given.
    const bool wasGiven = std::exchange(columns_[named_].isGiven, true);
    if (wasGiven && std::ranges::all_of(columns_, &Column::isGiven))
      for (Column& column : columns_) column.isGiven = &column == &columns_[named_];
    // Shares are kept only where no other cell of the row has given twips. Otherwise the share is
    // turned into twips: half of a table of 9000 is 4500.
    if (isShare && InSharesOnly(cell))
      ShareOut(width / static_cast<double>(kWholeWidthPC));
    else
      Measure(isShare ? tableWidth_ * static_cast<double>(width) / kWholeWidthPC : width);
  }

  void Apply() {
    std::vector<int> edges;
    for (TParagraph* row = &firstRow_; row; row = row->NextPar()) {
      if (!IsRow(row) || !row->HasChildren()) continue;
      shared_.GetEdges(*row, edges);
      Length sum, written;
      double left = 0;
      auto edge = edges.begin();
      for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar(), ++edge) {
        // Edges that nearly meet a column's are moved onto it, or a cell would pick up a sliver of
        // the next column.
        const double right = InLine(std::max<double>(*edge, left));
        if (right <= left) continue;  // a merged one without a width of its own
        SetWidth(*cell, left, right, sum, written);
        left = right;
      }
    }
  }

 private:
  // No column that was given twips is beside it.
  bool InSharesOnly(const TParagraph& cell) const {
    for (const TParagraph* each = cell.FirstSibling(); each; each = each->NextPar())
      if (each != &cell && each->AHasAttrib(attr::GivenWidth) && each->AGetDef(attr::COLWIDTH, 0) > 0)
        return false;
    return true;
  }

  double WidthOfOpen() const {
    double sum = 0;
    for (const Column& column : columns_) sum += column.isGiven ? 0 : column.Width();
    return sum;
  }

  void ShareOut(double share) {
    // With three columns of 3000 and one set to half, the open two split the other half, a quarter
    // each. If the given ones leave less than kLeastRest, open columns count by their old part of
    // the table.
    columns_[named_].now.share = share;
    double rest = 1;
    for (const Column& column : columns_) rest -= column.isGiven ? column.now.share : 0;
    // Without a decent rest the layout narrows them all.
    constexpr double kLeastRest = 0.02;
    const double open = WidthOfOpen();
    const double scale = open > 0 && rest >= kLeastRest ? rest / open : 1.0 / tableWidth_;
    double sum = 0;
    for (Column& column : columns_) {
      column.now = {0, column.isGiven ? column.now.share : column.Width() * scale};
      sum += column.now.share;
    }
    // The last one would take more or less than its share.
    if (sum > 0 && sum - columns_.back().now.share < 1)
      for (Column& column : columns_) column.now.share /= sum;
  }

  void Measure(double twips) {
    const double open = WidthOfOpen();
    for (Column& column : columns_) {
      // Open columns split what the twips leave, by their old widths: 2000 and 4000 get one and
      // two thirds. Given shares become the twips that they measured, and the named column is set
      // last, over whatever it had.
      if (!column.isGiven)
        column.now = {0, column.Width() / open};
      else if (column.now.share > 0)
        column.now = {column.Width(), 0};
    }
    columns_[named_].now = {twips, 0};
  }

  double InLine(double x) const {
    for (const Column& column : columns_)
      if (std::abs(column.right - x) <= kNearEdge) return column.right;
    return x;
  }

  // Must be called from left to right, as both lengths run on through the row.
  void SetWidth(TParagraph& cell, double left, double right, Length& sum, Length& written) const {
    bool isGiven = true;
    for (const Column& column : columns_) {
      const double covered = std::min(right, column.right) - std::max(left, column.left);
      if (covered <= 0 || column.Width() <= 0) continue;
      // Takes from each column in proportion to how much of its old width the cell covers.
      sum.Add(column.now, covered / column.Width());
      isGiven &= column.isGiven;
    }
    // Edges are rounded and not widths, so that rows stay in line.
    const double twips = std::round(sum.twips), share = std::round(sum.share * kWholeWidthPC);
    // Each cell gets the difference between two rounded totals. Three thirds of 100 would end at
    // 33, 67 and 100, so the cells get 33, 34 and 33 and nothing is lost. The limit keeps the
    // number within an int.
    const int width = static_cast<int>(std::min(twips - written.twips, 1e8)),
              part = static_cast<int>(share - written.share);
    AskedWidth{width, part}.PutOn(cell);
    // A cell over several columns counts as given only if all of them are.
    if (isGiven)
      cell.ASet(attr::GivenWidth, 1);
    else
      cell.ADel(attr::GivenWidth);
    written = {twips, share};
  }

  TParagraph& firstRow_;
  const int tableWidth_;
  const SharedWidth shared_;
  std::vector<Column> columns_;  // of the cell's row
  size_t named_ = 0;
};

}  // namespace

// The width is in twips, or with isShare in parts of kWholeWidthPC. Nothing happens for a
// paragraph outside a row or a width of zero or less.
void SetColumnWidth(TParagraph& cell, int width, bool isShare) {
  if (IsRow(cell.ParentPar()) && width > 0) ColumnChange(cell, width, isShare).Apply();
}

}  // namespace vexa
