// The undo state of a document: which stack it uses, and whether changes are recorded. Callers use the
// document's operations and the two scopes below.
#pragma once

#include <memory>

#include "platform/runtime/component.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/undo/tail_markers.h"
#include "wordproc/core/undo/undo_types.h"

namespace vexa {

class TQuorileUndoObject;

// A component, so that it hears of the end of a shared stack.
class DocumentUndo : public TComponent {
 public:
  explicit DocumentUndo(TQXRTFDataCollectionBase& document);
  ~DocumentUndo() override;  // takes the document's records off a shared stack, whatever is locked

  bool Recording() const;
  bool InUndoOrRedo() const;
  void Forget();  // drops the records whatever is locked, when something that they refer to goes
  int Level() const { return level_; }               // of the brackets that are open
  bool TextChanged() const { return textChanged_; }  // by the last undo or redo

  TailMarkers tailMarkers;  // of the step that is being applied

  // While a record restores its state, which must not be recorded in turn.
  class Restoring {
   public:
    Restoring(DocumentUndo& undo, bool changesText);
    ~Restoring() { undo_.busy_ = false; }
    Restoring(const Restoring&) = delete;
    Restoring& operator=(const Restoring&) = delete;

   private:
    DocumentUndo& undo_;
  };

 protected:
  void ComponentRemoved(TComponent* component) override;

 private:
  friend class TQXRTFDataCollectionBase;

  TQXUndoStack* StackIfAny() const { return global_ ? global_ : local_.get(); }
  TQXUndoStack& Stack();
  void LinkTo(TQXUndoStack& stack);
  void LeaveGlobalStack();
  bool StackLocked() const;
  void SaveCaret();
  void BeforeRecord();
  void AfterStep();
  TQuorileUndoObject* LastSaved() const;
  bool CoveredByLastRecord(const TParagraph& par, TQXUndoType type, TQXUndoKind kind);
  std::unique_ptr<TQuorileUndoObject> Capture(TQXTextStyle* style, TQXUndoType type, TQXUndoKind kind,
                                              int posInPar);

  TQXRTFDataCollectionBase& document_;
  std::unique_ptr<TQXUndoStack> local_;  // made on first use
  TQXUndoStack* global_ = nullptr;
  std::unique_ptr<TQuorileUndoObject> caret_;  // of the open step, until something is changed in it
  int level_ = 0;
  int disableCount_ = 0;
  int clearLocks_ = 0;
  bool inStream_ = false;
  bool busy_ = false;
  bool inStep_ = false;         // records of this document are being applied
  bool textChanged_ = false;    // by them
  bool madeParagraph_ = false;  // in the step that is open
};

// All records of a scope are one step.
class UndoStep {
 public:
  explicit UndoStep(TQXRTFDataCollectionBase& document, bool wanted = true);
  ~UndoStep();
  UndoStep(const UndoStep&) = delete;
  UndoStep& operator=(const UndoStep&) = delete;

 private:
  TQXRTFDataCollectionBase* document_;
};

// Sets for a scope whether the operations of a block's paragraphs record themselves. The block may be
// missing.
class BlockRecording {
 public:
  BlockRecording(TQXRTFDataBlock* block, bool on);
  ~BlockRecording();
  BlockRecording(const BlockRecording&) = delete;
  BlockRecording& operator=(const BlockRecording&) = delete;

 private:
  TQXRTFDataBlock* block_;
  bool wasOn_;
};

}  // namespace vexa
