// Texts look on a page as they do in a bitmap of the same drawing: the same letters at the same places.
#include <cmath>

#include "platform/graphics/recording_context.h"
#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"
#include "text_page.h"

namespace vexa::test {
namespace {

constexpr int kDotsPerInch = 200;
constexpr uint32_t kRight = 2, kCentre = 6, kBottom = 8, kBaseline = 24;

// A text of 12 points at the middle of its cell.
struct Drawing {
  std::u16string_view text;
  uint32_t align = kBaseline | kCentre;
  LogFont font = {};
  std::u16string_view face = u"Arial";
  int32_t em = 100;
  uint32_t options = 0;
  TQXRect box = {};
  std::function<int32_t(size_t)> extra = {};  // room behind each letter
  MapMode mode = MapMode::Anisotropic;
  TQXSize unitsPerInch = {600, 600};
  TQXXFORM world = {};
};

constexpr std::u16string_view kOneStyle = u"DejaVu Math TeX Gyre";

const Drawing kPlaces[] = {
    {u"top left g", 0},
    {u"bottom right", kBottom | kRight},
    {u"underlined gjp", kBaseline, {.lfUnderline = 1}},
    {u"both lines", kCentre, {.lfUnderline = 1, .lfStrikeOut = 1}},
    {u"30 degrees", kBaseline, {.lfEscapement = 300, .lfUnderline = 1}},
    {u"down", kCentre, {.lfEscapement = 2700, .lfStrikeOut = 1}},
    {u"upside down", kBottom, {.lfEscapement = 1800}},
    {.text = u"a box", .align = 0, .options = kTextOpaque, .box = {-400, -50, 500, 150}},
    {.text = u"seen in parts only", .align = 0, .options = kTextClipped, .box = {100, 20, 500, 90}},
    {u"wide letters", kCentre, {.lfWidth = 80}},
    {u"narrow bold letters", kCentre, {.lfWidth = 30, .lfWeight = 700}},
    {.text = u"the cell's height", .align = kBottom | kCentre, .em = -120},
    {.text = u"justified line", .extra = [](size_t i) { return i == 9 ? 300 : 0; }},
    {.text = u"spaced letters", .extra = [](size_t) { return 12; }},
    {.text = u"restless letters", .extra = [](size_t i) { return static_cast<int32_t>(i % 3) * 20 - 15; }},
    {.text = u"up in metres", .font = {.lfEscapement = 300}, .em = 42, .mode = MapMode::LoMetric},
    {.text = u"y upward", .font = {.lfEscapement = 300}, .em = 167, .unitsPerInch = {1000, -1000}},
    {.text = u"x backward", .em = 167, .unitsPerInch = {-1000, 1000}},
    {.text = u"stretched", .font = {.lfEscapement = 300}, .em = 167, .unitsPerInch = {2000, 1000}},
    {.text = u"turned world", .font = {.lfUnderline = 1}, .world = {0.866f, 0.5f, -0.5f, 0.866f, 0, 0}},
    {.text = u"half turn", .font = {.lfUnderline = 1}, .world = {-1, 0, 0, -1, 0, 0}},
    {.text = u"in a mirror", .font = {.lfUnderline = 1}, .world = {-1, 0, 0, 1, 0, 0}},
    {.text = u"aside in it", .align = kRight, .font = {.lfEscapement = 300}, .world = {-1, 0, 0, 1, 0, 0}},
    {.text = u"mirrored metres", .em = 42, .mode = MapMode::LoMetric, .world = {-1, 0, 0, 1, 0, 0}},
    {.text = u"upward world", .font = {.lfEscapement = 300}, .world = {1, 0, 0, -1, 0, 0}},
    {.text = u"twice upward", .em = 167, .unitsPerInch = {1000, -1000}, .world = {1, 0, 0, -1, 0, 0}},
    {.text = u"simulated bold", .font = {.lfWeight = 700}, .face = kOneStyle},
    {.text = u"simulated italic", .font = {.lfItalic = 1, .lfUnderline = 1}, .face = kOneStyle},
    {.text = u"both, turned",
     .font = {.lfEscapement = 200, .lfWeight = 700, .lfItalic = 1},
     .face = kOneStyle},
};

const Drawing kLetters[] = {
    {.text = u"\u201CQuotes\u201D \u2014 \u20AC5 \u00E9\u00E4\u00F1"},
    {.text = u"\u0141\u00F3d\u017A \u010De\u0161tina", .face = u"Times New Roman"},
    {.text = u"\u0130stanbul \u0113l\u012B"},
    {.text = u"Greek \u03A9\u03BC\u03AD\u03B3\u03B1"},
    {.text = u"\u0421\u044A\u0435\u0448\u044C \u0436\u0435 \u00E9", .face = u"Times New Roman"},
    {.text = u"\u05E9\u05DC\u05D5\u05DD \u05E2\u05D5\u05DC\u05DD 12"},
    {.text = u"\u05E9\u05C1\u05B8\u05DC\u05D5\u05B9\u05DD \u05D1\u05BC"},
    {.text = u"\u0645\u0631\u062D\u0628\u0627 \u0628\u0627\u0644"},
    {.text = u"\u0645\u064F\u062D\u064E\u0645\u0651\u064E\u062F \u0634\u064F\u0643\u0652\u0631\u064B\u0627"},
    {.text = u"x \u2192 y \u2264 \u221E \u2211 \u2713 \u00BD"},
    {.text = u"abgd \u00A3\u00A5", .face = u"Symbol"},
    {.text = u"l \u00FC \u270Cn", .face = u"Wingdings"},
    {.text = u"\uF0411\uF02A"},  // codes of signs, as if for a font that is not there
    {.text = u"face \U0001F600 on"},
    {.text = u"int main()", .font = {.lfWeight = 700}, .face = u"Courier New"},
};

// Cells of 2.5 by 0.8 inches on an A4 page.
constexpr int kColumns = 3;
TQXRect CellOf(size_t index, int unitsPerInch) {
  const int column = static_cast<int>(index) % kColumns, row = static_cast<int>(index) / kColumns;
  const auto at = [unitsPerInch](double inches) { return static_cast<int32_t>(inches * unitsPerInch); };
  return {at(0.3 + 2.5 * column), at(0.3 + 0.8 * row), at(2.8 + 2.5 * column), at(1.1 + 0.8 * row)};
}

std::vector<uint8_t> Record(std::span<const Drawing> drawings) {
  RecordingContext page(21000, 29700);
  page.SetOpaque(false);
  page.SetBackColour(0x80FFFF);
  for (size_t i = 0; i < drawings.size(); ++i) {
    const Drawing& drawing = drawings[i];
    const TQXRect cell = CellOf(i, 96);
    page.Save();
    page.SetMapMode(drawing.mode);
    if (drawing.mode == MapMode::Anisotropic) {
      page.SetWindowExtent(drawing.unitsPerInch);
      page.SetViewportExtent({96, 96});
    }
    page.SetViewportOrigin({(cell.left + cell.right) / 2, (cell.top + cell.bottom) / 2});
    page.SetWorldTransform(drawing.world);
    LogFont font = drawing.font;
    font.lfHeight = -drawing.em;
    font.SetFaceName(drawing.face);
    page.SelectFont(font);
    page.SetTextAlign(drawing.align);
    std::vector<int32_t> advances(drawing.text.size());
    page.TextAdvances(drawing.text, advances.data());
    for (size_t k = 0; drawing.extra && k < advances.size(); ++k) advances[k] += drawing.extra(k);
    page.ExtTextOut(0, 0, drawing.options, drawing.options ? &drawing.box : nullptr, drawing.text, advances);
    page.Restore();
  }
  return page.TakeBytes();
}

// How much two pictures differ, as a part of what is drawn. Edges fall differently on pixels, so a pixel is
// looked at with its neighbours.
template <class DarkA, class DarkB>
double Difference(const TQXRect& cell, DarkA darkA, DarkB darkB) {
  const auto around = [](const auto& dark, int x, int y) {
    double sum = 0;
    for (int dy = -1; dy <= 1; ++dy)
      for (int dx = -1; dx <= 1; ++dx) sum += dark(x + dx, y + dy);
    return sum;
  };
  double difference = 0, ink = 1;
  for (int y = cell.top; y < cell.bottom; ++y) {
    for (int x = cell.left; x < cell.right; ++x) {
      const double a = around(darkA, x, y), b = around(darkB, x, y);
      difference += std::abs(a - b);
      ink += std::max(a, b);
    }
  }
  return difference / ink;
}

struct FontMode {
  std::string_view name;
  TQXPDFFontMode fonts;
  TQXPDFCidFontMode cid = qxCIDOff;
};
constexpr FontMode kModes[] = {
    {"by name", qxUseTrueTypeFonts},
    {"base 14", qxUseBase14Type1Fonts},
    {"used characters", qxEmbedSubsetTrueType_UsedChar},
    {"Type 3", qxEmbedType3},
    {"all characters", qxEmbedCIDFonts},
    {"compressed codes", qxEmbedSubsetTrueType_UsedChar, qxCIDCompressed},
};

RenderedPage Render(const std::vector<uint8_t>& metafile, const TextPage::Settings& settings) {
  TextPage page(settings);
  page.pdf.PlayMetafile(metafile, CommandTrust::All, 0, 0, 595, 842);
  const std::string file = page.File();
  EXPECT_EQ(CheckPdf(file), "");
  return RenderPdf(file, 1, kDotsPerInch);
}

// Two thirds of a point aside make more.
constexpr double kMostDifference = 0.45;

void CompareInEveryMode(std::span<const Drawing> drawings) {
  const std::vector<uint8_t> metafile = Record(drawings);
  TBitmap bitmap(1654, 2339);
  ASSERT_TRUE(PlayIntoBitmap(metafile, bitmap, {0, 0, bitmap.Width(), bitmap.Height()}));
  const RenderedPage outlines = Render(metafile, {.modes = {qxClipRectSupport, qxTextAsGlyphs}});
  const auto onBitmap = [&bitmap](int x, int y) { return 255 - BlueOf(bitmap.Pixel(x, y)); };
  const auto onOutlines = [&outlines](int x, int y) {
    return 255 - static_cast<int>(outlines.At(x, y) & 255);
  };
  for (size_t i = 0; i < drawings.size(); ++i)
    EXPECT_LT(Difference(CellOf(i, kDotsPerInch), onOutlines, onBitmap), kMostDifference)
        << ToUtf8(drawings[i].text) << " as outlines";

  for (const FontMode& mode : kModes) {
    const RenderedPage page = Render(metafile, {.fonts = mode.fonts, .cid = mode.cid});
    const auto onPage = [&page](int x, int y) { return 255 - static_cast<int>(page.At(x, y) & 255); };
    for (size_t i = 0; i < drawings.size(); ++i) {
      const std::u16string_view face = drawings[i].face;
      if (mode.fonts == qxUseBase14Type1Fonts && (face == kOneStyle || face == u"Symbol")) continue;
      EXPECT_LT(Difference(CellOf(i, kDotsPerInch), onPage, onOutlines), kMostDifference)
          << ToUtf8(drawings[i].text) << " in mode " << mode.name;
    }
  }
}

TEST(TextLook, PlacesStylesAndLines) {
  CompareInEveryMode(kPlaces);
}

TEST(TextLook, LettersOfManyScripts) {
  CompareInEveryMode(kLetters);
}

}  // namespace
}  // namespace vexa::test
