// How numbers, colours and strings look in the file.
#include <gtest/gtest.h>

#include "pdf/device/pdf_device.h"
#include "pdf/device/state/work_buffer.h"
#include "pdf/objects/text_strings.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

using namespace std::string_literals;

TEST(ContentTexts, Numbers) {
  struct {
    double value;
    int32_t digits;
    const char* text;
  } cases[] = {
      {0, 3, "0"},
      {12, 3, "12"},
      {100, 3, "100"},
      {0.5, 3, "0.5"},
      {1.23456789, 3, "1.23457"},
      {1234.56789, 3, "1234.568"},
      {-2.5, 3, "-2.5"},
      {123456789.25, 3, "123456789.25"},
      {0.0000001, 3, "0"},
      {-0.0000001, 3, "0"},
      {0.333333, 3, "0.33333"},
      {0.00001, 3, "0.00001"},
      {99.999999, 3, "100"},
      {9999999.4, 3, "9999999"},
      {9999999.75, 3, "9999999.75"},
      {0.1234567, 7, "0.1234567"},
      {0.12345678912, 9, "0.1234568"},
      {std::numeric_limits<double>::quiet_NaN(), 3, "0"},
      {std::numeric_limits<double>::infinity(), 3, "0"},
  };
  TQXPDFDeviceWorkBuffer buffer;
  for (const auto& c : cases) {
    buffer.Clear();
    buffer.AppendFloat(c.value, c.digits);
    EXPECT_EQ(buffer.Contents(), c.text + " "s);
  }
  buffer.Clear();
  buffer.AppendFloats({0, 1, 0.25, 0.0004, 1.2346}, 3);
  EXPECT_EQ(buffer.Contents(), "0 1 0.25 0 1.235");
  buffer.Clear();
  buffer.AppendFloats({100}, 0);
  buffer.AppendInt(-7);
  buffer.QuickZoomLevel = 4;
  buffer.AppendIntXY(10);
  buffer.AppendFloatXY(1);
  EXPECT_EQ(buffer.Contents(), "100-7 2.5 0.25 ");
}

TEST(ContentTexts, Colours) {
  TQXPDFDeviceWorkBuffer buffer;
  auto written = [&](Colour colour, TVexaColorCommand command, TVEXAColorSel select = qxsFillColor) {
    buffer.Clear();
    buffer.AppendColor(colour, command, select);
    return buffer.Contents();
  };
  constexpr Colour kRed = 0x0000FF;
  EXPECT_EQ(written(0, {}), " 0 g ");
  EXPECT_EQ(written(kRed, {}, QXSStrokeColor), "1 0 0 RG ");
  EXPECT_EQ(written(kRed, {.mode = 2, .RC = 0.5f, .K = 0.25f}), "0.5 0 0 0.25 k ");
  EXPECT_EQ(written(kRed, {.mode = 3, .RC = 0.5f}, QXSStrokeColor), "0.5 G ");
  EXPECT_EQ(written(kRed, {.mode = -2}), "0 1 1 0 k ");

  TQXPDFDevice device;
  buffer.FParentDevice = &device;
  EXPECT_EQ(written(0, {}), "0 g ");
  EXPECT_EQ(written(0x808080, {}, QXSStrokeColor), "0.502 G ");
  device.FGlobalBrightness = 50;
  EXPECT_EQ(written(0, {}), "0.502 g ");
  device.FGlobalBrightness = 0;
  device.FDeviceModesEx.Add(qxConvertColorsToGray);
  EXPECT_EQ(written(kRed, {}), "0.213 g ");
  device.FDeviceModes.Add(qxConvertColorsToCMYK);
  EXPECT_EQ(written(0, {}), "0 0 0 1 k ");
  EXPECT_EQ(AdjustBrightness(Rgb(200, 101, 0), -50), Rgb(100, 50, 0));
}

TEST(ContentTexts, DelayedSections) {
  TQXPDFDeviceWorkBuffer buffer;
  buffer.Append("x");
  buffer.Delay(qxInitDelay);
  buffer.Append("A");
  buffer.Delay(qxNowDelay);
  buffer.Append("B");
  EXPECT_EQ(buffer.Contents(), "xBA");
  buffer.Delay(qxInitDelay);
  buffer.Append("C");
  buffer.Delay(qxDelayAbort);
  buffer.Delay(qxInitDelay);
  buffer.Append("D");
  buffer.Delay(qxNowDelay);
  buffer.Delay(qxDelayAbort);
  EXPECT_EQ(buffer.Contents(), "xBAC");
  buffer.BeginUse();
  EXPECT_THROW(buffer.BeginUse(), Error);

  std::string target;
  buffer.Write(target);
  buffer.Append("E");
  buffer.Write(target);
  EXPECT_EQ(target, "xBACE");
}

TEST(ContentTexts, Escapes) {
  EXPECT_EQ(CleanString("a(b)\\c\r\n\t\b"), "a\\(b\\)\\\\c\\r\\n\\t\\b");
  EXPECT_EQ(CleanString("\xC8\x0C\x7F"), "\\310\\014\x7F");
  TQXPDFDeviceWorkBuffer buffer;
  buffer.AppendClean("(\xC8\x0C\r");
  buffer.AppendPWide(u"A\u4E0D");
  EXPECT_EQ(buffer.Contents(), "\\(\xC8\x0C\\r00414e0d");
  // A reader turns bare line ends into line feeds, which would change the character U+4E0D.
  EXPECT_EQ(CleanStringW("(\0\x4E\x0D\x0A"s), "\\(\0\x4E\\r\\n"s);
  EXPECT_EQ(CleanPChar("\xC3\xA9(", true), "\xE9\0\\(\0"s);
  EXPECT_EQ(BinToHexString("\x00\xAB"s), "<00ab>");
  EXPECT_EQ(BinToHexString(""), "<>");
  EXPECT_EQ(MakeNamePDFConform(u"My Font (\u00E9)/#"), "My#20Font#20#28#E9#29#2F#23");
  EXPECT_EQ(UTF16BEString(u""), "");
  for (auto [charset, page] :
       {std::pair{0, 1252}, {128, 932}, {204, 1251}, {255, 1252}, {300, 1252}, {-1, 1252}})
    EXPECT_EQ(CharsetToCodePage(charset), page);
}

TEST(ContentTexts, NumbersOfDictionaries) {
  EXPECT_EQ(PDFFloatToStr(0), "0");
  EXPECT_EQ(PDFFloatToStr(12), "12");
  EXPECT_EQ(PDFFloatToStr(0.5), "0.500");
  EXPECT_EQ(PDFFloatToStr(12345678.5), "12345678.500");
  EXPECT_EQ(PDFFloatFixed3(595), "595.000");
}

}  // namespace
}  // namespace vexa
