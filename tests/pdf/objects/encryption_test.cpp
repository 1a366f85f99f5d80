#include "pdf/objects/encryption.h"

#include <gtest/gtest.h>

#include "support/pdf_readers.h"
#include "written_document.h"

namespace vexa {
namespace {

using test::CheckPdf;

std::string Protected(int32_t security, TVEXAPermission rights, std::u16string_view user,
                      std::u16string_view owner) {
  TQXPDFDevice pdf;
  pdf.SetSecurity(security);
  pdf.Permission = rights | TVEXAPermission{qxpEcryptionEnabled};
  pdf.UserPassword = user;
  pdf.OwnerPassword = owner;
  pdf.Info.Title = u"Secret \u4E0D title";
  return test::WriteDocument(pdf, 2, [&] { test::AddContent(pdf, "0 0 m 10 10 l S"); });
}

std::string ShowEncryption(std::string_view document, const std::string& password) {
  test::TestFolder folder;
  test::WriteFile(folder.Path("a.pdf"), document);
  return test::RunCommand("qpdf --show-encryption --password='" + password + "' " + folder.Path("a.pdf"))
      .output;
}

TEST(Encryption, EitherPasswordOpensTheDocument) {
  for (int32_t security : {qxp40bit, qxp128bit, qxpAES256, qxpAES256V2}) {
    SCOPED_TRACE(security);
    std::string document = Protected(security, {qxpEnablePrinting}, u"us\u00E9r", u"owner");
    EXPECT_EQ(document.find("Secret"), std::string::npos);
    EXPECT_EQ(CheckPdf(document, "us\u00E9r"), "");
    EXPECT_EQ(CheckPdf(document, "owner"), "");
    EXPECT_NE(CheckPdf(document, "wrong"), "");
    EXPECT_NE(CheckPdf(document, ""), "");
    EXPECT_NE(test::PdfInfo(document, "-opw owner").find("Secret \u4E0D title"), std::string::npos);

    std::string rights = ShowEncryption(document, "owner");
    EXPECT_NE(rights.find("print low resolution: allowed"), std::string::npos) << rights;
    EXPECT_NE(rights.find("extract for any purpose: not allowed"), std::string::npos);
    EXPECT_NE(rights.find("modify anything: not allowed"), std::string::npos);
  }
}

TEST(Encryption, WithoutUserPasswordAnyoneReads) {
  for (int32_t security : {qxp40bit, qxp128bit, qxpAES256, qxpAES256V2}) {
    for (std::u16string_view owner : {u"", u"owner"}) {
      std::string document = Protected(security, {}, u"", owner);
      EXPECT_EQ(CheckPdf(document), "") << security;
      EXPECT_EQ(ShowEncryption(document, "").find("owner password"), std::string::npos)
          << "without a password nobody is the owner";
    }
  }
}

TEST(Encryption, LongPasswords) {
  std::string password(140, 'p');
  std::u16string wide(password.begin(), password.end());
  for (int32_t security : {qxp128bit, qxpAES256V2})
    EXPECT_EQ(CheckPdf(Protected(security, {}, wide, u"o"), password), "") << security;
}

TEST(Encryption, PermissionValues) {
  TQXPDFDevice pdf;
  struct {
    int32_t security;
    TVEXAPermission rights;
    int32_t value;
  } cases[] = {
      {qxp40bit, {}, -3904},
      {qxp40bit, {qxpEnablePrinting, qxpEnableFormFieldFillIn}, -3900},
      {qxp40bit, {qxpEnablePrinting, qxpEnableChanging, qxpEnableCopying, qxpEnableForms}, -3844},
      {qxp128bit, {qxpEnablePrinting}, -1852},
      {qxp128bit, {qxpEnablePrinting, qxpLowQualityPrintOnly}, -3900},
      {7, {qxpEnableDocAssembly, qxpEnableAccessibilityOp, qxpEnableFormFieldFillIn}, -3904 + 0x700},
  };
  for (const auto& c : cases) {
    pdf.SetSecurity(c.security);
    pdf.Permission = c.rights;
    EXPECT_EQ(TVEXAEncryptInfo(&pdf).PValue(), c.value);
  }
  EXPECT_EQ(pdf.FSecurity, qxp128bit) << "for a number that names no level";
  pdf.CalculatedPValue = 0;
  EXPECT_EQ(TVEXAEncryptInfo(&pdf).PValue(), 0);
}

TEST(Encryption, OnlyWhenAskedFor) {
  TQXPDFDevice pdf;
  pdf.UserPassword = u"me";
  pdf.Permission = {qxpEnablePrinting};
  EXPECT_EQ(test::WriteDocument(pdf).find("/Encrypt"), std::string::npos);
  pdf.Permission.Add(qxpEcryptionEnabled);
  pdf.FPDFAMode = vexaaLevelB;
  EXPECT_EQ(test::WriteDocument(pdf).find("/Encrypt"), std::string::npos) << "not in an archive file";
  pdf.AlsoEncryptPDFA = true;
  EXPECT_NE(test::WriteDocument(pdf).find("/Encrypt"), std::string::npos);
}

// A host hands over pieces of dictionaries with strings in clear.
TEST(Encryption, StringsOfTheHostCanBeRead) {
  for (int32_t security : {qxp128bit, qxpAES256V2}) {
    TQXPDFDevice pdf;
    pdf.SetSecurity(security);
    pdf.Permission = {qxpEcryptionEnabled};
    pdf.FPDFAMode = vexaaLevelB;
    pdf.AlsoEncryptPDFA = true;
    std::string document = test::WriteDocument(pdf, 1, [&] {
      pdf.PSCreateHyperLink(0, 0, 9, 9, {}, u"/S/URI/URI(http://a.b/\\(c\\))");
      pdf.CurrentPage->FExtra = "/AA<</O<</S/JavaScript/JS(app.beep\\(0\\))>>>>";
    });
    test::TestFolder folder;
    test::WriteFile(folder.Path("a.pdf"), document);
    std::string objects = test::RunCommand("qpdf --json --json-key=qpdf " + folder.Path("a.pdf")).output;
    for (const char* text : {"u:http://a.b/(c)", "u:app.beep(0)", "u:sRGB IEC61966-2.1"})
      EXPECT_NE(objects.find(text), std::string::npos) << text;
  }
}

// The older levels have no means to tell a reader that the metadata are in clear.
TEST(Encryption, ClearMetadataOnlyWithAes) {
  for (int32_t security : {qxp128bit, qxpAES256V2}) {
    std::string document = Protected(security, {qxpDoNotEncryptMetadata}, u"", u"o");
    EXPECT_EQ(document.find("/EncryptMetadata false") != std::string::npos, security == qxpAES256V2);
    EXPECT_EQ(CheckPdf(document), "");
  }
}

}  // namespace
}  // namespace vexa
