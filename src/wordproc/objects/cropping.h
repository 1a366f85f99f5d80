// A part of a picture as a picture of its own, so that every painter and writer shows just that part.
#pragma once

#include <optional>

#include "platform/canvas/picture.h"
#include "platform/metafile/records.h"

namespace vexa {

// `cut` says how much goes from each side, in the units of `whole`; a negative amount adds a blank margin.
// Nothing where there is nothing to cut, nothing would be left, or the picture cannot be decoded.
std::optional<TPicture> QXCroppedPicture(const TPicture& picture, TQXSize whole, const TQXRect& cut);

}  // namespace vexa
