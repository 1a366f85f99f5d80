#include "pdf/objects/page.h"
#include "pdf/objects/pdf_file.h"
#include "platform/runtime/numbers.h"

namespace vexa {

TQXPDFPages::TQXPDFPages(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
TQXPDFPages::~TQXPDFPages() = default;

void TQXPDFPages::AddPage(std::unique_ptr<TQXPDFPage> page) {
  page->FParentPages = this;
  FList.push_back(std::move(page));
}

// Readers find a page faster when no node has too many kids. A few pages at the end get no node of their own.
void TQXPDFPages::MakeIntermediateNodes() {
  constexpr size_t kMostKidsOfRoot = 110, kKidsOfNode = 100, kFewPages = 5;
  if (parentpages || FList.size() <= kMostKidsOfRoot) return;
  for (size_t i = 0; i < FList.size(); ++i) {
    if (i % kKidsOfNode == 0 && i + kFewPages < FList.size()) {
      FPageKidPages.push_back(std::make_unique<TQXPDFPages>(Owner));
      FPageKidPages.back()->parentpages = this;
    }
    FList[i]->FParentPages = FPageKidPages.back().get();
    FPageKidPages.back()->FWritePageList.push_back(FList[i].get());
  }
}

void TQXPDFPages::WriteIt() {
  MakeIntermediateNodes();
  UpdateXRef();
  Owner->RawWriteLN(ObjStart());
  Owner->RawWriteLN("/Type/Pages");
  std::string count = "/Count " + IntToStr(PageCount());
  if (!FPageKidPages.empty()) {
    WriteListReferences("Kids", PointersOf(FPageKidPages));
    Owner->RawWriteLN(count);
    Owner->RawWriteLN(">>\r\nendobj");
    for (const auto& node : FPageKidPages) node->WriteIt();
    return;
  }
  std::vector<TQXCustomPDFType*> pages(FWritePageList.begin(), FWritePageList.end());
  if (pages.empty()) pages = PointersOf(FList);
  Owner->RawWriteLN(count);
  WriteListReferences("Kids", pages);
  if (parentpages) Owner->RawWriteLN("/Parent " + parentpages->AsReferenceString());
  Owner->RawWriteLN(">>\r\nendobj");
  for (TQXCustomPDFType* page : pages) page->WriteIt();
}

}  // namespace vexa
