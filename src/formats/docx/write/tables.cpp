// Tables. The format lays all rows on one grid of columns, of which a cell may span several.
#include <algorithm>
#include <utility>

#include "formats/docx/write/docx_writer.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/web_frames.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/tables/cell_text.h"

namespace vexa {
namespace {

constexpr int kGridStep = 20;  // twips; edges that lie closer are one
constexpr int kWidestGrid = 1 << 30;

int WidthOfTable(const TParagraph* table, int room) {
  if (const int width = AGetDef(table, attr::BoxWidth, 0); width > 0) return width;
  if (const int share = AGetDef(table, attr::BoxWidth_PC, 0); share > 0)
    return MulDiv(room, std::min(share, kWholeWidthPC), kWholeWidthPC);
  if (const int width = table ? table->CellWidthTwips() : 0; width > 0) return width;
  return room - AGetDef(table, attr::BoxMarginLeft, 0) - AGetDef(table, attr::BoxMarginRight, 0);
}

// Such a table of a web page has no width but the one that it was laid out with.
bool IsFitted(const TParagraph* table) {
  return table && FitsItsText(*table) && table->CellWidthTwips() > 0;
}

// A cell that is merged with the one before it may have its width from there. In a web page it always has,
// whatever share of the width it states.
bool HasNoWidth(const TParagraph* cell) {
  if (!cell || !cell->Has(paprColMerge)) return false;
  if (IsFitted(cell->ParentTable())) return cell->CellWidthTwips() <= 0;
  return cell->AGetDef(attr::COLWIDTH, 0) <= 0 && cell->AGetDef(attr::COLWIDTH_PC, 0) <= 0;
}

// Only the layout of a web page knows how wide the columns are that a cell spans.
bool SpansLaidOutColumns(const TParagraph& cell) {
  return IsFitted(cell.ParentTable()) && cell.CellWidthTwips() > 0 && HasNoWidth(cell.NextPar());
}

// A column of a web page is at least as wide as its longest word, whatever width is stated.
std::optional<int> StatedWidth(const TParagraph& cell) {
  if (SpansLaidOutColumns(cell) || (IsFitted(cell.ParentTable()) && HasNoWidth(&cell))) return std::nullopt;
  constexpr int kRounding = 15;  // twips that the device units of a layout may have added or taken
  const std::optional<int> stated = cell.AGet(attr::COLWIDTH);
  const TParagraph* table = cell.ParentTable();
  const bool isPart = cell.Has(paprColMerge) || (cell.NextPar() && cell.NextPar()->Has(paprColMerge));
  const int laidOut = !isPart && table && FitsItsText(*table) ? cell.CellWidthTwips() : 0;
  return stated > 0 && laidOut > 0 && std::abs(*stated - laidOut) > kRounding ? laidOut : stated;
}

// As the formatter has shared the width out or, in a document that was never laid out, would do so. The parts
// of a merged cell end with the columns, as far as those are known.
std::vector<int> RightEdgesOf(const TParagraph& row, int tableWidth, const std::vector<int>& columns) {
  std::vector<int> edges;
  const int shared = tableWidth - row.AGetAllColWidth(), even = tableWidth / std::max(row.ChildrenCount(), 1);
  int x = 0;
  for (const TParagraph* cell = row.ChildPar(); cell;) {
    int parts = 1;
    const TParagraph* next = cell->NextPar();
    for (; HasNoWidth(next); next = next->NextPar()) ++parts;
    const std::optional<int> stated = StatedWidth(*cell), share = cell->AGet(attr::COLWIDTH_PC);
    int width = stated > 0                             ? *stated
                : share && !SpansLaidOutColumns(*cell) ? MulDiv(shared, *share, kWholeWidthPC)
                : cell->CellWidthTwips() > 0           ? cell->CellWidthTwips()
                                                       : even * parts;
    if (!next) width = std::max(width, tableWidth - x);
    const int start = x;
    // Other programs lay a table in it out before they merge the parts.
    const int shares = HoldsTable(*cell) ? 1 : parts;
    for (int part = 1; part <= parts; ++part) {
      int edge =
          start + MulDiv(std::clamp(width, kGridStep, kDocxLongestLength), std::min(part, shares), shares);
      const int column = part < shares && edges.size() < columns.size() ? columns[edges.size()] : 0;
      if (column > x && column < start + width) edge = column;
      x = std::min(std::max(edge, x + kGridStep), kWidestGrid);
      edges.push_back(x);
    }
    cell = next;
  }
  return edges;
}

// Where the columns of a web page end, 0 for those in which no cell does. In other tables a row has its own.
std::vector<int> ColumnsOf(const TParagraph* table, int tableWidth) {
  std::vector<int> columns;
  if (!IsFitted(table)) return columns;
  for (const TParagraph* row = table->ChildPar(); row; row = row->NextPar()) {
    const std::vector<int> edges = RightEdgesOf(*row, tableWidth, {});
    if (edges.size() > columns.size()) columns.resize(edges.size());
    const TParagraph* cell = row->ChildPar();
    for (size_t i = 0; cell; ++i, cell = cell->NextPar())
      if (columns[i] == 0 && !HasNoWidth(cell->NextPar())) columns[i] = edges[i];
  }
  return columns;
}

std::vector<int> GridOf(const TParagraph* firstRow, int tableWidth, const std::vector<int>& columns) {
  std::set<int> edges;
  for (const TParagraph* row = firstRow; row; row = row->NextPar())
    for (const int edge : RightEdgesOf(*row, tableWidth, columns)) edges.insert(edge);
  std::vector<int> grid;
  for (const int edge : edges)
    if (grid.empty() || edge - grid.back() >= kGridStep) grid.push_back(edge);
  return grid;
}

// paddingOf answers for the code of a side.
template <class PaddingOfSide>
void WritePaddings(TQXDOCXWriterOut& out, TQXDOCXItemType tag, PaddingOfSide paddingOf) {
  out.WriteIfFilled(tag, [&] {
    for (const QXDOCXSide& side : QXDOCXSides)
      if (const std::optional<int> padding = paddingOf(side.padding))
        out.WritePropertyDXA(side.element, std::clamp(*padding, 0, kDocxLongestLength));
  });
}

std::optional<int> PaddingOfRow(const TParagraph& row, uint8_t code) {
  const std::optional<int> own = PaddingOf(row, code);
  const TParagraph* table = row.ParentPar();
  return own || !table || !table->IsTable() ? own : PaddingOf(*table, code);
}

WAttributes ShareOf(int hundredths) {
  return WAttributes("w", hundredths / 2)("type", "pct").Exact("exact", hundredths, hundredths / 2 * 2);
}

// The format's shares are of the whole table, the document's of what the fixed columns leave. A column
// without a width becomes a fixed one where the table fits its text.
bool HasOnlyShares(const TParagraph& row, bool fitsItsText) {
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar())
    if (cell->AGetDef(attr::COLWIDTH, 0) > 0 ||
        (fitsItsText && !cell->Has(paprColMerge) && !cell->AHasAttrib(attr::COLWIDTH_PC)))
      return false;
  return true;
}

// It begins with a table, or is an empty one of a web page, or only holds the blocks of one. Names become
// bookmarks, which need a paragraph.
bool HasNoLine(const TParagraph& cell) {
  if (cell.CharCount() > 0) return false;
  if (cell.HasChildren()) return cell.ChildPar()->ParagraphType() == qxIsTable || cell.Hidden();
  return cell.Hidden() && std::ranges::none_of(QXDOCXNameKeys, [&](const QXDOCXNameKey& key) {
           return key.code == 0 ? !cell.Name().empty() : cell.AHasAttrib(key.code);
         });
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
  // Other programs join tables that follow each other.
  if (std::exchange(text_.endsWithTable, false)) out.WriteString(kDocxBareParagraph);
  const int width = WidthOfTable(table, RoomForTable());
  std::vector<int> columns = ColumnsOf(table, width);
  const OpenTable& open = text_.tables.emplace_back(
      OpenTable{out.Depth(), GridOf(firstRow, width, columns), table, width, std::move(columns)});
  out.OpenWTag(qxdocx_tbl);
  out.WriteIfFilled(qxdocx_tblPr, [&] { WriteTableProps(table, *firstRow); });
  out.OpenWTag(qxdocx_tblGrid);
  int x = 0;
  for (const int edge : open.grid)
    out.WriteProperty(qxdocx_gridCol, WAttributes("w", edge - std::exchange(x, edge)));
  out.CloseWTag(qxdocx_tblGrid);
}

int TQXDOCXWriter::RoomForTable() const {
  if (!text_.tables.empty()) return text_.tables.back().cellWidth;
  if (text_.boxWidth > 0) return text_.boxWidth;
  const Section& section = saving_->section;
  const TQXRTFSectionProps& page = PageOfSection();
  const int width = page.TextAreaWidth();
  return rtfData_ != body_ ? width
                           : (width - (section.columns - 1) * section.columnDistance) / section.columns;
}

void TQXDOCXWriter::WriteTableProps(const TParagraph* table, const TParagraph& firstRow) {
  TQXDOCXWriterOut& out = Out();
  if (table) {
    const int width = table->AGetDef(attr::BoxWidth, 0), share = table->AGetDef(attr::BoxWidth_PC, 0);
    if (width > 0)
      out.WritePropertyDXA(qxdocx_tblW, width);
    else if (share > 0)
      out.WriteProperty(qxdocx_tblW, ShareOf(share));
    else if (IsFitted(table))
      out.WritePropertyDXA(qxdocx_tblW, text_.tables.back().width);
    if (const int place = table->AGetDef(attr::Box_Align, 0) & (kBoxCentred | kBoxRight))
      out.WriteValue(qxdocx_jc, place & kBoxCentred ? "center" : "right");
    if (const auto indent = table->AGet(attr::BoxMarginLeft)) out.WritePropertyDXA(qxdocx_tblInd, *indent);
    WriteBorders(qxdocx_tblBorders, *table);
  }
  // Without these other programs would size the columns by their text, and pad them as they like.
  out.WriteString(R"(<w:tblLayout w:type="fixed"/>)");
  std::map<uint8_t, int>& paddings = text_.tables.back().paddings;
  for (const QXDOCXSide& side : QXDOCXSides)
    paddings[side.padding] = PaddingOfRow(firstRow, side.padding).value_or(0);
  WritePaddings(out, qxdocx_tblCellMar, [&](uint8_t code) { return std::optional(paddings[code]); });
}

void TQXDOCXWriter::EndTable() {
  Out().CloseDownTo(text_.tables.back().depth);
  text_.tables.pop_back();
  text_.endsWithParagraph = false;
  text_.endsWithTable = true;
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
  OpenTable& table = text_.tables.back();
  table.edges = RightEdgesOf(row, table.width, table.columns);
  table.hasOnlyShares = HasOnlyShares(row, IsFitted(table.table));
  out.OpenWTag(qxdocx_tr);
  WriteRowProps(row);
  return true;
}

void TQXDOCXWriter::WriteRowProps(const TParagraph& row) {
  TQXDOCXWriterOut& out = Out();
  out.WriteIfFilled(qxdocx_tblPrEx, [&] {
    WriteBorders(qxdocx_tblBorders, row);
    WritePaddings(out, qxdocx_tblCellMar, [&](uint8_t code) { return PaddingOfRow(row, code); });
  });
  out.WriteIfFilled(qxdocx_trPr, [&] {
    if (row.AGetDef(attr::ParKeep, 0) != 0) out.WriteString("<w:cantSplit/>");
    const int least = row.AGetDef(attr::BoxMinHeight, 0), most = row.AGetDef(attr::BoxMaxHeight, 0);
    const bool exact = most > 0 && (least <= 0 || least == most);
    if (exact || least > 0)
      out.WriteProperty(qxdocx_trHeight, WAttributes("hRule", exact ? "exact" : "atLeast")(
                                             "val", std::min(exact ? most : least, kDocxLongestLength)));
    if (row.Has(paprIsHeader)) out.WriteString("<w:tblHeader/>");
  });
}

bool TQXDOCXWriter::WriteCell(TParagraph& cell, bool start) {
  TQXDOCXWriterOut& out = Out();
  // Text out of a single cell comes without its table.
  if (text_.tables.empty())
    return start && !cell.HasChildren() ? WriteParagraphStart(cell, qxIsSTDPar) : true;
  if (!start) {
    CloseParagraph();
    if (!text_.endsWithParagraph) out.WriteString(kDocxBareParagraph);
    out.CloseDownTo(text_.cells.back());
    text_.cells.pop_back();
    return true;
  }
  out.CloseDownTo(text_.tables.back().depth + 2);
  text_.cells.push_back(out.Depth());
  text_.endsWithParagraph = text_.endsWithTable = false;
  out.OpenWTag(qxdocx_tc);
  out.WriteIfFilled(qxdocx_tcPr, [&] { WriteCellProps(cell); });
  if (HasNoLine(cell))
    WriteCellWithoutParagraph(cell);
  else if (!cell.HasChildren())
    OpenParagraph(cell);
  return true;
}

void TQXDOCXWriter::WriteCellProps(const TParagraph& cell) {
  TQXDOCXWriterOut& out = Out();
  OpenTable& table = text_.tables.back();
  const auto index = static_cast<size_t>(cell.SiblingNr());
  const int right = index < table.edges.size() ? table.edges[index] : 0;
  const int left = index > 0 && right > 0 ? table.edges[index - 1] : 0;
  const auto span = std::ranges::upper_bound(table.grid, right) - std::ranges::upper_bound(table.grid, left);
  table.cellWidth = right - left;
  table.textWidth = table.cellWidth - PaddingOfCell(cell, attr::PaddingLeft).value_or(0) -
                    PaddingOfCell(cell, attr::PaddingRight).value_or(0);
  // One without a width of its own has that of the grid.
  const std::optional<int> stated = StatedWidth(cell);
  const int share = std::min(cell.AGetDef(attr::COLWIDTH_PC, 0), kWholeWidthPC);
  const bool fitsItsText = IsFitted(table.table);
  if (stated > 0 || (stated == 0 && cell.Has(paprColMerge))) {
    out.WritePropertyDXA(qxdocx_tcW, std::min(*stated, kDocxLongestLength));
  } else if (share > 0 && table.hasOnlyShares) {
    out.WriteProperty(qxdocx_tcW, ShareOf(share));
  } else if (share > 0 || fitsItsText) {
    size_t last = index;  // of its parts, which say nothing themselves
    if (!fitsItsText)
      for (const TParagraph* part = cell.NextPar(); HasNoWidth(part); part = part->NextPar()) ++last;
    out.WritePropertyDXA(qxdocx_tcW, last < table.edges.size() ? table.edges[last] - left : table.cellWidth);
  }
  if (span > 1) out.WriteValue(qxdocx_gridSpan, span);

  if (cell.Has(paprColMerge) && cell.PrevPar())
    out.WriteValue(qxdocx_hMerge, "continue");
  else if (cell.NextPar() && cell.NextPar()->Has(paprColMerge))
    out.WriteValue(qxdocx_hMerge, "restart");
  if (cell.Has(paprRowMergeFirst) || cell.Has(paprRowMerge))
    out.WriteValue(qxdocx_vMerge, cell.Has(paprRowMergeFirst) ? "restart" : "continue");
  WriteBorders(qxdocx_tcBorders, cell);

  // The format has no colour for a row, so its cells carry it.
  const TParagraph* shaded = ShadedBy(cell);
  WriteShading(*Flattened(shaded ? *shaded : cell));
  // Other programs pay no heed to the paddings of a row.
  WritePaddings(out, qxdocx_tcMar, [&](uint8_t code) {
    const std::optional<int> own = PaddingOf(cell, code);
    const int shown = PaddingOfCell(cell, code).value_or(0);
    return own || shown == table.paddings[code] ? own : shown;
  });
  if (const int place = cell.AGetDefInherited(attr::VertAlignment, 0); place == 1 || place == 2)
    out.WriteProperty("vAlign", WAttributes("val", QXDOCXVertAlignments[place]));
}

}  // namespace vexa
