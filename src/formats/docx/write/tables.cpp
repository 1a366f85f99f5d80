// Tables. The format lays all rows on one grid of columns, of which a cell may span several.
#include <algorithm>
#include <utility>

#include "formats/docx/write/docx_writer.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

constexpr int kGridStep = 20;  // twips; edges that lie closer are one
constexpr int kWidestCell = 31680, kWidestGrid = 1 << 30;

int WidthOfCell(const TParagraph& cell) {
  const int stated = cell.AGetDef(attr::COLWIDTH, 0);
  return std::clamp(stated > 0 ? stated : cell.IsWidthTw(), kGridStep, kWidestCell);
}

int EdgeAt(int x) {
  return x / kGridStep * kGridStep;
}

std::vector<int> GridOf(const TParagraph* firstRow) {
  std::set<int> edges;
  for (const TParagraph* row = firstRow; row; row = row->NextPar()) {
    int x = 0;
    for (const TParagraph* cell = row->ChildPar(); cell && x < kWidestGrid; cell = cell->NextPar())
      edges.insert(EdgeAt(x += WidthOfCell(*cell)));
  }
  return {edges.begin(), edges.end()};
}

bool HasCells(const TParagraph& table) {
  for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar())
    if (row->ParagraphType() != qxIsTableRow || row->HasChildren()) return true;
  return false;
}

}  // namespace

bool TQXDOCXWriter::WriteTable(TParagraph& table, bool start) {
  if (start && !HasCells(table)) return false;
  start ? StartTable(&table, table.ChildPar()) : EndTable();
  return true;
}

// Rows without a table have none to give.
void TQXDOCXWriter::StartTable(const TParagraph* table, const TParagraph* firstRow) {
  TQXDOCXWriterOut& out = Out();
  ReachBlockLevel();
  ChangeSection(table && !firstRow->PrevPar() ? *table : *firstRow);
  const OpenTable& open = text_.tables.emplace_back(OpenTable{out.Depth(), GridOf(firstRow), table});
  out.OpenWTag(qxdocx_tbl);
  out.OpenWTag(qxdocx_tblPr);
  if (table) {
    const int width = table->AGetDef(attr::BoxWidth, 0), share = table->AGetDef(attr::BoxWidth_PC, 0);
    if (width > 0)
      out.WritePropertyDXA(qxdocx_tblW, width);
    else if (share > 0)
      out.WriteProperty(qxdocx_tblW, WAttributes("w", share / 2)("type", "pct"));
    if (const auto indent = table->AGet(attr::BoxMarginLeft)) out.WritePropertyDXA(qxdocx_tblInd, *indent);
    WriteBorders(qxdocx_tblBorders, *table);
  }
  out.CloseWTag(qxdocx_tblPr);
  out.OpenWTag(qxdocx_tblGrid);
  int x = 0;
  for (const int edge : open.grid)
    out.WriteProperty(qxdocx_gridCol, WAttributes("w", edge - std::exchange(x, edge)));
  out.CloseWTag(qxdocx_tblGrid);
}

void TQXDOCXWriter::EndTable() {
  Out().CloseDownTo(text_.tables.back().depth);
  text_.tables.pop_back();
  text_.endsWithParagraph = false;
}

bool TQXDOCXWriter::WriteRow(TParagraph& row, bool start) {
  TQXDOCXWriterOut& out = Out();
  const TParagraph* parent = row.ParentPar();
  const bool alone = text_.tables.empty() || !parent || parent->ParagraphType() != qxIsTable;
  if (!start) {
    text_.tables.back().table ? out.CloseDownTo(text_.tables.back().depth + 1) : EndTable();
    return true;
  }
  if (alone) {
    StartTable(nullptr, &row);
  } else if (row.PrevPar() && text_.tables.size() == 1 && rtfData_ == body_ && ChangesSection(row)) {
    EndTable();
    StartTable(parent, &row);
  }
  out.CloseDownTo(text_.tables.back().depth + 1);
  text_.tables.back().x = 0;
  out.OpenWTag(qxdocx_tr);
  out.WriteIfFilled(qxdocx_trPr, [&] {
    const int least = row.AGetDef(attr::BoxMinHeight, 0), most = row.AGetDef(attr::BoxMaxHeight, 0);
    const bool exact = most > 0 && (least <= 0 || least == most);
    if (exact || least > 0)
      out.WriteProperty(qxdocx_trHeight, WAttributes("hRule", exact ? "exact" : "atLeast")(
                                             "val", std::min(exact ? most : least, kWidestCell)));
    if (const int alignment = row.AGetDef(attr::Alignment, 0); alignment == 1 || alignment == 2)
      out.WriteValue(qxdocx_jc, QXDOCXAlignments[alignment]);
  });
  return true;
}

bool TQXDOCXWriter::WriteCell(TParagraph& cell, bool start) {
  TQXDOCXWriterOut& out = Out();
  // Text out of a single cell comes without its table.
  if (text_.tables.empty())
    return start && !cell.HasChildren() ? WriteParagraphStart(cell, qxIsSTDPar) : true;
  if (!start) {
    CloseParagraph();
    if (!text_.endsWithParagraph) out.WriteProperty(qxdocx_p);
    out.CloseDownTo(text_.cells.back());
    text_.cells.pop_back();
    return true;
  }
  out.CloseDownTo(text_.tables.back().depth + 2);
  text_.cells.push_back(out.Depth());
  text_.endsWithParagraph = false;
  out.OpenWTag(qxdocx_tc);
  out.WriteIfFilled(qxdocx_tcPr, [&] { WriteCellProps(cell); });
  if (!cell.HasChildren()) OpenParagraph(cell);
  return true;
}

void TQXDOCXWriter::WriteCellProps(const TParagraph& cell) {
  TQXDOCXWriterOut& out = Out();
  OpenTable& table = text_.tables.back();
  const int width = WidthOfCell(cell);
  const auto columnsUpTo = [&](int x) {
    return std::ranges::upper_bound(table.grid, EdgeAt(x)) - table.grid.begin();
  };
  const int64_t span = columnsUpTo(table.x + width) - columnsUpTo(table.x);
  table.x = std::min(table.x + width, kWidestGrid);
  out.WritePropertyDXA(qxdocx_tcW, width);
  if (span > 1) out.WriteValue(qxdocx_gridSpan, span);

  if (cell.Has(paprColMerge) && cell.PrevPar())
    out.WriteValue(qxdocx_hMerge, "continue");
  else if (cell.NextPar() && cell.NextPar()->Has(paprColMerge))
    out.WriteValue(qxdocx_hMerge, "restart");
  if (cell.Has(paprRowMergeFirst) || cell.Has(paprRowMerge))
    out.WriteValue(qxdocx_vMerge, cell.Has(paprRowMergeFirst) ? "restart" : "continue");
  WriteBorders(qxdocx_tcBorders, cell);

  // The format has neither colour nor padding for a row, so its cells carry them.
  const TParagraph* shaded = &cell;
  while (!shaded->AHasAttrib(attr::FGColor) && !shaded->AHasAttrib(attr::BGColor) && shaded->ParentPar() &&
         shaded->ParentPar()->IsTable())
    shaded = shaded->ParentPar();
  WriteShading(*shaded);
  constexpr std::pair<TQXDOCXItemType, uint8_t> kPaddings[] = {{qxdocx_top, attr::PaddingTop},
                                                               {qxdocx_left, attr::PaddingLeft},
                                                               {qxdocx_bottom, attr::PaddingBottom},
                                                               {qxdocx_right, attr::PaddingRight}};
  out.WriteIfFilled(qxdocx_tcMar, [&] {
    for (const auto& [side, code] : kPaddings) {
      std::optional<int> padding = cell.AGet(code);
      if (!padding) padding = cell.AGet(attr::PaddingAll);
      if (!padding) padding = cell.ParentPar()->AGet(code);
      if (padding) out.WritePropertyDXA(side, std::clamp(*padding, 0, kWidestCell));
    }
  });
}

}  // namespace vexa
