// Annotations, scripts, and the records that bring them into a document.
#include <cstring>

#include "../input/made_pdf.h"
#include "form_document.h"
#include "pdf/objects/signature.h"
#include "platform/images/formats.h"
#include "platform/runtime/error.h"
#include "platform/text/code_pages.h"

namespace vexa::test {
namespace {

const TQXRect kBox{100, 100, 200, 120};

TEST(FormDevice, ListsAnnotationsThatAreFields) {
  FormDocument form;
  const int32_t popup = form.Annotation("/Subtype/Popup", 0, 8192);
  const int32_t note = form.Annotation("/Subtype/Text", popup, 8192);
  form.Annotation("/Subtype/Widget/FT/Tx/T(listed)", 99);
  EXPECT_EQ(note, popup + 1);
  const std::string file = form.Finish();
  const std::string number = Between(Object(file, "/Subtype/Popup"), "\n", " 0 obj");
  EXPECT_TRUE(Has(Object(file, "/Subtype/Text"), "/Popup " + number + " 0 R"));
  const std::string field = Object(file, "/T(listed)");
  EXPECT_FALSE(Has(field, "/Popup"));
  EXPECT_TRUE(Has(file, "/Fields [" + Between(field, "\n", " 0 obj") + " 0 R ]"));
}

TEST(FormDevice, FieldsNeedAPage) {
  FormDocument form;
  form.pdf.EndPage();
  EXPECT_EQ(form.pdf.AddHostField({.rect = kBox}), nullptr);
  EXPECT_EQ(form.Annotation("/Subtype/Text"), 0);
  for (int32_t command : {510, 511, 515, 519}) form.Command(command, u"000/V(x)", kBox);
  EXPECT_EQ(form.errors, std::vector<int32_t>(6, 11));
  EXPECT_FALSE(Has(form.Finish(), "/AcroForm"));
  EXPECT_THROW(form.pdf.AddJavaAction(u"a", u"b"), vexa::Error) << "its number would belong to no file";
}

TEST(FormDevice, ScriptsRunWhenTheDocumentOpens) {
  struct Case {
    std::vector<std::u16string> selected;
    TQXPDFZoomModes zoom;
    std::string action;  // "#": the number of a script
  };
  const Case cases[] = {
      {{}, qxDefaultZoom, ""},
      {{u"OpenAction=First"}, qxDefaultZoom, "/OpenAction # 0 R\r\n"},
      {{u"CLOSE=first", u"openaction=other", u"openaction"}, qxDefaultZoom, ""},
      {{u"openaction=first", u"openaction=second"},
       qxDefaultZoom,
       "/OpenAction <</Type/Action/S/JavaScript/JS(a=1)/Next[# 0 R]>>"},
      {{u"openaction=first"}, qxFitHorizontal, "/FitH]/Next[# 0 R]>>"},
  };
  for (const Case& c : cases) {
    FormDocument form;
    form.pdf.FZoomMode = c.zoom;
    form.Command(520, u"first=a=1");
    form.Command(520, u"Second=\u0141");
    for (const auto& selected : c.selected) form.Command(521, selected);
    const std::string file = form.Finish();
    EXPECT_TRUE(Has(file, "/S /JavaScript\n/JS(a=1)"));
    std::string action = c.action;
    if (size_t at = action.find('#'); at != action.npos) {
      const char* script = c.selected.size() > 1 ? "/JS(\xFE\xFF" : "/S /JavaScript\n/JS(a=1)";
      action.replace(at, 1, Between(Object(file, script), "\n", " 0 obj"));
    }
    EXPECT_EQ(Has(file, "/OpenAction"), !action.empty());
    EXPECT_TRUE(Has(file, action)) << action;
    EXPECT_EQ(form.pdf.FZoomMode, c.zoom);
  }
}

TEST(FormDevice, RecordsWithPointsHaveTheirExactSize) {
  FormDocument form;
  auto send = [&](int32_t command, std::u16string_view text, int32_t surplus = 0) {
    const int32_t length = static_cast<int32_t>(text.size() * 2);
    const int32_t head[13] = {command, 291102, 100, 100, 200, 120, 0, 0, 0, 0, 0, 0, length + surplus};
    std::vector<uint8_t> record(sizeof head + text.size() * 2);
    std::memcpy(record.data(), head, sizeof head);
    std::memcpy(record.data() + sizeof head, text.data(), text.size() * 2);
    form.pdf.GDIComment(record);
  };
  send(511, u"000/FT/Tx/T(good)");
  send(511, u"000/FT/Tx/T(short)", 1);
  send(511, u"000/FT/Tx/T(long)", -1);
  send(502, u"place");
  send(503, u"place=Top");
  send(504, u"place=Below");
  send(524, u"/Extra 1");
  send(522, u"");
  EXPECT_TRUE(form.pdf.FAllwaysExactText);
  const std::string file = form.Finish();
  EXPECT_TRUE(Has(Object(file, "/T(good)"), "/Rect [100 722 200 742]"));
  EXPECT_FALSE(Has(file, "/T(short)"));
  EXPECT_FALSE(Has(file, "/T(long)"));
  EXPECT_TRUE(Has(file, "/Extra 1"));
  // Titles are UTF-16.
  const std::string above = Object(file, R"(\000T\000o\000p)"), below = Object(file, R"(\000B\000e)");
  EXPECT_TRUE(Has(above, "/First " + Between(below, "\n", " 0 obj") + " 0 R")) << above;
}

TEST(FormDevice, PicturesEndInsideTheirRecord) {
  TBitmap black(8, 8);
  for (int32_t y = 0; y < 8; ++y) std::memset(black.Row(y), 0, 24);
  const std::vector<uint8_t> jpeg = WriteJpeg(black, 90);
  for (int32_t surplus : {0, 1, INT32_MIN}) {
    FormDocument form;
    const int32_t head[6] = {0, 8, 8, 0, 0, static_cast<int32_t>(int64_t(jpeg.size()) + surplus)};
    std::vector<uint8_t> record(sizeof head);
    std::memcpy(record.data(), head, sizeof head);
    record.insert(record.end(), jpeg.begin(), jpeg.end());
    bool handled = false;
    form.pdf.PSBinCommand(kBox, 3005, record, handled);
    EXPECT_TRUE(handled);
    EXPECT_EQ(RenderPdf(form.Finish()).Ink(100, 100, 200, 120) > 0.9, surplus == 0);
  }
}

// The field of a signature belongs to the update that signs.
TEST(FormDevice, SignatureFieldsComeWithTheirUpdate) {
  FormDocument form;
  form.pdf.AddSignature();
  form.Annotation("/Subtype/Widget/FT/Sig/T(sign)", 0, 1);
  form.Command(520, u"a=b");
  form.Command(521, u"openaction=a");
  const std::string file = form.Finish();
  const size_t end = file.find("%%EOF");
  const std::string document = file.substr(0, end), update = file.substr(end);
  EXPECT_FALSE(Has(document, "/AcroForm"));
  for (const char* part : {"/T(sign)", "/AcroForm", "/SigFlags 3", "/Fields [", "/OpenAction"})
    EXPECT_TRUE(Has(update, part)) << part;
}

std::string WithPagesOf(const std::string& path, int32_t inputMode, TQXPDFAMode archive) {
  TQXPDFDeviceEX device;
  device.FPDFAMode = archive;
  device.InputFile = FromUtf8(path);
  device.InputFileMode = inputMode;
  device.BeginDoc(400, 400, 72);
  device.StartPage(400, 400);
  if (inputMode == kInputPagesAsForms) device.DrawXForm(u"inpage1", 0, 0, 0, 0, 0);
  device.EndPage();
  device.EndDoc();
  TMemoryStream stream;
  device.WriteToStream(stream);
  return std::string(stream.Bytes());
}

TEST(FormDevice, PagesOfAnotherFileHaveTheValuesOfItsForm) {
  MadePdf input;
  input.Object(1, "<</Type/Catalog/Pages 2 0 R/AcroForm<</DA(/Helv 0 Tf 0 g)>>>>");
  input.Object(2, "<</Type/Pages/Count 1/Kids[3 0 R]>>");
  input.Object(3, "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[4 0 R 6 0 R 7 0 R 8 0 R]>>");
  input.Object(4, "<</Subtype/Widget/F 4/Parent 5 0 R/Rect[100 300 200 320]>>");
  input.Object(5, "<</FT/Tx/V<FEFF041C04380440>/DA(/Helv 12 Tf 1 0 0 rg)/Kids[4 0 R]>>");
  input.Object(6, "<</Subtype/FreeText/F 4/Contents(typed by hand)/Rect[100 200 200 220]>>");
  input.Object(7, "<</Subtype/Widget/F 4/FT/Tx/Ff 8192/V(secret)/Rect[100 100 200 120]>>");
  input.Object(8,
               "<</Subtype/Widget/F 4/FT/Ch/V(DE)/Opt[(other)[(FR)(France)][(DE)(Germany)]]"
               "/Rect[100 50 200 70]>>");
  input.Finish();
  TestFolder folder;
  WriteFile(folder.Path("in.pdf"), input.bytes);
  const struct {
    int32_t inputMode;
    TQXPDFAMode archive;
  } cases[] = {
      {kInputPagesAsForms, vexaaOff}, {kInputPagesAsForms, vexaaLevelB}, {kInputPagesFirst, vexaaOff}};
  for (const auto& [inputMode, archive] : cases) {
    const std::string file = WithPagesOf(folder.Path("in.pdf"), inputMode, archive);
    EXPECT_EQ(CheckPdf(file), "");
    const std::string text = PdfText(file);
    EXPECT_NE(text.find("Мир"), text.npos) << text;
    EXPECT_NE(text.find("typed by hand"), text.npos);
    EXPECT_NE(text.find("Germany"), text.npos);
    EXPECT_EQ(text.find("secret"), text.npos);
    const RenderedPage page = RenderPdf(file);
    EXPECT_GT(page.Ink(100, 80, 200, 100), 0);
    EXPECT_GT(page.Ink(100, 180, 200, 200), 0);
  }
}

// As programs leave them that fill in a form: with new values, and the drawings of the old ones.
TEST(FormDevice, FieldsOfAnotherFileAreDrawnAnewWhereItAsksForThat) {
  const struct {
    std::string_view form, field;
    std::string shown;
  } cases[] = {
      {"/NeedAppearances true", "/FT/Tx/V(new)/AP<</N 5 0 R>>", "new"},
      {"/NeedAppearances true", "/FT/Ch/Opt[[(n)(new)]]/V(n)/AP<</N 5 0 R>>", "new"},
      {"/NeedAppearances true", "/FT/Tx/Ff 8192/V(new)/AP<</N 5 0 R>>", "old"},  // a password
      {"/NeedAppearances true", "/FT/Tx/MK<</R 90>>/V(new)/AP<</N 5 0 R>>", "old"},
      {"/NeedAppearances true", "/FT/Btn/V/new/AS/new/AP<</N<</new 5 0 R>>>>", "old"},
      {"/NeedAppearances false", "/FT/Tx/V(new)/AP<</N 5 0 R>>", "old"},
      {"", "/FT/Tx/V(new)/AP<</N 99 0 R>>", "new"},
  };
  TestFolder folder;
  for (const auto& c : cases) {
    MadePdf input;
    input.Object(1, "<</Type/Catalog/Pages 2 0 R/AcroForm<<" + std::string(c.form) + ">>>>");
    input.Object(2, "<</Type/Pages/Count 1/Kids[3 0 R]>>");
    input.Object(3, "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[4 0 R]>>");
    input.Object(4, "<</Subtype/Widget/F 4/Rect[100 300 200 320]" + std::string(c.field) + ">>");
    input.Stream(5, "BT /F1 12 Tf 2 5 Td (old) Tj ET",
                 "/Subtype/Form/BBox[0 0 100 20]"
                 "/Resources<</Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>");
    input.Finish();
    WriteFile(folder.Path("in.pdf"), input.bytes);
    for (const int32_t mode : {kInputPagesAsForms, kInputPagesFirst}) {
      SCOPED_TRACE(std::string(c.form) + std::string(c.field) + std::to_string(mode));
      const std::string file = WithPagesOf(folder.Path("in.pdf"), mode, vexaaOff);
      EXPECT_EQ(CheckPdf(file), "");
      const std::string text = PdfText(file);
      EXPECT_EQ(text.substr(0, text.find_first_of("\n\f")), c.shown);
    }
  }
}

}  // namespace
}  // namespace vexa::test
