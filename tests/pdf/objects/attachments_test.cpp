#include "pdf/objects/attachments.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "pdf/objects/filters.h"
#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"
#include "written_document.h"

namespace vexa {
namespace {

using test::Has;

std::string ListFiles(std::string_view document) {
  test::TestFolder folder;
  test::WriteFile(folder.Path("a.pdf"), document);
  return test::RunCommand("pdfdetach -list " + folder.Path("a.pdf")).output;
}

std::string Extract(std::string_view document, int number) {
  test::TestFolder folder;
  test::WriteFile(folder.Path("a.pdf"), document);
  test::RunCommand("pdfdetach -save " + std::to_string(number) + " -o " + folder.Path("out") + " " +
                   folder.Path("a.pdf"));
  return std::filesystem::exists(folder.Path("out")) ? test::ReadFile(folder.Path("out")) : "no file";
}

TEST(Attachments, OfTheDocument) {
  test::TestFolder folder;
  test::WriteFile(folder.Path("b.txt"), "from disk");
  std::string path = folder.Path("b.txt");
  const std::string data = std::string("<a>\0\xFF</a>", 9) + std::string(5000, 'x');
  for (bool encrypted : {false, true}) {
    TQXPDFDevice pdf;
    if (encrypted) pdf.Permission = {qxpEcryptionEnabled};
    std::string document = test::WriteDocument(pdf, 1, [&] {
      pdf.AddFileAttachment(u"\u4E0D report?.xml", u"\u0645 data", data, "text/xml", 45000.5, 0, u"Source");
      pdf.AddFileAttachmentFromFile(encrypted ? u"b.txt" : u"", u"", FromUtf8(path), "text/plain", 0, 0,
                                    u"Alternative");
      TMemoryStream stream("streamed");
      stream.SetPosition(5);
      pdf.AddFileAttachment(u"B.TXT", u"", stream, "", 0, 0, u"");
      EXPECT_THROW(pdf.AddFileAttachmentFromFile(u"c", u"", u"/no/such/file", "", 0, 0, u""), StreamError);
    });
    EXPECT_EQ(test::CheckPdf(document), "");
    EXPECT_EQ(ListFiles(document), "3 embedded files\n1: B.TXT\n2: b.txt\n3: \u4E0D report?.xml\n");
    EXPECT_EQ(Extract(document, 1), "streamed");
    EXPECT_EQ(Extract(document, 2), "from disk");
    EXPECT_EQ(Extract(document, 3), data);
    if (encrypted) continue;
    EXPECT_TRUE(Has(document, "/F (. report..xml)\r\n"));
    EXPECT_TRUE(Has(document, "/AFRelationship /Source\r\n"));
    EXPECT_TRUE(Has(document,
                    "/Subtype /text#2Fxml\r\n/Params << /CreationDate (D:20230315120000)\n"
                    "/ModDate (D:20230315120000)\n/Size 5009 >>\r\n"));
  }
}

struct PackedFile {
  uint8_t kind;
  int32_t form;
  std::string data;
};

template <class T>
void Put(std::string& bytes, size_t at, T value) {
  std::memcpy(bytes.data() + at, &value, sizeof value);
}

std::string Package(std::string_view name, uint8_t icon, std::string_view params,
                    const std::vector<PackedFile>& files) {
  using namespace attachment_package;
  std::string bytes(kHeadSize, '\0');
  name.copy(bytes.data(), kNameSize);
  Put(bytes, kIconAt, icon);
  Put(bytes, kParamsLengthAt, int32_t(params.size()));
  Put(bytes, kFileCountAt, int32_t(files.size()));
  bytes += params;
  for (const PackedFile& file : files) {
    std::string head(kFileHeadSize, '\0');
    Put(head, 0, int32_t(kFileHeadSize + int64_t(file.data.size())));
    Put(head, kKindAt, file.kind);
    std::string("application-zip").copy(head.data() + kMimeAt, kMimeSize);
    Put(head, kModifiedAt, 45000.5);
    Put(head, kFormAt, file.form);
    bytes += head + file.data;
  }
  return bytes;
}

void Attach(TQXPDFDevice& pdf, const std::string& package, std::u16string_view name = {}) {
  pdf.AddFileAttachment({10, 100, 30, 120},
                        {reinterpret_cast<const uint8_t*>(package.data()), package.size()}, true, name);
}

TEST(Attachments, OnAPage) {
  TQXPDFDevice pdf;
  EXPECT_THROW(Attach(pdf, Package("a", 0, "", {})), Error) << "without a page";
  std::string document = test::WriteDocument(pdf, 1, [&] {
    pdf.AddFileAttachment(u"shared.txt", u"", "shared", "text/plain", 0, 0, u"Data");
    Attach(pdf, Package("shared.txt", qxemTag, "", {}));
    Attach(pdf, Package("unknown", 1, "", {}));
    Attach(pdf, Package("a.zip", qxemNone, "\"Contents=\u4E0D, (x)\",Title=T,F=28",
                        {{0, 2, ZCompress("one", 2)}, {4, 1, "two"}, {2, 0, "three"}}));
    Attach(pdf, Package("b", qxemNone, "", {{0, 0, "four"}}), u"c");
  });
  EXPECT_EQ(test::CheckPdf(document), "");
  EXPECT_EQ(ListFiles(document),
            "5 embedded files\n1: a.zip\n2: shared.txt\n3: shared.txt\n4: a.zip\n5: c\n");
  const char* contents[] = {"three", "shared", "shared", "one", "four"};
  for (int i = 0; i < 5; ++i) EXPECT_EQ(Extract(document, i + 1), contents[i]);
  for (const char* text : {"/Rect [10 722 30 742]", "/F 28/FS ", "/F 4/FS ", "/Name /Tag\r\n",
                           "/Contents (\xFE\xFF", "/T (\xFE\xFF", "/Contents <feff0063>\n",
                           "/Subtype /application#2Fzip\r\n", "\n/Filter [/FlateDecode]", " 0 R /Mac "})
    EXPECT_TRUE(Has(document, text)) << text;
}

TEST(Attachments, DamagedPackages) {
  std::string whole = Package("a", 0, "Title=x", {{0, 0, "one"}, {3, 0, "two"}});
  struct {
    size_t at;
    int32_t value;
    int files;
  } cases[] = {
      {0, 0, 2},
      {104, -1, 0},
      {104, int32_t(whole.size()) - 100, 0},
      {104, 0x7FFFFFFF, 0},
      {108, -5, 0},
      {108, 0x7FFFFFFF, 2},
      {123, 73, 0},
      {123, -1, 0},
      {200, 0x7FFFFFFF, 1},
  };
  for (const auto& c : cases) {
    std::string package = whole;
    if (c.at > 0) Put(package, c.at, c.value);
    TQXPDFDevice pdf;
    test::WriteDocument(pdf, 1, [&] {
      Attach(pdf, package);
      auto* files =
          pdf.FAllAnnots.empty() ? nullptr : static_cast<TVEXAEmbeddedFiles*>(pdf.FAllAnnots[0].get());
      EXPECT_EQ(files ? int(files->FElements.size()) : 0, c.files) << c.at << " " << c.value;
    });
  }
  TQXPDFDevice pdf;
  test::WriteDocument(pdf, 1, [&] {
    for (size_t length = 0; length < whole.size(); ++length) Attach(pdf, whole.substr(0, length));
  });
}

}  // namespace
}  // namespace vexa
