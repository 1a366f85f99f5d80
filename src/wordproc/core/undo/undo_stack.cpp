/*
 * Keeps records of changes in an undo and a redo list and replays them from the end. Records with
 * the same level number, other than 0, form one step; a level of 0 makes a record stand alone. The
 * saving methods either extend the newest record or go through InternSave, which drops the redo
 * list and trims old steps. Undo and Redo run through Replay, which gives whatever is saved
 * meanwhile a level of its own. The counts of steps, checkpoints and bytes describe the undo list
 * alone, and each change to that list must keep them right.
 */
#include "wordproc/core/undo/undo_stack.h"

#include <algorithm>
#include <typeinfo>

#include "platform/runtime/restored.h"

namespace vexa {

namespace {

bool IsCheckpoint(const TQXUndoObject& record) {
  return record.operation == undoCheckpoint;
}

TQXUndoStack::RecordPtr NewValueRecord(TQXUndoObjectBaseOperations operation, const UndoOrigin& origin,
                                       int id, int pos) {
  auto record = std::make_unique<TQXUndoObject>();
  record->operation = operation;
  record->origin = origin;
  record->id = id;
  record->pos = pos;
  return record;
}

}  // namespace

// ---- A record

std::u16string TQXUndoObject::Description() const {
  switch (operation) {
    case undoCheckpoint: return u"Checkpoint";
    case undoCharInput: return u"Input";
    case undoCharDelete: return u"Deletion";
    case undoReplaceString: return u"Text Change";
    case undoReplaceInteger:
    case undoReplaceStream: return u"Data Change";
    case undoCustomSkip: return u"Set Position";
    default: return u"Change";
  }
}

// The stream is made on first use. A record that never asked for it has none, and Apply then skips
// the stream event.
TMemoryStream& TQXUndoObject::Data() {
  if (!data_) data_ = std::make_unique<TMemoryStream>();
  return *data_;
}

// True tells Save to drop the newer record, because this one already holds the state from before
// both changes. Comparing the dynamic types keeps records of different classes apart, and after an
// undo break Saved gives null, so nothing combines.
bool TQXUndoObject::CanCombine(const TQXUndoObject& newer) const {
  return owner_ && owner_->Saved(isRedo_) && operation == newer.operation && id == newer.id &&
         origin.source == newer.origin.source && origin.element == newer.origin.element &&
         typeid(*this) == typeid(newer);
}

void TQXUndoObject::Apply() {
  if (!owner_ || IsCheckpoint(*this)) return;
  TQXUndoStack& stack = *owner_;
  TQXUndoObject* record = this;
  // The handler may clear the pointer, which ends the work here, so the events below do not run.
  if (OnApply) OnApply(stack, this, record);
  if (!record) return;
  if (operation == undoReplaceString && stack.OnUndoStringAction) {
    stack.OnUndoStringAction(stack, origin.source, record, id, text);
  } else if (operation == undoReplaceInteger && stack.OnUndoIntegerAction) {
    stack.OnUndoIntegerAction(stack, origin.source, record, id, value);
  } else if (operation == undoReplaceStream && stack.OnUndoStreamAction && data_) {
    // The position still stands where the last writing or reading left it; handlers are to read
    // from the start.
    data_->SetPosition(0);
    stack.OnUndoStreamAction(stack, origin.source, record, id, *data_);
  }
  stack.DoApplyUndoAction(record);
}

// ---- Sources

TQXUndoStack::~TQXUndoStack() = default;

void TQXUndoStack::DoChange() {
  if (OnChange) OnChange(*this);
}

void TQXUndoStack::ComponentRemoved(TComponent* component) {
  TComponent::ComponentRemoved(component);
  DeleteUndoLink(component);
}

// A source has one link at most, so an older one is replaced. The list holds pointers, so the
// returned reference stays valid when more links are added, until this one is deleted.
TQXUndoManagerLink& TQXUndoStack::AddUndoLink(UndoKey source) {
  DeleteUndoLink(source);
  return *links_.emplace_back(std::make_unique<TQXUndoManagerLink>(source));
}

void TQXUndoStack::DeleteUndoLink(UndoKey source) {
  std::erase_if(links_, [&](const auto& link) { return link->Source() == source; });
}

// The snapshot comes first, since SaveSnapShot does nothing once the source is locked. A null
// source locks all saving by a count. A named one is listed once per call, so locks nest and each
// needs its own unlock.
void TQXUndoStack::LockSaving(UndoKey source, bool takeSnapShot) {
  if (takeSnapShot) SaveSnapShot(false, source);
  if (source)
    lockList_.push_back(source);
  else
    ++lockCount_;
}

// One unlock too many has no effect: the count stops at 0, and a source that is not listed is
// ignored.
void TQXUndoStack::UnlockSaving(UndoKey source) {
  if (!source)
    lockCount_ = std::max(lockCount_ - 1, 0);
  else if (auto lock = std::ranges::find(lockList_, source); lock != lockList_.end())
    lockList_.erase(lock);
}

bool TQXUndoStack::Locked(UndoKey source) const {
  return lockCount_ > 0 || std::ranges::find(lockList_, source) != lockList_.end();
}

// ---- Saving

TQXUndoObject* TQXUndoStack::Saved(bool redoStack) const {
  // After a break there is no record to continue. The break lasts until InternSave puts a new one
  // on the undo list.
  if (undoBreak_) return nullptr;
  // With an empty redo list this falls back to the undo list, so callers have to check isRedo_ of
  // what they get.
  return redoStack && CanRedo() ? RecentRedoAction() : RecentAction();
}

// A record for the redo list never continues one of the undo list, nor one of an earlier undo.
TQXUndoObject* TQXUndoStack::SavedLike(bool redoStack, const UndoOrigin& origin,
                                       TQXUndoObjectBaseOperations operation) const {
  // While undo or redo runs, only a record of the same replay may be continued; an older one would
  // pull this change into a step that was finished before.
  TQXUndoObject* last = Saved(redoStack);
  if (!last || last->isRedo_ != redoStack || ((whileUndo_ || whileRedo_) && last->level_ != level_))
    return nullptr;
  const bool same = last->operation == operation && last->origin.source == origin.source &&
                    last->origin.element == origin.element;
  return same ? last : nullptr;
}

// False covers two cases: there was no record, or the newest one already covers it and the new one
// is destroyed.
bool TQXUndoStack::Save(bool redoStack, RecordPtr record) {
  if (!record) return false;
  const TQXUndoObject* last = Saved(redoStack);
  const bool replaying = whileUndo_ || whileRedo_;
  if (last && last->isRedo_ == redoStack && (!replaying || last->level_ == level_) &&
      last->CanCombine(*record))
    return false;
  return InternSave(redoStack, std::move(record));
}

bool TQXUndoStack::InternSave(bool redoStack, RecordPtr record) {
  if (!record) return false;
  // Outside a group and a replay the level stays as the record brought it. Records for the redo
  // list take the level only during a replay.
  if (whileUndo_ || whileRedo_ || (InGroup() && !redoStack)) record->level_ = level_;
  SaveObjectDirectly(redoStack, std::move(record));
  if (!redoStack) {
    // A new change makes the redo records useless. During a redo the rest of them must stay, as
    // they are still to be applied.
    if (!whileRedo_) ClearRedo();
    undoBreak_ = false;
    Trim();
  }
  DoChange();
  return true;
}

void TQXUndoStack::SaveObjectDirectly(bool redoStack, RecordPtr record) {
  if (!record) return;
  record->owner_ = this;
  record->isRedo_ = redoStack;
  if (redoStack)
    redoList_.push_back(std::move(record));
  else
    PushUndo(std::move(record));
}

// Example: the record holds "ab" from position 5. A key at 5 + 2 = 7 extends it to three letters;
// a key anywhere else starts a new record.
void TQXUndoStack::SaveTextInput(bool redoStack, UndoOrigin origin, int pos, char16_t key) {
  if (Locked(origin.source)) return;
  TQXUndoObject* last = SavedLike(redoStack, origin, undoCharInput);
  if (last && last->pos + std::ssize(last->text) == pos) {
    last->text += key;
    return;
  }
  RecordPtr record = NewValueRecord(undoCharInput, origin, 0, pos);
  record->text = key;
  InternSave(redoStack, std::move(record));
}

// Example: a record at 10 with a length of 3 takes in a deletion of 2 at 13, and its length
// becomes 5.
void TQXUndoStack::SaveTextDelete(bool redoStack, UndoOrigin origin, int pos, int count) {
  if (Locked(origin.source)) return;
  TQXUndoObject* last = SavedLike(redoStack, origin, undoCharDelete);
  if (last && last->pos + last->selLen == pos) {
    last->selLen += count;
    return;
  }
  RecordPtr record = NewValueRecord(undoCharDelete, origin, 0, pos);
  record->selLen = count;
  InternSave(redoStack, std::move(record));
}

// Joins when the id is the same and the new place follows directly: a record at 4 with a length of
// 2 is continued at 6. Its text stays that of the first call. A length of 0 always gets its own
// record.
void TQXUndoStack::SaveString(bool redoStack, UndoOrigin origin, std::u16string_view value, int id, int pos,
                              int len) {
  if (Locked(origin.source)) return;
  TQXUndoObject* last = SavedLike(redoStack, origin, undoReplaceString);
  if (len != 0 && last && last->id == id && last->pos + last->selLen == pos) {
    last->selLen += len;
    return;
  }
  RecordPtr record = NewValueRecord(undoReplaceString, origin, id, pos);
  record->selLen = len;
  record->text = value;
  InternSave(redoStack, std::move(record));
}

// Records with the same id are not repeated, because the first one holds the value from before all
// the changes, which is what undo needs. An id of 0 turns this off.
void TQXUndoStack::SaveInt(bool redoStack, UndoOrigin origin, int value, int id) {
  const TQXUndoObject* last = SavedLike(redoStack, origin, undoReplaceInteger);
  if (Locked(origin.source) || (id != 0 && last && last->id == id)) return;
  RecordPtr record = NewValueRecord(undoReplaceInteger, origin, id, 0);
  record->value = value;
  InternSave(redoStack, std::move(record));
}

// Without a source stream the caller gets an empty one to fill. Null means that nothing is wanted:
// saving is locked, or the newest record already has this id. The stream belongs to the record and
// ends with it.
TMemoryStream* TQXUndoStack::SaveStream(bool redoStack, UndoOrigin origin, TStream* stream, int id) {
  const TQXUndoObject* last = SavedLike(redoStack, origin, undoReplaceStream);
  if (Locked(origin.source) || (id != 0 && last && last->id == id)) return nullptr;
  RecordPtr record = NewValueRecord(undoReplaceStream, origin, id, 0);
  TMemoryStream& data = record->Data();
  if (stream) data.CopyFrom(*stream, 0);
  return InternSave(redoStack, std::move(record)) ? &data : nullptr;
}

// Asks the source's own handler first and then the general one, each with a fresh record. A
// handler that clears its record saves nothing, as Save ignores null.
void TQXUndoStack::SaveSnapShot(bool redoStack, UndoKey source) {
  if (Locked(source)) return;
  const auto ask = [&](const UndoSnapshotEvent& takeSnapshot) {
    if (!takeSnapshot) return;
    RecordPtr record = NewValueRecord(undoCustom, {.source = source}, 0, 0);
    takeSnapshot(*this, source, record);
    Save(redoStack, std::move(record));
  };
  if (const TQXUndoManagerLink* link = LinkOf(source)) ask(link->OnTakeSnapshot);
  ask(OnTakeSnapshot);
}

// Gives the number of checkpoints that stood in the list before this one, so the first gets 0.
// UndoToCheckpoint counts in the same way. The id is something else: it starts at 1 and goes on
// until Clear.
int TQXUndoStack::SaveCheckpoint(std::u16string_view title) {
  const int number = static_cast<int>(checkCount_);
  RecordPtr record = NewValueRecord(undoCheckpoint, {}, ++checkIds_, 0);
  record->text = title;
  InternSave(false, std::move(record));
  return number;
}

// ---- Steps

void TQXUndoStack::StartUndoLevel() {
  // Only the outermost call opens a new level. During a replay the level is kept even then, or the
  // handlers' groups would split the opposite step.
  if (++levelsDepth_ > 1) return;
  if (!whileUndo_ && !whileRedo_) ++level_;
  DoChange();
}

bool TQXUndoStack::EndUndoLevel() {
  if (levelsDepth_ > 0) --levelsDepth_;
  if (!InGroup()) DoChange();
  return InGroup();
}

bool TQXUndoStack::RecentIsInOpenLevel() const {
  return InGroup() && !undoList_.empty() && undoList_.back()->level_ == level_;
}

// Lets the open group continue the newest record's step. If that record stood alone with level 0
// it takes the group's level; otherwise the group takes the record's, for example 3 in place of 4.
void TQXUndoStack::JoinRecentStep() {
  if (!InGroup() || undoList_.empty()) return;
  int& recent = undoList_.back()->level_;
  if (recent == 0)
    recent = level_;
  else
    level_ = recent;
}

// Levels 0, 3, 3, 4 make three steps, which start at 0, 1 and 3. A checkpoint with level 0 counts
// as none.
bool TQXUndoStack::StartsStep(size_t index) const {
  const TQXUndoObject& record = *undoList_[index];
  if (record.level_ == 0) return !IsCheckpoint(record);
  return index == 0 || undoList_[index - 1]->level_ != record.level_;
}

// A new record at the end cannot change whether earlier ones start a step, so looking at itself is
// enough.
void TQXUndoStack::PushUndo(RecordPtr record) {
  checkCount_ += IsCheckpoint(*record);
  bytes_ += record->bytes;
  undoList_.push_back(std::move(record));
  steps_ += StartsStep(undoList_.size() - 1);
}

// Removing a record can turn the next one into the start of its step, so both are taken off the
// count and the next is judged again. Example: levels 3, 3, 4 are two steps; without the first
// record, the second starts step 3 and there are still two.
TQXUndoStack::RecordPtr TQXUndoStack::TakeUndo(size_t index) {
  const bool hasNext = index + 1 < undoList_.size();
  steps_ -= StartsStep(index) + (hasNext && StartsStep(index + 1));
  RecordPtr record = std::move(undoList_[index]);
  undoList_.erase(undoList_.begin() + static_cast<ptrdiff_t>(index));
  steps_ += hasNext && StartsStep(index);
  checkCount_ -= IsCheckpoint(*record);
  bytes_ -= record->bytes;
  return record;
}

// For removals that bypass TakeUndo, which may take records from the middle of steps.
void TQXUndoStack::Recount() {
  steps_ = 0;
  checkCount_ = 0;
  bytes_ = 0;
  for (size_t i = 0; i < undoList_.size(); ++i) {
    steps_ += StartsStep(i);
    bytes_ += undoList_[i]->bytes;
    checkCount_ += IsCheckpoint(*undoList_[i]);
  }
}

// The count falls only with the last record of a step, so whole steps go, and the newest always stays.
void TQXUndoStack::Trim() {
  constexpr int64_t kMostBytes = 250'000'000;
  // Example: with a limit of 2 and levels 3, 3, 4, 5 there are three steps. Taking the first
  // record leaves the count at 3, taking the second brings it to 2, and the loop ends. A limit of
  // 0 or less means none, but the bytes still count.
  while ((maxCount_ > 0 && steps_ > maxCount_) || (bytes_ > kMostBytes && steps_ > 1))
    for (const int steps = steps_; steps_ == steps;) TakeUndo(0);
}

void TQXUndoStack::SetMaxCount(int steps) {
  maxCount_ = steps;
  Trim();
}

// ---- Undo and redo

TQXUndoManagerLink* TQXUndoStack::LinkOf(UndoKey source) const {
  const auto link = std::ranges::find(links_, source, &TQXUndoManagerLink::Source);
  return link == links_.end() ? nullptr : link->get();
}

// Whatever the handlers save meanwhile is one step of the other list.
void TQXUndoStack::Replay(bool& running, const std::function<void()>& applyRecords) {
  for (const auto& link : links_) link->applied_ = false;
  ++level_;
  {
    // The flag is raised only while the records are applied. What the handlers below save counts
    // as a new change.
    Restored raised(running, true);
    applyRecords();
  }
  ++level_;  // a level that is open does not continue that step
  // Goes by index and copies the source, because a handler may add or delete links, its own
  // included.
  for (size_t i = 0; i < links_.size(); ++i) {
    TQXUndoManagerLink& link = *links_[i];
    if (!std::exchange(link.applied_, false)) continue;
    const UndoKey source = link.Source();
    if (link.OnAfterApply) link.OnAfterApply(*this, source);
    if (AfterApply) AfterApply(*this, source);
  }
}

// The caller has already taken the record off its list, so handlers can save new ones without
// disturbing it. It is destroyed when this returns. Without a source or a link for it, the record
// is applied with no events around it.
void TQXUndoStack::ApplyRecord(RecordPtr record) {
  const UndoKey source = record->origin.source;
  if (TQXUndoManagerLink* link = source ? LinkOf(source) : nullptr) {
    link->applied_ = true;
    if (BeforeApply) BeforeApply(*this, source);
    if (link->OnBeforeApply) link->OnBeforeApply(*this, source);
  }
  record->Apply();
}

void TQXUndoStack::DoApplyUndoAction(TQXUndoObject*& record) {
  if (record && OnApplyUndoAction) OnApplyUndoAction(*this, record->origin.source, record);
}

void TQXUndoStack::UndoNewestStep() {
  while (!undoList_.empty() && IsCheckpoint(*undoList_.back())) TakeUndo(undoList_.size() - 1);
  // Checkpoints on top have been dropped by now; they mark a place and leave nothing to undo.
  if (undoList_.empty()) return;
  // Read before the record is taken. With levels 2, 5, 5 both records of 5 are applied, newest
  // first; with 0 at the end, just that one.
  const int level = undoList_.back()->level_;
  do ApplyRecord(TakeUndo(undoList_.size() - 1));
  while (level != 0 && !undoList_.empty() && undoList_.back()->level_ == level);
}

bool TQXUndoStack::Undo() {
  if (!undoList_.empty()) Replay(whileUndo_, [this] { UndoNewestStep(); });
  DoChange();
  return !undoList_.empty();
}

// Undo stored the opposites newest change first, so taking them from the back repeats the changes
// in their first order. Each is removed before it is applied, as applying may save to the lists.
bool TQXUndoStack::Redo() {
  if (CanRedo()) {
    Replay(whileRedo_, [this] {
      const int level = redoList_.back()->level_;
      do {
        RecordPtr record = std::move(redoList_.back());
        redoList_.pop_back();
        ApplyRecord(std::move(record));
      } while (level != 0 && CanRedo() && redoList_.back()->level_ == level);
    });
  }
  DoChange();
  return CanRedo();
}

// Picks this source's records out of all steps, newest first, and leaves the others. Handlers may
// shorten the list meanwhile, hence the second check of the index. What they save becomes a single
// redo step.
bool TQXUndoStack::UndoSource(UndoKey source) {
  Replay(whileUndo_, [&] {
    for (size_t i = undoList_.size(); i-- > 0;)
      if (i < undoList_.size() && undoList_[i]->origin.source == source) ApplyRecord(TakeUndo(i));
  });
  DoChange();
  return !undoList_.empty();
}

// Numbers start at 0 with the oldest checkpoint in the list. If the wanted one stands at index 4
// of 7, the records 6, 5 and 4 are taken, the checkpoint included. An unknown number undoes
// nothing.
bool TQXUndoStack::UndoToCheckpoint(int checkpointNr) {
  int number = 0;
  const auto checkpoint = std::ranges::find_if(
      undoList_, [&](const RecordPtr& record) { return IsCheckpoint(*record) && number++ == checkpointNr; });
  if (checkpoint != undoList_.end()) {
    const auto older = static_cast<size_t>(checkpoint - undoList_.begin());
    Replay(whileUndo_, [&] {
      while (undoList_.size() > older) ApplyRecord(TakeUndo(undoList_.size() - 1));
    });
  }
  DoChange();
  return !undoList_.empty();
}

// ---- Contents

TQXUndoObject* TQXUndoStack::LastUndoObj() const {
  // Skips checkpoints and the records that only set a position, so the result is the newest real
  // change, or null.
  for (auto record = undoList_.rbegin(); record != undoList_.rend(); ++record)
    if (!IsCheckpoint(**record) && (*record)->operation != undoCustomSkip) return record->get();
  return nullptr;
}

// Titles come oldest first, so an index in this list is the number that UndoToCheckpoint expects.
void TQXUndoStack::GetCheckpoints(TStringList& titles) const {
  titles.Clear();
  for (const RecordPtr& record : undoList_)
    if (IsCheckpoint(*record)) titles.Add(record->text);
}

// The callback must not add or remove records, since the lists are being walked.
void TQXUndoStack::EnumStackObjects(UndoKey source, Lists lists, const TQXEnumStackObjects& callback) {
  const auto visit = [&](const std::deque<RecordPtr>& list) {
    for (const RecordPtr& record : list)
      if (record->origin.source == source) callback(*this, *record);
  };
  if (lists.undo) visit(undoList_);
  if (lists.redo) visit(redoList_);
}

// Locks go too, so unlocking afterwards finds nothing to release. Links, the level and open groups
// stay.
void TQXUndoStack::Clear() {
  undoList_.clear();
  redoList_.clear();
  Recount();
  lockList_.clear();
  lockCount_ = 0;
  checkIds_ = 0;
  DoChange();
}

void TQXUndoStack::ClearSource(UndoKey source) {
  const auto isOfSource = [&](const RecordPtr& record) { return record->origin.source == source; };
  std::erase_if(undoList_, isOfSource);
  std::erase_if(redoList_, isOfSource);
  // Records may have gone from the middle of steps, so the counts are made anew.
  Recount();
  // Removes all locks of this source at once, however often it was locked.
  std::erase(lockList_, source);
  DoChange();
}

}  // namespace vexa
