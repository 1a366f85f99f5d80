#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "editor/environment.h"
#include "support/editors.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

TEST(ChangeGate, AReadOnlyEditorRefusesUnlessTheHandlerAllows) {
  auto editor = EditorWith("text");
  editor->SetReadonly(true);
  EXPECT_FALSE(editor->Changing());
  EXPECT_EQ(editor->InputSection({}), nullptr);
  EXPECT_FALSE(editor->Has(qxObjectDeletion));
  {
    const EditorUpdate update(*editor);
    EXPECT_TRUE(editor->Changing());
  }

  int asked = 0;
  editor->BeforeChange = [&](bool& allow) {
    ++asked;
    EXPECT_FALSE(allow);
    allow = editor->Changing();
  };
  EXPECT_TRUE(editor->Changing());
  EXPECT_EQ(asked, 1);

  editor->SetReadonly(false);
  EXPECT_TRUE(editor->Has(qxObjectDeletion));
  editor->BeforeChange = [](bool&) { throw Error("no"); };
  EXPECT_THROW(editor->Changing(), Error);
  editor->BeforeChange = [](bool& allow) { allow = false; };
  EXPECT_FALSE(editor->Changing());
}

TEST(ChangeGate, EveryChangeIsCountedAndTheFirstAnnounced) {
  auto editor = EditorWith("text");
  editor->SetModified(false);
  const int tick = editor->ModifiedTick();
  int changes = 0, announcements = 0;
  editor->OnChange = [&] { ++changes; };
  editor->OnDelayedUpdate = [&](int& code, int) { announcements += code == QXUPD_MODIFIED; };
  editor->ChangeApplied();
  editor->ChangeApplied();
  EXPECT_TRUE(editor->Modified());
  EXPECT_EQ(editor->ModifiedTick(), tick + 2);
  EXPECT_EQ(changes, 2);
  EXPECT_EQ(announcements, 1);
}

TEST(UpdateRequests, ADynamicEditorLaysOutOnceWhenAskedForPages) {
  auto editor = EditorWith(R"(one\page two)");
  int layouts = 0;
  editor->OnDelayedUpdate = [&](int& code, int) { layouts += code == QXUPD_PAGESREORDERED; };
  editor->DelayedReformat(false);
  EXPECT_TRUE(editor->RecordedUpdate(QXUPD_REFORMAT));
  EXPECT_EQ(layouts, 0);
  EXPECT_EQ(editor->PageCount(), 2);
  EXPECT_EQ(editor->PageCount(), 2);
  EXPECT_EQ(layouts, 1);

  editor->InputString(u"zero\f");
  EXPECT_EQ(editor->PageCount(), 3);

  editor->OnDelayedUpdate = [](int& code, int) { code = -1000; };
  editor->StartUpdate(QXUPD_REPAINT);
}

TEST(UpdateRequests, NothingIsLaidOutInsideABracket) {
  auto editor = EditorWith("one");
  ASSERT_EQ(editor->PageCount(), 1);
  {
    const EditorUpdate update(*editor);
    editor->InputString(u"\f");
    EXPECT_FALSE(editor->ReformatAll());
    EXPECT_EQ(editor->PageCount(), 1);
  }
  EXPECT_EQ(editor->PageCount(), 2);
}

TEST(UpdateRequests, AWindowGetsEachKindOnce) {
  TestWindow window;
  TQXCustomRtfEdit editor;
  editor.StartUpdate(QXUPD_REPAINT);
  EXPECT_FALSE(editor.PendingUpdate(QXUPD_REPAINT));

  editor.SetWindow(&window);
  window.HandleAllPosted();
  EXPECT_EQ(editor.PageCount(), 1);
  for (int i = 0; i < 3; ++i) {
    editor.InputString(u"a\f");
    editor.StartUpdate(QXUPD_SCROLLUP);
  }
  EXPECT_EQ(std::ranges::count(window.posted, std::pair<int, int>(QXUPD_REFORMAT, 0)), 1);
  EXPECT_EQ(std::ranges::count(window.posted, std::pair<int, int>(QXUPD_SCROLLUP, 0)), 3);
  EXPECT_EQ(editor.PageCount(), 1);
  window.HandleAllPosted();
  EXPECT_FALSE(editor.PendingUpdate(QXUPD_REFORMAT));
  EXPECT_EQ(editor.PageCount(), 4);
}

TEST(EditorDocument, StagedSettingsReachOnlyTheEditorsOwnDocument) {
  TQXCustomRtfEdit editor;
  editor.SetFormatOptionsEx2({qxfIgnoreHardPagebreaks});
  editor.Header()->SetPageWidth(5000);
  EXPECT_FALSE(editor.Memo()->HasData());
  EXPECT_EQ(editor.RTFData()->FormatOptionsEx2(), TQXFormatOptionsEx2{qxfIgnoreHardPagebreaks});
  EXPECT_EQ(editor.RTFData()->Header()->PageWidth(), 5000);

  const auto foreign = DocumentWithText(u"foreign");
  auto dynamic = TQXCustomRtfEdit::CreateDynamic();
  dynamic->SetFormatOptionsEx2({qxfIgnoreHardPagebreaks});
  dynamic->SetRTFData(foreign.get());
  EXPECT_FALSE(dynamic->FormatOptionsEx2().Has(qxfIgnoreHardPagebreaks));
}

TEST(EditorDocument, EitherMayDieFirst) {
  auto document = DocumentWithText(u"foreign");
  const auto ask = [&] { return document->RequestHTTPString(nullptr, {}, u"no such file.css"); };
  auto editor = EditorWith("own");
  editor->events.OnRequestHTTPString = [](auto&, auto*, auto, auto, std::string& text, bool& ok) {
    text = "from the editor";
    ok = true;
  };
  editor->SetRTFData(document.get());
  EXPECT_EQ(BodyOf(*editor), "foreign");
  EXPECT_EQ(editor->PageCount(), 1);
  EXPECT_EQ(ask(), "from the editor");
  editor.reset();
  EXPECT_EQ(ask(), "");

  editor = TQXCustomRtfEdit::CreateDynamic();
  editor->SetRTFData(document.get());
  document.reset();
  editor->InputString(u"new");
  EXPECT_EQ(BodyOf(*editor), "new");
}

TEST(EditorDocument, SentencesGetCapitals) {
  const std::pair<std::u16string_view, std::string_view> cases[] = {
      {u"hello. world ", "Hello. World "}, {u"Plan A. next ", "Plan A. next "}, {u"  hello ", "  hello "}};
  for (const auto& [typed, expected] : cases) {
    auto editor = TQXCustomRtfEdit::CreateDynamic();
    editor->SetEditOptionsEx({qxAutoCaptitalize});
    for (const char16_t c : typed) {
      editor->InputString({&c, 1});
      editor->UpdateLayout();
    }
    EXPECT_EQ(BodyOf(*editor), expected);
  }
}

TEST(EditorEnviroment, EachThreadMeasuresOnItsOwnCanvas) {
  TQuorileEnviroment& environment = EditorEnviroment();
  EXPECT_FALSE(environment.ReaderList().empty());
  TCanvas* mine = environment.GetScreenReference();
  EXPECT_EQ(mine->Context().DotsPerInch().x, 600);
  EXPECT_EQ(environment.GetPrinterReference(), mine);
  std::thread([&] { EXPECT_NE(environment.GetScreenReference(), mine); }).join();

  QXLayoutAtScreenResolution = true;
  EXPECT_EQ(environment.GetScreenReference()->Context().DotsPerInch().x, 8 * 96);
  QXLayoutAtScreenResolution = false;
}

}  // namespace
}  // namespace vexa
