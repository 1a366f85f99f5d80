// Puts objects in place of the marks around the tokens of a paragraph, such as "<<" and ">>". What is left of
// the marks is deleted at the end, all at once, so that a paragraph may have any number of tokens. Until then
// no character moves.
#pragma once

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

class FieldMarks {
 public:
  explicit FieldMarks(TParagraph& par) : par_(par) {}
  ~FieldMarks();
  FieldMarks(const FieldMarks&) = delete;
  FieldMarks& operator=(const FieldMarks&) = delete;

  TQXTextObj& Put(int pos, TQXTextObjType type, ObjectHalf half, uint32_t look);
  void Remove(int from, int to);  // `to` lies behind the last character

 private:
  void Save();

  TParagraph& par_;
  bool changed_ = false;
};

}  // namespace vexa
