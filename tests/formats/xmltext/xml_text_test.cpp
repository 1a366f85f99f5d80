#include "formats/xmltext/xml_text.h"

#include <gtest/gtest.h>

#include "platform/images/formats.h"
#include "platform/runtime/little_endian.h"
#include "platform/runtime/scope_exit.h"
#include "support/pdf_readers.h"
#include "support/rtf.h"
#include "support/trees.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

std::string SavedXml(TQXRTFDataCollectionBase& document,
                     std::u16string_view format = u"XML-onlybody,-notexttag,") {
  TMemoryStream out;
  document.SaveToStream(out, format);
  return std::string(out.Bytes());
}

// Behind the error of the reading, if there was one.
std::string Rewritten(std::string_view xml, std::u16string_view format = u"XML-onlybody,-notexttag,") {
  const auto document = EmptyDocument();
  document->SetANSIString(xml, u"XML");
  return CheckDocument(*document, true) + ToUtf8(document->state.loadError) + SavedXml(*document, format);
}

TEST(XmlText, WritesRunsWithFontsAndStyles) {
  const auto document = LoadRtf(R"(\f0\fs22 a{\b\i b}{\b\f1\fs19 \~\'a3<\line})");
  const std::string xml =
      R"(<?xml version="1.0"?><body><div><text font="Arial" size="11.00">a</text>)"
      R"(<text font="Arial" size="11.00"><strong><em>b</em></strong></text>)"
      R"(<text font="Times New Roman" size="9.50"><strong>&#160;&#163;&lt;<br/></strong></text></div></body>)";
  EXPECT_EQ(SavedXml(*document, u"XML"), xml);
  EXPECT_EQ(Rewritten(xml, u"xxml"), xml);
  for (std::u16string_view format : {u"XML-unicode,", u"XML-utf8,"})
    EXPECT_EQ(Rewritten(SavedXml(*document, format), u"XML"), xml);
}

TEST(XmlText, DashesAndBulletsAreCharacters) {
  EXPECT_EQ(SavedXml(*LoadRtf(R"(a\emdash\bullet b)")), "<div>a&#8212;&#8226;b</div>");
}

TEST(XmlText, TheWordsOfHiddenParagraphsAreHidden) {
  const auto document = LoadRtf(R"(a\par b)");
  document->FirstBodyPar()->SetHidden(true);
  EXPECT_EQ(SavedXml(*document), "<div><hidden>a</hidden></div><div>b</div>");
}

TEST(XmlText, WhatIsWrittenIsReadAgain) {
  for (
      const std::string xml : {
          R"(<h8>a</h8><h1 class="x">b</h1><p class="note">c</p><p>d</p><div class="h10"></div>)",
          "<ol>\r\n<li><h2>a</h2></li><li><div>b</div></li></ol><ul>\r\n<li><div>c</div></li></"
          "ul>\r\n<div>d</div>",
          R"(<table id="i" caption="c" name="n" command="d" border="1"><thead><tr><th>a</th></tr></thead>)"
          R"(<tbody><tr><td><div>b</div><h1>c</h1></td></tr><tr><td><table><tbody><tr><td>d</td></tr></tbody>)"
          R"(</table><div>e</div></td></tr></tbody><tfoot><tr><td></td></tr></tfoot></table>)",
          "<table><tbody><tr><td><ol>\r\n<li><div>a</div></li></ol></td></tr></tbody></table>",
          R"(<div><a rel="r" data-x="1, 2" class="c" href="?a=&#34;1&#34;&amp;b=&#39;%20&#8364;&#39;">l</a></div>)",
          R"(<div><a name="m"><kbd id="1" class="k">s</kbd></a><span class="">t</span></div>)",
          R"(<div><field name="f" format="s">a</field><obj guid="PAGE"/><symbol name="65"/><hzline name="h"/>)"
          R"(<ann text="a&lt;b" name="n"/></div>)",
          R"(<h1>a<field name="f"><div class="h1">b</div><div>c</div></field>d</h1><div>e</div>)",
          R"(<table><tbody><tr><td>a<footnote><div>b</div><div>c</div></footnote>d</td></tr></tbody></table>)",
          R"(<panel Name="a" Class="b"><ctrl></ctrl><div>c</div></panel><item><ctrl></ctrl></item><div>d</div>)",
      })
    EXPECT_EQ(Rewritten(xml), xml);
}

TEST(XmlText, ReadsMoreThanItWrites) {
  const std::pair<std::string, std::string> cases[] = {
      {"<root><div><b>a</b><i>b</i>\r\n&zz; &#x41;</div></root>",
       "<div><strong>a</strong><em>b</em>&amp;zz; A</div>"},
      {"<div>\xC3\xA4</div>", "<div>&#228;</div>"},
      {"<div>a<![CDATA[<b> & \xC3\xA4]]></div>", "<div>a&lt;b&gt; &amp; &#228;</div>"},
      {"<div>a</div><h1/><div>b</div>", "<div>a</div><h1></h1><div>b</div>"},
      {"<div>\xE4</div>", "<div>&#228;</div>"},
      {"<div>&#xD83D; &#x1F600;</div>", "<div>&#65533; &#128512;</div>"},
      {"<meta content='charset=windows-1251'/><p class='\xE4'>\xE4</p>", R"(<p class="&#1076;">&#1076;</p>)"},
      {R"(<div><field guid="g"/></div>)", R"(<div><field name="g">field</field></div>)"},
      {"</ol></ol><ol><li><div>a</div></li></ol>", "<ol>\r\n<li><div>a</div></li></ol>"},
      {"<table caption='c'><tr></tr><tr><td/></tr></table><table></table>",
       R"(<table caption="c" command="c"><tbody><tr><td></td></tr></tbody></table>)"},
      {"<ul><li> a <b>b</b></li><li><span class='s'>c</span><ul><li><p>d</p>e</li></ul>f</li></ul>",
       "<ul>\r\n<li><div> a <strong>b</strong></div></li><li><div><span "
       "class=\"s\">c</span></div></li><li><p>d</p></li>"
       "</ul>\r\n<div>e</div><div>f</div>"},
      {"<ul><li><a href='x'><div>a</div></a></li></ul>",
       "<ul>\r\n<li><div><a href=\"x\">a</a></div></li></ul>\r\n"},
      {"<p>a<footnote> b<i>c</i></footnote></p><table><tr><td><p>d</p>e</td></tr></table>",
       "<p>a<footnote><div> "
       "b<em>c</em></div></footnote></p><table><tbody><tr><td><p>d</p><div>e</div></td></tr></tbody></"
       "table>"},
      {"<div><a href='x'>a</div><div>b", R"(<div><a href="x">a</a></div><div><a href="x">b</a></div>)"},
  };
  for (const auto& [xml, written] : cases) EXPECT_EQ(Rewritten(xml), written) << xml;
  EXPECT_EQ(Rewritten("<ol type='i'><li><p>a</p><ul><li><p>b</p></li></ul></li><li><p>c</p></li></ol>",
                      u"XML-onlybody,-notexttag,-writelisttype,"),
            R"(<ol type="i"><li><p>a</p></li></ol><ul style="list-style-type:bullet;"><li><p>b</p></li></ul>)"
            "\r\n"
            R"(<ol type="i" start="2"><li><p>c</p></li></ol>)");
}

// A browser would run it.
TEST(XmlText, NoElementIsAScript) {
  EXPECT_EQ(Rewritten("<p><script xmlns='http://www.w3.org/1999/xhtml' src='x'>a</script></p>"),
            "<p><script src=\"x\">a</script></p>");
  EXPECT_EQ(Rewritten("<p><x:script xmlns:x='http://www.w3.org/1999/xhtml'>a</x:script></p>"),
            "<p><x:script>a</x:script></p>");
}

TEST(XmlText, AFaultEndsTheReadingAndIsReported) {
  const std::pair<std::string, std::string> cases[] = {
      {"<tr>", "<tr> must be in <table>"},
      {"<table><td>", "<td> must be in <tr>"},
      {"<table><tr><table>", "<table> not allowed in <tr>"},
      {"</span>", "misplaced </span>"},
      {"</a>", "misplaced </a>"},
      {"<text fontid='2'>", "Need FontMap!"},
  };
  for (const auto& [xml, error] : cases)
    EXPECT_EQ(Rewritten("<div>a</div>" + xml + "<div>b</div>"), error + "<div>a</div>");
  EXPECT_EQ(Rewritten("<div><field><field>"), "field cannot be nested!<div><field></field></div>");
  EXPECT_EQ(Rewritten("<order>12</order>"), "No paragraph was found in the XML text<div></div>");
  EXPECT_EQ(Rewritten("<order><nr>12</nr><p>a</p></order>"),
            "Text outside of paragraphs is left out<p>a</p>");
  EXPECT_EQ(Rewritten("<body><div>a</div>"), "The XML text ends too early<div>a</div>");
  for (const std::string_view cut : {"<?xml vers", "<?xml version='1.0'?><docu"})
    EXPECT_EQ(Rewritten(cut), "The XML text ends too early<div></div>");
  std::string deep;
  for (int i = 0; i < 1000; ++i) deep += "<table><tr><td>";
  EXPECT_TRUE(Rewritten(deep).starts_with("Elements are nested too deeply"));
}

TEST(XmlText, OverlappingPairsNestAndLinksStayWhole) {
  const auto document =
      LoadRtf(R"({\*\bkmkstart m}a{\field{\*\fldinst HYPERLINK "x"}{\fldrslt b{\*\bkmkend m}c}}d)");
  TParagraph& par = *document->Body()->FirstPar();
  par.CustomParameters().Add(u"the host's");
  EXPECT_EQ(SavedXml(*document), R"(<div><a name="m">a<a href="x">bc</a></a>d</div>)");
  EXPECT_EQ(par.CustomParameters().Text(), u"the host's\r\n");
}

TEST(XmlText, FontsGoByTheirNumbersInAnInstalledMap) {
  QXXMLFontMap map;
  map.FontNameToID(u"Courier New");
  QXInstalledXMLFontMap = &map;
  const ScopeExit remove([] { QXInstalledXMLFontMap = nullptr; });
  const std::string xml =
      R"(<div><text fontid="0" size="8.00">a</text><text font="Serif" size="8.00">b</text></div>)";
  EXPECT_EQ(Rewritten(xml, u"XML-onlybody,-usefontid,"),
            R"(<div><text fontid="0" size="8.00">a</text><text fontid="1" size="8.00">b</text></div>)");
  EXPECT_TRUE(Rewritten("<text fontid='2'>").starts_with("FontID to large"));
}

TEST(XmlText, EachListCountsByItself) {
  const auto document = LoadBytes(
      "<ol><li><div>1</div></li><li><div>2</div><ol><li><div>1</div></li></ol></li><li><div>3</div></li></ol>"
      "<ol><li><div>1</div></li></ol>",
      u"XML");
  std::vector<int> starts;
  for (TParagraph* par = document->FirstBodyPar(); par; par = par->Next())
    starts.push_back(par->AGetDef(attr::NumberStart, 0));
  EXPECT_EQ(starts, (std::vector{1, 0, 1, 3, 1}));
  const std::string xml = SavedXml(*document);
  EXPECT_EQ(Rewritten(xml), xml);
  EXPECT_NE(xml.find("<ol start=\"3\">\r\n<li><div>3</div></li></ol><ol>"), xml.npos) << xml;
}

TEST(XmlText, PicturesAreNamedFiles) {
  const test::TestFolder folder;
  test::WriteFile(folder.Path("a.bmp"), ByteText(WriteBmp(TBitmap(4, 2))));
  const std::string picture =
      R"(<object class="image" src=")" + folder.Path("a.bmp") + R"(" width="96" height="48"/>)";
  const auto document =
      LoadBytes("<div>" + picture + "<object class='image' src='/no/such.png'/></div>", u"XML");
  const TParagraph& par = *document->Body()->FirstPar();
  ASSERT_EQ(par.CharCount(), 1);
  EXPECT_EQ(par.GetObjectRef(0)->Width(), 1440);
  EXPECT_EQ(SavedXml(*document), "<div>" + picture + "</div>");
}

}  // namespace
}  // namespace vexa
