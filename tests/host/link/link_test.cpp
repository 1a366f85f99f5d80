/*
 * Tests what passes between the program and its host: errors as a number and a text, events as
 * packed arguments, and names for temporary files. ListeningLink hands its events to itself, so
 * that a test can read what a host would get. The log's name and QXLogging outlast a call, so the
 * steps of the error test depend on their order.
 */
#include <gtest/gtest.h>

#include "host/link/file_names.h"
#include "host/link/host_link.h"
#include "host/link/log.h"
#include "platform/files/files.h"
#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"

namespace vexa::test {
namespace {

struct ListeningLink : TQXDLLEventObj, EventHandler {
  HostEvents ParentEvents(EventSelector) override { return HostEvents(this); }
  void OnError(int32_t number, std::u16string_view message) override {
    heard += std::to_string(number) + " " + ToUtf8(message) + "\n";
  }
  std::string heard;
};

TEST(HostLink, ErrorsReachTheHostAndTheLog) {
  TestFolder folder;
  ListeningLink link;
  SetLogFileName(FromUtf8(folder.Path("log")));
  // Not in the log below, as QXLogging is set only after it. The argument "%s" must stay as it is
  // and not be filled in again.
  EXPECT_EQ(link.ErrorMsg(errParameter, errIllegalParameter, {7, u"%s"}), 22);
  QXLogging = true;
  EXPECT_EQ(link.ErrorMsg(errException, errExceptionMsg, {u"too few"}), 10);
  EXPECT_EQ(link.ErrorMsg(errLogging, errFileNotFound, {u"a"}), 0);
  EXPECT_EQ(link.ErrorMsg(errErrProblem, errNoError), 0);
  EXPECT_EQ(link.heard,
            "22 The value 7 is not allowed for parameter %s\n"
            "10 ### INTERNAL ### wrong parameters to ErrorMsg 10\n");
  EXPECT_EQ(ReadFile(folder.Path("log")),
            "### INTERNAL ### wrong parameters to ErrorMsg 10\r\nFile a does not exist\r\nOK\r\n");

  SetLogFileName({});
  WriteLog(u"made");
  EXPECT_NE(LogFileName().find(u"/textmodule/log"), std::u16string::npos);
  EXPECT_EQ(ReadWholeFile(LogFileName()), "made\r\n");
  // WriteLog() adds to a file that is there, so without this the next run would find two lines.
  RemoveFile(LogFileName());

  SetLogFileName(u"/no/such/folder");
  WriteLog(u"lost");
  EXPECT_FALSE(QXLogging);
  SetLogFileName({});
}

// As a program sees it that knows only the layout of the call.
TEST(HostLink, ArgumentsComeLastFirstAndAnswersComeBack) {
  struct RawHost : EventHandler {
    Status Invoke(int32_t number, const Guid&, int32_t, uint16_t flags, void* parameters, void*, void*,
                  uint32_t*) override {
      struct Value {
        uint16_t kind, padding[3];
        void *data, *unused;
      };
      struct Record {
        Value* values;
        void* names;
        uint32_t count, nameCount;
      };
      const Record& record = *static_cast<Record*>(parameters);
      EXPECT_EQ(std::pair(number, flags), (std::pair<int32_t, uint16_t>(233, 1)));
      for (uint32_t i = 0; i < record.count; ++i) kinds.push_back(record.values[i].kind);
      EXPECT_EQ(WideView(static_cast<char16_t*>(record.values[2].data)), u"url");
      *static_cast<int16_t*>(record.values[0].data) = 0x100;
      return kStatusOk;
    }
    std::vector<int> kinds;
  } host;
  bool ok = false;
  HostEvents(&host).LoadExtImage(u"path", u"url", nullptr, ok);
  // Four arguments are passed but five kinds arrive: from the back, a number that the call adds,
  // the two strings, the null pointer and the place for ok.
  EXPECT_EQ(host.kinds, (std::vector{0x400B, 9, 8, 8, 3}));
  // The answer 0x100 has a low byte of 0, so ok is true only if more than that byte is read.
  EXPECT_TRUE(ok);
}

TEST(HostLink, FileNames) {
  TestFolder folder;
  // Each "." and "/" of the wanted name becomes "_", so "../a.b" does not lead out of the folder.
  const std::u16string made = CreateTempFileName(FromUtf8(folder.Path("")), u"../a.b");
  EXPECT_TRUE(made.starts_with(FromUtf8(folder.Path("___a_b"))));
  EXPECT_EQ(ReadWholeFile(made), "");
}

}  // namespace
}  // namespace vexa::test
