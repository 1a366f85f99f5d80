// What hosts hold of paragraphs, styles, text objects and embedded objects: numbers from one table of those
// that live. A number is above 1000 and below 2^31, and ends with its object. The table serves all threads.
#pragma once

#include <cstdint>

#include "wordproc/core/fwd.h"

namespace vexa {

// The same number each time; 0 for none.
int32_t ReferenceOf(TQXTextStyle* paragraphOrStyle);
int32_t ReferenceOf(TQXTextObj* object);
int32_t ReferenceOf(TQXObject* embedded);

// For numbers that come from a host: nullptr unless it names such a thing in the text of that document.
TParagraph* ParagraphOfReference(int64_t number, const TQXRTFDataCollectionBase* document);
TQXTextObj* TextObjectOfReference(int64_t number, const TQXRTFDataCollectionBase* document);
TQXObject* EmbeddedOfReference(int64_t number, const TQXRTFDataCollectionBase* document);

// In the tree of a text block, and not put aside for undo.
bool StandsInText(const TParagraph& par);

void* LiveObject(int32_t number);

// A pointer that reads nullptr once its object has died. For the three types that ReferenceOf takes.
template <class Object>
class Watched {
 public:
  Watched(Object* object = nullptr) : object_(object), number_(ReferenceOf(object)) {}
  Object* Get() const { return object_ && LiveObject(number_) ? object_ : nullptr; }

 private:
  Object* object_;
  int32_t number_;
};

}  // namespace vexa
