/*
 * Picks the images and footnotes out of a marker and puts them at the start of the receiver, for a
 * table in its first innermost text.
 */
#include "reports/bands/marker_anchors.h"

#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

bool IsAnchored(const TQXTextObj* object) {
  return object && (object->IsImage(true) || object->ObjType() == qxobjFootnote);
}

}  // namespace

bool HasAnchored(const TParagraph& marker) {
  for (int pos = 0; marker.HasObjects() && pos < marker.CharCount(); ++pos)
    if (IsAnchored(marker.GetObjectRef(pos))) return true;
  return false;
}

void MoveAnchored(TParagraph& marker, TParagraph& receiver) {
  TParagraph* text = &receiver;
  while (text->IsTable() && text->HasChildren()) text = text->ChildPar();
  // Backwards, since each move shortens the marker; inserting at 0 then keeps their order.
  for (int pos = marker.CharCount(); pos-- > 0;)
    if (IsAnchored(marker.GetObjectRef(pos))) marker.MoveChar(pos, *text, 0);
}

}  // namespace vexa
