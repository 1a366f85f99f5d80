#include "wordproc/core/undo/document_undo.h"

#include <algorithm>

#include "platform/runtime/restored.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/undo/undo_record.h"

namespace vexa {

// ---- The state

DocumentUndo::DocumentUndo(TQXRTFDataCollectionBase& document) : document_(document) {}

DocumentUndo::~DocumentUndo() {
  LeaveGlobalStack();
}

DocumentUndo::Restoring::Restoring(DocumentUndo& undo, bool changesText) : undo_(undo) {
  undo.busy_ = true;
  undo.textChanged_ = undo.textChanged_ || changesText;
}

void DocumentUndo::ComponentRemoved(TComponent* component) {
  TComponent::ComponentRemoved(component);
  if (component == global_) global_ = nullptr;
}

void DocumentUndo::LeaveGlobalStack() {
  TQXUndoStack* stack = std::exchange(global_, nullptr);
  if (!stack) return;
  stack->DeleteUndoLink(&document_);
  stack->ClearSource(&document_);
}

void DocumentUndo::Forget() {
  caret_.reset();
  if (StackIfAny()) Stack().ClearSource(&document_);
}

TQXUndoStack& DocumentUndo::Stack() {
  if (!StackIfAny()) {
    local_ = std::make_unique<TQXUndoStack>();
    LinkTo(*local_);
  }
  return *StackIfAny();
}

void DocumentUndo::LinkTo(TQXUndoStack& stack) {
  TQXUndoManagerLink& link = stack.AddUndoLink(&document_);
  link.OnBeforeApply = [this](TQXUndoStack&, UndoKey) { BeforeRecord(); };
  link.OnAfterApply = [this](TQXUndoStack&, UndoKey) { AfterStep(); };
}

bool DocumentUndo::StackLocked() const {
  return StackIfAny() && StackIfAny()->Locked(&document_);
}

bool DocumentUndo::Recording() const {
  return disableCount_ <= 0 && !inStream_ && !busy_ && !StackLocked();
}

bool DocumentUndo::InUndoOrRedo() const {
  return StackIfAny() && (StackIfAny()->WhileUndo() || StackIfAny()->WhileRedo());
}

// A key that changes nothing leaves no step.
void DocumentUndo::SaveCaret() {
  if (caret_) Stack().Save(false, std::move(caret_));
}

// The caret's record is the oldest of the opposite step, and so the last to be applied.
void DocumentUndo::BeforeRecord() {
  if (std::exchange(inStep_, true)) return;
  textChanged_ = false;
  tailMarkers.Forget();
  TQXRTFDataCursor& cursor = *document_.Cursor();
  cursor.HideSelection();
  if (!document_.settings.activateRedo) return;
  if (auto caret = TQuorileUndoObject::OfCursor(cursor, qxuStoreCursorPosAbsoluteIndex)) {
    caret->SetKind(qxutRedo);
    Stack().InternSave(Stack().WhileUndo(), std::move(caret));
  }
}

void DocumentUndo::AfterStep() {
  inStep_ = false;
  Stack().NewUndoBreak();
  TQXRTFDataCursor& cursor = *document_.Cursor();
  if (!cursor.Place() || cursor.ActiveParagraph()->ParagraphType() == qxIsTable)
    cursor.SetPlace({TextParagraphFrom(cursor.Place() ? cursor.ActiveParagraph() : cursor.FirstPar()), 0});
  if (textChanged_) document_.ReformatAll(false);
  document_.BroadcastToEngines(EngineMessage::CursorMoved, cursor.ActiveParagraph());
  document_.UndoChange();
}

TQuorileUndoObject* DocumentUndo::LastSaved() const {
  return StackIfAny() ? dynamic_cast<TQuorileUndoObject*>(StackIfAny()->Saved(false)) : nullptr;
}

// Typing a word makes one record. A step that relies on a record of the step before becomes part of it, or
// undoing it alone would take back half a change.
bool DocumentUndo::CoveredByLastRecord(const TParagraph& par, TQXUndoType type, TQXUndoKind kind) {
  const TQuorileUndoObject* last = LastSaved();
  if (!last || last->Typ() != type || !last->Covers(par)) return false;
  if (Stack().RecentIsInOpenLevel()) return true;
  if (last->Kind() != kind) return false;
  Stack().JoinRecentStep();
  return true;
}

std::unique_ptr<TQuorileUndoObject> DocumentUndo::Capture(TQXTextStyle* style, TQXUndoType type,
                                                          TQXUndoKind kind, int posInPar) {
  const Restored capturing(busy_, true);
  const TQXRTFDataCursor& cursor = *document_.Cursor();
  if (type == qxuStoreCursorPosAbsoluteIndex) return TQuorileUndoObject::OfCursor(cursor, type);
  if (type == qxuStoreCursorPos) {
    const TParagraph* at = cursor.ActiveParagraph();
    const TQuorileUndoObject* last = LastSaved();
    if (at && last && last->Covers(*at) && last->Kind() == kind) return nullptr;
    auto record = TQuorileUndoObject::OfCursor(cursor, type);
    if (record) record->SetDestination(at);
    return record;
  }
  auto* par = dynamic_cast<TParagraph*>(style);
  if (!par || par->Document() != &document_) return nullptr;
  if (type == qxuReplaceCompleteText || type == qxuReplaceCompleteTextDontCopy)
    return TQuorileUndoObject::OfBlock(*par->RTFData(), type == qxuReplaceCompleteTextDontCopy);
  if (CoveredByLastRecord(*par, type, kind)) return nullptr;
  auto record = TQuorileUndoObject::OfParagraph(*par, type, posInPar);
  const bool combines = type == qxuReplaceParText || type == qxuUpdateBaseStyle ||
                        ((type == qxuUpdateAttr || type == qxuUpdatePROP) && !par->Cell());
  if (record && combines) record->SetDestination(par);
  return record;
}

// ---- The scopes

UndoStep::UndoStep(TQXRTFDataCollectionBase& document, bool wanted)
    : document_(wanted ? &document : nullptr) {
  if (document_) document_->StartUndolevel();
}

UndoStep::~UndoStep() {
  if (document_) document_->EndUndolevel();
}

BlockRecording::BlockRecording(TQXRTFDataBlock* block, bool on)
    : block_(block), wasOn_(block && block->ActivateUNDO()) {
  if (block_) block_->SetActivateUNDO(on);
}

BlockRecording::~BlockRecording() {
  if (block_) block_->SetActivateUNDO(wasOn_);
}

// ---- The document's operations

TQXUndoStack* TQXRTFDataCollectionBase::UndoStack() {
  return &undo_->Stack();
}

void TQXRTFDataCollectionBase::SetGlobalUndoStack(TQXUndoStack* stack) {
  if (stack == undo_->global_) return;
  undo_->LeaveGlobalStack();
  if (!stack) return;
  undo_->local_.reset();
  undo_->global_ = stack;
  undo_->FreeNotification(stack);
  undo_->LinkTo(*stack);
}

void TQXRTFDataCollectionBase::UndoBufferSaveTo(TQXTextStyle* style, TQXUndoType type, TQXUndoKind kind,
                                                int posInPar, bool saveInRedoBuffer) {
  if (!undo_->Recording() || undo_->InUndoOrRedo()) return;
  const bool isCaret = type == qxuStoreCursorPos || type == qxuStoreCursorPosAbsoluteIndex;
  if (!isCaret) undo_->SaveCaret();
  TQXUndoStack& stack = undo_->Stack();
  if (saveInRedoBuffer || stack.CanRedo()) stack.NewUndoBreak();
  std::unique_ptr<TQuorileUndoObject> record = undo_->Capture(style, type, kind, posInPar);
  if (!record) return;
  record->SetKind(kind);
  if (isCaret && undo_->level_ > 0 && !saveInRedoBuffer) {
    if (!undo_->caret_) undo_->caret_ = std::move(record);
    return;
  }
  stack.Save(saveInRedoBuffer, std::move(record));
  undo_->madeParagraph_ = undo_->madeParagraph_ || type == qxuDeletePar;
}

bool TQXRTFDataCollectionBase::Undo() {
  if (!undo_->StackIfAny() || undo_->StackLocked()) return false;
  undo_->inStep_ = undo_->textChanged_ = false;
  undo_->Stack().Undo();
  return undo_->textChanged_;
}

bool TQXRTFDataCollectionBase::Redo() {
  if (!undo_->StackIfAny() || undo_->StackLocked()) return false;
  undo_->inStep_ = undo_->textChanged_ = false;
  bool more = undo_->Stack().Redo();
  // Steps that only move the caret are passed over. On a shared stack the next one may be another document's.
  while (more && !undo_->textChanged_ && undo_->Stack().RecentAction() &&
         undo_->Stack().RecentAction()->origin.source == this)
    more = undo_->Stack().Redo();
  return more;
}

bool TQXRTFDataCollectionBase::CanUndo() {
  return undo_->StackIfAny() && undo_->Stack().CanUndo();
}

bool TQXRTFDataCollectionBase::CanRedo() {
  return undo_->StackIfAny() && undo_->Stack().CanRedo();
}

TQXUndoKind TQXRTFDataCollectionBase::UndoKind() {
  const TQXUndoObject* last = undo_->StackIfAny() ? undo_->Stack().LastUndoObj() : nullptr;
  if (!last) return qxutNone;
  const auto* record = dynamic_cast<const TQuorileUndoObject*>(last);
  return record ? record->Kind() : qxutAny;
}

void TQXRTFDataCollectionBase::UndoDisable() {
  ++undo_->disableCount_;
}

void TQXRTFDataCollectionBase::UndoEnable() {
  if (undo_->disableCount_ > 0) --undo_->disableCount_;
}

void TQXRTFDataCollectionBase::UndoLock(bool lock) {
  undo_->clearLocks_ = std::max(undo_->clearLocks_ + (lock ? 1 : -1), 0);
  lock ? UndoDisable() : UndoEnable();
}

void TQXRTFDataCollectionBase::UndoStreamStart(TQXUndoKind kind) {
  if (undo_->StackLocked()) return;
  const UndoStep step(*this);
  UndoBufferSaveTo(nullptr, qxuStoreCursorPosAbsoluteIndex, kind);
  UndoBufferSaveTo(cursor_->RTFData() ? cursor_->RTFData()->FirstPar() : nullptr, qxuReplaceCompleteText,
                   kind);
  undo_->inStream_ = true;
}

void TQXRTFDataCollectionBase::UndoStreamEnd() {
  undo_->inStream_ = false;
  UndoChange();
}

// Both forms store the same: the stream would end at once.
void TQXRTFDataCollectionBase::UndoStoreComplete(bool /*asStream*/) {
  if (!undo_->Recording()) return;
  undo_->Stack().NewUndoBreak();
  UndoStreamStart(qxutAny);
  UndoStreamEnd();
}

void TQXRTFDataCollectionBase::UndoBufferSaveCurrentTable(TQXUndoKind kind) {
  const TParagraph* par = cursor_->ActiveParagraph();
  TParagraph* table = par ? par->ParentParentTable() : nullptr;
  if (!table) return;
  const UndoStep step(*this);
  UndoBufferSaveTo(nullptr, qxuStoreCursorPos, kind);
  UndoBufferSaveTo(table, qxuReplaceParTotal, kind);
}

void TQXRTFDataCollectionBase::UndoChange() {
  if (undo_->disableCount_ > 0 || undo_->inStream_) return;
  if (OnUndoChange) OnUndoChange(*this, undo_->StackIfAny());
  if (EngineLink* engine = cursor_ ? cursor_->RTFEngine() : nullptr)
    engine->BroadcastMsg(this, EngineMessage::UndoChanged, {});
}

void TQXRTFDataCollectionBase::UndoClear() {
  if (undo_->clearLocks_ > 0 || !undo_->StackIfAny()) return;
  undo_->caret_.reset();
  if (!undo_->StackLocked()) undo_->global_ ? undo_->global_->ClearSource(this) : undo_->local_->Clear();
  UndoChange();
}

void TQXRTFDataCollectionBase::NewUndolevel() {
  if (undo_->Recording() && undo_->StackIfAny()) undo_->Stack().NewUndoBreakTopLevel();
}

void TQXRTFDataCollectionBase::AlwaysNewUndolevel() {
  if (undo_->StackIfAny()) undo_->Stack().NewUndoBreak();
}

void TQXRTFDataCollectionBase::StartUndolevel() {
  undo_->Stack().StartUndoLevel();
  ++undo_->level_;
}

bool TQXRTFDataCollectionBase::EndUndolevel() {
  if (undo_->level_ == 0) return false;
  const bool outerOpen = undo_->Stack().EndUndoLevel();
  if (--undo_->level_ == 0) {
    undo_->caret_.reset();
    // Else calls that each begin with a return would all be one step.
    if (std::exchange(undo_->madeParagraph_, false)) undo_->Stack().NewUndoBreak();
    UndoChange();
  }
  return outerOpen && undo_->Recording();
}

}  // namespace vexa
