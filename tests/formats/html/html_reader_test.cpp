#include "formats/html/html_reader.h"

#include <gtest/gtest.h>

#include <random>

#include "formats/html/pages.h"
#include "platform/text/code_pages.h"
#include "support/rtf.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/check.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/extra_data.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

std::string Repeated(std::string_view text, int count) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

TEST(HtmlReader, KnowsHtmlByAShortTag) {
  for (const char* html : {"<!DOCTYPE html><html>", "<h1>a</h1><p>"})
    EXPECT_TRUE(TQXHTMLReader::UseForContents(html));
  for (const char* other : {"<h1>a</h1>", "{\\rtf <p>", "a > <p>", "<p", "<p><!Quorile_Format"})
    EXPECT_FALSE(TQXHTMLReader::UseForContents(other)) << other;
}

TEST(HtmlReader, Text) {
  using namespace std::literals;
  ExpectTrees({{" a  \r\n b <b> c</b> <br> d", "a b c\nd"},
               {"a &lt; b < c <3 &amp;; &no; &x y &#x41;&hellip;&#150;&#1;", "a < b < c <3 &; &no; &x y A…–"},
               {"<head><title>t</title><style>p{}</style><body><script>a</b<p></SCRIPT>x<!-- <p> -->", "x"},
               {"<meta charset=windows-1251>\xE0", "а"},
               {"<meta content='text/html; charset = UTF-8'>\xC3\xA4", "ä"},
               {"<meta charset=utf-8>\xE0", "а", u"HTML-codepage1251,"},
               {"\xFF\xFE<\0p\0>\0\x16\x04"sv, "Ж"},
               {"\xC3\xA4<http://host/a>&Yuml;", "äŸ"},
               {"\xE4\x80", "ä€"},
               {"<meta charset=iso-8859-15>\xA4", "€"},
               {"<meta charset=ISO-8859-7>\xE1", "α"},
               {"<meta charset=gb18030>\xC4\xE3", "你"},
               {"<meta charset=koi8-u>\xB7", "Ї"},
               {"<meta charset=tis-620>\xE3", "ใ"},
               {"<?xml version='1.0' encoding='windows-1251'?><p>\xE0", "а"},
               {"<meta charset=iso-2022-jp>\x1B$B<B\x1B(B<p>a", "実|a"},
               {"<pre>\n a\n\n\tb</pre>c", " a||\tb|c"},
               {"<pre>a<br>\nb<br>c</pre>", "a||b|c"},
               {"<div style='white-space:pre-wrap'>a  b\r\n <i>c\nd</i>\n</div>\ne", "a  b\n c\nd|e"},
               {"<style>.l{white-space:pre-line}.n{white-space:normal}</style><p class=l>a  b\n c<p class=l>"
                "<span class=n>d\ne</span>",
                "a b\nc|d e"},
               {"a\r\nb<i>", "a|b<i>", u"HTML-usecr,-ignorehtml,"},
               {"a\r\nb\r\n\r\nc", "a b|c", u"HTML-use2cr,"},
               {"a[b]b[/b] [x] [.[center]c[/center]", "ab [x] [.|c", u"HTML-usebbcodes,"},
               {"Version:1 <!--StartFragment-->a<!--EndFragment-->b", "a", u"HTML-waitforfragment,"},
               {"<html>a<body>b</body>c", "b", u"HTML-onlyinbodytag,"}});
  const Page page("<head><title>A &amp; B</title></head>a&shy;b");
  EXPECT_EQ(page.document->RTFVariables()->GetString(u"Title"), u"A & B");
  EXPECT_TRUE(page['b'].CharAttr(1) & kCharHyphen);
}

TEST(HtmlReader, Blocks) {
  ExpectTrees({{"<p>a<p>b</p>c<h1>d</h1>", "a|b|c|d"},
               {"<p>a <code>b</code> c<blockquote>d</blockquote>e", "a b c|d|e"},
               {"a<div>b<div>c</div></div>d</div>e", "a|b|c|de"},
               {"<header>a</header>b<dl><dt>c<dd>d</dl><section>e</section>f", "a|b|c|d|e|f"},
               {"<ul><li><p>a</p><li>b<ol><li>c</ol></ul>d", "a|b|c|d"},
               {"<dl><dt>a<dd>b<dl><dt>c<dd>d</dl>e<dt>f</dl>g", "[a|b[[c|d]|e]|f]|g", u"HTML-divtree,"},
               {"<div>a<p>b</p>c</div>d", "a[b|c]|d", u"HTML-divtree,"},
               {"<ul><li>a<li>b</ul>c", "[a|b]|c", u"HTML-divtree,"}});

  const Page page(
      "<div align=right style='color:red'>a<p>b</div>c<div style='page-break-after:always'></div>"
      "<ol type=I><li>d<ul><li>e</ul></ol>");
  EXPECT_EQ(page['a'].Align(), 2);
  EXPECT_EQ(page['b'].AGetColor(attr::CharColor), 0xFFu);
  EXPECT_EQ(page['c'].Align(), 0);
  EXPECT_TRUE(page['d'].IsNewPage());
  EXPECT_EQ(page['d'].GetNumberStyleEle()->Style(), qx_lg_i);
  EXPECT_EQ(page['d'].IndentFirst(), -360);
  EXPECT_EQ(page['e'].IndentLeft(), 720);
  EXPECT_EQ(page['e'].GetNumberStyleEle()->Style(), qx_bullet);
}

TEST(HtmlReader, Characters) {
  const Page page(
      "<b>a<b>b</b><span style=\"font-style:italic;font-family:'X Y'\">c</span></b>"
      "<font size=5>d<font size=9pt>e</font>f</font>g");
  EXPECT_EQ(page.AttrOf('c').StylesOn(), (WrtStyle{afsBold, afsItalic}));
  EXPECT_EQ(page.document->RTFProps()->GetFontName(page.AttrOf('c').Value(attr::CharFont)), u"X Y");
  EXPECT_EQ(page.AttrOf('e').Get(attr::CharFontSize), 900);
  EXPECT_EQ(page.AttrOf('f').Get(attr::CharFontSize), 1800);
  EXPECT_TRUE(page.AttrOf('g').Empty());
  const Page weights("<b style='font-weight:400'>a</b><span style='font-weight:700'>b</span>");
  EXPECT_EQ(weights.AttrOf('a').StylesOn(), WrtStyle{});
  EXPECT_EQ(weights.AttrOf('b').StylesOn(), WrtStyle{afsBold});
}

TEST(HtmlReader, TextIsNeitherLostNorUnseen) {
  ExpectTrees({{"<head><title>t</title><head><body>a</body>", "a"},
               {"<head><title>t</title><font size=2>a</font>b", "ab"},
               {"<head>a", "a"}});
  const Page page(
      "<style>body{background-color:#036;color:#fff} b{color:red}</style><p>a<table><tr><td>b</table><b>d</b>"
      "<strong style='color:lime'>e</strong>f");
  EXPECT_EQ(page.document->state.paper, 0x663300u);
  EXPECT_EQ(page['a'].AGetColor(attr::BGColor), 0x663300u);
  EXPECT_EQ(page['b'].ParentTable()->AGetColor(attr::BGColor), 0x663300u);
  EXPECT_FALSE(Page("<div style='background:url(dark.png);color:#fff'>a")['a'].AHasAttrib(attr::CharColor));
  const Page hero(
      "<style>.h{background:url(http://h/a.png)} .h b,p{color:#fff}</style><div class=h><p>a<b>b</b>"
      "<span style='background:#036;color:#fff'>c</span></div><div style='background:#036'><div "
      "class=h><p>d");
  EXPECT_EQ(hero['a'].AGet(attr::CharColor), 0);
  EXPECT_EQ(hero.AttrOf('b').Value(attr::CharColor), 0);
  EXPECT_NE(hero.AttrOf('c').Value(attr::CharColor), 0);
  EXPECT_EQ(hero['d'].AGetInherited(attr::CharColor), hero.AttrOf('c').Value(attr::CharColor));
  const Page onWhite(
      "<style>body{background:#fff}</style><div style='background:var(--x)'><p style='color:#fff'>a");
  EXPECT_EQ(onWhite['a'].AGet(attr::CharColor), 0);
  const Page link("<table style='color:#fff'><tr bgcolor=white><td>b<a href=u>a</a>");
  EXPECT_EQ(link['a'].GetObjectRef(1)->Style()->AGetColor(attr::CharColor), 0xEE0000u);
  const Page thin(
      "<style>.t{background:rgba(0,0,0,.2)}</style><div class=t>a</div>"
      "<div style='background:#036'><div class=t>b</div></div>");
  EXPECT_EQ(GroundOf(thin['a']), 0xCCCCCCu);
  EXPECT_EQ(GroundOf(thin['b']), 0x663300u);
  const auto colourOf = [&](char16_t c) {
    return page.document->RTFProps()->GetColorTable(page.AttrOf(c).Value(attr::CharColor));
  };
  EXPECT_EQ(colourOf('d'), 0xFFu);
  EXPECT_EQ(colourOf('e'), 0xFF00u);
  EXPECT_FALSE(page.AttrOf('f').Has(attr::CharColor));
}

TEST(HtmlReader, ABodySpeaksForAllThatIsInIt) {
  const Page page(
      "<style>body{margin:1in 30pt;padding:2pt;line-height:24px} body{line-height:1.725}</style>"
      "<body style='text-align:center'><p>a<table><tr><td>b</table><p style='line-height:115%'>c");
  const TQXRTFSectionProps& paper = *page.document->Header();
  EXPECT_EQ(paper.TopMargin(), 1480);
  EXPECT_EQ(paper.LeftMargin(), 640);
  EXPECT_EQ(Page("<body style='margin:0'>a").document->Header()->LeftMargin(), 360);
  EXPECT_EQ(page['a'].AGetInherited(attr::Alignment), kAlignedCentre);
  EXPECT_EQ(LineSpacingOf(page['a']).percent, 150);
  EXPECT_EQ(page['b'].AGetInherited(attr::LineHeight), 150);
  EXPECT_EQ(LineSpacingOf(page['c']).percent, 100);

  const Page withBox(
      "<style>body{line-height:1.725}</style><textbox><style>body{line-height:2.3}</style>a</textbox><p>b");
  EXPECT_EQ(LineSpacingOf(withBox['b']).percent, 150);
}

TEST(HtmlReader, EachSideOfABoxHasItsLine) {
  for (const char* style : {"border-style:solid;border-width:0 0 1px 0",
                            "border-width:0 0 1px;border-style:solid", "border-style:none none solid none"})
    EXPECT_EQ(Page("<div style='" + std::string(style) + "'>a")['a'].AGetDef(attr::BorderFlags, 0),
              QXBorderCodesOf(BLBottom).flag)
        << style;
}

TEST(HtmlReader, LengthsMayCountInTheSizeOfTheText) {
  const Page page(
      "<style>body{font-size:125%} h2{font-size:2em;margin-left:1em} .s{font-size:small;margin-left:2rem}"
      "</style><h2>a</h2><p class=s>b<p>c<span style='font-size:.5em'>d<span style='font-size:200%'>e</span>"
      "</span><div style='font-size:20pt'><p style='font-size:80%;margin-left:2em'>f</div>");
  EXPECT_EQ(page.document->ANSITextAttr()->GetFontSize(), 15);
  const auto look = [&](char16_t c) {
    return std::pair(page[c].AGetInherited(attr::CharFontSize), page[c].AGetInherited(attr::IndentLeft));
  };
  EXPECT_EQ(look('a'), std::pair(std::optional(3000), std::optional(600)));
  EXPECT_EQ(look('b'), std::pair(std::optional(975), std::optional(480)));
  EXPECT_EQ(look('f'), std::pair(std::optional(1600), std::optional(640)));
  EXPECT_EQ(page.AttrOf('d').Get(attr::CharFontSize), 750);
  EXPECT_EQ(page.AttrOf('e').Get(attr::CharFontSize), 1500);
}

TEST(HtmlReader, LinesWithoutAColourHaveThatOfTheText) {
  const Page page(
      "<style>.n{border:solid 1px}</style><div class=n style='color:red'>a</div><p style='border:solid'>b"
      "<div style='color:red;border:solid blue'>c</div><table style='color:lime'><tr><td class=n>d</table>");
  EXPECT_EQ(page['a'].AGetBorderColor(BlTop), 0xFFu);
  EXPECT_EQ(page['b'].AGetBorderColor(BlTop), 0u);
  EXPECT_EQ(page['c'].AGetBorderColor(BlTop), 0xFF0000u);
  EXPECT_EQ(page['d'].AGetBorderColor(BlTop), 0xFF00u);
}

TEST(HtmlReader, TheColourOfALineMayComeFromAnotherRule) {
  for (const char* html : {"<style>.c{border-color:red} .l{border-style:solid;border-width:1px}</style>",
                           "<style>.l{border:1px solid blue} .c{border-color:red}</style>",
                           "<style>.l{border:1px solid transparent} .c{border-color:red}</style>"}) {
    const Page page(html + "<p class='l c'>a<p class=l style='border-color:red'>b"s);
    EXPECT_EQ(page['a'].AGetBorderColor(BlTop), 0xFFu) << html;
    EXPECT_EQ(page['b'].AGetBorderColor(BlTop), 0xFFu) << html;
  }
}

TEST(HtmlReader, RulesHaveTheColourOfTheirBorder) {
  const std::pair<const char*, int> rules[] = {{"<hr>", 0x808080},
                                               {"<hr color=red>", 0xFF},
                                               {"<hr style='border:0;border-top:2px solid blue'>", 0xFF0000},
                                               {"<hr style='border:0;height:1px;background:lime'>", 0xFF00}};
  for (const auto& [html, colour] : rules) EXPECT_EQ(Page(html).Object().IParam(), colour) << html;
}

TEST(HtmlReader, ShortRulesStandInTheMiddleUnlessThePageSaysOtherwise) {
  const std::pair<const char*, int> rules[] = {{"<hr width=100>", 1},
                                               {"<hr style='width:75pt;margin:9pt auto'>", 1},
                                               {"<hr style='width:75pt;margin:9pt 0'>", 0},
                                               {"<hr width=100 align=left>", 0},
                                               {"<hr width=100 align=right>", 2},
                                               {"<hr style='width:75pt;margin:9pt 0 9pt auto'>", 2}};
  for (const auto& [html, halvesBefore] : rules) {
    const Page page(html);
    const int free = page.document->Header()->TextAreaWidth() - 1500;
    EXPECT_EQ(page.Object().Width(), 1500) << html;
    EXPECT_EQ(page.Object().CParam(), free * halvesBefore / 2) << html;
  }
  const Page cell("<table><td>a<hr width=100 align=right></table>");
  EXPECT_TRUE(cell['a'].Next()->GetObjectRef(0)->Has(qxobjPositionAtRight));
}

TEST(HtmlReader, AButtonIsATableOfOneCell) {
  ExpectTrees(
      {{"a <a href=u style='display:inline-block;background:red'>b</a> c", "a <>b</> c"},
       {"a<p><a href=u style='display:inline-block;background:red'>b</a><p>c", "a|[[<>b</>]]|c"},
       {"<style>.b{display:block;border:solid}</style><td><a class=b href=u>a<td>b", "[[<>a</>]]|b"}});
  const Page page(
      "<table><td align=center><a href=u style='display:block;background:red;padding:1pt;border:2pt solid "
      "red'>a");
  EXPECT_EQ(page['a'].ParentTable()->AGet(attr::Box_Align), kBoxCentred);
  EXPECT_EQ(PaddingOf(page['a']), (SideValues{60, 60, 60, 60}));
  EXPECT_EQ(page['a'].ParentRow()->AGet(attr::BoxMinHeight), 340);
  EXPECT_EQ(Page("<p style='color:darkorange'>a")['a'].AGetColor(attr::CharColor), 0x008CFFu);
}

TEST(HtmlReader, ItemsAndQuotationsHoldWhatIsInThem) {
  const Page page(
      "<ul><li>a<ul><li>b</ul>c<li><p>d</p><p>e</p></ul>f<blockquote>g<blockquote>h</blockquote></"
      "blockquote>");
  std::vector<int> indents;
  for (const char16_t c : u"abcdefgh"sv) indents.push_back(page[c].AGetDefInherited(attr::IndentLeft, 0));
  EXPECT_EQ(indents, (std::vector{360, 720, 360, 360, 360, 0, 600, 1200}));
  EXPECT_EQ(page['c'].AGetDefInherited(attr::SpaceBefore, 0), 0);
  ExpectTrees({{"<p>a<b style='display:block'>b</b>c<p><span style='display:block'>d</span>", "a\nb\nc|d"},
               {"<div style='display:flex'><span>a</span><span>b</span>c</div>", "a b c"}});
  const Page code("<ul><li>a<pre><code>b\nc</code></pre></ul>d<p>e</p><code>f</code> g");
  EXPECT_EQ(code['b'].AGetInherited(attr::IndentLeft), code['c'].AGetInherited(attr::IndentLeft));
  EXPECT_EQ(&code['f'], &code['g']);
  const Page indented("<blockquote><h2>a</h2><ul><li>b");
  EXPECT_EQ(indented['a'].AGetInherited(attr::IndentLeft), 600);
  EXPECT_EQ(indented['b'].AGetInherited(attr::IndentLeft), 960);
  const Page reply("<blockquote style='border-left:solid'><div>a<p style='border:none'>b");
  EXPECT_EQ(reply['a'].AGetDef(attr::BorderFlags, 0), QXBorderCodesOf(BlLeft).flag);
  EXPECT_EQ(reply['b'].AGetDef(attr::BorderFlags, 0), 0);

  // The line stays where it is, and the text behind it moves.
  const Page mail(
      "<blockquote style='margin-left:10pt;border-left:1pt solid;padding-left:5pt'><p style='margin:0'>a<ul>"
      "<li>b</ul><div style='margin-left:10pt'>c</div><blockquote style='margin-left:10pt;border:none'>d");
  std::vector<std::pair<int, int>> places;
  for (const char16_t c : u"abcd"sv)
    places.emplace_back(mail[c].AGetDef(attr::IndentLeft, 0), mail[c].AGetDef(attr::PaddingLeft, 0));
  EXPECT_EQ(places, (std::vector<std::pair<int, int>>{{200, 100}, {660, 0}, {200, 300}, {500, 0}}));
}

TEST(HtmlReader, TablesOfMailTemplates) {
  const Page page(
      "<center style='font-size:20pt'><table width=100px style='padding:9pt 0'><tr bgcolor=red valign=top>"
      "<td width=33.3%>a<tr><td style='background:blue'>b</table></center>"
      "<table style='margin:0 auto'><td>c</table><table><td>d</table>");
  EXPECT_EQ(page['a'].ParentTable()->AGet(attr::BoxWidth), 1500);
  EXPECT_EQ(page['a'].AGet(attr::COLWIDTH_PC), 3300);
  EXPECT_EQ(page['a'].AGet(attr::CharFontSize), 2000);
  EXPECT_EQ(page['a'].AGet(attr::VertAlignment), 0);
  EXPECT_EQ(page['a'].ParentRow()->AGetColor(attr::BGColor), 0xFFu);
  EXPECT_EQ(page['b'].AGetColor(attr::BGColor), 0xFF0000u);
  EXPECT_EQ(page['a'].ParentRow()->AGet(attr::PaddingTop), 180);
  EXPECT_EQ(page['b'].ParentTable()->AGet(attr::PaddingTop), 30);
  for (char16_t c : {'a', 'c', 'd'})
    EXPECT_EQ(page[c].ParentTable()->AGetDef(attr::Box_Align, 0), c == 'd' ? 0 : 8);
}

TEST(HtmlReader, Tables) {
  ExpectTrees({{"<table> <tbody><tr><td>a<td><p>b<p>c<tr><th>d</table>e", "[[a|[b|c]]|[d|]]|e"},
               {"<table><tr><td colspan=2 rowspan=2>a<td>b<tr><td>c</table>", "[[a||b]|[||c]]"},
               {"<table><td>a<table><tr><td>b</table></td><td/></table>", "[[a[[[b]]]|]]"},
               {"a<table><caption>b<p>c<tr><td>d</table>e", "a|b|c|[[d]]|e"},
               {"<table><tr><td>a</tr><caption>b</caption><tr><td>c</table>d", "b|[[a]|[c]]|d"},
               {"a<table>b<tr><td>c</td>&lt;<td>d</tr>&nbsp;<tr><td>e</tr><p>f</p>g</table>h",
                "a|b|<|f|g|[[c|d]|[e|]]|h"},
               {"<table><td><table><tr><td>a</tr><img alt=I></table>b</table>", "[[[<I/>|[[a]]|b]]]"},
               {"<tr><td>a</td></tr>b<table></table><td>c", "[[a]]|b|c"},
               {"<div><table><div><tr><td>a</div>b</td></tr></div></table>c</div>", "[[ab]]|c"}});

  const Page page(
      "<table border=1 width=50 style='width:80%' align=center cellpadding=2><tr><td width=30% "
      "height=40 bgcolor=#ff0000>a<td width=100>b<tr><td>c<td valign=top>d</table>");
  const TParagraph& table = *page['a'].ParentTable();
  EXPECT_EQ(table.AGet(attr::BoxWidth_PC), 8000);
  EXPECT_FALSE(table.AHasAttrib(attr::BoxWidth));
  EXPECT_EQ(table.AGet(attr::PaddingAll), 30);
  EXPECT_EQ(table.AGet(attr::Box_Align), 8);
  EXPECT_EQ(page['a'].AGetColor(attr::BGColor), 0xFFu);
  EXPECT_EQ(page['a'].ParentRow()->AGet(attr::BoxMinHeight), 600);
  EXPECT_EQ(page['c'].AGet(attr::COLWIDTH_PC), 3000);
  EXPECT_EQ(page['d'].AGet(attr::COLWIDTH), 1500);
  EXPECT_EQ(page['d'].AGet(attr::BorderFlags), 15);

  const Page framed(
      "<table style='border:1px solid red'><tr style='border-bottom:dotted'><td>a<td>b<tr><td "
      "width=10>c<td>d");
  EXPECT_EQ(framed['a'].AGet(attr::COLWIDTH), 150);
  EXPECT_EQ(framed['a'].AGet(attr::BorderFlags), 1 + 2 + 8);
  EXPECT_EQ(framed['a'].AGet(attr::BorderTypeB), kLineDotted);
  EXPECT_EQ(framed['d'].AGet(attr::BorderFlags), 4 + 8);
  EXPECT_EQ(framed['d'].AGetBorderColor(BlRight), 0xFFu);
}

TEST(HtmlReader, TextKeepsAwayFromTables) {
  const Page page(
      "<p style='margin:0'>a<table style='margin:10pt 0 20pt'><tr><td>b</table><p style='margin:5pt'>c<p>d");
  EXPECT_EQ(page['a'].AGet(attr::SpaceAfter), 200);
  EXPECT_EQ(page['c'].AGet(attr::SpaceBefore), 400);
  EXPECT_EQ(page['d'].AGetDefInherited(attr::SpaceBefore, 0), 150);
  ExpectTrees({{"<table style='margin:9pt'><td>a</table><table><td>b</table>c", "|[[a]]||[[b]]|c"}});
}

TEST(HtmlReader, ABoxAroundBlocksIsATableOfOneCell) {
  ExpectTrees({{"<div style='border:solid'>a</div><div style='border:solid'><p>b<ul><li>c</ul></div>d",
                "a|[[[b|c]]]|d"},
               {"<div style='background:red'><p>a</div><div style='background:red;padding:1pt'><p>b</div>",
                "a|[[[b]]]"},
               {"<p>x<pre style='border:solid'>a\nb</pre>c", "x|[[a[b]]]|c"},
               {"<ul><li><div style='border:solid'><p>a</div></ul><div style='border:solid'><p>b", "a|b"}});
  const Page page(
      "<style>.x{border:1pt solid red;padding:2pt;margin:9pt auto;width:50%;color:blue}</style>"
      "<div class=x><p style='border-bottom:solid'>a<p>b</div><p>c");
  const TParagraph& cell = *page['a'].ParentPar();
  EXPECT_EQ(cell.AGet(attr::BorderFlags), kOuterBorderFlags);
  EXPECT_EQ(PaddingOf(cell), (SideValues{40, 40, 40, 40}));
  EXPECT_EQ(page['a'].ParentTable()->AGet(attr::BoxWidth_PC), 5000);
  EXPECT_EQ(BorderFlagsOf(page['b']), 0);
  EXPECT_EQ(page['b'].AGetColor(attr::CharColor), 0xFF0000u);
  EXPECT_EQ(page['c'].AGet(attr::SpaceBefore), 180);

  // One around text alone is one only with a width.
  const Page narrow(
      "<div style='width:300px;border-top:1px solid'>a</div><div style='border:1px solid'>b</div>"
      "<div style='width:100%;border:1px solid'>c</div><div style='width:50%;background:red'>d</div>");
  ASSERT_TRUE(narrow['a'].ParentTable());
  EXPECT_EQ(narrow['a'].ParentTable()->AGet(attr::BoxWidth), 4500);
  EXPECT_FALSE(narrow['b'].ParentTable() || narrow['c'].ParentTable());
  EXPECT_TRUE(narrow['d'].ParentTable());
  const Page dark("<div style='width:9px;background:navy;color:white;text-align:center'>a</div>");
  EXPECT_EQ(dark['a'].AGetColor(attr::CharColor), 0xFFFFFFu);
  EXPECT_EQ(dark['a'].AGet(attr::Alignment), kAlignedCentre);
}

// As in a browser, where the wider of two margins that meet counts for both.
TEST(HtmlReader, RoomBetweenBlocks) {
  const Page page(
      "<p style='margin:10pt'>a<p style='margin:5pt'>b<p style='margin:20pt'>c<div style='margin:30pt 0'>"
      "<p>d</div><ul style='color:red'><li>e<li>f</ul>g<pre style='margin:9pt'>h\ni</pre>j");
  std::vector<int> rooms;
  const TParagraph* above = nullptr;
  for (const char16_t c : u"abcdefghij"sv) {
    const TParagraph& par = page[c];
    rooms.push_back(AGetDefInherited(above, attr::SpaceAfter, 0) +
                    par.AGetDefInherited(attr::SpaceBefore, 0));
    above = &par;
  }
  EXPECT_EQ(rooms, (std::vector{200, 200, 400, 600, 600, 0, 150, 180, 0, 180}));
  EXPECT_EQ(page['e'].AGetColor(attr::CharColor), 0xFFu);

  const Page padded(
      "<div style='padding:10pt 20pt 30pt'><div "
      "style='padding:5pt'><table><tr><td>a</table></div><p>b</div><p>c"
      "<h1>d</h1>e<h2 style='margin:0'>f</h2>g<div style='padding:9pt'>h</div>");
  EXPECT_EQ(padded['a'].ParentTable()->AGet(attr::BoxMarginLeft), 500);
  EXPECT_EQ(padded['b'].AGet(attr::IndentRight), 400);
  EXPECT_EQ(padded['c'].AGet(attr::SpaceBefore), 600);
  EXPECT_EQ(padded['e'].AGet(attr::SpaceBefore), 150);
  EXPECT_FALSE(padded['g'].AHasAttrib(attr::SpaceBefore));
  EXPECT_EQ(padded['h'].AGet(attr::PaddingLeft), 180);

  const Page mixed("<div>a</div><p>b<table><td>c<p>d</table><p></p>e<ul><li><p>f<p>g</ul>");
  for (const char16_t c : u"bde"sv) EXPECT_EQ(mixed[c].AGet(attr::SpaceBefore), 150) << char(c);
  EXPECT_EQ(AGetDefInherited(&mixed['f'], attr::CharFontSize, 0), 900);
  EXPECT_EQ(AGetDefInherited(&mixed['g'], attr::CharFontSize, 0), 900);
  ExpectTrees({{"<table><td>a</table><p></p><table><td>b</table>", "[[a]]||[[b]]"}});
}

TEST(HtmlReader, RepairsAreReported) {
  auto document = EmptyDocument();
  std::string messages;
  document->OnStatus = [&](auto&, int code, std::u16string_view text, uint32_t) {
    if (code == 20) messages += ToUtf8(text) + '|';
  };
  TMemoryStream html("<table><td>a</table>");
  document->LoadFromStream(html, u"HTML");
  EXPECT_EQ(messages, "Wrong Table closings|</tr> is missing|");
}

TEST(HtmlReader, Objects) {
  const Page link("<a href='http://h/?a=%26&amp;b' title=T target=_top><div>a</div></a>b");
  EXPECT_EQ(PrintBody(*link.document), "<T>a</T>|b");
  EXPECT_EQ(link.Object().Source(), u"http://h/?a=%26&b");
  EXPECT_EQ(link.Object().GetExtraProp(u"target"), u"_top");

  const Page contents("<a HREF='#%78'>a</a><h2 id=x>b</h2><p id=y>c");
  EXPECT_EQ(contents['b'].GetObjectRef(0)->ObjType(), qxobjBookmark);
  EXPECT_EQ(contents['b'].GetObjectRef(0)->Name(), u"x");
  EXPECT_FALSE(contents['c'].HasObjects());

  const Page field("<textobj name=DATE source='\\@ &#34;d&#34;'>1 &amp; 2</textobj><pagenr>");
  EXPECT_EQ(field.Object().Source(), u"\\@ \"d\"");
  EXPECT_EQ(field.Object().Params(), u"1 & 2");
  EXPECT_EQ(field.Object(1).Name(), u"PAGE");

  const Page boxes(
      "a<textbox name=A><textcode><table><td></textcode>b<textbox name=B>c</textbox>d</textbox>e");
  EXPECT_EQ(PrintBody(*boxes.document), "a<A/>e");
  EXPECT_EQ(PrintBlock(*boxes.document->FindAnyName(u"A")), "b<B/>d");

  const Page section("a<section style='width:5in;margin-left:1in'/>b");
  EXPECT_TRUE(section['b'].IsNewPage());
  EXPECT_EQ(section['b'].CurrentSection()->PageWidth(), 7200);
}

TEST(HtmlReader, OnlyAPictureThatStandsAloneIsCentredByItself) {
  for (const auto& [html, centred] : {std::pair("<p><img align=center>", true),
                                      {"<p><a href=u><img align=center></a><p>b", true},
                                      {"<p>a <img align=center> b", false},
                                      {"<p><img align=center><br>b", false},
                                      {"<table><td><img align=center></table>", false}}) {
    const Page page(html);
    TParagraph* par = page.document->FirstBodyPar();
    while (par->CharCount() == 0) par = par->Next();
    EXPECT_EQ(par->AGet(attr::Alignment) == kAlignedCentre, centred) << html;
  }
}

TEST(HtmlReader, ImageSizes) {
  // Two pixels wide and one high.
  const std::string gif = " src='data:image/gif;base64, R0lGODlhAgABAIAAAAAAAP///ywAAAAAAgABAAACAkQKADs='>";
  for (const auto& [html, size] : std::initializer_list<std::pair<std::string, TQXSize>>{
           {"<img" + gif, {30, 15}},
           {"<img width=100 style='height:auto'" + gif, {1500, 750}},
           {"<img height=1 style='height:1in'" + gif, {2880, 1440}},
           {"<img width=50%" + gif, {5760, 2880}},
           {"<style>img{height:1px}</style><img width=500 height=9" + gif, {7500, 15}},
           {"<style>img{height:1px}</style><img width=9 style='height:auto'" + gif, {135, 68}},
           {"<style>img{height:1px!important}</style><img style='height:9px'" + gif, {30, 15}},
           {"<style>img{max-width:100%;height:auto}</style><img width=9999 height=9" + gif, {11520, 5760}},
           {"<style>img{max-width:100%;height:auto}</style><img width=40 height=10 src=missing>", {600, 150}},
           {"<img style='width:50%' height=9" + gif, {5760, 135}},
           {"<img height=40 style='max-width:20px;max-height:30px'" + gif, {300, 450}},
           {"<img src=missing>", {180, 180}},
           {"<img width=600 height=auto src='data:image/png;base64,AAAA'>", {9000, 180}},
           {"<img src='data:IMAGE/jpg;charset=x;base64, R0lGODlhAgABAIAAAAAAAP///ywAAAAAAgABAAACAkQKADs='>",
            {30, 15}}}) {
    const Page page(html);
    EXPECT_EQ((TQXSize{page.Object().Width(), page.Object().Height()}), size) << html;
  }
}

TEST(HtmlReader, TagsInAnyOrderMakeASoundDocument) {
  constexpr std::string_view kTags[] = {"table",
                                        "table",
                                        "caption",
                                        "tr",
                                        "td",
                                        "div",
                                        "p",
                                        "li",
                                        "ul",
                                        "nav",
                                        "a",
                                        "b",
                                        "textbox",
                                        "h1",
                                        "pre",
                                        "blockquote",
                                        "a style=display:block;background:red"};
  std::minstd_rand random;
  for (int round = 0; round < 400; ++round) {
    std::string html;
    for (int i = 0; i < 60; ++i) {
      html += random() % 2 ? "<" : "</";
      html.append(kTags[random() % std::size(kTags)]) += random() % 3 ? ">" : ">a";
    }
    ASSERT_EQ(CheckDocument(*Page(html, round % 2 ? u"HTML" : u"HTML-divtree,").document), "") << html;
  }
}

TEST(HtmlReader, WhatAnElementSaysIsHiddenIsHiddenText) {
  // In capitals what is hidden.
  for (const char* html :
       {"<p hidden>A</p><p hidden class=y>b</p><template>B</template>c",
        "<p hidden>A<hr>b",
        "<p hidden>A<form>b",
        "<div style='display:none'>A<p>B</p></div>c",
        "<p>a <span style=display:none> B </span> c</p>",
        "<p style=display:none>A</p><p>b",
        "<p><span style=display:none>A</span></p>b",
        "<table style=display:none><tr><td>A<td>B</table>c",
        "<table><tr><td>a<tr style=display:none><td>B<td>C<tr><td>d</table>",
        "<table><td>a<td style=display:none>B<td>c</table>",
        "<table><td><div style=display:none>A<table><td>B</table></div>c</table>",
        "<ul><li>a<li style=display:none>B<li>c</ul>",
        "<div style=display:none><p style='display:block'>A</p></div><div class=x>b</div>",
        "<p class=y style='display:none'>a<p class=y style='display:none!important'>B",
        "<p>a<embed style=display:none>b<wbr style='display:none'>c",
        "<div style='DISPLAY: none'>A</div>b",
        "<p style=display:none>A</p><p><font>b</font> c <b>d</b> e",
        "<p><b style=display:none>A<i>B</i></b> <i>c</i> d",
        "<table><tbody style=display:none><tr><td>A<tbody><tr><td>b</table>",
        "<p style=display:none>A<table><tr><td>b</table>",
        "<p style=display:none>A<blockquote>b</blockquote>",
        "<table><tr><td>a<tfoot style=display:none><tr><td>B<tr><td>C</table>",
        "<table><tbody style=display:none><tr><td>A<table><tbody><tr><td>B</table><tr><td>C</table>d"}) {
    const Page page("<style>.x{display:none} .y{display:block!important}</style>"s + html);
    for (const TParagraph* par = page.document->FirstBodyPar(); par; par = par->Next())
      for (const char16_t c : par->CharItem())
        if (c > u' ') {
          EXPECT_EQ(page.AttrOf(c).StylesOn().Has(afsHidden), c < u'a') << html;
          EXPECT_FALSE(c >= u'a' && par->Has(paprHidden)) << html;
        }
  }
  EXPECT_EQ(Page("<p>a <svg style='display:none'></svg>b")['b'].CharItem(), u"a b");
  const Page box("<p><textobj name=FORMCHECKBOX style='display:none'></textobj>a");
  EXPECT_FALSE(
      box.document->RTFProps()->Attributes().GetCharAttr(box['a'].CharAttr(0)).StylesOn().Has(afsHidden));
  const Page row("<table border=1><td>a<td style=display:none>B<td>c</table>");
  EXPECT_EQ(row['a'].ParentRow()->ChildrenCount(), 2);
  const Page alert("<p>a</p><ul><li style='display:none;background:red;border:1px solid'>B</ul>");
  EXPECT_TRUE(alert['B'].Has(paprHidden));
  EXPECT_TRUE(GroundOf(alert['B']) == kNoColour && !alert['B'].AHasAttrib(attr::BorderFlags));
}

TEST(HtmlReader, WritingRunsToTheLeftWhereThePageSaysSo) {
  const Page page(
      "<html dir=rtl><p>a<p dir=ltr>b<p style='text-align:left'>c<p style='text-align:left'>\u05D0"
      "<div style='direction:ltr'><p>d</div><table><tr><td>e</table>");
  for (const auto& [c, runsToLeft] :
       {std::pair(u'a', true), {u'b', false}, {u'c', false}, {u'\u05D0', true}, {u'd', false}, {u'e', true}})
    EXPECT_EQ(page[c].Has(paprRightToLeft), runsToLeft) << int{c};
}

TEST(HtmlReader, WhatHoldsNoTextIsSeen) {
  ExpectTrees({{"<ol><li><table><td>a</table><li><li>b</ol>", "|[[a]]||b"},
               {"<div style='border-top:1px solid'></div><p style='border-top:1px solid'></p>b", "||b"},
               {"<a href=http://h/>a</a>b", "<>a</>b"}});
  const Page page(
      "<div style='border-top:1px solid'></div><div style='border:1px solid;height:60px'></div>b");
  const TParagraph& line = *page.document->FirstBodyPar();
  EXPECT_FALSE(line.Hidden());
  EXPECT_EQ(line.NextPar()->ChildPar()->AGet(attr::BoxMinHeight), 900);
  const Page card("<div style='border:1px solid'><div style='padding:20px'><p>a</div></div>");
  EXPECT_EQ(card['a'].ParentPar()->AGet(attr::PaddingBottom), 300);
  const Page items("<ul><li><p style='margin:0 0 0 10px'>a</p><li><div style='background:#036'>b</div></ul>");
  EXPECT_EQ(items['a'].AGet(attr::IndentLeft), 510);
  EXPECT_EQ(GroundOf(items['b']), 0x663300u);
}

TEST(HtmlReader, WhatIsInsertedKeepsItsLookToItself) {
  auto document = LoadBytes("<style>.x{color:red}</style><p class=x>a", u"HTML");
  document->Cursor()->SetPlace({document->FirstBodyPar(), 1});
  TMemoryStream html(
      "<style>.x{color:lime}</style><body style='font-size:20pt;color:blue'><p>b<p>d<p class=x>c");
  document->LoadFromStream(
      html, {.formatName = u"HTML", .insertText = true, .loadOptions = {loDontOverwriteExistingStyles}});
  const auto colourOf = [&](std::u16string_view text) {
    return document->FindParWithText(text)->GiverOf({attr::CharColor})->AGetColor(attr::CharColor);
  };
  EXPECT_EQ(colourOf(u"a"), 0xFFu);
  EXPECT_EQ(colourOf(u"d"), 0xFF0000u);
  EXPECT_EQ(colourOf(u"c"), 0xFF00u);
  EXPECT_EQ(document->FindParWithText(u"d")->AGetInherited(attr::CharFontSize), 2000);
}

TEST(HtmlReader, PercentagesOfPicturesCountTheRoomInTheirColumn) {
  for (const auto& [html, width] :
       {std::pair("<table width=300><td width=200><img style='width:50%' width=300></table>", 1500),
        {"<table width=300><td><img width=100%><td>a</table>", 180},
        {"<table width=300><td><img width=100%><td>&nbsp;</table>", 4500},
        {"<div style='max-width:300px'><table><td width=50%><img width=100%></table></div>", 2250}}) {
    const Page page(html);
    const TParagraph* par = page.document->FirstBodyPar();
    while (!par->IsCell()) par = par->ChildPar();
    EXPECT_EQ(par->GetObjectRef(0)->Width(), width) << html;
  }
}

TEST(HtmlReader, AlignsTheTextInTablesAsBrowsersDo) {
  constexpr std::pair<const char*, int> kCases[] = {
      {"<!DOCTYPE html><div style='text-align:right'><table><tr><td>a</table></div>", kAlignedRight},
      {"<!DOCTYPE html><div align=right><table><tr><td>a</table></div>", kAlignedLeft},
      {"<!DOCTYPE html><table><tr align=right><td><table><tr><td>a</table></table>", kAlignedLeft},
      {"<div style='text-align:right'><table><tr><td>a</table></div>", kAlignedLeft},
      {"<!DOCTYPE HTML PUBLIC '-//W3C//DTD HTML 4.0 Transitional//EN'><div style='text-align:right'><table>"
       "<tr><td>a</table></div>",
       kAlignedLeft}};
  for (const auto& [html, alignment] : kCases)
    EXPECT_EQ(Page(html)['a'].AGetDefInherited(attr::Alignment, kAlignedLeft), alignment) << html;
}

TEST(HtmlReader, TablesStandWhereMarginsAndTheElementAroundThemSay) {
  const std::pair<const char*, int> cases[] = {
      {"<table style='margin-left:auto;margin-right:auto'><td>a</table>", kBoxCentred},
      {"<table style='margin:0 0 0 auto'><td>a</table>", kBoxRight},
      {"<table><td align=right><table><td>a</table></table>", kBoxRight},
      {"<div align=right><table><td>a</table></div>", kBoxRight},
      {"<center><div align=left><table><td>a</table></div></center>", 0},
      {"<style>.x{margin:auto}</style><table class=x style='margin:0'><td>a</table>", 0},
      {"<style>.x{width:50%;border:solid;margin:auto}</style><div class=x>a</div>", kBoxCentred}};
  for (const auto& [html, place] : cases)
    EXPECT_EQ(Page(html)['a'].ParentTable()->AGetDef(attr::Box_Align, 0), place) << html;
}

TEST(HtmlReader, ListsHaveTheMarksThatTheirStyleNames) {
  const Page page(
      "<ul style='list-style:none'><li>a</ul><ul style='list-style:none;padding:0'><li>b</ul>"
      "<ol style='list-style-type:lower-alpha'><li>c</ol><ul style='list-style-type:disc'><li>d</ul>"
      "<ol><li>e</ol><ul style='list-style-type:decimal'><li>f</ul>"
      "<ol><li>g<li style='list-style:none'>h<li>i</ol><ol style='list-style:square'><li>j</ol>");
  EXPECT_FALSE(page['a'].IsNumbered() || page['b'].IsNumbered());
  EXPECT_EQ(page['a'].AGet(attr::IndentLeft), 360);
  EXPECT_EQ(page['b'].AGetDef(attr::IndentLeft, 0), 0);
  EXPECT_EQ(page['c'].GetNumberStyle()->AGet(attr::NumberMode), NumberModeOf(qx_a));
  EXPECT_EQ(page['d'].GetNumberStyle()->AGet(attr::NumberMode), NumberModeOf(qx_bullet));
  EXPECT_EQ(page['f'].AGet(attr::NumberStart), 1);  // it does not go on counting
  EXPECT_FALSE(page['h'].IsNumbered());
  EXPECT_EQ(page['i'].AGet(attr::NumberStart), 3);
  EXPECT_EQ(page['j'].GetNumberStyle()->AGet(attr::NumberMode), NumberModeOf(qx_bullet));
}

TEST(HtmlReader, ItemsHaveTheSignsThatBrowsersShow) {
  for (const auto& [html, mark] : std::initializer_list<std::pair<std::string_view, std::string_view>>{
           {"<ol><li>a<li style=\"list-style-type:'4.2 '\">x", "4.2"},
           {"<ol type=a><li style=\"list-style-type:'(a) '\">x", "(a)"},
           {"<ul style=\"list-style-type:'- '\"><li>x", "-"},
           {"<ol style='list-style:upper-latin'><li>x", "A)"},
           {"<ol><li style='list-style-type:lower-roman'>x", "i)"},
           // Word processors on the web write them before the text.
           {"<style>ol.a{list-style-type:none} .a>li:before{content:'' counter(b,lower-latin) '. '}</style>"
            "<ol class=a><li>x",
            "a."},
           {"<style>li{display:block} li:before{content:counters(n,'.') ')'}</style><ol><li>a<ol><li>x",
            "1.1)"},
           {"<style>ul{list-style:none} li::before{content:'+'}</style><ul><li>x", "+"},
           {"<style>ul{list-style:none} li:before{content:' '}</style><ul><li>x", ""}}) {
    const Page page(html);
    TParagraph& item = page[u'x'];
    item.SetNumber(item.AGetDef(attr::NumberStart, 2));
    EXPECT_EQ(ToUtf8(item.GetNumberText().text), mark) << html;
  }
}

// Slow, because only this depth shows a recursion or a cost that grows by the square.
TEST(HtmlReader, DepthAndSpansHaveLimits) {
  for (const char16_t* format : {u"HTML", u"HTML-divtree,"}) {
    for (const char* opening :
         {"<table><tr><td>", "<div>", "<ul><li>", "<blockquote>", "<textbox>", "<table><caption>"}) {
      const Page page(Repeated(opening, 20'000) + "a" + Repeated("</x>", 20'000), format);
      EXPECT_NE(page.document->FindParWithText(u"a"), nullptr) << opening;
    }
  }
  const Page spans("<table>" + Repeated("<tr><td colspan=2147483647 rowspan=2147483647>a", 5'000));
  EXPECT_EQ(spans['a'].ParentRow()->ChildrenCount(), 100);
  int paragraphs = 0;
  for (TParagraph* par = spans.document->FirstBodyPar(); par; par = par->Next()) ++paragraphs;
  EXPECT_LT(paragraphs, 100'000);
}

}  // namespace
}  // namespace vexa
