#include <gtest/gtest.h>

#include "convert/export/export_creator.h"
#include "platform/images/formats.h"
#include "platform/text/code_pages.h"
#include "support/editors.h"
#include "support/pdf_readers.h"
#include "vexa/convert.h"

namespace vexa {
namespace {

using namespace test;

template <class Export>
struct InMemory : Export {
  InMemory() {
    this->InMemoryMode = true;
    this->Stream = &bytes;
    this->FontMode = qxEmbedCIDFonts;
    this->OnError = [this](int, std::u16string_view text) { errors += ToUtf8(text); };
  }
  std::string Pdf() const { return std::string(bytes.Bytes()); }
  TMemoryStream bytes;
  std::string errors;
};

std::string Ask(const std::string& program, std::string_view pdf) {
  const TestFolder folder;
  WriteFile(folder.Path("a.pdf"), pdf);
  return RunCommand("cd " + folder.Path("") + " && " + program).output;
}

TEST(Export, EverythingInOneDocument) {
  const TestFolder folder;
  {
    TQXCustomPDFExport paper;
    paper.Filename = FromUtf8(folder.Path("paper.pdf"));
    paper.BeginDoc();
    paper.StartPage(400, 400, 72, 72, 0);
    paper.Canvas().TextOut(300, 380, u"Letterhead");
    paper.EndDoc();
  }
  InMemory<TQXCustomPDFExport> pdf;
  pdf.InputFile = FromUtf8(folder.Path("paper.pdf"));
  pdf.InputfileMode = qxUseInputAsWatermark;
  pdf.Info.Title = u"Übersicht";
  pdf.BeginDoc();
  pdf.StartWatermark(u"draft", 800, 800, 144, 144);
  pdf.DrawRotatedText(u"Draft", 45, {600, 700}, RotatedTextAlign::Left, pdf.Canvas().Font());
  pdf.EndWatermark();

  pdf.StartPage(800, 800, 144, 144, 0);
  pdf.UseWatermark(u"draft");
  TBitmap red(8, 4);
  for (int i = 0; i < 32; ++i) red.SetPixel(i % 8, i / 8, 0x0000FF);
  const int number = pdf.DrawBitmap({20, 20, 60, 60}, red);
  EXPECT_EQ(pdf.DrawBitmapClone({100, 20, 60, 60}, number), number);
  EXPECT_GT(pdf.DrawPNG({180, 20, 60, 60}, WritePng(red), false), 0);
  EXPECT_EQ(pdf.DrawJPG({260, 20, 60, 60}, WriteJpeg(red, 100), true), 0);
  // Group 4: a row of no white and eight black pixels, a row like it, and the end of the block.
  EXPECT_GT(pdf.DrawCCITT({340, 20, 60, 60}, {8, 2}, TQXCCITTMode::Group4, {"\x26\xA2\xE0\x02\x00\x20", 6}),
            0);
  RecordingContext drawing(2540, 2540);
  TCanvas(drawing).Ellipse({0, 0, 96, 96});
  EXPECT_TRUE(pdf.DrawMetafileFromMemory({420, 20, 60, 60}, drawing.TakeBytes()));
  pdf.SetColorEx(TSetColorExSelect::Font, TSetColorExMode::Cmyk, 1, 0, 0, 0);
  pdf.Canvas().TextOut(20, 100, u"Cyan");
  EXPECT_THROW(pdf.SetColorEx(TSetColorExSelect::Pen, TSetColorExMode::Rgb, 1.01f, 0, 0, 0), Error);

  pdf.DrawTextField(u"typed", {20, 160, 220, 190}, {.options = {qxecDrawBorder}});
  pdf.DrawTextField(u"b", {20, 200, 220, 230},
                    {.fieldName = u"choice", .options = {qxecIsCombobox}, .items = u"a\nb"});
  pdf.DrawTextField(u"Send", {20, 240, 220, 270}, {.options = {qxecDrawButton, qxecDrawBorder}});
  pdf.DrawTextField({}, {20, 280, 220, 310},
                    {.fieldName = u"sign", .options = {qxecSignatureRect, qxecDrawBorder}});
  pdf.DrawCheckbox({20, 320, 50, 350}, true, u"agreed", u"Do you?");
  pdf.Engine()->AddField({.rect = {240, 160, 340, 190}, .pushButton = true});
  const TQXPoint corners[] = {{400, 160}, {440, 200}};
  const std::u16string note[] = {u"Contents=A note"};
  EXPECT_GT(pdf.DrawAnnotation(corners, "/Subtype/Text", 0, note, {}, 0x2000), 0);
  TMemoryStream data;
  data.WriteText("<order/>");
  pdf.EmbedData(u"pinned.xml", {500, 160, 540, 200}, qxemPaperClip, &data, TQXEmCompressMode::Default);
  pdf.AddFileAttachment(u"order.xml", u"The order", data, "text/xml", 0);
  pdf.SetBookmark(u"top", 0, 0);
  pdf.SetLinkArea(u"top", {20, 100, 100, 130});
  pdf.SetOutlineXY(u"Child", 0, 100, 0, pdf.SetOutline(u"Top", u"top", 0, 0));
  pdf.EndPage();
  pdf.DrawBitmapClone({0, 0, 200, 0}, number);

  pdf.StartPage(400, 400, 72, 72, 0);
  const auto saved = [&](const char* name, std::span<const uint8_t> bytes) {
    WriteFile(folder.Path(name), std::string(bytes.begin(), bytes.end()));
    return FromUtf8(folder.Path(name));
  };
  const std::vector<uint8_t> jpeg = WriteJpeg(red, 100), bmp = WriteBmp(red);
  RecordingContext square(2540, 2540);
  TCanvas squareCanvas(square);
  squareCanvas.Brush().SetColour(0x0000FF);
  squareCanvas.FillRect({0, 0, 96, 96});
  const Metafile metafile(square.TakeBytes());
  const TPicture picture = TPicture::FromBytes(bmp);
  EXPECT_GT(
      pdf.DrawJPEG({10, 10, 30, 30}, {8, 4}, std::string(jpeg.begin(), jpeg.end()), TQXJPEGColorMode::Rgb),
      0);
  pdf.DrawPNGFile({50, 10, 30, 30}, saved("a.png", WritePng(red)), true);
  EXPECT_GT(pdf.DrawTGraphic({90, 10, 30, 30}, &picture), 0);
  EXPECT_GT(pdf.DrawGraphicFile({130, 10, 30, 30}, saved("a.jpg", jpeg)), 0);
  EXPECT_TRUE(pdf.DrawWMFFile({170, 10, 30, 30}, saved("a.wmf", ConvertEmfToWmf(metafile.Bytes()))));
  pdf.DrawMetafileEx({210, 10, 30, 30}, metafile, 0, 0);
  pdf.DrawDIBBitmap({250, 10, 30, 30}, {std::span(bmp).subspan(14, 40), std::span(bmp).subspan(54)});
  pdf.UseXForm(u"draft", {0, 100, 200, 200});
  pdf.UseWatermarkEx(u"draft", 300, 300, 0);
  pdf.AddFileAttachment(FromUtf8(folder.Path("a.png")));
  pdf.EndPage();
  pdf.PrintForm(red);
  pdf.EndDoc();

  const std::string file = pdf.Pdf();
  if (const char* keep = std::getenv("VEXA_KEEP")) WriteFile(keep, file);
  EXPECT_EQ(pdf.errors, "");
  EXPECT_EQ(CheckPdf(file), "");
  const auto holds = [](const std::string& text, std::initializer_list<const char*> words) {
    for (const char* word : words) EXPECT_NE(text.find(word), text.npos) << word << " in " << text;
  };
  holds(PdfText(file), {"Letterhead", "Cyan", "typed"});
  holds(PdfInfo(file, "-f 2 -l 2"), {"Übersicht", "200 x 100 pts"});
  holds(Ask("qpdf --json --json-key=acroform --json-key=outlines a.pdf", file),
        {"FIELD1", "FIELD2", "choice", "sign", "agreed", "/Sig", "Top", "Child"});
  holds(Ask("pdfdetach -list a.pdf", file), {"pinned.xml", "order.xml"});
  const RenderedPage page = RenderPdf(file);
  for (int x : {25, 65, 105, 145}) EXPECT_EQ(page.At(x, 25) & 0xF0F0F0, 0xF00000u) << x;
  EXPECT_EQ(page.At(185, 25), 0u);
  holds(PdfInfo(file, "-f 4 -l 4"), {"6 x 3 pts"});
  EXPECT_EQ(RenderPdf(file, 4).At(4, 1), 0xFF0000u);
  const RenderedPage third = RenderPdf(file, 3);
  for (int x = 25; x < 280; x += 40) EXPECT_EQ(third.At(x, 25) & 0xF0F0F0, 0xF00000u) << x;
}

// With one page of 200 by 200 points open.
struct OnePage : InMemory<TQXCustomPDFExport> {
  OnePage() {
    BeginDoc();
    StartPage(200, 200, 72, 72, 0);
  }
  std::string Finished() {
    EndPage();
    EndDoc();
    return Pdf();
  }
};

TEST(Export, AColourModeKeepsTheColour) {
  for (const auto& [mode, written] : {std::pair(TSetColorExMode::Cmyk, "0 1 1 0 k"),
                                      {TSetColorExMode::Rgb, "1 0 0 rg"},
                                      {TSetColorExMode::Gray, "0.213 g"}}) {
    OnePage pdf;
    pdf.SelectColorMode(TSetColorExSelect::Font, mode);
    pdf.Canvas().Font().SetColour(0x0000FF);
    pdf.Canvas().TextOut(10, 10, u"red");
    const std::string page =
        Ask("qpdf --qdf a.pdf - | grep -a -E ' (k|rg|g)( |$)' | head -5", pdf.Finished());
    EXPECT_NE(page.find(written), page.npos) << page;
  }
}

TEST(Export, ANoteKeepsItsLinesAndAddsNoKeys) {
  OnePage pdf;
  const TQXPoint corners[] = {{10, 10}, {40, 40}};
  const std::u16string note[] = {u"Contents=one\r\nT=two\nthree"};
  pdf.DrawAnnotation(corners, "/Subtype/Text", 0, note, {}, 0);
  const std::string json = Ask("qpdf --json a.pdf | grep -E '/(Contents|T)\": \"u:'", pdf.Finished());
  EXPECT_NE(json.find(R"(u:one\rT=two\rthree")"), json.npos) << json;
  EXPECT_EQ(json.find("/T\""), json.npos) << json;
}

TEST(Export, TheHostReplacesTextsThatBeginWithMergeStart) {
  OnePage pdf;
  pdf.SetMergeStart(u"@@");
  pdf.OnMergeText = [](std::u16string& text) { text = u"Dear " + text.substr(2); };
  pdf.Canvas().TextOut(10, 10, u"@@Ann");
  pdf.Canvas().TextOut(10, 50, u"a@@b");
  const std::string text = PdfText(pdf.Finished());
  EXPECT_TRUE(text.starts_with("Dear Ann\n") && text.find("a@@b") != text.npos) << text;
}

TEST(Export, BadMetafilesAreReportedAndAFailedDocumentStillEnds) {
  const TestFolder folder;
  WriteFile(folder.Path("a.emf"), "no metafile");
  OnePage pdf;
  const uint8_t rubbish[] = {1, 2, 3};
  EXPECT_FALSE(pdf.DrawMetafileFromMemory({}, rubbish));
  EXPECT_NE(std::exchange(pdf.errors, {}), "");
  EXPECT_FALSE(pdf.DrawWMFFile({}, FromUtf8(folder.Path("a.emf"))));
  EXPECT_NE(pdf.errors, "");

  pdf.DebugMode = true;
  pdf.DebugMetafilePath = FromUtf8(folder.Path(""));
  pdf.OnError = [](int, std::u16string_view) { throw Error("the host's own"); };
  pdf.Canvas().TextOut(10, 10, u"text");
  EXPECT_THROW(pdf.EndPage(), Error);
  EXPECT_THROW(pdf.Canvas(), Error) << "the page has ended";
  bool ended = false;
  pdf.AfterEndDoc = [&] { ended = true; };
  pdf.Filename = u"/nowhere/a.pdf";
  EXPECT_THROW(pdf.EndDoc(), Error);
  EXPECT_TRUE(ended && !pdf.Printing());
}

TEST(Export, InputPagesAreAppendedToOrHandedOutUntilAbort) {
  const TestFolder folder;
  {
    OnePage input;
    for (const char16_t* text : {u"first", u"second"}) {
      input.Canvas().TextOut(10, 10, text);
      input.StartPage(200, 200, 72, 72, 0);
    }
    input.Canvas().TextOut(10, 10, u"third");
    WriteFile(folder.Path("in.pdf"), input.Finished());
  }
  InMemory<TQXCustomPDFExport> pdf;
  pdf.InputFile = FromUtf8(folder.Path("in.pdf"));
  pdf.InputfileMode = pwAppendToInput;
  pdf.BeginDoc();
  pdf.StartPage(200, 200, 72, 72, 0);
  pdf.Canvas().TextOut(10, 10, u"ours");
  pdf.EndDoc();
  EXPECT_TRUE(PdfText(pdf.Pdf(), 2).starts_with("second"));
  EXPECT_TRUE(PdfText(pdf.Pdf(), 4).starts_with("ours"));

  pdf.PDFReadMode = TQXPDFReadMode::RetrieveText;
  pdf.BeginDoc();
  pdf.EndDoc();
  EXPECT_NE(pdf.errors.find("PDF Import is not supported"), std::string::npos) << pdf.errors;
  int pages = 0;
  pdf.OnExtraInfo = [&](void*) {
    if (++pages == 2) pdf.Abort();
  };
  pdf.BeginDoc();
  pdf.EndDoc();
  EXPECT_EQ(pages, 2);
}

TEST(Export, CallsOutOfOrderAreRefused) {
  TQXCustomPDFExport pdf;
  EXPECT_THROW(pdf.BeginDoc(), Error);
  EXPECT_THROW(pdf.StartPage(10, 10, 0, 0, 0), Error);
  EXPECT_THROW(pdf.Canvas(), Error);
  pdf.Filename = u"/nowhere/a.pdf";
  EXPECT_THROW(pdf.BeginDoc(), Error);
  EXPECT_EQ(pdf.LastError(), 1);
  EXPECT_FALSE(pdf.Printing());
}

constexpr std::string_view kChapters =
    R"(\pard\toc1 One\par\pard Text with {\field{\*\fldinst HYPERLINK "https://example.org/"})"
    R"({\fldrslt a link}}.\par\pard\toc3 Deep\par\page\pard\toc2 Two\par\pard\qr The end\par)";

void ExpectWhatTheConverterGives(const std::string& rtf, const char* heading) {
  SCOPED_TRACE(heading);
  const TestFolder folder;
  ASSERT_TRUE(vexa_CreatePDFFromFileA(rtf.data(), std::ssize(rtf), "CidFontMode=1",
                                      folder.Path("a.pdf").c_str(), 0, 0, nullptr, nullptr));
  const std::string converted = ReadFile(folder.Path("a.pdf"));

  const auto editor = TQXCustomRtfEdit::CreateDynamic();
  editor->LoadFromString(rtf, u"RTF");
  InMemory<TQXPDFExport> pdf;
  pdf.Source = editor.get();
  pdf.CreateOutlines = true;
  pdf.Print();
  EXPECT_EQ(CheckPdf(pdf.Pdf()), "");
  EXPECT_EQ(PdfText(pdf.Pdf()), PdfText(converted));
  EXPECT_EQ(PdfInfo(pdf.Pdf(), "-url"), PdfInfo(converted, "-url"));
  const std::string titles = "qpdf --json --json-key=outlines a.pdf | grep -E 'title|destpagepos'";
  EXPECT_NE(Ask(titles, converted).find(heading), std::string::npos);
  EXPECT_EQ(Ask(titles, pdf.Pdf()), Ask(titles, converted));
  const RenderedPage ours = RenderPdf(pdf.Pdf()), theirs = RenderPdf(converted);
  for (int y = 0; y < 600; y += 20)
    EXPECT_NEAR(ours.Ink(0, y, 300, y + 20), theirs.Ink(0, y, 300, y + 20), 0.01) << y;
}

TEST(Export, GivesWhatTheConverterGives) {
  ExpectWhatTheConverterGives(RtfFile(kChapters), "Deep");
  const std::string data = VEXA_TEST_DATA;
  ExpectWhatTheConverterGives(ReadFile(data.substr(0, data.rfind("/tests/")) + "/examples/report.rtf"),
                              "Visitors");
}

TEST(Export, AWatermarkIsAskedOnceAPageAndAFailureRestoresTheModes) {
  const auto editor = EditorWith(kChapters);
  RecordingContext drawing(2540, 2540);
  TCanvas(drawing).TextOut(0, 0, u"Copy");
  const Metafile watermark(drawing.TakeBytes());
  InMemory<TQXPDFExport> pdf;
  pdf.Source = editor.get();
  std::vector<int> asked;
  pdf.OnReadWatermarkMeta = [&](int page) { return asked.push_back(page), WatermarkSource{&watermark}; };
  pdf.PrintPages(-3, 99);
  EXPECT_EQ(asked, (std::vector{1, 2}));
  EXPECT_NE(PdfText(pdf.Pdf(), 2).find("Copy"), std::string::npos);

  pdf.OnAfterPrintPage = [](int) { throw Error("the host's own"); };
  EXPECT_THROW(pdf.Print(), Error);
  EXPECT_FALSE(pdf.Printing());
  EXPECT_FALSE(pdf.Modes().Has(qxNoAutoTagsForPDFA));
}

TEST(Export, EveryArchiveOfAnEditorDefinesItsTags) {
  const auto editor = EditorWith(R"(\trowd\cellx2000\intbl cell\cell\row\pard after\par)");
  for (const TQXPDFAMode mode : {vexaaLevelA, vexaaOff, vexaaLevelA}) {
    InMemory<TQXPDFExport> pdf;
    pdf.Source = editor.get();
    pdf.SetPDFAMode(mode);
    pdf.OnBeforePrintPage = [&](int) { EXPECT_EQ(pdf.XPixelsPerInch(), 600); };
    pdf.Execute();
    EXPECT_EQ(PdfInfo(pdf.Pdf(), "-struct").find("TD") != std::string::npos, mode != vexaaOff);
  }
}

TEST(Export, TheCreatorMapsSettingsAndTurnsErrorsIntoAnswers) {
  struct Link : TQXDLLEventObj {
    TQXDllRichText& Edit(bool) override { throw Error("no editor"); }
  } link;
  TQXPDFExportCOM pdf;
  ExportPdfCreator creator(pdf, link);
  int32_t value = 0;
  creator.Set_Protection(kPdfEncrypt | kPdfAllowPrinting | kPdfLowQualityPrintOnly);
  creator.Get_Protection(&value);
  EXPECT_EQ(value, 19);
  creator.Set_Security(128);
  EXPECT_EQ(pdf.Security, qxp128bit);
  creator.Set_Compression(50 << 1 | 1);
  EXPECT_EQ(pdf.JPEGQuality(), qxJPEG_50);
  WordBool done = 1;
  creator.BeginDoc(&done);
  EXPECT_FALSE(done) << "without a file";
  creator.Print(&(done = 1));
  EXPECT_FALSE(done);
}

}  // namespace
}  // namespace vexa
