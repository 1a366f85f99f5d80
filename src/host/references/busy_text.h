// While a document is laid out, painted, loaded or saved, that work holds its paragraphs and objects. So a
// handler of an event that comes from there cannot delete them.
#pragma once

#include "platform/runtime/error.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// Lives for the time of such an event.
class BusyText {
 public:
  explicit BusyText(const TQXRTFDataCollectionBase* document) : document_(document), outer_(innermost_) {
    innermost_ = this;
  }
  ~BusyText() { innermost_ = outer_; }
  BusyText(const BusyText&) = delete;
  BusyText& operator=(const BusyText&) = delete;

  static bool Holds(const TQXRTFDataCollectionBase* document) {
    for (const BusyText* busy = innermost_; busy; busy = busy->outer_)
      if (busy->document_ == document) return true;
    return false;
  }
  // For the methods that delete. Throws during such an event.
  static void Refuse(const TQXRTFDataCollectionBase* document) {
    if (Holds(document))
      throw Error("The text cannot be changed this way while it is laid out, painted, loaded or saved");
  }

 private:
  static inline thread_local const BusyText* innermost_ = nullptr;

  const TQXRTFDataCollectionBase* const document_;
  const BusyText* const outer_;
};

}  // namespace vexa
