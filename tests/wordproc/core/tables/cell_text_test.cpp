#include "wordproc/core/tables/cell_text.h"

#include "support/trees.h"

namespace vexa {
namespace {

TEST(CellText, IsThatOfItsParagraphsButNotOfTablesInIt) {
  const std::tuple<const char*, const char*, const char*> cells[] = {
      {"[[a]]", "a", "a"},         {"[[[a]]]", "a", "a"},   {"[[[|a[b]]]]", "a", "a\nb"},
      {"[[[[[n]]|a]]]", "a", "a"}, {"[[[[[n]]]]]", "", ""},
  };
  for (const auto& [text, first, all] : cells) {
    Tree tree(text);
    TParagraph& cell = *tree.First()->ColFirst();
    EXPECT_EQ(ToUtf8(FirstTextOf(cell).Text()), first) << text;
    EXPECT_EQ(ToUtf8(TextOfCell(cell)), all) << text;
  }
}

TEST(CellText, IsReplacedAsAWhole) {
  const auto replace = [](Tree& tree) { ReplaceTextOfCell(*tree.First()->ColFirst(), u"x"); };
  ExpectUndoableEdits({
      {"[[a|b]]", replace, "[[x|b]]"},
      {"[[a[c|d]|b]]", replace, "[[x|b]]"},
      {"[[[|a|c]|b]]", replace, "[[[x]|b]]"},
      {"[[[a|[[n]]|c]|b]]", replace, "[[[x|[[n]]]|b]]"},
  });
}

TEST(CellText, SortsCells) {
  Tree tree("[[[10]]|[9]]");
  const TParagraph &ten = *tree[u"10"].Cell(), &nine = tree[u"9"];
  EXPECT_EQ(ten.ComparePar(nine, CompareMethod::Numbers), 1);
  EXPECT_EQ(ten.ComparePar(nine), -1);
  EXPECT_TRUE(ten.IsNumber());
}

}  // namespace
}  // namespace vexa
