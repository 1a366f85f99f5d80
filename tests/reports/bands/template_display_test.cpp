#include "reports/bands/report_fixture.h"
#include "support/painting.h"
#include "support/pdf_readers.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {
namespace {

TEST(TemplateDisplay, GroupsAndBandsShowTheirCaptions) {
  TestReport report(
      "<<:HEADERO>>|top|<<#Orders \"all\">>|<<:HEADER +between +ifselected>>|h|<<:DATA "
      "+ff>>|d|<<#Items>>|i|<<#/Items>>|"
      "<<:FOOTER>>|f|<<#/Orders>>");
  report.engine.Bands().OnPrepareBandCaption = [](TParagraph&, TQXBand& band, std::u16string& caption) {
    if (band.style == qxmFooter) caption = u"Sums";
  };
  TQXRTFEnginePaint painter(nullptr);
  report.source.RTFProps()->SetXPixelsPerInch(600);
  report.source.RTFProps()->SetYPixelsPerInch(600);
  painter.SetRTFDataOrProps(&report.source, nullptr);
  painter.SetDisplayedText(report.source.Body());
  painter.ReformatAll();
  const std::string pdf = PaintedPdf(painter);
  const std::string text = test::PdfText(pdf);
  for (const char* caption : {"HEADERO", "Orders \"all\"", "DATA", "Items", "Sums"})
    EXPECT_NE(text.find(caption), text.npos) << caption << " in " << text;
}

}  // namespace
}  // namespace vexa
