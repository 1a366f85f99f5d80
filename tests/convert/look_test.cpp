// What a paragraph looks like does not depend on who says it: the paragraph itself, or a style.
#include <gtest/gtest.h>

#include "formats/docx/packages.h"
#include "support/engines.h"
#include "support/painting.h"

namespace vexa {
namespace {

struct Setting {
  const char* name;
  const char *rtf, *css, *docx;  // empty where the format has no such thing
};
constexpr Setting kSettings[] = {
    {"line below", R"(\brdrb\brdrs\brdrw20\brsp80)", "border-bottom:1px solid red;padding-bottom:4px",
     "<w:pBdr><w:bottom w:val='single' w:sz='8' w:space='4' w:color='FF0000'/></w:pBdr>"},
    {"double lines above and below", R"(\brdrt\brdrdb\brdrw30\brsp200\brdrb\brdrdb\brdrw30\brsp200)",
     "border-top:3px double;border-bottom:3px double;padding:10px 0",
     "<w:pBdr><w:top w:val='double' w:sz='6' w:space='10'/><w:bottom w:val='double' w:sz='6' "
     "w:space='10'/></w:pBdr>"},
    {"box", R"(\brdrl\brdrs\brsp80\brdrt\brdrs\brsp20\brdrr\brdrs\brsp80\brdrb\brdrs\brsp20)",
     "border:2px solid blue;padding:8px",
     "<w:pBdr><w:top w:val='single' w:space='1'/><w:left w:val='single' w:space='4'/>"
     "<w:bottom w:val='single' w:space='1'/><w:right w:val='single' w:space='4'/></w:pBdr>"},
    {"box with indents", R"(\box\brdrs\brsp40\li1440\ri1440)",
     "border:1px solid;margin:10px 60px;padding:10px",
     "<w:pBdr><w:top w:val='single'/><w:left w:val='single'/><w:bottom w:val='single'/>"
     "<w:right w:val='single'/></w:pBdr><w:ind w:left='1440' w:right='1440'/>"},
    {"line at the left", R"(\brdrl\brdrs\brdrw60\brsp100)", "border-left:4px solid #999;padding-left:10px",
     "<w:pBdr><w:left w:val='single' w:sz='24' w:space='5' w:color='999999'/></w:pBdr>"},
    {"padding alone", "", "padding:20px", ""},
    {"shading", R"(\cbpat1)", "background:#fc0", "<w:shd w:val='clear' w:color='auto' w:fill='FFCC00'/>"},
    {"shading with indents", R"(\cbpat1\li1440\ri720)", "background:#fc0;margin-left:80px",
     "<w:shd w:val='clear' w:color='auto' w:fill='FFCC00'/><w:ind w:left='1440' w:right='720'/>"},
    {"shading with a hanging line", R"(\cbpat1\li1440\fi-720)", "",
     "<w:shd w:val='clear' w:color='auto' w:fill='FFCC00'/><w:ind w:left='1440' w:hanging='720'/>"},
    {"shaded box", R"(\box\brdrs\brsp40\cbpat1)", "border:1px solid;padding:2px;background:#fc0",
     "<w:pBdr><w:top w:val='single' w:sz='4' w:space='2'/><w:left w:val='single' w:sz='4' w:space='2'/>"
     "<w:bottom w:val='single' w:sz='4' w:space='2'/><w:right w:val='single' w:sz='4' w:space='2'/></w:pBdr>"
     "<w:shd w:val='clear' w:color='auto' w:fill='FFCC00'/>"},
    {"dotted line above", R"(\brdrt\brdrdot\brdrw20\brsp60)", "border-top:2px dotted;padding-top:4px",
     "<w:pBdr><w:top w:val='dotted' w:sz='8' w:space='3'/></w:pBdr>"},
    {"shading in percent", R"(\shading2500\cfpat1)", "",
     "<w:shd w:val='pct25' w:color='FF0000' w:fill='auto'/>"},
    {"left indent", R"(\li1440)", "margin-left:70px", "<w:ind w:left='1440'/>"},
    {"right indent", R"(\ri2880)", "margin-right:190px", "<w:ind w:right='2880'/>"},
    {"first line", R"(\fi720)", "text-indent:40px", "<w:ind w:firstLine='720'/>"},
    {"hanging line", R"(\li1440\fi-720)", "margin-left:90px;text-indent:-40px",
     "<w:ind w:left='1440' w:hanging='720'/>"},
    {"space before", R"(\sb480)", "margin-top:44px", "<w:spacing w:before='480'/>"},
    {"space after", R"(\sa480)", "margin-bottom:44px", "<w:spacing w:after='480'/>"},
    {"double lines", R"(\sl480\slmult1)", "line-height:200%", "<w:spacing w:line='480' w:lineRule='auto'/>"},
    {"exact lines", R"(\sl-200\slmult0)", "", "<w:spacing w:line='200' w:lineRule='exact'/>"},
    {"least lines", R"(\sl600\slmult0)", "line-height:40px",
     "<w:spacing w:line='600' w:lineRule='atLeast'/>"},
    {"centred", R"(\qc)", "text-align:center", "<w:jc w:val='center'/>"},
    {"to the right", R"(\qr)", "text-align:right", "<w:jc w:val='right'/>"},
    {"justified", R"(\qj)", "text-align:justify", "<w:jc w:val='both'/>"},
    {"page break before", R"(\pagebb)", "page-break-before:always", "<w:pageBreakBefore/>"},
    {"tab stop", R"(\tqr\tldot\tx5000)", "",
     "<w:tabs><w:tab w:val='right' w:leader='dot' w:pos='5000'/></w:tabs>"},
    {"bold", R"(\b)", "font-weight:bold", ""},
    {"colour", R"(\cf1)", "color:red", ""},
    {"size and font", R"(\f1\fs48)", "font:24pt 'Times New Roman'", ""},
    {"number", R"(\ls1\ilvl0\fi-360\li720)", "",
     "<w:numPr><w:ilvl w:val='0'/><w:numId w:val='1'/></w:numPr>"},
    {"deeper number", R"(\ls1\ilvl1\fi-360\li1440)", "",
     "<w:numPr><w:ilvl w:val='1'/><w:numId w:val='1'/></w:numPr>"},
};

constexpr char kLines[] =
    "first line\tof a paragraph that is long enough to need more than one on a page, also where the margins "
    "are narrow "
    "as those of the web, and so shows where its lines begin, where they end, and how far they are apart";

using Pages = std::vector<std::vector<uint8_t>>;  // their pixels

Pages PagesOf(std::unique_ptr<TQXRTFDataCollectionBase> document) {
  TestEngine test(std::move(document));
  test.Layout();
  Pages pages;
  for (int page = 0; page < test.Body()._PageListCount(); ++page)
    pages.push_back(PaintedBitmap(test.engine, page).RowsBottomUp(PixelFormat::Bit24));
  return pages;
}

// Each makes a page of two paragraphs, with what their style says and what they say themselves.
Pages RtfPages(const std::string& style, const std::string& own) {
  const std::string par = R"(\pard\plain\f0\fs24)" + own + ' ' + kLines + R"(\par )";
  return PagesOf(LoadBytes(
      R"({\rtf1\ansi{\fonttbl{\f0 Arial;}{\f1 Times New Roman;}}{\colortbl;\red255\green200\blue0;})"
      R"({\stylesheet{\s0 Normal;}{\s1)" +
          style +
          R"( Looks;}})"
          R"({\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}{\levelnumbers\'01;}})"
          R"({\listlevel\levelnfc4\levelstartat1{\leveltext\'02\'01);}{\levelnumbers\'01;}}\listid1}})"
          R"({\*\listoverridetable{\listoverride\listid1\listoverridecount0\ls1}})"
          R"(\pard\plain\f0\fs24 Before\par )" +
          par + par + R"(\pard\plain\f0\fs24 After\par})",
      u"RTF"));
}

// Not in <p>, which has a look of its own until a rule names it.
Pages HtmlPages(const std::string& rule, const std::string& parameters) {
  const std::string block = "<div" + parameters + ">" + kLines + "</div>";
  return PagesOf(LoadBytes("<html><head><style>.looks{" + rule + "}</style></head><body><div>Before</div>" +
                               block + block + "<div>After</div></body></html>",
                           u"HTML"));
}

// The style of the paragraphs says nothing, and is based on one that does.
Pages DocxPages(const std::string& style, const std::string& own) {
  const std::string par = test::P(test::R(kLines), own);
  const std::string level = "<w:start w:val='1'/><w:numFmt w:val='decimal'/><w:lvlText w:val='%1.'/>";
  return PagesOf(test::LoadDocx(
      test::P(test::R("Before")) + par + par + test::P(test::R("After")),
      {{"styles", "<w:styles><w:style w:type='paragraph' w:styleId='a'><w:name w:val='Says'/><w:pPr>" +
                      style +
                      "</w:pPr></w:style><w:style w:type='paragraph' w:styleId='b'><w:name w:val='Takes'/>"
                      "<w:basedOn w:val='a'/></w:style></w:styles>"},
       {"numbering", "<w:numbering><w:abstractNum w:abstractNumId='0'><w:lvl w:ilvl='0'>" + level +
                         "</w:lvl><w:lvl w:ilvl='1'>" + level +
                         "</w:lvl></w:abstractNum><w:num w:numId='1'><w:abstractNumId w:val='0'/></w:num>"
                         "</w:numbering>"}}));
}

constexpr char kDocxStyle[] = "<w:pStyle w:val='b'/>";

TEST(Look, OfAStyleIsThatOfTheParagraphItself) {
  const Pages rtf = RtfPages("", ""), html = HtmlPages("", ""), docx = DocxPages("", "");
  for (const Setting& setting : kSettings) {
    SCOPED_TRACE(setting.name);
    if (const std::string words = setting.rtf; !words.empty()) {
      const Pages own = RtfPages("", words);
      EXPECT_TRUE(own != rtf) << "RTF does not show it";
      EXPECT_TRUE(own == RtfPages(words, R"(\s1)" + words)) << "RTF";  // which repeats what the style says
    }
    if (const std::string css = setting.css; !css.empty()) {
      const Pages own = HtmlPages("", " style=\"" + css + '"');
      EXPECT_TRUE(own != html) << "HTML does not show it";
      EXPECT_TRUE(own == HtmlPages(css, " class=looks")) << "HTML";
    }
    if (const std::string properties = setting.docx; !properties.empty()) {
      const Pages own = DocxPages("", properties);
      EXPECT_TRUE(own != docx) << "DOCX does not show it";
      EXPECT_TRUE(own == DocxPages(properties, kDocxStyle)) << "DOCX";
    }
  }
}

TEST(Look, AParagraphCanSayThatItHasNoneOfWhatItsStyleDraws) {
  EXPECT_TRUE(RtfPages("", "") == RtfPages(R"(\brdrb\brdrs\brsp80\cbpat1)", R"(\s1)"));
  EXPECT_TRUE(HtmlPages("", "") == HtmlPages("border:1px solid red;background:#fc0",
                                             " class=looks style=\"border:none;background:none\""));
  EXPECT_TRUE(DocxPages("", "") ==
              DocxPages("<w:pBdr><w:bottom w:val='single'/></w:pBdr><w:shd w:val='clear' "
                        "w:fill='FFCC00'/>",
                        std::string(kDocxStyle) +
                            "<w:pBdr><w:bottom w:val='nil'/></w:pBdr><w:shd w:val='clear' "
                            "w:color='auto' w:fill='auto'/>"));
}

}  // namespace
}  // namespace vexa
