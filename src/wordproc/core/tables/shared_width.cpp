#include "wordproc/core/tables/shared_width.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/runtime/numbers.h"
#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {
namespace {

constexpr int kWidestRow = 1 << 28;

// Whether it is merged into the cell before it.
bool IsPart(const TParagraph& cell) {
  return cell.Has(paprColMerge) && cell.PrevPar();
}

bool HasFixed(const TParagraph& row) {
  return row.AGetAllColWidth() != 0;
}

}  // namespace

const TParagraph* NextRowOfTable(const TParagraph& row) {
  const TParagraph* parent = row.ParentPar();
  return parent && parent->ParagraphType() == qxIsTable ? row.NextPar() : nullptr;
}

SharedWidth::SharedWidth(const TParagraph* firstRow, int width, Options options)
    : options_(std::move(options)), width_(width), named_(width), widestFixed_(width), asked_(width) {
  if (!options_.columns.empty() || options_.byContent || width <= 0) return;
  for (const TParagraph* row = firstRow; row && !isCrowded_; row = NextRowOfTable(*row))
    isCrowded_ = IsCrowdedBy(*row);
  int widest = 0;
  std::vector<int> widths;
  for (const bool isFixed : {true, false}) {
    for (const TParagraph* row = firstRow; row; row = NextRowOfTable(*row))
      if (HasFixed(*row) == isFixed) widest = std::max(widest, AskedBy(*row, widths));
    if (isFixed) widestFixed_ = std::max(widest, named_);
  }
  if (widest > 0) asked_ = widest;
}

int SharedWidth::Units(int twips) const {
  return options_.unitsPerInch == kTwipsPerInch ? twips : MulDiv(twips, options_.unitsPerInch, kTwipsPerInch);
}

// Less is no room for a cell that takes what the others leave.
int SharedWidth::LeastRest(int cells) const {
  constexpr int kNarrowColumn = 400;  // twips
  return std::min(Units(kNarrowColumn), named_ / (4 * cells));
}

int SharedWidth::WholeOf(const TParagraph& row) const {
  return HasFixed(row) ? named_ : widestFixed_;
}

int SharedWidth::BesideFixed(const TParagraph& row) const {
  return named_ - Units(row.AGetAllColWidth());
}

bool SharedWidth::IsCrowdedBy(const TParagraph& row) const {
  int open = 0, count = 0;
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar(), ++count)
    open += !cell->Has(paprColMerge) && cell->AGetDef(attr::COLWIDTH, 0) <= 0;
  return open > 0 && BesideFixed(row) < open * LeastRest(count);
}

void SharedWidth::GetAskedWidths(const TParagraph& row, std::vector<int>& widths) const {
  widths.assign(row.ChildrenCount(), 0);
  if (widths.size() == options_.columns.size()) {
    widths = options_.columns;
    return;
  }
  const int whole = WholeOf(row), even = whole / std::max(static_cast<int>(widths.size()), 1);
  const int shared = isCrowded_ || !HasFixed(row) ? whole : BesideFixed(row);
  const bool byContent = options_.byContent && !row.Has(paprDisableAutoFit);
  // Edges are rounded and not widths, so that cells of different rows that end together line up.
  int edgeTw = 0;
  bool groupByContent = false, startHasWidth = false;
  auto width = widths.begin();
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar(), ++width) {
    const int twips = cell->AGetDef(attr::COLWIDTH, 0);
    std::optional<int> share = cell->AGet(attr::COLWIDTH_PC);
    if (share) share = std::max(*share, -kWholeWidthPC);
    const bool isPart = IsPart(*cell);
    if (!isPart) {
      groupByContent = byContent && !cell->Has(paprDisableAutoFit) && cell->layout.isWidth > 0;
      startHasWidth = twips > 0 || share;
    }
    if (groupByContent) {
      *width = cell->layout.isWidth;
    } else if (twips > 0) {
      edgeTw %= kTwipsPerInch;
      *width = Units(edgeTw + twips) - Units(edgeTw);
      edgeTw += twips;
      if (share.value_or(0) < 0) *width += MulDiv(shared, -*share, kWholeWidthPC);
    } else if (share) {
      *width = MulDiv(shared, std::min(*share, 100 * kWholeWidthPC), kWholeWidthPC);
    } else if (!isPart || (!startHasWidth && cell->AGet(attr::COLWIDTH) != 0)) {
      *width = even;
    }
    *width = std::clamp(*width, 0, kWidestRow);
  }
}

// The last cell takes what the others leave, unless that is too little, or far from the width that it names.
int SharedWidth::AskedBy(const TParagraph& row, std::vector<int>& widths) const {
  GetAskedWidths(row, widths);
  if (widths.empty()) return 0;
  int64_t before = 0, last = 0;
  bool isFixed = true;
  auto width = widths.begin();
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) {
    const bool isPart = IsPart(*cell);
    if (!isPart) before += std::exchange(last, 0);
    last += *width++;
    isFixed = (isFixed || !isPart) && cell->AGetDef(attr::COLWIDTH, 0) > 0;
  }
  constexpr int kHairsBreadth = 40;  // twips
  const int64_t whole = WholeOf(row), rest = whole - before,
                slack = std::max(last / 10, std::min<int64_t>(last / 2, Units(kHairsBreadth)));
  const bool fits =
      isFixed ? std::abs(rest - last) <= slack : rest >= LeastRest(static_cast<int>(widths.size()));
  return static_cast<int>(fits ? whole : std::min<int64_t>(before + last, kWidestRow));
}

void SharedWidth::GetEdges(const TParagraph& row, std::vector<int>& edges) const {
  GetAskedWidths(row, edges);
  int edge = 0;
  auto right = edges.begin();
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar(), ++right) {
    edge = std::min(edge + *right, kWidestRow);
    const bool sharesRest = !cell->NextPar() && (!IsPart(*cell) || cell->AGetDef(attr::COLWIDTH_PC, 0) > 0);
    if (edge > asked_ || sharesRest) edge = asked_;
    *right = asked_ == width_ ? edge : MulDiv(edge, width_, asked_);
  }
}

}  // namespace vexa
