#include "platform/files/stream.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "platform/runtime/error.h"
#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"

namespace vexa {
namespace {

// What every stream that can be read and written does.
void CheckStream(TStream& stream) {
  stream.WriteText("0123456789");
  EXPECT_EQ(stream.Position(), 10);
  EXPECT_EQ(stream.Size(), 10);

  char buffer[20] = {};
  stream.SetPosition(8);
  EXPECT_EQ(stream.Read(buffer, 20), 2);
  EXPECT_EQ(std::string(buffer), "89");
  EXPECT_EQ(stream.Read(buffer, 20), 0);
  EXPECT_THROW(stream.ReadBuffer(buffer, 1), StreamError);

  EXPECT_EQ(stream.Seek(-7, SeekOrigin::End), 3);
  stream.WriteText("abc");
  EXPECT_EQ(stream.Seek(-4, SeekOrigin::Current), 2);
  stream.ReadBuffer(buffer, 5);
  EXPECT_EQ(std::string(buffer, 5), "2abc6");
  EXPECT_THROW(stream.Seek(-1, SeekOrigin::Begin), StreamError);

  stream.SetPosition(12);  // a gap becomes zeros
  stream.WriteText("x");
  stream.SetPosition(9);
  stream.ReadBuffer(buffer, 4);
  EXPECT_EQ(std::string(buffer, 4), std::string("9\0\0x", 4));

  stream.SetSize(3);
  EXPECT_EQ(stream.Size(), 3);
  EXPECT_EQ(stream.Position(), 3);
}

TEST(Stream, Memory) {
  TMemoryStream stream;
  CheckStream(stream);
  EXPECT_EQ(stream.Bytes(), "012");
}

TEST(Stream, FileKeepsWhatWasWritten) {
  test::TestFolder folder;
  std::u16string path = FromUtf8(folder.Path("größe.bin"));
  {
    TFileStream stream(path, FileMode::Create);
    CheckStream(stream);
    for (int i = 0; i < 100000; ++i) stream.WriteText("ab");
    stream.WriteText(std::string(300000, 'c'));
    EXPECT_EQ(stream.Size(), 500003);
  }
  EXPECT_EQ(test::ReadFile(folder.Path("größe.bin")).size(), 500003u);

  TMemoryStream copy("old contents");
  copy.LoadFromFile(path);
  EXPECT_EQ(copy.Position(), 0);
  EXPECT_TRUE(copy.Bytes().starts_with("012abab") && copy.Bytes().substr(200000).starts_with("babccc"));

  TFileStream reader(path, FileMode::OpenRead);
  reader.WriteText("x");
  EXPECT_THROW(reader.Flush(), StreamError);
}

TEST(Stream, Copies) {
  TMemoryStream source(std::string(200000, 'a') + "end"), target;
  source.SetPosition(200000);
  EXPECT_EQ(target.CopyFrom(source, 3), 3);
  EXPECT_EQ(target.Bytes(), "end");
  EXPECT_EQ(target.CopyFrom(source, 0), 200003);
  EXPECT_EQ(target.Size(), 200006);
  EXPECT_THROW(target.CopyFrom(source, 1), StreamError);
}

TEST(Stream, FailuresOfTheSystemAreReported) {
  test::TestFolder folder;
  std::u16string missing = FromUtf8(folder.Path("no/such/folder"));
  try {
    TFileStream(missing, FileMode::Create);
    FAIL();
  } catch (const StreamError& error) {
    EXPECT_EQ(std::string(error.what()).find("Cannot create file \"" + folder.Path("no/such/folder")), 0u);
  }
  EXPECT_THROW(TFileStream(missing, FileMode::OpenRead), StreamError);
  EXPECT_THROW(TFileStream(FromUtf8(folder.Path("")), FileMode::OpenRead), StreamError);

  TFileStream full(u"/dev/full", FileMode::OpenWrite);
  full.WriteText("waits in the buffer");
  EXPECT_THROW(full.Flush(), StreamError);
  EXPECT_THROW(full.Flush(), StreamError);  // the bytes are still not on the disk
  EXPECT_THROW(full.WriteText(std::string(100000, 'x')), StreamError);

  // Some disks tell of lost bytes when the file is closed. Here it is closed already, behind the stream's
  // back.
  const int next = dup(0);
  close(next);
  TFileStream lost(FromUtf8(folder.Path("lost")), FileMode::Create);
  close(next);
  EXPECT_THROW(lost.Close(), StreamError);
}

}  // namespace
}  // namespace vexa
