// The editor's link for tables: finding, building, changing, merging and sorting them, data-bound grids, and
// the clean-up of paragraphs.
//
// Table, row and cell are the innermost ones round the cursor; rows and columns count from 0. A command
// returns whether it changed the text. None tests protection, and none changes a read-only editor.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "editor/objects/editor_objects.h"
#include "editor/tables/table_options.h"

namespace vexa {

class EditorChange;

class EditorTables : public EditorObjects {
 public:
  // ---- Where the cursor is (lookup.cpp). Outside a table: nullptr, -1 and a width of 0. ----

  TParagraph* Table() const;
  TParagraph* TableRow() const;
  TParagraph* TableCell() const;
  // These put the cursor into the first cell, and throw for a paragraph of another kind.
  void SetTable(TParagraph* table);
  void SetTableRow(TParagraph* row);
  void SetTableCell(TParagraph* cell);
  bool InTable() const { return Table() != nullptr; }
  bool TableAtEndOfCell() const;
  int TableColNumber() const;
  int TableRowNumber() const;
  void SetTableColNumber(int col);
  void SetTableRowNumber(int row);
  int TableColCount() const;
  int TableRowCount() const;
  TParagraph* GetCell(int row, int col) const;
  bool IsFirstLine();
  bool IsLastLine();

  // An empty name means the cursor's table here, and the first table in the next two.
  bool MoveToCell(int col, int row, std::u16string_view tableName = {});
  bool MoveToTable(std::u16string_view tableName);  // also "{NESTEDTABLE}" and "{NEXTTABLE}"
  TParagraph* FindTable(std::u16string_view tableName) const;
  TParagraph* FindParagraph(std::u16string_view name) const;
  TParagraph* FindCell(std::u16string_view name) const;
  TParagraph* FindParWithText(std::u16string_view text) const;
  TParagraph* FindTextBoxPar(std::u16string_view name, TQXTextBoxAutoCreate autoCreate = qxDontCreate);

  // ---- Building (builder.cpp, grids.cpp) ----

  // Returns the first cell; the table when it is free, appended, a grid or asked for.
  virtual TParagraph* TableAdd(const TableRequest& request);
  TParagraph* AddTable(int colCount, int rowCount, bool border = false);  // cells look like the paragraph
  // Between the two, the first TableAdd makes a table of this name.
  void BeginTable(std::u16string_view tableName);
  void EndTable();
  bool abortTableAdd = false;  // a callback sets it to have no more data rows

  // A table of template rows, with a column for each field. Returns it, or the parent grid.
  virtual TParagraph* AddDynamicGrid(const GridRequest& request);
  // A container with children; returns the container.
  TParagraph* AddParagraphs(TQXParagraphType typeOutside, int countInside, TQXParagraphType typeInside,
                            TQXAddParagraphsOptions options = {});

  // ---- Sorting (sorting.cpp) ----

  void TableFilterSort(TParagraph* table, const SortRequest& request);
  // By the column and the template of a cell, or of the cursor's.
  void TableFilterSort(SortRequest request, const TParagraph* cell = nullptr);
  virtual int BasisRowCompare(const TParagraph& first, const TParagraph& second, int column,
                              TQXParagraphCompareModes mode) const;
  TQXParagraphListCompareObj BasisRowComparison() const;  // that one, for a request

  // ---- Rows and columns (structure.cpp) ----

  bool InsertRow() { return InsertRowBeside(false); }
  bool InsertRowAbove() { return InsertRowBeside(true); }
  virtual void DoInsertRow(TParagraph& /*newRow*/) {}
  bool DeleteRow();
  bool InsertColumn(bool before);  // by halving the cursor's
  bool DeleteColumn();
  bool DeleteTable();
  bool CombineTables();                 // with the one that follows
  bool SplitRow(TQXSplitRowMode mode);  // moves the cell into a row of its own
  bool SplitTable(bool pushApart);      // behind the row
  bool SplitCells(bool before);         // the selected ones, else the cursor's

  // ---- Merging (merging.cpp) ----

  bool CombineCells();
  bool CombineCellsVertically();
  bool CombineCellsVertHorz();
  bool SplitCellsVertically();
  void SelectThisRow() { TextCursor()->SelectThisRow(); }
  void SelectThisColumn() { TextCursor()->SelectThisColumn(); }
  void SelectThisCell() { TextCursor()->SelectThisCell(); }
  void SelectThisTable() { TextCursor()->SelectThisTable(); }
  // Of the tables of the top level. The outer ones start or end a run of selected cells.
  void GetSelectedCells(std::vector<TParagraph*>* all, std::vector<TParagraph*>* outer = nullptr) const;

  // ---- Borders and shading (borders.cpp) ----

  // Outer has the values for the edges of what is changed, inner those for the lines between its cells, as
  // left and top.
  void SetBorderProperties(const TQXTextStyle& inner, const TQXTextStyle& outer,
                           TQXParagraphBordApply applyMode, TQXUpdateBorderProperties mode);
  // A negative width leaves the widths alone.
  void SetOuterCellBorders(bool activate, int borderWidth = -1, TQXParagraphBordApply mode = qxapSelection);
  void SetInnerCellBorders(bool activate, int borderWidth = -1, TQXParagraphBordApply mode = qxapSelection);

  // ---- Widths, in twips (widths.cpp) ----

  int TableCellWidth();
  void SetTableCellWidth(int twips);
  // These three change all tables.
  void TableFixAllCellWidths(int snapValue = 0);
  void TableMakeCellWidthPC(bool alsoSetTableWidthPC) override;
  void TableAdjustCellWidth(int minimumRightMargin);
  // Puts the cells of all rows on one grid of this resolution; without a table, for all tables.
  void TableNormalizeColCount(TParagraph* table, TQXTableFillinColspanCellsModes modes, int res);

  // ---- Tables into text (to_text.cpp) ----

  bool ConvertTableToText(TQXConversionMode mode, std::u16string_view other = {},
                          TParagraph* table = nullptr);
  int ConvertTablesToText(TQXConversionMode mode, std::u16string_view other = {});

  // ---- Tidying up the displayed text (clean_up.cpp) ----

  bool HideParWithCondition(const TQXCheckParagraph& condition, bool dontShowOther = false);
  // Cells are emptied; a row goes when all its cells do, and a table with its last row.
  bool DeleteParWithCondition(const TQXCheckParagraph& condition);
  bool DeleteParWithEmptyFields() { return DeleteParWithCondition(cmpIsEmpty); }
  bool DeleteParWithText(std::u16string_view findText);
  static bool cmpIsEmpty(const TParagraph& par);  // it has merge fields, and shows nothing
  void DeletePage(int index);
  void DeleteParagraphBreaks(TQXDeleteParagraphBreakModes mode);
  bool DeleteTrailingSpace(TrailingSpace how = {});  // true when paragraphs went
  bool DeleteLeadingSpace(LeadingSpace how = {});

 protected:
  using EditorObjects::EditorObjects;

 private:
  bool InsertRowBeside(bool above);
  void RemoveTable(TParagraph& table, bool cursorBefore);
  TParagraph* NewTable(TQXTableAddOptions options, const EditorChange& change);
  int RoomForTable(const TParagraph& table);
  void FlattenTable(TParagraph& table, TQXConversionMode mode, std::u16string_view other);

  bool beginTable_ = false, beginTableCreate_ = false;
  std::u16string beginTableName_;
};

}  // namespace vexa
