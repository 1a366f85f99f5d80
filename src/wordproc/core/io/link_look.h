// How a document shows its links, but for those whose text has its look. It keeps that for all of them at
// once (special_text.h), which no other program knows, so writers give it to the text of each link.
#pragma once

#include <cstdint>

#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// Whether the text of a link says how it looks. A look that a host has chosen for links is that of all.
bool TextHasLook(const TQXTextObj& link, const TQXRTFDataCollectionBase& document);

// A bit of attr::HTMLSyntax in the style of a link: it has the colour that the document gives links, also
// where the text around it has one of its own.
constexpr uint32_t kHasColourOfLinks = 16;
// Whether the document gives it one.
bool HasColourOfLinks(const TQXTextObj& link, const TQXRTFDataCollectionBase& document);

class LinkLook {
 public:
  LinkLook() = default;
  explicit LinkLook(TQXRTFDataCollectionBase& document);  // the palette gets its colours

  // Whether the text of this link is shown so.
  bool IsOf(const TQXTextObj& link);
  // What styles and spans say around the link holds against it. A table of contents has no colours.
  void ApplyTo(TQXCharAttr& text, const TQXCharAttr& around, bool inContents);
  // Whether a link that was written looks otherwise, so that a reader must go by the text of all.
  bool TextDecides() const { return textDecides_; }

 private:
  const TQXRTFDataCollectionBase* document_ = nullptr;
  TQXCharAttr shown_;
  bool textDecides_ = false;
};

}  // namespace vexa
