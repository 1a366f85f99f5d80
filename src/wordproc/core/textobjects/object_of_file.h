// The class of objects for a file: by its extension, and a picture also by its first bytes, since browsers
// save "photo.jfif" and services "upload.tmp". These answer nullptr for what no class takes.
#pragma once

#include <memory>
#include <string_view>

#include "platform/files/stream.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {

// The object is still empty.
std::unique_ptr<TQXObject> QXCreateObjectForFile(TQXRTFDataCollectionBase* document,
                                                 std::u16string_view path);
std::unique_ptr<TQXObject> QXCreateObjectForData(TQXRTFDataCollectionBase* document,
                                                 std::u16string_view extension, TStream& data);

}  // namespace vexa
