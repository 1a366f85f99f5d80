// Puts a handler's answer in place of the old text of its field.
#pragma once

#include <functional>

#include "wordproc/engine/merge/merge_contents.h"

namespace vexa {

// An extra line of the fields that a value has brought. Files that these name are loaded as links are, and
// formulas do not count the cells around them.
constexpr std::u16string_view kFromValue = u"fromvalue";

bool IsFormattedValue(std::string_view bytes);  // by its start; all others are plain text

// Notes as damage that a value cannot be read. The fields behind it are merged all the same, or they would
// show what the last letter had there.
void ReadValue(TQXRTFDataCollectionBase& document, const std::function<void()>& read);

class FieldValue {
 public:
  explicit FieldValue(TQXMMInsertTextContents& contents);

  void Place();
  // For a sub group or sub report, which takes the place of the field itself. The cursor ends at its start.
  // False when the field's paragraph is gone.
  bool PlaceAsParagraphs();

 private:
  void KeepObject(TQXTextObj* object);
  void PutBesideWords(const std::function<void()>& put);
  void PutWithLink(const std::function<void()>& put);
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
};

}  // namespace vexa
