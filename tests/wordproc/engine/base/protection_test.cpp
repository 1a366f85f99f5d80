#include <gtest/gtest.h>

#include "support/engines.h"

namespace vexa {
namespace {

// What is refused at every position and at the end: to overwrite, split, insert, join and delete.
std::string Refusals(TestEngine& test, TParagraph& par, TProtectProp settings) {
  test.engine.SetProtectedProp(settings);
  std::string text;
  for (int pos = 0; pos <= par.CharCount(); ++pos) {
    const TQXProtectedMode refused = test.engine.IsProtected(&par, pos, false);
    if (pos > 0) text += ' ';
    if (refused == TQXProtectedMode{}) text += '-';
    for (int flag = qxNoOverwrite; flag <= qxNoDeleteChar; ++flag)
      if (refused.Has(static_cast<TQXProtectedModeFlag>(flag))) text += "osijd"[flag];
  }
  return text;
}

TEST(Protection, OfCharacters) {
  TestEngine test(u"a\n");
  const uint32_t locked = test.Attr(u"Arial", 12, {afsProtected});
  test.Par(0).Append(u"bc", locked);
  test.Par(1).Append(u"d", locked);
  EXPECT_EQ(Refusals(test, test.Par(0), {}), "- - - -");
  EXPECT_EQ(Refusals(test, test.Par(0), {ppProtected}), "- od osid -");
  EXPECT_EQ(Refusals(test, test.Par(1), {ppProtected}), "oid -");

  test.engine.DisableProtection();
  EXPECT_EQ(Refusals(test, test.Par(1), {ppProtected}), "- -");
}

TEST(Protection, LooksBackOneParagraphOnly) {
  TestEngine test;
  const uint32_t locked = test.Attr(u"Arial", 12, {afsProtected});
  for (int i = 0; i < 100; ++i) test.Body().AppendNewPar()->Append(u"x", locked);
  int asked = 0;
  test.engine.OnCheckProtection = [&](TParagraph&, int, TQXProtectedMode&, bool) { ++asked; };
  EXPECT_EQ(Refusals(test, *test.Body().LastPar(), {ppProtected}), "oid -");
  EXPECT_EQ(asked, 2);
}

TEST(Protection, OfFields) {
  TestEngine test(u"a");
  TParagraph& par = test.Par();
  TQXTextObj* opening = par.AppendNewObjectPair(qxobjMergeField, u"b", 0);
  EXPECT_EQ(Refusals(test, par, {ppIsInsertpoint}), "- od - od -");
  EXPECT_EQ(Refusals(test, par, {ppIsMergedText}), "- - osijd osij -");
  EXPECT_EQ(Refusals(test, par, {ppAllExceptForEditFields}), "osijd osijd osijd osijd osijd");

  opening->Include(qxobjWithinEditable);
  opening->EndTag()->Include(qxobjWithinEditable);
  EXPECT_EQ(Refusals(test, par, {ppAllExceptForEditFields}), "osijd osijd - ojd osijd");
  EXPECT_EQ(
      Refusals(test, par, {ppAllExceptForEditFields, ppNoNewParagraphsInEditFields, ppAllowEditAtTextEnd}),
      "osijd osijd sj osjd ojd");
}

TEST(Protection, OfSingleObjects) {
  TestEngine test;
  test.Par().AppendTextObject(u"page", 0);
  TQXTextObj* custom = test.Par().AppendTextObject(u"other", 0);
  EXPECT_EQ(Refusals(test, test.Par(), {ppIsTextObject, ppNoEditBeforeProtection}), "oid od -");
  EXPECT_EQ(Refusals(test, test.Par(), {ppIsTextObject, ppIsTextObjectCustom}), "- od -");
  custom->NeedEvents().OnCheckProtection = [](EngineLink&, TQXTextObj&) { return false; };
  EXPECT_EQ(Refusals(test, test.Par(), {ppIsTextObject}), "od - -");
}

TEST(Protection, OfARowReachesItsCellsWithoutAsking) {
  TestEngine test;
  TParagraph* row = test.Par().AppendNewTable()->AppendNewRow();
  TParagraph* cell = row->AppendNewCell();
  test.engine.SetProtectedProp({ppParProtected});
  EXPECT_FALSE(test.engine.IsProtectedRow(row, false));
  row->SetParProtected(true);
  test.engine.OnCheckProtection = [](TParagraph&, int, TQXProtectedMode& mode, bool) { mode = {}; };
  EXPECT_EQ(Refusals(test, *cell, {ppParProtected}), "osijd");
  EXPECT_TRUE(test.engine.IsProtectedRow(row, false));
  EXPECT_FALSE(test.engine.IsProtectedRow(row, true));
}

TEST(PairedObjects, AreFollowedAcrossParagraphs) {
  TestEngine test(u"a\nwithin\nc");
  TQXTextObj* outer = test.Par(0).AppendNewObject(qxobjBookmark, ObjectHalf::Opening, 0);
  test.Par(0).AppendNewObjectPair(qxobjBookmark, u"b", 0);
  test.Par(2).AppendNewObject(qxobjBookmark, ObjectHalf::Closing, 0);
  test.Par(2).Append(u"d", 0);

  EXPECT_EQ(test.engine.OpenCodeAt(&test.Par(0), 1, {qxobjBookmark}), nullptr);
  EXPECT_EQ(test.engine.OpenCodeAt(&test.Par(0), 3, {qxobjBookmark}), test.Par(0).GetObjectRef(2));
  EXPECT_EQ(test.engine.OpenCodeAt(&test.Par(2), 1, {qxobjBookmark}), outer);
  EXPECT_EQ(test.engine.OpenCodeAt(&test.Par(2), 99, {qxobjBookmark}), nullptr);
  EXPECT_EQ(test.engine.ParListedBefore(&test.Par(0), &test.Par(2), 5, 0), tsTRUE);
  EXPECT_EQ(test.engine.ParListedBefore(&test.Par(2), &test.Par(0), 0, 5), tsFALSE);

  const auto hidden = [&] {
    std::string marks;
    for (const TParagraph* par = &test.Par(); par; par = par->Next()) {
      for (const uint32_t word : par->CharAttr()) marks += word & kCharHidden ? '#' : '.';
      marks += par->Has(qxstHidden) ? '!' : '|';
    }
    return marks;
  };
  test.engine.HideEmbeddedText(true, qxobjBookmark, qxstHidden);
  EXPECT_EQ(hidden(), "...#.|......!#..|");
  test.engine.HideEmbeddedText(false, qxobjBookmark, qxstHidden);
  EXPECT_EQ(hidden(), ".....|......|...|");
}

}  // namespace
}  // namespace vexa
