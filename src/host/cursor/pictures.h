// Images from the picture objects of a host.
#pragma once

#include <memory>

#include "vexa/host/dispatch.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// Loads an IQXPictureData or an IPicture into the image, and gives it the size; 0 is the picture's own. What
// goes wrong is logged, and answers false or nullptr.
bool PictureToQXOBJ(TQXObject& image, IUnknown* picture, int width, int height);
std::unique_ptr<TQXObject> PictureToQXOBJ(TQXRTFDataCollectionBase& document, IUnknown* picture, int width,
                                          int height);

}  // namespace vexa
