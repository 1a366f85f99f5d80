#include <gtest/gtest.h>

#include "pdf/objects/link.h"
#include "pdf/objects/outline.h"
#include "support/pdf_readers.h"
#include "written_document.h"

namespace vexa {
namespace {

using test::Has;

struct ErrorLog {
  explicit ErrorLog(TQXPDFDevice& pdf) {
    pdf.FONInfo = [this](TQXPDFFile&, int32_t, int32_t, std::string_view text) { texts.emplace_back(text); };
  }
  std::vector<std::string> texts;
};

TEST(Names, ThatEachPageSaysAgainAreKeptOnce) {
  TQXNameMap names;
  for (int page = 1; page <= 3; ++page) names.Add(u"Header", {.FDestY = page});
  ASSERT_EQ(names.Count(), 1);
  EXPECT_EQ(names.entries[names.Find(u"HEADER")].target.FDestY, 1);
}

TEST(Links, GoWhereTheyAreToldTo) {
  struct {
    std::u16string target;
    std::string written;
  } cases[] = {
      {u"HTTP://Example.com/A", "/A << /Type/Action/S/URI/URI (HTTP://Example.com/A) >>"},
      {u"https://example.com/\u4E0D?q=\u00E9", "/URI (https://example.com/%E4%B8%8D?q=%C3%A9)"},
      {u"mailto:me@example.com", "/URI (mailto:me@example.com)"},
      {u"launch://a (1).doc", "/A << /Type/Action/S/Launch /F (a \\(1\\).doc) >>"},
      {u"file://" + std::u16string(300, u'x'), "/F (" + std::string(300, 'x') + ") "},
      {u"LaunchN://a.doc", "/S/Launch /F (a.doc)/NewWindow true>>"},
      {u"GoToR://a.pdf", "/A << /Type/Action/S/GoToR /F (a.pdf) >>"},
      {u"GoToR://a.pdf#3", "/S/GoToR /F (a.pdf) /D [3/XYZ 0 0 null] >>"},
      {u"GoToR://a.pdf#three", "/S/GoToR /F (a.pdf) /D (three) >>"},
  };
  for (const auto& c : cases) {
    TQXPDFDevice pdf;
    std::string document =
        test::WriteDocument(pdf, 1, [&] { pdf.PSCreateHyperLink(10, 100, 90, 20, c.target, {}); });
    EXPECT_TRUE(Has(document, c.written)) << c.written << document;
    EXPECT_TRUE(Has(document, "/Rect [10 722 100 742]")) << "counted from the bottom";
    EXPECT_EQ(test::CheckPdf(document), "");
  }
}

TEST(Links, ShareALongAddress) {
  const std::string path(200, 'x');
  TQXPDFDevice pdf;
  const std::string document = test::WriteDocument(pdf, 1, [&] {
    for (int y : {100, 120, 140})
      pdf.PSCreateHyperLink(10, y, 90, 20, u"https://example.com/" + std::u16string(200, u'x'), {});
  });
  EXPECT_EQ(document.find(path), document.rfind(path));
  EXPECT_EQ(test::CheckPdf(document), "");
}

TEST(Links, InsideTheDocument) {
  TQXPDFDevice pdf;
  ErrorLog errors(pdf);
  pdf.BeginDoc(6000, 8000, 720);
  pdf.StartPage(6000, 8000);
  for (const char16_t* target : {u"Chapter (1)", u"PLAIN", u"nowhere", u"\u7B2C"})
    pdf.CurrentPage->AddIndexLink({0, 0, 10, 10}, pdf.TargetOf(target), {});
  pdf.EndPage();
  pdf.StartPage(6000, 8000);
  pdf.AddDestName(u"chapter (1)", 10, 100, true);
  pdf.AddDestName(u"plain", 20, 200, false);
  pdf.AddDestName(u"Plain", 0, 0, false);  // the first one holds
  pdf.AddDestName(u"\u7B2C", 30, 300, true);
  pdf.EndPage();
  pdf.EndDoc();
  std::string document = test::FileBytes(pdf);
  EXPECT_EQ(test::CheckPdf(document), "");
  EXPECT_EQ(errors.texts, std::vector<std::string>{"Bookmark \"nowhere\" not found"});
  EXPECT_TRUE(Has(document, " 0 R /XYZ 20 600 0]")) << "points from the bottom of the page";

  std::string places = test::PdfInfo(document, "-dests");
  EXPECT_TRUE(Has(places, "[ XYZ   10  700")) << places;
  EXPECT_TRUE(Has(places, "\"chapter (1)\"")) << places;
  // Readers look a name up by its bytes.
  size_t name = document.find("/Dest (") + 6, end = document.find("\r\n>>", name);
  EXPECT_TRUE(Has(document, document.substr(name, end - name) + " ["));
}

TEST(Links, PlacesBeforeTheFirstPageLieOnIt) {
  TQXPDFDevice pdf;
  pdf.BeginDoc(595, 842, 72);
  pdf.AddDestName(u"cover", 10, 20, true);
  pdf.AddOutlineNode(std::make_unique<TQXPDFOutlineNode>(&pdf, u"Cover", u"", 0, 10, 20, 0, 0, 0), 1, 0);
  pdf.StartPage(300, 400);
  std::string place = "[ " + pdf.CurrentPage->AsReferenceString() + " /XYZ 10 380 0]";
  pdf.EndPage();
  pdf.EndDoc();
  std::string document = test::FileBytes(pdf);
  EXPECT_TRUE(Has(document, "/Dest " + place));
  EXPECT_TRUE(Has(test::PdfInfo(document, "-dests"), "   1 [ XYZ   10  380"));
}

// All that a recorded drawing says of a place means the same place.
TEST(Links, RecordedPlacesAgree) {
  for (int32_t resolution : {72, 600}) {
    TQXPDFDevice pdf;
    pdf.BeginDoc(595, 842, 72);
    pdf.StartPage(float(595 * resolution / 72), float(842 * resolution / 72), resolution, resolution);
    for (auto [command, text] : {std::pair(501, "mark"), {507, "mark"}, {503, "mark=Title"}}) {
      std::string record(28, '\0');
      const int32_t head[] = {command,        0x1D5CD,        resolution,           resolution,
                              resolution * 2, resolution * 2, int32_t(strlen(text))};
      std::memcpy(record.data(), head, sizeof head);
      record += text;
      pdf.GDIComment({reinterpret_cast<const uint8_t*>(record.data()), record.size()});
    }
    pdf.EndPage();
    pdf.EndDoc();
    std::string document = test::FileBytes(pdf);
    EXPECT_TRUE(Has(document, "/Rect [72 698 144 770]"));
    EXPECT_TRUE(Has(document, "(mark) ["));
    EXPECT_TRUE(Has(document, "/Dest [ ")) << "of the outline entry";
    for (size_t at = 0; (at = document.find("/XYZ", at)) != document.npos; ++at)
      EXPECT_EQ(document.substr(at, 14), "/XYZ 72 770 0]");
  }
}

TEST(Links, InArchiveFilesStartNoPrograms) {
  TQXPDFDevice pdf;
  pdf.BeginDoc(595, 842, 72);
  pdf.FPDFAMode = vexaaLevelB;
  EXPECT_THROW(pdf.PSCreateHyperLink(0, 0, 1, 1, u"a", {}), Error);
  pdf.StartPage(595, 842);
  for (const char16_t* target : {u"file://a", u"Launch://a", u"LaunchN://a"})
    pdf.PSCreateHyperLink(0, 0, 1, 1, target, u"/S/X");
  EXPECT_TRUE(pdf.FAllAnnots.empty());
  pdf.PSCreateHyperLink(0, 0, 1, 1, u"a", u"/S/Named/N/NextPage");
  EXPECT_EQ(pdf.FAllAnnots.size(), 1u);
  EXPECT_TRUE(Has(pdf.FAllAnnots[0]->AsString(), "/A << /S/Named/N/NextPage >>"));
}

TEST(Annotations, TakeTheirPlaceFromPoints) {
  TQXPDFDevice pdf;
  pdf.BeginDoc(612, 792, 72);
  pdf.StartPage(612, 792);
  struct {
    std::vector<TQXPoint> points;
    int32_t mode;
    std::string written;
  } cases[] = {
      {{{10, 100}, {110, 120}}, 0, "/Subtype/Text/Rect [10 692 110 672]\r\n\r\n/P "},
      {{{10, 100}, {110, 120}}, 2, "/Rect [10 120 110 100]\r\n"},
      {{{10, 100}}, 0, "/Rect [0 0 0 0]\r\n/P "},
      {{}, 0, "/Subtype/Text\r\n/P "},
      {{{10, 700}, {50, 700}, {10, 690}, {50, 690}}, 2, "/QuadPoints [10 700 50 700 10 690 50 690 ]"},
  };
  for (const auto& c : cases) {
    TQXPDFLink* annotation =
        pdf.AddAnnot(c.points, "/Subtype/Text", c.mode, u"Contents=a (b)\r\n\r\nT=\u00E9\nT=2");
    std::string text = annotation->AsString();
    EXPECT_TRUE(Has(text, c.written)) << text;
    EXPECT_TRUE(Has(text, "/Contents(a \\(b\\))\n/T(\xFE\xFF")) << text;
    EXPECT_FALSE(Has(text, "/T(2)")) << "no key stands twice in a dictionary";
  }
  EXPECT_EQ(pdf.FieldNo, 6);

  TQXPDFLink* widget = pdf.CurrentPage->AddWidget({10, 100, 110, 120}, "/FT/Tx");
  widget->FPopup = static_cast<TQXPDFLink*>(pdf.FAllAnnots[0].get());
  std::string page = pdf.CurrentPage->AsReferenceString();
  EXPECT_EQ(widget->AsString(), "/Type /Annot\r\n/Subtype /Widget\r\n/Rect [10 672 110 692]\n/P " + page +
                                    " \r/F 4 \r/FT/Tx/Popup " + widget->FPopup->AsReferenceString() + "\n");
  pdf.EndPage();
  pdf.EndDoc();
  EXPECT_EQ(test::CheckPdf(test::FileBytes(pdf)), "");
  EXPECT_THROW(pdf.AddAnnot({}, "", 0, {}), Error) << "without a document";
}

}  // namespace
}  // namespace vexa
