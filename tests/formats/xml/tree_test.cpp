/*
 * Checks the whole XML tree: where loading puts texts and comments, how paths address nodes, and
 * how a tree is merged, restored, copied and stored. Most tests load a short document and compare
 * what the tree writes afterwards, so they also rely on the writer. Options have to be set before
 * loading, because they decide what is kept while reading. The last tests read the tree from
 * inside a callback and load documents nested very deeply.
 */
#include <gtest/gtest.h>

#include "formats/xml/xml_tree.h"
#include "support/pdf_readers.h"

namespace vexa {
namespace {

std::string Contents(TQXCustomXMLTree& tree) {
  return tree.Tree()->ContentsAsString();
}

TEST(XmlTree, PutsTextsWhereTheOptionsSay) {
  // Without the first option a text is kept only until a child or a section has come: "two" after
  // b is lost, and so is "three" after the section. With it, "four" after b is kept, but "three"
  // right after the section still is not.
  const struct {
    const char* document;
    bool outside, htmlStyle;
    const char* path;
    const char16_t* text;
  } cases[] = {
      {"<a>one<b/>two</a>", false, false, "a", u"one"},
      {"<a>one<b/>two</a>", true, false, "a", u"onetwo"},
      {"<p>one<![CDATA[two]]>three<b/>four</p>", false, false, "p", u"onetwo"},
      {"<p>one<![CDATA[two]]>three<b/>four</p>", true, false, "p", u"onetwofour"},
      {"<p><b><![CDATA[one]]></b>two</p>", false, true, "p/b", u"one"},
  };
  for (const auto& c : cases) {
    TQXCustomXMLTree tree;
    tree.SetAllowTextOutsideOfTags(c.outside);
    tree.SetAllowHTMLStyleText(c.htmlStyle);
    tree.LoadFromString(c.document);
    EXPECT_EQ(tree.Find(c.path)->ContentText(), c.text) << c.document;
  }
  TQXCustomXMLTree tree;
  tree.SetAllowHTMLStyleText(true);
  tree.LoadFromString("<p>one<![CDATA[two]]>three<b><![CDATA[four]]></b>five</p>");
  EXPECT_EQ(tree.Find("p")->ContentW(), u"onetwothree");
  // In HTML style, ContentW of b also holds the text that follows its end tag, so "five" joins
  // "four". ContentText in the last case of the table leaves such a text out.
  EXPECT_EQ(tree.Find("p/b")->ContentW(), u"fourfive");
}

TEST(XmlTree, KeepsCommentsWithTheNextElementAndStylesOfPages) {
  TQXCustomXMLTree tree;
  tree.SetHTMLMode(true);
  tree.LoadFromString("<!-- a --><!-- b --><html><style><!-- p {} --></style></html>");
  // The two comments are joined with the marks between them. Written inside one pair of comment
  // marks, the string gives two comments again.
  EXPECT_EQ(tree.Find("html")->Comment(), "a -->\r\n <!-- b");
  ASSERT_EQ(tree.StyleSheets().size(), 1u);
  // The comment marks around the rules are not part of the sheet.
  EXPECT_EQ(tree.StyleSheets()[0].Sheet, "p {}");
  EXPECT_EQ(tree.StyleSheets()[0].Mode, qxcssEmbedInHTML);
}

TEST(XmlTree, AnswersByPath) {
  TQXCustomXMLTree tree;
  EXPECT_TRUE(tree.IsEmpty());
  // The root counts as well: 1 for an empty tree, and 5 below for root, A, two b and c.
  EXPECT_EQ(tree.Count(), 1);
  tree.LoadFromString("<A><b Name=\"X\" v=\"1\">one</b><b name=\"y\"><c/></b></A>");
  EXPECT_FALSE(tree.Modified());
  EXPECT_EQ(tree.Count(), 5);
  EXPECT_EQ(tree.Find(""), tree.Tree());
  EXPECT_EQ(tree.FindParName("a", "x")->Content(), "one");
  // Names and values of attributes are matched without regard to case. ReadPos is 3 for the third
  // element of the document, so it is not a byte offset.
  EXPECT_EQ(tree.FindParamNameValue("/a/", "NAME", "Y")->ReadPos(), 3);
  EXPECT_EQ(tree.ValueOf("b"), "one");
  EXPECT_EQ(tree.ValueOf("b", "v"), "1");
  EXPECT_EQ(tree.Find("a/b")->Path(), "/A/");
  TStringList list;
  tree.GetList(list);
  // The number of stars is the depth of the node.
  EXPECT_EQ(list.CommaText(), u"*/A,**/A/b,**/A/b,***/A/b/c");
  // Lists pairs of parent and child, each once: A.b appears a single time although A has two b.
  EXPECT_EQ(tree.AsCommaText(true, ".", ""), u"A.b,b.c");
  EXPECT_TRUE(tree.DeleteTag("a/b"));
  EXPECT_FALSE(tree.DeleteTag("a/x"));
  // An empty path means the root, so this empties the tree.
  EXPECT_TRUE(tree.DeleteTag(""));
  EXPECT_TRUE(tree.IsEmpty());
  // TagByName creates what is missing along the path, whereas Find only looks.
  EXPECT_EQ(tree.TagByName("x/y")->Path(), "/x/");
}

TEST(XmlTree, AppendingMerges) {
  // Elements of the same name are merged: new attributes and contents replace old ones, and
  // attributes the appended document lacks stay, like x="1". When the two encodings differ, the
  // result is UTF-8 whichever side had it, so \xE9 becomes \xC3\xA9 even if it was in the tree
  // first.
  const struct {
    const char* tree;
    const char* appended;
    const char* merged;
  } cases[] = {
      {"<a><b/></a>", "<a><c/></a>", "<a><b/><c/></a>\r\n"},
      {"<a x=\"1\" y=\"2\"><b>old</b></a>", "<a y=\"3\"><b>new</b></a>",
       "<a x=\"1\" y=\"3\"><b>new</b>\r\n</a>\r\n"},
      // An element takes one other; the rest of that name is new.
      {"<a><b>1</b></a>", "<a><b>2</b><b>3</b></a>", "<a><b>2</b>\r\n<b>3</b>\r\n</a>\r\n"},
      {"<a>\xC3\xA9</a>", "<b>\xE9</b>", "<a>\xC3\xA9</a>\r\n<b>\xC3\xA9</b>\r\n"},
      {"<a>\xE9</a>", "<b>\xC3\xA9</b>", "<a>\xC3\xA9</a>\r\n<b>\xC3\xA9</b>\r\n"},
  };
  for (const auto& c : cases) {
    TQXCustomXMLTree tree;
    tree.LoadFromString(c.tree);
    TMemoryStream stream(c.appended);
    tree.AppendFromStream(stream);
    EXPECT_EQ(Contents(tree), c.merged);
  }
}

TEST(XmlTree, GoesBackToASnapshot) {
  TQXCustomXMLTree tree;
  tree.LoadFromString("<a x=\"1\">t<b/></a>");
  std::string before = Contents(tree);
  EXPECT_TRUE(tree.SaveForUndo(u"edit", true));
  // Nothing has changed since the last snapshot, so no second one is made. That is why a single
  // Undo uses up the store at the end.
  EXPECT_FALSE(tree.SaveForUndo(u"edit", true));
  tree.Find("a")->Clear();
  std::u16string why;
  EXPECT_TRUE(tree.Undo(why));
  EXPECT_EQ(why, u"edit");
  EXPECT_EQ(Contents(tree), before);
  EXPECT_FALSE(tree.Undo(why));
}

TEST(XmlTree, AllowsOneTopElementOnly) {
  TQXCustomXMLTree tree;
  tree.SetDontAllowMultTagsOnFirstLevel(true);
  // The instruction <?a?> doesn't count as a top element, so b may follow it.
  tree.LoadFromString("<?a?><b><c/><d/></b>");
  EXPECT_TRUE(tree.SaveForUndo(u"", false));
  EXPECT_THROW(tree.Tree()->AppendTag("e"), EQXXMLMultipleEntriesOnFirstLevelError);
  EXPECT_THROW(tree.LoadFromString("<a/><b/>"), EQXXMLMultipleEntriesOnFirstLevelError);
  // The load failed at the second element, which leaves one in the tree.
  EXPECT_EQ(tree.Tree()->Count(), 1);
}

TEST(XmlTree, CopiesAndStores) {
  TQXCustomXMLTree tree, copy, stored;
  tree.LoadFromString("<a>\xC3\xA9<b/></a>");
  copy.Assign(&tree);
  EXPECT_EQ(copy.AsString(), tree.AsString());
  EXPECT_FALSE(copy.Modified());

  int loaded = 0;
  stored.OnLoaded = [&](auto&) { ++loaded; };
  // Assigning the data alone raises no event; Loaded() has to follow to finish the job.
  stored.XMLData().Assign(&tree.XMLData());
  EXPECT_EQ(loaded, 0);
  stored.Loaded();
  EXPECT_EQ(loaded, 1);
  EXPECT_EQ(stored.AsString(), tree.AsString());

  test::TestFolder folder;
  std::string path = folder.Path("a.xml");
  // Widens byte by byte, which holds for a path in ASCII.
  std::u16string file(path.begin(), path.end());
  tree.SaveToFile(file);
  // Emptied first, so that the comparison can succeed only with what the file gave.
  copy.Clear();
  copy.LoadFromFile(file);
  EXPECT_EQ(copy.AsString(), tree.AsString());
}

TEST(XmlTree, CanBeSavedWhileItIsRead) {
  TQXCustomXMLTree tree;
  std::string seen;
  tree.OnEndTag = [&](auto&, std::string_view name) {
    // At this moment a is still open in the reader, yet its text comes out complete with an end
    // tag. The first call sees one b, the second both.
    if (name == "b") seen += tree.Find("a")->AsString();
  };
  tree.LoadFromString("<a><b>1</b><b>2</b></a>");
  EXPECT_EQ(seen, "<a><b>1</b>\r\n</a>\r\n<a><b>1</b>\r\n<b>2</b>\r\n</a>\r\n");
  EXPECT_EQ(tree.Find("a")->Count(), 2);
}

TEST(XmlTree, StandsDeepAndBrokenDocuments) {
  // A function that called itself once per level would need 200000 nested calls here. The stray
  // end tags match nothing and must not disturb the nodes already built.
  constexpr int kLevels = 200000;
  std::string deep, stray;
  for (int i = 0; i < kLevels; ++i) deep += "<a>";
  for (int i = 0; i < kLevels; ++i) stray += "</b>";
  TQXCustomXMLTree tree;
  tree.LoadFromString(deep + "text" + stray);
  EXPECT_EQ(tree.Count(), kLevels + 1);
  EXPECT_EQ(tree.Tree()->ContentText(), u"text");

  std::string path;
  for (int i = 0; i < kLevels; ++i) path += "a/";
  TQXCustomXMLTree made;
  EXPECT_EQ(made.TagByName(path)->Depth(), kLevels);
}

}  // namespace
}  // namespace vexa
