// Bytes on their way out: the frame of the file, streams that refuse, and what the host gets back.
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "platform/files/files.h"
#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"
#include "written_document.h"

namespace vexa {
namespace {

// A host's stream that can only be written to, and takes a certain number of bytes.
class OneWayStream : public TStream {
 public:
  explicit OneWayStream(size_t limit = SIZE_MAX) : limit_(limit) {}
  int64_t Read(void*, int64_t) override { throw StreamError("cannot read"); }
  int64_t Seek(int64_t, SeekOrigin) override { throw StreamError("cannot seek"); }
  int64_t Write(const void* buffer, int64_t count) override {
    auto taken = std::min(static_cast<size_t>(count), limit_ - bytes.size());
    bytes.append(static_cast<const char*>(buffer), taken);
    return static_cast<int64_t>(taken);
  }
  std::string bytes;

 private:
  size_t limit_;
};

struct Report {
  int32_t code;
  std::string text;
};

std::vector<Report>& Listen(TQXPDFDevice& pdf, std::vector<Report>& reports) {
  pdf.FONInfo = [&](TQXPDFFile&, int32_t, int32_t code, std::string_view text) {
    reports.push_back({code, std::string(text)});
  };
  return reports;
}

std::u16string Wide(const std::string& text) {
  return FromUtf8(text);
}

TEST(Output, VersionSaysWhatTheFileNeeds) {
  auto firstLine = [](const std::function<void(TQXPDFDevice&)>& prepare) {
    TQXPDFDevice pdf;
    prepare(pdf);
    std::string document = test::WriteDocument(pdf);
    return document.substr(0, document.find('\r'));
  };
  EXPECT_EQ(firstLine([](TQXPDFDevice&) {}), "%PDF-1.2");
  EXPECT_EQ(firstLine([](TQXPDFDevice& pdf) { pdf.FDeviceModes.Add(qxAllowTransparentBit); }), "%PDF-1.3");
  EXPECT_EQ(firstLine([](TQXPDFDevice& pdf) { pdf.Need14 = true; }), "%PDF-1.4");
  EXPECT_EQ(firstLine([](TQXPDFDevice& pdf) { pdf.FPDFVersion = 5; }), "%PDF-1.5");
  EXPECT_EQ(firstLine([](TQXPDFDevice& pdf) {
              pdf.Permission = {qxpEcryptionEnabled};
              pdf.SetSecurity(qxpAES256);
            }),
            "%PDF-1.7");
}

TEST(Output, StreamOfTheHostNeedsNoSeeking) {
  OneWayStream stream;
  TQXPDFDevice pdf;
  pdf.SetOutStream(&stream);
  test::WriteDocument(pdf, 200, [&] { test::AddContent(pdf, std::string(200000, ' ')); });
  EXPECT_FALSE(pdf.OutputFailed());
  EXPECT_EQ(test::CheckPdf(stream.bytes), "");
  EXPECT_EQ(pdf.GetSize(), static_cast<int64_t>(stream.bytes.size()));
}

TEST(Output, EqualPagesWithLittleOnThemShareTheirContents) {
  TQXPDFDevice pdf;
  pdf.FCompressStreamMethod = qxCompressNone;
  pdf.BeginDoc(595, 842, 72);
  for (const char* shape : {"0 0 m 10 10 l S", "0 0 m 20 20 l S", "0 0 m 10 10 l S"}) {
    pdf.StartPage(595, 842);
    test::AddContent(pdf, shape);
    pdf.EndPage();
  }
  pdf.EndDoc();
  const std::string document = test::FileBytes(pdf);
  EXPECT_EQ(test::CheckPdf(document), "");
  EXPECT_EQ(test::CountOf(document, "/Contents"), 3u);
  EXPECT_EQ(test::CountOf(document, "10 10 l S"), 1u);
  EXPECT_EQ(test::CountOf(document, "20 20 l S"), 1u);
}

TEST(Output, BytesInFrontKeepTheirPlace) {
  TMemoryStream stream;
  stream.WriteText("%PDF-1.4\n%made by the host\n");
  TQXPDFDevice pdf;
  pdf.SetOutStream(&stream);
  test::WriteDocument(pdf);
  std::string document(stream.Bytes());
  EXPECT_EQ(document.find("%PDF-1.2"), std::string::npos);
  EXPECT_EQ(test::CheckPdf(document), "");
}

TEST(Output, RefusedBytesAreReportedOnce) {
  for (size_t limit : {0, 1000, 100000}) {
    SCOPED_TRACE(limit);
    OneWayStream stream(limit);
    TQXPDFDevice pdf;
    std::vector<Report> reports;
    Listen(pdf, reports);
    pdf.SetOutStream(&stream);
    pdf.FCompressStreamMethod = qxCompressNone;
    pdf.BeginDoc(595, 842, 72);
    pdf.StartPage(595, 842);
    test::AddContent(pdf, std::string(200000, ' '));
    EXPECT_THROW(pdf.EndPage(), StreamError);
    EXPECT_THROW(pdf.RawWrite("x"), StreamError);
    pdf.EndDoc();
    EXPECT_TRUE(pdf.OutputFailed());
    ASSERT_EQ(reports.size(), 1u);
    EXPECT_EQ(reports[0].code, qxeCannotOpenFile);

    pdf.SetOutStream(nullptr);
    EXPECT_EQ(test::CheckPdf(test::WriteDocument(pdf)), "") << "the next document starts afresh";
    EXPECT_FALSE(pdf.OutputFailed());
  }
}

TEST(Output, FullDisk) {
  TQXPDFDevice pdf;
  std::vector<Report> reports;
  Listen(pdf, reports);
  pdf.Filename = u"/dev/full";
  test::WriteDocument(pdf);  // small enough to wait in memory until the end
  EXPECT_TRUE(pdf.OutputFailed());
  ASSERT_EQ(reports.size(), 1u);
  EXPECT_EQ(reports[0].code, qxeCannotOpenFile);
  EXPECT_NE(reports[0].text.find("/dev/full"), std::string::npos);
  EXPECT_THROW(pdf.WriteToFile(u"/tmp/never-made"), StreamError);

  // Half a document does not stay.
  test::TestFolder folder;
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  const rlimit small{1000, before.rlim_max};
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  pdf.Filename = Wide(folder.Path("a.pdf"));
  test::WriteDocument(pdf);
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, handler);
  EXPECT_TRUE(pdf.OutputFailed());
  EXPECT_FALSE(FileExists(pdf.Filename));
}

TEST(Output, FilesAndBuffers) {
  test::TestFolder folder;
  TQXPDFDevice pdf;
  std::string document = test::WriteDocument(pdf);
  std::string buffer(document.size(), '\0');
  EXPECT_EQ(pdf.GetBuf(0, nullptr), static_cast<int64_t>(document.size()));
  EXPECT_EQ(pdf.GetBuf(100, buffer.data()), 100);
  EXPECT_EQ(buffer.substr(0, 101), document.substr(0, 100) + '\0');
  pdf.WriteToFile(Wide(folder.Path("memory.pdf")));
  EXPECT_EQ(test::ReadFile(folder.Path("memory.pdf")), document);

  pdf.Filename = Wide(folder.Path("a.pdf"));
  pdf.Finish();
  test::WriteDocument(pdf);
  document = test::ReadFile(folder.Path("a.pdf"));
  EXPECT_EQ(test::CheckPdf(document), "");
  pdf.WriteToFile(pdf.Filename);  // is the file already
  pdf.WriteToFile(Wide(folder.Path("A.PDF")));
  EXPECT_EQ(test::ReadFile(folder.Path("a.pdf")), document);
  EXPECT_EQ(test::ReadFile(folder.Path("A.PDF")), document) << "another file, though only the case differs";
}

TEST(Output, NothingWithoutADocument) {
  TQXPDFDevice pdf;
  EXPECT_THROW(pdf.RawWrite("x"), Error);
  EXPECT_THROW(pdf.CheckPageStarted(), Error);
}

TEST(Output, StringEntries) {
  TQXPDFDevice pdf;
  std::string document = test::WriteDocument(pdf, 1, [&] {
    TQXPDFNull object(&pdf);
    pdf.RawWrite("%");
    pdf.WriteString(object, "Empty", "");
    pdf.WriteString(object, "Key", "a(b");
    pdf.RawWrite("%");
    pdf.RawWriteMediabox(595.2, 841.92);
  });
  EXPECT_NE(document.find("%/Key(a\\(b)\r\n%/MediaBox [0 0 595.200 841.920]\r\n"), std::string::npos);
}

TEST(Output, NumberedReports) {
  TQXPDFDevice pdf;
  std::vector<Report> reports, toHost;
  Listen(pdf, reports);
  auto take = [&](int32_t, int32_t code, const char16_t* text, int32_t length) {
    toHost.push_back({code, ToUtf8({text, static_cast<size_t>(length)})});
  };
  pdf.FOnDLLErrorMessage = take;
  const Report cases[] = {{1, "Bookmark \"x\" not found"},
                          {2, "Invalid bitmap"},
                          {3, "Cannot open file x"},
                          {4, "Metafile error x"},
                          {5, "x"},
                          {6, "Problem in importfile x"},
                          {7, "Page has not been started"},
                          {8, "Page already started"},
                          {9, "internal error x"},
                          {10, "Embed Font: x"},
                          {12, "Cannot embed Font: x"},
                          {-1, "internal error x"}};
  for (const Report& expected : cases) {
    pdf.Error(expected.code, u"x");
    EXPECT_EQ(reports.back().text, expected.text);
    EXPECT_EQ(toHost.back().text, expected.text);
  }
  pdf.FOnDLLMessage = take;
  pdf.Error(20, u"");
  EXPECT_EQ(toHost.back().text, "/Message \"Start Page\"");
  EXPECT_EQ(reports.back().code, -1) << "the start of a page is no error";
}

}  // namespace
}  // namespace vexa
