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

// What undo has put aside is alive, but out of use.
bool IsAlive(int32_t number);
bool IsInUse(const TQXTextStyle& paragraphOrStyle);
bool IsInUse(const TQXTextObj& object);

// A pointer that reads nullptr once its paragraph, style or text object has died or is out of use.
template <class Object>
class Watched {
 public:
  Watched(Object* object = nullptr) : object_(object), number_(ReferenceOf(object)) {}
  Object* Get() const { return object_ && IsAlive(number_) && IsInUse(*object_) ? object_ : nullptr; }

 private:
  Object* object_;
  int32_t number_;
};

}  // namespace vexa
