// Large and deep trees.
#include <malloc.h>
#include <pthread.h>

#include <ctime>

#include "support/trees.h"
#include "wordproc/core/nesting.h"

namespace vexa {
namespace {

// Work that grows with the square would take 20 times as long for each item of the large size.
void ExpectInStepWithSize(int large, const std::function<void(int)>& work) {
  const auto secondsPerItem = [&](int size) {
    const std::clock_t start = std::clock();
    work(size);
    return double(std::clock() - start) / CLOCKS_PER_SEC / size;
  };
  const double small = secondsPerItem(large / 20);
  EXPECT_LT(secondsPerItem(large), small * 8);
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
    EXPECT_EQ(par->ParNr(), count - 1);
    CopyAndCompare(tree);
  });
}

TEST(ParagraphSizes, ALongTable) {
  ExpectInStepWithSize(50'000, [](int count) {
    Tree tree("");
    TParagraph& table = *tree.First()->AppendNewTable();
    for (int i = 0; i < count; ++i) table.AppendNewRow()->AppendNewCell(false, 2)->AppendRun(u"cell", 0);
    for (int i = count; i-- > 0;) ASSERT_EQ(table.GetCell(i, 1)->RowNr(), i);
    EXPECT_TRUE(table.CheckTable().onlyRows);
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

TEST(ParagraphSizes, ThreeMillionCharactersTakeLessThanFortyMegabytes) {
  const auto allocated = [] { return mallinfo2().uordblks + mallinfo2().hblkhd; };
  const size_t before = allocated();
  Tree tree("");
  for (int i = 0; i < 6000; ++i) {
    TParagraph* par = tree.Body().AppendNewPar();
    while (par->CharCount() < 500) par->AppendRun(u"ten chars ", 0);
  }
  if (allocated() == before) GTEST_SKIP() << "this allocator keeps no count";
  EXPECT_LT(allocated() - before, 40'000'000u);
}

void* WorkOnDeepTrees(void*) {
  Tree tree("");
  TParagraph* par = tree.First();
  while (par->Depth() + 3 <= kMaxNesting) par = par->AppendNewTable()->AppendNewRow()->AppendNewCell();
  TParagraph& table = *par->ParentParentTable();
  par->AppendRun(u"deep", 0);
  par->MakeLine(0).height = 7;
  for (const bool align : {false, true}) {
    WidthRange range;
    table.UpdateMinMaxWidth(100'000, align, range);
    EXPECT_GT(par->layout.isWidth, 0);
  }
  EXPECT_EQ(table.Height(false), 7);
  CopyAndCompare(tree);

  // A host may ignore the limit.
  for (int i = 0; i < 100'000; ++i) par = par->AppendChild();
  EXPECT_TRUE(table.IncludeProp(paprDebugMarker));
  EXPECT_EQ(table.CreateCopy(&tree.Body())->TotalLength(), table.TotalLength());
  return nullptr;
}

TEST(ParagraphSizes, DeepTreesFitASmallStack) {
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, 1 << 20);
  pthread_t thread;
  ASSERT_EQ(pthread_create(&thread, &attributes, WorkOnDeepTrees, nullptr), 0);
  pthread_join(thread, nullptr);
  pthread_attr_destroy(&attributes);
}

}  // namespace
}  // namespace vexa
