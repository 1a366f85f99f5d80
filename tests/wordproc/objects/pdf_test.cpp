// What objects paint, as it arrives in a PDF.
#include "pdf/forms/form_document.h"
#include "wordproc/core/textobjects/object_data.h"
#include "wordproc/objects/data_container.h"
#include "wordproc/objects/form_field.h"
#include "wordproc/objects/pictures.h"
#include "wordproc/objects/size_metafile.h"

namespace vexa::test {
namespace {

// Takes an object from painting to a finished PDF: Paint() records it on a page of A4 size, and
// Pdf() ends the recording and plays it into a document. Places are given in 600 units an inch and
// looked up in the rendered page at 72, so 600 becomes 72 and 1800 becomes 216.
class ObjectsInPdf : public testing::Test {
 protected:
  // The page is recorded at 600 dots an inch, as the painter does it.
  ObjectsInPdf() {
    recording.SetMapMode(MapMode::Anisotropic);
    // 600 logical units are mapped to 96 device pixels, one inch in both.
    recording.SetWindowExtent({600, 600});
    recording.SetViewportExtent({96, 96});
  }
  void Paint(TQXObject& object, const TQXRect& bounds = {600, 600, 1800, 1200}) {
    object.PaintEx(canvas, bounds, nullptr, {qxPaintObjDestIsPDF}, 600, 600, nullptr);
  }
  // Ends the recording, so painting has to be done by then. It also sets recorded, which is empty
  // until this has run.
  std::string Pdf() {
    recorded = recording.Finish();
    Metafile page({recorded.begin(), recorded.end()});
    page.trust = CommandTrust::All;
    FormDocument out;
    out.pdf.PlayMetafile(page, 0, 0, 595, 842);
    return out.Finish();
  }
  static char HueAt(const RenderedPage& page, int x, int y) {
    // Red sits in bits 16 to 23 and blue in the lowest byte, so the parts are taken out one by one
    // before Rgb puts them together again.
    const uint32_t rgb = page.At(x, y);
    return Hue(Rgb(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb)));
  }

  std::unique_ptr<TQXRTFDataCollectionBase> document = EmptyDocument();
  // Declared before canvas, which is built on it.
  RecordingContext recording{21000, 29700};
  TCanvas canvas{recording};
  // A view and not a copy, to be read while recording exists.
  std::span<const uint8_t> recorded;
};

TEST_F(ObjectsInPdf, ImagesStandAtTheirPlacesAlsoWhenTurned) {
  int top = 0;
  for (std::u16string_view format : {u"JPG", u"PNG", u"EMF"}) {
    TQXOImage image(document.get());
    image.LoadFromString(PictureFile(format));
    Paint(image, {600, top + 300, 1800, top + 900});
    image.SetRotation(90);
    // The bounds are those of the turned picture, so width and height change places: 600 by 1200
    // instead of 1200 by 600.
    Paint(image, {2400, top, 3000, top + 1200});
    top += 1200;
  }
  const RenderedPage page = RenderPdf(Pdf());
  for (int y = 0; y < 3 * 144; y += 144) {
    // The upright picture spans 72 to 216, so 66 and 222 lie just outside and 78 and 210 just
    // inside. The turned one is centred on 324; its red left half has come to the top, a clockwise
    // turn.
    const std::string seen{HueAt(page, 66, y + 72),  HueAt(page, 78, y + 72),  HueAt(page, 210, y + 72),
                           HueAt(page, 222, y + 72), HueAt(page, 324, y + 10), HueAt(page, 324, y + 134)};
    EXPECT_EQ(seen, "wrbwrb") << y;
  }
}

TEST_F(ObjectsInPdf, AJpegGoesInUnchangedAndOnce) {
  const std::string jpeg = PictureFile(u"JPG");
  TQXOImage image(document.get()), ofNextRecord(document.get());
  image.LoadFromString(jpeg);
  ofNextRecord.LoadFromString(jpeg);
  // Two objects loaded with equal bytes share one buffer.
  EXPECT_EQ(ofNextRecord.Data().data(), image.Data().data());
  document->state.pdfRun = 1;
  Paint(image);
  Paint(ofNextRecord, {600, 1800, 1800, 2400});
  const std::string pdf = Pdf();
  EXPECT_TRUE(Has(pdf, jpeg));
  // The first and the last find agree, so the bytes were recorded once for two paintings.
  EXPECT_EQ(ByteText(recorded).find(jpeg), ByteText(recorded).rfind(jpeg));
  // The second painting lies between 216 and 288 down the page, so its red half shows up although
  // its bytes were not repeated.
  EXPECT_EQ(HueAt(RenderPdf(pdf), 100, 250), 'r');
}

TEST_F(ObjectsInPdf, WhatLiesUnderATransparentPngIsSeen) {
  TBitmap clear(8, 8, PixelFormat::Bit32);
  clear.SetHasAlpha(true);
  // Zero in all four channels is black with no opacity. Were alpha ignored, the blue laid down
  // beforehand would be hidden by black.
  for (int y = 0; y < 8; ++y) std::memset(clear.Row(y), 0, clear.Stride());
  TQXOImage image(document.get());
  image.LoadFromString(ByteText(WritePng(clear)));
  recording.FillRect({600, 600, 1800, 1200}, kBlue);
  Paint(image);
  EXPECT_EQ(HueAt(RenderPdf(Pdf()), 100, 100), 'b');
}

TEST_F(ObjectsInPdf, FieldsKeepTheirSettingsAndBecomeFormFields) {
  TQXOEditControl made(document.get());
  // The blanks must be gone from the field name in the PDF, where city is expected.
  made.SetObjName(u" city ");
  made.SetHeightTW(480);
  made.Text().Add(u"Москва");
  made.SetPDFFont(qxecCourier);
  // With both alignments set, right wins: a quadding of 2 means right-aligned in PDF, 1 would be
  // centred.
  made.SetPDFOptions({qxecAlignRight, qxecAlignCenter});
  Paint(*ThroughSaveForm(made, *document));

  TQXTextObj box(qxobjTextObject);
  // An object without a field name is declined, and the hook reports that by returning false.
  EXPECT_FALSE(QXFormFieldPaintHook(canvas, box, {}));
  box.SetName(u"FORMCHECKBOX");
  box.SetSource(u"agreed");
  box.SetParams(u"YES");
  EXPECT_TRUE(QXFormFieldPaintHook(canvas, box, {600, 1800, 700, 2000}));

  // 100 / 600 of an inch times 72 gives the SIZE=12 looked for below.
  canvas.Font().SetHeight(-100);  // 12 points
  box.SetName(u"FORMEDITFIELD");
  EXPECT_TRUE(QXFormFieldPaintHook(canvas, box, {600, 2400, 1800, 2500}));

  const TestFolder folder;
  WriteFile(folder.Path("form.pdf"), Pdf());
  // Read back by qpdf, which has to be installed, so the fields are judged by a reader other than
  // the code that wrote them.
  const std::string form = RunCommand("qpdf --json --json-key=acroform " + folder.Path("form.pdf")).output;
  for (const char* part : {R"("fullname": "city")", "Москва", R"("quadding": 2)", R"("fullname": "agreed")",
                           R"("ischeckbox": true)"})
    EXPECT_TRUE(Has(form, part)) << part << form;
  EXPECT_TRUE(Has(ByteText(recorded), "SIZE=20"));
  EXPECT_TRUE(Has(ByteText(recorded), "SIZE=12"));
}

TEST_F(ObjectsInPdf, AContainedFileSurvivesSavingAndBecomesAnAttachment) {
  TQXODataContainer made(document.get());
  made.LoadFromString(PictureFile(u"PNG"));
  made.SetIcon(qxemPaperClip);
  // Both entries carry the same file name. The second replaces the first, so a single invoice.xml
  // comes out below.
  for (std::string_view bytes : {"<first/>", "<invoice/>"}) {
    TMemoryStream data(bytes);
    made.AddDataStream(data, qxembDefault, qxemNeutral, u"invoice.xml");
  }
  // This device delivers zeros without end, so reading it has to stop with an error.
  EXPECT_THROW(made.AddDataFile(u"/dev/zero", qxembDefault), StreamError);
  Paint(*ThroughSaveForm(made, *document));

  const TestFolder folder;
  WriteFile(folder.Path("a.pdf"), Pdf());
  // pdfdetach saves into the current folder, hence the cd. Anything it printed itself would also
  // spoil the comparison.
  EXPECT_EQ(RunCommand("cd " + folder.Path("") + " && pdfdetach -saveall a.pdf && cat invoice.xml").output,
            "<invoice/>");

  // The picture beside the save form does not repeat the files, as that of older documents did.
  EXPECT_FALSE(Has(AsRtf(made, TQXTextObj(qxobjImage)), "qxextradata"));
  // Builds by hand what older documents carried beside the picture, and reads it back without any
  // picture data.
  TQXCustomTextWriter older(*document);
  TMemoryStream files;
  older.SetOutStream(files);
  made.SaveOLEBinary(older, true);
  ASSERT_TRUE(older.CloseOutStream());
  TQXReadPictData picture;
  picture.qxextradata = files.Bytes();
  TQXODataContainer read(document.get());
  ASSERT_TRUE(read.ReadRTFData(picture));
  EXPECT_EQ(read.OLEStreams().at(0).data, made.OLEStreams().at(0).data);
}

TEST(SizeMetafile, ItsHeaderTellsTheDrawnSize) {
  TQXSizeMetafile page;
  // The canvas exists between BeginDraw and EndDraw, and the bytes after EndDraw; asking too early
  // throws.
  EXPECT_THROW(page.Canvas(), ESizeMetafileUsage);
  // At 1440 units an inch this is 1 by 0.5 inch: 2540 by 1270 hundredths of a millimetre, 25.4 by
  // 12.7 mm rounded to 25 by 13, and 96 by 48 pixels.
  page.BeginDraw(1440, 720, 1440, 1440);
  page.Canvas().Context().FillRect({720, 0, 1440, 720}, kBlue);
  EXPECT_THROW(page.Bytes(), ESizeMetafileUsage);
  page.EndDraw();
  const EmfHeader header = ReadEmfHeader(page.Bytes()).value();
  EXPECT_EQ(header.frame, TQXRect(0, 0, 2540, 1270));
  EXPECT_EQ(header.millimeters, TQXSize(25, 13));
  EXPECT_EQ(TQXSize(page.Width(), page.Height()), TQXSize(96, 48));
  TQXOImage image(nullptr);
  image.LoadFromString(ByteText(page.Bytes()));
  EXPECT_EQ(Halves(image), "wb");
}

}  // namespace
}  // namespace vexa::test
