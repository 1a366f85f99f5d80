// Formatted values, which may come from strangers.
#include "reports/bands/report_fixture.h"
#include "wordproc/core/paragraph/look.h"

namespace vexa {
namespace {

TEST(ReportValues, LayNothingOverOtherRecords) {
  TestReport report("<<#G>>|a <<V>>|<<#/G>>");
  report.runs = {{u"G", 2}};
  report.engine.OnMailMergeGetText = [&](std::u16string_view, TQXMMInsertTextContents& contents) {
    contents.superMerge = &report.engine;
    contents.SetStringValue(std::string_view(
        R"({\rtf1 v{\shp{\*\shpinst\shpright9000\shpbottom9000\shpbxpage\shpbypage\shpwr3{\sp{\sn shapeType}{\sv 202}}{\shptxt PAID\par}}}})"));
  };
  report.Run();
  int boxes = 0;
  for (TParagraph* par = report.result.FirstBodyPar(); par; par = par->Next())
    for (int pos = 0; par->HasObjects() && pos < par->CharCount(); ++pos)
      if (const TQXTextObj* object = par->GetObjectRef(pos); object && object->ObjType() == qxobjImage) {
        ++boxes;
        EXPECT_EQ(object->PositionMode(), qxotChar);
      }
  EXPECT_EQ(boxes, 2);
}

TEST(ReportValues, StandInRoomOfTheirOwn) {
  const auto lineOf = [](const char* value, std::string_view text = "<<#G>>|a <<V>>|<<#/G>>") {
    TestReport report(text);
    report.engine.OnMailMergeGetText = [&](auto, TQXMMInsertTextContents& contents) {
      contents.SetStringValue(std::string_view(value));
    };
    report.Run();
    TParagraph* par = report.result.FirstBodyPar();
    while (par->Next() && par->Text().find(u"M") == std::u16string::npos) par = par->Next();
    const int row = par->ParentPar() ? par->ParentPar()->AGetDef(attr::BoxMaxHeight, 0) : 0;
    return std::pair(LineSpacingOf(*par).twips, row);
  };
  EXPECT_EQ(lineOf(R"({\rtf1 a\par\pard\sl-20\fs200 M\par\pard b})"), std::pair(20, 0));
  EXPECT_EQ(lineOf(R"({\rtf1\fs200 M})", R"(<<#G>>|\pard\sl-240 <<V>>|\pard <<#/G>>)"), std::pair(240, 0));
  EXPECT_EQ(lineOf(R"({\rtf1 a\par\trowd\trrh-20\cellx5000\pard\intbl\fs80 M\cell\row\pard b})"),
            std::pair(0, 0));
  // As it is where its own text stands around it.
  EXPECT_EQ(lineOf(R"({\rtf1 a\par\pard\sl-600\fs72 M\par\pard b})"), std::pair(-600, 0));
  EXPECT_EQ(lineOf(R"({\rtf1 a\par\trowd\trrh-240\cellx5000\pard\intbl M\cell\row\pard b})"),
            std::pair(0, 240));
}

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
