// One picture in every format, and what objects paint and write.
#pragma once

#include <gtest/gtest.h>

#include "platform/graphics/raster_context.h"
#include "platform/graphics/recording_context.h"
#include "platform/playback/metafile.h"
#include "platform/runtime/little_endian.h"
#include "support/documents.h"
#include "wordproc/core/io/writer.h"
#include "wordproc/objects/image.h"

namespace vexa::test {

constexpr Colour kRed = Rgb(255, 0, 0), kBlue = Rgb(0, 0, 255), kWhite = Rgb(255, 255, 255);

// 64 x 32 pixels, red on the left and blue on the right.
inline TBitmap RedAndBlue() {
  TBitmap bitmap(64, 32);
  for (int y = 0; y < 32; ++y)
    for (int x = 0; x < 64; ++x) bitmap.SetPixel(x, y, x < 32 ? kRed : kBlue);
  return bitmap;
}

// Gives the bytes of a complete file. An extension that matches none of the names compared here
// ends up as a WMF, with no error.
inline std::string PictureFile(std::u16string_view extension) {
  if (extension == u"PNG") return std::string(ByteText(WritePng(RedAndBlue())));
  if (extension == u"JPG") return std::string(ByteText(WriteJpeg(RedAndBlue(), 95)));
  if (extension == u"BMP") return std::string(ByteText(WriteBmp(RedAndBlue())));
  // The length is spelled out because the data holds zero bytes; it has to be adjusted whenever
  // the literal changes.
  if (extension == u"GIF")  // of the older kind, and 2 x 1 pixels
    return {"GIF87a\2\0\1\0\x80\0\0\xFF\0\0\0\0\xFF,\0\0\0\0\2\0\1\0\0\2\2\x44\x0A\0;", 35};
  // The frame is in hundredths of a millimetre: 64 pixels at 96 an inch are 16.93 mm, and 32 are
  // 8.47 mm.
  RecordingContext recording(1693, 847);
  recording.FillRect({0, 0, 32, 32}, kRed);
  recording.FillRect({32, 0, 64, 32}, kBlue);
  const std::span<const uint8_t> emf = recording.Finish();
  // emf is a view, so its bytes are copied into a string before recording goes out of scope.
  return std::string(extension == u"EMF" ? ByteText(emf) : ByteText(ConvertEmfToWmf(emf)));
}

// "r", "b", "w" or "?", with room for what a JPEG loses.
inline char Hue(Colour c) {
  // Green is not looked at: yellow counts as r, and black or pure green as ?. Where green matters,
  // compare the pixel itself.
  const bool red = RedOf(c) > 200, blue = BlueOf(c) > 200;
  return red && blue ? 'w' : red ? 'r' : blue ? 'b' : '?';
}

inline TBitmap Painted(TQXObject& object, TQXSize size = {100, 100}) {
  // The inner block ends the canvas and its context before the bitmap is handed out.
  TBitmap bitmap(size.cx, size.cy);
  {
    RasterContext dc(bitmap);
    TCanvas canvas(dc);
    object.PaintEx(canvas, {0, 0, size.cx, size.cy}, nullptr, {}, 96, 96, nullptr);
  }
  return bitmap;
}

// The left and the right half: "rb" for the picture above.
inline std::string Halves(TQXObject& object) {
  // The points lie at mid-height and well away from the middle, where the colours of a stretched
  // picture may blend.
  const TBitmap bitmap = Painted(object);
  return {Hue(bitmap.Pixel(10, 50)), Hue(bitmap.Pixel(90, 50))};
}

inline std::string AsRtf(TQXObject& object, const TQXTextObj& shown, bool binary = false,
                         std::u16string_view options = {}) {
  // The object must belong to a document, since its pointer is dereferenced here.
  TQXCustomTextWriter writer(*object.ParentDataCollection());
  writer.SetOptions(options);
  TMemoryStream out;
  writer.SetOutStream(out);
  object.WriteRTFData(writer, shown, binary, {});
  // The stream is closed before its bytes are taken, and a failed close is reported in the calling
  // test.
  EXPECT_TRUE(writer.CloseOutStream());
  return std::string(out.Bytes());
}

template <class Object>
std::unique_ptr<Object> ThroughSaveForm(const Object& object, TQXRTFDataCollectionBase& document) {
  TMemoryStream form;
  object.SaveVCL(form);
  std::unique_ptr<TQXObject> read = QXCreateObjectFromVCL(&document, form);
  // A null result and an object of another class both end here. Past this check the static_cast is
  // certain to fit, and release() hands the object over without a second owner.
  if (!dynamic_cast<Object*>(read.get())) throw Error("The object did not come back");
  return std::unique_ptr<Object>(static_cast<Object*>(read.release()));
}

}  // namespace vexa::test
