/*
 * Checks objects one by one, without laying out a page: an object is built on an empty document,
 * sent through its save form, RTF or OLE records, and then judged by its properties or by the
 * colour of a few painted pixels. The save form is tried both as the current code writes it and as
 * a handmade byte string. Some cases depend on hooks or settings that are changed midway, so the
 * order of the steps within them matters.
 */
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/textobjects/object_data.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/objects/annotation.h"
#include "wordproc/objects/pictures.h"
#include "wordproc/objects/shape.h"
#include "wordproc/objects/text_box.h"

namespace vexa::test {
namespace {

using namespace std::string_literals;

class Objects : public testing::Test {
 protected:
  // The fixture is built anew for each test, so names and settings do not carry over. Objects made
  // inside a test body are destroyed before this document.
  std::unique_ptr<TQXRTFDataCollectionBase> document = EmptyDocument();
};

TEST_F(Objects, TheSaveFormOfOlderFilesIsRead) {
  // The suffix s keeps the zero bytes, at which a plain literal would end. The pieces below are
  // split where a letter or digit after a hex escape would otherwise be read as part of it, as
  // with the c of clRed.
  const std::string head = "\x11\x0E\x0D\0TQXOJpgImage\0TPF0\x0CTQXOJpgImage\0"s;
  const std::string properties =
      "\x07WidthTW\x03\xE8\x03"
      "\x05Other\x01\x05"
      "0123456789\x0B\x01"
      "a\0\x0E\x01\x01x\x09\0\0\0"
      "\x10TransparentColor\x07\x05"
      "clRed"
      "\x07objname\x14\x02\0\0\0\xC3\xA9\0\0"s;
  TMemoryStream form(head + properties + "JPG\0"s + PictureFile(u"JPG"));
  const auto object = QXCreateObjectFromVCL(document.get(), form);
  ASSERT_TRUE(dynamic_cast<TQXOImage*>(object.get()));
  EXPECT_EQ(object->WidthTW(), 1000);
  EXPECT_EQ(object->ObjName(), u"é");
  EXPECT_EQ(static_cast<TQXOImage&>(*object).TransparentColor(), kRed);
  // The picture stands behind the properties, so the right colours also show that reading ended at
  // the right byte.
  EXPECT_EQ(Halves(*object), "rb");

  // Cuts the form at every length short of the whole properties, from none at all to one byte less
  // than complete. Each must give no object rather than a half-filled one.
  for (size_t length = 0; length < properties.size(); ++length) {
    TMemoryStream cut(head + properties.substr(0, length));
    EXPECT_FALSE(QXCreateObjectFromVCL(document.get(), cut)) << length;
  }
}

TEST_F(Objects, DataThatLiesElsewhereIsAskedFor) {
  TQXOImage image(document.get());
  image.LoadFromString(PictureFile(u"PNG"));
  image.SetStreamName(u"logo");
  // With a stream name set and no handler to answer for it, the object comes back without a
  // picture.
  EXPECT_FALSE(ThroughSaveForm(image, *document)->Graphic());
  document->OnTextObjectLoadStream = [](TQXObject& object, std::u16string_view name, TQXOCurrState,
                                        bool& done) {
    // The name is compared first, so nothing is loaded for another stream, and done becomes true
    // only if loading worked. The handler supplies a GIF, so the extension tells where the data
    // came from.
    done = name == u"logo" && object.LoadFromString(PictureFile(u"GIF"));
  };
  EXPECT_EQ(ThroughSaveForm(image, *document)->FileExtension(), u"GIF");
  // The handler is still in place, yet the object's own PNG comes back.
  document->settings.ignoreObjStreamNames = true;
  EXPECT_EQ(ThroughSaveForm(image, *document)->FileExtension(), u"PNG");

  // Bare picture bytes, with no class name or properties in front, are accepted as well.
  TMemoryStream plain(PictureFile(u"BMP"));
  image.LoadVCL(plain, true);
  EXPECT_EQ(image.FileExtension(), u"BMP");
  EXPECT_EQ(image.ObjName(), u"_AUTO_1");
}

TEST_F(Objects, OleRecordsAreReadAsFarAsTheyAreWhole) {
  TQXObject object(document.get());
  object.AddOLEStream({u"sheet", "old"});
  // Names are compared without regard to case, so this entry takes the place of the one before,
  // and SHEET finds it further down.
  object.AddOLEStream({u"Sheet", std::string(40, '\xAB'), 2, 7, 8});
  TMemoryStream hex, raw;
  object.SaveRTFOLE(hex, true);
  // The 6 counts the five letters of Sheet and the zero behind them.
  EXPECT_TRUE(hex.Bytes().starts_with("01050000\r\n02000000\r\n06000000\r\n536865657400\r\n07000000\r\n"));
  EXPECT_TRUE(hex.Bytes().ends_with("abab\r\nab\r\n"));

  object.SaveRTFOLE(raw, false);
  TQXReadOleData records;
  // Adds a second record whose name claims far more bytes than the 20 that follow. Reading still
  // succeeds and keeps the whole record in front of it.
  records.objdata = std::string(raw.Bytes()) + "\1\5\0\0\2\0\0\0\xF0\xFF\xFF\xFF"s + std::string(20, 'x');
  TQXObject read(document.get());
  ASSERT_TRUE(read.ReadRTFOLE(records));
  EXPECT_EQ(read.OLEStreams().size(), 1u);
  EXPECT_EQ(read.GetOLEData(u"SHEET")->val_c, 8u);
}

TEST_F(Objects, SizesKeepTheirProportions) {
  const auto object = TQXObject::CreateImage(document.get(), TPicture::FromBitmap(TBitmap(2000, 100)));
  object->ScaleWH(500, 500, false);  // it has no size yet
  EXPECT_EQ(object->WidthTW(), 0);
  EXPECT_LT(object->ContentsWidth(), 12'000);
  // The picture is 20 times as wide as high. Rounding the height by one unit shifts the product by
  // 20, hence the tolerance.
  EXPECT_NEAR(object->ContentsWidth(), 20 * object->ContentsHeight(), 20);
  // A width of 4000 needs a height of 4000 / 20 = 200, which fits into 500, so the width decides.
  object->ScaleWH(4000, 500, true);
  EXPECT_EQ(TQXSize(object->WidthTW(), object->HeightTW()), TQXSize(4000, 200));
}

TEST_F(Objects, AShapeKeepsItsLooksAndCanBecomeAMetafile) {
  TQXOShape made(document.get());
  made.SetShape(stCircle);
  made.SetColor(kRed);
  made.Brush().SetColour(kBlue);
  made.SetWidthTW(1500);
  made.SetHeightTW(900);
  const auto shape = ThroughSaveForm(made, *document);
  shape->PaintToMetafile(nullptr);
  const auto drawn = TQXObject::CreateImage(nullptr, *shape->Graphic());
  for (TQXObject* object : {static_cast<TQXObject*>(shape.get()), drawn.get()}) {
    // 100 x 60 has the proportions of 1500 x 900. The circle is 60 across and centred, from 20 to
    // 80, so 15 and 85 show the red around it and 25 the blue inside. An ellipse filling the
    // bounds would turn the outer two blue.
    const TBitmap bitmap = Painted(*object, {100, 60});
    EXPECT_EQ((std::string{Hue(bitmap.Pixel(15, 30)), Hue(bitmap.Pixel(25, 30)), Hue(bitmap.Pixel(85, 30))}),
              "rbr");
  }
}

TEST_F(Objects, AnAnnotationKeepsItsCaptionUnlessAnotherIsEntered) {
  TQXOAnnotation note(document.get());
  note.SetCaption(u"check");
  // No hook is set yet, and the caption has to survive this; otherwise the result below would not
  // be checked.
  note.Select(true);
  QXInputQueryHook = [](auto, auto, std::u16string_view value) {
    return std::optional(std::u16string(value) + u"ed");
  };
  note.Select(true);
  // The hook is global and would go on answering in later tests.
  QXInputQueryHook = nullptr;
  EXPECT_EQ(ThroughSaveForm(note, *document)->Caption(), u"checked");
  EXPECT_EQ(Painted(note).Pixel(50, 50), Rgb(255, 255, 0));
}

TEST_F(Objects, ATextBoxIsTiedToItsBlockByName) {
  TQXTextObj& shown = *document->TextObjects()->InsertTextBox(2880, 1440);
  auto& box = dynamic_cast<TQXORTFTextBox&>(*shown.ObjRef());
  EXPECT_EQ(box.GetMinHeight(500), 1440);
  EXPECT_TRUE(box.IsEmpty());
  box.SetAsString(uR"({\rtf1 inside})");
  EXPECT_TRUE(box.AsText().starts_with(u"inside"));
  EXPECT_TRUE(box.Edit());
  EXPECT_EQ(document->Cursor()->ActiveParagraph(), box.FirstPar());

  box.SetShapeParamValue(u"fillColor", u"255");
  // The low byte of the colour number is red, so 255 fills the box with red.
  EXPECT_EQ(Halves(box), "rr");
  // The right edge written below is left plus width: 1440 + 2880 = 4320.
  shown.SetRelX(1440);
  EXPECT_TRUE(
      AsRtf(box, shown)
          .starts_with(
              R"({\shp{\*\shpinst\shpleft1440\shptop0\shpright4320\shpbottom1440\shpbypara\shpbxpage\shpwr2\shpwrk3\shpfblwtxt0\qxframeparam2{)"));
  EXPECT_TRUE(AsRtf(box, shown).ends_with(R"({\sp{\sn fillColor}{\sv 255}}{\shptxt )"));

  const auto other = EmptyDocument();
  // Takes the box's name in the other document beforehand. The copy must then bring its text in a
  // block of its own and leave this one as it is.
  other->Get(qxIsOwnerSelected, qxraNamed, box.ObjName())->FirstPar()->SetText(u"its own");
  EXPECT_EQ(PrintBlock(*box.CreateCopy(other.get())->GetRTFDataBlock()), "inside");
  EXPECT_EQ(PrintBlock(*other->FindAnyName(box.ObjName())), "its own");
  other->state.reportDestination = true;
  EXPECT_EQ(box.CreateCopy(other.get())->ObjName(), u"TXTCPY1");
}

}  // namespace
}  // namespace vexa::test
