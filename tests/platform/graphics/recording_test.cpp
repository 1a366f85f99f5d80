// A recorded page read back record by record.
#include <gtest/gtest.h>

#include "platform/graphics/raster_context.h"
#include "platform/graphics/recording_context.h"
#include "platform/playback/metafile.h"

namespace vexa {
namespace {

std::vector<RecordView> Records(std::span<const uint8_t> file) {
  std::vector<RecordView> records;
  RecordReader reader(file);
  while (auto record = reader.Next()) records.push_back(*record);
  EXPECT_FALSE(reader.Damaged());
  return records;
}

std::vector<uint32_t> TypesOf(std::span<const uint8_t> file) {
  std::vector<uint32_t> types;
  for (const RecordView& record : Records(file)) types.push_back(record.Type());
  EXPECT_EQ(EMR_HEADER, types.front());
  EXPECT_EQ(EMR_EOF, types.back());
  return {types.begin() + 1, types.end() - 1};
}

TEST(Recording, Header) {
  RecordingContext page(21000, 29700);
  page.LineTo(10, 10);
  auto file = page.Finish();
  auto header = ReadEmfHeader(file);
  ASSERT_TRUE(header);
  EXPECT_EQ((TQXRect{0, 0, 21000, 29700}), header->frame);
  EXPECT_EQ((TQXRect{0, 0, 793, 1122}), header->bounds);
  EXPECT_EQ((TQXSize{1920, 1440}), header->device);
  EXPECT_EQ((TQXSize{508, 381}), header->millimeters);
  EXPECT_EQ(Records(file).size(), header->records);
  EXPECT_EQ(file.size(), RecordView(file).U32(48));
  EXPECT_EQ(2u, header->handles);  // one pen, and the index that is never used
}

struct RecordingCase {
  const char* name;
  std::function<void(DeviceContext&)> draw;
  std::vector<uint32_t> expected;
};

class Writes : public testing::TestWithParam<RecordingCase> {};

TEST_P(Writes, TheseRecords) {
  RecordingContext page(10000, 10000);
  GetParam().draw(page);
  EXPECT_EQ(GetParam().expected, TypesOf(page.Finish()));
}

const TQXPoint kNear[] = {{1, 2}, {3, 4}, {5, 6}, {7, 8}};
const TQXPoint kFar[] = {{1, 2}, {3, 4}, {100000, 6}};

const RecordingCase kRecordCases[] = {
    {"MappingInCallOrder",
     [](DeviceContext& dc) {
       dc.ResetClip();
       dc.SetMapMode(MapMode::Anisotropic);
       dc.SetViewportExtent({96, 96});
       dc.SetWindowExtent({600, 600});
       dc.SetViewportOrigin({0, 0});
       dc.SetWindowOrigin({5, 5});
     },
     {EMR_EXTSELECTCLIPRGN, EMR_SETMAPMODE, EMR_SETVIEWPORTEXTEX, EMR_SETWINDOWEXTEX, EMR_SETVIEWPORTORGEX,
      EMR_SETWINDOWORGEX}},
    {"StateOnlyWhenItIsNeededAndChanged",
     [](DeviceContext& dc) {
       dc.SetTextColour(5);  // no text follows
       dc.SelectPen({.colour = 1});
       dc.SelectPen({.colour = 2});
       dc.Polyline(kNear);
       dc.Polyline(kNear);
       dc.SelectPen({.colour = 3});
       dc.Polyline(kFar);
       dc.SelectPen({.colour = 2});
       dc.Polyline(kNear);
     },
     {EMR_CREATEPEN, EMR_SELECTOBJECT, EMR_SETROP2, EMR_POLYLINE16, EMR_POLYLINE16, EMR_CREATEPEN,
      EMR_SELECTOBJECT, EMR_POLYLINE, EMR_SELECTOBJECT, EMR_POLYLINE16}},
    {"LinesFromTheCurrentPoint",
     [](DeviceContext& dc) {
       dc.MoveTo(9, 9);
       dc.MoveTo(1, 1);
       dc.LineTo(2, 2);
       dc.LineTo(3, 3);
       dc.PolylineTo(kNear);
     },
     {EMR_CREATEPEN, EMR_SELECTOBJECT, EMR_SETROP2, EMR_MOVETOEX, EMR_LINETO, EMR_LINETO, EMR_POLYLINETO16}},
    {"RestoreBringsBackWhatIsWritten",
     [](DeviceContext& dc) {
       dc.LineTo(1, 1);
       dc.Save();
       dc.Save();
       dc.SelectPen({.colour = 7});
       dc.LineTo(2, 2);
       dc.Restore(-2);
       dc.LineTo(3, 3);
     },
     {EMR_CREATEPEN, EMR_SELECTOBJECT, EMR_SETROP2, EMR_MOVETOEX, EMR_LINETO, EMR_SAVEDC, EMR_SAVEDC,
      EMR_CREATEPEN, EMR_SELECTOBJECT, EMR_LINETO, EMR_RESTOREDC, EMR_RESTOREDC, EMR_LINETO}},
    {"PathAsClip",
     [](DeviceContext& dc) {
       dc.BeginPath();
       dc.MoveTo(1, 1);
       dc.LineTo(5, 5);
       dc.CloseFigure();
       dc.EndPath();
       dc.SelectClipPath(ClipMode::And);
     },
     {EMR_BEGINPATH, EMR_MOVETOEX, EMR_CREATEPEN, EMR_SELECTOBJECT, EMR_SETROP2, EMR_LINETO, EMR_CLOSEFIGURE,
      EMR_ENDPATH, EMR_SETPOLYFILLMODE, EMR_SELECTCLIPPATH}},
    {"FillAndPictures",
     [](DeviceContext& dc) {
       dc.FillRect({0, 0, 5, 5}, 0x123456);
       TBitmap bitmap(3, 3);
       dc.DrawBitmap(1, 1, bitmap);
       dc.AlphaBlend({0, 0, 5, 5}, bitmap, {0, 0, 3, 3}, 100);
       dc.TransparentTransfer({0, 0, 5, 5}, bitmap, {0, 0, 3, 3}, 0);
     },
     {EMR_CREATEBRUSHINDIRECT, EMR_SELECTOBJECT, EMR_BITBLT, EMR_STRETCHDIBITS, EMR_ALPHABLEND,
      EMR_TRANSPARENTBLT}},
};

INSTANTIATE_TEST_SUITE_P(Recording, Writes, testing::ValuesIn(kRecordCases),
                         [](const auto& info) { return std::string(info.param.name); });

TEST(Recording, TextHasItsAdvances) {
  RecordingContext page(10000, 10000);
  LogFont font;
  font.lfHeight = -20;
  font.SetFaceName(u"Arial");
  page.SelectFont(font);
  page.TextOut(7, 8, u"Wäg");
  const int32_t given[] = {11, 12};
  TQXRect box{1, 2, 3, 4};
  page.ExtTextOut(0, 0, kTextClipped, &box, u"ab", given);
  int32_t own[3];
  page.TextAdvances(u"Wäg", own);

  std::vector<RecordView> texts;
  for (const RecordView& record : Records(page.Finish())) {
    if (record.Type() == EMR_EXTTEXTOUTW) texts.push_back(record);
    if (record.Type() == EMR_EXTCREATEFONTINDIRECTW) {
      EXPECT_EQ(u"Arial", record.At<LogFont>(12).FaceName());
    }
  }
  ASSERT_EQ(2u, texts.size());
  EXPECT_EQ((TQXPoint{7, 8}), texts[0].Point(36));
  ASSERT_EQ(3u, texts[0].U32(44));
  EXPECT_EQ(u'ä', texts[0].U16(texts[0].U32(48) + 2));
  for (int i = 0; i < 3; ++i) EXPECT_EQ(own[i], texts[0].I32(texts[0].U32(72) + 4 * i)) << i;
  EXPECT_EQ(4u, texts[1].U32(52));
  EXPECT_EQ(box, texts[1].Rect(56));
  EXPECT_EQ(12, texts[1].I32(texts[1].U32(72) + 4));
}

TEST(Recording, ManyBrushesNeedFewObjects) {
  RecordingContext page(10000, 10000);
  for (Colour colour = 0; colour < 70000; ++colour) page.FillRect({0, 0, 1, 1}, colour);
  auto file = page.Finish();
  EXPECT_LE(ReadEmfHeader(file)->handles, 100u);
}

TEST(Recording, CommentsStayAsTheyAre) {
  const uint8_t bytes[] = {1, 2, 3, 4, 5};
  RecordingContext inner(10000, 10000);
  inner.Comment(bytes);
  auto comments = [](std::span<const uint8_t> file) {
    std::vector<std::vector<uint8_t>> found;
    for (const RecordView& record : Records(file)) {
      if (record.Type() != EMR_GDICOMMENT) continue;
      auto data = record.Span(12, record.U32(8));
      found.emplace_back(data.begin(), data.end());
    }
    return found;
  };
  auto file = inner.Finish();
  ASSERT_EQ(1u, comments(file).size());
  EXPECT_EQ(std::vector<uint8_t>(bytes, bytes + 5), comments(file)[0]);

  // Those of a metafile that is drawn into a page count only when the caller says so.
  RecordingContext page(10000, 10000);
  EXPECT_TRUE(PlayOn(page, file, {0, 0, 50, 50}));
  EXPECT_EQ(0u, comments(page.Finish()).size());
  page.Restart(10000, 10000);
  EXPECT_TRUE(PlayOn(page, file, {0, 0, 50, 50}, CommandTrust::All));
  EXPECT_EQ(1u, comments(page.Finish()).size());
}

void DrawSheet(DeviceContext& dc) {
  dc.SelectPen({.width = 3, .colour = 0xC00000});
  dc.SelectBrush({.colour = 0x80FFFF});
  dc.Ellipse({10, 10, 90, 60});
  dc.Save();
  dc.IntersectClipRect({100, 10, 150, 60});
  dc.SetWorldTransform({0.8f, 0.6f, -0.6f, 0.8f, 120, 0});
  dc.RoundRect({0, 0, 60, 60}, 20, 20);
  dc.Restore();
  LogFont font;
  font.lfHeight = -24;
  font.lfEscapement = 150;
  font.SetFaceName(u"Times New Roman");
  dc.SelectFont(font);
  dc.SetOpaque(false);
  dc.TextOut(20, 120, u"Sheet 42");
  TBitmap bitmap(4, 4);
  bitmap.SetPixel(1, 1, 0x0000FF);
  dc.StretchBitmap({160, 100, 190, 130}, bitmap);
  dc.SetMapMode(MapMode::LoMetric);
  dc.Pie({300, -200, 500, -400}, {500, -300}, {400, -200});
}

// The mean difference of a channel, in steps of 1/255.
double Difference(const TBitmap& a, const TBitmap& b) {
  double sum = 0;
  for (int32_t y = 0; y < a.Height(); ++y)
    for (int32_t x = 0; x < a.Width() * 3; ++x) sum += std::abs(a.Row(y)[x] - b.Row(y)[x]);
  return sum / (a.Width() * 3.0 * a.Height());
}

TEST(Recording, PlaysAsItWasDrawn) {
  constexpr int32_t kMM100 = 5292, kSize = 200;  // 200 pixels at 96 dots an inch
  TBitmap direct(kSize, kSize), played(kSize, kSize), nested(kSize, kSize), blank(kSize, kSize);
  {
    RasterContext dc(direct);
    DrawSheet(dc);
  }
  RecordingContext page(kMM100, kMM100);
  DrawSheet(page);
  auto file = page.Finish();
  EXPECT_TRUE(PlayIntoBitmap(file, played, {0, 0, kSize, kSize}));
  EXPECT_GT(Difference(direct, blank), 10);
  EXPECT_LT(Difference(direct, played), 2);

  // The same through another recording, in which the page takes a quarter of the sheet.
  RecordingContext outer(kMM100, kMM100);
  outer.SetMapMode(MapMode::Anisotropic);
  outer.SetWindowExtent({1000, 1000});
  outer.SetViewportExtent({kSize, kSize});
  EXPECT_TRUE(PlayOn(outer, file, {500, 500, 1000, 1000}));
  outer.FillRect({0, 0, 100, 100}, 0);  // and leaves the outer units as they were
  EXPECT_TRUE(PlayIntoBitmap(outer.Finish(), nested, {-kSize, -kSize, kSize, kSize}));
  EXPECT_LT(Difference(played, nested), 0.5);
}

}  // namespace
}  // namespace vexa
