#include "reports/bands/report_fixture.h"
#include "support/growth.h"

namespace vexa {
namespace {

TEST(ReportCosts, AGroupThatNobodyEndsIsAnErrorThatNamesIt) {
  TestReport report("<<#A>>|<<#Lines>>|<<:DATA ?x=\"no\">>|x|<<#/Lines>>|<<#/A>>");
  report.engine.BeforeProcessGroup = [](TQXBand& band, GroupRun& run) { run.isLastRun = band.name == u"A"; };
  try {
    report.engine.Execute(true);
    FAIL();
  } catch (const Error& error) {
    EXPECT_NE(std::string_view(error.what()).find("\"Lines\""), std::string_view::npos) << error.what();
  }
  EXPECT_FALSE(report.engine.Running());
}

TEST(ReportCosts, AHundredGroupsMayStandInsideEachOther) {
  std::string start, end;
  for (int level = 0; level < 100; ++level) {
    start += "<<#G>>|";
    end += "<<#/G>>|";
  }
  EXPECT_EQ(TestReport(start + "text|" + end).Run(), "text");
  EXPECT_EQ(TestReport("<<#G>>|" + start + "text|" + end + "<<#/G>>|").errors,
            TokenErrors{kTooManyGroupsAround});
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
