// Which rule of a style sheet holds for an element.
#include <gtest/gtest.h>

#include "formats/html/pages.h"
#include "platform/text/code_pages.h"
#include "support/rtf.h"
#include "wordproc/core/attributes/char_stack.h"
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
#include "wordproc/core/properties/special_text.h"

namespace vexa {
namespace {

// Indents come out in twips, 1440 to the inch. The first paragraph gets 1440 from .note although
// the rule for p stands later in the sheet, so a class outweighs a tag and order does not decide.
// The second has a class without a rule and falls back to p with 2880, the third follows its id to
// 4320.
TEST(HtmlReader, StyleSheets) {
  auto document = EmptyDocument();
  // Must be set before the page is loaded, as the sheet is asked for while the link tag is being
  // read. An address other than a.css is answered with ok false.
  document->OnRequestHTTPString = [](auto&, auto*, auto, std::u16string_view url, std::string& text,
                                     bool& ok) {
    text = "body{font-size:20pt} .note{margin-left:1in} p{margin-left:2in} #top{margin-left:3in}";
    ok = url == u"a.css";
  };
  TMemoryStream html(
      "<link rel=stylesheet href=a.css><p class=note>a<p class=other>b<p id=top>c<h1 class=no>d");
  ASSERT_TRUE(document->LoadFromStream(html, u"HTML"));
  std::vector<int> indents;
  // The fallback of -1 tells a paragraph without an indent from one whose indent is 0, as the
  // heading's is.
  for (TParagraph* par = document->FirstBodyPar(); par; par = par->Next())
    indents.push_back(par->AGetDefInherited(attr::IndentLeft, -1));
  EXPECT_EQ(indents, (std::vector{1440, 2880, 4320, 0}));
  // The size of body becomes that of the document's default text, in whole points here, not in the
  // hundredths that the attributes use.
  EXPECT_EQ(document->ANSITextAttr()->GetFontSize(), 20);
}

// Several rules meet on one element, and each property is decided by itself: the cell takes
// padding and border from td, alignment from .x, and colour and width from .y. Colours are numbers
// with red in the lowest byte, so navy is 0x800000 and lime 0xFF00.
TEST(HtmlReader, TheRulesOfAnElementAddUp) {
  const Page page(
      "<style>h1{color:red} td{padding:1pt;border-bottom:solid;color:red} .x{text-align:right;color:lime}"
      ".y{color:blue;width:10%} .break{page-break-after:always} a{color:lime}</style>"
      "<body style='font-size:20pt;color:navy'><p><a href=u>a</a></p><h1>b</h1>"
      "<table><tr><td class='y x'>c</table><div class=break>d<p>e</div>f");
  EXPECT_EQ(page.document->ANSITextAttr()->GetFontSize(), 20);
  // The 20 points of body went into the document's default, so the paragraph must hold no size of
  // its own.
  EXPECT_FALSE(page['a'].AGetInherited(attr::CharFontSize));
  EXPECT_EQ(page['a'].AGetColor(attr::CharColor), 0x800000u);
  // The look of a link sits in the style of its object and not in the paragraph, which keeps navy.
  EXPECT_EQ(page.Object().Style()->AGetColor(attr::CharColor), 0xFF00u);
  // The heading has its own 24 points; the 20 of body do not scale it.
  EXPECT_EQ(page['b'].AGetInherited(attr::CharFontSize), 2400);
  const TParagraph& cell = page['c'];
  // Both classes weigh the same, so .y wins by standing later in the sheet. The order in the class
  // attribute, where x comes last, has no say; otherwise the cell would be lime.
  EXPECT_EQ(page.document->RTFProps()->GetColor(*cell.AGetInherited(attr::CharColor)), 0xFF0000u);
  EXPECT_EQ(cell.AGetInherited(attr::Alignment), 2);
  // Percentages are held in hundredths: 10% is 1000.
  EXPECT_EQ(cell.AGet(attr::COLWIDTH_PC), 1000);
  EXPECT_EQ(cell.AGet(attr::PaddingTop), 20);
  EXPECT_EQ(cell.AGet(attr::BorderFlags), 8);
  // A break after the div is kept as a break before the paragraph that follows it. It must not
  // show on d, inside the div, but on f, the first text behind it.
  EXPECT_FALSE(page['d'].AGetInherited(attr::ParFlags));
  EXPECT_TRUE(page['f'].IsNewPage());
}

// A relative size counts from the text around the element, not from a weaker rule or from the
// document. Sizes are in hundredths of a point: a is 75% of the heading's 24 points, 1800; c is
// 75% of the div's 20, 1500; g stands outside both and gets 75% of 12, 900.
TEST(HtmlReader, RelativeSizesOfRulesCountInTheTextAround) {
  const Page page(
      "<style>.s{font-size:75%} p.s,.x{font-size:2em} .i{font-size:.5em!important} .e{font-size:10pt}</style>"
      "<h1>-<span class=s>a</span><span class='s e'>b</span></h1>"
      "<div style='font-size:20pt'>-<b class=s>c</b><b class=s style='font-size:9pt'>d</b>"
      "<b class=i style='font-size:9pt'>e</b><p class=s>f</p></div><span class=s>g</span>");
  // In b the fixed 10 points of .e replace the 75% of .s, which stands earlier. In d the style
  // attribute beats the class, while in e the important .5em beats the style and gives half of 20
  // points, 1000.
  const std::pair<char16_t, int> sizes[] = {{'a', 1800}, {'b', 1000}, {'c', 1500},
                                            {'d', 900},  {'e', 1000}, {'g', 900}};
  for (const auto& [letter, size] : sizes)
    EXPECT_EQ(page.AttrOf(letter).Get(attr::CharFontSize), size) << static_cast<char>(letter);
  // The size of f is held by its paragraph, so it is asked there and not of the character. The
  // rule p.s outweighs .s, hence 2em of 20 points, 4000, instead of 1500.
  EXPECT_EQ(page['f'].AGetInherited(attr::CharFontSize), 4000);
}

// For a link the ground is kept in the style of its object, for a span or mark on the characters,
// so the two are asked in different places. The link has both classes and takes lime from .go, the
// later rule.
TEST(HtmlReader, TheBackgroundOfARuleLiesBehindLinksAndSpans) {
  const Page page(
      "<style>.button{color:white;background-color:red} .go{background-color:lime}</style>"
      "<a href=u class='button go'>a</a><span class=button>b</span><mark style='background:red'>c</mark>");
  EXPECT_EQ(page.Object().Style()->AGetColor(attr::CharBGColor), 0xFF00u);
  for (const char16_t c : {u'b', u'c'})
    EXPECT_EQ(page.document->RTFProps()->GetColor(page.AttrOf(c).Value(attr::CharBGColor)), 0xFFu);
}

// At 15 twips to the pixel 20px are 300. The one cell touches all four sides of the table and so
// takes the padding on each of them, with nothing added by cellpadding=0.
TEST(HtmlReader, RulesAreStrongerThanTheParametersOfATable) {
  const Page page("<style>.a{padding:20px}</style><table class=a cellpadding=0><tr><td>x</td></tr></table>");
  EXPECT_EQ(PaddingOf(page['x']), (SideValues{300, 300, 300, 300}));
}

// Width and place belong to the table, but colour and alignment must reach the text in its cells.
// The second table overrides width by its class and alignment by its style attribute, and still
// takes red from the rule for the tag.
TEST(HtmlReader, ARuleForAllTablesIsWeakerThanThoseOfOne) {
  const Page page(
      "<style>table{width:100%;color:red;text-align:right} .x{width:50%;margin:0 auto}</style>"
      "<table><tr><td>a<th>b</table><table class=x style='text-align:center'><tr><td>c</table>");
  const TParagraph &all = *page['a'].ParentTable(), &one = *page['c'].ParentTable();
  EXPECT_EQ(all.AGet(attr::BoxWidth_PC), 10000);
  EXPECT_EQ(one.AGet(attr::BoxWidth_PC), 5000);
  EXPECT_EQ(all.AGetDef(attr::Box_Align, 0), 0);
  // Margins of "0 auto" are no indent: the room shared between left and right centres the table.
  EXPECT_EQ(one.AGet(attr::Box_Align), kBoxCentred);
  for (char16_t c : {'a', 'b', 'c'}) {
    EXPECT_EQ(page[c].AGetInherited(attr::Alignment), c == 'c' ? kAlignedCentre : kAlignedRight);
    EXPECT_EQ(page[c].AGetColor(attr::CharColor), 0xFFu);
  }
  // A rule for the tag must not leave a paragraph style named "table" in the document.
  EXPECT_EQ(page.document->RTFProps()->ParStyles().FindStyle(u"table"), nullptr);
  const Page narrow(
      "<style>table{width:100%} .x{width:auto}</style>"
      "<table class=x><td>a</table><table style='width:auto'><td>b</table>");
  // A width of auto, from a class or from the style attribute, removes the width of the weaker
  // rule. The attribute has to be absent, since a value of 0 would still be a width that is set.
  for (char16_t c : {'a', 'b'}) EXPECT_FALSE(narrow[c].ParentTable()->AHasAttrib(attr::BoxWidth_PC));
}

// Elements above the one in question decide whether a rule holds. A blank in the selector allows
// steps between, while ">" asks for the direct parent, and a tbody that the page leaves out counts
// as if it were written.
TEST(HtmlReader, RulesForElementsInOthers) {
  // In the fifth page the classes stand in another order than in the selector, which makes no
  // difference. In the last one the important .im beats "div p.own", though that has the greater
  // weight and stands later.
  constexpr const char* kRed[] = {"<div class=x><p>a</div>",
                                  "<div class='y x'><b>b</b><p>a</div>",
                                  "<table class=items><tbody><tr><td>a</table>",
                                  "<div id=top><ul><li>a</ul></div>",
                                  "<table><tr class='last item'><td>a</table>",
                                  "<div class=z><div><a href=u>a</a></div></div>",
                                  "<div class=x><p class='own im'>a</div>"};
  // Near misses: a container closed before the paragraph, a thead where tbody is asked, a div
  // between ul and li, a row with one of two classes. "table class=h" fails with and without a
  // written tbody, as ">tr" finds no row directly below the table. The last page does match but
  // its style attribute wins.
  constexpr const char* kOther[] = {"<div class=x>a</div>",
                                    "<div class=x></div><p>a",
                                    "<table class=items><thead><tr><td>a</table>",
                                    "<div id=top><ul><div><li>a</div></ul></div>",
                                    "<table><tr class=item><td>a</table>",
                                    "<table class=h><thead><tr><td>b<tbody><tr><td>a</table>",
                                    "<table class=h><tr><td>a</table>",
                                    "<div class=z>a</div>",
                                    "<div class=x><p class=own>a</div>",
                                    "<table class=items><tr><td style='color:lime'>a</table>"};
  // The blue rules have selectors with a state, a neighbour or an attribute. A reader that dropped
  // that part and kept the rest would turn matching letters blue, as these rules stand later.
  // Likewise tbody.foot must not be taken for any tbody.
  const std::string sheet =
      "<style>.x p, table.items>tbody td, body #top ul > li, tr.item.last td, .z a{color:red}"
      ".im{color:red!important} .h thead td, .h>tr>td, tbody.foot td{color:red}"
      ".x p:hover, .x p + p, div [a]{color:blue} p.own{color:lime} div p.own{color:lime}</style>";
  // When the first paragraph begins with an object, as in the page with a link, the colour is read
  // from the object's style; the paragraph would not show it.
  const auto isRed = [&](const char* html) {
    const Page page(sheet + html);
    const TQXTextStyle* link = page['a'].GetObjectRef(0) ? page.Object().Style() : nullptr;
    return (link ? *link : page['a']).AGetColor(attr::CharColor) == 0xFF;
  };
  for (const char* html : kRed) EXPECT_TRUE(isRed(html)) << html;
  for (const char* html : kOther) EXPECT_FALSE(isRed(html)) << html;
  // A sheet inside a div, in the middle of the body, holds for the text that comes after it.
  EXPECT_EQ(Page("<div id=w><style>#w p{color:red}</style><p>a</div>")['a'].AGetColor(attr::CharColor), 0xFF);
}

// Class names here equal tag names, to show that the two are kept apart. The letter d has both the
// tag and the class p and so gets both looks, while e, a div of that class, is at the right but
// not red.
TEST(HtmlReader, RulesForAClassAreNotForTheTagOfThatName) {
  const Page page(
      "<style>.td{color:red} .p{text-align:right} p{color:red}</style>"
      "<table><tr><td>a<td class=td>b</table><p>c<p class=p>d<div class=p>e</div>");
  // The giver is the paragraph or style that sets the colour. It is null where nobody does, so it
  // must be tested before use.
  const auto isRed = [&page](char16_t c) {
    const TQXTextStyle* giver = page[c].GiverOf({attr::CharColor});
    return giver && giver->AGetColor(attr::CharColor) == 0xFF;
  };
  const auto isAtRight = [&page](char16_t c) {
    return page[c].AGetDefInherited(attr::Alignment, kAlignedLeft) == kAlignedRight;
  };
  EXPECT_TRUE(!isRed('a') && isRed('b') && isRed('c') && isRed('d') && !isRed('e'));
  EXPECT_TRUE(!isAtRight('c') && isAtRight('d') && isAtRight('e'));
}

// In each page a lies inside the element with the rule and b outside it. Testing b as well shows
// that the look ends with its element and does not run on into the next text or the next part of
// the table.
TEST(HtmlReader, AllBlocksAndPartsOfTablesHaveTheLookOfTheirRules) {
  const std::string rules = "<style>.x,.y thead,.y tbody,.y tfoot{background:navy;color:red}</style>";
  for (const char* html :
       {"<header class=x><p>a</p></header>b", "<section class=x>a</section>b",
        "<table><thead class=x><tr><td>a<tbody><tr><td>b</table>", "<table class=y><thead><tr><td>a</table>b",
        "<table class=y><tbody><tr><td>a</table>b",
        "<table><tbody><tr><td>b<tfoot class=x><tr><td>a</table>"}) {
    const Page page(rules + html);
    const auto isRed = [&page](char16_t c) {
      const TQXTextStyle* giver = page[c].GiverOf({attr::CharColor});
      return giver && giver->AGetColor(attr::CharColor) == 0xFF;
    };
    EXPECT_TRUE(isRed('a') && ShadedBy(page['a'])) << html;
    EXPECT_FALSE(isRed('b') || ShadedBy(page['b'])) << html;
  }
  const Page label("<style>label{font-weight:bold}</style><label>a</label>");
  // A label is no block, so its bold is found on the characters.
  EXPECT_TRUE(label.AttrOf('a').StylesOn().Has(afsBold));
}

// Widths of columns may come from col tags, from rules for them and from the cells themselves, in
// pixels or in percent.
TEST(HtmlReader, ColumnsItemsAndImportantRules) {
  const Page table(
      "<style>.w{width:40px}</style><table><colgroup><col class=w><col span=2 width=20%></colgroup>"
      "<tr><td>a<td width=9>b<td>c</table>");
  EXPECT_EQ(table['a'].AGet(attr::COLWIDTH), 600);
  // The second col spans b and c with 20%, but the width of the cell is nearer: 9 pixels at 15
  // twips make 135. The third cell has none and keeps the 2000 of its column.
  EXPECT_EQ(table['b'].AGet(attr::COLWIDTH), 135);
  EXPECT_EQ(table['c'].AGet(attr::COLWIDTH_PC), 2000);
  EXPECT_EQ(Page("<ol><li>a<li value=7>b</ol>")['b'].AGet(attr::NumberStart), 7);
  // The second end tag for li finds no open item in the inner list. It must not close that list,
  // or c would fall back to level 1.
  EXPECT_EQ(Page("<ol><li>a<ol><li>b</li></li><li>c</ol></ol>")['c'].NumberingLevel(), 2);
  // An important rule beats a plain style attribute, and an important style attribute beats the
  // rule. This goes by property: the alignment in .x is not important, so a is centred. The
  // letters b and d repeat it for colours held by characters.
  const Page important(
      "<style>.x{color:red!important;text-align:right}</style><p class=x "
      "style='color:blue;text-align:center'>a<p><b class=x style='color:blue'>b</b>"
      "<p class=x style='color:lime!important'>c<p><b class=x style='color:lime!important'>d</b>");
  EXPECT_EQ(important['a'].AGetColor(attr::CharColor), 0xFFu);
  EXPECT_EQ(important['a'].AGet(attr::Alignment), kAlignedCentre);
  EXPECT_EQ(important['c'].AGetColor(attr::CharColor), 0xFF00u);
  for (const auto& [letter, colour] : {std::pair(u'b', 0xFFu), {u'd', 0xFF00u}})
    EXPECT_EQ(important.document->RTFProps()->GetColorTable(important.AttrOf(letter).Value(attr::CharColor)),
              colour);
}

// In each page the letter "a" is red.
TEST(HtmlReader, RulesWeighAsInBrowsers) {
  // The first cases weigh selectors: equal weight lets the later rule win, td.n beats a later .n,
  // and one id beats a tag with two classes. Then rules meet a tbody, written or implied, and
  // places counted among siblings: 2n + 1 takes rows 1 and 3, so a, in the third, is red. The last
  // ones test what text inherits from font tags and list items, also after a paragraph inside has
  // ended.
  for (const char* html :
       {"<style>.i td{color:lime} td.n{color:red}</style><table class=i><tr><td class=n>a",
        "<style>td.n{color:red} .n{color:lime}</style><table><tr><td class='n big'>a",
        "<style>.x{color:lime} .y{color:lime} .x{color:red}</style><p class='x y'>a",
        "<style>#i{color:red} p.x.y{color:lime}</style><p id=i class='x y'>a",
        "<style>.z td{color:red}</style><table><tbody class=z><tr><td>a",
        "<style>.z > tbody > tr > td{color:red}</style><table class=z><tr><td>a",
        "<style>table tbody{color:red}</style><table><tr><td>a",
        "<style>td:nth-child(2){color:red}</style><table><tr><td>b<td>a",
        "<style>tr:nth-child( 2n + 1 ) td{color:red}</style><table><tr><td>b<tr><td>b<tr><td>a",
        "<style>li:first-child{color:red}</style><ul><li>a<li>b",
        "<style>p{color:red}</style><font color=lime><p>a", "<ul><li style='color:red'><ul><li>a",
        "<ul><li style='color:red'>b<p>a", "<font color=red><p>b</p><p>a</p></font>",
        "<font color=red><p style='color:lime'>b</p>a</font>"}) {
    const Page page(html);
    const TQXTextStyle* giver = page['a'].GiverOf({attr::CharColor});
    // The colour of the character lies nearest to the text and is asked first; the paragraph's
    // giver counts where there is none, and 0 if that is missing too.
    const std::optional<int> own = page.AttrOf('a').Get(attr::CharColor);
    EXPECT_EQ(own     ? page.document->RTFProps()->GetColorTable(*own)
              : giver ? giver->AGetColor(attr::CharColor)
                      : 0,
              0xFFu)
        << html;
  }
  // Attributes such as bgcolor and align are weaker than a rule for the bare tag. The short #036
  // means 003366, which reads 0x663300 with red in the lowest byte.
  const Page parameters(
      "<style>td{background:#036;text-align:right}.n{background:none}</style>"
      "<table><tr><td bgcolor=white align=left>a<td class=n>b</table>");
  EXPECT_EQ(GroundOf(parameters['a']), 0x663300u);
  EXPECT_EQ(parameters['a'].AGetInherited(attr::Alignment), kAlignedRight);
  EXPECT_EQ(GroundOf(parameters['b']), kNoColour);
  const Page cleared(
      "<style>.n{background:red} .n{background:none}</style><table><tr bgcolor=lime><td class=n>a");
  // The later rule leaves the cell without a ground, so the lime of its row shows instead of the
  // red.
  EXPECT_EQ(GroundOf(cleared['a']), 0xFF00u);
  // This background names a position and no colour. The short form still resets the colour, and
  // being important it also removes the red of the style attribute.
  const Page clear("<style>.n{background:0 0!important}</style><p class=n style='background:red'>a");
  EXPECT_EQ(GroundOf(clear['a']), kNoColour);
  const Page withoutPicture("<table><tr><td style='background:rgb(0,51,102) none repeat scroll 0% 0%'>a");
  EXPECT_EQ(GroundOf(withoutPicture['a']), 0x663300u);
  const Page body("<style>.page{background:#036;color:#fff}</style><body class=page><p>a");
  // The ground of body belongs to the whole sheet and is kept as the document's paper.
  EXPECT_EQ(body.document->state.paper, 0x663300u);
}

TEST(HtmlReader, SheetsForCertainScreensSayNothingOfPaper) {
  const std::string red = "{p{color:red}}", sheet = "<style media='", rule = "'>p{color:red}</style>";
  // Plain screen and print count, but conditions on dark mode or on narrow windows do not.
  for (const auto& [media, counts] : {std::pair("screen", true),
                                      {"print", true},
                                      {"(prefers-color-scheme:dark)", false},
                                      {"screen and (max-width:600px)", false}})
    EXPECT_EQ(Page(sheet + media + rule + "<p>a")['a'].AGetInherited(attr::CharColor).has_value(), counts)
        << media;
  // Beside a sheet for print the one for the screen is dropped, even for p, of which the print
  // sheet says nothing.
  EXPECT_FALSE(
      Page(sheet + "screen" + rule + "<style media=print>b{color:red}</style><p>a")['a'].AGetInherited(
          attr::CharColor));
}

// A rule may take one line from those that a weaker rule or the table gave, and the others have to
// stay. Within a single rule order counts too: "border:none" followed by a bottom line leaves just
// the bottom.
TEST(HtmlReader, RulesTakeAwaySingleLines) {
  // Made from the flags themselves, so that the test does not depend on their numbers.
  const int bottom = QXBorderCodesOf(BLBottom).flag, allButBottom = kOuterBorderFlags & ~bottom;
  for (const auto& [html, lines] :
       {std::pair(
            "<style>.t td{border:1px solid}.t .n{border-bottom:none}</style><table class=t><td class=n>a",
            allButBottom),
        {"<style>td{border:1px solid}.n{border-bottom:0}</style><table><td class=n>a", allButBottom},
        {"<style>td{border:1px solid}.t .n{border:none}</style><table class=t><td class=n>a", 0},
        {"<style>p{border:1px solid}.t p{border:none;border-bottom:solid}</style><div class=t><p>a", bottom},
        {"<style>.n{border-bottom:none}</style><table border=1><tr><td class=n>a<tr><td>b", allButBottom},
        {"<style>.n{border:none}</style><table border=1><tr><td class=n>a<tr><td>b", allButBottom}})
    EXPECT_EQ(Page(html)['a'].AGetDef(attr::BorderFlags, 0), lines) << html;
}

// Pixels become 15 twips each: 100px are 1500 and beat the 300 of the tag, 50px are 750 for cell
// and picture. The second table has no class and keeps its own 300, which are 4500.
TEST(HtmlReader, RulesAreStrongerThanTheWidthsOfTags) {
  const Page page(
      "<style>.w{width:100px} .w td,.w img{width:50px}</style><table class=w width=300><td width=9>a</table>"
      "<table width=300><td>b</table><p class=w><img width=9 height=9></p>");
  EXPECT_EQ(page['a'].ParentTable()->AGet(attr::BoxWidth), 1500);
  EXPECT_EQ(page['a'].AGet(attr::COLWIDTH), 750);
  EXPECT_EQ(page['b'].ParentTable()->AGet(attr::BoxWidth), 4500);
  // The picture stands in the last paragraph, behind the tables, where Object() would not look.
  EXPECT_EQ(page.document->FirstBodyPar()->LastSibling()->GetObjectRef(0)->Width(), 750);
}

// The document shows links in a colour of its own.
TEST(HtmlReader, LinksLookAsInBrowsers) {
  // The same paragraph and link as in the second case, but here the red around the link reaches
  // into it. The start of the page makes the difference.
  constexpr std::string_view kSavedHere = "<html>\r\n<head></head><body><p style='color:red'><a href=u>a</a>";
  constexpr Colour kOfLinks = 0xFF0000, kRed = 0xFF, kLime = 0xFF00;
  struct Case {
    std::string_view html;
    Colour colour;
    bool isUnderlined = true;
  };
  // Colour around a link does not enter it, unless the link says inherit; a rule for links or a
  // font tag inside does change it. An anchor without href is no link: it takes the colour of the
  // text around and has no line below.
  for (const Case& each :
       {Case{"<p><a href=u>a</a>", kOfLinks},
        {"<p style='color:red'><a href=u>a</a>", kOfLinks},
        {"<body style='color:red'><p><font color=lime><a href=u>a</a>", kOfLinks},
        {"<p style='color:red'><a href=u style='text-decoration:none'>a</a>", kOfLinks, false},
        {"<p style='color:red'><a href=u style='color:inherit'>a</a>", kRed},
        {"<style>a:link{color:lime}</style><p style='color:red'><a href=u>a</a>", kLime},
        {"<p><a href=u>b<font color=lime>a</font></a>", kLime},
        {"<p style='color:red'><a>a</a>", kRed, false},
        {"<body style='color:red'><p><a>a</a>", kRed, false},
        {"<p><a>a</a>", 0, false},
        {kSavedHere, kRed}}) {
    // Built by hand because a Page loads at once, and here the look of links has to be set before
    // the page is read.
    auto document = EmptyDocument();
    TCharacterAttr& links = *document->SpecialTextAttr(qxHyperlink);
    links.SetUseTextColor(true);
    links.SetTextColor(kOfLinks);
    TMemoryStream html(each.html);
    ASSERT_TRUE(document->LoadFromStream(html, u"HTML"));
    const TParagraph& par = *document->FirstBodyPar();
    const int pos = static_cast<int>(par.CharItem().find(u'a'));
    TQXCharAttrStack around(document.get());
    // Gathers the look that everything around the character gives it. The character's own colour
    // is asked first and this one serves where it has none.
    par.AGetBaseAndSpan(around, pos);
    const TQXCharAttr& text = document->RTFProps()->Attributes().GetCharAttr(par.CharAttr(pos));
    const int colour =
        text.Has(attr::CharColor) ? text.Value(attr::CharColor) : around.ca.Value(attr::CharColor);
    // A colour of 0 leaves the choice to the look of links. The plain anchor, expected black, must
    // therefore carry an entry of its own, or it would come out in the links' colour.
    EXPECT_EQ(colour != 0 ? document->RTFProps()->GetColorTable(colour) : links.TextColor(), each.colour)
        << each.html;
    // Links are underlined unless something decides otherwise, so no decision counts as a line. To
    // have none, the style must be switched off expressly.
    const bool isDecided = around.ca.StyleMask().Has(afsUnderline);
    EXPECT_EQ(!isDecided || around.ca.StylesOn().Has(afsUnderline), each.isUnderlined) << each.html;
  }
}

}  // namespace
}  // namespace vexa
