/*
 * Reads small pages with tables and compares the paragraphs, rows and cells that come out, their
 * sizes, lines, grounds and places. Shape is checked through a printed tree, in which the outer
 * brackets hold a table, the next ones its rows, and a bar parts neighbours; a cell with several
 * paragraphs has brackets of its own. For attributes a test finds a cell by its letter and climbs
 * from there to the row or table. Lengths are twips, 15 to a pixel and 20 to a point. The tests
 * share no document, and the last one also saves, lays out and paints.
 */
#include <gtest/gtest.h>

#include <array>
#include <string>
#include <utility>

#include "formats/html/pages.h"
#include "support/engines.h"
#include "support/painting.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

// Old pages draw the lines of a table by its colour, which shows between the cells.
TEST(HtmlTables, RoomBetweenColouredCellsIsSeen) {
  // Gives the colour of the lines of the second cell, or kNoColour without lines. The row is
  // white, so the colour of the table can be seen only in the room between the cells.
  const auto lines = [](const std::string& table, const std::string& cell = "") {
    const Page page("<table " + table + "><tr bgcolor=white><td " + cell + ">a<td>b</table>");
    const TParagraph& b = page['b'];
    return BorderFlagsOf(b) == 0 ? kNoColour : b.AGetColor(attr::BorderColor);
  };
  EXPECT_EQ(lines("bgcolor=red cellspacing=1"), 0xFFu);
  EXPECT_EQ(lines("style='background:red;border-spacing:4px'"), 0xFFu);
  // Lines need both a coloured table and room. Collapsed borders take the room away even though
  // cellspacing is 1, and a border on one cell keeps the table's colour from being drawn on its
  // neighbour.
  EXPECT_EQ(lines("bgcolor=red cellspacing=1 style='border-collapse:collapse'"), kNoColour);
  EXPECT_EQ(lines("bgcolor=red cellspacing=0"), kNoColour);
  EXPECT_EQ(lines("cellspacing=1"), kNoColour);
  EXPECT_EQ(lines("bgcolor=red cellspacing=1", "style='border:1px solid'"), kNoColour);
  // The lines of the first cell would cover a text that had none of its own.
  EXPECT_NE(BorderFlagsOf(Page("<table cellspacing=5><td bgcolor=red>a<td>b</table>")['b']), 0);
}

TEST(HtmlTables, AButtonIsATableOfOneCell) {
  // Within a line of text the link stays a link; alone in its paragraph, or as a block with a
  // border, it becomes a table. In the third page the brackets are those of the button: the td
  // tags stand outside a table and a row and make none.
  ExpectTrees(
      {{"a <a href=u style='display:inline-block;background:red'>b</a> c", "a <>b</> c"},
       {"a<p><a href=u style='display:inline-block;background:red'>b</a><p>c", "a|[[<>b</>]]|c"},
       {"<style>.b{display:block;border:solid}</style><td><a class=b href=u>a<td>b", "[[<>a</>]]|b"}});
  const Page page(
      "<table><td align=center><a href=u style='display:block;background:red;padding:1pt;border:2pt solid "
      "red'>a");
  // The table found here is the button inside the cell, and the alignment of that cell places it.
  EXPECT_EQ(page['a'].ParentTable()->AGet(attr::Box_Align), kBoxCentred);
  // Padding and border are added up: 1 point is 20 and 2 points are 40, so 60 at every side.
  EXPECT_EQ(PaddingOf(page['a']), (SideValues{60, 60, 60, 60}));
  EXPECT_EQ(page['a'].ParentRow()->AGet(attr::BoxMinHeight), 340);
  // Saved again, it keeps its size.
  for (const char* mail :
       {"<table cellpadding=0><td bgcolor=red><a href=u style='padding:5pt'>a</a></td>",
        "<style>.b{padding:5pt}</style><table cellpadding=0><td bgcolor=red><a href=u class=b>a</a></td>",
        "<style>.b{padding:5pt;background:red;display:block}</style><a href=u class=b>a"}) {
    // The second page reads what the first one wrote as HTML, so it must be declared after it.
    const Page button(mail), again(button.document->AsANSIString(u"HTML"));
    // Checked against a number first, as a padding lost in both readings would pass the comparison
    // below. 5 points are 100, in spite of cellpadding=0.
    EXPECT_EQ(PaddingOf(button['a'])[BlLeft], 100) << mail;
    EXPECT_EQ(PaddingOf(again['a']), PaddingOf(button['a'])) << mail;
  }
  // The name means FF8C00, here with its bytes the other way round.
  EXPECT_EQ(Page("<p style='color:darkorange'>a")['a'].AGetColor(attr::CharColor), 0x008CFFu);
}

// Sizes, alignment and grounds are given at many levels here, and each has to arrive where the
// document keeps it: the width at the table, the red ground at the row, the blue one at its cell.
TEST(HtmlTables, TablesOfMailTemplates) {
  const Page page(
      "<center style='font-size:20pt'><table width=100px style='padding:9pt 0'><tr bgcolor=red valign=top>"
      "<td width=33.3%>a<tr><td style='background:blue'>b</table></center>"
      "<table style='margin:0 auto'><td>c</table><table><td>d</table>");
  EXPECT_EQ(page['a'].ParentTable()->AGet(attr::BoxWidth), 1500);
  // The fraction of a percent is dropped: 33.3% becomes 33, held as 3300.
  EXPECT_EQ(page['a'].AGet(attr::COLWIDTH_PC), 3300);
  EXPECT_EQ(page['a'].AGet(attr::CharFontSize), 2000);
  EXPECT_EQ(page['a'].AGet(attr::VertAlignment), 0);
  EXPECT_EQ(page['a'].ParentRow()->AGetColor(attr::BGColor), 0xFFu);
  EXPECT_EQ(page['b'].AGetColor(attr::BGColor), 0xFF0000u);
  // The first table is centred by the element around it, the second by its margins. The third,
  // without either, shows that neither lasts beyond its own element.
  for (char16_t c : {'a', 'c', 'd'})
    EXPECT_EQ(page[c].ParentTable()->AGetDef(attr::Box_Align, 0), c == 'd' ? 0 : 8);
}

// Mails draw lines with cells that hold a blank.
TEST(HtmlTables, ACellWithoutWordsMayBeLowerThanLetters) {
  // A blank cell with a tiny font or line gets -20, while the same 2px with a letter give 30, that
  // is 2 times 15. The sign tells a line that may be lower than its text from an ordinary one.
  // 20px are high enough to stay 300 even without words.
  const std::pair<std::string_view, std::optional<int>> cells[] = {
      {"style='font-size:0;line-height:0'>&nbsp;", -20},  {"style='font-size:0'>", -20},
      {"style='height:2px;line-height:2px'>&nbsp;", -20}, {"style='line-height:20px'>&nbsp;", 300},
      {"style='line-height:normal'>&nbsp;", 0},           {"style='line-height:2px'>a", 30}};
  for (const auto& [cell, line] : cells) {
    // Each text starts inside the td tag and closes it itself, so nothing may be put between the
    // two.
    const Page page("<table><tr><td " + std::string(cell) + "</table>");
    // These cells have no letter to search for, so the way goes down from the table over its row
    // to the cell.
    EXPECT_EQ(page.document->FirstBodyPar()->ChildPar()->ChildPar()->AGet(attr::SpaceBetween), line) << cell;
  }
}

// The table's 10 and 20 points, 200 and 400 twips, go to the cells at its edge and are added to
// their own padding. The first cell gets 400 + 20 at the left and 200 + 20 at the top, but the
// plain 20 at its inner sides. The last one spans two columns and so reaches the right edge: 400 +
// 30.
TEST(HtmlTables, ThePaddingOfATableLiesAroundItsCells) {
  const Page page(
      "<table style='padding:10pt 20pt'><tr><td style='padding:1pt'>a<td>b<td>c<tr><td>d<td "
      "colspan=2>e</table>");
  // At the left, right, top and bottom. Without a word of it, a cell has 30.
  const std::pair<char16_t, std::array<int, 4>> cells[] = {{'a', {420, 20, 220, 20}},
                                                           {'b', {30, 30, 230, 30}},
                                                           {'c', {30, 430, 230, 30}},
                                                           {'d', {430, 30, 30, 230}},
                                                           {'e', {30, 430, 30, 230}}};
  // Counts on the four padding attributes following one another in the order left, right, top,
  // bottom, which is also that of the numbers above.
  for (const auto& [cell, paddings] : cells)
    for (int side = 0; side < 4; ++side)
      EXPECT_EQ(PaddingOfCell(page[cell], attr::PaddingLeft + side), paddings[side]) << char(cell) << side;
}

// Without a doctype the size and bold of tags around a table stop at it, as old pages expect,
// while the font name goes through. With the doctype all three reach the cells. Behind the table
// the tags are still open, so c has their colour.
TEST(HtmlTables, TagsForCharactersHoldInATable) {
  const std::string_view html = "<font face=Courier size=5 color=red><b><table><td>a<tr><td>b</table>c";
  for (const bool isOfStandards : {false, true}) {
    const Page page((isOfStandards ? "<!DOCTYPE html>" : "") + std::string(html));
    const TParagraph& cell = page['b'];
    EXPECT_EQ(cell.AGetFontName(), u"Courier");
    EXPECT_EQ(cell.AGetInherited(attr::CharFontSize).has_value(), isOfStandards);
    EXPECT_EQ(cell.AGetInherited(attr::CharStyleON).has_value(), isOfStandards);
    EXPECT_TRUE(page.AttrOf('c').Has(attr::CharColor));
  }
  // The font tag was opened before the paragraph and reaches the cell. The b tag was opened inside
  // it and does not, even with the doctype.
  const Page inPar("<!DOCTYPE html><font face=Courier><p><b>a<table><tr><td>b</table>");
  EXPECT_EQ(inPar['b'].AGetFontName(), u"Courier");
  EXPECT_FALSE(inPar['b'].AGetInherited(attr::CharStyleON));
}

// The rule may stand at the row, the cell or a block in the cell. From the row it reaches a and c;
// the own words of b and d cancel it. In the last cell f has it from its div, and g, behind that
// div, does not.
TEST(HtmlTables, ARuleKeepsTheTextOfACellInOneLine) {
  const Page page(
      "<!DOCTYPE html><style>.n{white-space:nowrap}</style><table><tr class=n><td>a<td style='white-space:"
      "normal'>b<td><p>c<p style='white-space:pre-line'>d<tr><td class=n>e<td><div class=n>f</div>g</table>");
  std::string inOneLine;
  // A view without the closing zero that a plain literal would add; that character is not in the
  // page and the search for it would throw.
  for (const char c : "abcdefg"sv)
    if (page[c].AGetDef(attr::NoWrap, 0) != 0) inOneLine += c;
  EXPECT_EQ(inOneLine, "acef");
  // Not merely missing: d holds an explicit 0, which is what sets it free from its row.
  EXPECT_EQ(page['d'].AGet(attr::NoWrap), 0);
}

// Broken nesting must not lose text. What stands in a table but in no cell, such as loose words, a
// caption or a picture, moves in front of it in its order; a blank there vanishes. A footer goes
// to the end wherever it was written, and its rowspan=2 does not reach into the rows of the body.
TEST(HtmlTables, Tables) {
  // Places covered by a span stay as empty cells, so the rows keep equal length: a cell of 2 by 2
  // gives "a||b" and "||c". A span that is too wide is cut to the columns in use, so 100 and 9
  // both come down to the two of that table.
  ExpectTrees({{"<table> <tbody><tr><td>a<td><p>b<p>c<tr><th>d</table>e", "[[a|[b|c]]|[d|]]|e"},
               {"<table><tr><td colspan=2 rowspan=2>a<td>b<tr><td>c</table>", "[[a||b]|[||c]]"},
               {"<table><tr><td colspan='100%'>a<tr><td>b<td>c<tr><td>d<td colspan=9>e</table>",
                "[[a|]|[b|c]|[d|e]]"},
               {"<table><td>a<table><tr><td>b</table></td><td/></table>", "[[a[[[b]]]|]]"},
               {"a<table><caption>b<p>c<tr><td>d</table>e", "a|b|c|[[d]]|e"},
               {"<table><tr><td>a</tr><caption>b</caption><tr><td>c</table>d", "b|[[a]|[c]]|d"},
               {"a<table>b<tr><td>c</td>&lt;<td>d</tr>&nbsp;<tr><td>e</tr><p>f</p>g</table>h",
                "a|b|<|f|g|[[c|d]|[e|]]|h"},
               {"<table><td><table><tr><td>a</tr><img alt=I></table>b</table>", "[[[<I/>|[[a]]|b]]]"},
               {"<tr><td>a</td></tr>b<table></table><td>c", "[[a]]|b|c"},
               {"<div><table><div><tr><td>a</div>b</td></tr></div></table>c</div>", "[[ab]]|c"},
               {"<table><thead><tr><td>a<tfoot><tr><td rowspan=2>b<tbody><tr><td>c<tr><td>d</table>",
                "[[a]|[c]|[d]|[b]]"},
               {"<table><tfoot><tr><td>a</tfoot><tr><td>b</table>", "[[b]|[a]]"}});

  const Page page(
      "<table border=1 width=50 style='width:80%' align=center cellpadding=2><tr><td width=30% "
      "height=40 bgcolor=#ff0000>a<td width=100>b<tr><td>c<td valign=top>d</table>");
  const TParagraph& table = *page['a'].ParentTable();
  // The style beats the attribute of 50 pixels. Only one of the two kinds of width may remain, or
  // the table would have both 80% and a fixed size.
  EXPECT_EQ(table.AGet(attr::BoxWidth_PC), 8000);
  EXPECT_FALSE(table.AHasAttrib(attr::BoxWidth));
  EXPECT_EQ(table.AGet(attr::PaddingAll), 30);
  EXPECT_EQ(table.AGet(attr::Box_Align), 8);
  EXPECT_EQ(page['a'].AGetColor(attr::BGColor), 0xFFu);
  // A height given to a cell is kept by its row: 40 pixels are 600.
  EXPECT_EQ(page['a'].ParentRow()->AGet(attr::BoxMinHeight), 600);
  // A width holds for the whole column, so c and d, which have none, get those of the cells above
  // them.
  EXPECT_EQ(page['c'].AGet(attr::COLWIDTH_PC), 3000);
  EXPECT_EQ(page['d'].AGet(attr::COLWIDTH), 1500);
  EXPECT_EQ(page['d'].AGet(attr::BorderFlags), 15);

  const Page framed(
      "<table style='border:1px solid red'><tr style='border-bottom:dotted'><td>a<td>b<tr><td "
      "width=10>c<td>d");
  // It works upwards as well: the 10 pixels of c, 150 twips, reach a in the row above.
  EXPECT_EQ(framed['a'].AGet(attr::COLWIDTH), 150);
  // The frame of the table is drawn by the cells at its edge, here left and top with 1 + 2. The 8
  // is the dotted bottom line of the row. At the other corner d draws right and bottom, 4 + 8, in
  // the red of the table.
  EXPECT_EQ(framed['a'].AGet(attr::BorderFlags), 1 + 2 + 8);
  EXPECT_EQ(framed['a'].AGet(attr::BorderTypeB), kLineDotted);
  EXPECT_EQ(framed['d'].AGet(attr::BorderFlags), 4 + 8);
  EXPECT_EQ(framed['d'].AGetBorderColor(BlRight), 0xFFu);
}

// Margins of a table are handed to the text beside it. Its 10 points above become 200 behind a; of
// its 20 points below and the 5 of c the larger counts, 400, not the sum.
TEST(HtmlTables, TextKeepsAwayFromTables) {
  const Page page(
      "<p style='margin:0'>a<table style='margin:10pt 0 20pt'><tr><td>b</table><p style='margin:5pt'>c<p>d");
  EXPECT_EQ(page['a'].AGet(attr::SpaceAfter), 200);
  EXPECT_EQ(page['c'].AGet(attr::SpaceBefore), 400);
  EXPECT_EQ(page['d'].AGetDefInherited(attr::SpaceBefore, 0), 150);
  // Where no text stands before a table or between two, an empty paragraph is put there. These are
  // the blanks in front of the first bar and between the tables.
  ExpectTrees({{"<table style='margin:9pt'><td>a</table><table><td>b</table>c", "|[[a]]||[[b]]|c"}});
}

// A box becomes a table when it must hold several blocks together, or has padding around its
// ground. A border around one paragraph, or a ground without padding, stays with the paragraph.
TEST(HtmlTables, ABoxAroundBlocksIsATableOfOneCell) {
  ExpectTrees({{"<div style='border:solid'>a</div><div style='border:solid'><p>b<ul><li>c</ul></div>d",
                "a|[[[b|c]]]|d"},
               {"<div style='background:red'><p>a</div><div style='background:red;padding:1pt'><p>b</div>",
                "a|[[[b]]]"},
               {"<p>x<pre style='border:solid'>a\nb</pre>c", "x|[[a[b]]]|c"},
               {"<ul><li><div style='border:solid'><p>a</div></ul><div style='border:solid'><p>b", "a|b"}});
  const Page page(
      "<style>.x{border:1pt solid red;padding:2pt;margin:9pt auto;width:50%;color:blue}</style>"
      "<div class=x><p style='border-bottom:solid'>a<p>b</div><p>c");
  // The box is the cell, one step above the paragraph. It must be asked there, because a has a
  // bottom line of its own.
  const TParagraph& cell = *page['a'].ParentPar();
  EXPECT_EQ(cell.AGet(attr::BorderFlags), kOuterBorderFlags);
  EXPECT_EQ(PaddingOf(cell), (SideValues{40, 40, 40, 40}));
  EXPECT_EQ(page['a'].ParentTable()->AGet(attr::BoxWidth_PC), 5000);
  // Neither the frame of the box nor the line below a may show up on the second paragraph, but the
  // blue of the box does reach it.
  EXPECT_EQ(BorderFlagsOf(page['b']), 0);
  EXPECT_EQ(page['b'].AGetColor(attr::CharColor), 0xFF0000u);
  // The lower margin of the box, 9 points, is kept as room before the text that follows.
  EXPECT_EQ(page['c'].AGet(attr::SpaceBefore), 180);

  // One around text alone is one only with a width.
  const Page narrow(
      "<div style='width:300px;border-top:1px solid'>a</div><div style='border:1px solid'>b</div>"
      "<div style='width:100%;border:1px solid'>c</div><div style='width:50%;background:red'>d</div>");
  // Ends the test if the table is missing, as the next line reads through the pointer. 300 pixels
  // are 4500; a width of 100% in the third box is no narrowing and makes no table.
  ASSERT_TRUE(narrow['a'].ParentTable());
  EXPECT_EQ(narrow['a'].ParentTable()->AGet(attr::BoxWidth), 4500);
  EXPECT_FALSE(narrow['b'].ParentTable() || narrow['c'].ParentTable());
  EXPECT_TRUE(narrow['d'].ParentTable());
  const Page dark("<div style='width:9px;background:navy;color:white;text-align:center'>a</div>");
  EXPECT_EQ(dark['a'].AGetColor(attr::CharColor), 0xFFFFFFu);
  EXPECT_EQ(dark['a'].AGet(attr::Alignment), kAlignedCentre);
}

// Only text-align in a page with the modern doctype passes into a table. The align attribute of a
// div or a row does not, and the old transitional doctype counts like none at all.
TEST(HtmlTables, AlignsTheTextInTablesAsBrowsersDo) {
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

// Auto at both sides centres, auto at the left alone pushes to the right. Otherwise the nearest
// element with an alignment decides, so the div at the left wins over the center around it, and a
// margin of 0 in the style cancels the auto of the rule.
TEST(HtmlTables, TablesStandWhereMarginsAndTheElementAroundThemSay) {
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

// The limit of 300 pixels, 4500 twips, replaces a missing or full width, while 200 pixels lie
// below it and stay 3000. The 0 is the fallback: a table of 10% gets no fixed width.
TEST(HtmlTables, MaxWidthNarrowsATable) {
  for (const auto& [html, width] : {std::pair("<table style='max-width:300px'><td>a</table>", 4500),
                                    {"<table width='100%' style='max-width:300px'><td>a</table>", 4500},
                                    {"<table width='10%' style='max-width:300px'><td>a</table>", 0},
                                    {"<table width=200 style='max-width:300px'><td>a</table>", 3000}})
    EXPECT_EQ(Page(html)['a'].ParentTable()->AGetDef(attr::BoxWidth, 0), width) << html;
}

// A line below the head belongs to its last row and one above the foot to its first, so a and e
// have none. Between cells the later one draws the line, at its left or top; thus none is drawn
// twice, and f, the first, draws nothing.
TEST(HtmlTables, CellsDrawTheLinesOfTheirPartAndThoseBetweenThem) {
  const Page page(
      "<table><thead style='border-bottom:1pt solid red'><tr><td>a<tr><td>b</thead><tr><td>c<tfoot "
      "style='border-top:1pt solid'><tr><td>d<tr><td>e</table>"
      "<table rules=all><tr><td>f<td>g<tr><td>h<td>i</table>");
  const int left = QXBorderCodesOf(BlLeft).flag, top = QXBorderCodesOf(BlTop).flag;
  for (const auto& [c, lines] : {std::pair(u'a', 0),
                                 {u'b', QXBorderCodesOf(BLBottom).flag},
                                 {u'c', 0},
                                 {u'd', top},
                                 {u'e', 0},
                                 {u'f', 0},
                                 {u'g', left},
                                 {u'h', top},
                                 {u'i', left | top}})
    EXPECT_EQ(BorderFlagsOf(page[c]), lines) << static_cast<char>(c);
  EXPECT_EQ(page['b'].AGetBorderColor(BLBottom), 0xFFu);
}

// The nearest ground wins: that of the cell, then of the row, then of the column. The first col
// spans a and b, but b has lime of its own; e would have the ground of the first column if its row
// were not blue.
TEST(HtmlTables, GroundsOfColumnsLieBehindCellsThatHaveNone) {
  const Page page(
      "<style>.c{background:#102030}</style><table><col class=c span=2><col bgcolor=red><col>"
      "<tr><td>a<td style='background:lime'>b<td>c<td>d<tr bgcolor=blue><td>e</table>");
  for (const auto& [c, ground] : {std::pair(u'a', Rgb(16, 32, 48)),
                                  {u'b', 0xFF00u},
                                  {u'c', 0xFFu},
                                  {u'd', kNoColour},
                                  {u'e', 0xFF0000u}})
    EXPECT_EQ(GroundOf(page[c]), ground) << static_cast<char>(c);
}

// With a line at the right of the first cell, and so of the table.
TEST(HtmlTables, ColumnsFromRightToLeftStandSoInEveryFormat) {
  // The first cell holds a Hebrew letter and takes 200 of the 300 pixels, which leaves 100 for the
  // second.
  const auto page = LoadBytes(
      "<table dir=rtl width=300><td width=200 style='border-right:3px solid red'>&#1488;<td "
      "dir=ltr>b</table>",
      u"HTML");
  // Writes the same document in each format and reads it back, so a format that loses the
  // direction or the order of columns fails under its own name.
  for (const std::u16string_view format : {u"HTML", u"DOCX", u"RTF", u"QUORILE"}) {
    SCOPED_TRACE(ToUtf8(format));
    TestEngine test(LoadBytes(page->AsANSIString(format), format));
    test.Layout();
    const TQXVirtPage& sheet = *test.Body().GetPages(0);
    const TParagraph &a = *test.Par().GetCell(0, 0), &b = *test.Par().GetCell(0, 1);
    // Finds the line laid out for a cell. The cell must be on the first sheet, since the result of
    // the search is used without a test; the layout has to be done before.
    const auto boxOf = [&](const TParagraph& cell) {
      return *std::ranges::find(sheet.Lines(), &cell, &TQXVirtPageImageLineRef::par);
    };
    const int right = sheet.Device().left + sheet.Device().TextWidth();
    // The first cell ends at the right edge of the text and the second ends where the first
    // begins, so they stand from right to left.
    EXPECT_EQ(boxOf(a).x + boxOf(a).w, right);
    EXPECT_EQ(boxOf(b).x + boxOf(b).w, boxOf(a).x);
    // Widths of 200 and 100 pixels are two to one; rounding may cost 2 units.
    EXPECT_NEAR(boxOf(a).w, 2 * boxOf(b).w, 2);
    const TBitmap bitmap = PaintedBitmap(test.engine, 0, 100);
    // The picture has one pixel for 6 units of the sheet. The point lies 9 units inside the right
    // edge, at half the height of the first cell, and so on its red line.
    EXPECT_EQ(bitmap.Pixel((right - 9) / 6, (boxOf(a).y + boxOf(a).h / 2) / 6), 0xFFu);
    // The direction of the table passes to the first cell, while the second keeps its own.
    EXPECT_TRUE(a.Has(paprRightToLeft) && !b.Has(paprRightToLeft));
  }
}

}  // namespace
}  // namespace vexa
