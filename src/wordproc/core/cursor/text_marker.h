// A place that follows its text for the length of a scope.
#pragma once

#include "wordproc/core/cursor/cursor.h"

namespace vexa {

// It takes the markers that were dropped after it along at its end.
class TextMarker {
 public:
  TextMarker(TQXRTFDataCursor& cursor, TextPlace place)
      : cursor_(cursor), number_(cursor.DropMarkerAt(place.par, place.pos)) {}
  ~TextMarker() { cursor_.CollectMarker(number_); }
  TextMarker(const TextMarker&) = delete;
  TextMarker& operator=(const TextMarker&) = delete;

  // Nowhere when its text was cleared, or somebody has collected it.
  TextPlace Place() const {
    const auto& markers = cursor_.TextMarkers();
    return number_ <= std::ssize(markers) ? markers[number_ - 1].place : TextPlace{};
  }

 private:
  TQXRTFDataCursor& cursor_;
  const int number_;
};

}  // namespace vexa
