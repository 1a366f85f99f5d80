/*
 * Loads, saves, copies and pastes whole documents and checks what the editor holds afterwards, and
 * what is left on disk. Many tests are about failure: a reader, writer, stream or file system
 * refuses in the middle, and the text or the older file has to be unchanged. Temporary folders
 * keep the files of a test together, so counting their entries shows leftovers. Formats are given
 * by name, such as u"RTF" or u"ANSI", or left to be found from the file name or the content.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "platform/text/code_pages.h"
#include "support/editors.h"
#include "support/pdf_readers.h"
#include "wordproc/core/document/contents.h"
#include "wordproc/core/paragraph/look.h"

namespace vexa {
namespace {

using test::ReadFile;
using test::TestFolder;

// Counts the direct entries of the folder. A subfolder or a link counts as one, and what is inside
// a subfolder doesn't count.
size_t FilesIn(const TestFolder& folder) {
  return std::ranges::distance(std::filesystem::directory_iterator(folder.Path("")));
}

// The page width tells replacing from inserting. The empty editor takes over 7000, the text
// inserted at position 1 leaves it alone, and the last load clears first and so brings its own
// 9000.
TEST(EditorLoading, AnEmptyDocumentIsReplacedAndAnotherInsertedInto) {
  auto editor = TQXCustomRtfEdit::CreateDynamic();
  EXPECT_TRUE(editor->LoadFromBuffer(RtfFile(R"(\paperw7000 ad)")));
  editor->SetCPPosition(1);
  EXPECT_TRUE(editor->LoadFromBuffer(RtfFile(R"(\paperw9000 bc)")));
  EXPECT_EQ(BodyOf(*editor), "abcd");
  EXPECT_EQ(editor->Header()->PageWidth(), 7000);
  EXPECT_TRUE(editor->LoadFromBuffer(RtfFile(R"(\paperw9000 new)"), {}, true));
  EXPECT_EQ(BodyOf(*editor), "new");
  EXPECT_EQ(editor->Header()->PageWidth(), 9000);
}

TEST(EditorLoading, TypedTextLooksAsTheTextThatWasLoaded) {
  auto editor = TQXCustomRtfEdit::CreateDynamic();
  EXPECT_TRUE(editor->LoadFromBuffer(RtfFile(R"(\b a)"), {}, true));
  editor->InputString(u"b");
  // The cursor stands behind the typed b, so one position back is that character.
  EXPECT_TRUE(editor->FirstPar()->IsCharStyle(editor->CPPosInPar() - 1, {afsBold}));
}

// The first paragraph of the loaded text goes into the cell itself and the second becomes a child
// of the cell. The border has to stay with the cell and must not be copied to the child.
TEST(EditorLoading, TextGoesIntoACellAsIfItWereTyped) {
  for (const auto& [text, format] : {std::pair("a\nb", u"ANSI"), {"<p>a</p><p>b</p>", u"HTML"}}) {
    auto editor = EditorWith(R"(\trowd\clbrdrb\brdrs\cellx2000\intbl\cell\row)");
    TParagraph& cell = *editor->FirstPar()->GetCell(0, 0);
    editor->TextCursor()->SetPlace({&cell, 0});
    EXPECT_TRUE(editor->LoadFromBuffer(text, format));
    EXPECT_EQ(cell.Text(), u"a");
    ASSERT_EQ(cell.ChildrenCount(), 1);
    EXPECT_EQ(BorderFlagsOf(*cell.ChildPar()), 0);
    EXPECT_EQ(BorderFlagsOf(cell), kBottomBorderFlag);
  }
}

TEST(EditorLoading, OnlyAWholeDocumentTakesTheNameOfItsFile) {
  TestFolder folder;
  test::WriteFile(folder.Path("a.rtf"), RtfFile("a"));
  test::WriteFile(folder.Path("b.txt"), "b");
  const std::u16string a = FromUtf8(folder.Path("a.rtf")), b = FromUtf8(folder.Path("b.txt"));
  auto editor = EditorWith("old");
  EXPECT_TRUE(editor->LoadFromFile(a));
  editor->SetCPPosition(1);
  // With false the file is inserted at the cursor. The document is still the one from a.rtf, so
  // that name stays, or a later save could overwrite the text file with the whole document.
  EXPECT_TRUE(editor->LoadFromFile(b, false));
  EXPECT_EQ(BodyOf(*editor), "ab");
  EXPECT_EQ(editor->LastFileName(), a);
  // The file can't be opened, and that has to be noticed before the present text is cleared.
  EXPECT_THROW(editor->LoadFromFile(a + u".missing"), StreamError);
  EXPECT_EQ(BodyOf(*editor), "ab");
}

TEST(EditorLoading, TheNameOfAFileChoosesNoReaderForLaterTexts) {
  TestFolder folder;
  test::WriteFile(folder.Path("a.html"), "a &amp; b");
  auto editor = TQXCustomRtfEdit::CreateDynamic();
  EXPECT_TRUE(editor->LoadFromFile(FromUtf8(folder.Path("a.html"))));
  EXPECT_EQ(BodyOf(*editor), "a & b");
  // The file above was read as HTML because of its name. This text has no tags to be recognised
  // by, so "&amp;" must stay as it is; a remembered reader would turn it into "&".
  EXPECT_TRUE(editor->LoadFromBuffer("c &amp; d", u"AUTO", true));
  EXPECT_EQ(BodyOf(*editor), "c &amp; d");
}

TEST(EditorLoading, TheSelectionIsReplacedAndWhatCameIsSelected) {
  auto editor = EditorWith("one two three");
  // Selects "two". The loaded text takes its place, and its paragraph break counts as one "\r" in
  // the selected text.
  editor->SetSelPosLen(4, 3);
  TMemoryStream stream(RtfFile(R"(2\par zwei)"));
  EXPECT_TRUE(editor->LoadSelectionFromStream(stream, u"AUTO", true));
  EXPECT_EQ(BodyOf(*editor), "one 2|zwei three");
  EXPECT_EQ(editor->SelText(), u"2\rzwei");
  editor->SetSelText(u"δύο");
  EXPECT_EQ(BodyOf(*editor), "one δύο three");
  EXPECT_EQ(editor->SelText(), u"δύο");
}

TEST(EditorLoading, NothingIsDeletedForATextThatNoReaderKnows) {
  // Declared before the editor, so that it is destroyed after the editor that refers to it.
  TQuorileBasicEnviroment withoutReaders;
  auto editor = TQXCustomRtfEdit::CreateDynamic();
  editor->Memo()->SetEnvironment(&withoutReaders);
  editor->InputString(u"kept");
  // With everything selected, an insertion would also delete the old text, so both ways of loading
  // could lose it.
  editor->SelectAll();
  EXPECT_THROW(editor->LoadFromString("new", {}, false), Error);
  EXPECT_THROW(editor->LoadFromString("new", {}, true), Error);
  EXPECT_EQ(BodyOf(*editor), "kept");
}

TEST(EditorLoading, NothingIsDeletedForATextThatItsReaderRefuses) {
  auto editor = EditorWith("kept");
  editor->SelectAll();
  for (const bool withClear : {false, true}) {
    // Begins with the signature of a ZIP file, as a DOCX does, and then breaks off. The reader is
    // found and fails only while reading, later than in the test above.
    EXPECT_THROW(editor->LoadFromString("PK\3\4 cut off", u"DOCX", withClear), Error);
    EXPECT_EQ(BodyOf(*editor), "kept");
  }
  TMemoryStream package;
  ASSERT_TRUE(EditorWith("new")->SaveToStream(package, u"DOCX"));
  // A sound package loads afterwards, without a format name, so the failed attempts have left the
  // editor usable.
  EXPECT_TRUE(editor->LoadFromBuffer(package.Bytes(), {}, true));
  EXPECT_EQ(BodyOf(*editor), "new");
}

TEST(EditorLoading, NothingIsDeletedForAStreamThatFailsHalfWay) {
  // Hands out the document in pieces of at most 500 bytes and fails once the position has reached
  // the limit. With the limit at 1000, large reads get 500 bytes twice, and the third call throws,
  // halfway through a document of more than 2000 bytes.
  struct Failing : TStream {
    TMemoryStream bytes{RtfFile(std::string(2000, 'x'))};
    int64_t sound = 1000;
    int64_t Read(void* buffer, int64_t count) override {
      if (bytes.Position() >= sound) throw StreamError("gone");
      return bytes.Read(buffer, std::min<int64_t>(count, 500));
    }
    int64_t Write(const void*, int64_t) override { return 0; }
    int64_t Seek(int64_t offset, SeekOrigin origin) override { return bytes.Seek(offset, origin); }
  } stream;
  auto editor = EditorWith("kept");
  editor->SelectAll();
  EXPECT_THROW(editor->LoadSelectionFromStream(stream), StreamError);
  // The failed attempt left the position at the limit, so without going back the next load would
  // fail at its first read and not halfway.
  stream.SetPosition(0);
  EXPECT_THROW(editor->LoadFromStream(stream, {}, true), StreamError);
  EXPECT_EQ(BodyOf(*editor), "kept");

  // Moves the limit behind the end of the document. The short pieces remain, so the load also
  // shows that a read which returns less than asked for isn't taken as the end.
  stream.sound = 9000;
  stream.SetPosition(0);
  EXPECT_TRUE(editor->LoadFromStream(stream, {}, true));
  EXPECT_EQ(BodyOf(*editor), std::string(2000, 'x'));
  EXPECT_EQ(stream.Position(), stream.Size());
}

TEST(EditorSaving, AFileIsReplacedWithOrWithoutBackup) {
  TestFolder folder;
  const std::string path = folder.Path("letter.txt");
  test::WriteFile(path, "old");
  // An older backup with the number 1. The first save must leave it alone and add nothing, hence
  // the two files.
  test::WriteFile(path + ".~1~", "older");
  auto editor = EditorWith("first");
  EXPECT_TRUE(editor->SaveToFile(FromUtf8(path)));
  EXPECT_EQ(ReadFile(path), "first");
  EXPECT_EQ(FilesIn(folder), 2u);
  EXPECT_EQ(editor->LastFileName(), FromUtf8(path));

  editor->SetEditOptionsEx2({qxSaveToFileCreatesBackupfile});
  editor->SetSelPosLen(0, 3);
  // The second argument saves just the selection, the first three characters. The backup gets the
  // number 2 because 1 is taken, and holds the full text of the save before.
  EXPECT_TRUE(editor->SaveToFile(FromUtf8(path), true));
  EXPECT_EQ(ReadFile(path), "fir");
  EXPECT_EQ(ReadFile(path + ".~2~"), "first");
}

TEST(EditorSaving, AnOlderFileKeepsItsLinkAndItsRights) {
  namespace fs = std::filesystem;
  TestFolder folder;
  const std::string path = folder.Path("private.txt");
  test::WriteFile(path, "old");
  fs::permissions(path, fs::perms(0600));
  // The target is relative to the folder of the link. Saving through the link must write to
  // private.txt; putting a new file in the place of the link would leave the old text there.
  fs::create_symlink("private.txt", folder.Path("link.txt"));
  EXPECT_TRUE(EditorWith("new")->SaveToFile(FromUtf8(folder.Path("link.txt"))));
  EXPECT_EQ(ReadFile(path), "new");
  EXPECT_EQ(fs::status(path).permissions(), fs::perms(0600));
}

TEST(EditorSaving, AFailureLeavesTheOlderFileAndNoNewOne) {
  TestFolder folder;
  const std::string path = folder.Path("letter.txt");
  test::WriteFile(path, "old");

  TQuorileBasicEnviroment withoutWriters;
  auto editor = TQXCustomRtfEdit::CreateDynamic();
  editor->Memo()->SetEnvironment(&withoutWriters);
  EXPECT_THROW(editor->SaveToFile(FromUtf8(path)), EQXNoWriterClassFound);
  // For a new name the failure must also leave no empty file behind, which the count at the end
  // checks.
  EXPECT_THROW(editor->SaveToFile(FromUtf8(folder.Path("new.txt"))), EQXNoWriterClassFound);

  editor = EditorWith("new");
  // On Linux this device accepts being opened and fails each write for lack of space. The format
  // is named because the path has no extension to choose one by.
  EXPECT_THROW(editor->SaveToFile(u"/dev/full", false, u"ANSI"), StreamError);
  editor->RTFData()->BeforeSaveToStream = [](auto&&...) { throw Error("stop"); };
  EXPECT_THROW(editor->SaveToFile(FromUtf8(path)), Error);
  // The throwing handler from above is still set. That the result is false and not an exception
  // shows that this question is asked before any writing begins.
  editor->BeforeOverwriteFile = [](auto, auto, auto, bool& abort) { abort = true; };
  EXPECT_FALSE(editor->SaveToFile(FromUtf8(path)));

  EXPECT_EQ(ReadFile(path), "old");
  EXPECT_EQ(FilesIn(folder), 1u);
  EXPECT_EQ(editor->LastFileName(), u"");
}

TEST(EditorSaving, AFullDiskIsReportedWithTheNameOfTheFile) {
  TestFolder folder;
  const auto editor = EditorWith(std::string(5000, 'x'));
  // The limit on file size holds for the whole process, so the old value is kept and put back
  // before the checks. Only the soft limit is lowered, because a lowered hard limit could not be
  // raised again without privileges.
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  const rlimit small{1000, before.rlim_max};
  // Exceeding the limit raises SIGXFSZ, which ends the process by default. Ignored, it lets the
  // write fail with an error that the editor can report.
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  std::string report;
  try {
    editor->SaveToFile(FromUtf8(folder.Path("letter.rtf")));
  } catch (const StreamError& error) {
    report = error.what();
  }
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, handler);
  EXPECT_TRUE(report.starts_with("Cannot create file \"" + folder.Path("letter.rtf") + '"')) << report;
  // The part that was written, up to 1000 bytes, must be gone as well.
  EXPECT_EQ(FilesIn(folder), 0u);
}

TEST(EditorSaving, PicturesStandOnlyBesideTheirPage) {
  TestFolder folder;
  // A folder with the name of the page, so that the page can't be written. The pictures belong to
  // the page and must then not be left behind; the one entry counted is this folder.
  std::filesystem::create_directory(folder.Path("taken.html"));
  auto editor = TQXCustomRtfEdit::CreateDynamic();
  ASSERT_TRUE(editor->LoadFromBuffer(
      RtfFile(R"({\pict\wbitmap0\picw2\pich1\wbmbitspixel24\wbmwidthbytes6 7b7d5c000000})")));
  EXPECT_THROW(editor->SaveToFile(FromUtf8(folder.Path("taken.html"))), Error);
  EXPECT_EQ(FilesIn(folder), 1u);
  EXPECT_TRUE(editor->SaveToFile(FromUtf8(folder.Path("page.html"))));
  // The folder from above, the page, and one more entry for its picture.
  EXPECT_EQ(FilesIn(folder), 3u);
}

TEST(EditorStrings, UnicodeComesBackWhole) {
  auto editor = TQXCustomRtfEdit::CreateDynamic();
  for (const char16_t* format : {u"UNICODE", u"UNI"}) {
    EXPECT_TRUE(editor->LoadFromString(std::u16string_view(u"Grün"), format));
    EXPECT_EQ(editor->SaveToString(format), u"Grün");
    editor->SetTextLoadFormat(format);
    editor->SetTextSaveFormat(format);
    editor->SetAsString(u"Łódź €");
    EXPECT_EQ(editor->AsString(), u"Łódź €");
    EXPECT_EQ(editor->GetUNICODE(), u"Łódź €");
  }
  // This way goes through a code page: Ł and ź are not in it and become "?", while ó and € come
  // through.
  EXPECT_EQ(editor->Text(), u"?ód? €");
  editor->SetText(u"é€");
  EXPECT_EQ(BodyOf(*editor), "é€");
}

// The characters stand in the wide text as they are, even in RTF, where they would normally be
// escaped. Turning the text into bytes for a reader must therefore not lose those outside the code
// page. Each pair is loaded both directly and through the AsString setting.
TEST(EditorStrings, WideTextsOfEveryFormatKeepTheirCharacters) {
  const std::pair<const char16_t*, const char16_t*> cases[] = {{u"AUTO", u"Łódź €"},
                                                               {u"ANSI", u"Łódź €"},
                                                               {u"RTF", u"{\\rtf1 Łódź €}"},
                                                               {u"HTML", u"<p>Łódź €</p>"},
                                                               {u"AUTO", u"<html><p>Łódź €</p></html>"}};
  for (const auto& [format, text] : cases) {
    auto editor = TQXCustomRtfEdit::CreateDynamic();
    EXPECT_TRUE(editor->LoadFromString(std::u16string_view(text), format));
    EXPECT_EQ(BodyOf(*editor), "Łódź €") << ToUtf8(text);
    editor->SetTextLoadFormat(format);
    editor->SetAsString(text);
    EXPECT_EQ(BodyOf(*editor), "Łódź €") << ToUtf8(text);
  }
}

TEST(EditorStrings, AnotherEditorTakesTheWholeDocument) {
  auto source = EditorWith(R"(\paperw7000{\header top}{\b one}\par two)");
  auto editor = EditorWith("old");
  // Takes the body, the header text and the page width together, and what the editor held before
  // is gone.
  editor->Assign(source.get());
  EXPECT_EQ(BodyOf(*editor), "one|two");
  EXPECT_EQ(PrintBlock(*editor->HeaderText(qxraOnAllPages)), "top");
  EXPECT_EQ(editor->Header()->PageWidth(), 7000);
}

TEST(EditorStrings, CopiesOfADocumentKeepItsLists) {
  // Numbers are worked out by the layout, so it is updated before they are read. "lost" stands for
  // a missing paragraph and lets the comparison fail with a readable text.
  const auto number = [](TQXCustomRtfEdit& editor) {
    editor.UpdateLayout();
    const TParagraph* item = editor.FindParWithText(u"second");
    return item ? ToUtf8(item->GetNumberText().text) : "lost";
  };
  auto source = EditorWith({}), editor = EditorWith("old");
  source->LoadFromString(std::string_view("<html><ol type=I><li>first<li>second</ol></html>"));
  const std::string expected = number(*source);
  // Makes sure that there is a Roman number to lose; otherwise two equally wrong results would
  // compare as equal.
  ASSERT_TRUE(expected.starts_with("II")) << expected;
  editor->Assign(source.get());
  EXPECT_EQ(number(*editor), expected);
  // Stores the document as RTF, empties the editor and reads it back. Update has to come before
  // Clear, as there would be nothing left to store.
  source->RTFText().Update();
  source->Clear();
  source->RTFText().Apply();
  EXPECT_EQ(number(*source), expected);
}

TEST(EditorStyles, TheSearchGoesRoundTheEnd) {
  auto editor = EditorWith(R"({\stylesheet{\s1 Quote;}}{\s1\b a\par}\pard b\par{\s1 c\par}\pard d)");
  // The search starts behind the present paragraph. From a it finds c first, and from c it passes
  // the end and comes back to a.
  for (const std::u16string_view expected : {u"c", u"a"}) {
    EXPECT_TRUE(editor->ParStyleCPMoveTo(u"Quote"));
    EXPECT_EQ(editor->TextCursor()->Selection().start.par->Text(), expected);
  }
  EXPECT_FALSE(editor->ParStyleCPMoveTo(u"None"));
  // Counts the paragraphs of the style, a and c. The bold that was set directly on a goes, so that
  // the style alone decides its look.
  EXPECT_EQ(editor->ParStyleNormalizePar(u"Quote"), 2);
  EXPECT_FALSE(editor->FirstPar()->IsCharStyle(0, {afsBold}));
}

TEST(EditorPasting, TheModeSaysWhatRemains) {
  // The modes keep less and less: the standard one keeps bookmark and bold, the simplified one
  // drops the bookmark, and as text the bold goes too. As an input string even the paragraph break
  // becomes a space.
  struct Case {
    TQXPasteTextMode mode;
    std::string_view text;
    bool bold;
  };
  for (const Case& each : {Case{qxPasteStandard, "a<m>b</m>|c", true}, Case{qxPasteSimplified, "ab|c", true},
                           Case{qxPasteAsText, "ab|c", false}, Case{qxPasteAsInputString, "ab c", false}}) {
    auto editor = EditorWith("");
    // Called before the paste with the mode by reference, so the case can put in its own.
    editor->InternalBeforePasteText = [&](auto&, auto&, bool, auto&, TQXPasteTextMode& mode) {
      mode = each.mode;
    };
    TMemoryStream stream(RtfFile(R"(\b a{\*\bkmkstart m}b{\*\bkmkend m}\par c)"));
    // Stands in for a clipboard: the stream is read first, and the event then hands the loaded
    // data to the same method that inserts clipboard data.
    editor->Memo()->LoadFromStream(stream, u"RTF",
                                   {.insertText = true, .afterLoadEvent = [&](auto&&... arguments) {
                                      editor->InsertClipboardData(arguments...);
                                    }});
    EXPECT_EQ(BodyOf(*editor), each.text);
    EXPECT_EQ(editor->FirstPar()->IsCharStyle(0, {afsBold}), each.bold) << each.text;
  }
}

}  // namespace
}  // namespace vexa
