// The numbered switches of the whole process, as they show in the PDF.
#include <gtest/gtest.h>

#include "convert/export/exported.h"

namespace vexa::test {
namespace {

using Switches = std::vector<std::pair<int, int>>;  // numbers and values

void SetSwitches(const Switches& switches) {
  TQXPDFEngineEnv engine;
  for (const auto& [id, value] : switches) EXPECT_TRUE(engine.SetIProp(id, value)) << id;
}

struct SwitchedText {
  std::u16string_view face = u"Arial", text = u"H";
  int height = -100;
  uint32_t align = kAlignTop;
  bool italic = false, type3 = false;
};

// What a page with this text at 10, 100 holds: the operators of the text, or the head of its Type 3 glyph.
std::string StreamsWith(const Switches& switches, const SwitchedText& shown) {
  SetSwitches(switches);
  OnePage pdf;
  pdf.PDFEngineSetIProp(kExportFontMode, shown.type3 ? qxEmbedType3 : qxUseTrueTypeFonts);
  TCanvas& canvas = pdf.Canvas();
  canvas.Font().SetName(shown.face);
  canvas.Font().SetHeight(shown.height);
  if (shown.italic) canvas.Font().SetStyle({TFontStyle::Italic});
  canvas.Context().SetTextAlign(shown.align);
  canvas.TextOut(10, 100, shown.text);
  const std::string file = pdf.Finished();
  for (const auto& [id, value] : switches)
    SetSwitches({{id, id == kExportTextToBaseline || id == kExportCoordinateDivisor}});
  if (shown.type3) return AskReader("qpdf --qdf a.pdf - | grep -a ' d1 '", file);
  const size_t start = file.find("BT ");
  return file.substr(start, file.find("ET ", start) - start);
}

// In thousandths of the em, the face for Arial has an ascent of 905, of which 117 are room for accents, and a
// descent of 212. Its "H" is 688 high.
TEST(ExportSwitches, EachShowsInThePage) {
  const SwitchedText type3{.type3 = true}, byCell{.height = 12}, byBottom{.align = kAlignBottom};
  const SwitchedText slanted{.face = u"OpenSymbol", .text = u"+", .italic = true};
  const struct {
    Switches before;
    std::pair<int, int> change;
    SwitchedText shown;
    const char *without, *with;
  } cases[] = {
      {{}, {34, 0}, {}, "10 -190.5 Td", "10 -178.8 Td"},
      {{{34, 0}}, {60, 1}, byBottom, "10 -78.8 Td", "10 -67.1 Td"},
      {{}, {36, 1}, type3, " 688 d1", " 783 d1"},
      {{{36, 1}}, {33, 1}, type3, " 783 d1", " 688 d1"},
      {{}, {59, 1}, byCell, "/F1 10.743", "/F1 10.5 Tf"},
      {{{59, 1}}, {35, 1}, byCell, "/F1 10.5 Tf", "/F1 10.743"},
      {{}, {54, 10}, {}, "/F1 100 Tf", "/F1 10 Tf"},
      {{}, {56, 1}, slanted, "1 0 0.15 1 10 ", " g 10 -"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.change.first);
    Switches after = c.before;
    after.push_back(c.change);
    const std::string without = StreamsWith(c.before, c.shown), with = StreamsWith(after, c.shown);
    EXPECT_TRUE(without.find(c.without) != without.npos && without.find(c.with) == without.npos) << without;
    EXPECT_TRUE(with.find(c.with) != with.npos && with.find(c.without) == with.npos) << with;
  }
}

TEST(ExportSwitches, ATextForFormulasHangsFromItsLettersWhateverTheKeptOnesSay) {
  const SwitchedText formula{.face = u"Cambria Math"};
  const std::string usual = StreamsWith({}, formula);
  LogFont request{.lfHeight = -1000};
  request.SetFaceName(formula.face);
  const auto font = Font::Create(request);
  EXPECT_NEAR(std::stod(usual.substr(usual.find(" 10 -") + 4)), -100 - font->Outline()->otmAscent / 10.0,
              0.01);
  EXPECT_EQ(StreamsWith({{37, 1}, {55, 1}, {57, 1}, {58, 1}}, formula), usual);
}

}  // namespace
}  // namespace vexa::test
