#include "wordproc/core/properties/number_styles.h"

#include <gtest/gtest.h>

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "support/documents.h"
#include "support/growth.h"
#include "vexa/host/number_style.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

class Numbering : public testing::Test {
 protected:
  // Makes a paragraph for each level and returns the numbers that they show. Level -1 is plain text.
  std::string NumbersOf(int id, std::initializer_list<int> levels) {
    TQXRTFDataBlock& body = *document->Body();
    body.Clear(true);
    for (int level : levels) {
      TParagraph* paragraph = body.AppendNewPar(true);
      if (level >= 0) paragraph->SetNumbering(id, level, true);
    }
    body.RenumberText();
    std::string numbers;
    for (TParagraph* paragraph = body.FirstPar(); paragraph; paragraph = paragraph->Next())
      numbers += ToUtf8(paragraph->GetNumberText().text) + ' ';
    return numbers;
  }

  std::unique_ptr<TQXRTFDataCollectionBase> document = EmptyDocument();
  TQXRTFProps& props = *document->RTFProps();
  TQXRTFNumberStyleCollection& styles = props.NumberStyles();
};

TEST_F(Numbering, NineLevelsCountAndRestart) {
  EXPECT_EQ(NumbersOf(-1, {1, 2, 2, 3, 4, 5, 5, 6, 7, 8, 9, 1, 2}),
            "I. A. B. 1. a) (i) (ii) (a) (1) (1) (1) II. A. ");
  OutlineLevels levels;
  styles.NewOutlineGroup(true, levels, 360);
  EXPECT_EQ(NumbersOf(levels[0]->ID(), {1, 2, 2, 3, 3, 3, 4, 5, 6, 7, 8, 9, 1, 2}),
            "1. 1.1. 1.2. 1.2.1. 1.2.2. 1.2.3. 1.2.3.1. 1.2.3.1.1. 1.2.3.1.1.1. 1.2.3.1.1.1.1. "
            "1.2.3.1.1.1.1.1. 1.2.3.1.1.1.1.1.1. 2. 2.1. ");
  styles.NewOutlineGroup(false, levels, 360);
  EXPECT_EQ(NumbersOf(levels[0]->ID(), {1, 2, 3, 4, 5, 6, 7, 8, 9}), "1) a) i) (1) (a) (i) 1. a. i. ");
  ASSERT_EQ(styles.GetOutlineList().size(), 3u);
  EXPECT_EQ(styles.GetOutlineList()[0].text, u"I. A. 1. a) (i) (a) (1) (1) (1) ");
}

// Each item of a list shows it anew.
TEST_F(Numbering, EndlessTextsBesideNumbersAreCut) {
  const std::u16string endless(100'000, u'y');
  const NumberStyleRequest request{.kind = qx_1, .textB = endless};
  const int id = styles.AddNumberStyle(request);
  EXPECT_EQ(styles.AddNumberStyle(request), id);
  styles.FindNumberStyle(id, 1)->SetTextA(endless);
  EXPECT_EQ(NumbersOf(id, {0}), std::string(kLongestMark, 'y') + '1' + std::string(kLongestMark, 'y') + ' ');

  TQXRTFNumberingStyle& roman = *styles.FindNumberStyle(id, 1);
  roman.SetStyle(qx_lg_i);
  roman.TextStyle().ASet(attr::Number_STARTAT, 30'000);
  roman.TextStyle().ASetStringProp(attr::NumberTEXT, std::u16string(kLongestMark, u'\0'));
  EXPECT_LT(NumbersOf(id, {0}).size(), 2 * kLongestMark);
}

TEST_F(Numbering, ItemsOfALongRunFollowTheirOuterLevel) {
  OutlineLevels levels;
  styles.NewOutlineGroup(true, levels, 360);
  const int id = levels[0]->ID();
  NumbersOf(id, {1, 1, 2});
  TQXRTFDataBlock& body = *document->Body();
  TParagraph* middle = body.FirstPar()->Next();
  TParagraph* early = middle->Next();
  TParagraph* last = nullptr;
  for (int i = 0; i < 5000; ++i) (last = body.AppendNewPar(true))->SetNumbering(id, 2, true);
  body.RenumberText();
  for (TParagraph* item = early; item; item = item->Next())
    ASSERT_TRUE(item->GetNumberText().text.starts_with(u"2."));

  // What an earlier item has found must not outlast a change of level or the end of a paragraph.
  EXPECT_EQ(early->GetNumberText().text, u"2.1.");
  middle->SetNumberingLevel(2);
  body.RenumberText();
  EXPECT_EQ(last->GetNumberText().text, u"1.5002.");
  middle->SetNumberingLevel(1);
  body.RenumberText();
  EXPECT_EQ(early->GetNumberText().text, u"2.1.");
  middle->UnlinkParagraph().reset();
  EXPECT_EQ(last->GetNumberText().text, u"1.5001.");
}

// The first item of each list is its only outer one, and far from the later ones.
TEST_F(Numbering, ItemsOfManyListsInTurnFindTheirOuterLevels) {
  constexpr int kLists = 50, kItems = 500;
  std::vector<int> ids;
  for (OutlineLevels levels; std::ssize(ids) < kLists; ids.push_back(levels[0]->ID()))
    styles.NewOutlineGroup(true, levels, 360);
  TQXRTFDataBlock& body = *document->Body();
  body.Clear(true);
  for (int i = 0; i < kItems; ++i)
    body.AppendNewPar(true)->SetNumbering(ids[i % kLists], i < kLists ? 1 : 3, true);
  body.RenumberText();
  int i = 0;
  for (const TParagraph* item = body.FirstPar(); item; item = item->Next(), ++i)
    ASSERT_EQ(ToUtf8(item->GetNumberText().text),
              i < kLists ? "1." : "1.1." + std::to_string(i / kLists) + ".");
}

TEST_F(Numbering, SimpleListsStartAgainAfterPlainText) {
  EXPECT_EQ(NumbersOf(qx_i, {0, 0, 0, 0, -1, 0}), "i. ii. iii. iv.  i. ");
  EXPECT_EQ(NumbersOf(styles.FindBulletStyle()->ID(), {0, 0}), "• • ");
}

TEST_F(Numbering, ParagraphsTakeTheirNumberingFromTheirStyles) {
  props.SetStylesheetQXCSS(u"H1=NumberStyle:120;NumberLevel:1;\nH2=Style:'H1';NumberLevel:2;");
  TParagraph& paragraph = *document->FirstBodyPar();
  paragraph.SetStyle(u"H2");
  EXPECT_EQ(paragraph.GetNumberStyleEx().element, styles.FindLevel(1, 2));
  paragraph.SetNumberingLevel(3);
  EXPECT_EQ(paragraph.GetNumberStyleEle(), styles.FindLevel(1, 3));
  EXPECT_EQ(paragraph.AGet(attr::IndentLeft), 1080);
  paragraph.ASet(attr::NumberFLAGS, kNumberSkip);
  EXPECT_FALSE(paragraph.IsNumbered());

  paragraph.AClear();
  EXPECT_TRUE(paragraph.IsNumbered());
  document->SetFormatOptionsEx3({qxDisableNumberPropsInStyles});
  EXPECT_FALSE(paragraph.IsNumbered());
}

TEST(NumberStyles, PatternsSurviveTheirTextForm) {
  TQXRTFProps props, other;
  OutlineLevels levels;
  const int group = props.NumberStyles().NewOutlineGroup(true, levels, 360);
  levels[1]->SetNumberText(u"Глава {1}-{2}:");
  other.NumberStyles().SetQXCSS(props.NumberStyles().GetQXCSS(), false);
  const TQXRTFNumberingStyle* second = other.NumberStyles().FindLevel(group, 2);
  ASSERT_NE(second, nullptr);
  EXPECT_EQ(second->NumberText(), u"Глава {1}-{2}:");
  EXPECT_EQ(second->TextB(), u"Глава ");
  EXPECT_EQ(second->TextA(), u":");
  EXPECT_TRUE(second->TextStyleInherited().AHasAttrib(attr::NumberFLAGS));
}

TEST(NumberStyles, NewNumbersAndGroupsAreNotInUse) {
  TQXRTFProps props;
  TQXRTFNumberStyleCollection& styles = props.NumberStyles();
  EXPECT_EQ(props.NewOutlineGroup(), 2);
  styles.ClearStyles();
  EXPECT_EQ(styles.Add(u"OutSty3_101")->Group(), 3);
  EXPECT_EQ(styles.Add()->ID(), 102);
  EXPECT_EQ(props.NewOutlineGroup(), 4);
  EXPECT_EQ(styles.Add(u"NumSty_x")->ID(), -1);
  EXPECT_THROW(styles.Add(u"Heading"), Error);

  const int id = styles.AddNumberStyle({.kind = qx_a, .textB = u"No", .font = u"Georgia", .indent = 100});
  EXPECT_EQ(styles.AddNumberStyle({.kind = qx_a, .textB = u"No", .font = u"GEORGIA"}), id);
  EXPECT_NE(styles.AddNumberStyle({.kind = qx_a, .textB = u"NO", .font = u"Georgia"}), id);
}

TEST(NumberStyles, OfATextThatGoesTakeTimeInStepWithAllLists) {
  ExpectAtMostTimes(40, 50, 800, [](int lists) {
    const auto document = DocumentWithText(u"x");
    TQXRTFProps& props = *document->RTFProps();
    std::array<TQXRTFNumberingStyle*, 3> levels;
    for (int list = 0; list < lists; ++list)
      props.NumberStyles().AddOutlineGroup(levels, props.NumberStyles().AddOutlineGroup(levels, 0));
    props.NumberStyles().Add({}, document->DocumentBit());
    const std::clock_t start = std::clock();
    props.TextGoes(*document, StylesFate::TextsGo);
    return static_cast<double>(std::clock() - start);
  });
}

TEST(NumberStyles, OfThousandsOfJoinedTextsTakeTimeInStepWithTheirNumber) {
  ExpectAtMostTimes(70, 200, 2400, [](int texts) {
    const auto source = DocumentWithText(u"a\nb\nc\nd\ne\nf\ng\nh\ni\nj\nk\nl\nm\nn\no\np\nq\nr\ns\nt");
    const auto joined = DocumentWithText(u"");
    TQXRTFProps& props = *source->RTFProps();
    joined->SetRTFProps(&props);
    const std::clock_t start = std::clock();
    for (int text = 0; text < texts; ++text) {
      TQXRTFNumberingStyle& list = *props.NumberStyles().Add({}, source->DocumentBit());
      list.SetGroup(10 + text);
      list.SetLevelInGroup(1);
      source->FirstBodyPar()->SetNumbering(list.ID(), 1, true);
      joined->AppendText(*source->Body(), *joined->Body(), {});
      props.TextGoes(*source, StylesFate::TextsGo);
      EXPECT_EQ(props.NumberStyles().GetStyle(list.ID()), &list);
    }
    return static_cast<double>(std::clock() - start);
  });
}

TEST(NumberStyles, HostsChangeAndDeleteThem) {
  TQXRTFProps props;
  TQXRTFNumberingStyle& style = *props.NumberStyles().FindNumberStyle(qx_1, 0);
  IQXNumberStyle& host = *style.HostInterface();
  host.Set_Size(10.5f);
  host.Set_Mode(qx_lg_a);
  host.Set_Mode(77);
  host.Set_Color(0xFF);
  host.Set_TextA(WideString(u")").Get());
  host.Command(1, 11);
  WideString text;
  EXPECT_EQ(host.Get_QXCSS(text.Receive()), kStatusOk);
  EXPECT_EQ(text.View(), u"NumberMode:4;NumberINDENT:360;NumberTEXTA:')';CharFontSize:1050;CharColor:clRed;");
  EXPECT_EQ(style.Locked(), (TQXRTFStyleElementLocks{qxClearDoesNotDelete, qxLoadDoesNotOverride}));
  int32_t value = 0;
  WordBool found = 0;
  host.AGet(attr::CharFontSize, &value, &found);
  EXPECT_EQ(std::pair(value, found), std::pair(1050, WordBool{-1}));

  host.SelectStyle();
  host.DeleteStyle();
  EXPECT_EQ(props.NumberStyles().FindNumberStyle(qx_1, 0), nullptr);
  EXPECT_EQ(props.NumberStyles().SelectedStyle(), nullptr);
}

}  // namespace
}  // namespace vexa
