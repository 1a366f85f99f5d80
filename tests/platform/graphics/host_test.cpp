// The exported functions as a host uses them.
#include <gtest/gtest.h>

#include "platform/graphics/recording_context.h"
#include "platform/handles/handles.h"
#include "vexa/canvas.h"

namespace {

uint32_t PixelAt(intptr_t bitmap, int x, int y, int width, int height) {
  std::vector<uint32_t> pixels(size_t(width) * height);
  EXPECT_EQ(1, VEXA_BitmapRead(bitmap, pixels.data(), 0));
  return pixels[size_t(y) * width + x];  // 0xAARRGGBB
}

TEST(Host, MemoryBlocks) {
  intptr_t memory = VEXA_MemoryCreate("abc", 3);
  ASSERT_NE(0, memory);
  EXPECT_EQ(3, VEXA_MemorySize(memory));
  EXPECT_EQ(0, std::memcmp("abc", VEXA_MemoryData(memory), 3));
  VEXA_MemoryFree(memory);
  EXPECT_EQ(nullptr, VEXA_MemoryData(memory));
  EXPECT_EQ(0, VEXA_MemoryCreate("abc", -1));
}

TEST(Host, DrawsRecordsAndPlays) {
  intptr_t recording = VEXA_DcCreateRecording(2646, 2646);  // 100 units of 1/96 inch
  ASSERT_NE(0, recording);
  EXPECT_EQ(1, VEXA_DcSetPen(recording, VEXA_PEN_CLEAR, 0, 0));
  EXPECT_EQ(1, VEXA_DcSetBrush(recording, VEXA_BRUSH_SOLID, 0x0000FF));
  EXPECT_EQ(1, VEXA_DcRectangle(recording, 0, 0, 50, 100));
  EXPECT_EQ(1, VEXA_DcSave(recording));
  EXPECT_EQ(1, VEXA_DcTransform(recording, 1, 0, 0, 1, 50, 0));
  EXPECT_EQ(1, VEXA_DcFillRect(recording, 0, 0, 50, 50, 0xFF0000));
  EXPECT_EQ(1, VEXA_DcRestore(recording));
  EXPECT_EQ(0, VEXA_DcRestore(recording));
  EXPECT_EQ(1, VEXA_DcSetFont(recording, u"Arial", -20, VEXA_FONT_BOLD | VEXA_FONT_UNDERLINE));
  EXPECT_GT(VEXA_DcTextWidth(recording, u"Wide", -1), VEXA_DcTextWidth(recording, u"Wide", 2));
  EXPECT_EQ(1, VEXA_DcTextOut(recording, 50, 60, u"Wide", -1));
  intptr_t metafile = VEXA_DcEndRecording(recording);
  ASSERT_NE(0, metafile);
  EXPECT_EQ(0, VEXA_DcLineTo(recording, 1, 1));
  int32_t width = 0, height = 0;
  EXPECT_EQ(1, VEXA_MetafileSize(metafile, &width, &height));
  EXPECT_EQ(2646, width);

  // Its bytes make the same metafile again.
  intptr_t memory = VEXA_MetafileToMemory(metafile);
  intptr_t copy = VEXA_MetafileCreate(VEXA_MemoryData(memory), VEXA_MemorySize(memory));
  VEXA_MetafileFree(metafile);

  intptr_t bitmap = VEXA_BitmapCreate(20, 20, nullptr, 0);
  intptr_t dc = VEXA_DcCreateForBitmap(bitmap);
  EXPECT_EQ(1, VEXA_DcDrawMetafile(dc, copy, 0, 0, 20, 20));
  EXPECT_EQ(0, VEXA_DcDrawMetafile(dc, metafile, 0, 0, 20, 20));
  EXPECT_EQ(1, VEXA_DcFree(dc));
  EXPECT_EQ(0xFFFF0000, PixelAt(bitmap, 5, 15, 20, 20));
  EXPECT_EQ(0xFF0000FF, PixelAt(bitmap, 15, 5, 20, 20));
  VEXA_BitmapFree(bitmap);
  VEXA_MetafileFree(copy);
  VEXA_MemoryFree(memory);
}

TEST(Host, BitmapWithAlpha) {
  const uint32_t pixels[] = {0xFF00FF00, 0x00000000};
  intptr_t logo = VEXA_BitmapCreate(2, 1, pixels, 0);
  intptr_t page = VEXA_BitmapCreate(4, 1, nullptr, 0);
  intptr_t dc = VEXA_DcCreateForBitmap(page);
  EXPECT_EQ(1, VEXA_DcFillRect(dc, 0, 0, 4, 1, 0x0000FF));
  EXPECT_EQ(1, VEXA_DcDrawBitmap(dc, logo, 1, 0, 3, 1));
  VEXA_DcFree(dc);
  const uint32_t expected[] = {0xFFFF0000, 0xFF00FF00, 0xFFFF0000, 0xFFFF0000};
  for (int x = 0; x < 4; ++x) EXPECT_EQ(expected[x], PixelAt(page, x, 0, 4, 1)) << x;
  VEXA_BitmapFree(page);
  VEXA_BitmapFree(logo);
}

TEST(Host, WrongNumbersAreRefused) {
  intptr_t memory = VEXA_MemoryCreate(nullptr, 10);
  intptr_t bitmap = VEXA_BitmapCreate(2, 2, nullptr, 0);
  const int32_t points[] = {0, 0, 1, 1, 2, 2, 3, 3};
  for (intptr_t wrong : {intptr_t{0}, intptr_t{-1}, intptr_t{12345678}, memory, bitmap}) {
    EXPECT_EQ(0, VEXA_DcMoveTo(wrong, 0, 0));
    EXPECT_EQ(0, VEXA_DcTextWidth(wrong, u"a", 1));
    EXPECT_EQ(0, VEXA_DcPolygon(wrong, points, 4));
    EXPECT_EQ(0, VEXA_DcFree(wrong));
    EXPECT_EQ(0, VEXA_DcEndRecording(wrong));
    EXPECT_EQ(0, VEXA_MetafileToMemory(wrong));
    EXPECT_EQ(0, VEXA_DcCreateForBitmap(wrong == bitmap ? memory : wrong));
  }
  EXPECT_EQ(0, VEXA_BitmapCreate(-1, 5, nullptr, 0));
  EXPECT_EQ(0, VEXA_BitmapCreate(2000000000, 2000000000, nullptr, 0));
  EXPECT_EQ(0, VEXA_BitmapCreate(5, 5, points, 4));  // a row is longer than that
  EXPECT_EQ(0, VEXA_MetafileCreate("no metafile", 11));

  intptr_t dc = VEXA_DcCreateForBitmap(bitmap);
  EXPECT_EQ(0, VEXA_DcSetPen(dc, 99, 0, 0));
  EXPECT_EQ(0, VEXA_DcTextOut(dc, 0, 0, nullptr, 3));
  EXPECT_EQ(0, VEXA_DcPolyline(dc, nullptr, 4));
  EXPECT_EQ(0, VEXA_DcBezier(dc, points, 3));
  EXPECT_EQ(0, VEXA_DcTransform(dc, 0, 0, 0, 0, 1, 1));
  EXPECT_EQ(1, VEXA_DcFree(dc));
  EXPECT_EQ(0, VEXA_DcFree(dc));
  VEXA_BitmapFree(bitmap);
  VEXA_MemoryFree(memory);
}

TEST(Host, CannotFreeThePageOfADocument) {
  using namespace vexa;
  std::shared_ptr<DeviceContext> page = std::make_shared<RecordingContext>(1000, 1000);
  Handle handle = RegisterHandle(HandleKind::DeviceContext, page);
  EXPECT_EQ(1, VEXA_DcLineTo(handle, 5, 5));
  EXPECT_EQ(0, VEXA_DcFree(handle));
  EXPECT_EQ(0, VEXA_DcEndRecording(handle));
  EXPECT_EQ(1, VEXA_DcLineTo(handle, 6, 6));
  EXPECT_TRUE(ReleaseHandle(HandleKind::DeviceContext, handle));
}

}  // namespace
