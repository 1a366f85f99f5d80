// Handlers of the events that come from the middle of a layout, a painting, a load or a save.
#include <filesystem>

#include "convert/commands.h"
#include "host/memo/editor_methods.h"
#include "support/documents.h"
#include "support/hosts.h"
#include "support/pdf_readers.h"
#include "support/text_methods.h"
#include "vexa/host.h"

namespace vexa {
namespace {

constexpr std::string_view kTextWithEvents =
    R"({\header h\chpgn\par}a {\b b}\chpgn{\footnote n}\par\trowd\cellx900\cellx1800\intbl x\chpgn\cell y\cell\row)"
    R"(\pard c\page d{\pict\dibitmap0\picw1\pich1\picwgoal200\pichgoal200 )"
    R"(28000000010000000100000001001800000000000400000000000000000000000000000000000000ff000000}e\par f)";

struct MeddlingHost : EventHandler {
  MeddlingHost() { SetEvents(environment, *this); }
  ~MeddlingHost() override { VEXA_Finalize(environment); }

  TQXDllRichText& Inner() const { return ExistingEngine(*VEXA_FindEnvironment(environment))->RichText(); }

  // Raises every one of the events.
  void Work() {
    editor.Clear(0, 0);
    Ask(editor, &IQXEditor::LoadFromString, Wide(RtfFile(kTextWithEvents)), 0, Wide("RTF"));
    Ask(editor, &IQXEditor::LoadFromString,
        Wide("<html><link rel=stylesheet href=a.css><p>g<p>h<img src=a.png>i<p>j"), -1, Wide("HTML"));
    Ask(creator, &IQXPdfCreator::Print);
    for (const char* format : {"RTF", "HTML"}) Ask(editor, &IQXEditor::SaveToString, 0, Wide(format));
  }

  void Meddle(HostEvent event) {
    if (meddling || !onEvent) return;
    const Restored busy(meddling, true);
    onEvent(event);
  }
  void OnLoadExtString(int32_t, std::u16string_view, std::u16string_view, IStream*, WordBool&) override {
    Meddle(HostEvent::LoadExtString);
  }
  void OnLoadExtImage(int32_t, std::u16string_view, std::u16string_view, IQXTextObj*, WordBool&) override {
    Meddle(HostEvent::LoadExtImage);
  }
  void OnBeforeSaveImage(int32_t, IQXTextWriter*, IQXTextObj*, WordBool&) override {
    Meddle(HostEvent::BeforeSaveImage);
  }
  void OnInitializePar(int32_t, IQXParInterface*) override { Meddle(HostEvent::InitializePar); }
  void OnGetSpecialText(int32_t, int32_t, int32_t, int32_t&) override { Meddle(HostEvent::GetSpecialText); }
  void OnMeasurePage(int32_t, int32_t, IQXMeasurePageParam*) override { Meddle(HostEvent::MeasurePage); }
  void OnTextObjectGetText(int32_t, int32_t, IQXTextObj*) override { Meddle(HostEvent::TextObjectGetText); }
  void OnCreateNewCell(int32_t, int32_t, IQXParInterface*, IQXAttrInterface*, int32_t,
                       WordBool& abort) override {
    abort = ToWordBool(true);
  }

  const int32_t environment = VEXA_Initialize();
  IQXEditor& editor = *GetEditor(environment);
  IQXPdfCreator& creator = *GetPdfCreator(environment);
  std::function<void(HostEvent)> onEvent;
  bool meddling = false;
};

TEST(BusyEvents, RefuseEditsOfWhatWasNotGiven) {
  MeddlingHost quiet, host;
  quiet.Work();
  std::set<HostEvent> seen;
  host.onEvent = [&](HostEvent event) {
    seen.insert(event);
    Ask(host.editor, &IQXEditor::Get_TextCursor)->InputText(Wide("typed\r"));
    host.editor.Set_Text(Wide("replaced"));
    Ask(host.editor, &IQXEditor::Get_ActiveText)->Clear();
    VEXA_ExecCommand(host.environment, VEXA_CMD_CLEAR, 0, nullptr, 0);
    EXPECT_FALSE(Ask(host.creator, &IQXPdfCreator::Print));
    if (event != HostEvent::InitializePar) Ask(host.editor, &IQXEditor::Get_CurrPar)->SetText(Wide("set"), 0);
  };
  host.Work();
  EXPECT_EQ(seen.size(), 7u);
  EXPECT_EQ(BodyOf(host.Inner()), BodyOf(quiet.Inner()));
}

TEST(BusyEvents, QuestionsAreAnsweredAndRefusalsAreErrors) {
  MeddlingHost host;
  const auto pageWidth = [&] {
    return VEXA_ExecCommand(host.environment, VEXA_CMD_PAGE_WIDTH, -1, nullptr, 0);
  };
  const int width = pageWidth();
  ASSERT_GT(width, 0);
  int asked = 0;
  host.onEvent = [&](HostEvent event) {
    if (event != HostEvent::MeasurePage) return;
    ++asked;
    IQXTextCursor& cursor = *Ask(host.editor, &IQXEditor::Get_TextCursor);
    EXPECT_NE(Ask(cursor, &IQXTextCursor::InputSection, IQXTextCursor::kSectionCurrent), nullptr);
    EXPECT_EQ(Ask(cursor, &IQXTextCursor::InputSection, IQXTextCursor::kSectionNewPage), nullptr);
    VEXA_ExecCommand(host.environment, VEXA_CMD_PAGE_WIDTH, width / 2, nullptr, 0);
    EXPECT_EQ(pageWidth(), width);
    EXPECT_EQ(Ask(host.editor, &IQXEditor::LoadStyleSheet, Wide("a.css")), -1);
    EXPECT_EQ(Ask(host.editor, &IQXEditor::SetXMLSchema, Wide("on"), 0), -2);
    EXPECT_EQ(Ask(host.editor, &IQXEditor::GetPageAsBitmap, 0, Wide("a.png"), 0, 0, kPageFilePng), -1);
  };
  host.editor.ReformatAll(-1, 0);
  EXPECT_GT(asked, 0);
}

TEST(BusyEvents, TheParagraphThatIsGivenCanBeChanged) {
  MeddlingHost host;
  host.editor.Set_Text(Wide("old"));
  host.onEvent = [&](HostEvent event) {
    if (event == HostEvent::InitializePar) MemoInterfaces::Of(host.Inner()).eventPar.SetText(Wide("new"), 0);
  };
  host.editor.ReformatAll(-1, 0);
  EXPECT_EQ(host.Inner().BodyText()->AsWidestring(u"|"), u"new");
}

TEST(BusyEvents, CannotEndThePageTheDocumentOrTheEnvironment) {
  const test::TestFolder folder;
  const std::string file = folder.Path("busy.pdf");
  const std::function<void(int32_t)> endings[] = {
      VEXA_StartPage,
      VEXA_EndPage,
      VEXA_EndDoc,
      VEXA_Finalize,
      [](int32_t) { VEXA_FinalizeAll(); },
      [](int32_t environment) { EXPECT_EQ(VEXA_BeginDoc(environment, u"", VEXA_TO_MEMORY), 0); }};
  for (const auto& end : endings) {
    MeddlingHost host;
    host.creator.Set_PDFFile(Wide(file));
    host.onEvent = [&](HostEvent) { end(host.environment); };
    host.Work();
    ASSERT_TRUE(VEXA_FindEnvironment(host.environment));
    EXPECT_NE(test::PdfText(test::ReadFile(file)).find('j'), std::string::npos);
    std::filesystem::remove(file);
  }
}

void AddBlockMethods(RandomCalls& calls, std::function<IQXDataBlock*()> object) {
  using Listed = IQXDataBlock;
  calls.Add(object, {HOST_METHOD(Clear), HOST_METHOD(Set_ReadOnly), HOST_METHOD(Set_Kind),
                     HOST_METHOD(Set_Range), HOST_METHOD(Set_Name), HOST_METHOD(Set_SectionID),
                     HOST_METHOD(Set_WorkOnText), HOST_METHOD(Set_Text), HOST_METHOD(Delete),
                     HOST_METHOD(AppendParagraph), HOST_METHOD(SelectFirstPar)});
}

void MeddleAtRandom(const std::string& folder) {
  std::filesystem::current_path(folder);
  for (const int seed : RandomCalls::Seeds(6)) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    MeddlingHost host;
    RandomCalls calls(seed);
    MemoInterfaces& objects = MemoInterfaces::Of(host.Inner());
    AddEditorMethods(calls, objects, host.creator);
    AddCursorMethods(calls, [&] { return &objects.textCursor; });
    AddParagraphMethods(calls, [&] { return calls.Below(2) ? &objects.currPar : &objects.eventPar; });
    AddTextObjectMethods(calls, [&] { return calls.Below(2) ? &objects.currObj : &objects.eventObj; });
    AddBlockMethods(calls,
                    [&] { return Ask(host.editor, &IQXEditor::BlockFind, calls.Below(4), 0, nullptr, 0); });
    calls.sparing.insert("GetPageAsBitmap");
    calls.readsResult = {"GetXY"};
    int left = 400;  // calls may bring further events
    host.onEvent = [&](HostEvent) {
      if (left-- > 0) calls.Run(1 + seed % 8);
    };
    host.Work();
    EXPECT_EQ(CheckDocument(*host.Inner().RTFData()), "");
  }
}

TEST(BusyEvents, SurviveAnyCall) {
  const test::TestFolder folder;
  if (std::getenv("SEEDS")) return MeddleAtRandom(folder.Path(""));  // where failures are printed
  EXPECT_EXIT((MeddleAtRandom(folder.Path("")), std::exit(HasFailure())), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace vexa
