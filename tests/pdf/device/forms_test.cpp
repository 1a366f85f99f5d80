// Drawings that are recorded once and placed by their name.
#include <gtest/gtest.h>

#include "pdf/device/pdf_device.h"
#include "platform/runtime/error.h"
#include "support/pdf_readers.h"

namespace vexa {
namespace {

// Records small drawings as named forms and checks where, and in which colours, they land when
// placed on a page. The fixture opens a document of 400 by 400 points; Record stores a form,
// DrawXForm places it by its name, and Finish closes the open page and the document and returns
// the bytes to be rendered. Forms have to be recorded while no page is open. Messages of the
// device are gathered in errors.
class Forms : public ::testing::Test {
 protected:
  void SetUp() override {
    pdf.FONInfo = [this](TQXPDFFile&, int32_t, int32_t, std::string_view text) { errors.emplace_back(text); };
    pdf.BeginDoc(400, 400, 72);
  }
  // 40 x 20 points, white but for its upper left quarter.
  void Record(std::u16string_view name, Colour colour) {
    // 160 units at 288 an inch are 40 points and 80 are 20, so the filled 80 by 40 units are 20 by
    // 10 points.
    pdf.StartXForm(name, 160, 80, 288, 288);
    pdf.FillRect(0, 0, 80, 40, colour);
    pdf.EndXForm();
  }
  std::string Finish() {
    pdf.EndPage();
    pdf.EndDoc();
    TMemoryStream stream;
    pdf.WriteToStream(stream);
    return std::string(stream.Bytes());
  }
  TQXPDFDevice pdf;
  std::vector<std::string> errors;
};

TEST_F(Forms, StandAsTheyWerePlaced) {
  // Zero width and height mean the form's own 40 by 20. Turns are clockwise, and w and h measure
  // the box after the turn: the last one stands 40 wide and 100 high with its mark in the lower
  // left quarter, 20 by 50.
  const struct {
    int32_t x, y, w, h, rotation;
    TQXRect marked;
  } cases[] = {
      {10, 10, 0, 0, 0, {10, 10, 30, 20}},
      {100, 10, 80, 100, 0, {100, 10, 140, 60}},
      {10, 100, 0, 0, 90, {20, 100, 30, 120}},
      {100, 150, 0, 0, 180, {120, 160, 140, 170}},
      {200, 150, 40, 100, 270, {200, 200, 220, 250}},
  };
  Record(u"Stamp", 0x0000FF);
  pdf.StartPage(400, 400, 72, 72);
  // This scale and shift must not reach the forms: the places expected above are plain points of
  // the page.
  pdf.SetWorldTransform(3, 0, 0, 2, 50, 70);
  pdf.FillRect(0, 0, 0, 0, 0);
  for (const auto& c : cases) pdf.DrawXForm(u"Stamp", c.x, c.y, c.w, c.h, c.rotation);
  std::string file = Finish();
  EXPECT_EQ(test::CheckPdf(file), "");
  test::RenderedPage page = test::RenderPdf(file);
  double ink = 0;
  for (const auto& c : cases) {
    const TQXRect& m = c.marked;
    EXPECT_EQ(page.Ink(m.left + 1, m.top + 1, m.right - 1, m.bottom - 1), 1) << c.x << " " << c.y;
    ink += m.Width() * m.Height();
  }
  EXPECT_NEAR(page.Ink(0, 0, 400, 400) * 400 * 400, ink, ink / 10) << "and nowhere else";
}

TEST_F(Forms, AreFoundByTheirNames) {
  Record(u"My stamp", 0x0000FF);
  Record(u"\u5370", 0x00FF00);
  Record(u"\u7AE0", 0xFF0000);
  EXPECT_THROW(
      {
        pdf.StartPage(400, 400, 72, 72);
        pdf.StartXForm(u"late", 10, 10);
      },
      Error);
  pdf.DrawXForm(u"MY STAMP", 0, 0, 0, 0, 0);
  pdf.DrawXForm(u"\u5370", 50, 0, 0, 0, 0);
  pdf.DrawXForm(u"\u7AE0", 100, 0, 0, 0, 0);
  EXPECT_TRUE(errors.empty());
  pdf.DrawXForm(u"nobody", 150, 0, 0, 0, 0);
  EXPECT_EQ(errors, std::vector<std::string>{"Form \"nobody\" not found"});
  // The page has to end first, as StartXForm throws while one is open.
  pdf.EndPage();
  Record(u"my stamp", 0x00FFFF);  // the last form of a name has it
  pdf.StartPage(400, 400, 72, 72);
  pdf.DrawXForm(u"My stamp", 0, 0, 0, 0, 0);

  std::string file = Finish();
  EXPECT_EQ(test::CheckPdf(file), "");
  test::RenderedPage page = test::RenderPdf(file);
  EXPECT_EQ(page.At(5, 5), 0xFF0000u);
  EXPECT_EQ(page.At(55, 5), 0x00FF00u);
  EXPECT_EQ(page.At(105, 5), 0x0000FFu);
  EXPECT_EQ(test::RenderPdf(file, 2).At(5, 5), 0xFFFF00u);
}

}  // namespace
}  // namespace vexa
