// PDF/A as a validator sees it, and texts in faces that lack their letters.
#include <cstring>

#include "host_fixture.h"
#include "vexa/signing.h"

namespace vexa::test {
namespace {

// Builds whole documents through the C API and judges the finished file from outside. The tests
// set properties such as the PDF/A mode before the document opens, then draw text, watermarks,
// fields or thumbnails and take the bytes from End(). Those bytes go to an archive checker, a text
// extractor, a renderer or a plain byte search, while errors told to the host are counted
// separately.
TEST_F(DrawingApi, AnArchiveWithEverythingPassesPreflight) {
  VEXA_SetIProp(pdf, VEXA_I_PDFA, VEXA_PDFA_1B);
  // The comma expression fills nine bytes and then yields 9 as the signature's length. The signer
  // is set without a document handle, so it has to be taken back by hand once the file is
  // finished.
  vexa_SetSigner(
      [](void*, const void*, int64_t, void* signature, int32_t) { return std::memset(signature, 7, 9), 9; },
      nullptr);
  ASSERT_EQ(VEXA_BeginDoc(pdf, u"memory", VEXA_TO_MEMORY), 1);
  VEXA_StartWatermark(pdf, u"draft");
  VEXA_TextOut(pdf, 20, 200, u"Draft");
  VEXA_EndWatermark(pdf);
  VEXA_StartPage(pdf);
  VEXA_DrawWatermark(pdf, u"draft", 0);
  VEXA_TextOut(pdf, 20, 20, u"Latin Ελληνικά Привет zażółć");
  for (int32_t kind : {0, 1}) {
    // Kind 0 spans heights 60 to 80 and kind 1 spans 90 to 110, so the two fields do not overlap.
    TVEXA_Field field{.X = 20, .Y = 60 + 30 * kind, .W = 100, .H = 20, .Kind = kind, .Value = u"filled"};
    VEXA_ExecCommand(pdf, VEXA_CMD_FIELD, 0, &field, 0);
  }
  vexa_DcCommand(VEXA_DC(pdf), VEXA_FIELD_SETTING, 0, 0, 0, 0, u"BUTTON=1");
  vexa_DcCommand(VEXA_DC(pdf), VEXA_FIELD, 20, 120, 120, 140, u"@send=Send");
#pragma pack(push, 1)
  struct {
    // Packing keeps the corners directly behind the head, without padding. CoordinateCount has to
    // match the four integers that follow.
    TVEXA_Annotation head{.Type = "/Subtype/Widget/FT/Sig", .Parameters = u"T=Buyer", .CoordinateCount = 4};
    int32_t corners[4] = {50, 150, 150, 180};
  } signature;
#pragma pack(pop)
  VEXA_ExecCommand(pdf, VEXA_CMD_SIGNATURE, 0, &signature, 0);
  VEXA_ExecCommand(pdf, VEXA_CMD_SIGNATURE_FIELD, 0, &signature, 0);
  // A face without a blank and a hyphen that keep words together.
  VEXA_SetTextDefaultAttr(pdf, u"Carlito", 12);
  VEXA_TextOut(pdf, 20, 200, u"5\u00A0\u20AC co\u00ADop");
  const std::string file = End();
  // Comes after End(), because the signer must still be in place while the document is being
  // finished.
  vexa_SetSigner(nullptr, nullptr);
  EXPECT_EQ(Errors(), std::vector<int32_t>());
  EXPECT_EQ(CheckArchive(file), "");
  EXPECT_NE(PdfText(file).find("Latin Ελληνικά Привет zażółć"), std::string::npos) << PdfText(file);
}

TEST_F(DrawingApi, WatermarksOfAnArchiveListOnlyWhatTheyPlace) {
  VEXA_SetIProp(pdf, VEXA_I_PDFA, VEXA_PDFA_1B);
  VEXA_BeginDoc(pdf, u"memory", VEXA_TO_MEMORY);
  VEXA_StartWatermarkEx(pdf, u"seal", 400, 300);
  VEXA_SetBrushAttr(pdf, VEXA_BRUSH_SOLID, 0x0000FF);
  VEXA_Rectangle(pdf, 0, 0, 100, 100);
  VEXA_EndWatermark(pdf);
  constexpr size_t kCount = 1000, kBytesOfEach = 1000;
  std::u16string name;
  for (size_t i = 0; i < kCount; ++i) {
    // The second letter runs from 0x4E00 to 0x51E7, which gives each watermark its own name. After
    // the loop the variable still holds the last one, and that is the only one drawn on the page.
    name = {u'a', static_cast<char16_t>(0x4E00 + i)};
    VEXA_StartWatermarkEx(pdf, name.c_str(), 400, 300);
    VEXA_DrawWatermark(pdf, u"seal", 0);
    VEXA_EndWatermark(pdf);
  }
  VEXA_StartPageEx(pdf, 400, 300, 0);
  VEXA_DrawWatermark(pdf, name.c_str(), 0);
  const std::string file = End();
  EXPECT_EQ(CheckArchive(file), "");
  // The limit is 1000 times 1000 bytes. If each watermark listed all earlier ones, the lists would
  // grow with the square of the count: 499,500 entries for a thousand watermarks.
  EXPECT_LT(file.size(), kCount * kBytesOfEach);
  // The square reaches the page through two levels, the last watermark and the seal inside it. Ink
  // here shows that the short lists still name what is needed.
  EXPECT_EQ(RenderPdf(file).Ink(5, 5, 70, 70), 1);
}

TEST_F(DrawingApi, PasswordsWithoutEffectAndWhatAnArchiveForbidsAreTold) {
  VEXA_SetSProp(pdf, VEXA_S_USER_PASSWORD, u"secret");
  TVEXA_Attachment attachment{.Name = u"order.xml", .Data = "<a/>", .Length = 4};
  // The first pair spells out its type so that the braced ones after it can take it over. Only 1B
  // expects a second error, and it is also the mode whose file must lack the attachment.
  for (const auto& [mode, errors] : {std::pair(VEXA_PDFA_OFF, 1u), {VEXA_PDFA_1B, 2u}, {VEXA_PDFA_3B, 1u}}) {
    told.clear();
    VEXA_SetIProp(pdf, VEXA_I_PDFA, mode);
    Begin();
    VEXA_ExecCommand(pdf, VEXA_CMD_ATTACHMENT, 0, &attachment, 0);
    EXPECT_EQ(End().find("/EmbeddedFile") != std::string::npos, mode != VEXA_PDFA_1B);
    EXPECT_EQ(Errors().size(), errors);
  }
  told.clear();
  Begin();
  // Set after Begin() on purpose: the mode has to be chosen before the document opens.
  VEXA_SetIProp(pdf, VEXA_I_PDFA, VEXA_PDFA_1B);
  EXPECT_EQ(Errors().size(), 2u) << "the password, and a mode that comes too late";
  End();
}

TEST_F(DrawingApi, BorrowedLettersStayWords) {
  for (int32_t cidFonts : {0, 1}) {
    VEXA_SetIProp(pdf, VEXA_I_CID_FONTS, cidFonts);
    Begin();
    VEXA_SetTextDefaultAttr(pdf, u"Caladea", 18);
    VEXA_TextOut(pdf, 20, 20, u"one Ελληνικά Привет two");
    VEXA_SetTextDefaultAttr(pdf, u"Arial", 18);
    // The accented letters stand inside words, so a change of face in mid-word must not leave a
    // gap in the extracted text.
    VEXA_TextOut(pdf, 20, 60, u"Tiếng Việt được");
    const std::string text = PdfText(End());
    EXPECT_NE(text.find("one Ελληνικά Привет two"), text.npos) << text;
    EXPECT_NE(text.find("Tiếng Việt được"), text.npos) << text;
  }
}

// A turned page is seen as readers show it.
TEST_F(DrawingApi, ThumbnailsShowThePageCanvas) {
  // Two pixels each, as red, green and blue. The colour 0x123456 keeps red in its lowest byte, so
  // its pixels read 56 34 12.
  constexpr std::string_view kBrush = "\x56\x34\x12\x56\x34\x12", kWhite = "\xFF\xFF\xFF\xFF\xFF\xFF";
  VEXA_SetIProp(pdf, VEXA_I_THUMBNAILS, 1);
  for (const bool halfTurn : {false, true}) {
    VEXA_BeginDoc(pdf, u"memory", VEXA_TO_MEMORY);
    VEXA_StartPageEx(pdf, 400, 300, halfTurn ? 180 : 0);
    VEXA_SetPenAttr(pdf, VEXA_PEN_SOLID, 0, 0x123456);
    VEXA_SetBrushAttr(pdf, VEXA_BRUSH_SOLID, 0x123456);
    // Covers the upper 150 of 300 units, which leaves the lower half white.
    VEXA_Rectangle(pdf, 0, 0, 400, 150);
    const std::string file = Plain(End());
    const size_t ink = file.find(kBrush), ground = file.find(kWhite);
    ASSERT_TRUE(ink != file.npos && ground != file.npos);
    // Rows are stored from the top. Upright, the brush colour comes first; after a half turn the
    // white half does.
    EXPECT_EQ(ink > ground, halfTurn);
  }
}

TEST_F(DrawingApi, DrawnTextLiesInParagraphs) {
  VEXA_SetIProp(pdf, VEXA_I_PDFA, VEXA_PDFA_1A);
  VEXA_BeginDoc(pdf, u"memory", VEXA_TO_MEMORY);
  VEXA_StartWatermark(pdf, u"head");
  VEXA_TextOut(pdf, 20, 5, u"Since 1987");
  VEXA_TextOut(pdf, 300, 5, u"14 Mill Lane");
  VEXA_EndWatermark(pdf);
  VEXA_StartPageEx(pdf, 400, 300, 0);
  VEXA_DrawWatermark(pdf, u"head", 0);
  VEXA_Rectangle(pdf, 10, 10, 50, 50);
  VEXA_TextOut(pdf, 20, 20, u"Total");
  // Same height and same distance as the pair in the watermark, yet expected as a text of its own,
  // while the watermark's two texts are expected joined.
  VEXA_TextOut(pdf, 300, 20, u"12.50");
  VEXA_EndPage(pdf);
  VEXA_StartPage(pdf);
  VEXA_TextOut(pdf, 20, 20, u"Thanks");
  const std::string file = End();
  EXPECT_EQ(CheckArchive(file), "");
  const std::string words = PdfInfo(file, "-struct-text");
  // The quotes belong to the search, so a paragraph that had run together as "Total 12.50" would
  // not match.
  for (const char* word : {"\"Since 1987 14 Mill Lane\"", "\"Total\"", "\"12.50\"", "\"Thanks\""})
    EXPECT_NE(words.find(word), std::string::npos) << words;
}

}  // namespace
}  // namespace vexa::test
