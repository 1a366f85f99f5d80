// Commands and properties.
#include "host_fixture.h"
#include "pdf/api/command_entry.h"
#include "pdf/objects/signature.h"

namespace vexa::test {
namespace {

// Drives the command entry point and the property setters, and checks both the returned numbers
// and what ends up in the document. Commands take a document handle, a number and an untyped data
// pointer whose meaning depends on the command; some also write back through it. Results are read
// from the return value, the finished file, the open catalog or the calls a fake text control has
// recorded.
TEST_F(DrawingApi, AHookAnswersFirst) {
  EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_VERSION, 0, nullptr, 0), 500);
  // An answer of 0 passes the command on to the usual handling, so the real document still reports
  // 500. Handle 0 gets 1000 + 1 = 1001 from the hook itself.
  VEXA_CommandHook = [](int32_t environment, int32_t command, intptr_t, void*, int32_t) -> intptr_t {
    return environment == 0 ? command + 1 : 0;
  };
  EXPECT_EQ(VEXA_ExecCommand(0, 1000, 0, nullptr, 0), 1001);
  EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_VERSION, 0, nullptr, 0), 500);
  // The hook is global and would otherwise answer in later tests too.
  VEXA_CommandHook = nullptr;
}

TEST_F(DrawingApi, TheResultInMemoryIsReadInParts) {
  Begin();
  std::string file = End(), part(10, '\0');
  // Asks for 5 bytes into a buffer of 10; the zeros left behind prove that no more was written.
  EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_RESULT, 5, part.data(), 0), 5);
  EXPECT_EQ(part, std::string("%PDF-") + std::string(5, '\0'));
  auto size = static_cast<intptr_t>(file.size());
  // Size 0 asks for the whole result, so the buffer must be large enough. The earlier read of 5
  // bytes does not shorten it.
  EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_RESULT, 0, file.data(), 0), size);
  EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_RESULT_CLEAR, 0, nullptr, 0), size);
  EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_RESULT_SIZE, 0, nullptr, 0), 0);
}

TEST_F(DrawingApi, ScriptsAttachmentsAndOutlinesByCommand) {
  Begin();
  // Name and script are split at the first equals sign, so the one in 'a=b' stays in the script.
  // The event finds "hello" in spite of its capitals, and a text without an equals sign is refused
  // with -1.
  char script[] = "hello=app.alert('a=b')", event[] = "openaction=HELLO", nothing[] = "nothing";
  EXPECT_GT(VEXA_ExecCommand(pdf, VEXA_CMD_SCRIPT, 0, script, 0), 0);
  EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_SCRIPT_EVENT, 0, event, 0), -1);
  EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_SCRIPT, 0, nothing, 0), -1);

  TVEXA_Attachment attachment = {};
  attachment.Name = u"order.xml";
  attachment.MimeType = u"text/xml";
  attachment.Data = "<order/>";
  attachment.Length = 8;
  VEXA_ExecCommand(pdf, VEXA_CMD_ATTACHMENT, 0, &attachment, 0);

  TVEXA_OutlineEntry entry = {};
  // Seven letters and the closing zero.
  std::copy_n("Chapter", 8, entry.Title);
  auto first = static_cast<int32_t>(VEXA_ExecCommand(pdf, VEXA_CMD_OUTLINE, 0, &entry, 0));
  entry.LevelMode = 4;
  entry.Level = first;
  entry.Flags = 2;
  entry.WideTitle = u"Section";
  EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_OUTLINE, 0, &entry, 0), first + 1);
  // The command writes into the caller's entry: LevelMode went in as 4 and comes back as 6.
  EXPECT_EQ(entry.LevelMode, 6);

  TestFolder folder;
  WriteFile(folder.Path("a.pdf"), End());
  EXPECT_EQ(RunCommand("qpdf --show-attachment=order.xml " + folder.Path("a.pdf")).output, "<order/>");
  std::string plain = Plain(ReadFile(folder.Path("a.pdf")));
  EXPECT_NE(plain.find("app.alert\\('a=b'\\)"), std::string::npos);
  EXPECT_NE(plain.find("/OpenAction"), std::string::npos);
  // Title still holds "Chapter" from the first call, so finding this text shows that the wide
  // title was used for the second.
  EXPECT_NE(plain.find("<feff00530065006300740069006f006e>"), std::string::npos);  // "Section"
}

TEST_F(DrawingApi, TheCodePageOfOutlineTitlesHoldsUntilADocumentChangesItsOwn) {
  const auto title = [this](int32_t inDocument) {
    Begin();
    if (inDocument) VEXA_SetIProp(pdf, VEXA_I_OUTLINE_CODE_PAGE, inDocument);
    TVEXA_OutlineEntry entry = {};
    // These two bytes are one letter, U+00E9, in UTF-8 but two letters in code page 1252. The
    // title in the file therefore tells which code page was in force.
    std::copy_n("\xC3\xA9", 3, entry.Title);
    VEXA_ExecCommand(pdf, VEXA_CMD_OUTLINE, 0, &entry, 0);
    const std::string plain = Plain(End());
    return plain.find("/Title <feff00e9>") != plain.npos ? 65001 : 1252;
  };
  EXPECT_EQ(title(0), 1252);
  EXPECT_EQ(title(65001), 65001);
  EXPECT_EQ(title(0), 1252);
  // Set between documents, the value becomes the default for those that follow. Set after Begin(),
  // as the helper does, it ends with that document, so the last call sees 65001 again.
  VEXA_SetIProp(pdf, VEXA_I_OUTLINE_CODE_PAGE, 65001);
  EXPECT_EQ(title(0), 65001);
  EXPECT_EQ(title(1252), 1252);
  EXPECT_EQ(title(0), 65001);
}

// Without a signer none of it gets into the file.
TEST_F(DrawingApi, SignaturesNameTheSignerOfTheHost) {
  char wanted = 0;
  VEXA_BeginDoc(pdf, u"memory", VEXA_TO_MEMORY);
  const auto& signatures = VEXA_FindEnvironment(pdf)->env->OpenCatalog().FDocMDP;
  EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_SIGNATURE, 0, &wanted, 0), 1);
  // Joining both texts checks in one step that name and reason are empty.
  EXPECT_EQ(signatures.back()->name + signatures.back()->Reason, u"");
  VEXA_SetSProp(pdf, VEXA_S_SIGNER, u"Ann Miller");
  VEXA_SetSProp(pdf, VEXA_S_SIGNATURE_REASON, u"Approved");
  // The properties are read when the command runs, so the host must set them before it.
  EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_SIGNATURE, 0, &wanted, 0), 1);
  EXPECT_EQ(signatures.back()->name, u"Ann Miller");
  EXPECT_EQ(signatures.back()->Reason, u"Approved");
}

// A control that prints so many characters a column.
struct Control {
  int32_t length, column;
  std::vector<std::pair<int32_t, int32_t>> calls;  // left edge, first character
};
// The editor keeps the control's address, so the control must outlive it, and later changes to the
// control show through.
VEXA_RichEdit Editor(Control& control) {
  return {&control, [](void* context) { return static_cast<Control*>(context)->length; },
          [](void* context, intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom,
             int32_t first) {
            auto& own = *static_cast<Control*>(context);
            EXPECT_EQ(vexa_DcFillRect(dc, left, top, right, bottom, 0x0000FF), 1);
            own.calls.emplace_back(left, first);
            // Returns the first character not yet printed: 20, 40 and then 50 for a text of 50
            // with 20 a column.
            return std::min(first + own.column, own.length);
          }};
}

TEST_F(DrawingApi, TextControlsFillColumnsAndPages) {
  Control control{50, 20, {}};
  VEXA_RichEdit editor = Editor(control);
  VEXA_BeginDoc(pdf, u"memory", VEXA_TO_MEMORY);
  VEXA_ExecCommand(pdf, VEXA_CMD_RICH_EDIT_COLUMNS, 2, nullptr, 0);
  // The page is 8 by 10 inches, or 576 by 720 points, with margins of one inch.
  VEXA_RichEditPrint(pdf, &editor, 20.32, 25.4, 2.54, 2.54, 2.54, 2.54, 1);  // centimetres
  const std::string file = End();
  const std::string info = PdfInfo(file);
  // Left edges are in twips, 1440 to the inch, so the columns start at 72 and 360 points. The
  // third call is back at the first column, on page two.
  EXPECT_EQ(control.calls, (std::vector<std::pair<int32_t, int32_t>>{{1440, 0}, {7200, 20}, {1440, 40}}));
  EXPECT_NE(info.find("576 x 720 pts"), std::string::npos) << info;
  EXPECT_NE(info.find("Pages:           2"), std::string::npos) << info;
  const RenderedPage page = RenderPdf(file);
  // The areas stay two points inside the edges of the columns and of the gap between them, from
  // 216 to 360.
  EXPECT_EQ(page.Ink(74, 74, 214, 646), 1);
  EXPECT_EQ(page.Ink(218, 74, 358, 646), 0);
  EXPECT_EQ(page.Ink(362, 74, 502, 646), 1);
  EXPECT_TRUE(Errors().empty());

  control = {50, 0, {}};  // nothing fits
  VEXA_BeginDoc(pdf, u"memory", VEXA_TO_MEMORY);
  VEXA_RichEditPrint(pdf, &editor, 1, 1, 0, 0, 0, 0, 0);
  End();
  // With no characters taken, the answer equals the start. Printing must stop after that one call
  // and tell an error instead of adding pages for ever.
  EXPECT_EQ(control.calls.size(), 1U);
  EXPECT_EQ(Errors(), std::vector{VEXA_ERROR_TEXT});
}

}  // namespace
}  // namespace vexa::test
