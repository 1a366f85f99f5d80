// Word processors anchor a box, a picture or a note in the nearest paragraph. In a template that may be a
// marker, which is not printed itself. What is anchored there belongs
//
//   in a header or footer band     to the first paragraph of the band: on each page, or with each heading
//   in a group or its data bands   to each record, if it begins a page; else it stands once, before the group
//   in the end of a group          likewise, at the end of each record or once, behind the group
#pragma once

#include <unordered_map>
#include <vector>

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

class MarkerAnchors {
 public:
  static void MoveBehind(TParagraph& marker);
  // These wait for Settle, when all groups are closed.
  void Note(TParagraph& marker);
  void NoteEnd(TParagraph& endMarker, TParagraph& group);
  void Settle();

 private:
  struct Place {
    TParagraph* marker;  // or what holds the objects of an end marker, as the last paragraph of the group
    bool isEnd;
  };
  bool RecordsBeginPages(TParagraph& group);
  void MoveBeforeGroup(TParagraph& marker, TParagraph& group);

  std::vector<Place> places_;
  // What was found out about groups, since each may have many markers.
  std::unordered_map<const TParagraph*, bool> beginPages_;
  std::unordered_map<const TParagraph*, TParagraph*> startsOfPlaces_;
};

}  // namespace vexa
