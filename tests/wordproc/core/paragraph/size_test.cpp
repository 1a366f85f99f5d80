// Large and deep trees.
#include <malloc.h>

#include <ctime>

#include "platform/runtime/limits.h"
#include "support/growth.h"
#include "support/small_stack.h"
#include "support/trees.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

// Work that grows with the square would take 20 times as long for each item of the large size.
void ExpectInStepWithSize(int large, const std::function<void(int)>& work) {
  const auto secondsPerItem = [&](int size) {
    const std::clock_t start = std::clock();
    work(size);
    return double(std::clock() - start) / CLOCKS_PER_SEC / size;
  };
  ExpectAtMostTimes(8, large / 20, large, secondsPerItem);
}

void CopyAndCompare(const Tree& tree) {
  Tree other("");
  int length = 0;
  for (TParagraph* par = tree.First(); par; par = par->NextPar())
    length += other.Body().AppendPar(par->CreateCopy(&other.Body()))->TotalLength() - par->TotalLength();
  EXPECT_EQ(length, 0);
  EXPECT_EQ(CheckDocument(other.Document()), "");
}

TEST(ParagraphSizes, ManyParagraphs) {
  ExpectInStepWithSize(200'000, [](int count) {
    Tree tree("");
    TParagraph* par = tree.First();
    for (int i = 1; i < count; ++i) (par = par->AppendNewPar())->AppendRun(u"Some words of text", 0);
    int nr = 0;
    for (par = tree.First(); par; par = par->Next()) ASSERT_EQ(par->ParNr(), nr++);
    tree.First()->DeleteParagraph();
    EXPECT_EQ(tree.Body().LastPar()->ParNr(), count - 2);
    CopyAndCompare(tree);
  });
}

TEST(ParagraphSizes, EachParagraphOfALongSectionKnowsIt) {
  ExpectInStepWithSize(40'000, [](int count) {
    Tree tree("a|b");
    TParagraph& mark = tree[u"b"];
    const int first = tree.First()->StartNewSection()->SectionID();
    for (int i = 0; i < count; ++i) tree.Body().AppendNewPar(true);
    for (TParagraph* par = tree.First(); par; par = par->Next()) ASSERT_EQ(par->CurrentSectionID(), first);

    const TParagraph& last = *tree.Body().LastPar();
    const int second = mark.StartNewSection()->SectionID();
    EXPECT_EQ(last.CurrentSectionID(), second);
    mark.Exclude(paprNewSection);
    EXPECT_EQ(last.CurrentSectionID(), first);
    tree.First()->DeleteParagraph();
    EXPECT_EQ(last.CurrentSectionID(), 0);
  });
}

TEST(ParagraphSizes, ALongTable) {
  ExpectInStepWithSize(50'000, [](int count) {
    Tree tree("");
    TParagraph& table = *tree.First()->AppendNewTable();
    for (int i = 0; i < count; ++i) table.AppendNewRow()->AppendNewCell(false, 2)->AppendRun(u"cell", 0);
    for (int i = 0; i < table.RowCount(); ++i) ASSERT_EQ(table.GetCell(i, 1)->RowNr(), i);
    EXPECT_TRUE(table.CheckTable().onlyRows);
    table.RowLast()->SetParagraphType(qxIsSTDPar);
    EXPECT_EQ(table.RowCount(), count - 1);
    CopyAndCompare(tree);
  });
}

TEST(ParagraphSizes, ALongParagraph) {
  ExpectInStepWithSize(5'000'000, [](int count) {
    Tree tree("");
    TParagraph& par = *tree.First();
    while (par.CharCount() < count) par.AppendRun(u"ten chars ", 0);
    par.SplitAt(count / 2);
    par.DeleteParagraphEnd();
    EXPECT_EQ(par.CharCount(), count);
    CopyAndCompare(tree);
  });
}

size_t Allocated() {
  return mallinfo2().uordblks + mallinfo2().hblkhd;
}

TEST(ParagraphSizes, APartKeepsNoRoomForWhatWasSplitOff) {
  Tree tree("");
  for (int i = 0; i < 1000; ++i) tree.First()->AppendNewObject(qxobjTextObject, 0);
  const size_t before = Allocated();
  for (TParagraph* par = tree.First(); par->CharCount() > 1;) par = par->SplitAt(1);
  if (Allocated() == before) GTEST_SKIP() << "this allocator keeps no count";
  EXPECT_LT(Allocated() - before, 2'000'000u);
}

TEST(ParagraphSizes, ThreeMillionCharactersTakeLessThanFortyMegabytes) {
  const size_t before = Allocated();
  Tree tree("");
  for (int i = 0; i < 6000; ++i) {
    TParagraph* par = tree.Body().AppendNewPar();
    while (par->CharCount() < 500) par->AppendRun(u"ten chars ", 0);
  }
  if (Allocated() == before) GTEST_SKIP() << "this allocator keeps no count";
  EXPECT_LT(Allocated() - before, 40'000'000u);
}

void WorkOnDeepTrees() {
  Tree tree("");
  TParagraph* par = tree.First();
  while (par->Depth() + 3 <= kMaxNesting) par = par->AppendNewTable()->AppendNewRow()->AppendNewCell();
  TParagraph& table = *par->ParentParentTable();
  par->AppendRun(u"deep", 0);
  par->MakeLine(0).height = 7;
  EXPECT_EQ(table.Height(false), 7);
  CopyAndCompare(tree);

  // A host may ignore the limit.
  for (int i = 0; i < 100'000; ++i) par = par->AppendChild();
  EXPECT_TRUE(table.IncludeProp(paprDebugMarker));
  EXPECT_EQ(table.CreateCopy(&tree.Body())->TotalLength(), table.TotalLength());
}

TEST(ParagraphSizes, DeepTreesFitASmallStack) {
  OnStackOfOneMegabyte(WorkOnDeepTrees);
}

}  // namespace
}  // namespace vexa
