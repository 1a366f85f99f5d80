/*
 * Runs table commands of the editor on small documents and compares what is left with an expected
 * text. Documents are written in a short notation: "^" is the cursor, "[[a|b]|[c|d]]" is a table
 * of two rows with two cells, and "|" elsewhere separates paragraphs. Tests of merged or uneven
 * cells can't be written that way, so they build the table by callback or RTF and print it with
 * SpansOf or EdgesOf after the command. Where widths matter, a layout has to run before they are
 * read.
 */
#include <gtest/gtest.h>

#include "platform/text/code_pages.h"
#include "support/edited_in_editor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/io/abstract_interfaces.h"

namespace vexa {
namespace {

using TableEditor = TQXCustomRtfEdit;

// Each case starts from a fresh document, so the cases don't depend on each other's order.
// Removing the last row or column removes the table itself: "x|[[a^]]|y" becomes "x^|y", with the
// cursor in the paragraph before.
TEST(TableCommands, ChangeTheTableAsOneStep) {
  const struct {
    std::u16string_view before;
    // A plain function pointer is enough, because the generic lambdas capture nothing and so
    // convert to it. A lambda that needs a local variable would not fit here.
    void (*run)(TableEditor&);
    const char* after;
  } cases[] = {
      {u"[[a^|b]]", [](auto& e) { e.InsertRow(); }, "[[a|b]|[^|]]"},
      {u"[[a|b]|[c^|d]]", [](auto& e) { e.DeleteRow(); }, "[[a^|b]]"},
      {u"x|[[a^]]|y", [](auto& e) { e.DeleteRow(); }, "x^|y"},
      {u"[[a^]]", [](auto& e) { e.DeleteColumn(); }, "^"},
      {u"[[a^|b]|[c|d]]", [](auto& e) { e.DeleteColumn(); }, "[[^b]|[d]]"},
      {u"<f>x|[[a^</f>|b]]", [](auto& e) { e.DeleteColumn(); }, "x|[[^b]]"},
      {u"[[^a|b]|[c|d]]", [](auto& e) { e.InsertColumn(true); }, "[[^|a|b]|[|c|d]]"},
      {u"[[a^]|[b]]", [](auto& e) { e.SplitTable(true); }, "[[a]]||[[^b]]"},
      {u"[[a^]]|[[b]]", [](auto& e) { e.CombineTables(); }, "[[a^]|[b]]"},
      {u"[[a|b^]]", [](auto& e) { e.SplitRow({}); }, "[[a]|[b^]]"},
      {u"[[a^]|[b]]", [](auto& e) { e.SelectThisColumn(), e.CombineCellsVertically(); }, "[[^a[b]]|[]]"},
      {u"[[9^]|[10]|[2]]",
       [](auto& e) {
         // Numeric and reversed gives 10, 9, 2. A reversed comparison as text would give 9, 2, 10,
         // so the result shows that both options are at work.
         e.TableFilterSort({e.BasisRowComparison(), {qxCompareNumbers, qxCompareSortReverse}});
       },
       "[[10]|[9^]|[2]]"},
      {u"a^b", [](auto& e) { e.AddTable(2, 1); }, "a^|[[|]]|b"},
      {u"[[a^]|[b]]", [](auto& e) { e.AddTable(1, 2); }, "[[a^]|[]|[]|[b]]"},
      {u"^x|[[a|b]|[c|d]]", [](auto& e) { e.ConvertTablesToText(qxconDotComa); }, "^x|a;b;|c;d;"},
      {u"^x|[[a[e]|b]]", [](auto& e) { e.ConvertTablesToText(qxconTabsMultiline); }, "^x|a\tb\t|e\t\t"},
      {u"^a|b||c",
       [](auto& e) {
         // The two options show in "a|b||c": the single break after a becomes a space, while the
         // empty paragraph before c still separates the paragraphs.
         e.DeleteParagraphBreaks({qxReplaceWithSPC, qxKeepLogicalPar});
       },
       "^a b||c"},
      {u"^a|x|[[x|x]|[x|b]]", [](auto& e) { e.DeleteParWithText(u"x"); }, "^a|[[|b]]"},
      {u"^a  | |", [](auto& e) { e.DeleteTrailingSpace(); }, "^a"},
  };
  for (const auto& each : cases) {
    // Adds the starting text to a failure message, which would otherwise not tell which case of
    // the loop it came from.
    SCOPED_TRACE(ToUtf8(each.before));
    EditedInEditor text(each.before);
    text.ExpectEdit([&] { each.run(text.editor); }, each.after);
  }
}

// "<" is merged into the cell on the left and "^" into the one above.
std::string SpansOf(const TParagraph& table) {
  // A cell with both merge flags prints as "^", since the row flag is tested first. An empty cell
  // that isn't merged prints as "_".
  std::string spans;
  // The slash is added in the loop's step, so it closes each row, the last one too: two rows of
  // two cells print as "ab/cd/".
  for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar(), spans += '/')
    for (const TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar())
      spans += cell->Has(paprRowMerge)   ? "^"
               : cell->Has(paprColMerge) ? "<"
               : cell->IsEmpty()         ? "_"
                                         : ToUtf8(cell->Text());
  return spans;
}

// Each row becomes one line that takes its paragraph style from the row's first cell. Cells that
// looked different must then carry their look in the character attributes.
TEST(TableCommands, TablesBecomeTextThatLooksAsItsCells) {
  EditedInEditor text(u"[[a^|b]|[c|d]]");
  TQXRTFProps& props = *text.document.RTFProps();
  props.ParStyles().SetQXCSS(u"Big=CharFontSize:2000;Alignment:1;", false);
  // The styled cells lie on the diagonal, so one line begins with a styled cell and the other ends
  // with one.
  for (const auto cell : {u"a", u"d"}) text.Par(cell)->SetStyleNr(props.ParStyles().FindStyle(u"Big")->ID());
  // Reads what is stored at the character itself, not what it inherits; 0 means that the character
  // has no size of its own.
  const auto sizeOf = [&](const TParagraph& line, int pos) {
    return props.Attributes().GetCharAttr(line.CharAttr(pos)).Get(attr::CharFontSize).value_or(0);
  };
  // Sizes in attributes are hundredths of a point, so these 9 points are the 900 expected below.
  text.document.ANSITextAttr()->SetFontSize(9);
  text.editor.Table()->ASet(attr::BoxWidth, 1000);
  text.editor.ConvertTablesToText(qxconTabs);
  // The lines now read "a", tab, "b" and "c", tab, "d", so position 2 is the text of the second
  // cell.
  const TParagraph &first = *text.Par(u"a"), &second = *text.Par(u"c");
  EXPECT_EQ(first.AGetDefInherited(attr::Alignment, 0), 1);
  EXPECT_EQ(first.AGetDefInherited(attr::CharFontSize, 0), 2000);
  EXPECT_EQ(sizeOf(first, 2), 900);  // the plain cell's own
  // The line begins with the unstyled c and so has no style. The 2000 of d must therefore stand at
  // its character.
  EXPECT_EQ(second.Style(), 0);
  EXPECT_EQ(sizeOf(second, 2), 2000);
  EXPECT_FALSE(first.AHasAttrib(attr::BoxWidth));  // a table that is made there has its own
}

TEST(TableCommands, BothPartsOfASplitWebTableAreAsWideAsTheirText) {
  EditedInEditor text(u"[[a^]|[b]]");
  // Marks the table as one read from HTML, whose columns are expected to follow their content. The
  // flag must be set before the first layout, and the new table that the split makes has to behave
  // the same way.
  text.editor.Table()->Include(paprReadFromHTML);
  text.editor.ReformatAll();
  text.editor.SplitTable(true);
  text.editor.ReformatAll();
  // 1000 twips are 50 points, ample for one letter but far less than a column stretched over a
  // page.
  EXPECT_LT(text.Par(u"a")->CellWidthTwips(), 1000);
  EXPECT_LT(text.Par(u"b")->CellWidthTwips(), 1000);
}

// A merge has to survive changes beside it and pass on when its first cell goes. Deleting the row
// "cde" removes e, which covered the cell below, so its text moves down and "fg^" becomes "fge".
// Deleting the first column leaves z in the column it had covered.
TEST(TableCommands, KeepMergedCellsWhole) {
  const struct {
    // Both count from 0 and name the cell in which the cursor stands before the command.
    int row, col;
    void (*run)(TableEditor&);
    const char* after;
  } cases[] = {
      {0, 0, [](auto&) {}, "z<b/cde/fg^/"},
      {1, 0, [](auto& e) { e.InsertRow(); }, "z<b/cde/__^/fg^/"},
      {2, 0, [](auto& e) { e.InsertRowAbove(); }, "z<b/cde/__^/fg^/"},
      {1, 0, [](auto& e) { e.DeleteRow(); }, "z<b/fge/"},
      {1, 0, [](auto& e) { e.DeleteColumn(); }, "zb/de/g^/"},
      {1, 0, [](auto& e) { e.InsertColumn(false); }, "z<<b/c_de/f_g^/"},
      {1, 2, [](auto& e) { e.InsertColumn(true); }, "z<_b/cd_e/fg^^/"},
      {1, 2, [](auto& e) { e.SplitCellsVertically(); }, "z<b/cde/fg_/"},
      {0, 0, [](auto& e) { e.SplitCells(false); }, "z_b/cde/fg^/"},
      {2, 0, [](auto& e) { e.SelectThisCell(), e.SelectCell(e.GetCell(2, 1), true), e.CombineCells(); },
       "z<b/cde/f<^/"},
      {1, 0, [](auto& e) { e.TableFilterSort({e.BasisRowComparison()}); }, "cde/fg^/z<b/"},
  };
  for (const auto& each : cases) {
    const auto editor = EditorWith({});
    // With qxtblReturnCreatedTableObject the result is the table and not its first cell. The
    // reference is used again after the command, so the commands must go on working in this same
    // table object.
    TParagraph& table = *editor->TableAdd(
        {3, 3, {qxtblActivateBorders, qxtblReturnCreatedTableObject}, [](int row, int col, TParagraph& cell) {
           // Row and column count from 1 here, hence the 4: row 1, column 1 gives index 0 and row
           // 3, column 3 gives 3 * 3 + 3 - 4 = 8, the last character.
           const char16_t c = u"z<bcdefg^"[row * 3 + col - 4];
           c == u'<'   ? cell.Include(paprColMerge)
           : c == u'^' ? cell.Include(paprRowMerge)
                       : cell.AppendChar(c, 0);
         }});
    table.CheckTable();
    editor->UpdateLayout();
    // The column comes first, unlike in the cases and in GetCell. If the cursor can't get there
    // the test ends, since the command would act on another cell.
    ASSERT_TRUE(editor->MoveToCell(each.col, each.row));
    each.run(*editor);
    EXPECT_EQ(SpansOf(table), each.after);
  }
}

// The rows as they are laid out: each cell's text, or "^" when it is merged upwards, and its right edge in
// hundreds of twips.
std::string EdgesOf(TableEditor& editor) {
  // Commands may leave widths that are not yet worked out, so the layout is brought up to date
  // before they are read.
  editor.UpdateLayout();
  std::string edges;
  for (const TParagraph* row = editor.FindTable({})->ChildPar(); row; row = row->NextPar(), edges += '/') {
    // Edges are sums of the widths to the left, so the sum starts again at 0 in each row. Adding
    // 50 rounds to the nearest hundred: 1999 twips print as 20, which hides a twip lost in
    // rounding.
    int x = 0;
    for (const TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar())
      edges += (cell->Has(paprRowMerge) ? "^"
                : cell->CharCount()     ? ToUtf8(cell->Text())
                                        : "_") +
               std::to_string(((x += cell->CellWidthTwips()) + 50) / 100);
  }
  return edges;
}

// The rows have one, two and three cells, so the same index means different places. A column is
// therefore found by its edges: deleting d, which stands from 20 to 40, narrows a from 40 to 20,
// while t above remains one cell up to 60.
TEST(TableCommands, GoByWhereCellsStandWhenRowsHaveWideOnes) {
  const struct {
    int row, col;
    void (*run)(TableEditor&);
    const char* after;
  } cases[] = {
      {0, 0, [](auto&) {}, "t60/a40b60/c20d40^60/"},
      {2, 0, [](auto& e) { e.DeleteColumn(); }, "t60/a40b60/d40^60/"},
      {2, 1, [](auto& e) { e.DeleteColumn(); }, "t60/a20b60/c20^60/"},
      {1, 1, [](auto& e) { e.DeleteColumn(); }, "t60/a60/c20d60/"},
      {2, 1, [](auto& e) { e.InsertColumn(false); }, "t60/a40b60/c20d30_40^60/"},
      {1, 1, [](auto& e) { e.InsertColumn(true); }, "t60/a40_50b60/c20d40^50^60/"},
      {1, 0, [](auto& e) { e.InsertRow(); }, "t60/a40b60/_40^60/c20d40^60/"},
      {1, 0, [](auto& e) { e.DeleteRow(); }, "t60/c20d40b60/"},
      {1, 1, [](auto& e) { e.SplitCellsVertically(); }, "t60/a40b60/c20d40_60/"},
      {1, 1, [](auto& e) { e.SplitCells(false); }, "t60/a40b50_60/c20d40^50^60/"},
      {1, 0, [](auto& e) { e.TableFilterSort({e.BasisRowComparison()}); }, "a40b60/c20d40^60/t60/"},
  };
  for (const auto& each : cases) {
    // A \cellx is the right edge of a cell in twips, so 4000 prints as 40. \clvmgf begins a
    // vertical merge and \clvmrg continues it, which makes the last cell of the third row print as
    // "^".
    const auto editor =
        EditorWith(R"(\trowd\cellx6000\intbl t\cell\row)"
                   R"(\trowd\cellx4000\clvmgf\cellx6000\intbl a\cell b\cell\row)"
                   R"(\trowd\cellx2000\cellx4000\clvmrg\cellx6000\intbl c\cell d\cell\cell\row)");
    // Undo has to be switched on before the command runs, or there would be nothing to take back
    // below.
    editor->SetEditOptions({qxActivateUndo});
    editor->UpdateLayout();
    ASSERT_TRUE(editor->MoveToCell(each.col, each.row));
    each.run(*editor);
    EXPECT_EQ(EdgesOf(*editor), each.after);
    // A single undo must bring back the whole table. The first case does nothing, so its text is
    // also the untouched state.
    editor->Undo();
    EXPECT_EQ(EdgesOf(*editor), cases[0].after);
  }
}

TEST(TableCommands, SortByTheColumnThatStandsBehindAWideCell) {
  const auto editor = EditorWith(R"(\trowd\cellx4000\cellx6000\intbl a\cell z\cell\row)"
                                 R"(\trowd\cellx2000\cellx4000\cellx6000\intbl b\cell c\cell x\cell\row)"
                                 R"(\trowd\cellx4000\cellx6000\intbl d\cell y\cell\row)");
  // Stands in z, which reaches from 40 to 60. The cells at that place are z, x and y, although x
  // is the third cell of its row; sorted they give the rows b, d, a.
  editor->MoveToCell(1, 0);
  editor->TableFilterSort({editor->BasisRowComparison()});
  EXPECT_EQ(EdgesOf(*editor), "b20c40x60/d40y60/a40z60/");
}

TEST(TableCommands, CombinedCellsLeaveTheOtherEdgesWhereTheyAre) {
  // The paper less its margins leaves 10000 - 2000 = 8000 twips, so four equal columns end at 20,
  // 40, 60 and 80.
  const auto editor = EditorWith(R"(\paperw10000\margl1000\margr1000 )");
  editor->AddTable(4, 2, true);
  for (const int col : {0, 1}) editor->GetCell(0, col)->SetText(u"a");
  editor->UpdateLayout();
  editor->SelectThisCell();
  editor->SelectCell(editor->GetCell(0, 1), true);
  ASSERT_TRUE(editor->CombineCells());
  EXPECT_EQ(EdgesOf(*editor), "a40_60_80/_20_40_60_80/");
  // The text of the second cell is now a paragraph inside the first and must not bring the border
  // of its former cell.
  EXPECT_FALSE(editor->GetCell(0, 0)->ChildPar()->AGet(attr::BorderFlags));
  // This is the cell from 40 to 60 in the lower row. Above, the same place is the second cell,
  // because the first now spans two columns; in both rows the last cell widens to fill the gap.
  editor->MoveToCell(2, 1);
  editor->DeleteColumn();
  EXPECT_EQ(EdgesOf(*editor), "a40_80/_20_40_80/");
}

TEST(TableCommands, TheCallbackDropsCellsBreaksRowsAndAborts) {
  const auto editor = EditorWith({});
  const auto fill = [&](int row, int col, TParagraph& cell) {
    cell.SetText(row == kHeaderRowNr ? u"h" : row == kFooterRowNr ? u"f" : u"d");
    // The flags are messages to TableAdd: the first drops this cell, which leaves row 1 with two.
    // The second ends the row after this cell, so the two remaining cells of row 2 form a row of
    // their own.
    if (row == 1 && col == 2) cell.Include(qxstParError);
    if (row == 2 && col == 1) cell.Include(qxstLevelEnd);
    // Ends the table after row 2 of 10, yet the footer row is still made. The "|=" matters because
    // the callback is called again for the footer, where a plain assignment would clear the
    // request.
    editor->abortTableAdd |= row == 2;
  };
  const TParagraph* first = editor->TableAdd({3, 10, {qxtblCreateHeaderRow, qxtblCreateFooterRow}, fill});
  EXPECT_EQ(BodyOf(*editor), "[[h|h|h]|[d|d]|[d]|[d|d]|[f|f|f]]");
  EXPECT_TRUE(first->ParentPar()->Has(paprIsHeader));
  // Shares are hundredths of a percent. Three times 3333 is 9999, so the last column takes the one
  // left over to make 10000.
  EXPECT_EQ(first->AGet(attr::COLWIDTH_PC), 3333);
  EXPECT_EQ(first->LastSibling()->AGet(attr::COLWIDTH_PC), 3334);
}

TEST(TableCommands, AGridHasAColumnForEachField) {
  struct Adapter : TQXDataSetAbstractAdapter {
    int GetColumnCount(TObject*) override { return 2; }
    std::u16string GetColFieldname(TObject*, int i) override { return i ? u"city" : u"name"; }
    // The comparison serves as the index: "city" gives 1 and other names give 0, which matches the
    // order in GetColFieldname.
    int GetColFieldindex(TObject*, std::u16string_view name) override { return name == u"city"; }
  } adapter;
  const auto editor = EditorWith({});
  // A table name alone is not enough; without an adapter there are no fields from which to make
  // columns.
  EXPECT_THROW(editor->AddDynamicGrid({u"people"}), Error);
  TParagraph* grid = editor->AddDynamicGrid(
      {.tableName = u"people", .adapter = &adapter, .options = {qxtblCreateHeaderRow}});
  ASSERT_TRUE(grid && grid->TemplatePar());
  EXPECT_EQ(grid->TemplatePar()->LastChild()->Text(), u"city");
  // With a parent grid the new level is added to that grid, so the same object comes back and no
  // second table is made.
  EXPECT_EQ(editor->AddDynamicGrid({.tableName = u"orders", .adapter = &adapter, .parentGrid = grid}), grid);
  EXPECT_EQ(CheckDocument(*editor->RTFData()), "");
}

TEST(TableCommands, ABoxedLastColumnLeavesItsRightLineBehind) {
  EditedInEditor text(u"[[a|b^]]");
  // The whole box is set, but the neighbour may take over the right line alone, as that was the
  // outer edge of the table.
  text.Par(u"b")->ASet(attr::BorderFlags, kBoxBorderFlag);
  text.editor.DeleteColumn();
  EXPECT_EQ(text.Par(u"a")->AGet(attr::BorderFlags), kRightBorderFlag);
}

TEST(TableCommands, FittingTheWidthsLeavesRelativeOnesAlone) {
  EditedInEditor text(u"[[a^|b|c]]");
  const auto shares = {std::pair{u"a", 2000}, {u"b", 5000}, {u"c", 3000}};
  for (const auto& [cell, share] : shares) {
    // The fixed width is removed so that the share alone decides; the shares add up to 10000, the
    // full width.
    text.Par(cell)->ADel(attr::COLWIDTH);
    text.Par(cell)->ASet(attr::COLWIDTH_PC, share);
  }
  text.editor.ReformatAll();
  // As when rounding has left the row a twip short.
  text.Par(u"c")->SetCellWidthTwips(text.Par(u"c")->CellWidthTwips() - 1);
  // The missing twip gives the command something to fit. It must not do so by writing fixed
  // widths, which would stop the columns from following the page.
  text.editor.TableAdjustCellWidth(0);
  for (const auto& [cell, share] : shares) {
    EXPECT_EQ(text.Par(cell)->AGet(attr::COLWIDTH_PC), share);
    EXPECT_FALSE(text.Par(cell)->AHasAttrib(attr::COLWIDTH));
  }
}

TEST(TableCommands, AFrameLiesOnTheOuterSidesOnly) {
  EditedInEditor text(u"[[a^|b]|[c|d]]");
  // The flags add up the sides: left 1, top 2, right 4 and bottom 8. The upper left cell a gets 1
  // + 2 = 3 and d gets 4 + 8 = 12, with no line between cells.
  text.editor.SetOuterCellBorders(true, 20, qxapTable);
  for (const auto& [cell, lines] : {std::pair{u"a", 3}, {u"b", 6}, {u"c", 9}, {u"d", 12}})
    EXPECT_EQ(text.Par(cell)->AGet(attr::BorderFlags), lines);

  EditedInEditor merged(u"[[a^|]|[|]]");
  // The neighbour pointers serve as conditions: a cell with one before it is merged to the left,
  // and one with a row above is merged upwards. Only the first cell has neither, so it covers the
  // whole table and touches all four sides, 1 + 2 + 4 + 8 = 15.
  ForEachCell(*merged.editor.Table(), [](TParagraph& cell) {
    cell.Put(paprColMerge, cell.PrevPar());
    cell.Put(paprRowMerge, cell.ParentPar()->PrevPar());
  });
  merged.editor.SetOuterCellBorders(true, 20, qxapTable);
  EXPECT_EQ(merged.Par(u"a")->AGet(attr::BorderFlags), 15);
}

}  // namespace
}  // namespace vexa
