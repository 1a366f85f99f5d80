// One document with every drawing call and every kind of field, annotation, attachment and watermark. Five
// outside readers are asked about it, which takes a second. VEXA_KEEP=file keeps it, to be looked at.
#include <gtest/gtest.h>

#include "convert/export/exported.h"
#include "pdf/objects/byte_text.h"
#include "platform/graphics/command_numbers.h"
#include "platform/images/formats.h"

namespace vexa::test {
namespace {

constexpr uint32_t kSeenRed = 0xF00000, kSeenBlack = 0, kSeenGray = 0xC0C0C0, kSeenPink = 0xF08080;
constexpr int kUnits = 2;  // a point

void ExpectWords(const std::string& text, std::initializer_list<const char*> words) {
  for (const char* word : words) EXPECT_NE(text.find(word), text.npos) << word << " in " << text;
}

Metafile Drawing(const std::function<void(TCanvas&)>& draw) {
  RecordingContext inch(2540, 2540);
  TCanvas canvas(inch);
  draw(canvas);
  return Metafile(inch.TakeBytes());
}

class EverythingDocument {
 public:
  EverythingDocument() {
    for (int i = 0; i < 32; ++i) red.SetPixel(i % 8, i / 8, 0x0000FF);
    TQXCustomPDFExport paper;
    paper.Filename = pdf.InputFile = FromUtf8(folder.Path("paper.pdf"));
    paper.BeginDoc();
    for (const auto& [text, y] : {std::pair(u"Letterhead", 365), {u"Second sheet", 380}}) {
      paper.StartPage(400, 400, 72, 72, 0);
      paper.Canvas().TextOut(300, y, text);
    }
    paper.EndDoc();

    pdf.InputfileMode = qxUseInputAsWatermark;
    pdf.Info.Title = u"Übersicht";
    pdf.AddXMPExtra({}, u"<rdf:Description rdf:about=\"order\"/>");
    pdf.OnReadWatermarkMeta = [this](int page) { return WatermarkSource{page == 4 ? &copy : nullptr, {}}; };
    pdf.BeginDoc();
    pdf.StartWatermark(u"draft", 800, 800, 72 * kUnits, 72 * kUnits);
    pdf.Canvas().Font().SetHeight(-60);
    pdf.DrawRotatedText(u"Draft", 45, {600, 680}, RotatedTextAlign::Left, pdf.Canvas().Font());
    pdf.StartWatermark(u"seal", 60, 60, 72, 72);
    pdf.Canvas().Ellipse({2, 2, 58, 58});
    pdf.Canvas().TextOut(18, 24, u"Seal");
    pdf.EndWatermark();
  }

  void Page(std::u16string_view title) {
    pdf.StartPage(800, 800, 72 * kUnits, 72 * kUnits, 0);
    pdf.Canvas().TextOut(20, 760, title);
  }

  void Pictures() {
    Page(u"Pictures");
    const std::vector<uint8_t> png = WritePng(red), jpeg = WriteJpeg(red, 100), bmp = WriteBmp(red);
    const std::vector<uint8_t> wmf = ConvertEmfToWmf(square.Bytes());
    redNumber = pdf.DrawBitmap(Cell(u"Bitmap"), red);
    EXPECT_EQ(pdf.DrawBitmapClone(Cell(u"Clone"), redNumber), redNumber);
    pdf.DrawDIBBitmap(Cell(u"DIB"), {std::span(bmp).subspan(14, 40), std::span(bmp).subspan(54)});
    for (const bool onCanvas : {false, true}) {
      EXPECT_EQ(pdf.DrawPNG(Cell(u"PNG"), png, onCanvas) > 0, !onCanvas);
      EXPECT_EQ(pdf.DrawJPG(Cell(u"JPG"), jpeg, onCanvas) > 0, !onCanvas);
      EXPECT_EQ(pdf.DrawPNGFile(Cell(u"PNG file"), Saved("a.png", png), onCanvas) > 0, !onCanvas);
    }
    pdf.DrawJPEG(Cell(u"RGB"), {8, 4}, DataChars(jpeg), TQXJPEGColorMode::Rgb);
    pdf.DrawJPEG(Cell(u"Gray", kSeenGray), {8, 16}, ReadFile(VEXA_TEST_DATA "/gray.jpg"),
                 TQXJPEGColorMode::Gray);
    pdf.DrawJPEG(Cell(u"CMYK", 0xE01020), {8, 8}, ReadFile(VEXA_TEST_DATA "/ink.jpg"),
                 TQXJPEGColorMode::Cmyk);
    // Two rows of no white and eight black pixels. In two dimensions the second one only refers to the first.
    using enum TQXCCITTMode;
    pdf.DrawCCITT(Cell(u"Fax 3", kSeenBlack), {8, 2}, Group3OneDimension, "\x35\x14\xD4\x50");
    pdf.DrawCCITT(Cell(u"Fax 3, 2-D", kSeenBlack), {8, 2}, Group3TwoDimensions, "\x9A\x8A\xC0");
    pdf.DrawCCITT(Cell(u"Fax 4", kSeenBlack), {8, 2}, Group4, {"\x26\xA2\xE0\x02\x00\x20", 6});
    for (const auto& [name, bytes] : {std::pair("b.bmp", std::span(bmp)),
                                      {"b.png", png},
                                      {"b.jpg", jpeg},
                                      {"b.emf", square.Bytes()},
                                      {"b.wmf", wmf}}) {
      const TPicture picture = TPicture::FromBytes(bytes);
      pdf.DrawTGraphic(Cell(u"Graphic"), &picture);
      pdf.DrawGraphicFile(Cell(FromUtf8(name)), Saved(name, bytes));
    }
    EXPECT_TRUE(pdf.DrawWMFFile(Cell(u"WMF file"), Saved("a.wmf", wmf)));
    EXPECT_TRUE(pdf.DrawMetafileFromMemory(Cell(u"Memory"), square.Bytes()));
    pdf.DrawMetafileEx(Cell(u"Metafile"), square, 0, 0);
    pdf.WriteGDIComment(record::PlacePng, RectOf(Cell(u"Comment")), DataChars(png));
    const ExportBox faint = Cell(u"Half seen", kSeenPink);
    pdf.WriteGDICommentStr(record::NextImageAlpha, {}, u"120");
    pdf.DrawPNG(faint, png, true);
    const ExportBox ownSize = Cell(u"Own size");
    pdf.DrawMetafile(ownSize.x, ownSize.y, square);
  }

  void Texts() {
    Page(u"Texts and colours");
    TCanvas& canvas = pdf.Canvas();
    int y = 20;
    for (const auto align : {RotatedTextAlign::Left, RotatedTextAlign::Centre, RotatedTextAlign::Right}) {
      canvas.Rectangle({20, y, 420, y + 40});
      pdf.DrawRotatedText(u"Aligned", 0, {20, y, 400, 40}, align, canvas.Font());
      y += 80;
    }
    pdf.DrawRotatedText(u"Upward", 90, {500, 200}, RotatedTextAlign::Left, canvas.Font());
    pdf.Command(u"DejaVu Sans Mono=Courier New", 101);
    canvas.Font().SetName(u"DejaVu Sans Mono");
    canvas.TextOut(20, 280, u"Replaced");
    canvas.Font().SetName(u"Arial");
    using enum TSetColorExSelect;
    pdf.SetColorEx(Font, TSetColorExMode::Cmyk, 1, 0, 0, 0);
    canvas.TextOut(20, 340, u"Cyan");
    pdf.SetColorEx(Pen, TSetColorExMode::Rgb, 0, 0, 1, 0);
    pdf.SetColorEx(Fill, TSetColorExMode::Gray, 0.8f, 0, 0, 0);
    EXPECT_THROW(pdf.SetColorEx(Pen, TSetColorExMode::Rgb, 1.01f, 0, 0, 0), Error);
    canvas.Pen().SetWidth(8);
    canvas.Brush().SetColour(0x00FF00);
    canvas.Rectangle({20, 400, 120, 500});
    pdf.SelectColorMode(Fill, TSetColorExMode::Cmyk);
    canvas.Brush().SetColour(0x00FFFF);
    canvas.Rectangle({160, 400, 260, 500});
    pdf.SetBookmark(u"colours", 0, 340);
    pdf.SetOutlineXY(u"Child", 0, 400, 0, pdf.SetOutline(u"Top", u"colours", 0, 0));
  }

  void Fields() {
    Page(u"Fields");
    const std::pair<std::u16string_view, TextFieldLook> fields[] = {
        {u"typed", {.hint = u"A hint", .options = {qxecDrawBorder}}},
        {u"fitted", {.options = {qxecAutosizeFont}, .bgColor = 0xC0FFFF}},
        {u"right", {.options = {qxecAlignRight, qxecDrawBorder}, .font = qxecTimes}},
        {u"centre", {.options = {qxecAlignCenter, qxecDrawBorder}, .font = qxecCourier}},
        {u"one\ntwo", {.fontSize = 9, .options = {qxecMultiLine, qxecDrawBorder}}},
        {u"4", {.options = {qxecDrawBorder}, .font = qxecZapfDingbats}},
        {u"b", {.fieldName = u"choice", .options = {qxecIsCombobox, qxecDrawBorder}, .items = u"a\nb"}},
        {u"Send", {.fieldName = u"send", .options = {qxecDrawButton, qxecDrawBorder}}},
        {u"", {.fieldName = u"sign", .options = {qxecSignatureRect, qxecDrawBorder}}},
    };
    int y = 20;
    for (const auto& [text, look] : fields) {
      pdf.DrawTextField(text, {20, y, 300, y + 50}, look);
      y += 64;
    }
    pdf.DrawCheckbox({20, y, 60, y + 40}, true, u"agreed", u"Do you?");
    pdf.DrawCheckbox({80, y, 120, y + 40}, false, u"refused", {});
    pdf.Engine()->AddField({.rect = {400, 20, 680, 70}, .value = u"of the engine"});
    pdf.Engine()->AddField({.rect = {400, 84, 440, 124}, .checkBox = true, .checked = true});
    pdf.Engine()->AddField({.rect = {400, 148, 680, 198}, .pushButton = true});
    EXPECT_GT(pdf.InternEngineCommand(kExportDefineScript, u"greet=app.alert(1)"), 0);
    pdf.InternEngineCommand(kExportSelectScript, u"OpenAction=greet");
  }

  void Watermarks() {
    Page(u"Watermarks, and wider letters");
    pdf.EnlargeFontWidth(120);
    pdf.UseWatermark(u"draft");
    pdf.UseWatermarkEx(u"draft", 400, 400, 0);
    pdf.UseXForm(u"seal", {20, 400, 120, 120});
    pdf.UseXForm(u"seal", {160, 400, 240, 120}, 90);
  }

  void AnnotationsAndAttachments() {
    Page(u"Annotations and attachments");
    constexpr int kNoField = 0x2000;
    const std::u16string note[] = {u"Contents=A note", u"T=Ann"}, look[] = {u"N=seal"};
    const TQXPoint popup[] = {{400, 20}, {700, 120}}, icon[] = {{20, 20}, {60, 60}};
    const TQXPoint box[] = {{100, 20}, {200, 80}}, stamp[] = {{240, 20}, {340, 120}};
    const TQXPoint marked[] = {{20, 140}, {110, 140}, {20, 168}, {110, 168}};
    const int window = pdf.DrawAnnotation(popup, "/Subtype/Popup", 0, {}, {}, kNoField);
    EXPECT_GT(pdf.DrawAnnotation(icon, "/Subtype/Text", window, note, {}, kNoField), 0);
    pdf.DrawAnnotation(box, "/Subtype/Square/C[0 0 1]", 0, {}, {}, kNoField);
    pdf.DrawAnnotation(stamp, "/Subtype/Stamp", 0, {}, look, kNoField);
    pdf.DrawAnnotation(marked, "/Subtype/Highlight/C[1 1 0]", 0, {}, {}, kNoField);
    pdf.Canvas().TextOut(20, 140, u"Marked");
    pdf.Canvas().TextOut(20, 200, u"To the colours");
    pdf.SetLinkArea(u"colours", {20, 200, 170, 228});
    pdf.Canvas().TextOut(220, 200, u"To the web");
    pdf.SetLinkArea(u"https://example.org/", {220, 200, 340, 228});

    TMemoryStream data;
    data.WriteText("<order/>");
    const std::u16string file = Saved("list.txt", DataBytes("a list"));
    int x = 20;
    for (const auto& [name, kind] : {std::pair(u"hidden.xml", qxemNone),
                                     {u"pin.xml", qxemPushPin},
                                     {u"graph.xml", qxemGraph},
                                     {u"clip.xml", qxemPaperClip}}) {
      pdf.EmbedData(name, {x, 280, x + 40, 320}, kind, &data, TQXEmCompressMode::Default);
      x += 80;
    }
    pdf.EmbedData(file, {x, 280, x + 40, 320}, qxemTag, nullptr, TQXEmCompressMode::DontCompress);
    pdf.AddFileAttachment(u"order.xml", u"The order", data, "text/xml", 0);
    pdf.AddFileAttachment(u"named.txt", u"A file", file, "text/plain", 0);
    pdf.AddFileAttachment(FromUtf8(folder.Path("a.png")));
    pdf.UsePDFWatermark(1);
    pdf.EndPage();
    pdf.EmbedData(u"late.xml", {x + 80, 280, x + 120, 320}, qxemPushPin, &data, TQXEmCompressMode::Default);
  }

  void PagesOfPictures() {
    pdf.DrawBitmapClone({0, 0, 200, 0}, redNumber);
    pdf.PrintForm(red);
  }

  InMemory<TQXCustomPDFExport> pdf;
  struct Spot {
    std::string name;
    int x, y;
    uint32_t colour;
  };
  std::vector<Spot> spots;  // what the first page has to show

 private:
  static TQXRect RectOf(const ExportBox& box) { return BoxOf(box.x, box.y, box.w, box.h); }

  // The next place for a picture, with its name below.
  ExportBox Cell(std::u16string_view name, uint32_t colour = kSeenRed) {
    const int number = static_cast<int>(spots.size());
    const ExportBox box{20 + number % 6 * 128, 20 + number / 6 * 106, 64, 64};
    pdf.Canvas().TextOut(box.x, box.y + box.h, name);
    spots.push_back({ToUtf8(name), (box.x + 48) / kUnits, (box.y + 48) / kUnits, colour});
    return box;
  }

  std::u16string Saved(const char* name, std::span<const uint8_t> bytes) const {
    WriteFile(folder.Path(name), DataChars(bytes));
    return FromUtf8(folder.Path(name));
  }

  const TestFolder folder;
  TBitmap red{8, 4};
  int redNumber = 0;
  const Metafile copy = Drawing([](TCanvas& canvas) { canvas.TextOut(10, 10, u"Copy"); });
  const Metafile square = Drawing([](TCanvas& canvas) {
    canvas.Brush().SetColour(0x0000FF);
    canvas.FillRect({0, 0, 96, 96});
  });
};

TEST(Export, EverythingInOneDocument) {
  EverythingDocument document;
  document.Pictures();
  document.Texts();
  document.Fields();
  document.Watermarks();
  document.AnnotationsAndAttachments();
  document.PagesOfPictures();
  document.pdf.EndDoc();
  const std::string file = document.pdf.Pdf();
  if (const char* keep = std::getenv("VEXA_KEEP")) WriteFile(keep, file);
  EXPECT_EQ(document.pdf.errors, "");
  EXPECT_EQ(CheckPdf(file), "");

  const RenderedPage pictures = RenderPdf(file), colours = RenderPdf(file, 2);
  for (const auto& spot : document.spots)
    EXPECT_EQ(pictures.At(spot.x, spot.y) & 0xF0F0F0, spot.colour) << spot.name;
  EXPECT_EQ(colours.At(35, 225), 0xCCCCCCu);
  EXPECT_EQ(colours.At(10, 225), 0x0000FFu);
  EXPECT_EQ(RenderPdf(file, 7).At(4, 1), 0xFF0000u);
  ExpectWords(PdfText(file),
              {"Letterhead", "Aligned", "Upward", "Cyan", "typed", "Second sheet", "Copy", "Seal"});
  ExpectWords(PdfInfo(file, "-f 6 -l 7"), {"Übersicht", "200 x 100 pts", "6 x 3 pts"});
  ExpectWords(AskReader("qpdf --json --json-key=acroform --json-key=outlines a.pdf", file),
              {"FIELD1", "FIELD6", "choice", "send", "sign", "agreed", "refused", "/Sig", "of the engine",
               "Top", "Child"});
  ExpectWords(AskReader("pdfdetach -list a.pdf", file),
              {"hidden.xml", "pin.xml", "graph.xml", "clip.xml", "list.txt", "late.xml", "order.xml",
               "named.txt", "a.png"});
  ExpectWords(file, {"120 Tz", "1 0 0 0 k", "0 0 1 0 k", "CourierNew", "/Popup ", "/QuadPoints",
                     "/JavaScript", "/URI", "about=\"order\""});
}

}  // namespace
}  // namespace vexa::test
