// The contents of a merge field, with the face that a host sees.
#pragma once

#include <memory>

#include "platform/runtime/error.h"
#include "vexa/host/field_contents.h"
#include "wordproc/engine/merge/merge_contents.h"

namespace vexa {

class TQXDllRichText;

// A merge is complete, but the host could not answer for a field, which is empty now.
struct UnansweredField : Error {
  using Error::Error;
};

class TQXMMInsertTextContentsOLE final : public TQXMMInsertTextContents {
 public:
  explicit TQXMMInsertTextContentsOLE(TQXRTFDataCollectionBase& document);
  ~TQXMMInsertTextContentsOLE() override;
  static std::unique_ptr<TQXMMInsertTextContents> Create(TQXRTFDataCollectionBase& document);

  // Raises OnFieldGetText through the editor's link.
  void AskHost(TQXDllRichText& editor, std::u16string_view fieldName);

 private:
  class Face;
  std::unique_ptr<Face> face_;
};

}  // namespace vexa
