// Tables. A row at the top says what it is before its cells, a nested one behind them:
//
//   \tblstart1{\trowd ... \cellx900 \pard\intbl text\cell \row}\tblend1
//   \tblstart2{\pard\intbl\itap2 text\nestcell {\*\nesttableprops\trowd ... \cellx900\nestrow}}\tblend2
#include <algorithm>
#include <cstdlib>
#include <optional>

#include "formats/rtf/write/rtf_writer.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/web_frames.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/tables/cell_text.h"

namespace vexa {
namespace {

constexpr int kRounding = 15;  // twips that the device units of a layout may have added or taken
constexpr std::string_view kSmallestLine = "\\sl-20\\slmult0";
constexpr std::string_view kBreakBetweenRows = "\\qxignpar\\page\\par";

struct SideValueWords {
  uint8_t code;
  std::string_view words;
};
constexpr SideValueWords kRowPaddings[] = {{attr::PaddingLeft, "\\trpaddfl3\\trpaddl"},
                                           {attr::PaddingTop, "\\trpaddft3\\trpaddt"},
                                           {attr::PaddingRight, "\\trpaddfr3\\trpaddr"},
                                           {attr::PaddingBottom, "\\trpaddfb3\\trpaddb"}};
constexpr SideValueWords kRowSpacings[] = {{attr::CellSpaceL, "\\trspdfl3\\trspdl"},
                                           {attr::CellSpaceT, "\\trspdft3\\trspdt"},
                                           {attr::CellSpaceR, "\\trspdfr3\\trspdr"},
                                           {attr::CellSpaceB, "\\trspdfb3\\trspdb"}};
// In all programs the words for the left and the top have changed places.
constexpr SideValueWords kCellPaddings[] = {{attr::PaddingLeft, "\\clpadft3\\clpadt"},
                                            {attr::PaddingRight, "\\clpadfr3\\clpadr"},
                                            {attr::PaddingTop, "\\clpadfl3\\clpadl"},
                                            {attr::PaddingBottom, "\\clpadfb3\\clpadb"}};

template <class ValueOf>
void WriteSideValues(TQXCustomTextWriter& writer, std::span<const SideValueWords> sides, ValueOf valueOf) {
  for (const auto& [code, words] : sides)
    if (const std::optional<int> value = valueOf(code)) writer.WriteStringAndValue(words, *value);
}

bool IsMergedLeft(const TParagraph* cell) {
  return cell && cell->Has(paprColMerge);
}

// A table that the layout of a web page has fitted to its text.
bool IsFitted(const TParagraph* table) {
  return table && FitsItsText(*table) && table->CellWidthTwips() > 0;
}

bool IsPartOfFittedSpan(const TParagraph* cell) {
  return IsMergedLeft(cell) && cell->CellWidthTwips() <= 0 && IsFitted(cell->ParentTable());
}

// What such a cell states is the width of its first column. Only the layout knows those of the others.
bool StartsFittedSpan(const TParagraph& cell) {
  return cell.CellWidthTwips() > 0 && IsPartOfFittedSpan(cell.NextPar());
}

// Beside other widths they would be shares of what those leave. The last cell fills its row without one.
bool MayStateShares(const TParagraph& row) {
  if (!IsFitted(row.ParentPar())) return true;
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar())
    if (cell->AHasAttrib(attr::COLWIDTH) ||
        (cell->AGetDef(attr::COLWIDTH_PC, 0) == 0 && (cell->NextPar() || IsMergedLeft(cell))))
      return false;
  return true;
}

int WidthOfCell(const TParagraph& cell) {
  constexpr int kWithoutAnyWidth = 720;
  if (StartsFittedSpan(cell)) return cell.CellWidthTwips();
  if (IsPartOfFittedSpan(&cell)) return 0;
  if (const auto width = cell.AGet(attr::COLWIDTH)) {
    const TParagraph* next = cell.NextPar();
    const bool isPart = IsMergedLeft(&cell) || (IsMergedLeft(next) && next->AHasAttrib(attr::COLWIDTH));
    return !isPart && cell.CellWidthTwips() - kRounding > *width ? cell.CellWidthTwips() : *width;
  }
  if (IsMergedLeft(&cell)) return 0;
  return cell.IsWidthTw() > 0 ? cell.IsWidthTw() : kWithoutAnyWidth;
}

// The width that a reader is to give the cell. The layout's counts only where the cell would not come to it
// again by itself: the last one fills its row, and those without a width get even shares.
std::optional<int> WishedWidth(const TParagraph& cell) {
  if (StartsFittedSpan(cell)) return cell.CellWidthTwips();
  if (IsPartOfFittedSpan(&cell)) return std::nullopt;
  const std::optional<int> own = cell.AGet(attr::COLWIDTH);
  const TParagraph* next = cell.NextPar();
  if (!next || IsMergedLeft(&cell) || cell.CellWidthTwips() <= 0 || (own && IsMergedLeft(next))) return own;
  const TParagraph* table = cell.ParentTable();
  const bool isEvenShare =
      !own && table &&
      std::abs(cell.CellWidthTwips() - table->CellWidthTwips() / cell.SiblingCount()) <= kRounding;
  return isEvenShare ? own : WidthOfCell(cell);
}

bool EndsAtRightEdge(const TParagraph& cell) {
  for (const TParagraph* each = &cell; each; each = each->ParentCell())
    if (each->NextPar()) return false;
  return true;
}

}  // namespace

bool TQXRTFWriterEx::MarksTable(const TParagraph& table) const {
  return table.HasChildren() && !rtfOpt.ignoreTableSETags && !rtfOpt.noQuorileProps;
}

bool TQXRTFWriterEx::WriteTable(TParagraph& table, bool start) {
  start ? OpenTable(table) : CloseTable(table);
  state_ = {};
  return true;
}

void TQXRTFWriterEx::OpenTable(const TParagraph& table) {
  if (tableLevel_ == 1) {
    const TParagraph* row = table.ChildPar();
    const bool newPage = !opt.noPageBreaks && (table.Has(paprNewPage) || (row && row->HasProp(paprNewPage)));
    const TParagraph* section = StartsSection(table) ? &table : row && StartsSection(*row) ? row : nullptr;
    if (section) WriteSectionBreak(*section, newPage);
    WriteColumnBreaks(table);
    if (newPage && !section && &table != range_.startPar) Put(kBreakBetweenRows);
    Put("\\pard");
  }
  // Other programs join tables that follow each other, and lose the widths of the first.
  if (FitsItsText(table) && table.PrevPar() && table.PrevPar()->IsTable())
    WriteBareParagraph(tableLevel_ - 1);
  if (!table.Name().empty()) PutText("{\\*\\qxtable{", table.Name());
  if (MarksTable(table)) Put("\\tblstart", tableLevel_);
}

void TQXRTFWriterEx::CloseTable(const TParagraph& table) {
  if (MarksTable(table)) Put("\\tblend", tableLevel_);
  // The cell around it needs a paragraph to end with.
  if (tableLevel_ > 1 && !table.NextPar()) {
    Put("\\pard\\intbl\\itap", tableLevel_ - 1);
    Put(kSmallestLine);
  }
}

// For other programs. It takes no room.
void TQXRTFWriterEx::WriteBareParagraph(int tableLevel) {
  Put("\\pard");
  if (tableLevel > 0) Put("\\intbl\\itap", tableLevel);
  Put(kSmallestLine);
  Put("\\qxignpar\\par");
  state_ = {};
}

// The breaks of the first row stand before its table.
void TQXRTFWriterEx::WriteRowBreak(const TParagraph& row) {
  const bool newPage = !opt.noPageBreaks && row.HasProp(paprNewPage);
  if (StartsSection(row))
    WriteSectionBreak(row, newPage);
  else if (newPage && row.PrevPar())
    Put(kBreakBetweenRows);
}

bool TQXRTFWriterEx::WriteRow(TParagraph& row, bool start) {
  start ? OpenRow(row) : CloseRow(row);
  state_ = {};
  return true;
}

// The definition of a row stands before its cells, and that of a nested one behind them.
void TQXRTFWriterEx::OpenRow(const TParagraph& row) {
  const bool nested = tableLevel_ > 1;
  if (!nested) WriteRowBreak(row);
  Put("{");
  if (!nested) WriteRowDefinition(row);
}

void TQXRTFWriterEx::CloseRow(const TParagraph& row) {
  const bool nested = tableLevel_ > 1;
  if (nested) {
    Put("{\\*\\nesttableprops");
    WriteRowDefinition(row);
  }
  Put(nested ? "\\nestrow}}" : "\\row}\r\n");
}

void TQXRTFWriterEx::WriteRowDefinition(const TParagraph& row) {
  const TParagraph& table = row.ParentPar() ? *row.ParentPar() : row;
  int edge = table.AGetDef(attr::BoxMarginLeft, 0);
  Put("\\trowd\\trleft", edge);
  if (tableLevel_ == 1 && row.AGetDef(attr::ParKeep, 0) == 1) Put("\\trkeep");
  if (tableLevel_ == 1 && row.AGetDef(attr::ParKeepN, 0) == 1) Put("\\trkeepfollow");
  if (const auto exact = row.AGet(attr::BoxMaxHeight))
    Put("\\trrh", -*exact);
  else if (const auto least = row.AGet(attr::BoxMinHeight))
    Put("\\trrh", *least);
  if (row.Has(paprIsHeader)) Put("\\trhdr");
  if (row.Has(paprIsFooter)) Put("\\trfooter");
  if (row.Has(paprIsCollapsed)) Put("\\trhidden");
  if (row.Has(paprRightToLeft)) Put("\\rtlrow");
  constexpr std::string_view kTableAlignments[] = {"", "\\trqc", "\\trqr"};
  Put(kTableAlignments[AlignmentOfBox(table.AGetDef(attr::Box_Align, 0))]);
  if (const auto gap = row.AGet(attr::PaddingLeft);
      tableLevel_ == 1 && gap && gap == row.AGet(attr::PaddingRight))
    Put("\\trgaph", *gap);
  WriteSideValues(*this, kRowPaddings, [&](uint8_t side) { return PaddingOf(row, side); });
  WriteSideValues(*this, kRowSpacings, [&](uint8_t side) { return row.AGet(side); });
  Put(BorderWords(row, BorderOwner::Row));
  WriteRowWidth(row, table);

  const bool onlySelected =
      save.cellSelection && tableLevel_ == 1 && InMainText() && row.HasProp(paprCellIsSelected);
  const bool mayStateShares = MayStateShares(row);
  Span span;
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) {
    // In nested tables other programs merge nothing, and only the width of the first cell counts.
    if (tableLevel_ > 1)
      span = {cell};
    else if (++span.index >= span.parts)
      span = SpanFrom(*cell);
    if (!onlySelected || cell->Has(paprCellIsSelected))
      WriteCellDefinition(*cell, span, mayStateShares, edge);
  }
}

// Without an edge for each of its parts, other programs lose the columns beside it. But they lay a table in
// it out before they merge the parts.
TQXRTFWriterEx::Span TQXRTFWriterEx::SpanFrom(const TParagraph& start) {
  Span span{&start};
  if (HoldsTable(start)) return span;
  for (const TParagraph* cell = start.NextPar(); IsMergedLeft(cell); cell = cell->NextPar(), ++span.parts)
    if (!IsPartOfFittedSpan(cell) &&
        (cell->AGetDef(attr::COLWIDTH, 0) > 0 || cell->AGetDef(attr::COLWIDTH_PC, 0) > 0))
      break;
  return span;
}

void TQXRTFWriterEx::WriteRowWidth(const TParagraph& row, const TParagraph& table) {
  constexpr int kNegligible = 20;
  int share = table.AGetDef(attr::BoxWidth_PC, 0);
  // One from a web page is as wide as its text.
  const int byText = FitsItsText(table) && share == 0 ? table.CellWidthTwips() : 0;
  const int twips =
      rtfOpt.cellMaxWidth ? 0 : row.AGetDef(attr::BoxWidth, table.AGetDef(attr::BoxWidth, byText));
  if (share <= kNegligible) share = row.AGetDef(attr::BoxWidth_PC, kWholeWidthPC);
  Put("\\trftsWidth", twips > kNegligible ? rtf::kUnitTwips : rtf::kUnitFiftieths);
  Put("\\trwWidth", twips > kNegligible ? twips : (rtfOpt.cellMaxWidth ? kWholeWidthPC : share) / 2);
}

// Taken from the neighbour that was written before, so that a long span is not walked again for each row.
const TParagraph& TQXRTFWriterEx::StartOfSpan(const TParagraph& cell) {
  const auto known = file_.spanStarts.find(IsMergedLeft(&cell) ? cell.ColPrior() : cell.RowPrior());
  const TParagraph* start = known != file_.spanStarts.end() ? known->second : cell.StartSpan();
  return *(file_.spanStarts[&cell] = start ? start : &cell);
}

void TQXRTFWriterEx::WriteCellDefinition(const TParagraph& cell, const Span& span, bool mayStateShares,
                                         int& edge) {
  constexpr std::string_view kVerticalAlignments[] = {"\\clvertalt", "\\clvertalc", "\\clvertalb",
                                                      "\\clvertalj"};
  const TQXRTFSectionProps& page = *RTFDataCollection().Header();
  const int rest = rtfOpt.cellMaxWidth && EndsAtRightEdge(cell) ? page.TextAreaWidth() - edge : 0;
  const int width = rest > 0 ? rest : span.Part(WidthOfCell(*span.start));
  const TParagraph* left = cell.PrevPar();
  const bool merged = left && IsMergedLeft(&cell);
  Put(BorderWords(cell, BorderOwner::Cell,
                  merged && !IsMergedLeft(left) ? BorderFlagsOf(*left) & kRightBorderFlag : 0));
  const TParagraph* shaded = ShadedBy(cell);
  Put(ShadingWords(shaded ? *shaded : cell, true));

  const int ownShare = cell.AGetDef(attr::COLWIDTH_PC, 0);
  const int share =
      StartsFittedSpan(*span.start) ? ownShare : span.Part(span.start->AGetDef(attr::COLWIDTH_PC, 0));
  const bool inShares = mayStateShares && share != 0 && (rest > 0 || !span.start->AHasAttrib(attr::COLWIDTH));
  if (const std::optional<int> wished = rest > 0 ? rest : WishedWidth(*span.start); inShares || wished) {
    Put("\\clftsWidth", inShares ? rtf::kUnitFiftieths : rtf::kUnitTwips);
    Put("\\clwWidth", inShares ? share / 2 : rest > 0 ? rest : span.Part(*wished));
  } else if (!merged || span.parts > 1) {
    Put("\\clftsWidth", rtf::kUnitAutomatic);
  }

  const TParagraph* nextRow = cell.ParentPar()->NextPar();
  const TParagraph* below = nextRow ? nextRow->Children(cell.SiblingNr()) : nullptr;
  if (cell.Has(paprRowMerge))
    Put("\\clvmrg");
  else if (cell.Has(paprRowMergeFirst) || (below && below->Has(paprRowMerge)))
    Put("\\clvmgf");
  if (merged)
    Put("\\clmrg");
  else if (cell.NextPar() && (cell.Has(paprColMergeFirst) || IsMergedLeft(cell.NextPar())))
    Put("\\clmgf");

  const TParagraph& giver = cell.Has(paprRowMerge) ? StartOfSpan(cell) : cell;
  WriteSideValues(*this, kCellPaddings, [&](uint8_t side) { return PaddingOfCell(giver, side); });
  const auto alignment = static_cast<size_t>(giver.AGetDefInherited(attr::VertAlignment, 0));
  Put(kVerticalAlignments[alignment < std::size(kVerticalAlignments) ? alignment : 0]);
  edge = static_cast<int>(std::clamp<int64_t>(int64_t{edge} + width, -kMaxPageLength, kMaxPageLength));
  Put("\\cellx", edge);
}

bool TQXRTFWriterEx::WriteCell(TParagraph& cell, bool start) {
  if (start) {
    const Flow& outer = flows_.back();
    flows_.push_back({.mergeFields = outer.mergeFields, .links = outer.links, .contents = outer.contents});
    BeginParagraph(cell);
    if (cell.CharCount() == 0 && !cell.HasChildren() && cell.Hidden()) Put(kSmallestLine), Put("\\qxnoline1");
  } else {
    EndFlow();
    Put(tableLevel_ > 1 ? "\\nestcell" : "\\cell");
    state_ = {};
  }
  return true;
}

}  // namespace vexa
