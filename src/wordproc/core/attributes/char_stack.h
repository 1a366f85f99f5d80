// Follows the paired text objects of a paragraph (hyperlinks, bookmarks, spans, codes): an opening one lays
// its style over the current character attributes, and its closing one takes it away again.
#pragma once

#include <vector>

#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TQXCharAttrStack {
 public:
  explicit TQXCharAttrStack(const TQXRTFDataCollectionBase* document) : document_(document) {}

  TQXCharAttr ca;  // the attributes in force

  // Objects come in the order of the text. True when one changed `ca`, or closed a pair.
  bool Handle(const TQXTextObj* object);
  void Push(int tag = 0) { saved_.push_back({ca, tag}); }
  bool Pop();
  void Clear();
  int Count() const { return static_cast<int>(saved_.size()); }
  bool Used() const { return used_ || !saved_.empty(); }  // `ca` holds something to apply
  void SetUsed(bool used) { used_ = used; }

 private:
  struct Saved {
    TQXCharAttr record;
    int tag;
  };
  const TQXRTFDataCollectionBase* document_;
  std::vector<Saved> saved_;
  bool used_ = false;
};

}  // namespace vexa
