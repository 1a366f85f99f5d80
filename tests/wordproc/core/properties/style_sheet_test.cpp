#include "wordproc/core/properties/style_sheet.h"

#include <gtest/gtest.h>

#include "platform/files/files.h"
#include "platform/text/code_pages.h"
#include "support/documents.h"
#include "support/pdf_readers.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

class StyleSheet : public testing::Test {
 protected:
  TQXRTFProps props;
  TQXRTFStyleCollection& sheet = props.ParStyles();
};

TEST_F(StyleSheet, FindsStylesByNameAndClass) {
  sheet.SetQXCSS(u".Heading=\nQuote P=\ntd.cell=\ncell=\na.hot=", false);
  const struct {
    const char16_t *name, *cssClass, *found;
  } cases[] = {
      {u"heading", u"", u".Heading"},   {u".HEADING", u"", u".Heading"},
      {u".Heading", u"p", u".Heading"}, {u"quote p", u"x", u"Quote P"},
      {u"quote", u"P", u"Quote P"},     {u"quote", u"", u""},
      {u"cell", u"TD", u"td.cell"},     {u"cell", u"p", u"cell"},
      {u"A", u"hot", u"a.hot"},         {u"", u"", u""},
  };
  for (const auto& c : cases) {
    const TQXRTFStyleElement* found = sheet.FindStyle(c.name, c.cssClass);
    EXPECT_EQ(found ? found->Name() : u"", c.found) << ToUtf8(c.name);
  }
}

TEST_F(StyleSheet, OfOneNameTheFirstInTheSheetIsFoundAfterRenaming) {
  TQXRTFStyleElement *first = sheet.Add(u"A"), *second = sheet.Add(u"B"), *third = sheet.Add(u"C");
  first->SetName(u"D");
  EXPECT_EQ(sheet.GetStyle(u"A"), nullptr);
  EXPECT_EQ(sheet.GetStyle(u"D"), first);
  second->SetName(u"C");
  EXPECT_EQ(sheet.GetStyle(u"C"), second);
  third->SetName(u"D");
  EXPECT_EQ(sheet.GetStyle(u"D"), first);
}

TEST_F(StyleSheet, AddsANameOnceForEachDocument) {
  sheet.SetOptimizedSearch(true);
  EXPECT_EQ(sheet.FindStyle(u"A"), nullptr);
  TQXRTFStyleElement* first = sheet.Add(u"A", 1);
  EXPECT_EQ(first->ID(), 101);
  EXPECT_EQ(sheet.Add(u" a "), first);
  sheet.Add(u"A", 2)->SetIsDefault(true);
  sheet.Add(u"Kept", 2)->SetLocked({qxClearDoesNotDelete});
  sheet.ClearStyles(2);
  EXPECT_EQ(sheet.GetQXCSS(), u"A=\r\nKept=NoClear:1;");
  EXPECT_EQ(sheet.DefaultID(), -1);
  EXPECT_EQ(sheet.GetStyle(102), nullptr);
}

TEST_F(StyleSheet, TextKeepsFlagsAndBaseStylesThatComeLater) {
  const std::u16string text =
      u"A=Default:1;NoClear:1;NoOverride:1;Style:\"B's\";Next:'A';IndentLeft:1;TabR:5;\r\nB's=";
  sheet.SetQXCSS(text, false);
  EXPECT_EQ(sheet.GetQXCSS(), text);
  EXPECT_FALSE(sheet.FindTextStyle(u"A")->AHasAttrib(attr::OpenBaseStyle));

  sheet.SetQXCSS(u"b's=Alignment:1;\nC=", true);
  EXPECT_EQ(sheet.GetCSS(),
            u"A{mso-style-next:'A';text-align:center;margin-left:0.001in;}\r\nB\\'s{text-align:center;}\r\nC{"
            u"}\r\n");
  sheet.SetQXCSS(u"D=", false);
  EXPECT_FALSE(sheet.Items(0)->IsDefault());
}

TEST_F(StyleSheet, ABreakInATextDoesNotEndTheLine) {
  TQXRTFStyleElement& style = *sheet.Add(u"A");
  style.SetDescription(u"one\ntwo=2");
  style.TextStyle().ASet(attr::IndentLeft, 5);
  sheet.SetQXCSS(sheet.GetQXCSS(), false);
  EXPECT_EQ(sheet.Count(), 1);
  EXPECT_EQ(sheet.Items(0)->TextStyle().AGet(attr::IndentLeft), 5);
}

TEST_F(StyleSheet, ANameMayHoldAnEqualsSign) {
  sheet.AddStyle(u"a_b")->ASet(attr::IndentLeft, 1);
  sheet.AddStyle(u"a=b")->ASet(attr::IndentLeft, 2);
  sheet.AddStyle(u"c")->BindBaseStyleByName(u"a=b");
  for (const bool merge : {false, true}) {
    sheet.SetQXCSS(sheet.GetQXCSS(), merge);
    ASSERT_EQ(sheet.Count(), 3);
    EXPECT_EQ(sheet.FindTextStyle(u"a_b")->AGet(attr::IndentLeft), 1);
    EXPECT_EQ(sheet.FindTextStyle(u"c")->ABaseStyleName(), u"a=b");
    EXPECT_EQ(sheet.FindTextStyle(u"c")->AGetInherited(attr::IndentLeft), 2);
  }
}

TEST_F(StyleSheet, FilesHoldAnyScriptAndOlderOnesAreRead) {
  const test::TestFolder folder;
  const std::u16string path = FromUtf8(folder.Path("styles.txt"));
  for (const std::u16string text : {u"Überschrift=PAR_NAME:'é';", u"見出し=PAR_NAME:'é';"}) {
    sheet.SetQXCSS(text, false);
    sheet.SaveToFile(path);
    EXPECT_EQ(ReadWholeFile(path).starts_with("\xEF\xBB\xBF"), text[0] == u'見');
    sheet.Clear();
    sheet.LoadFromFile(path, false);
    EXPECT_EQ(sheet.GetQXCSS(), text);
  }
  TMemoryStream("\xDC=PAR_NAME:'\xD0\x96';").SaveToFile(path);
  sheet.LoadFromFile(path, false);
  EXPECT_EQ(sheet.GetQXCSS(), u"Ü=PAR_NAME:'Ж';");
}

TEST_F(StyleSheet, ACopiedStyleBringsItsBaseStyles) {
  TQXRTFProps other;
  other.SetStylesheetQXCSS(u"Unused=\nA=Default:1;CharFont:'Georgia';\nB=Style:'A';IndentLeft:1;");
  EXPECT_EQ(sheet.AddCopy(other.ParStyles().GetStyle(u"B")), 102);
  EXPECT_EQ(sheet.AddCopy(other.ParStyles().GetStyle(u"A")), 101);
  EXPECT_EQ(sheet.GetQXCSS(), u"A=Default:1;CharFont:'Georgia';\r\nB=Style:'A';IndentLeft:1;");
}

// Web pages bring rules for classes.
TEST(StylesOfADocument, AreFoundByTheirWholeNameFirst) {
  const auto document = DocumentWithText(u"text");
  TQXRTFStyleCollection& sheet = document->RTFProps()->ParStyles();
  sheet.SetQXCSS(u"Clause=\nBody=\nOther=\np.Body=\np.Note=", false);
  sheet.GetStyle(u"Other")->SetName(u".Clause");
  TParagraph& par = *document->FirstBodyPar();
  for (const auto& [name, found] : {std::pair{u"Clause", u"Clause"},
                                    {u"body", u"Body"},
                                    {u"Note", u"p.Note"},
                                    {u".clause", u".Clause"}}) {
    par.SetABaseStyleName(name);
    EXPECT_EQ(par.ABaseStyleName(), found);
  }
}

TEST(StylesOfADocument, ParagraphsAndCharactersKeepTheirStylesOverAReload) {
  const auto document = DocumentWithText(u"one\ntwo");
  TQXRTFProps& props = *document->RTFProps();
  props.SetStylesheetQXCSS(u"Stays=\nGoes=\nStrong=");
  TParagraph &first = *document->FirstBodyPar(), &second = *first.Next();
  first.SetStyle(u"Stays");
  second.SetStyle(u"Goes");
  first.SetCharAttr(
      0, props.Attributes().GetNewIndex(0, attr::CharStyleSheet, props.ParStyles().GetID(u"Strong")));

  props.SetStylesheetQXCSS(u"Strong=\nNew=\nStays=IndentLeft:5;");
  EXPECT_EQ(first.ABaseStyleName(), u"Stays");
  EXPECT_EQ(second.Style(), 0);
  EXPECT_EQ(props.Attributes().GetCharAttr(first.CharAttr(0)).Get(attr::CharStyleSheet),
            props.ParStyles().GetID(u"Strong"));

  first.ASet(attr::IndentLeft, 9);
  EXPECT_EQ(props.ParStyles().GetStyle(u"Stays")->OverwritePar({.parAttr = true}), 1);
  EXPECT_EQ(first.AGetInherited(attr::IndentLeft), 5);
}

}  // namespace
}  // namespace vexa
