// Existing files as the start of new documents.
#include <gtest/gtest.h>

#include "made_pdf.h"
#include "pdf/device/pdf_device.h"
#include "pdf/input/actions.h"
#include "pdf/input/scanner.h"
#include "pdf/objects/filters.h"
#include "platform/runtime/error.h"
#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"

namespace vexa {
namespace {

using test::CheckPdf;
using test::MadePdf;
using test::PdfText;

// Tests what becomes of the pages of an existing PDF when a new document is started from it. Small
// input files are built object by object, the fixture writes one to a temporary folder and names
// it to the device with a mode, and BeginDoc then takes it in. Depending on the mode the pages are
// copied into the new document, turned into forms named inpage1, inpage2 and so on, or handed to a
// host's event. The results are checked in the raw bytes, with outside PDF readers and in rendered
// pixels, while error codes collect in the fixture.
constexpr std::string_view kFont = "/Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>";

// The words start 30 points right of and above the current origin and need a font F1 in the
// resources in force. The text goes in unescaped, so a lone bracket or a backslash would change
// the string.
std::string Words(std::string_view text) {
  return "BT /F1 20 Tf 30 30 Td (" + std::string(text) + ") Tj ET ";
}

// Two pages of 200 x 100 points that inherit nearly everything. The first has a red corner at its lower left
// and is turned; the second has its words in several streams.
MadePdf TwoPages() {
  // The box starts at 100 50 rather than at zero, so code that forgets to move the origin puts the
  // drawings in the wrong place. The number 50.0 also makes the reader take a real number where
  // whole ones are usual.
  MadePdf pdf;
  pdf.Object(1, "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[ ]>>>>");  // as of a file with notes
  pdf.Object(2, "<</Type/Pages/Count 2/Kids[3 0 R]/MediaBox[100 50.0 300 150]/Resources<<" +
                    std::string(kFont) + ">>>>");
  // A second node between the root and the pages makes box and resources come down two levels of
  // the tree.
  pdf.Object(3, "<</Type/Pages/Count 2/Kids[4 0 R 5 0 R]/Parent 2 0 R>>");
  pdf.Object(
      4,
      "<</Type/Page/Parent 3 0 R/Rotate 90/Contents 6 0 R/StructParents 0/AA<</O<</S/JavaScript/JS(x)>>>>>>");
  pdf.Object(5, "<</Type/Page/Parent 3 0 R/Contents[7 0 R 8 0 R]/Resources 9 0 R>>");
  pdf.Stream(6, "1 0 0 rg 100 50 20 10 re f 1 0 0 1 100 50 cm " + Words("first"));
  // The string is cut in the middle, and its second half is compressed. Neither stream can be
  // understood alone, so they have to be unpacked and joined before anything is read from them.
  pdf.Stream(7, "1 0 0 1 100 50 cm BT /F1 20 Tf 30 30 Td (sec");
  pdf.Stream(8, ZCompress("ond) Tj ET", 2), "/Filter/FlateDecode");
  pdf.Object(9, "<<" + std::string(kFont) + ">>");
  // No other object refers to this one, which lets a test see that unused objects are not carried
  // over.
  pdf.Object(10, "(nobody needs this)");
  pdf.Finish();
  return pdf;
}

// Holds one device, so settings such as ReadPDFMode, FPDFAMode and the events stay in force from
// one Write to the next within a test. The same goes for errors, which Write only adds to: a test
// that writes several files and wants the codes of one must clear the list itself.
class InputPages : public ::testing::Test {
 protected:
  // A document with one page of its own behind or in front of what the file gives.
  std::string Write(std::string_view input, int32_t mode) {
    test::WriteFile(folder.Path("in.pdf"), input);
    // The input has to be named before BeginDoc, as the file is taken in there. An error may
    // therefore come before the document has a page, and the event must be set by then too.
    pdf.InputFile = FromUtf8(folder.Path("in.pdf"));
    pdf.InputFileMode = mode;
    pdf.FONInfo = [this](TQXPDFFile&, int32_t, int32_t code, std::string_view) { errors.push_back(code); };
    pdf.BeginDoc(400, 400, 72);
    // With a host reading there is no document to fill, so the result is empty and callers look at
    // what their event has collected.
    if (pdf.ReadPDFMode != 0) return {};
    pdf.StartPage(400, 400);
    pdf.FillRect(0, 0, 400, 10, 0xFF0000);
    // Runs while the page is open, since forms can only be drawn on one.
    if (onPage) onPage();
    pdf.EndPage();
    pdf.EndDoc();
    TMemoryStream file;
    pdf.WriteToStream(file);
    return std::string(file.Bytes());
  }

  test::TestFolder folder;
  TQXPDFDevice pdf;
  std::function<void()> onPage;
  std::vector<int32_t> errors;
};

TEST_F(InputPages, TheModeSaysWhereTheyStand) {
  const struct {
    int32_t mode;
    // firstAt is the page on which the file's first page lands, with 0 for none; count is the
    // number of pages written, the document's own one included; counted is what the device
    // reports. Mode 1 gives 1, 3 and 2: two pages of the file, then the own page. Mode 4 puts the
    // own page in front, so the first moves to 2. Modes 2 and 3 count both pages without adding
    // them.
    int firstAt, count, counted;
  } cases[] = {{1, 1, 3, 2}, {4, 2, 3, 0}, {2, 0, 1, 2}, {3, 0, 1, 2}, {5, 0, 1, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.mode);
    std::string file = Write(TwoPages().bytes, c.mode);
    EXPECT_EQ(CheckPdf(file), "");
    EXPECT_EQ(pdf.FInputFilePageCount, c.counted);
    EXPECT_NE(test::PdfInfo(file).find("Pages:           " + std::to_string(c.count)), std::string::npos);
    EXPECT_EQ(file.find("nobody needs this"), std::string::npos);
    EXPECT_EQ(file.find("JavaScript"), std::string::npos);
    if (c.firstAt == 0) continue;
    EXPECT_NE(PdfText(file, c.firstAt).find("first"), std::string::npos);
    EXPECT_NE(PdfText(file, c.firstAt + 1).find("second"), std::string::npos);
    test::RenderedPage turned = test::RenderPdf(file, c.firstAt);
    // The quarter turn makes 200 x 100 into 100 x 200 and brings the lower left corner to the
    // upper left. The red field of 20 x 10 points then covers x 0 to 10 and y 0 to 20, where 5, 10
    // lies inside.
    EXPECT_EQ(turned.width, 100);
    EXPECT_EQ(turned.height, 200);
    EXPECT_EQ(turned.At(5, 10), 0xFF0000u);
  }
  EXPECT_TRUE(errors.empty());
}

TEST_F(InputPages, FormsStandWhereTheyArePlaced) {
  onPage = [this] {
    // A width and height of 0 keep the form's own size, here 100 x 200 after the turn, so it
    // covers x 50 to 150 and y 100 to 300.
    pdf.DrawXForm(u"inpage1", 50, 100, 0, 0, 0);
    pdf.DrawXForm(u"inpage2", 200, 200, 200, 100, 0);
  };
  std::string file = Write(TwoPages().bytes, 3);
  EXPECT_EQ(CheckPdf(file), "");
  test::RenderedPage page = test::RenderPdf(file);
  EXPECT_EQ(page.At(55, 110), 0xFF0000u) << "the turned page has its corner on top";
  EXPECT_GT(page.Ink(60, 110, 150, 300), 0);
  // The second form ends at y 300 and its words stand 30 points above that, on a baseline at 270.
  // Ink is expected just above this line, and none is expected from 275 down.
  EXPECT_GT(page.Ink(225, 250, 300, 272), 0);
  EXPECT_EQ(page.Ink(200, 275, 400, 300), 0);
  EXPECT_NE(PdfText(file).find("second"), std::string::npos);
  // Each entry packs the size of a page as shown: width times 10000 plus height. The turned page
  // gives 100 * 10000 + 200 = 1000200, the other one 200 * 10000 + 100 = 2000100.
  EXPECT_EQ(pdf.FInputPDFList, (std::vector<int64_t>{100'0200, 200'0100}));
}

TEST_F(InputPages, FormsShowNothingThatTheFileCutsOff) {
  onPage = [this] { pdf.DrawXForm(u"inpage1", 0, 100, 0, 0, 0); };
  const struct {
    std::string_view cut;
    bool cornerShown;
    int otherX, otherY;
  } cases[] = {
      {"0 0 900 900", true, 55, 165}, {"130 60 900 900", false, 25, 165}, {"500 500 600 600", true, 55, 165}};
  for (const auto& c : cases) {
    MadePdf input = TwoPages();
    input.Object(4, "<</Type/Page/Parent 3 0 R/Contents 6 0 R/CropBox[" + std::string(c.cut) + "]>>");
    input.Stream(6, "1 0 0 rg 100 50 20 10 re f 150 80 20 10 re f");
    input.Finish();
    const std::string file = Write(input.bytes, 3);
    EXPECT_EQ(CheckPdf(file), "");
    const test::RenderedPage page = test::RenderPdf(file);
    EXPECT_EQ(page.At(5, 195) == 0xFF0000u, c.cornerShown) << c.cut;
    EXPECT_EQ(page.At(c.otherX, c.otherY), 0xFF0000u) << c.cut;
  }
}

// A form of 20 x 10 points, red on its left side.
TEST_F(InputPages, FormsShowWhatAnnotationsPrint) {
  onPage = [this] { pdf.DrawXForm(u"inpage1", 0, 0, 0, 0, 0); };
  const struct {
    std::string_view entries;
    bool isShown;
    int redX = 15, redY = 55;  // from the upper left corner of the page
  } cases[] = {
      {"/F 4/AP<</N 11 0 R>>", true},
      {"/F 4/AP<</N 12 0 R>>", true, 45, 75},  // turned to the left: its left side is below
      {"/F 4/AS/On/AP<</N<</On 11 0 R>>>>", true},
      {"/F 4/AS/Off/AP<</N<</On 11 0 R>>>>", false},
      {"/F 0/AP<</N 11 0 R>>", false},
      {"/F 6/AP<</N 11 0 R>>", false},
      {"/F 4/AP<</N 11 0 R>>/OC 13 0 R", false},
      {"/F 4/AP<</N 11 0 R>>/Rect[0 0 (]", false},
      {"/F 4/AP<</N 99 0 R>>", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.entries);
    MadePdf input = TwoPages();
    input.Object(1, "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[13 0 R]/D<</OFF[13 0 R]>>>>>>");
    input.Object(4, "<</Type/Page/Parent 3 0 R/Contents 6 0 R/Annots[10 0 R]>>");
    // The contents end with a matrix that flattens everything after it. Annotations appear only if
    // they are drawn outside the state the page leaves behind.
    input.Stream(6, "0 0 1 rg 290 50 10 10 re f 0 0 0 0 0 0 cm");
    input.Object(10, "<</Type/Annot/Subtype/Stamp/Rect[110 70 150 100]" + std::string(c.entries) + ">>");
    constexpr std::string_view kDrawing = "1 0 0 rg 0 0 10 10 re f 0 1 0 rg 10 0 10 10 re f";
    input.Stream(11, kDrawing, "/Type/XObject/Subtype/Form/BBox[0 0 20 10]");
    input.Stream(12, kDrawing, "/Type/XObject/Subtype/Form/BBox[0 0 20 10]/Matrix[0 1 -1 0 0 0]");
    input.Object(13, "<</Type/OCG/Name(A)>>");
    input.Finish();
    const std::string file = Write(input.bytes, 3);
    EXPECT_EQ(CheckPdf(file), "");
    const test::RenderedPage page = test::RenderPdf(file);
    EXPECT_EQ(page.At(195, 95), 0x0000FFu) << "the page itself";
    EXPECT_EQ(page.Ink(10, 50, 50, 80) > 0, c.isShown);
    EXPECT_EQ(page.At(c.redX, c.redY) == 0xFF0000u, c.isShown);
  }
}

TEST_F(InputPages, NotesMayHaveTheFontsOfTheirPage) {
  onPage = [this] { pdf.DrawXForm(u"inpage1", 0, 0, 0, 0, 0); };
  MadePdf input = TwoPages();
  input.Object(4, "<</Type/Page/Parent 3 0 R/Contents 6 0 R/Annots[10 0 R]>>");
  input.Object(10, "<</Type/Annot/Subtype/FreeText/F 4/Rect[110 70 210 100]/AP<</N 11 0 R>>>>");
  // The form has no resources of its own, so F1 can only be found in those of the page.
  input.Stream(11, Words("typed"), "/Type/XObject/Subtype/Form/BBox[0 0 100 90]");
  input.Finish();
  EXPECT_NE(PdfText(Write(input.bytes, 3)).find("typed"), std::string::npos);
  EXPECT_TRUE(errors.empty());
  // Without an appearance there is nothing to draw, even though the words are in the annotation.
  // One error tells of it; the list was empty until here, so the count needs no clearing.
  input.Object(10, "<</Type/Annot/Subtype/FreeText/F 4/Rect[110 70 210 100]/Contents(typed)>>");
  input.Finish();
  Write(input.bytes, 3);
  EXPECT_EQ(errors.size(), 1u);
}

TEST_F(InputPages, TheNewestTableHolds) {
  MadePdf changed = TwoPages();
  // Count says 1 but Kids lists two pages. The second is still expected below, so the list decides
  // and not the number.
  changed.Object(3, "<</Type/Pages/Count 1/Kids[4 0 R 5 0 R]/Parent 2 0 R>>");
  changed.Object(5, "<</Type/Page/Parent 3 0 R/Contents 11 0 R>>");
  changed.Stream(11, "1 0 0 1 100 50 cm " + Words("changed"));
  changed.Finish();
  // A file that lacks its last two bytes is still read, and by its newest table. A larger loss is
  // refused, as the test of unreadable files shows with 30 bytes.
  for (const size_t missing : {0, 2}) {  // bytes at the end
    std::string file = Write(changed.bytes.substr(0, changed.bytes.size() - missing), 1);
    EXPECT_EQ(CheckPdf(file), "");
    EXPECT_NE(PdfText(file, 2).find("changed"), std::string::npos);
    EXPECT_EQ(file.find("(sec"), std::string::npos);
  }
}

TEST_F(InputPages, AHostReadsTheContents) {
  pdf.ReadPDFMode = 1;
  std::vector<std::string> contents;
  int32_t stopAfter = 2;
  pdf.QXGlobalEvent = [&](void*, int32_t id, int32_t size, void* data) {
    if (id != 3) return;
    auto* record = static_cast<char*>(data);
    int32_t number = 0;
    float width = 0;
    const char* text = nullptr;
    // The fields are copied out byte by byte because the pointer at offset 44 is not aligned for 8
    // bytes and must not be read through a cast. The length of the text comes from the event's
    // size, not from an end mark.
    std::memcpy(&number, record + 4, 4);
    std::memcpy(&width, record + 28, 4);
    std::memcpy(&text, record + 44, 8);
    contents.emplace_back(text, static_cast<size_t>(size));
    EXPECT_EQ(number, std::ssize(contents));
    // The width is that of the page before its turn: the first page also gives 200, though it is
    // shown 100 wide.
    EXPECT_EQ(width, 200);
    // Setting this byte in the record asks the device to stop after the current page. In the
    // second run that leaves one page read and a page count of 1.
    if (number == stopAfter) record[8] = 1;
  };
  Write(TwoPages().bytes, 2);
  ASSERT_EQ(contents.size(), 2u);
  // A line break joins the two streams, and here it falls inside the string.
  EXPECT_NE(contents[1].find("(sec\nond)"), std::string::npos);
  stopAfter = 1;
  contents.clear();
  Write(TwoPages().bytes, 2);
  EXPECT_EQ(contents.size(), 1u);
  EXPECT_EQ(pdf.FInputFilePageCount, 1);
}

TEST_F(InputPages, AnnotationsDoNothingByThemselves) {
  constexpr std::string_view kActions = "/AA<</PO<</S/JavaScript/JS(planted)>>/PV 12 0 R>>";
  MadePdf file = TwoPages();
  const std::string link = "<</Subtype/Link/Rect[0 0 9 9]" + std::string(kActions) + "/Contents(kept)>>";
  file.Object(4,
              "<</Type/Page/Parent 3 0 R/Contents 6 0 R/Annots[" + link + " 11 0 R 15 0 R 16 0 R 19 0 R]>>");
  // The font is called AA, like the entry for automatic actions. It has to survive, so entries
  // cannot be dropped by their name alone without regard to where they stand.
  file.Object(5, "<</Type/Page/Parent 3 0 R/Contents 13 0 R/Resources<</Font<</AA 14 0 R>>>>>>");
  file.Object(11, link);
  file.Object(12, "<</S/Launch/F(planted)>>");
  file.Stream(13, "BT /AA 20 Tf 130 80 Td (named) Tj ET");
  file.Object(14, "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  // Actions hide in several places: directly in the page's list, in an object, in a 3D annotation
  // and the script of its data, in an annotation that is a stream, and in the parent of a form
  // field.
  file.Object(15, "<</Subtype/3D/Rect[0 0 9 9]/3DA<</A/PO>>/3DD 17 0 R>>");
  file.Stream(16, "", "/Subtype/Link/Rect[0 0 9 9]" + std::string(kActions));
  file.Stream(17, "", "/Type/3D/Subtype/U3D/OnInstantiate 18 0 R");
  file.Stream(18, "planted");
  file.Object(19, "<</Subtype/Widget/Rect[0 0 9 9]/Parent 20 0 R>>");
  file.Object(20, "<</FT/Tx/T(total)/Kids[19 0 R]" + std::string(kActions) + ">>");
  file.Finish();
  const std::string written = Write(file.bytes, 1);
  EXPECT_EQ(CheckPdf(written), "");
  EXPECT_EQ(written.find("planted"), std::string::npos);
  EXPECT_EQ(written.find("/3DA"), std::string::npos);
  // The link stands in the page's list once directly and once as an object. Both must keep their
  // other entries, so the text has to be found twice.
  const size_t first = written.find("(kept)");
  EXPECT_NE(first, std::string::npos);
  EXPECT_NE(written.find("(kept)", first + 1), std::string::npos);
  EXPECT_NE(PdfText(written, 2).find("named"), std::string::npos);
}

TEST_F(InputPages, NothingIsShownOnPaperAlone) {
  MadePdf file = TwoPages();
  file.Object(4,
              "<</Type/Page/Parent 3 0 R/Contents 6 0 R/Resources<</XObject<</A 11 0 R/B 12 0 R/C 13 0 R/D "
              "14 0 R>>>>>>");
  // Each object holds something that only a printer or an outside file would bring to light. Its
  // marker must vanish, while the plain drawing in form 14 has to stay.
  file.Stream(11, "(planted) show", "/Type/XObject/Subtype/PS");
  file.Stream(12, "(planted) show", "/Type/XObject/Subtype/Form/Subtype2/PS/BBox[0 0 9 9]");
  file.Stream(
      13, "",
      "/Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8/F(planted)");
  file.Stream(
      14, "0 0 9 9 re f",
      "/Type/XObject/Subtype/Form/BBox[0 0 9 9]/Ref<</F(planted)/Page 0>>/OPI 15 0 R/Alternates 15 0 R");
  file.Object(15, "<</F(planted)>>");
  file.Finish();
  const std::string written = Write(file.bytes, 1);
  EXPECT_EQ(CheckPdf(written), "");
  EXPECT_EQ(written.find("planted"), written.npos);
  EXPECT_NE(written.find("0 0 9 9 re f"), written.npos);
}

TEST(InputDictionaries, TheLastOfSeveralEntriesCounts) {
  const InputValue value = InputScanner("<</D 4/A 1/B 2/A 3>>").Value();
  const InputDictionary dictionary(value);
  // The keys are out of order and A comes twice. The missing ones lie before, between and behind
  // those present, so a search that runs off either end would show. A missing key gives an empty
  // text.
  const std::pair<std::string, std::string> cases[] = {{"A", "3"}, {"B", "2"}, {"D", "4"},
                                                       {"", ""},   {"C", ""},  {"E", ""}};
  for (const auto& [key, found] : cases) {
    EXPECT_EQ(dictionary.Find(key).text, found) << key;
    EXPECT_EQ(EntryOf(value, key).text, found) << key;
  }
}

TEST(InputActions, StrayWordsDoNotHideThem) {
  // Each stray word breaks the pairing of keys and values just before the actions. These must
  // still be found and cut out, with everything else kept to the letter.
  for (const std::string stray : {"", "null", "}", " 7 ", "(x)", " 5 0 R"})
    EXPECT_EQ(TextWithoutActions("[<</Rect[0 0 9 9]" + stray + "/AA<</PO 5 0 R>>/F 4>>]"),
              "[<</Rect[0 0 9 9]" + stray + "/F 4>>]");
  // Where actions sit in a place that makes no sense of the dictionary, an error is raised instead
  // of a text that still contains them.
  EXPECT_THROW(TextWithoutActions("[<</Rect[0 0 9 9][/AA<</PO 5 0 R>>]>>]"), Error);
}

TEST_F(InputPages, SignaturesStayBehind) {
  MadePdf file = TwoPages();
  file.Object(4, "<</Type/Page/Parent 3 0 R/Contents 6 0 R/Annots[11 0 R]>>");
  file.Object(11, "<</Subtype/Widget/FT/Sig/T(signed)/Rect[0 0 9 9]/V 12 0 R>>");
  // A signature covers byte ranges of the file it was made in, which mean nothing in a new
  // document. The field is kept and its value dropped.
  file.Object(12, "<</Filter/Adobe.PPKLite/ByteRange[0 10 20 30]/Contents<00>/Name(Ingrid)>>");
  file.Finish();
  const std::string written = Write(file.bytes, 1);
  EXPECT_EQ(CheckPdf(written), "");
  EXPECT_NE(written.find("(signed)"), written.npos);
  EXPECT_EQ(written.find("(Ingrid)"), written.npos);
}

TEST_F(InputPages, NumbersWithoutAnObjectMeanNoneOfTheNewDocument) {
  for (const int mode : {1, 3}) {
    MadePdf file = TwoPages();
    // The page's resources become an object of their own, behind the last one of the file.
    file.Object(4,
                "<</Type/Page/Parent 3 0 R/Contents 6 0 R/Group 13 0 R/Resources<</XObject<</X 11 0 R/Y 12 0 "
                "R>>>>>>");
    // The last object of this file is 11, so 12, 13 and 14 do not exist. Left as they are, these
    // numbers could meet objects that the new document adds from 12 on, so they have to become
    // null.
    file.Stream(11, "",
                "/Type/XObject/Subtype/Form/BBox[0 0 1 1]/Metadata 12 0 R/Lost[12 0 R 13 0 R 14 7 R]");
    file.Finish();
    const std::string written = Write(file.bytes, mode);
    EXPECT_EQ(CheckPdf(written), "");
    EXPECT_NE(written.find("/Lost [null null null]"), written.npos) << mode;
    EXPECT_NE(written.find("/Metadata null"), written.npos) << mode;
    EXPECT_NE(written.find("/Y null"), written.npos) << mode;
  }
}

TEST_F(InputPages, LinksToNamesLeadToTheirPlaces) {
  MadePdf file = TwoPages();
  file.Object(1, "<</Type/Catalog/Pages 2 0 R/Dests<</c1[5 0 R/XYZ 1 2 0]>>/Names<</Dests 12 0 R>>>>");
  file.Object(
      4,
      "<</Type/Page/Parent 3 0 R/Contents 6 0 R/Annots[<</Subtype/Link/Rect[0 0 9 9]/Dest/c1>> 11 0 R "
      "<</Subtype/Link/Rect[0 9 9 18]/A<</S/GoToR/F(other.pdf)/D(b(2))>>>>]>>");
  file.Object(11, "<</Subtype/Link/Rect[0 0 9 9]/A<</D(b\\050\\62\\))/S/GoTo>>>>");
  // The tree of names lists itself as its first child. The search must get past that and still
  // reach node 13.
  file.Object(12, "<</Kids[12 0 R 13 0 R]>>");
  // The same name is spelt in hexadecimal here, with escapes in the link of object 11 and plainly
  // in the link to another file. Names must be compared by their decoded bytes. Its place is also
  // wrapped in a dictionary, from which the array is taken.
  file.Object(13, "<</Names[(a)[4 0 R/Fit]<622832 29>14 0 R]>>");
  file.Object(14, "<</D[5 0 R/XYZ 3 4 0]>>");
  file.Finish();
  const std::string written = Write(file.bytes, 1);
  EXPECT_EQ(CheckPdf(written), "");
  EXPECT_NE(written.find("/Dest[5 0 R/XYZ 1 2 0]"), written.npos) << written;
  EXPECT_NE(written.find("/D[5 0 R/XYZ 3 4 0]/S/GoTo"), written.npos);
  EXPECT_NE(written.find("/D(b(2))"), written.npos) << "it names a place in another file";
}

TEST_F(InputPages, LayersThatAreOffStayHidden) {
  onPage = [this] {
    // Not all of the modes make forms, so the name is looked up first.
    if (pdf.FindXForm(u"inpage1")) pdf.DrawXForm(u"inpage1", 0, 0, 0, 0, 0);
  };
  const struct {
    std::string_view off;
    int number;
    TQXPDFAMode archive;
  } cases[] = {{"/OFF[11 0 R]", 11, vexaaOff},
               {"/BaseState/OFF/ON[12 0 R]", 11, vexaaOff},
               {"/ON[11 0 R 12 0 R]", 14, vexaaLevel3B}};
  for (const auto& [off, number, archive] : cases) {
    pdf.FPDFAMode = archive;
    MadePdf file = TwoPages();
    file.Object(1, "<</Type/Catalog/Pages 2 0 R/OCProperties 13 0 R>>");
    file.Object(4, "<</Type/Page/Parent 3 0 R/Contents 6 0 R/Resources<<" + std::string(kFont) +
                       "/Properties<</A " + std::to_string(number) + " 0 R/B 12 0 R>>>>>>");
    file.Stream(6,
                "1 0 0 1 100 50 cm /OC/A BDC " + Words("hidden") + "EMC /OC/B BDC " + Words("shown") + "EMC");
    file.Object(11, "<</Type/OCG/Name(A)>>");
    file.Object(12, "<</Type/OCG/Name(B)>>");
    file.Object(13, "<</OCGs[11 0 R 12 0 R]/D<<" + std::string(off) + ">>>>");
    file.Object(14, "<</Type/OCMD/OCGs[11 0 R]/P/AllOff>>");
    file.Finish();
    for (const int32_t mode : {1, 2, 3, 4}) {
      const std::string written = Write(file.bytes, mode);
      EXPECT_EQ(CheckPdf(written), "");
      // Mode 4 puts the file's page second. In modes 2 and 3 the words are on the document's own
      // page, drawn there as a form.
      const std::string text = PdfText(written, mode == 4 ? 2 : 1);
      EXPECT_NE(text.find("shown"), text.npos) << mode << off;
      EXPECT_EQ(text.find("hidden"), text.npos) << mode << off;
    }
  }
}

// Words behind a scanned picture need no font of their own.
TEST_F(InputPages, AnArchiveTellsOfFontsThatAreMissing) {
  for (const char* mode : {"0", "3"}) {
    MadePdf file;
    file.Object(1, "<</Type/Catalog/Pages 2 0 R>>");
    file.Object(2, "<</Type/Pages/Count 1/Kids[3 0 R]>>");
    file.Object(
        3,
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>");
    // The first Tr stands between q and Q and is undone before any words are shown, so it must not
    // count. Mode 0 fills the letters and needs the font; mode 3 draws nothing visible.
    file.Stream(4, "q 0 Tr Q " + std::string(mode) + " Tr " + Words("found"));
    file.Object(5, "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    file.Finish();
    pdf.FPDFAMode = vexaaLevelB;
    errors.clear();
    Write(file.bytes, 1);
    EXPECT_EQ(std::ranges::count(errors, int32_t{qxeText}), *mode == '0') << mode;
  }
}

TEST_F(InputPages, APageMayStandInSeveralPlaces) {
  MadePdf file = TwoPages();
  // Each repetition is a page of its own in the result: the first page of the file is expected at
  // 1, 3 and 4.
  file.Object(3, "<</Type/Pages/Count 4/Kids[4 0 R 5 0 R 4 0 R 4 0 R]/Parent 2 0 R>>");
  file.Finish();
  const std::string written = Write(file.bytes, 1);
  EXPECT_EQ(CheckPdf(written), "");
  for (const int page : {1, 3, 4}) EXPECT_NE(PdfText(written, page).find("first"), std::string::npos) << page;
}

TEST_F(InputPages, APageMayRepeatItsContentsButNotWithoutEnd) {
  pdf.ReadPDFMode = 1;
  int32_t read = 0;
  pdf.QXGlobalEvent = [&](void*, int32_t id, int32_t size, void*) {
    if (id == 3) read = size;
  };
  ZCompressor packed;
  // A million spaces pack into a small stream, so the input stays small while its unpacked
  // contents become huge.
  packed.Add(std::string(1'000'000, ' '));
  const std::string drawing = packed.Finish();
  for (const int times : {10, 280}) {
    MadePdf file;
    std::string parts;
    for (int i = 0; i < times; ++i) parts += "4 0 R ";
    file.Object(1, "<</Type/Catalog/Pages 2 0 R>>");
    file.Object(2, "<</Type/Pages/Count 1/Kids[3 0 R]>>");
    file.Object(3, "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents[" + parts + "]>>");
    file.Stream(4, drawing, "/Filter/FlateDecode");
    file.Finish();
    read = 0;
    errors.clear();
    Write(file.bytes, 2);
    // Ten parts give 10 * (1000000 + 1) bytes, the one being the line break after each part. With
    // 280 parts the total would pass 280 million, which is refused: an error is reported and the
    // event never gets the contents.
    EXPECT_EQ(read, times == 10 ? 10'000'010 : 0);
    EXPECT_EQ(errors.empty(), times == 10);
  }
}

TEST_F(InputPages, FormsShareWhatTheirPagesShare) {
  onPage = [this] {
    for (int i = 1; i <= 4; ++i)
      pdf.DrawXForm(u"inpage" + std::u16string(1, static_cast<char16_t>(u'0' + i)), 0, (i - 1) * 100, 0, 0,
                    0);
  };
  for (const std::string_view contents : {"6 0 R", "[6 0 R 7 0 R]"}) {
    MadePdf input;
    input.Object(1, "<</Type/Catalog/Pages 2 0 R>>");
    input.Object(2, "<</Type/Pages/Count 4/Kids[3 0 R 4 0 R 5 0 R 8 0 R]/MediaBox[0 0 200 100]>>");
    const std::string page = "<</Type/Page/Parent 2 0 R/Contents " + std::string(contents);
    input.Object(3, page + ">>");
    input.Object(4, page + "/Rotate 180>>");
    // The first annotation is listed twice and must do no harm that way.
    input.Object(5, page + "/Resources<</Font<<>>/Mark(own)>>/Annots[9 0 R 9 0 R 10 0 R]>>");
    input.Object(8, page + "/CropBox[0 0 100 100]>>");
    input.Stream(6, "1 0 0 rg 0 0 20 10 re f %" + std::string(5000, 'x'));
    input.Stream(7, "0 0 1 rg 180 90 20 10 re f");
    input.Object(9, "<</Subtype/Stamp/F 4/Rect[100 50 110 60]/AP<</N 11 0 R>>>>");
    input.Object(10, "<</Subtype/Stamp/F 4/Rect[120 50 130 60]/AP<</N 12 0 R>>>>");
    for (const int form : {11, 12})
      input.Stream(form, "0 1 0 rg 0 0 9 9 re f", "/Subtype/Form/BBox[0 0 9 9]");
    input.Finish();
    errors.clear();
    const std::string file = Write(input.bytes, 3);
    EXPECT_EQ(CheckPdf(file), "");
    EXPECT_TRUE(errors.empty());
    const auto count = [&](std::string_view text) {
      int found = 0;
      for (size_t at = file.find(text); at != file.npos; at = file.find(text, at + 1)) ++found;
      return found;
    };
    EXPECT_EQ(count("/Mark(own)"), 1);
    // Other resources or another box make another form.
    EXPECT_EQ(count(std::string(5000, 'x')), contents == "6 0 R" ? 3 : 0);
    const test::RenderedPage shown = test::RenderPdf(file);
    EXPECT_EQ(shown.At(5, 95), 0xFF0000u);
    // Half a turn brings the lower left corner to the upper right, and the page starts at y 100,
    // so red covers x 180 to 200 and y 100 to 110.
    EXPECT_EQ(shown.At(195, 105), 0xFF0000u) << "the second page is turned";
    EXPECT_EQ(shown.At(5, 295), 0xFF0000u);
    EXPECT_EQ(shown.At(105, 245), 0x00FF00u);
    EXPECT_EQ(shown.At(125, 245), 0x00FF00u);
    EXPECT_EQ(shown.At(5, 395), 0xFF0000u);
  }
}

TEST_F(InputPages, WhatCannotBeReadIsReported) {
  auto with = [](auto change, std::string_view trailer = "/Root 1 0 R") {
    MadePdf file = TwoPages();
    change(file);
    file.Finish(trailer);
    return file.bytes;
  };
  std::string whole = TwoPages().bytes;
  std::string stream = whole;
  // The end of the file now leads to an object where a plain table was.
  stream.replace(stream.find("xref\n"), 5, "20 0 obj<</Type/XRef>>");
  const std::string changed = with([](MadePdf& file) { file.Object(10, "(changed)"); });
  std::string early = whole;
  // Both names have the same length, so no offset moves. The table's entry for object 6 now finds
  // an object that calls itself 7.
  early.replace(early.find("6 0 obj"), 7, "7 0 obj");
  // Two pages, the second in a string of the first, and a table in a string of the trailer around it.
  const std::string filling(whole.size() * 4, 'x');
  std::string pages;
  {
    MadePdf file = TwoPages();
    const size_t outer = file.bytes.size();
    file.Object(
        4, "<</Type/Page/Parent 3 0 R/Contents 6 0 R/X(\n5 0 obj\n<</Type/Page/Y(" + filling + ")>>\n)>>");
    file.Free(5);
    file.Finish();
    pages = file.bytes;
    const std::string inner = std::to_string(pages.find("5 0 obj", outer));
    const size_t entry = pages.rfind("5 1\n0000000000 00001 f");
    // The entry for the freed object 5 is made to point into the string of object 4. Old and new
    // text are both 22 characters long, which keeps the offsets behind them right.
    pages.replace(entry, 22, "5 1\n" + std::string(10 - inner.size(), '0') + inner + " 00000 n");
  }
  std::string tables =
      with([](MadePdf&) {}, "/Root 1 0 R/X(\nxref\n0 0\ntrailer<</Y(" + filling + ")>>)/Prev 0000000000");
  const std::string inner = std::to_string(tables.find("xref\n0 0"));
  // The offset is only known once the file is made, so ten zeros hold its place. It is written
  // over the last of them: a number of five digits replaces the last five zeros, and the length
  // stays the same.
  tables.replace(tables.find("/Prev 0000000000") + 16 - inner.size(), inner.size(), inner);
  const std::pair<const char*, std::string> cases[] = {
      {"nothing", ""},
      {"pages inside each other", pages},
      {"tables inside each other", tables},
      {"no PDF", "Once upon a time"},
      {"cut off", whole.substr(0, whole.size() - 30)},
      {"its last change cut off", changed.substr(0, changed.size() - 30)},
      {"a table in a stream", stream},
      {"another object in its place", early},
      {"encrypted", with([](MadePdf&) {}, "/Root 1 0 R/Encrypt<</Filter/Standard>>")},
      {"no pages", with([](MadePdf& file) { file.Object(2, "null"); })},
      {"a missing page", with([](MadePdf& file) { file.Free(5); })},
      {"contents that only a stream lists",
       with([](MadePdf& file) { file.Free(6); }, "/Root 1 0 R/XRefStm 9")},
      {"a tree that leads back to itself",
       with([](MadePdf& file) { file.Object(3, "<</Kids[2 0 R 3 0 R]>>"); })},
      {"an open bracket", with([](MadePdf& file) { file.Object(9, "<</Font<<"); })},
      {"damaged contents", with([](MadePdf& file) { file.Stream(6, "rubbish", "/Filter/FlateDecode"); })},
      {"a length that leads to itself",
       with([](MadePdf& file) { file.Object(6, "<</Length 6 0 R>>stream\n"); })},
  };
  for (const auto& [name, file] : cases)
    for (int32_t mode : {1, 3}) {
      errors.clear();
      std::string written = Write(file, mode);
      // A file that cannot be read gives exactly one error, whatever is wrong with it. The
      // document goes on and contains just its own page.
      EXPECT_EQ(errors, std::vector<int32_t>{qxeImportFile}) << name;
      EXPECT_TRUE(pdf.FInputFailed) << name;
      EXPECT_EQ(CheckPdf(written), "") << name;
      EXPECT_NE(test::PdfInfo(written).find("Pages:           1"), std::string::npos) << name;
    }

  errors.clear();
  // This comes after the loop so that none of the cases above runs with it. The file is sound, but
  // its pages are not taken into a document that is to be encrypted.
  pdf.Permission.Add(qxpEcryptionEnabled);
  EXPECT_EQ(CheckPdf(Write(whole, 1)), "");
  EXPECT_EQ(errors, std::vector<int32_t>{qxeImportFile}) << "readers would decipher what is not enciphered";
}

}  // namespace
}  // namespace vexa
