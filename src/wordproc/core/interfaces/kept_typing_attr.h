// Keeps the attributes for typing, and whether they come from the text, whatever is typed, loaded or deleted
// in the scope.
#pragma once

#include "platform/runtime/restored.h"
#include "wordproc/core/cursor/text_place.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

class KeptTypingAttr {
 public:
  explicit KeptTypingAttr(TQXRTFDataCollectionBase& document)
      : typing_(*document.DefaultAttr()), kept_(typing_.CA()), ofText_(document.state.typingAttr) {}
  // Text without attributes of its own gets these meanwhile.
  KeptTypingAttr(TQXRTFDataCollectionBase& document, const TQXCharAttr& meanwhile)
      : KeptTypingAttr(document) {
    typing_.SetCA(meanwhile);
  }
  // The same with those of a character.
  explicit KeptTypingAttr(TextPlace place)
      : KeptTypingAttr(*place.par->Document(),
                       place.par->RTFProps()->Attributes().GetCharAttr(place.par->GetCharAttr(place.pos))) {}
  KeptTypingAttr(const KeptTypingAttr&) = delete;
  KeptTypingAttr& operator=(const KeptTypingAttr&) = delete;
  ~KeptTypingAttr() { typing_.SetCA(kept_); }

 private:
  TQXOwnedCharAttrInterface& typing_;
  const TQXCharAttr kept_;
  const Restored<std::optional<DocumentState::TypingAttr>> ofText_;
};

}  // namespace vexa
