#include "formats/css/css_parser.h"

#include <gtest/gtest.h>

#include "formats/css/css_attributes.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/attributes/css_string.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

TEST(CssParser, ValuesBecomeTwipsAndColours) {
  for (const auto& [css, twips] : std::initializer_list<std::pair<const char16_t*, int>>{{u"12pt", 240},
                                                                                         {u"1in", 1440},
                                                                                         {u"2.54cm", 1440},
                                                                                         {u"25.4mm", 1440},
                                                                                         {u"96PX", 1440},
                                                                                         {u"-5pt", -100},
                                                                                         {u"1.5", 2160},
                                                                                         {u"50%", 0},
                                                                                         {u"1em", 0},
                                                                                         {u"auto", 0}})
    EXPECT_EQ(TQXCSSParserAtom(css).AsTwips(), twips) << ToUtf8(css);
  EXPECT_EQ(TQXCSSParserAtom(u"12").GetTwips(qx_ptValue), 240);
  for (const char16_t* red : {u"Red", u"#ff0000", u"#F00", u"$000000FF", u"clRed", u"rgb(255, 0, 0)"})
    EXPECT_EQ(TQXCSSParserAtom(red).AsColor(), 0xFFu) << ToUtf8(red);
  // On white paper.
  for (const auto& [css, colour] : std::initializer_list<std::pair<const char16_t*, Colour>>{
           {u"rgba(0,0,0,.05)", 0xF2F2F2},
           {u"rgb(0 51 102 / 80%)", 0x855C33},
           {u"#003366cc", 0x855C33},
           {u"#036c", 0x855C33},
           {u"hsl(210, 100%, 20%)", 0x663300},
           {u"hsla(-30deg 50% 50% / 1)", 0x8040BF},
           {u"linear-gradient(90deg, #036 0%, rgba(0, 102, 204, 1) 100%)", 0x994C00},
           {u"-webkit-linear-gradient(top, white, transparent)", 0xFFFFFF},
           {u"rgb(var(--ink), 1)", kNoColour},
           {u"linear-gradient(linear-gradient(red))", kNoColour}})
    EXPECT_EQ(TQXCSSParserAtom(css).AsColor(), colour) << ToUtf8(css);
  EXPECT_EQ(TQXCSSParserAtom(u"grey").AsColor(), TQXCSSParserAtom(u"gray").AsColor());
  for (const char16_t* none : {u"decade", u"matte", u"clNone", u"#12", u"1px"})
    EXPECT_EQ(TQXCSSParserAtom(none).AsColor(), kNoColour) << ToUtf8(none);
  EXPECT_THROW(TQXCSSParserAtom(u"1mm").AsInteger(), ConvertError);
}

TEST(CssParser, SheetsAreTakenApart) {
  for (const auto& [css, expected] : std::initializer_list<std::pair<const char16_t*, const char*>>{
           {u"h1, p.a#b { COLOR : red } i {}", "h1 {color:red }\r\np.a#b {color:red }\r\n"},
           {u"p{margin:5px 0;x}", "p {margin:5px 0 }\r\n"},
           {u"p{a:url(http://h/a;b) 'c;d';b:1 !important}", "p {a:url(http://h/a;b) \"c;d\" ;b:1 }\r\n"},
           {u"p{border:1px solid rgb(1, 2, 3)}", "p {border:1px solid #010203 }\r\n"},
           {u"p{a:b}--> <!-- q{c:d}", "p {a:b }\r\nq {c:d }\r\n"},
           {u"p{font.family:'O\\27 Neil'}", "p {font-family:\"O'Neil\" }\r\n"},
           {u"@import 'a'; @media screen{a{b:1} c{d:2}} @media tv, print{e{f:3}} g{h:4}",
            "e {f:3 }\r\ng {h:4 }\r\n"},
           // Rules within rules, without a brace, and before one that the end closes.
           {u"a{b:1;c{d:2} @media print{d:2} e:3} f{g:4}", "a {b:1 ;e:3 }\r\nf {g:4 }\r\n"},
           {u"a{b:1; c{d:2} f{g:4}", "a {b:1 ;cd:2 }\r\nf {g:4 }\r\n"},
           {u"a{c{d:2}} f{g:4", "f {g:4 }\r\n"}}) {
    TQXCSSParser sheet;
    sheet.SetAsString(css);
    EXPECT_EQ(ToUtf8(sheet.AsString()), expected);
  }
  EXPECT_FALSE(TQXCSSParserStyle(u"a:b:c").AllOK());
  EXPECT_TRUE(TQXCSSParserStyle(u"'border-top:solid'").HasValue(u"border", {u"dotted", u"solid"}));
}

TEST(CssAttributes, DeclarationsBecomeAttributes) {
  using namespace attr;
  constexpr int kAbsent = -99;
  struct Case {
    const char16_t* css;
    std::vector<std::pair<uint8_t, int>> expected;
  };
  const Case cases[] = {
      {u"font-size:12", {{CharFontSize, 1200}}},
      {u"font-size:12pt;font-size:inherit", {{CharFontSize, 1200}}},
      {u"font:bold 10px/1.5 Courier New, serif", {{CharFontSize, 750}, {CharStyleON, 1}}},
      {u"margin:10pt 20pt", {{SpaceBefore, 200}, {SpaceAfter, 200}, {IndentLeft, 400}, {IndentRight, 400}}},
      {u"padding:1pt 2pt 3pt 4pt",
       {{PaddingTop, 20}, {PaddingRight, 40}, {PaddingBottom, 60}, {PaddingLeft, 80}}},
      {u"margin:-5pt auto;text-indent:-5pt",
       {{SpaceBefore, -36}, {IndentLeft, kAbsent}, {IndentFirst, -100}}},
      {u"border:1px dashed;border-top:none",
       {{BorderFlags, 13}, {BorderWidthB, 15}, {BorderTypeL, kLineDashed}}},
      {u"border-left:0.5in dotted", {{BorderFlags, 1}, {BorderTypeL, kLineDotted}, {BorderWidthL, kAbsent}}},
      {u"border-top:0", {{BorderFlags, 0}}},
      {u"letter-spacing:2pt;letter-spacing:normal", {{CharSpacing, 40}}},
      {u"letter-spacing:0", {{CharSpacing, kAbsent}}},
      {u"border:1px solid;border-width:2px;border-style:dotted",
       {{BorderWidthL, 30}, {BorderTypeB, kLineDotted}}},
      // Files of former versions have the width of each line, in inches.
      {u"border-top:3px double;border-left:double 0.0312in;border-right:10px double",
       {{BorderWidthT, 15}, {BorderWidthL, 45}, {BorderWidthR, 150}}},
      {u"background:#333", {{ShadingValue, 100}, {CharBGColor, kAbsent}}},
      {u"line-height:12pt;line-height:1.5", {{LineHeight, 150}, {SpaceBetween, kAbsent}}},
      {u"text-align:justify;vertical-align:bottom;list-style:square",
       {{Alignment, 3}, {VertAlignment, 2}, {NumberMode, 15}}},
      {u"width:50%;page-break-before:always", {{COLWIDTH_PC, 5000}, {ParFlags, 0x100}}},
      {u"color:red;color:nonsense;background-color:red", {{CharColor, kAbsent}, {ShadingValue, 100}}}};
  TQXRTFProps props;
  for (const Case& each : cases) {
    TQXTextStyle style(&props);
    style.ASet_CSS(each.css, false);
    for (const auto& [code, value] : each.expected)
      EXPECT_EQ(style.AGetDef(code, kAbsent), value) << ToUtf8(each.css) << ' ' << QXCodeRecord(code).name;
  }
}

TEST(CssAttributes, TheFirstKnownFontOfAListIsTaken) {
  const std::pair<const char16_t*, const char16_t*> cases[] = {{u"No Such Font,Georgia,Arial", u"Georgia"},
                                                               {u"Helvetica Neue, Arial", u"Arial"},
                                                               {u"No Such Font, sans-serif", u"Arial"},
                                                               {u"'No Such Font'", u"No Such Font"},
                                                               {u"No Such Font, Nor This", u"No Such Font"}};
  TQXRTFProps props;
  for (const auto& [list, name] : cases) {
    TQXTextStyle style(&props);
    style.ASet_CSS(std::u16string(u"font-family:") + list, false);
    EXPECT_EQ(style.AGetFontName(), name);
  }
}

TEST(CssAttributes, WhatAStyleWritesComesBack) {
  TQXRTFProps props;
  TQXTextStyle style(&props), back(&props);
  style.ASet_CSS(u"font-family:Times New Roman, serif;margin:1in 2in 3in 4in;border-left:2px solid red",
                 false);
  EXPECT_EQ(style.AGetFontName(), u"Times New Roman");
  back.ASet_CSS(u"font:italic 12px/1.5 Courier New, serif", false);
  EXPECT_EQ(back.AGetFontName(), u"Courier New");
  style.ASetFontName(u"O'Neil <1>");
  back.ASet_CSS(style.AGet_CSS({.addBorderProps = true}), false);
  EXPECT_EQ(back.AGetFontName(), u"O'Neil <1>");
  EXPECT_EQ(back.AGet(attr::IndentLeft), 4 * 1440);
  EXPECT_EQ(back.AGetBorderColor(BlLeft), 0xFFu);
}

// As in the pages that are saved for browsers.
TEST(CssParser, NamesMayHoldAnySignEscaped) {
  for (const char16_t* name :
       {u"\u00DCberschrift 1", u"Normal_(Web)", u"1.1 Clause", u"-2,a:b>c#d", u"\U0001F600"}) {
    TQXCSSParser sheet;
    sheet.SetAsString(u'.' + CssName(name) + u",.b{c:d}");
    ASSERT_EQ(sheet.StyleCount(), 2) << ToUtf8(CssName(name));
    EXPECT_EQ(sheet.GetAStyle(0).Name, u'.' + std::u16string(name));
    EXPECT_EQ(sheet.GetAStyle(0).selector.aName, name);
    EXPECT_TRUE(sheet.GetAStyle(0).selector.isSingle);
  }
  for (const char16_t* several : {u"a b", u"a>b", u"a.b.c"}) EXPECT_FALSE(QXCSS::ParseName(several).isSingle);
}

TEST(CssAttributes, SheetsFillStylesAndRulesFillRuns) {
  TQXRTFProps props;
  EXPECT_EQ(props.ParStyles().SetCSS(u"p {color:red} h1 {}", true), 1);
  EXPECT_EQ(props.ParStyles().SetCSS(u"p {color:red} h1 {}", true, {qxAddEmptyStyles}), 2);
  EXPECT_EQ(props.ParStyles().FindTextStyle(u"p")->AGetColor(attr::CharColor), 0xFFu);

  // Names with blanks, commas and apostrophes are found by these.
  TQXRTFProps saved;
  for (const char16_t* name : {u"Title, big", u"Author's note"})
    saved.ParStyles().Add(name)->TextStyle().ASetColor(attr::CharColor, 0xFF);
  EXPECT_EQ(props.ParStyles().SetCSS(saved.ParStyles().GetCSS(), true), 2);
  for (const char16_t* name : {u"Title, big", u"Author's note"})
    EXPECT_EQ(props.ParStyles().FindTextStyle(name)->AGetColor(attr::CharColor), 0xFFu);

  TQXStoredCharAttrInterface run(&props);
  run.SetCSStyle(u"font-weight:bold");
  EXPECT_EQ(run.CSStyle(), u"font-weight:bold;");
  TQXCharAttr record = run.CA();
  const TQXCSSParserStyle rule(u"font-style:italic;text-align:right;margin-left:1in");
  TQXCSSParserStyleQX{rule}.ApplyToAttr(props, record);
  EXPECT_EQ(record.StylesOn() & record.StyleMask(), (WrtStyle{afsBold, afsItalic}));

  TStringList lines;
  TQXCSSParserStyleQX{rule}.GetQXValues(lines);
  EXPECT_EQ(lines.Text(), u"Italic=1\r\nAlign=2\r\nIndentLeft=1440\r\n");
}

}  // namespace
}  // namespace vexa
