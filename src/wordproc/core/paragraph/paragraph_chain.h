// An owned list of sibling paragraphs: the top level of a text block, the children of a paragraph, or its
// templates. It keeps the links and nothing else: no undo is recorded and the cursor is not told.
#pragma once

#include <memory>
#include <vector>

#include "wordproc/core/paragraph/paragraph_types.h"

namespace vexa {

class ParagraphChain {
 public:
  explicit ParagraphChain(TQXRTFDataBlock& block) : block_(&block) {}
  explicit ParagraphChain(TParagraph& parent) : parent_(&parent) {}
  ParagraphChain(const ParagraphChain&) = delete;
  ParagraphChain& operator=(const ParagraphChain&) = delete;
  ~ParagraphChain() { Clear(); }

  TParagraph* First() const { return first_; }
  TParagraph* Last() const { return last_; }
  int Count() const { return count_; }
  int RowCount() const { return rowCount_; }  // of the members that are rows of a table
  // Both take constant time, but for numbering once what lies behind the latest change.
  TParagraph* At(int index) const;  // nullptr outside
  int IndexOf(const TParagraph& member) const;

  // The list's paragraphs, with all below them, take the block and the properties of the chain's owner.
  // Returns the first of them. Without `after` they go to the front.
  TParagraph* Insert(TParagraph* after, ParagraphPtr list);
  TParagraph* Append(ParagraphPtr list) { return Insert(last_, std::move(list)); }
  ParagraphPtr Take(TParagraph& first, TParagraph& last);
  ParagraphPtr TakeAll() { return first_ ? Take(*first_, *last_) : nullptr; }
  void Clear() { TakeAll(); }

 private:
  friend class TParagraph;
  friend struct ParagraphDeleter;
  TQXRTFDataBlock* Block() const;
  bool IsNumbered(const TParagraph& member) const;
  void NumberNext() const;
  void ForgetNumbersBehind(const TParagraph* member);

  TParagraph* first_ = nullptr;
  TParagraph* last_ = nullptr;
  TParagraph* parent_ = nullptr;
  TQXRTFDataBlock* block_ = nullptr;                            // only for a top level
  mutable std::unique_ptr<std::vector<TParagraph*>> numbered_;  // the first members of a long chain
  int count_ = 0;
  int rowCount_ = 0;
};

// Cuts the first paragraph off a list outside any tree.
ParagraphPtr TakeFirstParagraph(ParagraphPtr& list);

}  // namespace vexa
