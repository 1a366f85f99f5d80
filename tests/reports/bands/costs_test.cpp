#include "reports/bands/report_fixture.h"
#include "support/growth.h"
#include "wordproc/objects/pictures.h"

namespace vexa {
namespace {

TEST(ReportCosts, GroupsInsideEachOtherEndBeforeTheMemoryIsFull) {
  std::string start, end;
  for (int level = 0; level < 100; ++level) {
    start += "<<#G>>|";
    end += "<<#/G>>|";
  }
  TestReport report(start + "text|" + end);
  report.runs[u"G"] = 2;
  EXPECT_THROW(report.engine.Execute(true), Error);
  EXPECT_FALSE(report.engine.Running());
  report.runs[u"G"] = 1;
  EXPECT_EQ(report.Run(), "text");
  EXPECT_EQ(TestReport("<<#G>>|" + start + "text|" + end + "<<#/G>>|").errors,
            TokenErrors{kTooManyGroupsAround});
}

TEST(ReportCosts, FewRecordsCostLittleWhateverTheTemplateDoes) {
  const std::string text(500'000, 'a'),
      link = "{\\field{\\*\\fldinst HYPERLINK \"" + text + "\"}{\\fldrslt x}}";
  for (const std::string& pattern :
       {"<<#A>>|" + link + "|<<#/A>>", "<<#A>>|x{\\footnote " + link + "}|<<#/A>>",
        "<<#A @1//" + text + ">>|x|<<#/A>>"}) {
    TestReport report(pattern);
    report.engine.useEvalEngine = {qxeBandCode};
    report.runs[u"A"] = 3;
    EXPECT_TRUE(report.engine.Execute(true));
    report.runs[u"A"] = 100;
    EXPECT_THROW(report.engine.Execute(true), Error) << pattern.substr(0, 20);
  }
  TestReport report("<<#A>>|x|<<#/A>>");
  report.AddVariable(u"A", u"All", u"s := fillstr('a', 1000000); for(i := 0; 1; Add(s, 1))");
  EXPECT_THROW(report.engine.Execute(true), Error);
}

TEST(ReportCosts, ManyRecordsMayHaveAPageAndALargeLogoEach) {
  const TestReport report("x");
  const std::string logo(50'000, '{');
  const auto canGoOn = [&](int records, int64_t letters, std::string_view value = {}) {
    ReportCosts costs(report.source);
    for (int i = 1; i <= records; ++i) {
      costs.CountRun(i, 0);
      costs.Add(letters);
      costs.values.Add("name " + std::to_string(i));
      costs.values.Add(value);
    }
    return costs.Left() >= 0;
  };
  EXPECT_TRUE(canGoOn(100'000, 50'000));
  EXPECT_TRUE(canGoOn(2000, 50'000, logo));
  EXPECT_FALSE(canGoOn(300, 150'000));  // fifty pages
}

TEST(ReportCosts, GroupsInsideEachOtherMayHaveManyRows) {
  const TestReport report("x");
  const auto canGoOn = [&](int64_t letters, int differentValues, int groupsAround = 2) {
    ReportCosts costs(report.source);
    for (int i = 0; i < 200'000; ++i) {
      costs.CountRun(i % 60 + 1, groupsAround);
      costs.Add(letters);
      costs.values.Add(std::to_string(i % differentValues));
    }
    return costs.Left() >= 0;
  };
  EXPECT_TRUE(canGoOn(800, 1000));  // the working days of many people, with few projects and hours
  EXPECT_TRUE(canGoOn(1500, 200'000));
  EXPECT_FALSE(canGoOn(1500, 60));
  EXPECT_FALSE(canGoOn(800, 1000, 0));  // a template that has a group of sixty records thousands of times
}

TEST(ReportCosts, LongGroupsTakeTimeInStepWithTheirLinesAndBands) {
  for (const char* again : {"x|", "<<:DATA>>|", "<<:HEADER +between>>|"}) {
    SCOPED_TRACE(again);
    ExpectAtMostTimes(30, 2000, 16000, [&](int count) {
      std::string text = "<<#A>>|<<#B>>|<<:HEADER +between>>|h|<<:DATA>>|";
      for (int i = 0; i < count; ++i) text += again;
      TestReport report(text + "<<#/B>>|<<#/A>>");
      report.runs[u"B"] = 3;
      const std::clock_t start = std::clock();
      report.engine.Execute(true);
      return std::max<std::clock_t>(std::clock() - start, CLOCKS_PER_SEC / 500);
    });
  }
}

TEST(ReportCosts, StylesBasedOnEachOtherTakeTimeInStepWithTheirNumber) {
  ExpectAtMostTimes(80, 500, 8000, [](int count) {
    std::string styles, text;
    for (int i = count; i > 0; --i) {
      const std::string number = std::to_string(i), base = std::to_string(i - 1);
      styles += R"({\s)" + number + R"(\sbasedon)" + base + R"(\b S)" + number + ";}";
      text.insert(0, R"(\pard\s)" + number + " x|");
    }
    TestReport report(R"({\stylesheet)" + styles + "}" + text);
    report.result.SetRTFProps(report.source.RTFProps());
    const std::clock_t start = std::clock();
    EXPECT_TRUE(report.engine.Execute(true));
    return std::max<std::clock_t>(std::clock() - start, CLOCKS_PER_SEC / 500);
  });
}

}  // namespace
}  // namespace vexa
