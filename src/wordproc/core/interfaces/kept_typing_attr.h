// Keeps the attributes for typing, whatever is typed, loaded or deleted in the scope.
#pragma once

#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"

namespace vexa {

class KeptTypingAttr {
 public:
  explicit KeptTypingAttr(const TQXRTFDataCollectionBase& document)
      : typing_(*document.DefaultAttr()), kept_(typing_.CA()) {}
  // Text without attributes of its own gets these meanwhile.
  KeptTypingAttr(const TQXRTFDataCollectionBase& document, const TQXCharAttr& meanwhile)
      : KeptTypingAttr(document) {
    typing_.SetCA(meanwhile);
  }
  KeptTypingAttr(const KeptTypingAttr&) = delete;
  KeptTypingAttr& operator=(const KeptTypingAttr&) = delete;
  ~KeptTypingAttr() { typing_.SetCA(kept_); }

 private:
  TQXOwnedCharAttrInterface& typing_;
  const TQXCharAttr kept_;
};

}  // namespace vexa
