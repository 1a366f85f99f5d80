// The functions that formulas of a report can call.
#include "reports/bands/report_functions.h"

#include "platform/text/unicode.h"
#include "reports/bands/report_fixture.h"
#include "support/pdf_readers.h"
#include "wordproc/core/tables/cell_text.h"
#include "wordproc/objects/pictures.h"

namespace vexa {
namespace {

TEST(ReportFunctions, NumbersInTexts) {
  const std::pair<std::u16string_view, std::optional<double>> cases[] = {
      {u"(12.50)", -12.5},
      {u"-(3)", 3},
      {u"12 apples 34", 34},
      {u"Item 4: 1 012.50 EUR", 1012.5},
      {u"3 x 4.00", 4},
      {u"2 -1,200.50", -1200.5},
      {u"Room 7 - 90.00", 90},
      {u"120.00 (3 nights)", 120},
      {u"45.50 m2", 45.5},
      {u"100.00 incl. 20% VAT", 100},
      {u"A2 20 %", 20},
      {u"EUR12.50", 12.5},
      {u"{\\rtf1\\fs20 5.00{\\v 9}}", 5},
      {u"<html><h1>-1.5</h1></html>", -1.5},
      {u"abc", {}},
      {u"etc.", {}},
      {u"", 0},
      {u"\u22121.5 kr", -1.5},
      {u"\u20132", -2},
      {u"Hotel \u2013 120", 120},
      {u"EUR \u2013 5.00", -5},
      {u"\u20115.00", -5},
      {u"5.00 -", -5},
      {u"5.00- EUR", -5},
      {u"12.-", 12},
      {u"10- 1", 1}};
  for (const auto& [text, number] : cases) EXPECT_EQ(QXRepExtractNumber(text), number) << ToUtf8(text);
}

// Prints a bold field that is the formula, twice in each of two runs of the group around.
struct FormulaReport : TestReport {
  explicit FormulaReport(std::u16string_view formula)
      : TestReport(R"(<<#A>>|<<#B>>|<<:DATA>>|{\b <<f>>}|<<#/B>>|<<#/A>>)") {
    runs = {{u"A", 2}, {u"B", 2}};
    engine.useEvalEngine = {qxeFieldsWith_AT_Sign, qxeBandCode};
    source.LoopAllObj(
        [&](auto*, auto*, TQXTextObj* field) { field->SetName(u'@' + std::u16string(formula)); });
  }
};

TEST(ReportFunctions, CountAndMarkTheRuns) {
  const std::pair<std::u16string_view, std::string> cases[] = {
      {u"CountInParentGroup()*10+CountInGroup()", "11|12|21|22"},
      {u"SetBandBookmark('b'); 1", "<b>1</>|<b>1</>|<b>1</>|<b>1</>"},
      {u"SetGroupBookmark('g'); 1", "<g>1|1</>|<g>1|1</>"},
  };
  for (const auto& [formula, printed] : cases) EXPECT_EQ(FormulaReport(formula).Run(), printed);
}

TEST(ReportFunctions, ChangeTheLookOfWhatIsPrinted) {
  const struct {
    std::u16string_view formula;
    bool bold;
    int size, indent;
  } cases[] = {
      {u"SetCharCSS('CharFontSize:2000;')", true, 2000, 0},
      {u"ClearCharCSS('CharFontSize:2000;')", false, 2000, 0},
      {u"ClearCharCSS()", false, 0, 0},
      {u"ResetCharAttr()", false, 0, 0},
      {u"SetParCSS('IndentLeft:720;')", true, 0, 720},
      {u"SetParCSS('IndentLeft:720;'); ClearParCSS()", true, 0, 0},
      {u"SetParCSS('IndentLeft:720;'); ClearParCSS('IndentRight:1;')", true, 0, 0},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(ToUtf8(test.formula));
    FormulaReport report(std::u16string(test.formula) + u"; 1");
    ASSERT_EQ(report.Run(), "1|1|1|1");
    const TParagraph& last = *report.result.Body()->LastPar();
    TQXStoredCharAttrInterface look(&report.result);
    look.SetCharAttr(last.CharAttr(0));
    EXPECT_EQ(look.HasStyle(afsBold).value_or(false), test.bold);
    EXPECT_EQ(look.CA().Get(attr::CharFontSize) == 2000, test.size == 2000);
    EXPECT_EQ(last.AGetDef(attr::IndentLeft, 0), test.indent);
  }
}

TEST(ReportFunctions, PutObjectsInPlaceOfTheField) {
  test::TestFolder folder;
  test::WriteFile(folder.Path("a.png"), test::PictureFile(u"PNG"));
  FormulaReport pictures(u"LoadObjFromFile('" + FromUtf8(folder.Path("a.png")) + u"')");
  pictures.Run();
  int shown = 0;
  pictures.result.LoopAllObj([&](auto*, auto*, TQXTextObj* object) { shown += object->IsImage(); });
  EXPECT_EQ(shown, 4);
  EXPECT_EQ(FormulaReport(u"NewField('PAGE')").Run(), "<PAGE/>|<PAGE/>|<PAGE/>|<PAGE/>");
}

TEST(ReportFunctions, TheHostIsAskedBeforeAFileIsRead) {
  test::TestFolder folder;
  const std::u16string secret = FromUtf8(folder.Path("secret.png")), allowed = FromUtf8(folder.Path("a.bmp"));
  test::WriteFile(ToUtf8(secret), test::PictureFile(u"PNG"));
  test::WriteFile(ToUtf8(allowed), test::PictureFile(u"BMP"));
  for (const bool givesAnother : {false, true}) {
    FormulaReport report(u"LoadObjFromFile('" + secret + u"')");
    report.result.OnRequestHTTPImage = [&](auto&, auto*, auto, auto url, TQXTextObj* image, bool& ok) {
      EXPECT_EQ(url, secret);
      ok = !givesAnother || image->LoadObjFromFile(allowed);
    };
    report.Run();
    std::string shown;
    report.result.LoopAllObj([&](auto*, auto*, TQXTextObj* object) {
      if (object->IsImage() && object->Width() > 0)
        shown += ToUtf8(UpperAscii(object->ObjRef()->FileExtension()));
    });
    EXPECT_EQ(shown, givesAnother ? "BMPBMPBMPBMP" : "");
  }
}

TEST(ReportFunctions, CollectElements) {
  TestReport report("<<#A>>|<<All>> <<Last>>|<<#/A>>");
  report.runs[u"A"] = 2;
  const TQXBandVar& all = report.AddVariable(u"A", u"All", u"Add('label', 2.5)");
  const TQXBandVar& last =
      report.AddVariable(u"A", u"Last", u"ElementsClear(); ElementsAdd(7, CountInGroup())");
  EXPECT_EQ(report.Run(), "2.5 1|5 2");
  EXPECT_EQ(all.ElementsGet(1).text, u"label2");
  EXPECT_EQ(last.ElementsCount(), 1);
  EXPECT_EQ(last.ElementsGet(0).text, u"7");
}

TEST(ReportFunctions, CalculatedFieldsReadTheCellsAround) {
  const std::string withHidden = R"({\field{\*\fldinst MERGEFIELD Net}{\fldrslt {\v 9}$2}})";
  TestReport report(RtfRow("1", withHidden) + RtfRow("none", "EUR\\par 30") + RtfRow("7", ""));
  SetTextApart(*report.source.FirstBodyPar()->GetCell(1, 1));
  const std::pair<std::u16string_view, std::u16string_view> cases[] = {{u"SumAbove()", u"32"},
                                                                       {u"SumAbove('Net')", u"2"},
                                                                       {u"SumAbove(1)", u"30"},
                                                                       {u"Mult_Left(2)", u"7"},
                                                                       {u"1+(", u"[ERR]"}};
  for (const auto& [formula, text] : cases) {
    TQXTextObj field(qxobjTextObject);
    field.SetSource(formula);
    TQXExTextObjectPaintCalcEventParams params{.pobj = &field,
                                               .par = report.source.FirstBodyPar()->GetCell(2, 1)};
    report.source.DoCALCObjectPaintEvent(params);
    EXPECT_EQ(ToUtf8(params.resultText), ToUtf8(text));
  }
}

}  // namespace
}  // namespace vexa
