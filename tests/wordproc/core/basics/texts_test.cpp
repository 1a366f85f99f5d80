/*
 * Checks the numbers of option members, the built-in texts and their replacement by another
 * language. The texts are looked up by id through QXLoadStr, whose answer for the file filter
 * depends on two global flags. QXLocalizeTexts asks a callback for a text by key and also sets the
 * global default unit from one of them.
 */
#include "wordproc/core/basics/texts.h"

#include <gtest/gtest.h>

#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/options.h"

namespace vexa {
namespace {

// Hosts and files hold these numbers.
TEST(Options, LastMembersHaveTheirBits) {
  // The last member of a set is checked because a member added or removed before it would shift
  // its number. A member with number 31 fills the last bit of a 32-bit set.
  EXPECT_EQ(qxcoPastedANSIDoesNotInheritParAttr, 31);
  EXPECT_EQ(qxAllowCreateTableInTable, 31);
  EXPECT_EQ(qxTriggerOpenDialogForSectionProps, 31);
  EXPECT_EQ(qxDontInheritAttributeBeforeSpace, 31);
  EXPECT_EQ(qxDontDrawObjectAnchors, 29);
  EXPECT_EQ(qxDontExpandHighlightIfFullCellIsSelected, 31);
  EXPECT_EQ(qxDontAdjustFloatingImagePosition, 31);
  EXPECT_EQ(qxfDontIgnoreEmptyHeader, 31);
  EXPECT_EQ(qxHideReporterBands, 29);
  EXPECT_EQ(qxKeepTogetherMergedRows, 12);
  EXPECT_EQ(soDontWriteOpenTagsAutsideOfStartPar, 24);
  EXPECT_EQ(loAlwaysAppendTextInTopLevel, 28);
  // Bit 32 does not fit into 32 bits, so the set has to convert to a 64-bit number, and the 1 must
  // be 64 bits wide before it is shifted.
  EXPECT_EQ(TQXPaintModes{qxpNoSaveDC}.ToBits(), uint64_t{1} << 32);
}

TEST(Texts, BuiltInOnes) {
  EXPECT_EQ(kQXTextCount, 115);
  EXPECT_EQ(QXLoadStr(meUndefinedInsertpoint), u"Insertpoint not defined. Provide tag or fieldname.");
  // Empty is a valid built-in text, here and for qxraTemporary below.
  EXPECT_EQ(QXLoadStr(meDecimalSeperator), u"");
  EXPECT_EQ(QXLoadStr(qxThumbnails), u"Thumbnails");
  EXPECT_EQ(QXPagePropertyKindName(qxIsFootnote), u"Unused");
  EXPECT_EQ(QXPagePropertyRangeName(qxraNotOnFirstPage), u"Not on first page");
  EXPECT_EQ(QXPagePropertyRangeName(qxraTemporary), u"");
  EXPECT_EQ(QXParagraphTag(qxIsSTDPar), "div");
  EXPECT_EQ(QXParagraphTag(qxIsTableRowGroup), "trgrop");
}

TEST(Texts, FileFilterGrowsWithTheFormats) {
  // The flags are global, so their values are kept here and put back at the end for the tests that
  // follow.
  const bool mime = QXMimeAvailable, docx = QXDocxAvailable;
  QXMimeAvailable = QXDocxAvailable = false;
  const std::u16string plain = QXLoadStr(meFilter);
  QXMimeAvailable = true;
  EXPECT_EQ(QXLoadStr(meFilter), QXLoadStr(meFilterMime));
  QXDocxAvailable = true;
  // The filter is put together at the time of the call: with both flags on, the custom part comes
  // first and "|" joins it to the MIME part.
  EXPECT_EQ(QXLoadStr(meFilter), QXLoadStr(meFilterCustom) + u"|" + QXLoadStr(meFilterMime));
  QXMimeAvailable = QXDocxAvailable = false;
  EXPECT_EQ(QXLoadStr(meFilter), plain);
  QXMimeAvailable = mime;
  QXDocxAvailable = docx;
}

TEST(Texts, AnotherLanguage) {
  auto speak = [](std::u16string unit) {
    // The callback refers to the local unit, so it may be asked only while speak runs. With
    // nullopt the built-in text stays, as for meReading.
    QXLocalizeTexts([&](std::string_view key) -> std::optional<std::u16string> {
      if (key == "QXString/meDefaultUnit_INCH_or_CM") return unit;
      if (key == "QXString/meReady") return u"Bereit";
      if (key == "QXString/HFK/qxIsHeader") return u"Kopf";
      if (key == "QXString/HFR/qxraOnAllPages") return u"Alle Seiten";
      return std::nullopt;
    });
  };
  speak(u"cm");
  EXPECT_EQ(QXDefaultUnit, QXUnit::Centimetre);
  EXPECT_EQ(QXLoadStr(meReady), u"Bereit");
  EXPECT_EQ(QXLoadStr(meReading), u"reading ...");
  EXPECT_EQ(QXPagePropertyKindName(qxIsHeader), u"Kopf");
  EXPECT_EQ(QXPagePropertyRangeName(qxraOnAllPages), u"Alle Seiten");
  // "Inches" is not a known unit name and leaves the centimetres from the call before. "Inch" is
  // known and switches.
  speak(u"Inches");
  EXPECT_EQ(QXDefaultUnit, QXUnit::Centimetre);
  speak(u"Inch");
  EXPECT_EQ(QXDefaultUnit, QXUnit::Inch);
}

}  // namespace
}  // namespace vexa
