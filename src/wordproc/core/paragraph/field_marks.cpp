#include "wordproc/core/paragraph/field_marks.h"

#include <utility>

#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {

FieldMarks::~FieldMarks() {
  if (!changed_) return;
  par_.DeleteMarkedChar();
  par_.MarkStale();
}

void FieldMarks::Save() {
  if (!std::exchange(changed_, true)) paragraph_tools::SaveUndo(par_, qxuReplaceParText, qxutInput);
}

TQXTextObj& FieldMarks::Put(int pos, TQXTextObjType type, ObjectHalf half, uint32_t look) {
  Save();
  auto object = std::make_unique<TQXTextObj>(type);
  if (half != ObjectHalf::Single) {
    object->Include(qxobjUsedPairwise);
    object->Include(half == ObjectHalf::Closing ? qxobjIsClosing : qxobjIsOpening);
  }
  par_.SetCharItem(pos, kObjectChar);
  par_.SetCharAttr(pos, look);
  return *par_.SetObjectRef(pos, std::move(object));
}

void FieldMarks::Remove(int from, int to) {
  if (from >= to) return;
  Save();
  par_.AddFlagAttr(from, to, kCharDeleteMark);
}

}  // namespace vexa
