#include "platform/files/files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <filesystem>

#include "platform/files/new_files.h"
#include "platform/files/relative_path.h"
#include "platform/runtime/error.h"
#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"

namespace vexa {
namespace {

TEST(Files, PartsOfANameKeepTheirLetters) {
  struct Case {
    const char16_t *path, *folder, *name, *extension;
  };
  const Case cases[] = {
      {u"C:\\Work\\a.b\\Letter.Rtf", u"C:\\Work\\a.b", u"Letter.Rtf", u".Rtf"},
      {u"a.b/plain", u"a.b", u"plain", u""},
      {u"/top.txt", u"/", u"top.txt", u".txt"},
      {u"a.tar.gz", u"", u"a.tar.gz", u".gz"},
      {u"folder/", u"folder", u"", u""},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(FileFolder(c.path), c.folder);
    EXPECT_EQ(FileNameOnly(c.path), c.name);
    EXPECT_EQ(FileExtension(c.path), c.extension);
  }
  EXPECT_EQ(JoinPath(u"a", u"b"), u"a/b");
  EXPECT_EQ(JoinPath(u"a\\", u"b"), u"a\\b");
  EXPECT_EQ(JoinPath(u"", u"b"), u"b");
  EXPECT_EQ(NativePath(u"ä\\b/c"), "ä/b/c");
}

TEST(Files, RelativeNamesCountFromTheFolder) {
  const std::array<const char16_t*, 3> cases[] = {{u"out/pics/a.png", u"out", u"./pics/a.png"},
                                                  {u"pics/a.png", u"out", u"../pics/a.png"},
                                                  {u"/srv/out/a.png", u"/srv/out", u"./a.png"},
                                                  {u"/srv/a.png", u"/srv/out", u"/srv/a.png"},
                                                  {u"a.png", u"", u"a.png"}};
  for (const auto& [path, folder, relative] : cases) EXPECT_EQ(RelativePath(path, folder), relative);
}

TEST(Files, WhatTheSystemSays) {
  test::TestFolder folder;
  std::u16string base = FromUtf8(folder.Path("one\\two")), file = base + u"\\größe.txt";
  EXPECT_TRUE(MakeFolders(base));
  EXPECT_TRUE(MakeFolders(base));
  EXPECT_TRUE(FolderExists(base));
  EXPECT_FALSE(FileExists(base));
  EXPECT_FALSE(FileExists(file));
  EXPECT_EQ(FileModified(file), std::nullopt);
  EXPECT_THROW(ReadWholeFile(file), StreamError);

  std::string contents(100000, 'x');
  test::WriteFile(folder.Path("one/two/größe.txt"), contents);
  EXPECT_TRUE(FileExists(file));
  EXPECT_EQ(ReadWholeFile(file), contents);
  EXPECT_NEAR(*FileModified(file), Now(), 60.0 / 86400);
  EXPECT_TRUE(SameFile(file, base + u"/../two/größe.txt"));
  EXPECT_FALSE(SameFile(file, base));
  EXPECT_TRUE(SameFile(base + u"/none", base + u"/../two/none"));
  EXPECT_FALSE(SameFile(base + u"/none", base + u"/nothing"));
  EXPECT_FALSE(MakeFolders(file + u"/below"));

  const std::string pipe = folder.Path("one/pipe");
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  EXPECT_FALSE(RemoveFile(FromUtf8(pipe)));
  EXPECT_TRUE(std::filesystem::exists(pipe));

  EXPECT_TRUE(RemoveFile(file));
  EXPECT_FALSE(RemoveFile(file));
  EXPECT_FALSE(ReadWholeFile(u"/proc/self/status").empty());  // tells a size of 0
}

TEST(Files, NewFilesTakeTheirPlaceWhenTheyAreWhole) {
  namespace fs = std::filesystem;
  test::TestFolder folder;
  const auto name = [&](const char* file) { return FromUtf8(folder.Path(file)); };
  const auto count = [&] { return std::distance(fs::directory_iterator(folder.Path("")), {}); };
  test::WriteFile(folder.Path("a"), "old");
  fs::permissions(folder.Path("a"), fs::perms(0640));
  fs::create_symlink("a", folder.Path("link"));
  fs::create_symlink("b", folder.Path("leads to none"));
  {
    DraftFile first(name("link")), second(name("a")), third(name("leads to none")), never(name("a"));
    for (DraftFile* file : {&first, &second, &third, &never}) file->WriteText("begun");
    first.WriteText(" first");
    second.PutInPlace();
    EXPECT_EQ(ReadWholeFile(name("a")), "begun");
    first.PutInPlace();
    third.PutInPlace();
  }
  EXPECT_EQ(ReadWholeFile(name("a")), "begun first");
  EXPECT_EQ(ReadWholeFile(name("b")), "begun");
  EXPECT_TRUE(fs::is_symlink(folder.Path("link")) && fs::is_symlink(folder.Path("leads to none")));
  EXPECT_EQ(fs::status(folder.Path("a")).permissions(), fs::perms(0640));
  EXPECT_EQ(count(), 4);

  // A process that is killed leaves nothing behind, but on some file systems.
  {
    DraftFile unfinished(name("c"));
    unfinished.WriteText("begun");
    unfinished.Flush();
    const int unnamed = open(folder.Path("").c_str(), O_RDWR | O_TMPFILE, 0600);
    EXPECT_EQ(count(), unnamed < 0 ? 5 : 4);
    close(unnamed);

    const int watch = inotify_init();
    inotify_add_watch(watch, folder.Path("").c_str(), IN_CREATE | IN_MOVED_TO);
    unfinished.PutInPlace();
    alignas(inotify_event) char events[4096];
    ASSERT_GT(read(watch, events, sizeof events), 0);
    EXPECT_STREQ(reinterpret_cast<inotify_event*>(events)->name, "c");  // the first name that it ever has
    close(watch);
    fs::remove(folder.Path("c"));
  }

  // Who has opened a file reads what is written to it.
  TFileStream held(name("a"), FileMode::OpenWrite);
  for (const auto& entry : fs::directory_iterator("/proc/self/fd")) {
    std::error_code gone;
    if (fs::read_symlink(entry, gone) != fs::canonical(folder.Path("a"))) continue;
    DraftFile file(FromUtf8(entry.path().string()));
    file.WriteText("in place");
    file.PutInPlace();
  }
  std::string read(8, ' ');
  held.ReadBuffer(read.data(), 8);
  EXPECT_EQ(read, "in place");

  // A pipe that nobody reads from takes nothing.
  const auto ignored = std::signal(SIGPIPE, SIG_IGN);
  ASSERT_EQ(mkfifo(folder.Path("pipe").c_str(), 0600), 0);
  const int reader = open(folder.Path("pipe").c_str(), O_RDONLY | O_NONBLOCK);
  {
    DraftFile pipe(name("pipe"));
    close(reader);
    pipe.WriteText("lost");
    EXPECT_THROW(pipe.PutInPlace(), StreamError);
  }
  std::signal(SIGPIPE, ignored);
  fs::remove(folder.Path("pipe"));

  for (const char* wrong : {"", "none/a", "a/b"}) EXPECT_THROW(DraftFile{name(wrong)}, StreamError) << wrong;
  EXPECT_THROW(DraftFile{name(std::string(300, 'x').c_str())}, StreamError);
  EXPECT_EQ(count(), 4);
}

TEST(Files, TemporaryFilesArePrivate) {
  std::string path = NativePath(TemporaryFolder());
  struct stat status;
  ASSERT_EQ(stat(path.c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0700u);
}

TEST(Files, LibraryKnowsItsFolder) {
  EXPECT_EQ(NativePath(LibraryFolder()),
            std::filesystem::read_symlink("/proc/self/exe").parent_path().string());
}

}  // namespace
}  // namespace vexa
