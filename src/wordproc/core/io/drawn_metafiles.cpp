/*
 * Finds how large each metafile of a document is shown, in twips, so that one size serves all its
 * places. The constructor visits every placed object and widens the entry that Find returns;
 * PixelsOf turns the result into pixels for a resolution.
 */
#include "wordproc/core/io/drawn_metafiles.h"

#include <algorithm>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

constexpr int kLargestSide = 30 * kTwipsPerInch;  // no page shows more

bool IsMetafile(const TQXObject& object) {
  const TPicture* picture = object.Graphic();
  return picture && picture->IsMetafile();
}

TQXSize SizeOf(const TQXTextObj& place) {
  TQXSize size{place.Width(), place.Height()};
  // One missing side is enough to take both from the object's contents.
  if ((size.cx <= 0 || size.cy <= 0) && place.ObjRef()) size = place.ObjRef()->GetContentsWH(true);
  if (std::max(size.cx, size.cy) > kLargestSide)
    QXFitSizeAspect(size.cx, size.cy, kLargestSide, kLargestSide);
  // Never 0, because Find takes a zero width for a new entry.
  return {std::max(size.cx, 1), std::max(size.cy, 1)};
}

}  // namespace

QXDrawnMetafiles::QXDrawnMetafiles(const TQXRTFDataCollectionBase& document) {
  for (const TQXTextObj* place : document.TextObjects()->ObjList()) {
    Picture* picture = Find(*place);
    if (!picture) continue;
    const TQXSize here = SizeOf(*place);
    // Each side grows on its own: 2000 x 1000 and 1000 x 3000 give 2000 x 3000.
    picture->size = {std::max(picture->size.cx, here.cx), std::max(picture->size.cy, here.cy)};
  }
}

QXDrawnMetafiles::Picture* QXDrawnMetafiles::Find(const TQXTextObj& place) {
  const TQXObject* object = place.ObjRef();
  if (!object || !IsMetafile(*object)) return nullptr;
  Picture& picture = pictures_[*object->Graphic()];
  if (picture.size.cx == 0) picture.size = SizeOf(place);
  return &picture;
}

// At 96 dots per inch 1440 twips give 96 pixels, and a tiny side still gets one.
TQXSize QXDrawnMetafiles::PixelsOf(const Picture& picture, double dotsPerInch) {
  return {std::max(1, Round(picture.size.cx * dotsPerInch / kTwipsPerInch)),
          std::max(1, Round(picture.size.cy * dotsPerInch / kTwipsPerInch))};
}

}  // namespace vexa
