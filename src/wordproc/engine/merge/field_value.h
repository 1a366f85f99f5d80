// Puts a handler's answer in place of the old text of its field.
#pragma once

#include "wordproc/engine/merge/merge_contents.h"

namespace vexa {

class FieldValue {
 public:
  // The last is the paragraph that has had its look from a value of this merge; the merge keeps its number.
  FieldValue(TQXMMInsertTextContents& contents, uint32_t& formattedPar);

  void Place();
  // For a sub group or sub report, which takes the place of the field itself. The cursor ends at its start.
  // False when the field's paragraph is gone.
  bool PlaceAsParagraphs();

 private:
  void KeepOldText();
  void StartFromOwnLook();
  TQXTextObj* Open(TQXTextObjType type, std::u16string_view name, std::u16string_view source);
  void Close(TQXTextObj* opening);
  void PutValue();
  void PutObject();
  void PutString();
  void Load(TStream& text, std::u16string_view format, bool atEnd);
  std::u16string WithOptionWords(std::u16string_view format) const;

  TQXMMInsertTextContents& contents_;
  TQXRTFDataCollectionBase& document_;
  TQXRTFDataCursor& cursor_;
  uint32_t& formattedPar_;
};

}  // namespace vexa
