#include "wordproc/core/io/drawn_metafiles.h"

#include <algorithm>
#include <cmath>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

// Some three seconds of drawing and packing: forty full pages, 2,500 square inches, at 200 dots an inch.
constexpr double kMostPixels = 100e6;
constexpr int kLargestSide = 30 * kTwipsPerInch;  // no page shows more

bool IsMetafile(const TQXObject& object) {
  const TPicture* picture = object.Graphic();
  return picture && picture->IsMetafile();
}

TQXSize SizeOf(const TQXTextObj& place) {
  TQXSize size{place.Width(), place.Height()};
  if ((size.cx <= 0 || size.cy <= 0) && place.ObjRef()) size = place.ObjRef()->GetContentsWH(true);
  if (std::max(size.cx, size.cy) > kLargestSide)
    QXFitSizeAspect(size.cx, size.cy, kLargestSide, kLargestSide);
  return {std::max(size.cx, 1), std::max(size.cy, 1)};
}

double SquareInches(TQXSize twips) {
  return 1.0 * twips.cx / kTwipsPerInch * twips.cy / kTwipsPerInch;
}

}  // namespace

QXDrawnMetafiles::QXDrawnMetafiles(const TQXRTFDataCollectionBase& document) {
  for (const TQXTextObj* place : document.TextObjects()->ObjList()) {
    Picture* picture = Find(*place);
    if (!picture) continue;
    const TQXSize here = SizeOf(*place);
    picture->size = {std::max(picture->size.cx, here.cx), std::max(picture->size.cy, here.cy)};
  }
  double squareInches = 0;
  for (const auto& [records, picture] : pictures_) squareInches += SquareInches(picture.size);
  if (squareInches > 0)
    affordableDotsPerInch_ = std::min<double>(kDotsPerInch, std::sqrt(kMostPixels / squareInches));
}

QXDrawnMetafiles::Picture* QXDrawnMetafiles::Find(const TQXTextObj& place) {
  const TQXObject* object = place.ObjRef();
  if (!object || !IsMetafile(*object)) return nullptr;
  Picture& picture = pictures_[*object->Graphic()];
  if (picture.size.cx == 0) picture.size = SizeOf(place);
  return &picture;
}

TQXSize QXDrawnMetafiles::PixelsOf(const Picture& picture, int dotsPerInch) const {
  const double dots = std::min<double>(dotsPerInch, affordableDotsPerInch_);
  return {std::max(1, Round(picture.size.cx * dots / kTwipsPerInch)),
          std::max(1, Round(picture.size.cy * dots / kTwipsPerInch))};
}

}  // namespace vexa
