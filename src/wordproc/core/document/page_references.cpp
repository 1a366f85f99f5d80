#include "wordproc/core/document/page_references.h"

#include "wordproc/core/document/document.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

// Building the index costs about as much as this many searches.
constexpr int kSearchesBeforeIndex = 24;

}  // namespace

void PageReferences::EndFormatting() {
  --formatting_;
  PagesMayChange();
}

template <class Visit>
void PageReferences::ForEachHolder(Visit visit) const {
  for (const auto& block : document_.Blocks()) {
    visit(Holder{.block = block.get()});
    if (block->standardPage_) visit(Holder{.page = block->standardPage_.get()});
    for (const auto& page : block->pages_) visit(Holder{.page = page.get()});
  }
}

void PageReferences::BuildIndex() {
  holders_.clear();
  alive_.clear();
  ForEachHolder([&](Holder holder) {
    const auto note = [&](const void* target, int line = -1) {
      if (!target) return;
      std::vector<Holder>& holders = holders_[target];
      if (holders.empty() || holders.back().page != holder.page || holders.back().block != holder.block)
        holders.push_back({.page = holder.page, .block = holder.block, .endLine = 0});
      if (line < 0) return;
      Holder& known = holders.back();
      if (known.endLine == 0) known.firstLine = line;
      known.endLine = line + 1;
    };
    if (holder.block) {
      alive_.insert(holder.block);
      note(holder.block->layout.parentTxtObject);
      return;
    }
    const TQXVirtPage& page = *holder.page;
    alive_.insert(&page);
    note(page.info.startPar);
    note(page.info.lastTextPar);
    for (int i = 0; i < page.LineCount(); ++i) note(page.Lines()[i].par, i);
    for (const auto& marker : page.DynamicObjects) note(marker->par);
    for (const auto& link : page.HoverRects()) note(link->dest);
    for (int i = 0; i < page.ImageRefCount(); ++i) note(page.ImageRef(i)->textobj);
    for (int i = 0; i < page.RTFDataCount(); ++i) {
      note(page.GetRTFData(i)->rtfData);
      note(page.GetRTFData(i)->txtobj);
    }
  });
  indexed_ = true;
}

template <class Visit>
void PageReferences::ForHoldersOf(const void* target, Visit visit) {
  if (formatting_ > 0 || (!indexed_ && ++searches_ <= kSearchesBeforeIndex)) return ForEachHolder(visit);
  if (!indexed_) try {
      BuildIndex();
    } catch (const std::bad_alloc&) {
      searches_ = 0;  // the index has to wait
      return ForEachHolder(visit);
    }
  if (holders_.empty()) return;
  const auto entry = holders_.extract(target);
  if (!entry) return;
  for (const Holder& holder : entry.mapped())
    if (holder.page ? alive_.contains(holder.page) : alive_.contains(holder.block)) visit(holder);
}

void PageReferences::Forget(const TParagraph* par) {
  ForHoldersOf(par, [&](Holder holder) {
    if (holder.page) holder.page->Forget(par, holder.firstLine, holder.endLine);
  });
}

void PageReferences::Forget(const TQXTextObj* object) {
  ForHoldersOf(object, [&](Holder holder) {
    if (holder.page)
      holder.page->Forget(object);
    else if (holder.block->layout.parentTxtObject == object)
      holder.block->layout.parentTxtObject = nullptr;
  });
}

void PageReferences::Forget(const TQXRTFDataBlock* block) {
  ForHoldersOf(block, [&](Holder holder) {
    if (holder.page) holder.page->Forget(block);
  });
  alive_.erase(block);
}

}  // namespace vexa
