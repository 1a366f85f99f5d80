// Tables, rows and cells. Rows and cells that stand outside their parents leave only their paragraphs.
#include <algorithm>
#include <numeric>
#include <utility>

#include "formats/docx/read/reading.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/text/unicode.h"
#include "wordproc/core/nesting.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa::docx {
namespace {

constexpr int kLevelsOfTable = 4;  // table, row, cell and the cell's further paragraphs
constexpr int kSlackDivisor = 50;  // widths within 2 % count as equal
constexpr size_t kMostGridColumns = 1000;
constexpr int64_t kWidestRow = 1'000'000;

// Shares are fiftieths of a percent, or "50%".
void ReadWidth(const Tag& tag, TQXTextStyle& target, uint8_t twipsCode, uint8_t shareCode) {
  const std::string_view type = tag.Raw("type").value_or("dxa");
  const int width = tag.Twips("w").value_or(0);
  if (width <= 0) return;
  if (tag.Word("w").ends_with('%'))
    target.ASet(shareCode, 100 * std::min(width, 100));
  else if (SameText(type, "pct"))
    target.ASet(shareCode, tag.Exact("exact", 2 * width, 1));
  else if (SameText(type, "dxa"))
    target.ASet(twipsCode, width);
}

int64_t SumOverCells(const TParagraph& row, uint8_t code) {
  int64_t sum = 0;
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) sum += cell->AGetDef(code, 0);
  return sum;
}

void MakeSharesWhole(TParagraph& row) {
  const auto sum = static_cast<double>(SumOverCells(row, attr::COLWIDTH_PC));
  for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar())
    if (const auto share = cell->AGet(attr::COLWIDTH_PC))
      cell->ASet(attr::COLWIDTH_PC, Round(*share / sum * kWholeWidthPC));
}

// A table is as wide as its cells. The formatter would stretch the last of them, or cut off what is too much.
void FitToCells(TParagraph& table) {
  int64_t widest = 0;
  bool allStated = true;
  for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
    widest = std::max(widest, SumOverCells(*row, attr::COLWIDTH));
    for (const TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar())
      allStated &= cell->AHasAttrib(attr::COLWIDTH);
  }
  if (allStated && widest > table.AGetDef(attr::BoxWidth, 0) && !table.AHasAttrib(attr::BoxWidth_PC))
    table.ASet(attr::BoxWidth, static_cast<int>(std::min(widest, kWidestRow)));
}

// The width of a cell is a wish. Where the wishes overfill the table and the grid fills it, the grid is what
// the writing program has made of them.
void SettleWidths(TParagraph& row, const TableInMaking& making) {
  const int64_t ofGrid = std::accumulate(making.gridWidths.begin(), making.gridWidths.end(), int64_t{0});
  const int slack = making.statedWidth / kSlackDivisor;
  if (ofGrid == 0 || std::abs(ofGrid - making.statedWidth) > slack ||
      SumOverCells(row, attr::COLWIDTH) <= making.statedWidth + slack)
    return;
  TParagraph* cell = row.ChildPar();
  for (size_t i = 0; cell && i < making.gridWidths.size(); ++i, cell = cell->NextPar())
    if (making.gridWidths[i] > 0) cell->ASet(attr::COLWIDTH, making.gridWidths[i]);
}

// Only cells have their borders painted.
void HandBordersToCells(TParagraph& table) {
  if (table.AGetDef(attr::BorderFlags, 0) == 0) return;
  for (TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
    for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) {
      TakeBorder(*cell, BlTop, table, row->PrevPar() ? BlInsideH : BlTop);
      TakeBorder(*cell, BLBottom, table, row->NextPar() ? BlInsideH : BLBottom);
      TakeBorder(*cell, BlLeft, table, cell->PrevPar() ? BlInsideV : BlLeft);
      TakeBorder(*cell, BlRight, table, cell->NextPar() ? BlInsideV : BlRight);
    }
  }
}

void ReadMerge(const Tag& tag, TParagraph& cell, TParOneProp first, TParOneProp following) {
  const std::string_view value = tag.Raw("val").value_or("continue");
  if (SameText(value, "restart")) cell.Include(first);
  if (SameText(value, "continue")) cell.Include(following);
}

}  // namespace

void Reading::ReadTable(const Tag& tag) {
  const bool fits = !at_.cell || at_.cell->Depth() + kLevelsOfTable <= kMaxNesting;
  TQXTextStyle format(&props_);
  TableInMaking making;
  const Restored outerTable(at_.table, fits ? &making : nullptr);
  xml_->ForChildren(tag, [&](const Tag& child) {
    if (child.kind == qxdocx_tblPr) {
      ReadTableProperties(child, format);
      making.statedWidth = format.AGetDef(attr::BoxWidth, 0);
      return;
    }
    if (child.kind != qxdocx_tblGrid) return ReadElement(child);
    xml_->ForChildren(child, [&](const Tag& column) {
      if (column.kind == qxdocx_gridCol && making.grid.size() < kMostGridColumns)
        making.grid.push_back(std::max(column.Twips("w").value_or(0), 0));
    });
  });
  if (!making.table) return;
  making.table->AMerge(&format, true);
  if (origin_.StatesTablesAsTheyAre()) return;
  FitToCells(*making.table);
  HandBordersToCells(*making.table);
}

void Reading::ReadTableProperties(const Tag& parent, TQXTextStyle& table) {
  xml_->ForChildren(parent, [&](const Tag& tag) {
    if (tag.kind == qxdocx_tblW) ReadWidth(tag, table, attr::BoxWidth, attr::BoxWidth_PC);
    if (tag.kind == qxdocx_tblInd && tag.Word("type") == "dxa")
      table.ASet(attr::BoxMarginLeft, tag.Twips("w").value_or(0));
    if (tag.kind == qxdocx_tblBorders) ReadBorders(tag, table);
    if (tag.kind == qxdocx_shd) ReadShading(tag, table);
  });
}

void Reading::ReadRow(const Tag& tag) {
  TableInMaking* making = at_.table;
  if (!making || making->inRow) return ReadContents(tag);
  making->inRow = true;
  making->inHeader = false;
  making->column = 0;
  making->gridWidths.clear();
  TQXTextStyle format(&props_);
  bool stays = true;
  xml_->ForChildren(tag, [&](const Tag& child) {
    if (child.kind == qxdocx_trPr)
      stays = ReadRowProperties(child, format);
    else if (child.kind == qxdocx_tblPrEx && origin_.RestoresAllProperties())
      ReadRowExceptions(child, format);
    else if (stays)
      ReadElement(child);
  });
  making->inRow = false;
  TParagraph* row = std::exchange(making->row, nullptr);
  if (!row) return;
  row->AMerge(&format, true);
  // Only those at the top of the table are repeated.
  row->Put(paprIsHeader, making->inHeader && (!row->PrevPar() || row->PrevPar()->Has(paprIsHeader)));
  if (origin_.StatesTablesAsTheyAre()) return;
  MakeSharesWhole(*row);
  SettleWidths(*row, *making);
}

bool Reading::ReadRowProperties(const Tag& parent, TQXTextStyle& row) {
  ParagraphExtras extras;
  xml_->ForChildren(parent, [&](const Tag& tag) {
    extras.deleted |= IsDeletion(tag);
    if (tag.Is(qxdoc_prefix_w, "cantSplit")) row.ASet(attr::ParKeep, tag.IsOn());
    if (tag.Is(qxdoc_prefix_w, "tblHeader")) at_.table->inHeader = tag.IsOn();
    if (tag.kind != qxdocx_trHeight) return ReadParagraphProperty(tag, row, extras);
    const std::string_view rule = tag.Raw("hRule").value_or("atLeast");
    const int height = tag.Twips("val").value_or(0);
    if (height <= 0 || SameText(rule, "auto")) return;
    row.ASet(attr::BoxMinHeight, height);
    if (SameText(rule, "exact")) row.ASet(attr::BoxMaxHeight, height);
  });
  return !extras.deleted;
}

void Reading::ReadRowExceptions(const Tag& parent, TQXTextStyle& row) {
  xml_->ForChildren(parent, [&](const Tag& tag) {
    if (tag.kind == qxdocx_tblBorders) ReadBorders(tag, row);
    if (tag.kind == qxdocx_tblCellMar) ReadPaddings(tag, row);
  });
}

void Reading::ReadPaddings(const Tag& parent, TQXTextStyle& target) {
  xml_->ForChildren(parent, [&](const Tag& tag) {
    if (const QXDOCXSide* side = QXDOCXSideOf(tag.kind))
      target.ASet(side->padding, tag.Twips("w").value_or(0));
  });
}

void Reading::ReadCell(const Tag& tag) {
  TableInMaking* making = at_.table;
  if (!making || !making->inRow) return ReadContents(tag);
  if (!making->table) {
    at_.cellIsFresh = false;
    making->table = &AppendParagraph(at_.cell, qxIsTable);
    TakeBreaks(*making->table);
  }
  if (!making->row) making->row = &AppendParagraph(making->table, qxIsTableRow);
  TParagraph& cell = AppendParagraph(making->row);
  cell.Include(paprIsTable);

  int span = 1;
  Place outer = std::exchange(at_, {.cell = &cell, .cellIsFresh = true});
  xml_->ForChildren(tag, [&](const Tag& child) {
    if (child.kind == qxdocx_tcPr)
      ReadCellProperties(child, cell, span);
    else if (child.Is(qxdoc_prefix_qx, "cell"))
      ReadCellWithoutParagraph(child, cell);
    else
      ReadElement(child);
  });
  at_ = std::move(outer);

  if (origin_.StatesTablesAsTheyAre()) return;
  // One that leaves its width to its contents gets what the writing program had worked out.
  int64_t width = 0;
  for (; span > 0 && making->column < making->grid.size(); --span) width += making->grid[making->column++];
  making->gridWidths.push_back(static_cast<int>(std::min(width, kWidestRow)));
  if (width > 0 && !cell.AHasAttrib(attr::COLWIDTH) && !cell.AHasAttrib(attr::COLWIDTH_PC))
    cell.ASet(attr::COLWIDTH, making->gridWidths.back());
}

void Reading::ReadCellWithoutParagraph(const Tag& parent, TParagraph& cell) {
  ParagraphExtras extras;
  TQXCharAttr own;
  ReadParagraphFlags(parent, cell);
  xml_->ForChildren(parent, [&](const Tag& tag) {
    if (tag.kind == qxdocx_pPr) ReadParagraphProperties(tag, cell, extras);
    if (tag.kind == qxdocx_rPr) ReadRunProperties(tag, own);
  });
  ApplyTabChanges(cell, extras.tabs);
  ApplyNumbering(cell, extras);
  ApplyLook(cell, own);
  cell.SetLoadedCharAttr(props_.Attributes().GetIndex(extras.mark));
}

void Reading::ReadCellProperties(const Tag& parent, TParagraph& cell, int& span) {
  xml_->ForChildren(parent, [&](const Tag& tag) {
    switch (tag.kind) {
      case qxdocx_tcW:
        // So says a merged cell of ours that adds nothing to the one before it.
        if (origin_.StatesTablesAsTheyAre() && tag.Word("type") == "dxa") cell.ASet(attr::COLWIDTH, 0);
        return ReadWidth(tag, cell, attr::COLWIDTH, attr::COLWIDTH_PC);
      case qxdocx_gridSpan: span = tag.Number().value_or(1); return;
      case qxdocx_vMerge: return ReadMerge(tag, cell, paprRowMergeFirst, paprRowMerge);
      case qxdocx_hMerge: return ReadMerge(tag, cell, paprColMergeFirst, paprColMerge);
      case qxdocx_tcBorders: return ReadBorders(tag, cell);
      case qxdocx_shd: return ReadShading(tag, cell);
      case qxdocx_tcMar: return ReadPaddings(tag, cell);
      default: return;
    }
  });
}

}  // namespace vexa::docx
