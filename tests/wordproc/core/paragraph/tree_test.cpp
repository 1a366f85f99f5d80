#include <random>

#include "support/trees.h"
#include "wordproc/core/paragraph/paragraph_object.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

TEST(ParagraphTree, WalksInDocumentOrder) {
  Tree tree("a[b[c]]|[[d[e]|f]|[g|h]]|i");
  std::string forwards, backwards;
  for (TParagraph* par = tree.First(); par; par = par->Next()) forwards += TextOf(par);
  for (TParagraph* par = &tree[u"i"]; par; par = par->Prev()) backwards += TextOf(par);
  EXPECT_EQ(forwards, "abcdefghi");
  EXPECT_EQ(backwards, "ihgfedcba");
  EXPECT_EQ(tree[u"e"].NextParDown(), tree[u"g"].ParentRow());
  EXPECT_EQ(tree[u"h"].NextParDown(), &tree[u"i"]);
  EXPECT_EQ(tree[u"e"].LogPrevPar(), &tree[u"d"]);
  EXPECT_EQ(tree[u"c"].LocateNextChar(0), (TextPlace{&tree[u"d"], 0}));
  EXPECT_FALSE(tree[u"a"].LocatePrevChar(0));

  tree.Document().Append(qxIsHeader, qxraOnAllPages);
  TParagraph* footer = tree.Document().Append(qxIsFooter, qxraOnAllPages)->FirstPar();
  EXPECT_EQ(tree[u"i"].GlobalNext(), footer);
  EXPECT_EQ(footer->GlobalNext(), nullptr);
}

TEST(ParagraphTree, NumbersOfSiblingsFollowEveryChange) {
  Tree tree("root");
  TParagraph& root = *tree.First();
  std::vector<TParagraph*> expected;
  std::mt19937 random(1);
  for (int step = 0; step < 2000; ++step) {
    const int at = expected.empty() ? 0 : static_cast<int>(random() % expected.size());
    if (expected.empty()) {
      expected.push_back(root.AppendChild());
    } else if (random() % 5 < 2) {
      expected[at]->DeleteParagraph();
      expected.erase(expected.begin() + at);
    } else {
      expected.insert(expected.begin() + at, expected[at]->PrependNewPar());
    }
    ASSERT_EQ(root.ChildrenCount(), std::ssize(expected));
    if (expected.empty()) continue;
    const int asked = static_cast<int>(random() % expected.size());
    ASSERT_EQ(expected[asked]->SiblingNr(), asked);
    ASSERT_EQ(root.Children(asked / 2), expected[asked / 2]);
  }
  EXPECT_EQ(CheckDocument(tree.Document()), "");
}

TEST(ParagraphTree, MovesKeepTheTreeWhole) {
  const TreeEdit edits[] = {
      {"a|b|c[d]", [](Tree& t) { t[u"a"].SetPrevPar(t[u"c"].UnlinkParagraph()); }, "c[d]|a|b"},
      {"a[x|y]|b|c", [](Tree& t) { t[u"x"].SetNextPar(t[u"b"].UnlinkParagraphList()); }, "a[x|b|c|y]"},
      {"a|b[c]", [](Tree& t) { t[u"b"].AsChildOfPreviousPar(); }, "a[b[c]]"},
      {"a[b|c]|d", [](Tree& t) { t[u"a"].MoveChildrenBelow(); }, "a|b|c|d"},
      {"a|b|c", [](Tree& t) { t[u"b"].SwapWithPrevPar(); }, "b|a|c"},
      {"a[b[c|d|e]]|f", [](Tree& t) { t[u"d"].SplitParListBefore(); }, "a[b[c]]|[[d|e]]|f"},
      {"[[a[|b]]]", [](Tree& t) { t[u"a"].AppendTree(t[u"b"].CreateCopyList(true)); }, "[[a[b|b]]]"},
  };
  for (const TreeEdit& each : edits) {
    Tree tree(each.before);
    each.edit(tree);
    EXPECT_EQ(tree.Print(), each.after);
  }
}

TEST(ParagraphTree, RefusesLinksThatWouldBreakIt) {
  Tree tree("a|b[c]"), other("x");
  TParagraph& inner = tree[u"c"];
  ParagraphPtr taken = tree[u"b"].UnlinkParagraph();
  EXPECT_THROW(inner.SetNextPar(std::move(taken)), Error);
  EXPECT_THROW(other.First()->SetNextPar(std::move(taken)), Error);
  EXPECT_THROW(tree.First()->SetPrevPar(nullptr), Error);
  tree.First()->SetNextPar(std::move(taken));
  EXPECT_EQ(tree.Print(), "a|b[c]");
}

TEST(ParagraphTree, DeletionsCanBeUndone) {
  ExpectUndoableEdits({
      {"a|b[c]|d", [](Tree& t) { EXPECT_EQ(TextOf(t[u"b"].DeleteParagraph()), "d"); }, "a|d"},
      {"a[b]", [](Tree& t) { EXPECT_EQ(TextOf(t[u"b"].DeleteParagraphWithUndo()), "a"); }, "a"},
      {"a|b[c[d]|e]|f", [](Tree& t) { t[u"b"].DeleteParagraphKeepChildren(); }, "a|c[d]|e|f"},
      {"a[b]|c", [](Tree& t) { t[u"a"].DeleteParagraphKeepChildren(); }, "b|c"},
      {"a|b|c[d]", [](Tree& t) { t[u"a"].FreeNextPar(); }, "a"},
  });
}

TEST(ParagraphTree, TheCursorLeavesWhatIsFreed) {
  Tree tree("ab[c]|d[e]");
  tree.Cursor().SetPlace({&tree[u"e"], 1});
  tree[u"ab"].FreeNextPar();
  EXPECT_EQ(tree.Cursor().Place(), (TextPlace{tree.First(), 2}));
  tree.Cursor().SetPlace({&tree[u"c"], 1});
  tree[u"ab"].SetChildPar(nullptr);
  EXPECT_EQ(tree.Cursor().Place(), (TextPlace{tree.First(), 2}));
}

TEST(ParagraphTree, ASubtreeOutlivesTheDocumentThatItLeft) {
  Tree target("x");
  {
    Tree source("a|[[b[c]]]");
    source[u"c"].SetAClass(u"quote");
    source[u"c"].AppendTextObject(u"PAGE", 0)->MakeStyle()->ASet(attr::IndentLeft, 7);
    source.Cursor().SetPlace({&source[u"c"], 0});
    target.First()->AppendChild(source.First()->NextPar()->UnlinkParagraphList());
    EXPECT_EQ(source.Print(), "a");
  }
  EXPECT_EQ(target.Print(), "x[[[b[c<PAGE/>]]]]");
  EXPECT_EQ(target[u"c"].AClass(), u"quote");
  EXPECT_EQ(target[u"c"].GetObjectRef(1)->Style()->RTFProps(), &target.Props());
}

TEST(ParagraphTree, TheLinkToATemplateEndsWithIt) {
  Tree tree("a|b");
  TParagraph* model = tree[u"a"].SetTemplatePar(TParagraph::Create(&tree.Body()));
  model->SetIndentLeft(720);
  tree[u"b"].SetSourceTemplate(model);
  EXPECT_EQ(tree[u"b"].IndentLeft(), 720);
  tree[u"a"].DeleteParagraph();
  EXPECT_EQ(tree[u"b"].SourceTemplate(), nullptr);
  EXPECT_EQ(tree[u"b"].IndentLeft(), 0);
}

TEST(ParagraphRecord, ClassNamesGiveTypes) {
  const std::tuple<std::u16string_view, TQXParagraphType, std::u16string_view> cases[] = {
      {u"TABLE", qxIsTable, u"table"},   {u"ul", qxIsHTML_UOL, u"UL"},
      {u"ol", qxIsHTML_UOL, u"OL"},      {u"dir", qxIsHTML_UOL, u"DIR"},
      {u"code", qxIsHTML_CODE, u"CODE"}, {u"rep_data", qxIsReportDataBand, u"REP_DATA"},
      {u"note", qxIsHTML_DIV, u"note"},  {u"", qxIsSTDPar, u""},
  };
  for (const auto& [written, type, read] : cases) {
    Tree tree("a");
    tree.First()->SetAClass(written);
    EXPECT_EQ(tree.First()->ParagraphType(), type);
    EXPECT_EQ(tree.First()->AClass(), read);
  }
  Tree table("[[a]]");
  table[u"a"].SetAClass(u"li");
  EXPECT_EQ(table[u"a"].AClass(), u"td");
}

TEST(ParagraphRecord, ASectionStartsAtTheRow) {
  Tree tree("a|[[b]|[c[d]]]|e");
  const int id = tree[u"d"].StartNewSection()->SectionID();
  EXPECT_TRUE(tree[u"c"].ParentRow()->Has(paprNewSection));
  EXPECT_EQ(tree[u"b"].CurrentSectionID(), 0);
  EXPECT_EQ(tree[u"e"].CurrentSection()->SectionID(), id);
}

TEST(ParagraphRecord, KnowsWhatCountsAsEmpty) {
  Tree tree(" |[[]]");
  TParagraph& blank = *tree.First();
  blank.AppendNewObjectPair(qxobjBookmark, u"\t", 0);
  EXPECT_TRUE(blank.Empty({{qxobjBookmark}, true}));
  EXPECT_FALSE(blank.Empty({{qxobjBookmark}, true, true}));
  EXPECT_FALSE(blank.Empty({{qxobjBookmark}}));
  EXPECT_FALSE(blank.ContainsText({qxobjBookmark}));
  EXPECT_TRUE(blank.ContainsText());
  EXPECT_FALSE(blank.NextPar()->Empty());
  EXPECT_FALSE(blank.NextPar()->ContainsText());
}

struct CountingObject : TCustomParagraphObj {
  using TCustomParagraphObj::TCustomParagraphObj;
  std::unique_ptr<TCustomParagraphObj> CreateNew() const override {
    return std::make_unique<CountingObject>(ParagraphObjTyp());
  }
  void NotifyParChanged() override { ++changes; }
  int changes = 0;
};

TEST(ParagraphRecord, ItsObjectsHearOfChangesAndAreCopiedInOrder) {
  Tree tree("a");
  TParagraph& par = *tree.First();
  par.ParagraphObjAdd(std::make_unique<CountingObject>(QXPAROBJ_BAND));
  auto* newest =
      As<CountingObject>(par.ParagraphObjAdd(std::make_unique<CountingObject>(QXPAROBJ_INPLACEDITOR)));
  par.Append(u"b").DeleteChar(0);
  EXPECT_EQ(newest->changes, 2);
  EXPECT_THROW(par.InplaceEditor(), Error);

  const TParagraph& copy = *par.Duplicate({.copyText = true});
  ASSERT_EQ(copy.ParagraphObjCount(), 2);
  EXPECT_EQ(As<CountingObject>(copy.ParagraphObjGet(1))->ParagraphObjTyp(), QXPAROBJ_BAND);
  EXPECT_EQ(par.ParagraphObjDel(newest)->ParentPar(), nullptr);
  EXPECT_EQ(par.ParagraphObjFind(QXPAROBJ_INPLACEDITOR), nullptr);
}

}  // namespace
}  // namespace vexa
