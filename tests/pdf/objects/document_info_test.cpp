#include "pdf/objects/document_info.h"

#include <gtest/gtest.h>

#include <ctime>

#include "pdf/objects/xmp.h"
#include "support/pdf_readers.h"
#include "written_document.h"

namespace vexa {
namespace {

using test::Has;

// The metadata packet as an XML reader sees it.
struct Metadata {
  explicit Metadata(std::string_view document) {
    test::WriteFile(folder.Path("a.pdf"), document);
    test::RunCommand("pdfinfo -meta " + folder.Path("a.pdf") + " > " + folder.Path("a.xml"));
  }
  std::string Problems() { return test::RunCommand("xmllint --noout " + folder.Path("a.xml")).output; }
  std::string Value(const std::string& name) {
    std::string path = "string(//*[name()=\"" + name + "\"])";
    std::string text = test::RunCommand("xmllint --xpath '" + path + "' " + folder.Path("a.xml")).output;
    size_t start = text.find_first_not_of(" \n"), end = text.find_last_not_of(" \n");
    return start == text.npos ? "" : text.substr(start, end + 1 - start);
  }
  std::string Line(const std::string& start) {
    std::string info = test::PdfInfo(test::ReadFile(folder.Path("a.pdf")), "-isodates");
    size_t at = info.find(start + ":");
    if (at == info.npos) return "-";
    size_t text = info.find_first_not_of(' ', at + start.size() + 1);
    return info.substr(text, info.find('\n', text) - text);
  }
  test::TestFolder folder;
};

constexpr char16_t kTitle[] = u"\u4E0D & <\u0645\u0631\u062D\u0628\u0627> \U0001F600\r\n\v\u010D";

TEST(DocumentInfo, MetadataSayTheSame) {
  constexpr std::pair<TQXPDFAMode, const char*> kModes[] = {
      {vexaaOff, ""}, {vexaaLevelA, "1A"}, {vexaaLevelB, "1B"}, {vexaaLevel2B, "2B"}, {vexaaLevel3B, "3B"}};
  for (auto [mode, conformance] : kModes) {
    SCOPED_TRACE(conformance);
    TQXPDFDevice pdf;
    pdf.FPDFAMode = mode;
    pdf.Permission = {qxpEcryptionEnabled};
    if (mode == vexaaOff) pdf.Permission = {};
    pdf.Info.Title = kTitle;
    pdf.Info.Author = u"Zo\u00EB";
    pdf.Info.Subject = u"(a\\b)";
    pdf.Info.Keywords = u"pdf, x";
    pdf.Info.Producer = u"The host";
    pdf.Info.Date = u"D:1999";
    pdf.Info.CopyrightNotice = u"Mine";
    pdf.Info.OtherInfoTexts.SetText(
        u"My Key=1\nMy Key=2\n9 \u4E0D/=3\n_Lang=en\nTitle=other\nrights=Yours\nempty");
    std::string document = test::WriteDocument(pdf);
    EXPECT_EQ(test::CheckPdf(document), "");
    EXPECT_FALSE(Has(document, "/Encrypt"));
    EXPECT_EQ(Has(document, "/OutputIntents"), mode != vexaaOff);
    EXPECT_TRUE(Has(document, "/My_Key(1)\n/9_#E4#B8#8D#2F(3)\n/rights(Yours)\r\n")) << "each key once";

    Metadata metadata(document);
    EXPECT_EQ(metadata.Problems(), "");
    EXPECT_EQ(metadata.Value("dc:title"), "\u4E0D & <\u0645\u0631\u062D\u0628\u0627> \U0001F600\r\n \u010D");
    struct {
      const char *property, *entry, *value;
    } cases[] = {
        {"dc:creator", "Author", "Zo\u00EB"},   {"dc:description", "Subject", "(a\\b)"},
        {"pdf:Keywords", "Keywords", "pdf, x"}, {"xmp:CreatorTool", "Creator", "The host"},
        {"pdf:Producer", "Producer", "Vexa"},   {"xmp:CreateDate", "CreationDate", nullptr},
        {"xmp:ModifyDate", "ModDate", nullptr}, {"pdfx:My_Key", nullptr, "1"},
        {"pdfx:_9__4E0D_", nullptr, "3"},       {"dc:rights", nullptr, "Mine"},
        {"xmpRights:Marked", nullptr, "True"},
    };
    for (const auto& c : cases) {
      std::string value = metadata.Value(c.property);
      EXPECT_EQ(value, c.value ? c.value : value) << c.property;
      EXPECT_EQ(value, c.entry ? metadata.Line(c.entry) : value) << c.property;
    }
    EXPECT_EQ(metadata.Value("xmpMM:DocumentID"), metadata.Value("xmpMM:InstanceID"));
    std::string level = metadata.Value("pdfaid:part") + metadata.Value("pdfaid:conformance");
    EXPECT_EQ(level, conformance);
    EXPECT_EQ(Has(document, "<pdfaProperty:name>My_Key<"), mode != vexaaOff) << "an archive describes them";
    EXPECT_EQ(Has(document, std::string(512, ' ') + "<?xpacket end=\"w\"?>"), mode != vexaaOff);
  }
}

TEST(DocumentInfo, DatesAreInUtc) {
  const char* zone = std::getenv("TZ");
  std::string old = zone ? zone : "";
  setenv("TZ", "XYZ-5:30", 1);
  tzset();
  TQXPDFDevice pdf;
  pdf.BeginDoc(595, 842, 72);
  pdf.FStartDate = JoinDate({2026, 1, 1, 3, 15, 9, 0});
  EXPECT_TRUE(Has(TQXPDFInfo(&pdf).AsString(), "/CreationDate(D:20251231214509Z)"));
  TQXXMPString packet(&pdf);
  packet.StartNameSpace("rdf:Description", "xmp", "uri");
  packet.AddDate("CreateDate", pdf.FStartDate);
  EXPECT_TRUE(Has(packet.FContents, "<xmp:CreateDate>2025-12-31T21:45:09Z</xmp:CreateDate>"));
  zone ? setenv("TZ", old.c_str(), 1) : unsetenv("TZ");
  tzset();
}

TEST(DocumentInfo, TextsAsBytesOfUtf8) {
  struct {
    std::u16string given, title;
  } cases[] = {
      {u"\u00E4\u00B8\u008D", u"\u4E0D"},  // the bytes as they are
      {u"\u00E2\u201A\u00AC", u"\u20AC"},  // and through the system code page
      {u"Caf\u00E9", u"Caf\u00E9"},        // no UTF-8 at all
      {u"\u4E0D", u"\u4E0D"},
  };
  TQXDeviceInfoBlock info;
  info.IsUTF8 = true;
  for (const auto& c : cases) EXPECT_EQ(info.GetWStr(c.given), c.title);
}

TEST(DocumentInfo, AssignTakesEverything) {
  TQXDeviceInfoBlock info, copy;
  info.Lang = u"de";
  info.CopyrightURL = u"http://a";
  info.CopyrightPublicDomain = true;
  info.OtherInfoTexts.Add(u"a=b");
  copy.Assign(&info);
  TStringList other;
  copy.Assign(&other);
  EXPECT_EQ(copy.Lang, u"de");
  EXPECT_EQ(copy.CopyrightURL, u"http://a");
  EXPECT_TRUE(copy.CopyrightPublicDomain);
  EXPECT_EQ(copy.OtherInfoTexts.Value(u"a"), u"b");
}

TEST(DocumentInfo, CanBeLeftOut) {
  TQXPDFDevice pdf;
  pdf.Info.DontSaveInfo = true;
  std::string document = test::WriteDocument(pdf);
  EXPECT_FALSE(Has(document, "/Info") || Has(document, "/Metadata"));
  pdf.Info = {};
  EXPECT_TRUE(Has(test::WriteDocument(pdf), "<<\r\n/Creator()\n/Author()\n/Title()"));
}

TEST(Xmp, KeepsItsOrder) {
  TQXPDFDevice pdf;
  pdf.BeginDoc(595, 842, 72);
  TQXXMPString packet(&pdf);
  EXPECT_THROW(packet.Add("a", u""), Error);
  packet.StartNameSpace("rdf:Description", "dc", "uri");
  packet.Add("list", u"a, b,,c,", qxxmpBag);
  EXPECT_TRUE(packet.FContents.ends_with(
      " <dc:list>\n <rdf:Bag>\n  <rdf:li>a</rdf:li>\n  <rdf:li> b</rdf:li>\n  <rdf:li></rdf:li>\n"
      "  <rdf:li>c</rdf:li>\n </rdf:Bag>\n</dc:list>\n"));
  packet.WriteEnd();
  EXPECT_THROW(packet.Add("a", u""), Error);
  EXPECT_THROW(packet.StartNameSpace("rdf:Description", "x", "uri"), Error);
}

}  // namespace
}  // namespace vexa
