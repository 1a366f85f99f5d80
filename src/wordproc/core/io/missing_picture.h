// What other programs are to show for a picture that was never loaded: a red box with a cross, as on our
// pages. It is an old-style metafile that fills the size it is given, in hexadecimal digits.
#pragma once

#include <string_view>

#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

constexpr std::string_view kMissingPicture =
    "0100090000034a0000000100080000000000"  // its head, and then the records:
    "050000000b0200000000"
    "050000000c0264006400"  // a window of 100 by 100
    "08000000fa02000000000000ff000000"
    "040000002d010000"  // a thin red pen
    "050000001402"
    "00000000"
    "050000001302"
    "00006400"
    "050000001302"
    "64006400"  // round the box
    "050000001302"
    "64000000"
    "050000001302"
    "00000000"
    "050000001302"
    "64006400"  // and across it
    "050000001402"
    "00006400"
    "050000001302"
    "64000000"
    "030000000000";

// What stands before it in a file of its own.
constexpr std::string_view kMissingPictureFileHead = "d7cdc69a000000000000640064006000000000007157";

// Whether the image is at most two pixels wide or high. Such an image shows nothing: it keeps room, or tells
// that a mail is read.
inline bool IsSpacer(const TQXTextObj& image) {
  constexpr int kThin = 30;  // twips
  return image.Width() > 0 && image.Height() > 0 && (image.Width() <= kThin || image.Height() <= kThin);
}

inline bool ShowsMissingPicture(const TQXTextObj& object) {
  return object.ObjType() == qxobjImage && !object.ObjRef() && !object.Source().empty() &&
         object.Width() > 0 && object.Height() > 0;
}

}  // namespace vexa
