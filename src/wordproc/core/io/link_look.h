// How a document shows its links. It keeps that for all of them at once (special_text.h), which no other
// program knows, so writers give it to the text of each link.
#pragma once

#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class LinkLook {
 public:
  LinkLook() = default;
  explicit LinkLook(TQXRTFDataCollectionBase& document);  // the palette gets its colours

  // What styles and spans say around the link holds against it. A table of contents has no colours.
  void ApplyTo(TQXCharAttr& text, const TQXCharAttr& around, bool inContents);
  // Whether a link looks otherwise than the document shows links, so that a reader must go by its text.
  bool TextDecides() const { return textDecides_; }

 private:
  TQXCharAttr shown_;
  bool textDecides_ = false;
};

}  // namespace vexa
