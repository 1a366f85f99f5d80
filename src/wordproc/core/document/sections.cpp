// The page layouts of a document's sections, and which header or footer a page gets.
#include <algorithm>
#include <utility>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/block_kinds.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/print_parameter.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

TQXPagePropertyRange SideOfPage(const SpecialTextQuery& page) {
  return page.printedNr % 2 == 0 ? qxraOnEvenPages : qxraOnOddPages;
}

// The ranges that are looked for by name, the best first.
std::vector<TQXPagePropertyRange> PreferredRanges(const SpecialTextQuery& page) {
  const TQXPagePropertyRange side = SideOfPage(page);
  if (page.sectionID > 0) {
    if (page.titlePage) return {qxraOnFirstPage, side};
    return {side};
  }
  if (page.titlePage && page.sectionID == 0) {
    if (page.lastPage) return {qxraOnFirstPage, qxraOnLastPage, side};
    return {qxraOnFirstPage, side};
  }
  return {page.lastPage ? qxraOnLastPage : qxraNotOnFirstAndLastPages, side};
}

bool RangeCoversPage(TQXPagePropertyRange range, const SpecialTextQuery& page) {
  switch (range) {
    case qxraOnAllPages: return true;
    case qxraOnFirstPage: return page.titlePage;
    case qxraNotOnFirstPage: return !page.titlePage;
    case qxraOnLastPage: return page.lastPage;
    case qxraNotOnLastPage: return !page.lastPage;
    case qxraNotOnFirstAndLastPages: return !page.titlePage && !page.lastPage;
    default: return range == SideOfPage(page);
  }
}

// One for all pages shows where no other does, also when it is older.
TQXRTFDataBlock* FirstThatCovers(const BlockIndex::Blocks& blocks, const SpecialTextQuery& page) {
  TQXRTFDataBlock* general = nullptr;
  for (TQXRTFDataBlock* block : blocks) {
    if (!RangeCoversPage(block->Range(), page)) continue;
    if (block->Range() != qxraOnAllPages) return block;
    if (!general) general = block;
  }
  return general;
}

}  // namespace

TQXRTFSectionProps* TQXRTFDataCollectionBase::NewSection(int id) {
  auto section = std::make_unique<TQXRTFSectionProps>(nullptr, header_.get(), id);
  section->Clear();
  section->SetRTFData(this);
  lastSectionID_ = std::max(lastSectionID_, id);
  return sectionsByID_[id] = sections_.emplace_back(std::move(section)).get();
}

TQXRTFSectionProps* TQXRTFDataCollectionBase::FindSectionProps(int id) const {
  const auto found = sectionsByID_.find(id);
  return found == sectionsByID_.end() ? nullptr : found->second;
}

TQXRTFSectionProps* TQXRTFDataCollectionBase::GetSectionProps(int id) {
  if (id <= 0) return header_.get();
  TQXRTFSectionProps* found = FindSectionProps(id);
  return found ? found : NewSection(id);
}

TQXRTFSectionProps* TQXRTFDataCollectionBase::AddSectionProps() {
  // A file may have named any number, the highest too.
  int id = std::max(lastSectionID_, 0);
  do id = id == INT32_MAX ? 1 : id + 1;
  while (FindSectionProps(id));
  return NewSection(id);
}

void TQXRTFDataCollectionBase::DeleteSectionProps(int id) {
  const auto entry = sectionsByID_.extract(id);
  if (!entry) return;
  const auto owner = std::ranges::find(sections_, entry.mapped(), &std::unique_ptr<TQXRTFSectionProps>::get);
  removedSections_.push_back(std::move(*owner));
  sections_.erase(owner);
}

void TQXRTFDataCollectionBase::ClearSectionProps() {
  for (const auto& block : blocks_) {
    for (TParagraph* par = block->_FirstPar(); par; par = par->Next()) {
      par->Exclude(paprNewSection);
      par->SetSectionID(0);
    }
  }
  std::ranges::move(sections_, std::back_inserter(removedSections_));
  sections_.clear();
  sectionsByID_.clear();
}

TQXRTFSectionProps* TQXRTFDataCollectionBase::SectionProperty(int index) const {
  if (index < 0 || index >= SectionPropertyCount())
    throw Error("Wrong index in GetSectionProperty!\r(Hint: Use GetSectionProps() with par.SectionID)");
  return sections_[index].get();
}

TQXRTFSectionProps* TQXRTFDataCollectionBase::GetPageProps(int pageNr) {
  const TQXRTFDataBlock* body = Find(qxIsBody, qxraOnAllPages, u"*");
  const TQXVirtPage* page = body ? body->GetAPage(pageNr) : nullptr;
  TQXRTFSectionProps* section = page ? FindSectionProps(page->SectionID()) : nullptr;
  return section ? section : header_.get();
}

// Not by its page: the layout counts pages anew where their numbers begin anew.
TQXRTFSectionProps* TQXRTFDataCollectionBase::GetPageProps(const TParagraph* par) {
  TQXRTFSectionProps* section = par ? par->CurrentSection() : nullptr;
  return section ? section : header_.get();
}

TQXRTFSectionProps* TQXRTFDataCollectionBase::GetCurrPageProps() {
  return GetPageProps(cursor_->ActiveParagraph());
}

TQXRTFSectionProps* TQXRTFDataCollectionBase::GetLogicalPageProps() {
  const auto [par, pos] = cursor_->Place();
  if (!par || par->layout.pageNr < 0 || par->Document() != this) return header_.get();
  const TQXRTFDataBlock& block = *par->RTFData();
  if (IsHeaderOrFooter(&block)) return GetSectionProps(block.UsedForSectionID());

  int pageNr = par->layout.pageNr;
  if (const int line = pos > 0 ? par->LineOfPos(pos) : -1; line >= 0 && line < par->LineCount())
    pageNr = std::max(pageNr, par->Lines()[line].pageNum);
  const TQXRTFDataBlock* body = Find(qxIsBody, qxraOnAllPages, u"*");
  const TQXVirtPage* page = body ? body->GetAPage(pageNr) : nullptr;
  if (!page) return header_.get();

  const PageBox& box = page->Device();
  const auto across = [&](int length) { return QXMulDiv(length, kTwipsPerInch, props_->XPixelsPerInch()); };
  const auto down = [&](int length) { return QXMulDiv(length, kTwipsPerInch, props_->YPixelsPerInch()); };
  logicalPageProps_->SetSelect({qxsec_PageSize, qxsec_Margins});
  TQXLayout& layout = logicalPageProps_->Layout();
  layout.paperw = across(box.width);
  layout.paperh = down(box.height);
  layout.margl = across(box.left);
  layout.margr = across(box.right);
  layout.margt = down(box.top);
  layout.margb = down(box.bottom);
  return logicalPageProps_.get();
}

bool TQXRTFDataCollectionBase::HasLandscapeSections() const {
  return std::ranges::any_of(sections_, [](const auto& section) {
    return section->Select().Has(qxsec_PageSize) && section->Landscape();
  });
}

bool TQXRTFDataCollectionBase::HasSpecialTextForLastPage() const {
  const TQXPrintHeaderFooter choice = PrintParameter()->printHeaderFooter;
  return choice == qxrNotOnLastPage || choice == qxrNotOnFirstAndLastPages ||
         FindAny({qxIsHeader, qxIsFooter}, {qxraOnLastPage, qxraNotOnFirstAndLastPages, qxraNotOnLastPage});
}

SpecialText TQXRTFDataCollectionBase::FindSpecialText(const SpecialTextQuery& query) {
  const TQXPagePropertyKind kind = query.kind;
  SpecialTextQuery page = query;
  TQXRTFDataBlock* offered = nullptr;
  bool useOffered = false;
  for (const auto* ask : {&EditorEvents().OnGetSpecialText, &std::as_const(OnGetSpecialText)})
    if (*ask && !useOffered)
      (*ask)(*this, query.formatted, query.pageNr + 1, kind, page.lastPage, useOffered, offered);
  if (useOffered) return {offered, true};

  const std::u16string pageName = u"#" + IntToStr16(query.pageNr + 1);
  if ((kind == qxIsHeader && Has(qxfAutomaticHeaderOnEachPage)) ||
      (kind == qxIsFooter && Has(qxfAutomaticFooterOnEachPage))) {
    TQXRTFDataBlock* own = Get(kind, qxraOnGivenPageNr, pageName);
    if (own->Empty()) own->FirstPar()->AClear();
    return {own};
  }
  if (TQXRTFDataBlock* own = Find(kind, qxraOnGivenPageNr, pageName)) return {own};
  for (const TQXPagePropertyRange range : PreferredRanges(page))
    if (TQXRTFDataBlock* found = Find(kind, range, u"*", query.sectionID)) return {found};
  TQXRTFDataBlock* covering = FirstThatCovers(blockIndex_.OfUse(kind, query.sectionID), page);
  const bool isOfSection = covering && query.sectionID > 0;
  return {offered && !isOfSection ? offered : covering};
}

}  // namespace vexa
