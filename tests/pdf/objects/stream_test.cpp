#include "pdf/objects/stream.h"

#include <gtest/gtest.h>

#include "pdf/objects/filters.h"
#include "support/pdf_readers.h"
#include "written_document.h"

namespace vexa {
namespace {

// The drawing as a reader sees it when all filters and ciphers are undone.
std::string ReadableForm(std::string_view document) {
  test::TestFolder folder;
  test::WriteFile(folder.Path("a.pdf"), document);
  return test::RunCommand("qpdf --qdf --decode-level=specialized --password=me " + folder.Path("a.pdf") +
                          " -")
      .output;
}

TEST(Streams, EveryFilterCanBeReadBack) {
  std::string content = "q 1 0 0 RG 10 10 m 300 300 l S Q % " + std::string(200, 'x') + "\n";
  for (auto security : {-1, int(qxp40bit), int(qxp128bit), int(qxpAES256V2)})
    for (auto method : {qxCompressNone, qxCompressFlate, qxCompressRunlength, qxCompressFastFlate})
      for (auto encoding : {qxEncodeNone, qxASCII85Encode, qxASCIIHexEncode}) {
        TQXPDFDevice pdf;
        pdf.FCompressStreamMethod = method;
        pdf.FEncodeStreamMethod = encoding;
        if (security >= 0) {
          pdf.SetSecurity(security);
          pdf.Permission = {qxpEcryptionEnabled};
          pdf.UserPassword = u"me";
        }
        std::string document = test::WriteDocument(pdf, 1, [&] {
          test::AddContent(pdf, content);
          test::AddContent(pdf, "");
        });
        SCOPED_TRACE(testing::Message() << security << " " << int(method) << " " << int(encoding));
        EXPECT_EQ(test::CheckPdf(document, "me"), "");
        EXPECT_NE(ReadableForm(document).find(content), std::string::npos);
      }
}

TEST(Streams, FilterNamesStandInTheOrderOfReading) {
  TQXPDFDevice pdf;
  pdf.FCompressStreamMethod = qxCompressFlate;
  pdf.FEncodeStreamMethod = qxASCII85Encode;
  std::string document = test::WriteDocument(pdf, 1, [&] {
    test::AddContent(pdf, "q Q");
    TQXPDFStream photo(&pdf, 'I');
    photo.WriteStart();
    photo.RawWrite("not to be compressed");
    photo.AddDCTDecodeFilter();
    photo.AnyStreamParams = "/Marked true";
    photo.WriteEnd();
    TQXPDFStream copy(&pdf, 'I');
    copy.FNoFilter = true;
    copy.FPresetFilter = "/JBIG2Decode";
    copy.RawWrite("as it is");
    copy.WriteEnd();
  });
  EXPECT_NE(document.find("\n/Filter [/ASCII85Decode/FlateDecode] >>\r\nstream\r\n"), std::string::npos);
  EXPECT_NE(document.find("<</Marked true/Length 28\n/Filter [/ASCII85Decode/DCTDecode] >>"),
            std::string::npos);
  EXPECT_NE(
      document.find("/Length 8\n/Filter /JBIG2Decode >>\r\nstream\r\nas it is\r\nendstream\r\nendobj\r\n"),
      std::string::npos);
}

TEST(Streams, InputFiltersAreUndone) {
  TQXPDFDevice pdf;
  TQXPDFStream stream(&pdf, 'T');
  stream.FContents = ASCII85Encode(ZCompress("0 0 m", 2));
  stream.FFilters = "[/ASCII85Decode /FlateDecode]";
  stream.FNoFilter = true;
  Unfolding unfolding(0);
  stream.DecodeInputFilters(unfolding);
  EXPECT_EQ(stream.FContents, "0 0 m");
  EXPECT_EQ(stream.FFilters, "");
  EXPECT_FALSE(stream.FNoFilter);

  stream.FFilters = "/ASCIIHexDecode/LZWDecode";
  stream.FContents = "30>";
  EXPECT_THROW(stream.DecodeInputFilters(unfolding), Error);
  stream.FFilters = "/FlateDecode";
  EXPECT_THROW(stream.DecodeInputFilters(unfolding), Error);
}

}  // namespace
}  // namespace vexa
