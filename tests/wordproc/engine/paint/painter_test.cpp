#include <gtest/gtest.h>

#include <regex>

#include "platform/graphics/raster_context.h"
#include "platform/runtime/numbers.h"
#include "support/engines.h"
#include "support/painting.h"
#include "support/pdf_readers.h"
#include "support/rtf.h"
#include "wordproc/core/cursor/cursor.h"

namespace vexa {
namespace {

using namespace test;

struct LaidOut : TestEngine {
  explicit LaidOut(std::string_view rtf) : TestEngine(LoadRtf(rtf)) { Layout(); }
};

std::string Everything() {
  return ReadFile(VEXA_TEST_DATA "/everything.rtf");
}

std::string OneLine(const std::string& text) {
  return std::regex_replace(text, std::regex("\\s+"), " ");
}

std::string Repeated(std::string_view text, int times) {
  std::string all;
  while (times--) all += text;
  return all;
}

// The objects of a PDF and its content streams as readable text.
std::string Unpacked(std::string_view pdf) {
  const TestFolder folder;
  WriteFile(folder.Path("a.pdf"), pdf);
  return RunCommand("qpdf --qdf --object-streams=disable " + folder.Path("a.pdf") + " -").output;
}

int Count(const std::string& text, const char* pattern) {
  const std::regex wanted(pattern);
  return static_cast<int>(std::distance(std::sregex_iterator(text.begin(), text.end(), wanted), {}));
}

int DarkPixels(const TBitmap& bitmap, const TQXRect& area) {
  int dark = 0;
  for (int y = area.top; y < area.bottom; ++y)
    for (int x = area.left; x < area.right; ++x) dark += (bitmap.Pixel(x, y) & 0xFF) < 128;
  return dark;
}

TEST(Painter, WordsStayWholeAndInOrder) {
  LaidOut test(Everything());
  const std::string pdf = PaintedPdf(test.engine);
  EXPECT_EQ(CheckPdf(pdf), "");
  const std::string text = OneLine(PdfText(pdf));
  for (const char* words :
       {"Plain bold italic middleword red marked", "Page 1 of 2", "Page 2 of 2", "The text of the note.",
        "A justified paragraph runs over more than one line, so that its blanks are stretched, with an",
        "CAPS", "Words in a box.", "1,234.00"})
    EXPECT_NE(text.find(words), std::string::npos) << words << " in " << text;
  EXPECT_EQ(text.find("hidden"), std::string::npos);
}

TEST(Painter, BitmapAndPdfShowTheSamePage) {
  LaidOut test(Everything());
  const RenderedPage printed = RenderPdf(PaintedPdf(test.engine), 1, 144);
  const TBitmap painted = PaintedBitmap(test.engine, 0, 144);
  constexpr int kTile = 48;
  double ink = 0;
  for (int top = 0; top + kTile < painted.Height(); top += kTile)
    for (int left = 0; left + kTile < painted.Width(); left += kTile) {
      double inPdf = 0, inBitmap = 0;
      for (int y = top; y < top + kTile; ++y)
        for (int x = left; x < left + kTile; ++x) {
          inPdf += 255 - (printed.At(x, y) >> 8 & 0xFF);
          inBitmap += 255 - (painted.Pixel(x, y) >> 8 & 0xFF);
        }
      EXPECT_NEAR(inPdf / (kTile * kTile), inBitmap / (kTile * kTile), 20) << left << ", " << top;
      ink += inPdf / (kTile * kTile);
    }
  EXPECT_GT(ink, 2000);
}

TEST(Painter, ALinkCoversItsTextOverThePageEnd) {
  LaidOut test(R"(\paperw4000\paperh2000\margl200\margr200\margt200\margb200\fs24 )"
               R"({\field{\*\fldinst HYPERLINK "https://example.org/a"}{\fldrslt )" +
               Repeated("mmmmmmmmmmmmmmm ", 7) + R"(}}\par mmmmmmmmmmmmmmm\par)");
  ASSERT_EQ(test.engine.PaintPageCount(), 2);
  const std::string pdf = PaintedPdf(test.engine), objects = Unpacked(pdf);
  const std::string urls = PdfInfo(pdf, "-url");
  EXPECT_EQ(Count(urls, "1 +Annotation +https://example.org/a"), 5) << urls;
  EXPECT_EQ(Count(urls, "2 +Annotation +https://example.org/a"), 2) << urls;

  // Fifteen letters of 10 points each, from the margin of 10 points.
  std::smatch rect;
  ASSERT_TRUE(std::regex_search(objects, rect, std::regex(R"(/Rect \[\s+(\S+)\s+\S+\s+(\S+))")));
  EXPECT_NEAR(std::stod(rect[1]), 10, 1);
  EXPECT_NEAR(std::stod(rect[2]), 161, 3);
}

TEST(Painter, TagsBalanceAndTellTheStructure) {
  LaidOut test(Everything());
  const std::string pdf = PaintedPdf(test.engine, true), content = Unpacked(pdf);
  EXPECT_EQ(CheckPdf(pdf), "");
  EXPECT_EQ(Count(content, "\\bB[DM]C\\b"), Count(content, "\\bEMC\\b"));
  const std::string structure = OneLine(PdfInfo(pdf, "-struct-text"));
  for (const char* element : {R"(H1 [^"]*"Characters")", R"(Table [^"]*TR [^"]*T[DH] [^"]*"Name")", "Figure",
                              R"(Link [^"]*"this one")"})
    EXPECT_GT(Count(structure, element), 0) << element << " in " << structure;
}

TEST(Painter, ShadingLiesUnderTextAndBordersJoin) {
  LaidOut test(R"(\paperw4000\paperh2000\margl400\margr400\margt400\margb200\trowd)"
               R"(\clbrdrt\brdrs\brdrw40\clbrdrl\brdrs\brdrw40\clbrdrb\brdrs\brdrw40\clbrdrr\brdrs\brdrw40)"
               R"(\clcbpat1\cellx3000\pard\intbl\qc\fs60\b\cf2 I\cell\row\pard)");
  const RenderedPage page = RenderPdf(PaintedPdf(test.engine), 1, 144);
  TQXRect frame{page.width, page.height, 0, 0};
  int blue = 0, red = 0;
  for (int y = 0; y < page.height; ++y)
    for (int x = 0; x < page.width; ++x) {
      blue += page.At(x, y) == 0x0000FF;
      red += page.At(x, y) == 0xFF0000;
      if (page.At(x, y) == 0)
        frame = {std::min(frame.left, x), std::min(frame.top, y), std::max(frame.right, x),
                 std::max(frame.bottom, y)};
    }
  EXPECT_GT(blue, 200);
  EXPECT_GT(red, 15000);
  ASSERT_NEAR(frame.Width(), 300, 8);
  for (int x = frame.left + 1; x < frame.right; ++x)
    ASSERT_EQ(page.At(x, frame.top + 1) | page.At(x, frame.bottom - 1), 0u) << x;
  for (int y = frame.top + 1; y < frame.bottom; ++y)
    ASSERT_EQ(page.At(frame.left + 1, y) | page.At(frame.right - 1, y), 0u) << y;
}

TEST(Painter, UnderlinedBlanksEndAtTheMargin) {
  LaidOut test(R"(\paperw4000\paperh2000\margl400\margr1000\margt400\margb200\ul a)" + std::string(200, ' '));
  const RenderedPage page = RenderPdf(PaintedPdf(test.engine), 1, 144);
  int right = 0;
  for (int y = 0; y < page.height; ++y)
    for (int x = 0; x < page.width; ++x)
      if (page.At(x, y) != 0xFFFFFF) right = std::max(right, x);
  EXPECT_NEAR(right, 300, 8);
}

TEST(Painter, NumbersRestartAndLeadersKeepToTheirStop) {
  LaidOut test(
      R"({\footer Page {\field{\*\fldinst PAGE}{\fldrslt 9}}\par}one\page two\sect\sectd\pgnrestart )"
      R"(\pard\li1440\fi-1440\tqr\tldot\tx5000 A\tab Heading\tab 3\par)");
  const std::string text = OneLine(PdfText(PaintedPdf(test.engine), 3));
  EXPECT_EQ(Count(text, R"(A Heading ?\.+ ?3.*Page 1)"), 1) << text;
}

TEST(Painter, AStyleNamedLikeAHeadingIsOne) {
  LaidOut test(R"({\stylesheet{\s1 H2;}}\s1 Title\par)");
  EXPECT_EQ(Count(OneLine(PdfInfo(PaintedPdf(test.engine, true), "-struct-text")), R"(H2 [^"]*"Title")"), 1);
}

TEST(Painter, DrawWalksThroughTheTextInBands) {
  LaidOut test(Repeated("A line\\par ", 40));
  int bands = 0;
  for (int start = 0; start >= 0 && bands < 20; ++bands) {
    TBitmap bitmap(300, 150);
    {
      RasterContext dc(bitmap);
      TCanvas canvas(dc);
      start = test.engine.Draw(canvas, {.h = 140, .xres = 72, .yres = 72, .startY = start});
    }
    EXPECT_GT(DarkPixels(bitmap, {0, 0, 300, 140}), 100);
    EXPECT_EQ(DarkPixels(bitmap, {0, 141, 300, 150}), 0);
  }
  EXPECT_EQ(bands, 4);  // ten lines of 13.8 points in each
}

TEST(Painter, AWatermarkLiesUnderEveryPage) {
  LaidOut test(R"(one\page two)");
  std::vector<int> pages;
  test.engine.painterEvents.OnPaintWatermark = [&](const PageSurface& page) {
    pages.push_back(page.paintPageNr);
  };
  PaintedPdf(test.engine);
  EXPECT_EQ(pages, (std::vector{0, 1}));
}

}  // namespace
}  // namespace vexa
