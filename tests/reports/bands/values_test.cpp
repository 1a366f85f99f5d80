// Formatted values, which may come from strangers.
#include "reports/bands/report_fixture.h"

namespace vexa {
namespace {

TEST(ReportValues, CountNoCellsOfOthers) {
  const std::string sum = R"({\field{\*\fldinst CALC SumAbove()}{\fldrslt saved}})";
  for (const auto& [value, result] :
       {std::pair("{\\rtf1 " + sum + "}", u"0"),
        std::pair("{\\rtf1 " + RtfRow("7", "") + RtfRow(sum, "") + "}", u"7")}) {
    TestReport report("<<#G>>|" + RtfRow("100", "") + RtfRow("<<V>>", "") + "<<#/G>>");
    report.engine.OnMailMergeGetText = [&](auto, TQXMMInsertTextContents& contents) {
      contents.superMerge = &report.engine;
      contents.SetStringValue(std::string_view(value));
    };
    report.Run();
    report.result.LoopAllObj([&](TQXRTFDataBlock*, TParagraph* par, TQXTextObj* object) {
      if (object->ObjType() != qxobjTextObject) return;
      TQXExTextObjectPaintCalcEventParams params{.pobj = object, .par = par};
      report.result.DoCALCObjectPaintEvent(params);
      EXPECT_EQ(params.resultText, result);
    });
  }
}

}  // namespace
}  // namespace vexa
