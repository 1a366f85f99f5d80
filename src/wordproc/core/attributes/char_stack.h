// Follows the paired text objects of a paragraph (hyperlinks, bookmarks, spans, codes): an opening one lays
// its style over the current character attributes, and its closing one takes it away again.
#pragma once

#include <memory>

#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TQXCharAttrStack {
 public:
  explicit TQXCharAttrStack(const TQXRTFDataCollectionBase* document) : document_(document) {}

  TQXCharAttr ca;  // the attributes in force

  // Objects come in the order of the text. True when one changed `ca`, or closed a pair.
  bool Handle(const TQXTextObj* object);
  void Push(int tag = 0);
  bool Pop();
  void Clear();
  int Count() const { return saved_ ? saved_->count : 0; }
  bool Used() const { return used_ || saved_; }  // `ca` holds something to apply
  void SetUsed(bool used) { used_ = used; }

 private:
  struct Saved {
    ~Saved();
    TQXCharAttr record;
    int tag, count;
    std::shared_ptr<Saved> below;
  };
  const TQXRTFDataCollectionBase* document_;
  std::shared_ptr<Saved> saved_;  // copies share it: each line takes one, and a thousand spans may be open
  bool used_ = false;
};

}  // namespace vexa
