#include "pdf/objects/object.h"

#include <gtest/gtest.h>

#include "support/pdf_readers.h"
#include "written_document.h"

namespace vexa {
namespace {

using namespace std::string_literals;

std::string StringText(std::u16string_view value) {
  TQXPDFDevice device;
  return TQXPDFString(&device, value).AsString();
}

TEST(Objects, Strings) {
  EXPECT_EQ(StringText(u"a(b"), "(a\\(b)");
  EXPECT_EQ(StringText(u"\u00E9"), "(\xE9)");
  EXPECT_EQ(StringText(u"\u00E9\n"), "(\\351\\012)");
  EXPECT_EQ(StringText(u"\u2603"), "(\\376\\377&\\003)");
  EXPECT_EQ(StringText(std::u16string(99, u'x')), "(" + std::string(99, 'x') + ")");
  EXPECT_EQ(StringText(std::u16string(101, u'x')), "(" + std::string(100, 'x') + "\\\r\nx)");
}

TEST(Objects, TextsOfOtherWriters) {
  TQXPDFDevice device;
  TQXPDFNull object(&device);
  EXPECT_EQ(object.EncryptClean(u"a(b"), "a\\(b");
  EXPECT_EQ(object.EncryptClean(u"\u00E9"), "\xFE\xFF\0\xE9"s);
  EXPECT_EQ(object.EncryptClean(u"\u00E9", false, false), "\xFF\xFE\xE9\0"s);
  EXPECT_EQ(object.EncryptClean(u"\u00E9", true), "\\351");
  EXPECT_EQ(object.EncryptClean(u"A", false, true, true), "\xFE\xFF\0A"s);
  EXPECT_EQ(object.EncryptHex(u"A"), "<feff0041>");
  EXPECT_EQ(object.EncryptHex(u""), "<>");
  EXPECT_EQ(object.EncryptHexNoFFFE(u"A"), "<0041>");

  TQXPDFNumArray numbers(&device);
  for (int i = 1; i <= 20; ++i) numbers.Append(i);
  EXPECT_EQ(numbers.AsString(), "[ 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19\n20 ]");
}

TEST(Objects, NumbersBelongToTheFirstReference) {
  TQXPDFDevice pdf;
  std::string document = test::WriteDocument(pdf, 1, [&] {
    TQXPDFNull first(&pdf), second(&pdf), lost(&pdf), later(&pdf);
    for (TQXPDFNull* object : {&first, &second}) object->FNoStartEndCodes = true;
    int32_t number = second.AsReferenceNr();
    EXPECT_EQ(second.AsReferenceNr(), number);
    first.WriteIt();
    EXPECT_EQ(first.FObjNumber, number + 1);
    int64_t start = pdf.OutputPosition();
    second.WriteIt();
    EXPECT_EQ(second.FObjNumber, number);
    EXPECT_EQ(pdf.XRef()[size_t(number)].offset, start);
    later.FWriteInUpdateNr = 1;
    EXPECT_EQ(later.AsReferenceString(), "0 0 R");
    lost.AsReferenceNr();  // is never written: a free entry

    std::vector<TQXCustomPDFType*> list;
    start = pdf.OutputPosition();
    first.WriteListReferences("Kids", list);
    EXPECT_EQ(pdf.OutputPosition(), start);
  });
  EXPECT_EQ(test::CheckPdf(document), "");
  size_t table = document.find("xref\r\n0 ");
  ASSERT_NE(table, std::string::npos);
  size_t firstLine = document.find("\r\n", table + 8) + 2, trailer = document.find("trailer\n<<\n", table);
  EXPECT_EQ((trailer - firstLine) % 20, 0u);
  EXPECT_EQ(document.substr(firstLine, 20), "0000000000 65535 f\r\n");
}

TEST(Objects, HostMayWriteThemItself) {
  TQXPDFDevice pdf;
  TQXPDFNull object(&pdf), orphan(nullptr);
  EXPECT_THROW(orphan.WriteIt(), Error);
  TQXCustomPDFType* seen = nullptr;
  pdf.FOnWriteObject = [&](TQXPDFFile&, TQXCustomPDFType& written) { seen = &written; };
  object.WriteIt();
  EXPECT_EQ(seen, &object);
}

}  // namespace
}  // namespace vexa
