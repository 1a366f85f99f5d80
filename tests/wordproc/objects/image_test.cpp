#include <sys/stat.h>

#include <tuple>

#include "platform/files/files.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"
#include "support/rtf.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/object_data.h"
#include "wordproc/objects/pictures.h"

namespace vexa::test {
namespace {

constexpr std::u16string_view kFormats[] = {u"PNG", u"JPG", u"GIF", u"BMP", u"EMF", u"WMF"};

class Image : public testing::Test {
 protected:
  Image() {
    shown.SetWidth(2000);
    shown.SetHeight(1000);
  }
  static std::string Saved(const TQXObject& object) {
    TMemoryStream out;
    EXPECT_TRUE(object.SaveToStream(out));
    return std::string(out.Bytes());
  }

  std::unique_ptr<TQXRTFDataCollectionBase> document = EmptyDocument();
  TQXOImage image{document.get()};
  TQXTextObj shown{qxobjImage};
  TestFolder folder;
};

TEST_F(Image, EveryFormatKeepsItsBytesAlsoInTheSaveFormAndInCopies) {
  for (std::u16string_view format : kFormats) {
    SCOPED_TRACE(ToUtf8(format));
    const std::string file = PictureFile(format);
    image.SetFileExtension(u".wmf");  // the contents decide
    ASSERT_TRUE(image.LoadFromString(file));
    EXPECT_EQ(image.FileExtension(), format);
    EXPECT_EQ(Halves(image), "rb");
    EXPECT_EQ(Saved(image), file);

    image.SetObjName(u"Größe");
    const auto read = ThroughSaveForm(image, *document);
    EXPECT_EQ(Saved(*read), file);
    EXPECT_EQ(read->ObjName(), u"Größe");
    EXPECT_EQ(Saved(*image.CreateCopy(document.get())), file);
  }
}

TEST_F(Image, CopiesShareTheMemoryThatAPictureWasLoadedFrom) {
  const auto file = std::make_shared<TMemoryStream>(PictureFile(u"BMP"));
  ASSERT_TRUE(image.LoadFromMemory(file));
  EXPECT_EQ(image.Data().data(), file->Bytes().data());
  EXPECT_EQ(image.CreateCopy(document.get())->Data().data(), file->Bytes().data());
}

TEST_F(Image, EveryFormatComesBackFromRtf) {
  for (std::u16string_view format : kFormats) {
    for (bool binaryAndFloating : {false, true}) {
      SCOPED_TRACE(ToUtf8(format) + (binaryAndFloating ? " binary" : " hex"));
      ASSERT_TRUE(image.LoadFromString(PictureFile(format)));
      shown.SetMode(binaryAndFloating ? TQXTextObjModes{qxobjRelativeToParagraph} : TQXTextObjModes{});
      const auto loaded = LoadRtf(AsRtf(image, shown, binaryAndFloating));
      TQXTextObj* read = loaded->FirstBodyPar()->GetObjectRef(0);
      ASSERT_TRUE(ObjRefOf(read));
      EXPECT_EQ(TQXSize(read->Width(), read->Height()), TQXSize(2000, 1000));
      EXPECT_EQ(read->PositionMode(), shown.PositionMode());
      EXPECT_EQ(Halves(*read->ObjRef()), "rb");
      // RTF knows no GIF, and no placeable header.
      const std::string expected = PictureFile(format).substr(format == u"WMF" ? 22 : 0);
      EXPECT_TRUE(format == u"GIF" ? read->ObjRef()->DataIs(u"png") : Saved(*read->ObjRef()) == expected);
    }
  }
}

TEST_F(Image, DamagedDataIsRefusedAndTheOldPictureStays) {
  const std::string old = PictureFile(u"GIF");
  ASSERT_TRUE(image.LoadFromString(old));
  for (std::u16string_view format : kFormats)
    EXPECT_FALSE(image.LoadFromString(PictureFile(format).substr(0, format == u"PNG" ? 40 : 20)))
        << ToUtf8(format);
  for (std::u16string_view format : kFormats) {
    const std::string file = PictureFile(format);
    EXPECT_FALSE(image.LoadFromString(file.substr(0, file.size() - 24))) << ToUtf8(format);
  }
  EXPECT_FALSE(image.LoadFromString("abc"));

  ASSERT_EQ(mkfifo(folder.Path("pipe.png").c_str(), 0600), 0);
  EXPECT_FALSE(image.LoadFromFile(FromUtf8(folder.Path("pipe.png"))));
  EXPECT_FALSE(image.LoadFromFile(u"/dev/zero"));
  EXPECT_EQ(Saved(image), old);
  EXPECT_EQ(image.FileExtension(), u"GIF");
}

TEST_F(Image, RawBitsOfRtfMustAllBeThere) {
  TQXReadPictData picture;
  picture.pType = qxreadPictWBitmap;
  picture.bPixels = 24;
  picture.w = picture.h = 0x7FFFFFFF;
  picture.pData.assign("\0\0\xFF\xFF\0\0", 6);
  EXPECT_FALSE(image.ReadRTFData(picture));
  picture.w = 2;
  picture.h = 1;
  ASSERT_TRUE(image.ReadRTFData(picture));
  EXPECT_EQ(Halves(image), "rb");
  picture.pType = qxreadPictDBitmap;
  EXPECT_FALSE(image.ReadRTFData(picture));
}

TEST_F(Image, TheSizeInRtfIsTheGoalCutAndThenScaled) {
  const struct {
    int w, goal, percent, crop, expected;
  } cases[] = {{64, 2000, 50, 0, 1000},       {64, 2000, 0, 100, 1800}, {64, 2000, 50, 500, 500},
               {100, 0, 0, 0, 960},           {0, 0, 200, 0, 1920},     {64, 100, 0, 100, 960},
               {64, 2'000'000'000, 0, 0, 960}};
  for (const auto& each : cases) {
    TQXReadPictData picture;
    picture.pType = qxreadPictPNG;
    picture.pData = PictureFile(u"PNG");
    picture.w = each.w;
    picture.pGoalWidth = each.goal;
    picture.pScaleWidth = each.percent;
    picture.pCropL = picture.pCropR = each.crop;
    ASSERT_TRUE(image.ReadRTFData(picture));
    EXPECT_EQ(image.WidthTW(), each.expected) << &each - cases;
  }
}

TEST_F(Image, WhatRtfCutsOffIsNotShown) {
  const struct {
    int left, right;
    std::string_view halves;
  } cuts[] = {{1000, 0, "bb"},    {0, 1000, "rr"},     {200, 200, "rb"},   {-1000, 1000, "wr"},
              {2000, 2000, "rb"}, {3000, -1900, "ww"}, {-1900, 3000, "ww"}};
  for (std::u16string_view extension : {u"PNG", u"JPG", u"EMF"})
    for (const auto& cut : cuts) {
      TQXReadPictData picture;
      picture.pType = extension == u"EMF" ? qxreadPictEMF : qxreadPictPNG;
      picture.pData = PictureFile(extension);
      picture.pGoalWidth = 2000;
      picture.pCropL = cut.left;
      picture.pCropR = cut.right;
      ASSERT_TRUE(image.ReadRTFData(picture));
      EXPECT_EQ(Halves(image), cut.halves) << &cut - cuts;
      EXPECT_EQ(image.CurrentExt(), extension);
    }
}

TEST_F(Image, EqualPicturesAreConvertedForRtfOnce) {
  QXConvertedPictures pictures;
  int conversions = 0;
  const auto convert = [&](const TPicture& picture) {
    return pictures.Get(picture, [&] { return QXConvertedPicture{.bytes = IntToStr(++conversions)}; }).bytes;
  };
  const auto loaded = [](std::u16string_view format) {
    return TPicture::FromBytes(ByteSpan(PictureFile(format)));
  };
  EXPECT_EQ(convert(loaded(u"EMF")), "1");
  EXPECT_EQ(convert(loaded(u"GIF")), "2");
  EXPECT_EQ(convert(loaded(u"EMF")), "1");
  for (const std::string_view each : {"3", "4"})
    EXPECT_EQ(convert(TPicture::FromBitmap(TBitmap(2, 2))), each);  // nothing tells whether these are equal
}

TEST_F(Image, ALinkedOneIsAFieldUnlessAllAreEmbedded) {
  image.LoadFromString(PictureFile(u"PNG"));
  shown.SetSource(u"c:\\a}é.png");
  EXPECT_TRUE(
      AsRtf(image, shown)
          .starts_with(
              "\r"
              R"({\field{\*\fldinst{IncludePicture "c:\\\\a\}\uc1\u233?.png" MERGEFORMAT \\d \\w2000 \\h1000}}{\fldrslt{\pict)"));
  image.SetRotation(-90);
  EXPECT_TRUE(AsRtf(image, shown, false, u"-alwaysembed,-nocompression")
                  .starts_with(R"({\pict\shprotation270\dibitmap0)"));
}

TEST_F(Image, InRtfManyPixelsArePacked) {
  const std::string_view start = R"({\pict)";
  for (const auto& [side, words] : {std::pair(100, R"(\dibitmap0)"), {600, R"(\pngblip)"}}) {
    const TPicture picture = TPicture::FromBitmap(TBitmap(side, side));
    image.AssignBitmap(&picture);
    EXPECT_TRUE(AsRtf(image, shown).substr(start.size()).starts_with(words)) << side;
  }
}

TEST_F(Image, CompressionFitsThePicture) {
  const auto compressed = [&](PixelFormat format) {
    TBitmap bitmap = RedAndBlue();
    bitmap.SetFormat(format);
    const TPicture picture = TPicture::FromBitmap(bitmap);
    image.AssignBitmap(&picture);
    image.Compress();
    TQXOImage read(document.get());
    EXPECT_TRUE(read.LoadFromString(Saved(image)));
    EXPECT_EQ(Halves(read), "rb");
    EXPECT_FALSE(read.IsTransparent());
    return read.FileExtension();
  };
  EXPECT_EQ(compressed(PixelFormat::Bit24), u"JPG");
  EXPECT_EQ(compressed(PixelFormat::Bit4), u"PNG");
  EXPECT_EQ(image.WidthTW(), 960);
}

TEST_F(Image, CompressionKeepsTheFewColoursOfManyPixels) {
  constexpr size_t kBitsAt = 24;
  const TPicture picture = TPicture::FromBitmap(TBitmap(2100, 2000, PixelFormat::Bit1));
  image.AssignBitmap(&picture);
  image.Compress();
  ASSERT_TRUE(image.DataIs(u"PNG"));
  EXPECT_EQ(Saved(image)[kBitsAt], 1);
}

TEST_F(Image, AFileIsWrittenOnceForEachPicture) {
  const QXObjectFile file{
      .folder = FromUtf8(folder.Path("new")), .name = u"5%s.final.htm", .numbered = true, .compress = true};
  image.LoadFromString(PictureFile(u"EMF"));
  const std::u16string first = image.SaveToFile(file);
  EXPECT_EQ(FileNameOnly(first), u"5%s.final_0001.PNG");
  EXPECT_EQ(image.SaveToFile(file), first);
  EXPECT_EQ(image.FileExtension(), u"EMF");

  image.LoadFromString(PictureFile(u"PNG"));
  EXPECT_EQ(FileNameOnly(image.SaveToFile(file)), u"5%s.final_0002.PNG");
  EXPECT_EQ(ReadFile(folder.Path("new/5%s.final_0002.PNG")), PictureFile(u"PNG"));
  WriteFile(folder.Path("new/5%s.final_0002.PNG"), PictureFile(u"GIF"));  // another document's
  EXPECT_EQ(FileNameOnly(image.SaveToFile(file)), u"5%s.final_0003.PNG");
  EXPECT_EQ(ReadFile(folder.Path("new/5%s.final_0003.PNG")), PictureFile(u"PNG"));

  ASSERT_EQ(symlink("/dev/full", folder.Path("full.png").c_str()), 0);
  EXPECT_THROW(image.SaveToFile(FromUtf8(folder.Path("full.png"))), StreamError);
}

TEST_F(Image, AChosenNameAlwaysGetsThePicture) {
  const std::tuple<std::u16string_view, std::string_view, std::string_view> cases[] = {
      {u"PNG", "now.png", "now.png"},
      {u"JPG", "now.Jpeg", "now.Jpeg"},
      {u"PNG", "now.jpg", "now.PNG"},
      {u"PNG", "now", "now.PNG"}};
  for (const auto& [kind, given, used] : cases) {
    image.LoadFromString(PictureFile(kind));
    for (int time = 0; time < 2; ++time) {
      WriteFile(folder.Path(used), "another picture");
      EXPECT_EQ(image.SaveToFile(FromUtf8(folder.Path(given))), FromUtf8(folder.Path(used)));
      EXPECT_EQ(ReadFile(folder.Path(used)), PictureFile(kind)) << given;
    }
  }
}

TEST_F(Image, AWriterPutsItWhereTheOptionsSay) {
  shown.SetDataCollection(document.get());
  shown.SetObjRef(std::make_unique<TQXOImage>(document.get()))->LoadFromString(PictureFile(u"JPG"));
  TQXCustomTextWriter writer(*document);
  EXPECT_EQ(writer.PrepareImageFileName(shown).fileName, u"");

  writer.filenameAndPath = FromUtf8(folder.Path("100%d.html"));
  writer.opt.defImgPath = writer.opt.alwaysEmbed = true;
  EXPECT_EQ(writer.PrepareImageFileName(shown).fileName, u"");
  writer.opt.alwaysEmbed = false;
  document->settings.useAttachmentPath = FromUtf8(folder.Path("mailed"));  // of a list that has ended
  EXPECT_EQ(writer.PrepareImageFileName(shown).fileName, u"./100%d_0001.JPG");
  writer.SetOptions(u"-imgpath:\"" + FromUtf8(folder.Path("Pics/img")) + u"\"");
  EXPECT_EQ(writer.PrepareImageFileName(shown).fileName, u"./Pics/img_0001.JPG");
  EXPECT_EQ(ReadFile(folder.Path("Pics/img_0001.JPG")), PictureFile(u"JPG"));

  writer.opt.imgPath = u"/dev/null/img";
  EXPECT_EQ(writer.PrepareImageFileName(shown).fileName, u"");
  EXPECT_TRUE(writer.WriteError());

  writer.opt.useImageElements = true;
  const auto* element = writer.FindEmbeddedElement(writer.PrepareImageFileName(shown).fileName);
  ASSERT_TRUE(element);
  EXPECT_EQ(element->fileName, u"image1.JPG");
  EXPECT_EQ(element->data.Bytes(), PictureFile(u"JPG"));
}

TEST_F(Image, AWriterLooksOnceAtTheFileOfOneThatStandsInManyPlaces) {
  shown.SetDataCollection(document.get());
  shown.SetObjRef(std::make_unique<TQXOImage>(document.get()))->LoadFromString(PictureFile(u"JPG"));
  TQXCustomTextWriter writer(*document);
  writer.filenameAndPath = FromUtf8(folder.Path("a.html"));
  writer.opt.defImgPath = true;
  EXPECT_EQ(writer.PrepareImageFileName(shown).fileName, u"./a_0001.JPG");
  WriteFile(folder.Path("a_0001.JPG"), "another picture");
  EXPECT_EQ(writer.PrepareImageFileName(shown).fileName, u"./a_0001.JPG");
}

TEST_F(Image, AsABackgroundItIsAlignedTiledOrStretched) {
  image.LoadFromString(PictureFile(u"PNG"));
  image.SetWidthTW(300);  // 20 x 10 pixels
  image.SetHeightTW(150);
  const std::pair<TQXBackgroundImageMode, std::string_view> cases[] = {
      {{}, "rbww wwww "},
      {{qxbkRight, qxbkBottom}, "wwww wwrb "},
      {{qxbkTile}, "rbrb rbrb "},
      {{qxbkStretchW}, "rrbb wwww "},
      {{qxbkScaleAspectRatio}, "rrbb rrbb "},
      {{qxbkPaintCellRect}, "wwww wwww "}};
  for (const auto& [mode, expected] : cases) {
    TBitmap bitmap(40, 20);
    {
      RasterContext dc(bitmap);
      TCanvas canvas(dc);
      image.PaintAsBackground(canvas, {0, 0, 40, 20}, {.mode = mode, .paintModes = {}});
    }
    std::string seen;
    for (int y = 5; y < 20; y += 10, seen += ' ')
      for (int x = 5; x < 40; x += 10) seen += Hue(bitmap.Pixel(x, y));
    EXPECT_EQ(seen, expected);
  }
}

}  // namespace
}  // namespace vexa::test
