// Tables that look and behave like the property inspector of a designer.
//
//   group:  | + | title                     |
//           |   | | caption | data | data | |   <- rows, in a table inside the group's data cell
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/properties/font_record.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

// Values of CellUIOpt.
constexpr int kCollapsible = 0x20;
constexpr int kCollapsed = 0x60;
constexpr Colour kGridBlack = 0;
constexpr Colour kGridWhite = 0xFFFFFF;
constexpr Colour kGridSilver = 0xC0C0C0;

enum class GridColumn { Caption, Data };

// One of the two columns has the entry's width, and the other takes the rest.
TParagraph& AppendGridCell(TParagraph& row, const PropertyGridEntry& entry, GridColumn column, int flags) {
  TParagraph& cell = *row.AppendNewCell();
  const bool absolute = entry.columnWidth > 0 &&
                        entry.options.Has(qxapColumnWidthForDataColumn) == (column == GridColumn::Data);
  cell.ASet(absolute ? attr::COLWIDTH : attr::COLWIDTH_PC, absolute ? entry.columnWidth : kWholeWidthPC);
  cell.ADel(absolute ? attr::COLWIDTH_PC : attr::COLWIDTH);
  if (absolute && column == GridColumn::Caption) cell.SetCellWidthTwips(entry.columnWidth);
  cell.ASet(attr::ParFlags, flags);
  cell.ASetBorderFlags(entry.options.Has(qxapBorder) ? kOuterBorderFlags
                       : entry.options.Has(qxapLine) ? kBottomBorderFlag
                                                     : 0);
  // What the cell before has is not meant for this one.
  cell.ADelAllIn({attr::BGColor, attr::FGColor, attr::CharColor, attr::ShadingValue, attr::CellUIOpt});
  return cell;
}

void Shade(TParagraph& cell, TAppendPropertyGridOptions options, Colour colour, int percent) {
  if (options.Has(qxapInverse)) {
    cell.SetColorProperty(attr::BGColor, kGridBlack).SetColorProperty(attr::FGColor, kGridBlack);
    cell.SetColorProperty(attr::CharColor, kGridWhite).SetProperty(attr::ShadingValue, 100);
  } else if (options.Has(qxapShaded)) {
    cell.SetColorProperty(attr::BGColor, colour).SetProperty(attr::ShadingValue, percent);
  }
}

void ProtectUnless(TParagraph& cell, bool editable) {
  editable ? cell.ADel(attr::ParProtected) : cell.SetParProtected(true);
}

void MakeDataCell(TParagraph& cell, const PropertyGridEntry& entry) {
  cell.SetName(entry.name);
  if (!entry.inplaceClass.empty()) cell.ASetStringProp(attr::ParInplace, entry.inplaceClass);
  if (entry.options.Has(qxapCreateInplaceEditor)) cell.CreateInplaceEditor();
}

TParagraph& NewPropertyRow(TParagraph& cell, bool inThisCell) {
  if (!inThisCell && !(cell.AGetDef(attr::ParFlags, 0) & kGroupContentCell))
    return *cell.ParentPar()->AppendNewRow();
  const bool hasTable = cell.ChildrenCount() == 1 && cell.ChildPar()->ParagraphType() == qxIsTable;
  return *(hasTable ? cell.ChildPar() : cell.AppendNewTable(true))->AppendNewRow();
}

TParagraph& NewTitleRow(TParagraph& par, TAppendPropertyGridMode level) {
  const TParagraph* cell = par.Cell();
  if (cell && (cell->AGetDef(attr::ParFlags, 0) & kPropertyDataCell)) cell = cell->ParentCell();
  const TParagraph* row = (cell ? cell : &par)->ParentRow();
  for (int up = level - qxNested; up > 0 && row; --up) row = row->ParentRow();
  if (level == qxNested || !row) return *par.AppendNewTable(true)->AppendNewRow();
  return *row->ParentTable()->AppendNewRow(true);
}

}  // namespace

TParagraph* TParagraph::AppendPropertyRow(const PropertyGridEntry& entry, std::u16string_view fieldCommand,
                                          int propertyColCount) {
  if (!Cell()) throw Error("Function must be called with table cell");
  TParagraph& row = NewPropertyRow(*Cell(), entry.options.Has(qxapAppendInThisCell));
  row.SetName(entry.name);
  const auto finish = [&](TParagraph& cell, int column) {
    if (entry.modifyCell) entry.modifyCell(*this, cell, row.RowNr(), column, nullptr);
  };

  TParagraph& caption = AppendGridCell(row, entry, GridColumn::Caption, 0);
  caption.SetText(entry.caption);
  caption.ADelAllIn({attr::PAR_FORMAT, attr::PAR_COMMAND});
  ProtectUnless(caption, entry.options.Has(qxapDontProtectName));
  if (entry.options.Has(qxapLine)) caption.ASetAdd(attr::BorderFlags, kRightBorderFlag);
  Shade(caption, entry.options, kGridSilver, 50);
  finish(caption, 0);

  for (int column = 1; column <= propertyColCount; ++column) {
    TParagraph& cell = AppendGridCell(row, entry, GridColumn::Data, kPropertyDataCell);
    cell.ASetStringOrDelete(attr::PAR_COMMAND, fieldCommand);
    cell.ADel(attr::ParProtected);
    MakeDataCell(cell, entry);
    finish(cell, column);
  }
  return row.LastChild();
}

TParagraph* TParagraph::AppendPropertyGrid(TAppendPropertyGridMode level, const PropertyGridEntry& group,
                                           TObject* data) {
  PropertyGridEntry entry = group;
  const TAppendPropertyGridOptions& options = entry.options;
  if (entry.columnWidth < 0 && Document()) {
    constexpr int kAroundButton = 60;
    entry.columnWidth = Round(Document()->DefaultFont()->Size() * kTwipsPerPoint + kAroundButton);
    entry.options.Remove(qxapColumnWidthForDataColumn);
  }
  const auto finish = [&](TParagraph& cell, TAppendPropertyGridOption editable, int row, int column) {
    ProtectUnless(cell, options.Has(editable));
    if (entry.modifyCell) entry.modifyCell(*this, cell, row, column, data);
  };

  TParagraph& titleRow = NewTitleRow(*this, level);
  titleRow.SetName(entry.name);
  TParagraph& button = AppendGridCell(titleRow, entry, GridColumn::Caption, 0);
  if (!options.Has(qxapNotCollapsable))
    button.ASet(attr::CellUIOpt, options.Has(qxapCollapsed) ? kCollapsed : kCollapsible);
  Shade(button, options, kGridBlack, 10);
  finish(button, qxapDontProtectSpacerCell, 0, 0);
  TParagraph& title = AppendGridCell(titleRow, entry, GridColumn::Data, 0);
  Shade(title, options, kGridBlack, 10);
  title.SetText(entry.caption);
  finish(title, qxapDontProtectName, 0, 1);

  TParagraph& contentRow = *titleRow.AppendNewRow();
  contentRow.SetName(entry.name);
  contentRow.SetHidden(options.Has(qxapCollapsed));
  TParagraph& spacer = AppendGridCell(contentRow, entry, GridColumn::Caption, 0);
  spacer.ASetBorderFlags(0);
  finish(spacer, qxapDontProtectSpacerCell, 1, 0);
  TParagraph& content = AppendGridCell(contentRow, entry, GridColumn::Data, kGroupContentCell);
  content.ASetBorderFlags(0);
  MakeDataCell(content, entry);
  finish(content, qxapDontProtectData, 1, 1);
  return &content;
}

}  // namespace vexa
