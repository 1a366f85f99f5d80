// What one call of a host changes is one undo step, wherever the editor records any.
#pragma once

#include <optional>

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/busy_text.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

inline bool RecordsHostEdits(const TQXRTFDataCollectionBase& document) {
  return document.Cursor()->RecordsUndo() && !BusyText::Holds(&document);
}

// Meanwhile the operations of the block's paragraphs record themselves. Both may be missing, and the call may
// delete the block.
class HostStep {
 public:
  HostStep(TQXRTFDataCollectionBase* document, TQXRTFDataBlock* block)
      : document_(document && RecordsHostEdits(*document) ? document : nullptr), block_(block) {
    if (!document_) return;
    step_.emplace(*document_);
    if (!block_) return;
    wasOn_ = block_->ActivateUNDO();
    block_->SetActivateUNDO(true);
  }
  ~HostStep() {
    if (document_ && block_ && document_->Verify(block_)) block_->SetActivateUNDO(wasOn_);
  }
  HostStep(const HostStep&) = delete;
  HostStep& operator=(const HostStep&) = delete;

 private:
  TQXRTFDataCollectionBase* const document_;
  TQXRTFDataBlock* const block_;
  std::optional<UndoStep> step_;
  bool wasOn_ = false;
};

}  // namespace vexa
