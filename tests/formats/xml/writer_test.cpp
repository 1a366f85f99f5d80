/*
 * Checks how XML is written, both tag by tag through the interface and from a whole tree. Many
 * tests read a document and write it back, so that the result shows what the options and the
 * escaping change. Others build nodes or open tags by hand and compare the exact bytes, including
 * line breaks and the declaration. Some load the written text again to show that nothing is lost
 * on the way.
 */
#include <gtest/gtest.h>

#include "formats/xml/xml_tree.h"

namespace vexa {
namespace {

constexpr const char* kHeader = "<?xml version=\"1.0\" encoding=\"utf-8\"?>\r\n";

// Reads a document and writes it back without the declaration.
std::string Rewritten(std::string_view document, const std::function<void(TQXCustomXMLTree&)>& prepare = {}) {
  TQXCustomXMLTree tree;
  tree.SetNoXMLHeader(true);
  tree.SetAllowTextOutsideOfTags(true);
  tree.SetLoadEmptyParams(true);
  tree.LoadFromString(document);
  // Runs after loading, so the options it sets affect only the writing.
  if (prepare) prepare(tree);
  return tree.AsString();
}

TEST(XmlWriter, ForgetsOpenTags) {
  TQXCustomXMLTree tree;
  for (const char* name : {"a", "b", "c"}) tree.PushTag(name);
  // An empty name removes just the innermost tag, c. Loading then forgets the rest, so old tags
  // can't end up around a new document.
  tree.PopTags("");
  EXPECT_EQ(tree.CurrentTag(), "b");
  tree.LoadFromString("<x/>");
  EXPECT_EQ(tree.Depth(), 0);
}

TEST(XmlWriter, EscapesText) {
  // With onlyXml false, characters get their named HTML references, and even the slash becomes
  // &frasl;. With html true, quotes stay as they are. Line breaks become numbers in the first
  // case, while the tab in the last one is left alone.
  const struct {
    const char* text;
    bool onlyXml, html;
    const char* written;
  } cases[] = {
      {"a<b & \"c\"\r\n", true, false, "a&lt;b &amp; &quot;c&quot;&#13;&#10;"},
      {"a<b & \"c\"/", true, true, "a&lt;b &amp; \"c\"/"},
      {"\xE9/'\t", false, false, "&eacute;&frasl;&apos;\t"},
  };
  for (const auto& c : cases) {
    TMemoryStream stream;
    TQXCustomXMLInterface::WriteTo(stream, c.text, c.onlyXml, c.html);
    EXPECT_EQ(stream.Bytes(), c.written);
  }
  // A tag without its end swallows the rest of the text, so "<e" disappears.
  EXPECT_EQ(TQXCustomXMLInterface::StripHTML("a<b>c</b>d<e"), "acd");
}

TEST(XmlWriter, WritesTagByTag) {
  TQXCustomXMLInterface xml;
  xml.StyleSheets().push_back({.URL = "a.css?b&c"});
  int errors = 0;
  // A sheet without a URL raises the error counted below and is left out of the output.
  xml.StyleSheets().push_back({});
  xml.OnError = [&](auto&, TQXXMLError error, int64_t) { errors += error == qxxmlStyleSheetHasNoURL; };
  // AsString calls this between the style sheets and the end of the document. Tags still open when
  // it returns, e and a here, are closed by the writer, which brings the depth back to 0.
  xml.OnWriteTextStart = [](TQXCustomXMLInterface& sender) {
    TQXXMLParams params;
    params.Add("x", "\"1\"\t&\n");
    params.Add("checked");
    sender.OpenTag("a", &params);
    // The double quotes of the font become apostrophes, because the attribute is itself in double
    // quotes. The last argument puts the line break inside the tag.
    int64_t id = sender.OpenTag("b", &sender.MakeStyleParam("font:\"Arial\""), true);
    sender.OpenTag("c");
    // Closes everything down to the tag with that id, so c is ended before b.
    sender.CloseTagID(id);
    sender.WriteTag("d");
    // b is no longer open, so closing it is an error and writes nothing.
    EXPECT_THROW(sender.CloseTag("b"), Error);
    sender.OpenTag("e");
  };
  EXPECT_EQ(xml.AsString(),
            "<?xml version=\"1.0\" encoding=\"windows-1252\"?>\r\n"
            "<?xml-stylesheet type=\"text/css\" href=\"a.css?b&amp;c\"?>\r\n"
            "<a x=\"&quot;1&quot;&#9;&amp;&#10;\" checked><b\r\n "
            "style=\"font:'Arial'\"><c></c></b><d/><e></e></a>");
  EXPECT_EQ(errors, 1);
  EXPECT_EQ(xml.Depth(), 0);
}

TEST(XmlWriter, ReturnsWhatWasRead) {
  // The round trip relies on the options set in Rewritten: y="" needs empty attributes to be
  // loaded, and "s, " and "words" need text after a child to be kept. The two comments come back
  // with the line break between them.
  const char* cases[] = {
      "<a x=\" 1\" y=\"\"><b></b>\r\n<c/></a>\r\n",
      "<p>wor<b>d</b>s, <i>more</i><br/>words</p>\r\n",
      "<p>one<![CDATA[<two> ]] &]]> three &lt;&amp; four</p>\r\n",
      "<a><$ALL$>b</$ALL$>\r\n</a>\r\n",
      "<?page-break?><!-- b -->\r\n <!-- c--><a></a>\r\n",
  };
  for (const char* document : cases) EXPECT_EQ(Rewritten(document), document);
}

TEST(XmlWriter, FollowsTheOptionsOfTheTree) {
  using Tree = TQXCustomXMLTree;
  // In the selection case the order counts: selecting the root selects everything below it, so b
  // has to be deselected afterwards. An element with attributes is not empty for
  // SetDontSaveEmptyTags, which is why c stays.
  const struct {
    const char* document;
    std::function<void(Tree&)> prepare;
    const char* written;
  } cases[] = {
      {"<a><b/><c>t</c></a>", [](Tree& tree) { tree.SetWriteIndented(true); },
       "<a>\r\n <b/>\r\n <c>t</c>\r\n</a>\r\n"},
      {"<a><b/><c></c></a>", [](Tree& tree) { tree.SetSeparateClosedTags(true); },
       "<a><b/>\r\n<c></c>\r\n</a>\r\n"},
      {"<a><b></b></a>", [](Tree& tree) { tree.SetAutoCreateClosedTags(true); }, "<a><b/></a>\r\n"},
      {"<a><b></b><c x=\"1\"></c></a>", [](Tree& tree) { tree.SetDontSaveEmptyTags(true); },
       "<a><c x=\"1\"></c>\r\n</a>\r\n"},
      {"<!--c--><a/>", [](Tree& tree) { tree.SetSkipComments(true); }, "<a/>"},
      {"<a><b>1</b><c/></a>",
       [](Tree& tree) {
         tree.SetSaveSelected(true);
         tree.Tree()->SetSelected(true);
         tree.Find("a/b")->SetSelected(false);
       },
       "<a><c/></a>\r\n"},
      {"<a/>", [](Tree& tree) { tree.Find("a")->SetWriteLineBreak(true); }, "<a/>\r\n"},
  };
  for (const auto& c : cases) EXPECT_EQ(Rewritten(c.document, c.prepare), c.written);
}

TEST(XmlWriter, WritesOneNodeWithOrWithoutItsPath) {
  TQXCustomXMLTree tree;
  tree.LoadFromString("<a x=\"1\"><b><c>t<d/></c></b></a>");
  TQXXMLOneLevel* node = tree.Find("a/b/c");
  EXPECT_EQ(node->AsString(), "<c>t<d/></c>\r\n");
  EXPECT_EQ(node->ContentsAsString(), "t<d/>");
  TMemoryStream stream;
  // With true the ancestors are written around the node by name only: the x="1" of a is missing,
  // and so is everything beside the path.
  node->SaveToStream(stream, true);
  EXPECT_EQ(stream.Bytes(), std::string(kHeader) + "<a><b><c>t<d/></c>\r\n</b></a>");
  EXPECT_EQ(tree.AsANSIString("a/b/c/d"), "<d/>");
}

TEST(XmlWriter, SplitsASectionAtItsOwnEnd) {
  TQXCustomXMLTree tree;
  // The text contains the mark that ends a section, so one section can't hold it. It has to be
  // divided on writing and joined again by ContentW after reading.
  tree.TagByName("a")->SetContentText(u"x]]>y");
  std::string document = tree.AsString();
  tree.LoadFromString(document);
  EXPECT_EQ(tree.Find("a")->ContentW(), u"x]]>y");
}

TEST(XmlWriter, KeepsUnicodeInAnEightBitDocument) {
  TQXCustomXMLTree tree;
  tree.TagByName("a/b")->SetContentW(u"\u00E9");
  tree.TagByName("a/c")->SetContentText(u"\u00E9 \u03B1 <");
  EXPECT_EQ(tree.Tree()->AsString(), "<a><b>\xE9</b>\r\n<c>\xE9 &#945; &lt;</c>\r\n</a>\r\n");
}

TEST(XmlWriter, WritesEmbeddedXmlAsText) {
  TQXCustomXMLTree tree;
  TQXXMLOneLevel* object = tree.Tree()->AppendTag("r")->RDFObjectAppend("x", "o");
  object->AppendTag("a")->SetContent("1<2");
  object->Find("a")->SetParamValue("q", "&");
  // The object's XML is escaped once as XML and again as text. So 1<2 becomes 1&lt;2 and then
  // 1&amp;lt;2, and the & in q becomes &amp;amp;. Reading has to undo both steps, the second one
  // in RDFObjectFind.
  EXPECT_EQ(object->AsString(), "<x:o>&lt;a q=\"&amp;amp;\"&gt;1&amp;lt;2&lt;/a&gt;\r\n</x:o>\r\n");
  tree.LoadFromString(tree.AsString());
  TQXXMLOneLevel* read = tree.Find("r")->RDFObjectFind("x", "O");
  ASSERT_TRUE(read && read->Find("a"));
  EXPECT_EQ(read->Find("a")->Content(), "1<2");
  EXPECT_EQ(read->Find("a")->GetParamValue("q"), "&");
}

}  // namespace
}  // namespace vexa
