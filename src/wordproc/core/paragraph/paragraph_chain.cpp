#include "wordproc/core/paragraph/paragraph_chain.h"

#include <utility>

#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {

namespace {
// Up to this length a walk is cheaper than a table of numbers.
constexpr int kShortChain = 8;
}  // namespace

// Children and templates join the list in front of what waits, so that no destructor has any to free.
void ParagraphDeleter::operator()(TParagraph* waiting) const {
  const auto takeOver = [&](ParagraphChain& chain) {
    if (!chain.first_) return;
    chain.last_->next_ = waiting;
    waiting = chain.first_;
    chain.first_ = chain.last_ = nullptr;
    chain.count_ = chain.rowCount_ = 0;
  };
  while (waiting) {
    TParagraph* par = std::exchange(waiting, waiting->next_);
    if (par->rare_) takeOver(par->rare_->templates);
    if (par->children_) takeOver(*par->children_);
    par->parent_ = par->next_ = par->prev_ = nullptr;
    par->chain_ = nullptr;
    delete par;
  }
}

ParagraphPtr TakeFirstParagraph(ParagraphPtr& list) {
  ParagraphPtr first = std::move(list);
  if (first && first->next_) {
    list.reset(std::exchange(first->next_, nullptr));
    list->prev_ = nullptr;
  }
  return first;
}

TQXRTFDataBlock* ParagraphChain::Block() const {
  return parent_ ? parent_->RTFData() : block_;
}

TParagraph* ParagraphChain::At(int index) const {
  if (index < 0 || index >= count_) return nullptr;
  if (index == count_ - 1) return last_;
  if (index < kShortChain) {
    TParagraph* par = first_;
    while (index-- > 0) par = par->next_;
    return par;
  }
  while (!numbered_ || numbered_->size() <= static_cast<size_t>(index)) NumberNext();
  return (*numbered_)[index];
}

int ParagraphChain::IndexOf(const TParagraph& member) const {
  if (member.chain_ != this) return -1;
  if (&member == last_) return count_ - 1;
  if (count_ <= kShortChain) {
    int index = 0;
    for (const TParagraph* par = member.prev_; par; par = par->prev_) ++index;
    return index;
  }
  while (!IsNumbered(member)) NumberNext();
  return member.indexInChain_;
}

bool ParagraphChain::IsNumbered(const TParagraph& member) const {
  const auto index = static_cast<size_t>(member.indexInChain_);
  return numbered_ && index < numbered_->size() && (*numbered_)[index] == &member;
}

void ParagraphChain::NumberNext() const {
  if (!numbered_) numbered_ = std::make_unique<std::vector<TParagraph*>>();
  TParagraph* par = numbered_->empty() ? first_ : numbered_->back()->next_;
  par->indexInChain_ = static_cast<int32_t>(numbered_->size());
  numbered_->push_back(par);
}

void ParagraphChain::ForgetNumbersBehind(const TParagraph* member) {
  if (TQXRTFDataBlock* block = Block()) {
    block->lastNumber_ = block->lastSection_ = {};
    block->ForgetListItems();
  }
  if (!member)
    numbered_.reset();
  else if (IsNumbered(*member))
    numbered_->resize(member->indexInChain_ + 1);
}

TParagraph* ParagraphChain::Insert(TParagraph* after, ParagraphPtr list) {
  if (!list) return nullptr;
  TQXRTFDataBlock* block = Block();
  TQXRTFProps* props = parent_ ? parent_->RTFProps() : block_->RTFProps();
  for (TParagraph* par = list.get(); par; par = par->next_) {
    if (par->RTFData() != block || par->RTFProps() != props) par->SetRTFData(block, props);
  }

  ForgetNumbersBehind(after);
  TParagraph* first = list.release();
  TParagraph* last = first;
  for (TParagraph* par = first; par; par = par->next_) {
    par->parent_ = parent_;
    par->chain_ = this;
    last = par;
    ++count_;
    rowCount_ += paragraph_tools::IsRow(par);
  }
  TParagraph*& link = after ? after->next_ : first_;
  last->next_ = link;
  (link ? link->prev_ : last_) = last;
  link = first;
  first->prev_ = after;
  return first;
}

ParagraphPtr ParagraphChain::Take(TParagraph& first, TParagraph& last) {
  ForgetNumbersBehind(first.prev_);
  (first.prev_ ? first.prev_->next_ : first_) = last.next_;
  (last.next_ ? last.next_->prev_ : last_) = first.prev_;
  first.prev_ = last.next_ = nullptr;
  for (TParagraph* par = &first; par; par = par->next_) {
    par->parent_ = nullptr;
    par->chain_ = nullptr;
    --count_;
    rowCount_ -= paragraph_tools::IsRow(par);
  }
  return ParagraphPtr(&first);
}

}  // namespace vexa
