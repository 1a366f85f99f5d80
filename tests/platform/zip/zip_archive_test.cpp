#include "platform/zip/zip_archive.h"

#include <gtest/gtest.h>

#include "platform/runtime/error.h"

namespace vexa {
namespace {

std::string ArchiveOf(std::string entry) {
  ZipWriter zip;
  zip.Add("dir/Entry.xml", entry);
  TMemoryStream out;
  zip.Finish(out);
  return std::string(out.Bytes());
}

std::string EntryOf(std::string_view archive, int times = 1) {
  TMemoryStream in(archive), out;
  ZipReader zip(in);
  for (int i = 0; i < times; ++i) {
    out.Clear();
    zip.Extract(zip.Find("DIR/entry.xml"), out);
  }
  return std::string(out.Bytes());
}

TEST(Zip, GivesBackWhatWasAdded) {
  const std::string bytes("a\0\xFF", 3);
  EXPECT_EQ(EntryOf(ArchiveOf(bytes)), bytes);
}

TEST(Zip, TakesBackTheEndOfALongEntry) {
  ZipEntryStream entry;
  std::string expected;
  for (int i = 0; i < 50000; ++i) {
    const std::string line = std::to_string(i) + ". line\n";
    entry.WriteText(line + "<rPr>");
    entry.SetSize(entry.Size() - 5);
    expected += line;
  }
  EXPECT_THROW(entry.SetSize(9), StreamError);

  ZipWriter zip;
  zip.Add("dir/Entry.xml", entry);
  TMemoryStream out;
  zip.Finish(out);
  EXPECT_EQ(EntryOf(out.Bytes()), expected);
}

TEST(Zip, RefusesWhatIsDamaged) {
  const std::string sound = ArchiveOf(std::string(1000, 'x'));
  const size_t directory = sound.find("PK\1\2");
  const auto changed = [&](size_t at, char by) {
    std::string bytes = sound;
    bytes[directory + at] += by;
    return bytes;
  };
  constexpr size_t kChecksum = 16, kSize = 24;
  for (const std::string& archive :
       {std::string(), std::string("text"), sound.substr(0, directory), changed(kChecksum, 1),
        changed(kSize, 1), changed(kSize, -1), changed(kSize + 3, 0x7F)})
    EXPECT_THROW(EntryOf(archive), StreamError);
}

TEST(Zip, BoundsWhatAllExtractionsUnfoldTo) {
  const std::string archive = ArchiveOf(std::string(8 << 20, ' '));
  EXPECT_NO_THROW(EntryOf(archive, 2));
  EXPECT_THROW(EntryOf(archive, 10), StreamError);
}

}  // namespace
}  // namespace vexa
