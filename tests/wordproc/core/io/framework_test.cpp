/*
 * Checks the parts that readers and writers share: option strings, the merging of numbering
 * styles, embedded elements, the registry of object classes, text taken from packages, RTF bytes
 * and unit conversion. The tests are independent of each other, and each builds its own document,
 * registry or package where it needs one. Results are compared as plain values, so a changed
 * default or rounding shows up directly.
 */
#include <gtest/gtest.h>

#include "support/documents.h"
#include "wordproc/core/io/abstract_interfaces.h"
#include "wordproc/core/io/number_format.h"
#include "wordproc/core/io/reader.h"
#include "wordproc/core/io/registry.h"
#include "wordproc/core/io/text_bytes.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

TEST(FormatOptions, WordsAddUpAndPathsStayAsWritten) {
  const auto document = EmptyDocument();
  TQXCustomTextReader reader(*document);
  // Words are matched whole and without regard to case: nostylesx does not count as nostyles, and
  // the -noimages inside the quoted path stays part of the path, comma included. No word here
  // names noNumStyles, yet it is expected to be set.
  reader.SetOptions(u"HTML-UTF8bom,-nostylesx,-ImgPath:\"/Srv/-noimages,/\",-WaitForFragment,-codepage1251");
  EXPECT_TRUE(reader.opt.utf8 && reader.opt.waitForFragment && reader.opt.noNumStyles);
  EXPECT_FALSE(reader.opt.noStyles || reader.opt.noImages);
  EXPECT_EQ(reader.opt.imgPath, u"/Srv/-noimages,/");
  EXPECT_EQ(reader.opt.codePage, 1251);

  // A second string does not start from nothing: utf8 stays on from the first call, while
  // waitForFragment goes back to off. Of two opposite words the later one decides.
  reader.SetOptions(u"X-nonumstyles,-usenumstyles,-NoStyles");
  EXPECT_TRUE(reader.opt.utf8 && reader.opt.noStyles);
  EXPECT_FALSE(reader.opt.noNumStyles || reader.opt.waitForFragment);

  TQXRTFDataCollectionBase withoutProperties;
  EXPECT_THROW(TQXCustomTextReader{withoutProperties}, Error);
}

TEST(ReaderWriter, NumberingThatTheDocumentHasIsNotAddedAgain) {
  const auto document = EmptyDocument();
  TQXRTFNumberStyleCollection& styles = document->RTFProps()->NumberStyles();
  // An empty collection makes the count at the end depend on nothing but the styles added below.
  styles.ClearStyles();
  const auto add = [&](int group, int level, int indent) {
    TQXRTFNumberingStyle* style = styles.Add();
    style->SetGroup(group);
    style->SetLevelInGroup(level);
    style->SetIndent(indent);
    return style;
  };
  const int single = add(0, 0, 100)->ID();
  add(5, 1, 200);
  const int secondLevel = add(5, 2, 300)->ID();

  TQuorileReaderWriter reading(*document);
  // The first style equals the single one, and group 1 equals the document's group 5 level by
  // level. Group 2 shares its first level but has 999 instead of 300 in the second, so it may not
  // be merged.
  const std::array read{add(0, 0, 100), add(1, 1, 200), add(1, 2, 300), add(2, 1, 200), add(2, 2, 999)};
  for (int i = 0; i < 5; ++i) reading.AddNumMap(70 + i, read[i]->ID(), read[i]);
  reading.OptimizeNumberStyles();
  // Number 70 now leads to the document's own style and 72 to level 2 of group 5. A number without
  // an entry, such as 7, comes back unchanged.
  EXPECT_EQ(reading.MapNumber(70), single);
  EXPECT_EQ(reading.MapNumber(72), secondLevel);
  EXPECT_EQ(reading.MapNumber(7), 7);
  // Eight styles were added and three duplicates go, which leaves five. The group that stays moves
  // from 2 to 7, so it cannot run into the document's group 5.
  ASSERT_EQ(styles.Count(), 5);  // the group that differs in one level stays whole
  EXPECT_EQ(read[3]->Group(), 7);
}

TEST(ReaderWriter, EmbeddedElementsAreFoundByIdentifierOrLocation) {
  const auto document = EmptyDocument();
  TQuorileReaderWriter mail(*document);
  // The reference to the first element is used after the second was added, so adding must not move
  // the elements already there.
  auto &a = mail.AddEmbeddedElement(), &b = mail.AddEmbeddedElement();
  // The first 11 characters differ from element to element, and a running number follows them.
  EXPECT_NE(a.cid.substr(0, 11), b.cid.substr(0, 11));
  EXPECT_EQ(b.cid.substr(11), u"0002");
  // The search ignores the angle brackets around an identifier as well as upper and lower case.
  a.cid = u"<Logo>";
  b.location = u"http://x/B.png";
  EXPECT_EQ(mail.FindEmbeddedElement(u"logo"), &a);
  EXPECT_EQ(mail.FindEmbeddedElement(u"http://x/b.png"), &b);
  EXPECT_FALSE(mail.FindEmbeddedElement(u""));
}

TEST(Registry, TheLastObjectClassWinsAndTheEventOverAll) {
  static constexpr std::string_view kJpg[] = {"JPG"};
  const TQXObjectClass early{{"Early", nullptr}, nullptr, kJpg}, late{{"Late", nullptr}, nullptr, kJpg};
  TQuorileBasicEnviroment first, registry;
  // One class is listed twice on purpose: each registration counts and has to be taken back
  // separately.
  first.RegisterQXObject({&early, &late, &late});
  registry.Assign(&first);
  const auto classOf = [&](std::u16string_view name) {
    return registry.GetQXObjectForExtension(nullptr, name);
  };
  EXPECT_EQ(classOf(u"early"), &early);
  EXPECT_EQ(classOf(u"tqxobject"), &TQXObject::kClass);
  EXPECT_EQ(classOf(u""), nullptr);
  // With one of its two registrations gone the later class still wins. After the second removal
  // the earlier one shows through again.
  for (int listed = 2; listed > 0; --listed) {
    EXPECT_EQ(classOf(u".jpg"), &late);
    registry.UnRegisterQXObject({&late});
  }
  EXPECT_EQ(classOf(u".jpg"), &early);
  // The handler is asked before the list, so it brings back a class that is no longer registered.
  registry.OnCreateObject = [&](TQXRTFDataCollectionBase*, std::u16string_view) { return &late; };
  EXPECT_EQ(classOf(u".jpg"), &late);
}

TEST(Package, AnEntryOfOddLengthLosesOnlyItsHalfCharacter) {
  struct OneEntry : TQXIoZIPInterfaceAbstract {
    bool OpenRead(TStream&, Unfolding&) override { return true; }
    bool OpenWrite(TStream&) override { return false; }
    bool Close() override { return true; }
    int FileCount() const override { return 1; }
    std::u16string Filename(int) const override { return u"a"; }
    bool AddFromStream(std::u16string_view, TStream&) override { return false; }
    bool ExtractToStream(std::u16string_view name, TStream& out) override {
      // The five bytes are a byte order mark, a whole 16-bit A and half of a B. The literal is
      // split because the A would otherwise be read as another digit of the hex escape, and the
      // length is passed because of the zero byte.
      return name == u"a" && out.Write(
                                 "\xFF\xFE"
                                 "A\0B",
                                 5) == 5;
    }
  } package;
  EXPECT_EQ(package.ExtractToString(u"a"), u"A");
  EXPECT_EQ(package.ExtractToString(u"b"), u"");
}

TEST(TextBytes, PicturesInRtfKeepEachByteAndLettersHaveEscapes) {
  // Behind \bin and a count, that many characters go out as raw bytes, even braces and
  // backslashes: in the first row 4 covers U+0081, the brace, the backslash and the euro sign, and
  // the next letter is escaped again. The word may be in capitals and lack the space, and a count
  // beyond the end takes what there is. An escaped backslash, a negative count or a longer word
  // such as \bins starts no data.
  const std::pair<std::u16string_view, std::string_view> texts[] = {
      {u"\u0141\\bin4 \u0081}\\\u20AC\u0141", "{\\uc0\\u321}\\bin4 \x81}\\\x80{\\uc0\\u321}"},
      {u"\\BIN2\u0081\u0082\u0141", "\\BIN2\x81\x82{\\uc0\\u321}"},
      {u"\\bin99 \u0081\u0082", "\\bin99 \x81\x82"},
      {u"\\\\bin1 \u0141", "\\\\bin1 {\\uc0\\u321}"},
      {u"\\bin-1 \u0141", "\\bin-1 {\\uc0\\u321}"},
      {u"\\bins1 \u0141", "\\bins1 {\\uc0\\u321}"},
  };
  for (const auto& [text, bytes] : texts)
    for (const RtfEscapes escapes : {RtfEscapes::BeyondAscii, RtfEscapes::BeyondSystem})
      EXPECT_EQ(RtfBytes(text, escapes), bytes);
  // The two modes differ for letters that the system code page has but ASCII lacks: é becomes
  // either its number 233 or the single byte E9.
  EXPECT_EQ(RtfBytes(u"é", RtfEscapes::BeyondAscii), "{\\uc0\\u233}");
  EXPECT_EQ(RtfBytes(u"é", RtfEscapes::BeyondSystem), "\xE9");
}

TEST(NumberFormat, AnInchInEveryUnit) {
  // An inch has 1440 twips, 914400 EMU or 96 pixels, which makes 635 EMU and a fifteenth of a
  // pixel for each twip.
  EXPECT_EQ(QXTwipsToEMU(1440), 914400);
  EXPECT_EQ(QXEMUToTwips(914400), 1440);
  EXPECT_EQ(QXTwipsToInchStr(1440), "1.00in");
  EXPECT_EQ(QXTwipsToPixelStr(1440), "96.00px");
}

}  // namespace
}  // namespace vexa
