#include "wordproc/core/tables/grid_update.h"

#include <map>

#include "support/trees.h"
#include "wordproc/core/io/abstract_interfaces.h"

namespace vexa {
namespace {

// Each data set is a list of keys, which are also the values of its one field "key". A detail's key starts
// with that of its master.
class KeyAdapter : public TQXDataSetAbstractAdapter {
 public:
  std::map<std::u16string, std::vector<std::u16string>> sets{
      {u"m", {u"1", u"2"}}, {u"d", {u"2a", u"1a", u"9a", u"1b"}}, {u"e", {u"1x"}}};
  std::u16string errorAtEnd;
  bool throws = false;
  int open = 0;

  TObject* BeginGroupAPI() override { return EnterGroup(nullptr, u"m", {}); }
  void EndGroupAPI(TObject*) override { ExitGroup(nullptr, nullptr); }
  TObject* EnterGroup(TObject*, std::u16string_view name, std::u16string_view master) override {
    ++open;
    Walk& walk = walks_.emplace_back();
    if (name == u"e") master = walks_.front().keys.at(std::min<size_t>(walks_.front().nr, 1));
    for (const std::u16string& key : sets.at(std::u16string(name)))
      if (key.starts_with(master)) walk.keys.push_back(key);
    return nullptr;
  }
  void ExitGroup(TObject*, TObject*) override {
    --open;
    walks_.pop_back();
  }
  int GetRowCount(TObject*) override { return static_cast<int>(walks_.back().keys.size()); }
  bool GetRow(TObject*, int row) override { return GoTo(row - 1); }
  bool GetFirstRow(TObject*) override { return GoTo(0); }
  bool GetNextRow(TObject*, std::u16string& error) override {
    error = errorAtEnd;
    return GoTo(walks_.back().nr + 1);
  }
  bool SetRowNr(TObject*, int row) override { return GoTo(row - 1); }
  bool GotoRow(TObject*, std::u16string_view key) override {
    walks_.back().keys = {std::u16string(key)};
    return true;
  }
  int GetColFieldindex(TObject*, std::u16string_view name) override { return name == u"key" ? 0 : -1; }
  std::u16string GetColFieldString(TObject*, int, TQXAdapterCellStates) override {
    return throws ? throw Error("no data") : Key();
  }
  std::u16string GetRowNameAndKey(TObject*) override { return Key(); }
  std::u16string GetRowID(TObject*) override { return Key(); }
  std::u16string GetMasterID(TObject*) override { return Key().substr(0, 1); }

 private:
  struct Walk {
    std::vector<std::u16string> keys;
    size_t nr = 0;
  };
  bool GoTo(size_t nr) {
    if (nr >= walks_.back().keys.size()) return false;
    walks_.back().nr = nr;
    return true;
  }
  std::u16string Key() const {
    return walks_.back().keys.empty() ? u"" : walks_.back().keys[walks_.back().nr];
  }
  std::vector<Walk> walks_;
};

// Rows that start with H are headers and with F footers; a cell "=" shows the key; "d" and "e" are markers.
struct Grid {
  explicit Grid(std::string_view templates) : tree(templates) {
    table.GridActivate(u"m", 240, 0);
    table.SetTemplatePar(nullptr);
    for (TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
      TParagraph& cell = *row->ChildPar();
      row->Put(paprIsHeader, cell.CharAtIs(0, u'H'));
      row->Put(paprIsFooter, cell.CharAtIs(0, u'F'));
      if (cell.CharAtIs(0, u'=')) cell.SetName(u"key");
      if (cell.CharItem(0) < u'a') continue;
      row->SetParagraphType(qxIsTableRowGroup);
      row->SetName(cell.Text());
      row->ASet(attr::GROUPLEVEL, 1);
    }
    table.MoveChildrenToTemplate(table, false, -1);
  }
  std::string Update(TQXGridUpdateModes mode) {
    table.GridUpdate(mode | TQXGridUpdateModes{qxLoadDataCells}, &adapter);
    return tree.Print();
  }

  Tree tree;
  TParagraph& table = *tree.First();
  KeyAdapter adapter;
};

TEST(GridUpdate, BuildsRowsForRecordsAndGroups) {
  const std::tuple<const char*, TQXGridUpdateModes, const char*> cases[] = {
      {"[[H]|[=|-]|[F]]", {}, "[[H]|[=1|-]|[=2|-]|[F]]"},
      {"[[H]|[=|-]]", {qxDontAppendToTemplateText, qxRepeatMasterHeader}, "[[H]|[1|]|[H]|[2|]]"},
      {"[[=]|[d]|[H]|[=]|[F]]", {}, "[[=1]|[H]|[=1a]|[=1b]|[F]|[=2]|[H]|[=2a]|[F]]"},
      {"[[=]|[d]|[H]|[=]|[F]]", {qxTwoPassCompleteScan}, "[[=1]|[H]|[=1a]|[=1b]|[F]|[=2]|[H]|[=2a]|[F]]"},
      {"[[=]|[d]|[=]|[e]|[=]]", {qxAllowSequentialGroups}, "[[=1]|[=1a]|[=1b]|[=1x]|[=2]|[=2a]]"},
  };
  for (const auto& [templates, mode, expected] : cases) {
    Grid grid(templates);
    grid.Update(mode);
    EXPECT_EQ(grid.Update(mode), expected) << templates;
    EXPECT_EQ(grid.adapter.open, 0);
  }
}

TEST(GridUpdate, TellsTheHostOfEachGroup) {
  Grid grid("[[=]|[d]|[=]]");
  std::string events;
  grid.tree.Document().OnGridUpdateProcessRow = [&](auto&, TQXGridUpdateProcessRowState state, auto, auto*,
                                                    auto, std::u16string_view master, auto*) {
    if (!master.empty()) events += "GDRF"[state] + ToUtf8(master) + ' ';
  };
  grid.Update({qxTwoPassCompleteScan});
  EXPECT_EQ(events, "G2 D2 R2 G1 D1 R1 D1 R1 F1 F2 ");
}

TEST(GridUpdate, FillsOneRowWhenItIsNeeded) {
  Grid grid("[[=|-]]");
  grid.table.TemplatePar()->LastChild()->SetName(u"unknown");
  grid.table.GridUpdate({}, &grid.adapter);
  TParagraph& row = *grid.table.Rows(1);
  EXPECT_TRUE(row.Has(paprGridDataRowNeedData));
  EXPECT_EQ(row.Id(), 3);
  grid.tree.Document().OnGridUpdateGetDataAdapter = [&](auto&, auto, TQXDataSetAbstractAdapter*& adapter,
                                                        auto...) { adapter = &grid.adapter; };
  row.GridUpdate({qxLoadDataCells});
  EXPECT_EQ(grid.tree.Print(), "[|[=2|-{ERR}]]");
  EXPECT_EQ(row.ColCount(), 2);
}

TEST(GridUpdate, ReportsFailures) {
  Grid grid("[[=]]");
  EXPECT_THROW(grid.table.GridUpdate({}), Error);
  grid.adapter.SetNaviMode(qxadFirstNext);
  grid.adapter.errorAtEnd = u"lost";
  EXPECT_EQ(grid.Update({}), "[[=1]|[=2]|[lost]]");
  grid.adapter.throws = true;
  EXPECT_THROW(grid.Update({}), Error);
  EXPECT_EQ(grid.adapter.open, 0);
}

TEST(GridUpdate, ActivationMakesTemplatesOfTheFirstRows) {
  Tree tree("[[h]|[a]|[b]]");
  tree[u"h"].ParentRow()->Include(paprIsHeader);
  tree.First()->GridActivate(u"m", 240, 1);
  EXPECT_EQ(tree[u"a"].SourceTemplate(), tree.First()->TemplateRows(1)->ColFirst());
  tree.First()->MoveTemplateToChildren();
  EXPECT_EQ(tree.Print(), "[[h]|[a]]");
}

}  // namespace
}  // namespace vexa
