#include <ctime>

#include "outline_format.h"
#include "support/growth.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

class Size : public OutlineDocument {
 protected:
  // Eight times the work may take thirty times as long; time that grows with the square takes sixty-four.
  void ExpectTimeInStep(int count, const std::function<void(int)>& work) {
    const auto time = [&](int size) {
      const std::clock_t start = std::clock();
      work(size);
      document.Clear();
      return std::max<std::clock_t>(std::clock() - start, CLOCKS_PER_SEC / 500);
    };
    ExpectAtMostTimes(30, count / 8, count, time);
  }
};

TEST_F(Size, ALongTableIsInsertedAndUndone) {
  NotingEngine engine(document);
  engine.SetEditOptions({qxActivateUndo});
  document.Cursor()->SetRTFEngine(&engine);
  ExpectTimeInStep(16000, [&](int rows) {
    std::string table = "[[a|b]";
    for (int i = 1; i < rows; ++i) table += "|[a|b]";
    Given("xy", 1);
    Insert(table + "]|z");
    document.Undo();
    EXPECT_EQ(Text(), "xy");
  });
}

TEST_F(Size, LaidOutParagraphsAreDeletedOneByOne) {
  for (const int onAPage : {50, 40000})  // as the cells of a row
    ExpectTimeInStep(40000, [&](int count) {
      TQXRTFDataBlock& body = *document.Body();
      for (int i = 0; i < count; ++i) body.GetPages(i / onAPage)->AddLine({.par = body.AppendNewPar()}, 0);
      while (body._FirstPar()) body._FirstPar()->DeleteParagraph();
    });
}

TEST_F(Size, EachOfManySectionsFindsItsHeaderAndCountsItsPages) {
  ExpectTimeInStep(8000, [&](int count) {
    TQXRTFDataBlock& body = *document.Body();
    for (int i = 0; i < count; ++i)
      document.Append(qxIsHeader, qxraOnAllPages, {}, document.AddSectionProps()->SectionID());
    for (int i = 0; i < count; ++i) {
      document.SetNewSectionIDInReformat(i + 1);
      ASSERT_EQ(body.GetPages(i)->FindRTFData(qxIsHeader)->rtfData, document.Items(i + 1));
      ASSERT_EQ(document.GetSectionProps(i + 1)->PageCount(), 1);
    }
    body.GetPages(count - 2)->info.sectionID = count;  // as a layout does when it opens the page again
    EXPECT_EQ(document.GetSectionProps(count)->PageCount(), 2);
    EXPECT_EQ(document.GetSectionProps(count - 1)->PageCount(), 0);
    body.DeletePagesFrom(count - 1);
    EXPECT_EQ(document.GetSectionProps(count)->PageCount(), 1);
  });
}

TEST_F(Size, ManyFootnotesAreNamedFoundAndWalked) {
  ExpectTimeInStep(8000, [&](int count) {
    for (int i = 0; i < count; ++i)
      document.Append(qxIsFootnote, qxraOnAllPages, document.UniqueName(qxIsFootnote, u"N"))->FirstPar();
    for (TParagraph* par = document.FirstPar(); par; par = par->GlobalNext()) {
      ASSERT_EQ(document.Find(qxIsFootnote, qxraOnAllPages, par->RTFData()->Name()), par->RTFData());
      document.LoopAllPar([&](auto, auto) { --count; }, par->RTFData());
    }
    EXPECT_EQ(count, 0);
  });
}

}  // namespace
}  // namespace vexa
