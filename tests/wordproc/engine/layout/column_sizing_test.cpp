#include "wordproc/engine/layout/column_sizing.h"

#include "platform/runtime/limits.h"
#include "support/small_stack.h"
#include "support/trees.h"

namespace vexa::layout {
namespace {

using Widths = std::vector<std::vector<int>>;  // by row

// At a resolution at which device units are twips.
struct TableToSize {
  explicit TableToSize(const Widths& widths, uint8_t code = attr::COLWIDTH) {
    for (const std::vector<int>& each : widths) {
      TParagraph& row = *table.AppendNewRow(true);
      for (const int width : each) row.AppendNewCell(true)->ASetNeutral(code, width);
    }
  }
  Widths LaidOut() const {
    Widths all;
    for (TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
      all.emplace_back();
      for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar())
        all.back().push_back(cell->layout.isWidth);
    }
    return all;
  }

  Tree tree{""};
  Settings settings = [this] {
    tree.Props().SetXPixelsPerInch(1440);
    return Settings(tree.Body());
  }();
  TParagraph& table = *tree.First()->AppendNewTable();
};

// With the 150 between cells, the columns need 250 and 450 and could use 1000 and 3000.
TEST(ColumnSizing, FollowsTheContent) {
  const std::tuple<int, bool, std::vector<int>> cases[] = {
      {9000, false, {1000, 3000}}, {2700, true, {750, 1950}}, {620, true, {230, 390}}, {1, true, {0, 1}}};
  for (const auto& [pageWidth, align, expected] : cases) {
    TableToSize sized({{0, 0}, {0}});
    sized.table.Cols(0)->SetMinMaxWidth(100, 850);
    sized.table.Cols(1)->AppendChild()->SetMinMaxWidth(300, 2850);
    WidthRange range;
    const int width = UpdateMinMaxWidth(sized.settings, sized.table, pageWidth, align, range);
    EXPECT_EQ(sized.LaidOut(), (Widths{expected, {width}}));
    EXPECT_EQ(width, expected[0] + expected[1]);
    EXPECT_GE(range.min, 700);
  }
}

TEST(ColumnSizing, FixedColumnsSettleTheTable) {
  TableToSize sized({{850, 1850}});
  WidthRange range;
  EXPECT_EQ(UpdateMinMaxWidth(sized.settings, sized.table, 9000, true, range), 3000);
  EXPECT_EQ(sized.LaidOut(), (Widths{{1000, 2000}}));
  EXPECT_TRUE(sized.table.Has(paprDisableAutoFit));
}

TEST(ColumnSizing, TheSimpleWayCopesWithEmptyAndRelativeCells) {
  TableToSize empty({{0, 0, 0}});
  UpdateTableMinMaxWidth(empty.settings, empty.table, 1000);
  EXPECT_EQ(empty.LaidOut(), (Widths{{333, 333, 334}}));
  TableToSize relative({{2500, 7500}}, attr::COLWIDTH_PC);
  UpdateTableMinMaxWidth(relative.settings, relative.table, 1000);
  EXPECT_EQ(relative.LaidOut(), (Widths{{250, 750}}));
  EXPECT_EQ(relative.table.ColFirst()->layout.maxWidth, 250);
}

TEST(ColumnSizing, DeepTablesFitASmallStack) {
  OnStackOfOneMegabyte([] {
    const TableToSize sized(Widths{{0}});
    TParagraph* cell = sized.table.ColFirst();
    while (cell->Depth() + 3 <= kMaxNesting) cell = cell->AppendNewTable()->AppendNewRow()->AppendNewCell();
    cell->AppendRun(u"deep", 0);
    for (const bool align : {false, true}) {
      WidthRange range;
      UpdateMinMaxWidth(sized.settings, sized.table, 100'000, align, range);
      EXPECT_GT(cell->layout.isWidth, 0);
    }
  });
}

}  // namespace
}  // namespace vexa::layout
