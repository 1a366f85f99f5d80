#include "support/trees.h"
#include "wordproc/core/tables/row_builder.h"
#include "wordproc/core/tables/row_col_array.h"

namespace vexa {
namespace {

TEST(TableNavigation, FindsNeighboursAndMergedGroups) {
  Tree tree("[[a|b|c|d|e]|[f|g|h[[[n]]]|i|j]|[k|l|m]]");
  for (const auto text : {u"b", u"e"}) tree[text].Include(paprColMerge);
  for (const auto text : {u"f", u"k"}) tree[text].Include(paprRowMerge);
  const std::tuple<const char16_t*, TParagraph* (TParagraph::*)() const, const char*> steps[] = {
      {u"a", &TParagraph::EndSpanH, "b"},   {u"c", &TParagraph::EndSpanH, "none"},
      {u"a", &TParagraph::EndSpanV, "k"},   {u"k", &TParagraph::StartSpan, "a"},
      {u"b", &TParagraph::ColRight, "c"},   {u"c", &TParagraph::ColLeft, "a"},
      {u"j", &TParagraph::RowNext, "m"},    {u"i", &TParagraph::RowNext, "none"},
      {u"a", &TParagraph::RowDown, "none"}, {u"l", &TParagraph::RowUp, "g"},
      {u"e", &TParagraph::NextCell, "f"},   {u"k", &TParagraph::PrevCell, "j"},
      {u"n", &TParagraph::ParentCell, "h"},
  };
  for (const auto& [from, step, to] : steps) EXPECT_EQ(TextOf((tree[from].*step)()), to) << ToUtf8(from);
  EXPECT_EQ(std::tuple(tree[u"a"].ColSpan(), tree[u"a"].RowSpan(), tree[u"b"].ColSpan()),
            std::tuple(1, 2, -1));
  EXPECT_EQ(TextOf(tree[u"f"].GetRowNext(9)), "m");

  tree.First()->ASet(attr::BoxWidth, 3000);
  EXPECT_EQ(TextOf(tree[u"i"].RowDownXLog()), "l");
  EXPECT_EQ(TextOf(tree[u"l"].RowUpXLog()), "h");

  const TQXRowColArray grid(tree.First());
  EXPECT_EQ(std::tuple(grid.RowCount(), grid.ColCount(), grid.EqualColCount()), std::tuple(3, 5, false));
  EXPECT_EQ(grid.GetFlags(0, 1), (TQXRowColArrayFlags{qxflIsColSpan, qxflIsColSpanLast}));
  EXPECT_EQ(grid.GetCells(2, 3), nullptr);
}

TEST(TableNavigation, ATextBoxHidesTheTableAroundIt) {
  Tree tree("[[a[box[b]]]]");
  tree[u"box"].SetParagraphType(qxIsTextBoxPar);
  EXPECT_EQ(tree[u"b"].ParentTable(), nullptr);
  EXPECT_EQ(tree[u"b"].ParentParentTable(), tree.First());
}

TEST(TableBuilding, TheCheckDerivesRowSpansAndHeaders) {
  Tree tree("[[a]|[b]|[c]|[d]]");
  for (const auto text : {u"a", u"b"}) tree[text].ParentRow()->Include(paprIsHeader);
  for (const auto text : {u"c", u"d"}) tree[text].Include(paprRowMerge);
  const TableCheck check = tree.First()->CheckTable(true);
  EXPECT_TRUE(check.onlyRows);
  EXPECT_EQ(check.headerRow, tree[u"a"].ParentRow());
  EXPECT_EQ(std::pair(tree[u"b"].RowMerge(), tree[u"b"].AGetDef(attr::RowSpan, 0)), std::pair(2, 3));
  EXPECT_EQ(std::pair(tree[u"b"].RowLogNr(), tree[u"d"].RowLogNr()), std::pair(-3, 1));
}

TEST(TableBuilding, AReadersRowContinuesTheSpansAbove) {
  Tree tree("x");
  TParagraph& table = *TParagraph::CreateTable(tree.First());
  std::unique_ptr<TQXTableRowStyle> builder = table.CreateRow();
  builder->ASet(attr::COLWIDTH_PC, 3000);
  for (const auto text : {u"a", u"b", u"c", u"gone"}) builder->InputCell()->SetText(text);
  builder->DeleteLastCell();
  TParagraph* first = table.EndRow(std::move(builder));
  for (const auto text : {u"a", u"c"}) tree[text].Include(paprRowMergeFirst);

  builder = table.CreateRow();
  builder->SetLastRow(first);
  builder->SetContinueRowSpan(true);
  builder->InputCell()->SetText(u"d");
  const TParagraph* second = table.EndRow(std::move(builder));
  table.EndRow(table.CreateRow());
  EXPECT_EQ(tree.Print(), "x|[[a|b|c]|[|d|]]");
  EXPECT_EQ(second->ColLast()->StartSpan(), &tree[u"c"]);
  EXPECT_EQ(std::pair(tree[u"d"].AGetDef(attr::COLWIDTH_PC, 0), tree[u"c"].AGetDef(attr::COLWIDTH_PC, 0)),
            std::pair(3333, 3334));
  EXPECT_THROW(tree.First()->CreateRow(), Error);
  EXPECT_THROW(tree.First()->AppendNewCell(), Error);
}

TEST(TableEditing, CanBeUndone) {
  ExpectUndoableEdits({
      {"[[a|b[c]|d]]", [](Tree& t) { t[u"a"].MergeCell(false); }, "[[a[b|c]|d]]"},
      {"[[|b|d]]", [](Tree& t) { t.First()->ColFirst()->MergeCell(false); }, "[[b|d]]"},
      {"[[a|b[c]|d]]", [](Tree& t) { t[u"a"].MergeCell(true); }, "[[a[b|c]||d]]"},
      {"[[ab|c]]", [](Tree& t) { t[u"ab"].SplitCell(1); }, "[[a|b|c]]"},
      {"[[a|b|c]]", [](Tree& t) { t[u"b"].SplitRow(); }, "[[a]|[b|c]]"},
      {"[[a|b|c]]",
       [](Tree& t) {
         t[u"b"].SplitRow({qxOnlyMoveOneCell, qxAddIndentCell});
       },
       "[[a|c]|[|b]]"},
      {"[[a]|[b]]", [](Tree& t) { t[u"a"].SplitRow({qxPrependToNextRow}); }, "[[a|b]]"},
      {"[[a]|[b]|[c]]", [](Tree& t) { t[u"b"].ParentRow()->SplitTable(true); }, "[[a]]|[[b]|[c]]"},
      {"[[a|b]]", [](Tree& t) { t[u"a"].ParentRow()->SplitTable(true); }, "[[|]]|[[a|b]]"},
      {"[[a|b]]", [](Tree& t) { t[u"a"].ParentRow()->SplitTable(false); }, "[[a|b]]|[[|]]"},
  });
}

TEST(TableEditing, RowsWithoutCellsGoAndThenTheTable) {
  Tree tree("x|[[a]|[b]]");
  TParagraph& table = *tree[u"a"].ParentTable();
  tree[u"a"].DeleteParagraph();
  table.ValidateTable();
  EXPECT_EQ(tree.Print(), "x|[[b]]");
  tree[u"b"].DeleteParagraph();
  table.ValidateTable();
  EXPECT_EQ(tree.Print(), "x");
}

TEST(TableEditing, TheSelectionFollowsSplitAndMergedCells) {
  Tree tree("[[a|b]]");
  tree.First()->CellSelectionAdd();
  TParagraph* added = tree[u"b"].SplitCell(1);
  EXPECT_EQ(tree.Cursor().ParBlockCount(), 3);
  EXPECT_EQ(tree.Cursor().BlockE().par, added);
  tree[u"b"].MergeCell(false);
  EXPECT_EQ(tree.Cursor().ParBlockCount(), 2);
  EXPECT_EQ(tree.Cursor().BlockE().par, &tree[u"b"]);
}

TEST(PropertyGrid, NestsItsRowsInTheGroup) {
  Tree tree("x");
  TParagraph* content = tree.First()->AppendPropertyGrid(
      qxSameLevel, {.caption = u"Size", .options = {qxapCollapsed}, .columnWidth = 260});
  std::string visited;
  const auto note = [&](TParagraph&, TParagraph&, int row, int col, TObject*) {
    visited += std::to_string(row * 10 + col) + ' ';
  };
  content->AppendPropertyRow({.caption = u"W", .modifyCell = note}, u"cmd", 2);
  TParagraph* value = content->AppendPropertyRow({.caption = u"H", .modifyCell = note});
  value->AppendPropertyGrid(qxSameLevel, {.caption = u"Font"});
  EXPECT_EQ(tree.Print(), "x|[[|Size]|[|[[[W||]|[H|]]]]|[|Font]|[|]]");
  EXPECT_EQ(visited, "0 1 2 10 11 ");
  EXPECT_TRUE(content->ParentRow()->Hidden());
  EXPECT_EQ(tree[u"Size"].ColPrior()->AGet(attr::COLWIDTH), 260);
  EXPECT_EQ(tree[u"Size"].ColPrior()->AGet(attr::CellUIOpt), 0x60);
  EXPECT_EQ(std::pair(tree[u"H"].AGetDef(attr::ParProtected, 0), value->AGetDef(attr::ParProtected, 0)),
            std::pair(1, 0));
  EXPECT_EQ(value->CreateInplaceEditor(u"unknown"), nullptr);
  EXPECT_THROW(tree.First()->AppendPropertyRow({}), Error);
}

}  // namespace
}  // namespace vexa
