// A file that is appended to a text may have styles of the same names that look different. While this lives,
// the file is read as if it had a document of its own. Its styles get numbers behind their names afterwards,
// so that all text goes on looking as it did.
#pragma once

#include <cstdint>

#include "wordproc/core/document/document.h"

namespace vexa {

class AppendedStyles {
 public:
  explicit AppendedStyles(TQXRTFDataCollectionBase& document);
  ~AppendedStyles();
  AppendedStyles(const AppendedStyles&) = delete;
  AppendedStyles& operator=(const AppendedStyles&) = delete;

 private:
  void Settle(TParagraph* first);

  TQXRTFDataCollectionBase& document_;
  TQXRTFDataCollectionBase aside_;  // holds the styles of the text that was there
  bool separates_ = false;          // the shared properties have a bit for one more document
  int paragraphsBefore_ = 0, lastBlockBefore_ = 0;
};

}  // namespace vexa
