// What a document can hold thousands of must not cost more for each the more there are.
#include <gtest/gtest.h>

#include <ctime>

#include "pdf/objects/outline.h"
#include "pdf/objects/structure_tree.h"
#include "written_document.h"

namespace vexa {
namespace {

using Fill = std::function<void(TQXPDFDevice& pdf, int count)>;

double Seconds(const Fill& fill, int count) {
  double best = 1e9;
  for (int i = 0; i < 3; ++i) {
    TQXPDFDevice pdf;
    pdf.FCompressStreamMethod = qxCompressNone;
    std::clock_t start = std::clock();
    test::WriteDocument(pdf, 1, [&] { fill(pdf, count); });
    best = std::min(best, double(std::clock() - start) / CLOCKS_PER_SEC);
  }
  return best;
}

Fill Entries(int32_t mode) {
  return [mode](TQXPDFDevice& pdf, int count) {
    for (int i = 0; i < count; ++i)
      pdf.AddOutlineNode(TQXPDFOutlineNode::CreateStd(&pdf, u"x", {}, 0, 0, 0, 0, 0, 0), mode, 0);
  };
}

TEST(Growth, IsInStepWithTheCount) {
  struct {
    const char* what;
    Fill fill;
  } cases[] = {
      {"links and names",
       [](TQXPDFDevice& pdf, int count) {
         for (int i = 0; i < count; ++i) {
           std::u16string name =
               u"name " + std::u16string(1, char16_t(0x4E00 + i % 20000)) + char16_t(i / 20000 + 65);
           pdf.AddDestName(name, i, i, true);
           pdf.CurrentPage->AddIndexLink({0, 0, 10, 10}, pdf.TargetOf(name), {});
         }
       }},
      {"outline entries side by side", Entries(1)},
      {"outline entries inside each other", Entries(4)},
      {"outline entries at the top", Entries(5)},
      {"structure elements",
       [](TQXPDFDevice& pdf, int count) {
         TQXPDFStructElement* table = pdf.FCatalog->FStructTreeRoot->Add();
         for (int i = 0; i < count; ++i) {
           TQXPDFStructElement* cell = table->AddChild(pdf.CurrentPage.get());
           cell->AddSeq(pdf.CurrentPage.get());
           cell->AddSeq(pdf.CurrentPage.get());
         }
       }},
  };
  constexpr int kFew = 4000, kFactor = 10;
  for (const auto& c : cases) {
    double few = Seconds(c.fill, kFew), many = Seconds(c.fill, kFew * kFactor);
    EXPECT_LT(many, few * kFactor * 5) << c.what;
  }
}

}  // namespace
}  // namespace vexa
