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
  par_.SetCharItem(pos, kObjectChar);
  par_.SetCharAttr(pos, look);
  return *par_.SetObjectRef(pos, paragraph_tools::NewTextObject(type, half));
}

void FieldMarks::Remove(int from, int to) {
  if (from >= to) return;
  Save();
  par_.AddFlagAttr(from, to, kCharDeleteMark);
}

}  // namespace vexa
