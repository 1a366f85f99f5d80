/*
 * Checks the table that stores each distinct set of character attributes once and hands out its
 * index, together with the stack that works out the attributes in force inside nested object
 * pairs. The table tests build records with RecordOf, intern them and compare the indexes, so the
 * order of the GetIndex calls in a test fixes the numbers it expects. Other tests cover merging of
 * style bits, the fonts a document uses, and the start and end tags fed to the stack.
 */
#include "wordproc/core/attributes/attr_cache.h"

#include <gtest/gtest.h>

#include <ctime>

#include "support/documents.h"
#include "support/growth.h"
#include "wordproc/core/attributes/char_stack.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

TQXCharAttr RecordOf(std::initializer_list<std::pair<int, int>> values) {
  TQXCharAttr record;
  for (const auto& [code, value] : values) record.Set(code, value);
  return record;
}

// Index 0 is the empty record, so the first real record gets 1. A word passed to GetNewIndex
// carries flags beside its index, and the result has the same flags: hidden 1 plus a colour
// becomes hidden 2.
TEST(AttrCache, IndexesAreHandedOutInOrderAndWordsKeepTheirFlags) {
  TQXAttrCache table;
  EXPECT_EQ(table.GetIndex({}), 0u);
  EXPECT_EQ(table.GetIndex(RecordOf({{attr::CharFont, 0}})), 1u);
  EXPECT_EQ(table.GetNewIndex(kCharHidden | 1, attr::CharColor, 4), kCharHidden | 2);
  // A value of -1 takes the code out of the record. Entry 2 without its colour equals entry 1, so
  // that index comes back and no new entry is made.
  EXPECT_EQ(table.GetNewIndex(2, attr::CharColor, -1), 1u);
  EXPECT_EQ(table.GetNewIndex(kCharHyphen | 1, attr::CharFont, -1), kCharHyphen);
  // Only entries 0 to 2 exist here; an index past the end reads as an empty record.
  EXPECT_TRUE(table.GetCharAttr(3).Empty());
}

TEST(AttrCache, ChangedEntriesAreFoundByWhatTheyHoldNow) {
  TQXAttrCache table;
  const TQXCharAttr small = RecordOf({{attr::CharFontSize, 800}}),
                    large = RecordOf({{attr::CharFontSize, 2000}});
  // Entry 1 now holds the large size, so the small one is no longer found there and gets entry 2.
  table.OverrideCharAttr(table.GetIndex(small), large);
  EXPECT_EQ(table.GetIndex(small), 2u);
  // Entries 1 and 2 both become large, and the lookup answers with the lower one. The small size
  // has no entry left and is added as 3.
  table.EnumCharAttr([&](int, TQXCharAttr& record) { record = large; });
  EXPECT_EQ(table.GetIndex(large), 1u);
  EXPECT_EQ(table.GetIndex(small), 3u);
}

TEST(AttrCache, InterningDoesNotSlowDownAsTheTableGrows) {
  const auto ticksFor = [](int different) {
    TQXAttrCache table;
    TQXCharAttr record;
    const std::clock_t start = std::clock();
    // The number of lookups is the same for both table sizes, so a difference in time comes from
    // the size of the table alone.
    for (int i = 0; i < 1'000'000; ++i) {
      record.Set(attr::CharFontSize, i % different);
      table.GetIndex(record);
    }
    // The one extra entry is the empty record at index 0; a font size of 0 is still a record of
    // its own.
    EXPECT_EQ(table.CharAttrCount(), different + 1);
    return std::clock() - start;
  };
  // A search through the list would take a hundred times as long.
  ExpectAtMostTimes(8, 10, 1000, ticksFor);
}

TEST(AttrCache, MergesAndComparesStylesBitByBit) {
  const auto styles = [](int mask, int on) {
    return RecordOf({{attr::CharStyleMask, mask}, {attr::CharStyleON, on}});
  };
  // The second record wins where its mask has a bit: the masks join to 3 | 5 = 7, and the bits
  // that are on become (3 & ~5) | 4 = 6.
  EXPECT_EQ(TQXAttrCache::MergeCharAttr(styles(3, 3), styles(5, 4)), styles(7, 6));
  // When just one of the two codes is present, it stands for both: the styles named are set and
  // switched on.
  EXPECT_EQ(TQXAttrCache::MergeCharAttr({}, RecordOf({{attr::CharStyleON, 1}})), styles(1, 1));
  EXPECT_EQ(TQXAttrCache::MergeCharAttr({}, RecordOf({{attr::CharStyleMask, 1}})), styles(1, 1));

  TQXCharAttr common = TQXAttrCache::MergeCharAttr(styles(7, 3), RecordOf({{attr::CharFontSize, 900}}));
  // A style bit stays only if both masks have it and both sides agree. Of the shared bits 1 and 2,
  // bit 1 is on in one and off in the other, so 2 remains. The font size goes because the second
  // record has none.
  TQXAttrCache::RemoveDifferentProps(common, styles(3, 2));
  EXPECT_EQ(common, styles(2, 2));
}

TEST(AttrCache, ListsTheFontsOfADocument) {
  const auto document = EmptyDocument();
  TQXRTFProps& props = *document->RTFProps();
  TQXAttrCache& table = props.Attributes();
  table.Clear();
  const int rare = props.AddFontName(u"Rare"), common = props.AddFontName(u"Common");
  TParagraph& paragraph = *document->FirstBodyPar();
  paragraph.Insert(0, u"a", RecordOf({{attr::CharFont, rare}, {attr::CharCharset, 204}}));
  paragraph.Insert(1, u"bb", RecordOf({{attr::CharFont, common}}));
  table.GetIndex(RecordOf({{attr::CharFont, 0}}));
  table.GetIndex(RecordOf({{attr::CharColor, 1}}));
  props.NumberStyles().ClearStyles();
  props.ParStyles().AddStyle(u"A")->ASetFontName(u"Styled");

  const FontCharsetList list = table.GetFontCharsetList(*document);
  EXPECT_EQ(list.pairs, (std::vector<FontCharsetList::Pair>{
                            {u"Arial", 1}, {u"Rare", 204}, {u"Common", 1}, {u"Styled", 1}}));
  // One element for each table entry, giving its place in pairs. Entries 0 and 4 name no font and
  // get -1; entry 3 uses font 0, which is the first pair.
  EXPECT_EQ(list.pairOfAttr, (std::vector{-1, 1, 2, 0, -1}));

  TStringList favourites;
  table.GetFontFavorites(document.get(), favourites, 10);
  // Common comes first although Rare was added earlier; it covers two characters against one.
  // Whatever stands before these two is left open.
  EXPECT_TRUE(favourites.CommaText().ends_with(u"Common,Rare"));
}

TEST(CharAttrStack, PairsLayTheirStylesOverTheText) {
  const auto document = EmptyDocument();
  document->RTFProps()->SetStylesheetQXCSS(u"a.x=CharFontSize:900;CharWidth:50;");
  TParagraph& paragraph = *document->FirstBodyPar();
  TQXTextObj* link = paragraph.AppendNewObjectPair(qxobjHyperlink, u"a", 0);
  TQXTextObj* span = paragraph.AppendNewObjectPair(qxobjSPANStyle, u"b", 0);
  link->SetStyleName(u"x");
  // The pair's own width of 70 wins over the 50 of its style, while the font size of the style
  // shows through.
  link->MakeStyle()->ASet(attr::CharWidth, 70);
  span->SetStyleName(u"unknown");

  TQXCharAttrStack stack(document.get());
  EXPECT_TRUE(stack.Handle(link));
  EXPECT_EQ(stack.ca, RecordOf({{attr::CharFontSize, 900}, {attr::CharWidth, 70}}));
  // The unknown style changes nothing, so the answer is false, yet the pair counts as open: the
  // end of link is refused until span has ended.
  EXPECT_FALSE(stack.Handle(span));
  EXPECT_FALSE(stack.Handle(link->EndTag()));
  EXPECT_TRUE(stack.Handle(span->EndTag()));
  EXPECT_TRUE(stack.Handle(link->EndTag()));
  EXPECT_TRUE(stack.ca.Empty());
  EXPECT_FALSE(stack.Used());

  document->SetFormatOptionsEx3({qxfDisableAllNestedObjectStyles});
  EXPECT_FALSE(stack.Handle(link));
}

}  // namespace
}  // namespace vexa
