#include "wordproc/engine/layout/table_geometry.h"

#include <algorithm>
#include <numeric>

#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/io/web_frames.h"
#include "wordproc/engine/base/engine_basis.h"
#include "wordproc/engine/layout/column_sizing.h"
#include "wordproc/engine/layout/footnotes.h"
#include "wordproc/engine/layout/web_columns.h"

namespace vexa::layout {
namespace {

constexpr int kWidestRow = 1 << 28;

bool IsRowWithCells(const TParagraph* par) {
  return par && par->ParagraphType() == qxIsTableRow && par->HasChildren();
}

TParagraph* AppendRowOf(TParagraph& table, ParagraphPtr cells) {
  TParagraph* row = table.AppendChild();
  row->SetParagraphType(qxIsTableRow);
  if (cells) row->AppendChildren(std::move(cells));
  return row;
}

// Returns the child of the table to go on with.
TParagraph* RepairChild(TParagraph& table, TParagraph& child) {
  if (IsRowWithCells(child.ChildPar())) {
    // The rows that it wraps take its place, and it stays behind as an empty paragraph.
    return child.SetNextPar(child.UnlinkChildren());
  }
  if (child.Has(paprIsTable)) {
    TParagraph* row = AppendRowOf(table, child.UnlinkParagraphList());
    TParagraph* rest = row->ChildPar();
    while (rest && rest->Has(paprIsTable)) rest = rest->NextPar();
    return rest ? table.AppendChildren(rest->UnlinkParagraphList()) : nullptr;
  }
  if (child.IsEmpty()) return child.NextPar();
  table.SetNextPar(child.UnlinkParagraphList());
  return nullptr;
}

int WantedWidth(const Settings& settings, TParagraph& table, int available) {
  std::optional<int> twips = table.AGet(attr::BoxMinWidth);
  if (!twips) twips = table.AGet(attr::BoxMaxWidth);
  if (!twips) twips = table.AGet(attr::BoxWidth);
  if (twips) {
    const int width = settings.X(*twips);
    return width > available && width < available + 3 * settings.pixelStep ? available : width;
  }
  const int share = table.AGetDef(attr::BoxWidth_PC, 0);
  if (share > kWholeWidthPC) table.ASet(attr::BoxWidth_PC, kWholeWidthPC);
  return MulDiv(available, std::min(share, kWholeWidthPC), kWholeWidthPC);
}

// A reader asks for this where a file's table may be wider than our page.
void AdjustStoredWidth(const Settings& settings, TParagraph& table, int room) {
  if (!settings.isBody || !table.Has(qxstAdjustBoxWidth)) return;
  table.Exclude(qxstAdjustBoxWidth);
  if (settings.X(table.AGetDef(attr::BoxWidth, 0)) > room)
    table.ASet(attr::BoxWidth, settings.XInTwips(room));
}

std::vector<CellBox>& CellsOf(const TParagraph& row, std::vector<CellBox>& boxes) {
  boxes.clear();
  for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) boxes.push_back({cell});
  if (!boxes.empty()) boxes.front().cell->Exclude(paprColMerge);
  return boxes;
}

// Less is no room for a cell that takes what others leave.
int LeastRest(const Settings& settings, const TableBox& table, int cellsOfRow) {
  constexpr int kNarrowColumn = 400;  // twips
  return std::min(settings.X(kNarrowColumn), table.stated / (4 * cellsOfRow));
}

// What the cells with fixed widths leave to the others.
int RoomBesideFixed(const Settings& settings, const TableBox& table, const TParagraph& row) {
  return table.stated - settings.X(row.AGetAllColWidth());
}

bool IsCrowded(const Settings& settings, const TableBox& table, const TParagraph& row) {
  int open = 0, count = 0;
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar(), ++count)
    open += !cell->Has(paprColMerge) && cell->AGetDef(attr::COLWIDTH, 0) <= 0;
  return open > 0 && RoomBesideFixed(settings, table, row) < open * LeastRest(settings, table, count);
}

// Fills in the width that each cell asks for.
void AskedWidths(const Settings& settings, const TableBox& table, const TParagraph& row,
                 std::vector<CellBox>& boxes) {
  if (boxes.size() == table.columns.size()) {
    for (size_t index = 0; index < boxes.size(); ++index) boxes[index].w = table.columns[index];
    return;
  }
  const int defaultWidth = table.stated / static_cast<int>(boxes.size());
  const int shared = table.isCrowded ? table.stated : RoomBesideFixed(settings, table, row);
  const bool byContent = table.sizedByContent && !row.Has(paprDisableAutoFit);
  // Edges are rounded and not widths, so that cells of different rows that end together line up.
  int edgeTw = 0;
  bool groupByContent = false;
  for (CellBox& box : boxes) {
    const TParagraph& cell = *box.cell;
    if (!cell.Has(paprColMerge))
      groupByContent = byContent && !cell.Has(paprDisableAutoFit) && cell.layout.isWidth > 0;
    if (groupByContent) {
      box.w = cell.layout.isWidth;
    } else if (const int twips = cell.AGetDef(attr::COLWIDTH, 0); twips > 0) {
      edgeTw %= kTwipsPerInch;
      box.w = settings.X(edgeTw + twips) - settings.X(edgeTw);
      edgeTw += twips;
    } else if (const std::optional<int> share = cell.AGet(attr::COLWIDTH_PC)) {
      box.w = MulDiv(shared, std::min(*share, 100 * kWholeWidthPC), kWholeWidthPC);
    } else if (!cell.Has(paprColMerge) || cell.AGet(attr::COLWIDTH) != 0) {
      // A merged cell may say that it adds nothing to the one before it.
      box.w = defaultWidth;
    }
    box.w = std::clamp(box.w, 0, kWidestRow);
  }
}

// What a row asks for. Its last cell takes what the others leave, unless that is too little, or far from the
// width that it names.
int AskedBy(const Settings& settings, const TableBox& table, const TParagraph& row,
            std::vector<CellBox>& boxes) {
  if (CellsOf(row, boxes).empty()) return 0;
  AskedWidths(settings, table, row, boxes);
  int64_t before = 0, last = 0;
  bool isFixed = true;
  for (const CellBox& box : boxes) {
    const bool isPart = box.cell->Has(paprColMerge);
    if (!isPart) before += std::exchange(last, 0);
    last += box.w;
    isFixed = (isFixed || !isPart) && box.cell->AGetDef(attr::COLWIDTH, 0) > 0;
  }
  const int64_t rest = table.stated - before;
  const bool fits = isFixed ? std::abs(rest - last) <= last / 10
                            : rest >= LeastRest(settings, table, static_cast<int>(boxes.size()));
  return fits ? table.stated : static_cast<int>(std::min<int64_t>(before + last, kWidestRow));
}

// No column leaves the table: all rows are narrowed or widened alike.
void FitToRows(const Settings& settings, const TParagraph& par, TableBox& table) {
  table.asked = table.stated = table.w;
  if (!table.columns.empty() || table.sizedByContent) return;
  int widest = 0;
  std::vector<CellBox> boxes;
  for (const TParagraph* row = par.ChildPar(); row && !table.isCrowded; row = row->NextPar())
    table.isCrowded = IsCrowded(settings, table, *row);
  for (const TParagraph* row = par.ChildPar(); row; row = row->NextPar())
    widest = std::max(widest, AskedBy(settings, table, *row, boxes));
  if (widest > 0) table.asked = widest;
  if (settings.Has(qxDontClipCells)) table.w = std::max(table.w, widest);
}

}  // namespace

void RepairTable(TParagraph& table) {
  if (table.ParagraphType() == qxIsTableRow) {
    table.SetParagraphType(qxIsTable);
    AppendRowOf(table, table.UnlinkChildren());
  }
  for (TParagraph* child = table.ChildPar(); child;)
    child = child->ParagraphType() == qxIsTableRow ? child->NextPar() : RepairChild(table, *child);
}

TableBox BoxOfTable(FormatRun& run, TParagraph& table, const Position& at, const Area& area) {
  constexpr int kLeastWidth = 10;
  const Settings& settings = run.settings;
  const int left = area.x + area.paddingLeft;
  const int room = run.pages.Width(at, area) - area.paddingLeft - area.paddingRight;
  AdjustStoredWidth(settings, table, room);
  if (!table.ParentTable()) ForeseeFootnoteNumbers(run, table);
  const bool seamless = area.cell && IsSeamless(table);
  const int wholeRoom = std::max(room - (seamless ? 0 : settings.pixelStep), 0);
  int available = wholeRoom;
  auto margin = [&](uint8_t code) {
    const int width = std::min(settings.X(table.AGetDef(code, 0)), std::max(available - kLeastWidth, 0));
    available -= width;
    return width;
  };
  TableBox box{.x = left + margin(attr::BoxMarginLeft)};
  margin(attr::BoxMarginRight);
  // A share is one of the room between the margins only in a web page.
  const int wanted = WantedWidth(settings, table, StandsWithinIndents(table) ? available : wholeRoom);
  box.w = wanted > 0 && (wanted < available || !settings.Has(qxfKeepTablesInTextArea)) ? wanted : available;

  const int alignment = AlignmentOfBox(table.AGetDef(attr::Box_Align, 0));
  if (!table.ParentPar() && !settings.Has(qxDisableAutosizeTables) && !table.Has(paprDisableAutoFit)) {
    WidthRange range;
    if (const int width = UpdateMinMaxWidth(settings, table, box.w, alignment == kAlignedLeft, range);
        width > 0)
      box.w = width;
    box.sizedByContent = !table.Has(paprDisableAutoFit);
    settings.engine->InitParPadding(&settings.block, &table);
  } else if (FitsItsText(table)) {
    box.columns = ColumnsOfWebTable(run, table, wanted, available);
    if (!box.columns.empty()) box.w = std::accumulate(box.columns.begin(), box.columns.end(), 0);
  }
  if (alignment != kAlignedLeft) box.x = left + (room - box.w) / (alignment == kAlignedRight ? 1 : 2);

  FitToRows(settings, table, box);
  const int rectX = run.pages.Rect(at.slot).x;
  box.x = std::max(box.x, area.cell ? area.x : -rectX);
  // One that passes the edge of the paper keeps within the text.
  const int edge = area.cell ? area.x + area.w : run.pages.Page(at).Width() - rectX;
  if (!area.cell && box.x + box.w > edge && box.x < left + room) box.w = left + room - box.x;
  box.w = std::clamp(edge - box.x, 0, box.w);
  table.layout.isWidth = box.w;
  return box;
}

void BoxesOfCells(FormatRun& run, const TableBox& table, TParagraph& row, std::vector<CellBox>& boxes) {
  if (CellsOf(row, boxes).empty()) return;
  AskedWidths(run.settings, table, row, boxes);
  int edge = 0, used = 0;  // the right edge that the cells ask for, and the one that they get
  for (size_t first = 0, end; first < boxes.size(); first = end) {
    edge += boxes[first].w;
    for (end = first + 1; end < boxes.size() && boxes[end].cell->Has(paprColMerge); ++end)
      edge = std::min(edge + boxes[end].w, kWidestRow);
    const bool sharesRest = end == first + 1 || boxes[end - 1].cell->AGetDef(attr::COLWIDTH_PC, 0) > 0;
    if (edge > table.asked || (end == boxes.size() && sharesRest)) edge = table.asked;
    const int width = (table.asked == table.w ? edge : MulDiv(edge, table.w, table.asked)) - used;
    boxes[first].cell->Put(paprColMergeFirst, end > first + 1);
    boxes[first].cell->Put(paprIsClippedCell, width == 0);
    for (size_t index = first; index < end; ++index) {
      CellBox& box = boxes[index];
      box.x = table.x + used;
      box.cell->layout.isWidth = box.w = index == first ? width : 0;
      used += box.w;
    }
  }
}

}  // namespace vexa::layout
