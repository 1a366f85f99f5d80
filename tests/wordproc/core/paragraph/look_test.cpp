#include "wordproc/core/paragraph/look.h"

#include <gtest/gtest.h>

#include "support/trees.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

// What is written in capitals has the style H, which a paragraph's look needs to be whole.
void Dress(Tree& tree) {
  tree.Props().ParStyles().SetQXCSS(u"H=CharFontSize:2000;Alignment:1;", false);
  for (TParagraph* par = tree.First(); par; par = par->Next())
    if (par->CharItem(0) >= u'A' && par->CharItem(0) <= u'Z') par->SetStyle(u"H");
}

// Each text with the styles that it is shown with.
std::string LooksOf(Tree& tree) {
  std::string looks;
  for (const TParagraph* par = tree.First(); par; par = par->Next())
    if (!par->IsTable()) looks += TextOf(par) + ToUtf8(par->ABaseStyleName().substr(0, 1)) + ' ';
  return looks;
}

void Select(Tree& tree, TextPlace from, TextPlace to) {
  tree.Cursor().SetRTFData(&tree.Body());
  tree.Cursor().SetBlockS(from);
  tree.Cursor().SetBlockE(to);
}

TEST(Look, StaysWhenParagraphsAreCopiedSplitAndJoined) {
  struct Edit {
    const char* before;
    std::function<void(Tree&)> edit;
    const char* after;
    bool recorded = true;  // else undo is the business of the caller
  };
  const Edit edits[] = {
      {"A|b", [](Tree& tree) { tree[u"A"].Duplicate({.copyText = true}); }, "AH AH b ", false},
      {"[[A|b]]", [](Tree& tree) { tree[u"A"].ParentPar()->Duplicate({.copyText = true}); }, "AH b AH b ",
       false},
      {"|A", [](Tree& tree) { tree.First()->DeleteParagraphEnd(); }, "AH "},
      {"a|B", [](Tree& tree) { tree.First()->DeleteParagraphEnd(); }, "aB "},
      {"A", [](Tree& tree) { tree[u"A"].AppendNewPar(); }, "AH H ", false},
      {"[[A|b]]", [](Tree& tree) { tree[u"A"].SplitCell(1, {}); }, "AH H b "},
      {"[[|A]]", [](Tree& tree) { tree.First()->ChildPar()->ChildPar()->MergeCell(false); }, "AH "},
      {"AB|c",
       [](Tree& tree) {
         Select(tree, {&tree[u"AB"], 0}, {&tree[u"c"], 0});
         tree.Cursor().ClearSelection();
       },
       "c "},
  };
  for (const Edit& each : edits) {
    SCOPED_TRACE(each.before);
    Tree tree(each.before);
    Dress(tree);
    const std::string before = LooksOf(tree);
    tree.Document().settings.activateRedo = true;
    tree.Body().SetActivateUNDO(true);
    tree.Document().StartUndolevel();
    each.edit(tree);
    tree.Document().EndUndolevel();
    EXPECT_EQ(LooksOf(tree), each.after);
    if (!each.recorded) continue;
    tree.Document().Undo();
    EXPECT_EQ(LooksOf(tree), before);
    tree.Document().Redo();
    EXPECT_EQ(LooksOf(tree), each.after);
  }
}

TEST(Look, IsTranslatedBetweenDocumentsAndCutAtEachPart) {
  Tree from("A"), to("b");
  Dress(from);
  from[u"A"].ASetQXSS("CharFont:'Courier New';IndentLeft:720;BorderFlags:15;ParID:7;TabL:1440;");
  to[u"b"].ASetQXSS("ParID:3;");
  to[u"b"].TakeLook(from[u"A"], LookPart::Layout);
  EXPECT_EQ(to[u"b"].AGetQXSS(), "ParID:3;CharFont:'Courier New';IndentLeft:720;TabL:1440;");
  EXPECT_EQ(to[u"b"].AGetDefInherited(attr::CharFontSize, 0), 2000);
  to[u"b"].TakeLook(from[u"A"]);
  EXPECT_EQ(to[u"b"].AGetDef(attr::BorderFlags, 0), kOuterBorderFlags);
  EXPECT_EQ(to[u"b"].Id(), 7);
}

// Who says anything of a matter decides all of it.
TEST(Look, IsThatOfTheNearestWhoSpeaksOfIt) {
  Tree tree("a|[[b]]");
  tree.Props().ParStyles().SetQXCSS(
      u"Base=BorderFlags:15;PaddingAll:100;LineHeight:150;BGColor:clRed;\r\nNext=SpaceBetween:-300;"
      u"PaddingTop:50;",
      false);
  TParagraph& par = tree[u"a"];
  TQXRTFStyleCollection& styles = tree.Props().ParStyles();
  styles.FindStyle(u"Next")->TextStyle().ASetBaseStyle(styles.FindStyle(u"Base")->ID());
  par.SetStyle(u"Next");
  EXPECT_EQ(PaddingOf(par), (SideValues{100, 50, 100, 100}));
  EXPECT_EQ(LineSpacingOf(par).percent, 0);
  EXPECT_EQ(LineSpacingOf(par).twips, -300);
  EXPECT_EQ(BorderFlagsOf(par), kOuterBorderFlags);
  EXPECT_TRUE(ShadingOf(par));
  // Indents: a style goes before the list that it names, and that before its base styles.
  TQXTextStyle list(&tree.Props());
  list.ASetQXSS("IndentLeft:700;IndentFirst:-300;");
  styles.FindStyle(u"Base")->TextStyle().ASetQXSS("IndentLeft:50;IndentFirst:60;");
  styles.FindStyle(u"Next")->TextStyle().ASetQXSS("NumberStyle:3;IndentLeft:90;");
  EXPECT_EQ(IndentsOf(par, &list).left, 90);
  EXPECT_EQ(IndentsOf(par, &list).first, -300);
  EXPECT_EQ(IndentsOf(par, nullptr).first, 60);

  par.ASetQXSS("PaddingAll:0;");
  EXPECT_EQ(PaddingOf(par), SideValues{});

  par.ASetBorder({});  // says that there is none
  EXPECT_EQ(BorderFlagsOf(par), 0);
  TBorder border;
  EXPECT_FALSE(par.AGetBorder(border));

  TParagraph& cell = tree[u"b"];
  cell.ParentTable()->ASet(attr::PaddingAll, 200);
  cell.ParentRow()->ASet(attr::PaddingLeft, 20);
  EXPECT_EQ(PaddingOfCell(cell, attr::PaddingLeft), 20);
  EXPECT_EQ(PaddingOfCell(cell, attr::PaddingTop), 200);
}

}  // namespace
}  // namespace vexa
