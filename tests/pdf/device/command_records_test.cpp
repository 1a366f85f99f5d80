// Commands inside metafiles: which comments are some, and what they do to the document.
#include "platform/graphics/command_records.h"

#include <gtest/gtest.h>

#include "pdf/device/inside.h"
#include "pdf/device/pdf_device.h"
#include "pdf/objects/structure_tree.h"
#include "platform/graphics/recording_context.h"
#include "platform/images/formats.h"
#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"

namespace vexa {
namespace {

using namespace std::string_literals;

std::string Bytes(std::initializer_list<int32_t> numbers) {
  return {reinterpret_cast<const char*>(numbers.begin()), numbers.size() * sizeof(int32_t)};
}

constexpr int32_t kSystem = 0x1D5CD, kUtf8 = 0x1D5CE;

TEST(CommandRecords, OnlyWholeRecordsAreCommands) {
  struct Listener : OpenPSDevice {
    void PSCommand(const TQXRect& R, int32_t command, std::u16string_view s, bool&) override {
      Note(R, command, ToUtf8(s));
    }
    void PSBinCommand(const TQXRect& R, int32_t command, std::span<const uint8_t> data, bool&) override {
      Note(R, command, std::to_string(data.size()) + " bytes");
    }
    void Note(const TQXRect& R, int32_t command, const std::string& payload) {
      heard = std::to_string(command) + " " + payload;
      rect = R;
    }
    std::string heard;
    TQXRect rect;
  };
  struct Case {
    std::string comment;
    std::string heard;
    TQXRect rect;
    int32_t mapMode = 1;
  };
  const TQXRect kRect{10, 20, 30, 40};
  const Case cases[] = {
      {Bytes({2001, kUtf8, 10, 20, 30, 40, 0}), "2001 ", kRect},
      {Bytes({2001, kUtf8, 10, 20, 30, 40, 1}), "", {}},
      {Bytes({2001, kUtf8, 10, 20, 30, 40, -28}), "", {}},
      {Bytes({2001, 7, 10, 20, 30, 40, 0}), "", {}},
      {Bytes({2001, kUtf8, 10, 20, 30, 40}), "", {}},
      {Bytes({2001, kUtf8, 10, 20, 30, 40, 3}) + "\xC3\x9C\0more"s, "2001 \xC3\x9C", kRect},
      {Bytes({2001, kSystem, 10, 20, 30, 40, 1}) + "\xDC", "2001 \xC3\x9C", kRect},
      {Bytes({3001, kSystem, 10, 20, 30, 40, 2}) + "ab", "3001 2 bytes", kRect},
      {Bytes({501, kSystem, 10, 20, 30, 40, 0}), "501 ", {20, 40, 60, 80}},  // in logical units
      {Bytes({-1, kSystem, 10, 20, 30, 40, 0}), "-1 ", {20, 40, 60, 80}},
      {Bytes({3021, kSystem, 10, 20, 30, 40, 0}), "3021 0 bytes", {10, -20, 30, -40}, 3},
      {Bytes({3001, kSystem, 10, 20, 30, 40, 0}), "3001 0 bytes", kRect, 3},  // holds no coordinates
      {"text of another program that is long enough", "", {}},
  };
  for (const Case& c : cases) {
    Listener device;
    device.PageXResolution = device.PageYResolution = 36;
    device.InitDC();
    device.SetMapMode(c.mapMode);
    device.GDIComment({reinterpret_cast<const uint8_t*>(c.comment.data()), c.comment.size()});
    EXPECT_EQ(device.heard, c.heard);
    EXPECT_EQ(device.rect, c.rect) << c.heard;
  }
}

TEST(CommandRecords, ColoursReplaceThoseOfTheDevice) {
  OpenPSDevice device;
  auto send = [&device](int32_t select, int32_t mode) {
    std::string record = Bytes({select, kColorCommandMagic, mode, 0, 0, 0, 0x3F000000});
    device.GDIComment({reinterpret_cast<const uint8_t*>(record.data()), record.size()});
  };
  send(-2, 2);
  send(3, 4);
  send(4, 1);
  EXPECT_EQ(device.FPenColor.mode, 2);
  EXPECT_EQ(device.FPenColor.K, 0.5f);
  EXPECT_EQ(device.FFillColor.mode, 0);
  EXPECT_EQ(device.FFontColor.mode, 0);
}

// The file of a page that holds what is drawn, with plain contents.
template <class Drawing>
std::string FileOf(Drawing draw, bool trusted = true, TQXPDFAMode mode = vexaaOff) {
  OpenPDFDevice pdf;
  pdf.FCompressStreamMethod = qxCompressNone;
  pdf.FPDFAMode = mode;
  pdf.BeginDoc(600, 800, 72);
  pdf.StartPage(600, 800);
  RecordingContext page(21000, 29700);
  draw(page);
  Metafile metafile(page.TakeBytes());
  metafile.trust = trusted ? CommandTrust::All : CommandTrust::None;
  pdf.PlayMetafile(metafile, 0, 0, 0, 0);
  pdf.EndPage();
  pdf.EndDoc();
  TMemoryStream file;
  pdf.WriteToStream(file);
  EXPECT_EQ(test::CheckPdf(file.Bytes()), "");
  return std::string(file.Bytes());
}

size_t Count(const std::string& text, std::string_view part) {
  size_t count = 0;
  for (size_t at = 0; (at = text.find(part, at)) != text.npos; at += part.size()) ++count;
  return count;
}

TEST(CommandRecords, ArriveInTheFile) {
  static constexpr TQXRect kRect{96, 96, 192, 192};
  auto command = [](DeviceContext& page, uint32_t number, std::u16string_view text = {}) {
    QXGdiCommentTextW(page, number, kRect, text);
  };
  auto draw = [&](DeviceContext& page) {
    command(page, 2501, u"https://first.example/");
    command(page, 501, u"https://first.example/");  // the same link for older readers
    command(page, 501, u"https://second.example/");
    command(page, 502, u"Start");
    command(page, 503, u"Start=Chapter");
    command(page, 556, u"Start=\u00DCberblick");
    command(page, 504, u"Start=Section");
    command(page, 513, u"hidden words");
    page.Rectangle(kRect);
  };
  std::string file = FileOf(draw);
  EXPECT_EQ(Count(file, "https://first.example/"), 1u);
  EXPECT_EQ(Count(file, "https://second.example/"), 1u);
  EXPECT_EQ(Count(file, "/Title"), 4u) << "one is that of the document";
  EXPECT_NE(test::PdfText(file).find("hidden words"), std::string::npos);
  EXPECT_LT(test::RenderPdf(file).Ink(74, 74, 142, 142), 0.01);

  std::string foreign = FileOf(draw, false);
  EXPECT_EQ(Count(foreign, "example"), 0u);
  EXPECT_EQ(Count(foreign, "/Title"), 1u);
}

TEST(CommandRecords, OutlineLevelsWaitForOneEntry) {
  for (int32_t command : {503, 504, 505}) {
    OpenPDFDevice pdf;
    pdf.BeginDoc(100, 100, 72);
    pdf.StartPage(100, 100);
    bool handled = false;
    pdf.PSCommand({}, 503, u"Start=Chapter", handled);
    pdf.PSCommand({}, 504, {}, handled);
    EXPECT_EQ(pdf.DevOutLevel, 1);
    pdf.PSCommand({}, command, u"Start=Section", handled);
    EXPECT_EQ(pdf.DevOutLevel, 0) << command;
    pdf.EndDoc();
  }
}

TEST(CommandRecords, MarksHoldWholeFigures) {
  constexpr uint32_t kArtifact = 4, kMake = 8;
  auto mark = [](DeviceContext& page, uint32_t command, uint32_t flags, uint32_t id, std::u16string_view type,
                 std::u16string_view properties = {}) {
    QXGdiCommentTextEx(page, command, flags, id, 0, {}, type, properties);
  };
  std::string file = FileOf([&](DeviceContext& page) {
    mark(page, 3015, 0, 0, {});  // nothing to end
    mark(page, 3014, kMake, 7, u"P", u"T=Title;\"Alt=one; two\"");
    page.Rectangle({1, 1, 9, 9});
    mark(page, 3015, 0, 0, {});
    mark(page, 3018, kArtifact, 0, u"Pagination");
    page.Rectangle({1, 1, 9, 9});
    mark(page, 3019, 0, 0, {});
    mark(page, 3014, 0, 7, u"P");
    page.Rectangle({1, 1, 9, 9});
    mark(page, 3014, 0, 99, u"P");  // of nobody
  });
  EXPECT_EQ(Count(file, "/P<</MCID 0>>BDC\n"), 1u);
  EXPECT_EQ(Count(file, "/P<</MCID 1>>BDC\n"), 1u);
  EXPECT_EQ(Count(file, "/Artifact<</Type/Pagination>>BDC\n"), 1u);
  EXPECT_EQ(Count(file, "BDC"), 3u);
  EXPECT_EQ(Count(file, "EMC "), 3u) << "the end of the page ends what is open";
  EXPECT_EQ(Count(file, "one; two"), 1u);
}

TEST(CommandRecords, PicturesAndTheirChecks) {
  TBitmap red(4, 4);
  for (int32_t i = 0; i < 16; ++i) red.SetPixel(i % 4, i / 4, 0x0000FF);
  std::vector<uint8_t> png = WritePng(red);
  // 2 x 2 gray pixels behind a head of 32 bytes
  auto raster = [](int32_t at, int32_t stride, int32_t height) {
    return Bytes({at, stride, 2, height, 8, 0, 0, 0}) + std::string(4, '\x80');
  };
  std::string file = FileOf([&](DeviceContext& page) {
    QXGdiCommentData(page, 3021, {100, 100, 200, 200}, png);
    for (const std::string& data : {raster(32, 2, 2), raster(32, 2, 3), raster(-1, 2, 2), raster(32, 1, 2),
                                    raster(32, 0x7FFFFFFF, 0x7FFFFFFF), "short"s})
      WriteCommandRecord(page, 3020, {}, data);
  });
  EXPECT_EQ(Count(file, "/Subtype/Image"), 2u);
  test::RenderedPage page = test::RenderPdf(file);
  EXPECT_EQ(page.At(140, 140), 0xFF0000u);
  EXPECT_EQ(page.At(70, 70), 0xFFFFFFu);
}

TEST(CommandRecords, SwitchesTheTextOutput) {
  OpenPDFDevice pdf;
  pdf.BeginDoc(100, 100, 72);
  auto send = [&pdf](int32_t command, std::u16string_view text = {}) {
    bool handled = false;
    pdf.PSCommand({}, command, text, handled);
    EXPECT_FALSE(handled);
  };
  send(604);
  send(606);
  send(607, u"204");
  send(608, u"1");
  send(609, u"128");
  send(610, u"none");
  send(2003, u"255");
  EXPECT_TRUE(pdf.FAllwaysExactText);
  EXPECT_TRUE(pdf.FIsQuorileData);
  EXPECT_EQ(pdf.iOverRideCharset, 204);
  EXPECT_TRUE(pdf.FWordByWord);
  EXPECT_EQ(pdf.CJK_PRESELECT, 128);
  EXPECT_TRUE(pdf.DCData().fTextIsOutline);
  EXPECT_EQ(pdf.DCData().fOutlineColor, 255u);
  send(605);
  send(609, {});
  send(2003);
  EXPECT_FALSE(pdf.FAllwaysExactText);
  EXPECT_EQ(pdf.CJK_PRESELECT, 134);
  EXPECT_FALSE(pdf.DCData().fTextIsOutline);

  send(2002, u"Caption=P#/Placement/Block");
  send(2002, u"CAPTION=H1#/Placement/Inline");
  send(2002, u"Plain");
  const TQXPDFStructTreeRoot& root = *pdf.FCatalog->FStructTreeRoot;
  ASSERT_EQ(root.FAllLayoutElements.size(), 2u);
  EXPECT_EQ(root.FAllLayoutElements[0]->Role, u"P");
  EXPECT_EQ(root.FAllLayoutElements[0]->Values, "/Placement/Block");
  pdf.EndDoc();
}

}  // namespace
}  // namespace vexa
