// While a document is laid out, painted, loaded or saved, that work holds its paragraphs, objects and pages.
// So the handler of an event that comes from there can change only what it is given.
#pragma once

#include "platform/runtime/error.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// Lives for the time of such an event.
class BusyText {
 public:
  explicit BusyText(const TQXRTFDataCollectionBase* document, const TParagraph* given = nullptr)
      : document_(document), given_(given), outer_(innermost_) {
    innermost_ = this;
  }
  ~BusyText() { innermost_ = outer_; }
  BusyText(const BusyText&) = delete;
  BusyText& operator=(const BusyText&) = delete;

  // Whether such work holds the document. With a paragraph: whether it holds that one, which it does not if
  // the handler was given it.
  static bool Holds(const TQXRTFDataCollectionBase* document, const TParagraph* par = nullptr) {
    for (const BusyText* busy = innermost_; busy; busy = busy->outer_)
      if (busy->document_ == document && (!par || par != busy->given_)) return true;
    return false;
  }
  // Throws an Error where Holds is true.
  static void Refuse(const TQXRTFDataCollectionBase* document, const TParagraph* par = nullptr) {
    if (Holds(document, par))
      throw Error("The text cannot be changed this way while it is laid out, painted, loaded or saved");
  }

 private:
  static inline thread_local const BusyText* innermost_ = nullptr;
  const TQXRTFDataCollectionBase* const document_;
  const TParagraph* const given_;
  const BusyText* const outer_;
};

}  // namespace vexa
