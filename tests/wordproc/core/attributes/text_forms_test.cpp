/*
 * Checks that a text style survives being written as text and read back, in three forms: attribute
 * text, name=value lines and style sheets. It also pins the exact spelling of that text, the
 * handling of malformed input and the CSS output. The round trips fill a style with SetEveryCode,
 * write it, read it into a style that belongs to other properties, and compare the two through
 * MeaningsOf. That detour is needed because fonts, strings and colours are stored as indexes into
 * the properties of their own style.
 */
#include <gtest/gtest.h>

#include <random>

#include "platform/text/code_pages.h"
#include "wordproc/core/attributes/code_values.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

using namespace std::literals;

// Gives every code up to the last a value of its kind, and adds tab stops.
void SetEveryCode(TQXTextStyle& style, int lastCode) {
  // The counter is a uint8_t, so lastCode must stay below 255 or the loop would not end.
  for (uint8_t code = 1; code <= lastCode; ++code) {
    // The strings hold the characters that the text forms use themselves, such as quotes,
    // semicolons and colons, and the even codes add a NUL, which only the sv suffix keeps from
    // ending the literal. Plain numbers differ by code and include negative ones: code 17 gets
    // 119, code 24 gets -24.
    if (code == attr::CharFont)
      style.ASetFontName(u"Bob's 明朝");
    else if (HoldsText(code))
      style.ASetStringProp(code, code % 2 ? u"it's, a;b=c:Ж" : u"\0\"É\",\x01;😀"sv);
    else if (KindOfCode(code) == qxexCOLOR)
      style.ASetColor(code, 0x010203u * code & 0xFFFFFF);
    else
      style.ASet(code, HoldsColour(code) ? 3 : code % 3 ? code * 7 : -code);
  }
  // The stops are added out of order and include a negative position, a fill with its own colour,
  // and a bar.
  style.TabstopAdd(-720, tkDecimal, tkHyphen, style.RTFProps()->AddColor(0xABCDEF));
  style.TabstopAdd(9000, tkRight, tkEqualSig);
  style.TabstopAdd(500, tkBarTab);
}

// What the values mean, so that styles of different properties can be compared.
std::vector<std::string> MeaningsOf(const TQXTextStyle& style) {
  const TQXRTFProps& props = *style.RTFProps();
  std::vector<std::string> meanings;
  for (uint32_t word : style.Words()) {
    const uint8_t code = AttrCode(word);
    const int value = AttrValue(word);
    meanings.push_back(std::to_string(code) + ' ' +
                       (code == attr::CharFont ? ToUtf8(props.GetFontName(value))
                        : HoldsText(code)      ? ToUtf8(props.ANumberToString(value))
                        : HoldsColour(code)    ? props.GetColorName(value)
                                               : std::to_string(value)));
  }
  // Bits 6 to 13 of a tab word hold the colour index. They are cleared and the colour's name is
  // put in their place, so equal stops match even if the colour has another index.
  for (uint32_t word : style.TabWords())
    meanings.push_back(std::to_string(word & ~0x3FC0u) + props.GetColorName(TabStop::FromWord(word).colour));
  return meanings;
}

class TextForms : public testing::Test {
 protected:
  // The fillers take up indexes in the second properties, so an index copied over without
  // translation would show up as a different font, colour or string.
  TextForms() {
    otherProps.AddFontName(u"Filler");
    otherProps.AddColor(0x777777);
    otherProps.AStringToNumber(u"filler");
  }
  TQXRTFProps props, otherProps;
  TQXTextStyle style{&props}, other{&otherProps};
};

TEST_F(TextForms, EveryCodeSurvivesAttributeText) {
  SetEveryCode(style, attr::kLast);
  for (bool abbreviated : {false, true}) {
    other.ASetQXSS(style.AGetQXSS({.abbreviated = abbreviated}), {.abbreviated = abbreviated});
    EXPECT_EQ(MeaningsOf(other), MeaningsOf(style));
  }
  TQXTextStyle sibling(&props);
  // This form writes bare numbers for codes and tab stops. The sibling shares the properties of
  // style, so the raw words can be compared directly.
  sibling.ASetQXSS(style.AGetQXSS({.onlyUsePTag = true}));
  EXPECT_EQ(sibling.Words(), style.Words());
  EXPECT_EQ(sibling.TabWords(), style.TabWords());
}

TEST_F(TextForms, EveryCodeOfTheirRangesSurvivesNameValueLines) {
  const TQXStyleAsIniOptions all{qxINI_CharAttr, qxINI_ParAttr, qxINI_Borders, qxINI_ParSpecial,
                                 qxINI_Tabstops};
  SetEveryCode(style, attr::kLastSpecial);
  TStringList lines;
  // One line for each code, and one for each of the three tab stops.
  EXPECT_EQ(style.AGetAsINI(lines, all), attr::kLastSpecial + 3);
  other.ASetAsINI(lines, all);
  EXPECT_EQ(MeaningsOf(other), MeaningsOf(style));
}

TEST_F(TextForms, EveryCodeSurvivesStyleSheetText) {
  TQXTextStyle& written = *props.ParStyles().AddStyle(u"Заголовок 1");
  SetEveryCode(written, attr::kLast);
  otherProps.SetStylesheetQXCSS(props.StylesheetQXCSS());
  const TQXTextStyle* read = otherProps.ParStyles().FindTextStyle(u"Заголовок 1");
  ASSERT_NE(read, nullptr);
  EXPECT_EQ(MeaningsOf(*read), MeaningsOf(written));
}

TEST_F(TextForms, AttributeTextHasItsStoredForms) {
  style.ASetProp(attr::CharFontSize, 1200).ASetProp(attr::IndentLeft, 720).TabstopAdd(1440, tkLeft);
  EXPECT_EQ(style.AGetQXSS(), "CharFontSize:1200;IndentLeft:720;TabL:1440;");
  EXPECT_EQ(style.AGetQXSS({.abbreviated = true}), "cS:1200;IL:720;TabL:1440;");
  EXPECT_EQ(style.AGetQXSS({.onlyUsePTag = true}), "P3:1200;P17:720;Tab:259522560;");
  // Turning charAttr off does not drop the font size here; it is written by number instead of by
  // name. Turning tabAttr off does drop the stop.
  EXPECT_EQ(style.AGetQXSS({.charAttr = false, .tabAttr = false}), "P3:1200;IndentLeft:720;");
  // The list of codes limits the output to those it names.
  EXPECT_EQ(style.AGetQXSS({.tabAttr = false}, std::array<uint8_t, 1>{attr::IndentLeft}), "IndentLeft:720;");
  style.AClear();
  style.SetQXATName(u"a'b\"c");
  // The text contains a single quote, so it is wrapped in double quotes, and the double quote
  // inside it is lost.
  EXPECT_EQ(style.AGetQXSS(), "PAR_NAME:\"a'bc\";");
}

// A bad entry is dropped and reading goes on with the next one. Bad here means a space before the
// colon, an unknown or disallowed name, code 0, trailing letters after a number, a number too
// large, or an unknown colour. A closing quote ends an entry without a semicolon, and an open
// quote runs to the end of the text.
TEST_F(TextForms, TheReaderSkipsWhatItDoesNotUnderstand) {
  const std::pair<const char*, const char*> cases[] = {
      {"IndentLeft : 720; indentright: 5", "IndentRight:5;"},
      {"cS:1200;P0:5;P3:900;IndentLeft:12x;SpaceAfter:99999999999;", "CharFontSize:900;"},
      {"CharColor:clRed;BGColor:1;FGColor:bogus;", "CharColor:clRed;BGColor:clRed;"},
      {"NumberTextW:'a'P17:1;PAR_NAME:'open;end", "NumberTextW:'a';IndentLeft:1;PAR_NAME:'open;end';"},
      {"nothing at all", ""},
  };
  for (const auto& [text, result] : cases) {
    // Without merge the old contents are replaced, so one case does not leak into the next.
    style.ASetQXSS(text);
    EXPECT_EQ(style.AGetQXSS(), result);
  }
  // The last case left the style empty, so the empty result shows that merging Name and Style
  // added nothing.
  style.ASetQXSS("Name:'A';Style:'B';", {.merge = true});
  EXPECT_EQ(style.AGetQXSS({.names = true}), "");
}

TEST_F(TextForms, NumberTextsAreCutAt40Characters) {
  const std::u16string fifty(50, u'Ж');
  // The long name cuts the text to 40 characters on reading, while the short name keeps all 50.
  // That second text is down to 40 once it has been written and read again.
  style.ASetQXSS(u"NumberTextA:'" + fifty + u"';NTB:'" + fifty + u"';", {.abbreviated = true});
  EXPECT_EQ(style.AGetStringProp(attr::NumberTEXTA), fifty.substr(0, 40));
  EXPECT_EQ(style.AGetStringProp(attr::NumberTEXTB), fifty);
  other.ASetQXSS(style.AGetQXSS({.abbreviated = true}), {.abbreviated = true});
  EXPECT_EQ(other.AGetStringProp(attr::NumberTEXTB), fifty.substr(0, 40));
}

TEST_F(TextForms, WhatIsReadFromDamagedTextCanBeWrittenAndReadAgain) {
  SetEveryCode(style, attr::kLast);
  const std::string sound = style.AGetQXSS();
  // The fixed seed gives the same damage on each run.
  std::mt19937 random(1);
  for (int round = 0; round < 200; ++round) {
    std::string text = sound;
    // The literal has eight characters and its closing NUL, so % 9 can also put a NUL into the
    // text.
    for (int hit = 0; hit < 40; ++hit) text[random() % text.size()] = "':;\"-9P\xFF"[random() % 9];
    other.ASetQXSS(text);
    style.ASetQXSS(other.AGetQXSS());
    // The damaged text may lose entries on the first reading; what counts is that the tab stops
    // that were read survive the second.
    ASSERT_EQ(style.TabstopCount(), other.TabstopCount());
  }
}

TEST_F(TextForms, NameValueLinesKnowFriendlyNames) {
  TStringList lines;
  lines.SetText(
      u"Size=12\nbold=1\nItalic=0\nKeepTogther=1\nAlign=2\n/* note=1\nFont=Georgia\nIsDefault=1\nName=New");
  TQXRTFStyleElement& element = *props.ParStyles().Add(u"Old");
  // Size 12 becomes 1200. Bold and italic are bits 1 and 2, so bold on and italic off give mask 3
  // with 1 switched on. Align leaves no trace because qxINI_ParAttr is not among the options.
  EXPECT_EQ(element.TextStyle().ASetAsINI(lines, {qxINI_Names, qxINI_CharAttr, qxINI_ParSpecial}, &element),
            2);
  EXPECT_EQ(props.ParStyles().GetQXCSS(),
            u"New=Default:1;CharFontSize:1200;CharStyleMask:3;CharStyleON:1;ParKeep:1;CharFont:'Georgia';");
  // Name=New renamed the element in place, and the search ignores case.
  EXPECT_EQ(props.ParStyles().FindStyle(u"new"), &element);

  style.ASetQXSS("IndentLeft:1;CharFontSize:900;TabFill:1;TabL:1440;");
  lines.Clear();
  // The indent is left out for want of qxINI_ParAttr.
  style.AGetAsINI(lines, {qxINI_CharAttr, qxINI_Tabstops});
  EXPECT_EQ(lines.Text(), u"CharFontSize=900\r\nTabL=1440.@clBlack\r\n");
}

// Lengths are in twips: 720 is half an inch, or 48 pixels at 15 twips each, and -360 gives -24.
// Font sizes are in hundredths of a point. A shading of 20 leaves 80 percent of 255, which is cc
// in hex. Of the three backgrounds, FGColor wins. Border flags 15 cover all four sides and give
// the short form, while flag 1 names the left side alone.
TEST_F(TextForms, WritesCss) {
  const struct {
    const char* attributes;
    CSSWriting options;
    const char* css;
  } cases[] = {
      {"IndentLeft:720;IndentRight:720;SpaceBefore:0;SpaceAfter:0;", {}, "margin:0.00in 0.50in;"},
      {"IndentFirst:-360;",
       {.basisIndent = 720, .writePXValues = true},
       "text-indent:-24.00px;margin-left:48.00px;"},
      {"IndentLeft:720;IndentFirst:1;LineHeight:150;",
       {.createCRNL = true, .ignoreMargins = true},
       "line-height:1.50;\r\n"},
      {"P24:15;P25:15;P26:15;P27:15;", {.writePXValues = true}, "padding:1.00px 1.00px 1.00px 1.00px;"},
      {"CharStyleON:433;",
       {},
       "font-weight:bold;font-variant: small-caps;text-transform: uppercase;vertical-align: super;"},
      {"CharBGColor:clLime;BGColor:clBlue;FGColor:clRed;", {}, "background-color:red;"},
      {"ShadingValue:20;", {}, "background-color:#cccccc;"},
      {"CharFont:\"a'<b&\\\";CharFontSize:1050;",
       {},
       "font-family:'a\\27 \\3C b\\26 \\5C ';font-size:10.50pt;"},
      {"CharFontSize:1050;Alignment:3;", {.charAttr = false}, "text-align:justify;"},
      {"BorderFlags:15;BorderWidth:14;",
       {.addBorderProps = true},
       "border-style:solid;border-width:1px;border-color:black;"},
      {"BorderFlags:512;",
       {.addBorderProps = true},
       "border-style:solid;border-width:1px;border-color:black;"},
      {"BorderFlags:1;BorderWidthL:15;BorderColor:clRed;",
       {.addBorderProps = true},
       "border-left-style:solid;border-left-width:1px;border-left-color:red;"},
      {"BorderFlags:1;BorderWidthL:20;BorderTypeL:4;",
       {.addBorderProps = true},
       "border-left-style:double;border-left-width:4px;border-left-color:black;"},
      {"PaddingAll:30;PaddingLeft:15;", {.writePXValues = true}, "padding:2.00px 2.00px 2.00px 1.00px;"},
  };
  for (const auto& c : cases) {
    style.ASetQXSS(c.attributes);
    EXPECT_EQ(ToUtf8(style.AGet_CSS(c.options)), c.css);
  }
}

}  // namespace
}  // namespace vexa
