// An undo manager that knows nothing of documents. It keeps records in an undo and a redo list and groups
// them into steps; restoring is left to the records and to the handlers of their owners.
//
//   stack.StartUndoLevel();
//   stack.SaveInt(false, {.source = this}, oldValue, kWidth);  // all records of a level are one step
//   stack.EndUndoLevel();
//   stack.Undo();  // calls OnUndoIntegerAction, which saves the present value for redo and restores the old
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/files/stream.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/component.h"

namespace vexa {

class TQXUndoObject;
class TQXUndoStack;

enum TQXUndoObjectBaseOperations : uint8_t {
  undoCustom,
  undoCheckpoint,
  undoSnapshot,
  undoCharInput,
  undoCharDelete,
  undoReplaceString,
  undoReplaceInteger,
  undoReplaceStream,
  undoCustomSkip,  // only sets a position
};

// Who changed, or what part of it. Only ever compared. A source that is a component is named by the address
// of its TComponent, so that its links end with it.
using UndoKey = const void*;

// A handler that sets the record to nullptr keeps it from the handlers after it.
using TQXUndoActionEvent = std::function<void(TQXUndoStack&, UndoKey source, TQXUndoObject*& record)>;
template <class Value>
using UndoValueEvent =
    std::function<void(TQXUndoStack&, UndoKey source, TQXUndoObject*& record, int id, Value)>;
using TQXApplyStringUndoEvent = UndoValueEvent<const std::u16string&>;
using TQXApplyIntegerUndoEvent = UndoValueEvent<int>;
using TQXApplyStreamUndoEvent = UndoValueEvent<TMemoryStream&>;
// Fills the record, replaces it or takes it away.
using UndoSnapshotEvent = std::function<void(TQXUndoStack&, UndoKey source, std::unique_ptr<TQXUndoObject>&)>;
using TQXUndoManagerNotifyEvent = std::function<void(TQXUndoStack&, UndoKey source)>;
using TQXEnumStackObjects = std::function<void(TQXUndoStack&, TQXUndoObject&)>;

struct UndoOrigin {
  UndoKey source = nullptr;
  UndoKey element = nullptr;
  bool modified = false;  // the source's state before the change
};

class TQXUndoObject {
 public:
  virtual ~TQXUndoObject() = default;

  virtual std::u16string Description() const;
  // Calls OnApply, then the stack's event for the kind of value, then its OnApplyUndoAction.
  virtual void Apply();
  // True when this record, which holds the older state, makes the new one needless.
  virtual bool CanCombine(const TQXUndoObject& newer) const;

  TQXUndoStack* Owner() const { return owner_; }
  bool IsRedo() const { return isRedo_; }
  TMemoryStream& Data();  // made on first use

  TQXUndoObjectBaseOperations operation = undoCustom;
  UndoOrigin origin;
  int id = 0;  // of the value, or of the checkpoint
  int pos = 0;
  int selLen = 0;
  int value = 0;
  std::u16string text;
  int sourceState = 0;  // this and the command are free for use
  int command = 0;
  int64_t bytes = 0;  // of a large copy that it keeps
  std::unique_ptr<TObject> ownedObject;
  std::shared_ptr<TObject> stackObject;  // lives as long as any record refers to it
  TQXUndoActionEvent OnApply;

 private:
  friend class TQXUndoStack;
  TQXUndoStack* owner_ = nullptr;
  int level_ = 0;  // 0 is a step of its own
  bool isRedo_ = false;
  std::unique_ptr<TMemoryStream> data_;
};

// The handlers of one source.
class TQXUndoManagerLink {
 public:
  explicit TQXUndoManagerLink(UndoKey source) : source_(source) {}
  UndoKey Source() const { return source_; }

  UndoSnapshotEvent OnTakeSnapshot;
  TQXUndoManagerNotifyEvent OnBeforeApply;  // before each record of the source
  TQXUndoManagerNotifyEvent OnAfterApply;   // once after the step

 private:
  friend class TQXUndoStack;
  UndoKey source_;
  bool applied_ = false;
};

class TQXUndoStack : public TComponent {
 public:
  using RecordPtr = std::unique_ptr<TQXUndoObject>;

  explicit TQXUndoStack(TComponent* owner = nullptr) : TComponent(owner) {}
  ~TQXUndoStack() override;

  // ---- Sources

  TQXUndoManagerLink& AddUndoLink(UndoKey source);  // in place of the one it had
  void DeleteUndoLink(UndoKey source);
  // Without a source the whole stack is meant. Locks are counted.
  void LockSaving(UndoKey source, bool takeSnapShot = false);
  void UnlockSaving(UndoKey source);
  bool Locked(UndoKey source) const;

  // ---- Saving. A record for the undo list ends the redo history, unless a redo writes it.

  // The record that a new one could merge with; none after a break.
  TQXUndoObject* Saved(bool redoStack) const;
  bool Save(bool redoStack, RecordPtr record);  // false when it was merged away
  virtual bool InternSave(bool redoStack, RecordPtr record);
  void SaveObjectDirectly(bool redoStack, RecordPtr record);  // without level, trimming or event
  // These extend or keep the last record where the new change continues it.
  void SaveTextInput(bool redoStack, UndoOrigin origin, int pos, char16_t key);
  void SaveTextDelete(bool redoStack, UndoOrigin origin, int pos, int count);
  void SaveString(bool redoStack, UndoOrigin origin, std::u16string_view value, int id, int pos, int len);
  void SaveInt(bool redoStack, UndoOrigin origin, int value, int id);
  TMemoryStream* SaveStream(bool redoStack, UndoOrigin origin, TStream* stream, int id);
  void SaveSnapShot(bool redoStack, UndoKey source);
  int SaveCheckpoint(std::u16string_view title);  // returns its number, from 0

  // ---- Steps

  void StartUndoLevel();
  bool EndUndoLevel();  // true while outer levels are open
  bool InGroup() const { return levelsDepth_ > 0; }
  void NewUndoBreak() { undoBreak_ = true; }
  void NewUndoBreakTopLevel() { undoBreak_ = undoBreak_ || !InGroup(); }
  // True when the newest undo record was saved in the level that is open.
  bool RecentIsInOpenLevel() const;
  // Makes the open level continue the newest step. For a caller who leaves a record out because that step has
  // the older state: the two can then only be undone together.
  void JoinRecentStep();
  int Count() const { return steps_; }
  int MaxCount() const { return maxCount_; }
  // Below 1 there is no limit. The oldest steps also go when large copies take too much memory.
  void SetMaxCount(int steps);

  // ---- Undo and redo. All return true when records remain in their list.

  virtual bool Undo();
  virtual bool Redo();
  bool UndoSource(UndoKey source);  // every record of it, whatever the step
  bool UndoToCheckpoint(int checkpointNr);
  bool CanUndo() const { return undoList_.size() > checkCount_; }
  bool CanRedo() const { return !redoList_.empty(); }
  bool WhileUndo() const { return whileUndo_; }
  bool WhileRedo() const { return whileRedo_; }
  void DoApplyUndoAction(TQXUndoObject*& record);

  // ---- Contents

  TQXUndoObject* LastUndoObj() const;  // the newest that changes something
  TQXUndoObject* RecentAction() const { return undoList_.empty() ? nullptr : undoList_.back().get(); }
  TQXUndoObject* RecentRedoAction() const { return redoList_.empty() ? nullptr : redoList_.back().get(); }
  void GetCheckpoints(TStringList& titles) const;
  struct Lists {
    bool undo = true;
    bool redo = true;
  };
  void EnumStackObjects(UndoKey source, Lists lists, const TQXEnumStackObjects& callback);
  void Clear();
  void ClearRedo() { redoList_.clear(); }
  void ClearSource(UndoKey source);

  std::function<void(TQXUndoStack&)> OnChange;
  UndoSnapshotEvent OnTakeSnapshot;
  TQXUndoActionEvent OnApplyUndoAction;
  TQXApplyStringUndoEvent OnUndoStringAction;
  TQXApplyIntegerUndoEvent OnUndoIntegerAction;
  TQXApplyStreamUndoEvent OnUndoStreamAction;
  TQXUndoManagerNotifyEvent BeforeApply;
  TQXUndoManagerNotifyEvent AfterApply;

 protected:
  virtual void DoChange();
  void Loaded() override { DoChange(); }
  void ComponentRemoved(TComponent* component) override;

 private:
  TQXUndoManagerLink* LinkOf(UndoKey source) const;
  void Replay(bool& running, const std::function<void()>& applyRecords);
  TQXUndoObject* SavedLike(bool redoStack, const UndoOrigin& origin,
                           TQXUndoObjectBaseOperations operation) const;
  bool StartsStep(size_t index) const;
  void PushUndo(RecordPtr record);
  RecordPtr TakeUndo(size_t index);
  void Recount();
  void Trim();
  void UndoNewestStep();
  void ApplyRecord(RecordPtr record);

  std::deque<RecordPtr> undoList_;  // both with the oldest first
  std::deque<RecordPtr> redoList_;
  std::vector<std::unique_ptr<TQXUndoManagerLink>> links_;
  std::vector<UndoKey> lockList_;
  int lockCount_ = 0;
  int level_ = 1;
  int levelsDepth_ = 0;
  int steps_ = 0;
  int maxCount_ = -1;
  int checkIds_ = 0;
  size_t checkCount_ = 0;  // in the undo list
  int64_t bytes_ = 0;      // likewise
  bool undoBreak_ = false;
  bool whileUndo_ = false;
  bool whileRedo_ = false;
};

}  // namespace vexa
