#include "wordproc/engine/layout/table_geometry.h"

#include <algorithm>

#include "wordproc/core/basics/scaling.h"
#include "wordproc/engine/base/engine_basis.h"
#include "wordproc/engine/layout/column_sizing.h"
#include "wordproc/engine/layout/footnotes.h"

namespace vexa::layout {
namespace {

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

bool HoldsOnlyPictures(TParagraph& cell) {
  for (int pos = 0; pos < cell.CharCount(); ++pos) {
    const TQXTextObj* object = cell.GetObjectRef(pos);
    if (cell.CharPos()[pos].width != 0 && !(object && object->ObjType() == qxobjImage)) return false;
  }
  return true;
}

// In a table of one row from HTML, a cell that is empty or holds nothing but a picture is only as wide as
// that.
std::optional<int> SnugWidth(FormatRun& run, TParagraph& cell, int evenShare) {
  if (cell.AHasAttrib(attr::COLWIDTH) || cell.AHasAttrib(attr::COLWIDTH_PC) || cell.HasChildren() ||
      cell.Has(paprColMerge))
    return std::nullopt;
  Prepare(run, cell);
  if (cell.layout.minWidth >= evenShare || !HoldsOnlyPictures(cell)) return std::nullopt;
  const TParagraph& row = *cell.ParentPar();
  return cell.layout.minWidth + CellPadding(cell, row, attr::PaddingLeft, &ParagraphLayout::paddingL) +
         CellPadding(cell, row, attr::PaddingRight, &ParagraphLayout::paddingR) + 2 * run.settings.pixelStep;
}

// In HTML the cells without a width share what the others leave, unless that is next to nothing.
int ShareOfRest(const std::vector<CellBox>& boxes, int shared, int snug, int evenShare) {
  int64_t rest = shared - snug;
  int open = 0;
  for (const CellBox& box : boxes) {
    if (box.w > 0 || box.cell->AGetDef(attr::COLWIDTH, 0) > 0) continue;
    const std::optional<int> share = box.cell->AGet(attr::COLWIDTH_PC);
    rest -= MulDiv(shared, std::clamp(share.value_or(0), 0, kWholeWidthPC), kWholeWidthPC);
    open += !share;
  }
  return open > 0 && rest / open >= evenShare / 4 ? static_cast<int>(rest / open) : evenShare;
}

// Pages centre a column of a fixed width by an empty cell on either side of it. The last cell of a row gets
// what is left in any case.
void CentreBetweenEmptyCells(std::vector<CellBox>& boxes, int tableWidth) {
  const auto isFiller = [](const TParagraph& cell) {
    return cell.IsEmpty() && !cell.Has(paprColMerge) && !cell.AHasAttrib(attr::COLWIDTH) &&
           !cell.AHasAttrib(attr::COLWIDTH_PC);
  };
  if (boxes.size() < 3 || !isFiller(*boxes.front().cell) || !isFiller(*boxes.back().cell)) return;
  int64_t rest = tableWidth;
  for (const CellBox& box : boxes) rest -= box.w;
  if (rest > 0) boxes.front().w += static_cast<int>(rest / 2);
}

// Fills in the width of each cell by itself.
void OwnWidths(FormatRun& run, const TableBox& table, TParagraph& row, std::vector<CellBox>& boxes) {
  const Settings& settings = run.settings;
  const int count = static_cast<int>(boxes.size());
  int fixed = 0, flexible = count;
  const bool loneHtmlRow = row.Has(paprReadFromHTML) && !row.PrevPar() && !row.NextPar();
  if (loneHtmlRow) {
    for (CellBox& box : boxes) {
      box.w = SnugWidth(run, *box.cell, (table.w - fixed) / count).value_or(0);
      fixed += box.w;
      flexible -= box.w > 0 ? 1 : 0;
    }
  }
  int defaultWidth = (table.w - fixed) / (flexible > 0 ? flexible : count);
  const int shared = table.w - settings.X(row.AGetAllColWidth());
  if (row.Has(paprReadFromHTML)) defaultWidth = ShareOfRest(boxes, shared, fixed, defaultWidth);
  const bool byContent = table.sizedByContent && !row.Has(paprDisableAutoFit);
  // Edges are rounded and not widths, so that cells of different rows that end together line up.
  int edgeTw = 0;
  bool groupByContent = false;
  for (CellBox& box : boxes) {
    const TParagraph& cell = *box.cell;
    if (!cell.Has(paprColMerge))
      groupByContent = byContent && !cell.Has(paprDisableAutoFit) && cell.layout.isWidth > 0;
    if (box.w > 0) continue;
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
    box.w = std::max(box.w, 0);
  }
  if (loneHtmlRow) CentreBetweenEmptyCells(boxes, table.w);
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
  const int room = run.pages.Width(at, area) + area.cut - area.paddingLeft - area.paddingRight;
  AdjustStoredWidth(settings, table, room);
  if (!table.ParentTable()) ForeseeFootnoteNumbers(run, table);
  int available = std::max(room - settings.pixelStep, 0);
  const int wanted = WantedWidth(settings, table, available);

  auto margin = [&](uint8_t code) {
    const int width = std::min(settings.X(table.AGetDef(code, 0)), std::max(available - kLeastWidth, 0));
    available -= width;
    return width;
  };
  TableBox box{.x = left + margin(attr::BoxMarginLeft)};
  margin(attr::BoxMarginRight);
  box.w = wanted > 0 && (wanted < available || !settings.Has(qxfKeepTablesInTextArea)) ? wanted : available;

  const int alignment = table.AGetDef(attr::Box_Align, 0) & (kBoxCentred | kBoxRight);
  if (!table.ParentPar() && !settings.Has(qxDisableAutosizeTables) && !table.Has(paprDisableAutoFit)) {
    WidthRange range;
    if (const int width = UpdateMinMaxWidth(settings, table, box.w, alignment == 0, range); width > 0)
      box.w = width;
    box.sizedByContent = !table.Has(paprDisableAutoFit);
    settings.engine->InitParPadding(&settings.block, &table);
  }
  if (alignment != 0) box.x = left + (room - box.w) / (alignment & kBoxRight ? 1 : 2);

  const int rectX = run.pages.Rect(at.slot).x;
  box.x = std::max(box.x, area.cell ? area.x : -rectX);
  const int edge = area.cell ? area.x + area.w : run.pages.Page(at).Width() - rectX;
  const int whole = box.w;
  box.w = std::clamp(edge - box.x, 0, whole);
  box.cut = whole - box.w;
  table.layout.isWidth = box.w;
  return box;
}

void BoxesOfCells(FormatRun& run, const TableBox& table, TParagraph& row, std::vector<CellBox>& boxes) {
  constexpr int kWidestRow = 1 << 28;
  boxes.clear();
  for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) boxes.push_back({cell});
  if (boxes.empty()) return;
  boxes.front().cell->Exclude(paprColMerge);
  OwnWidths(run, table, row, boxes);

  const int widest = run.settings.Has(qxDontClipCells) ? kWidestRow : table.w;
  int used = 0;
  for (size_t first = 0, end; first < boxes.size(); first = end) {
    int width = boxes[first].w;
    for (end = first + 1; end < boxes.size() && boxes[end].cell->Has(paprColMerge); ++end)
      width = std::min(width + boxes[end].w, kWidestRow);
    const int whole = table.w + table.cut;
    if (first + 1 == boxes.size() && used < whole) width = whole - used;
    if (table.cut > 0) width = std::min(width, whole - used);
    const int shown = std::clamp(width, 0, widest - used);
    // One of which less than half is seen breaks its lines as if it were whole, or its last millimetres would
    // make the row as high as a page.
    boxes[first].cut = table.cut > 0 && shown < width / 2 ? width - shown : 0;
    width = shown;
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
