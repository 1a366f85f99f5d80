// The exported functions as a host uses them.
#include <gtest/gtest.h>

#include "platform/graphics/recording_context.h"
#include "platform/handles/handles.h"
#include "vexa/canvas.h"

namespace {

uint32_t PixelAt(intptr_t bitmap, int x, int y, int width, int height) {
  std::vector<uint32_t> pixels(size_t(width) * height);
  EXPECT_EQ(1, vexa_BitmapRead(bitmap, pixels.data(), 0));
  return pixels[size_t(y) * width + x];  // 0xAARRGGBB
}

TEST(Host, MemoryBlocks) {
  intptr_t memory = vexa_MemoryCreate("abc", 3);
  ASSERT_NE(0, memory);
  EXPECT_EQ(3, vexa_MemorySize(memory));
  EXPECT_EQ(0, std::memcmp("abc", vexa_MemoryData(memory), 3));
  vexa_MemoryFree(memory);
  EXPECT_EQ(nullptr, vexa_MemoryData(memory));
  EXPECT_EQ(0, vexa_MemoryCreate("abc", -1));
}

TEST(Host, DrawsRecordsAndPlays) {
  intptr_t recording = vexa_DcCreateRecording(2646, 2646);  // 100 units of 1/96 inch
  ASSERT_NE(0, recording);
  EXPECT_EQ(1, vexa_DcSetPen(recording, VEXA_PEN_CLEAR, 0, 0));
  EXPECT_EQ(1, vexa_DcSetBrush(recording, VEXA_BRUSH_SOLID, 0x0000FF));
  EXPECT_EQ(1, vexa_DcRectangle(recording, 0, 0, 50, 100));
  EXPECT_EQ(1, vexa_DcSave(recording));
  EXPECT_EQ(1, vexa_DcTransform(recording, 1, 0, 0, 1, 50, 0));
  EXPECT_EQ(1, vexa_DcFillRect(recording, 0, 0, 50, 50, 0xFF0000));
  EXPECT_EQ(1, vexa_DcRestore(recording));
  EXPECT_EQ(0, vexa_DcRestore(recording));
  EXPECT_EQ(1, vexa_DcSetFont(recording, u"Arial", -20, VEXA_FONT_BOLD | VEXA_FONT_UNDERLINE));
  EXPECT_GT(vexa_DcTextWidth(recording, u"Wide", -1), vexa_DcTextWidth(recording, u"Wide", 2));
  EXPECT_EQ(1, vexa_DcTextOut(recording, 50, 60, u"Wide", -1));
  intptr_t metafile = vexa_DcEndRecording(recording);
  ASSERT_NE(0, metafile);
  EXPECT_EQ(0, vexa_DcLineTo(recording, 1, 1));
  int32_t width = 0, height = 0;
  EXPECT_EQ(1, vexa_MetafileSize(metafile, &width, &height));
  EXPECT_EQ(2646, width);

  // Its bytes make the same metafile again.
  intptr_t memory = vexa_MetafileToMemory(metafile);
  intptr_t copy = vexa_MetafileCreate(vexa_MemoryData(memory), vexa_MemorySize(memory));
  vexa_MetafileFree(metafile);

  intptr_t bitmap = vexa_BitmapCreate(20, 20, nullptr, 0);
  intptr_t dc = vexa_DcCreateForBitmap(bitmap);
  EXPECT_EQ(1, vexa_DcDrawMetafile(dc, copy, 0, 0, 20, 20));
  EXPECT_EQ(0, vexa_DcDrawMetafile(dc, metafile, 0, 0, 20, 20));
  EXPECT_EQ(1, vexa_DcFree(dc));
  EXPECT_EQ(0xFFFF0000, PixelAt(bitmap, 5, 15, 20, 20));
  EXPECT_EQ(0xFF0000FF, PixelAt(bitmap, 15, 5, 20, 20));
  vexa_BitmapFree(bitmap);
  vexa_MetafileFree(copy);
  vexa_MemoryFree(memory);
}

TEST(Host, BitmapWithAlpha) {
  const uint32_t pixels[] = {0xFF00FF00, 0x00000000};
  intptr_t logo = vexa_BitmapCreate(2, 1, pixels, 0);
  intptr_t page = vexa_BitmapCreate(4, 1, nullptr, 0);
  intptr_t dc = vexa_DcCreateForBitmap(page);
  EXPECT_EQ(1, vexa_DcFillRect(dc, 0, 0, 4, 1, 0x0000FF));
  EXPECT_EQ(1, vexa_DcDrawBitmap(dc, logo, 1, 0, 3, 1));
  vexa_DcFree(dc);
  const uint32_t expected[] = {0xFFFF0000, 0xFF00FF00, 0xFFFF0000, 0xFFFF0000};
  for (int x = 0; x < 4; ++x) EXPECT_EQ(expected[x], PixelAt(page, x, 0, 4, 1)) << x;
  vexa_BitmapFree(page);
  vexa_BitmapFree(logo);
}

TEST(Host, WrongNumbersAreRefused) {
  intptr_t memory = vexa_MemoryCreate(nullptr, 10);
  intptr_t bitmap = vexa_BitmapCreate(2, 2, nullptr, 0);
  const int32_t points[] = {0, 0, 1, 1, 2, 2, 3, 3};
  for (intptr_t wrong : {intptr_t{0}, intptr_t{-1}, intptr_t{12345678}, memory, bitmap}) {
    EXPECT_EQ(0, vexa_DcMoveTo(wrong, 0, 0));
    EXPECT_EQ(0, vexa_DcTextWidth(wrong, u"a", 1));
    EXPECT_EQ(0, vexa_DcPolygon(wrong, points, 4));
    EXPECT_EQ(0, vexa_DcFree(wrong));
    EXPECT_EQ(0, vexa_DcEndRecording(wrong));
    EXPECT_EQ(0, vexa_MetafileToMemory(wrong));
    EXPECT_EQ(0, vexa_DcCreateForBitmap(wrong == bitmap ? memory : wrong));
  }
  EXPECT_EQ(0, vexa_BitmapCreate(-1, 5, nullptr, 0));
  EXPECT_EQ(0, vexa_BitmapCreate(2000000000, 2000000000, nullptr, 0));
  EXPECT_EQ(0, vexa_BitmapCreate(5, 5, points, 4));  // a row is longer than that
  EXPECT_EQ(0, vexa_MetafileCreate("no metafile", 11));

  intptr_t dc = vexa_DcCreateForBitmap(bitmap);
  EXPECT_EQ(0, vexa_DcSetPen(dc, 99, 0, 0));
  EXPECT_EQ(0, vexa_DcTextOut(dc, 0, 0, nullptr, 3));
  EXPECT_EQ(0, vexa_DcPolyline(dc, nullptr, 4));
  EXPECT_EQ(0, vexa_DcBezier(dc, points, 3));
  EXPECT_EQ(0, vexa_DcTransform(dc, 0, 0, 0, 0, 1, 1));
  EXPECT_EQ(1, vexa_DcFree(dc));
  EXPECT_EQ(0, vexa_DcFree(dc));
  vexa_BitmapFree(bitmap);
  vexa_MemoryFree(memory);
}

TEST(Host, CannotFreeThePageOfADocument) {
  using namespace vexa;
  std::shared_ptr<DeviceContext> page = std::make_shared<RecordingContext>(1000, 1000);
  Handle handle = RegisterHandle(HandleKind::DeviceContext, page);
  EXPECT_EQ(1, vexa_DcLineTo(handle, 5, 5));
  EXPECT_EQ(0, vexa_DcFree(handle));
  EXPECT_EQ(0, vexa_DcEndRecording(handle));
  EXPECT_EQ(1, vexa_DcLineTo(handle, 6, 6));
  EXPECT_TRUE(ReleaseHandle(HandleKind::DeviceContext, handle));
}

}  // namespace
