#include "wordproc/core/document/section_pages.h"

#include <utility>

#include "wordproc/core/document/text_block.h"
#include "wordproc/core/pages/page.h"

namespace vexa {

void SectionPages::Forget(int index) {
  if (const int section = std::exchange(sections_[static_cast<size_t>(index)], kUnknown); section != kUnknown)
    --counts_[section];
}

void SectionPages::PageMayChange(int index) {
  if (index < 0 || index >= std::ssize(sections_) || sections_[static_cast<size_t>(index)] == kUnknown)
    return;
  Forget(index);
  unknown_.push_back(index);
}

int SectionPages::Count(const TQXRTFDataBlock& body, int sectionID) {
  const int pages = body._PageListCount();
  const auto note = [&](int index) {
    int& section = sections_[static_cast<size_t>(index)];
    if (section == kUnknown) ++counts_[section = body.GetAPage(index)->SectionID()];
  };
  for (; std::ssize(sections_) > pages; sections_.pop_back()) Forget(static_cast<int>(sections_.size()) - 1);
  for (const int index : std::exchange(unknown_, {}))
    if (index < std::ssize(sections_)) note(index);
  while (std::ssize(sections_) < pages) {
    sections_.push_back(kUnknown);
    note(static_cast<int>(sections_.size()) - 1);
  }
  const auto found = counts_.find(sectionID);
  return found == counts_.end() ? 0 : found->second;
}

}  // namespace vexa
