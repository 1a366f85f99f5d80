/*
 * Picks the object class for a file or stream, cheapest test first. The path version opens the
 * file just when the extension was not enough and passes the stream on to the data version, which
 * tests the bytes.
 */
#include "wordproc/core/textobjects/object_of_file.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "platform/canvas/picture.h"
#include "platform/files/files.h"

namespace vexa {

std::unique_ptr<TQXObject> QXCreateObjectForFile(TQXRTFDataCollectionBase* document,
                                                 std::u16string_view path) {
  const std::u16string extension = FileExtension(path);
  std::unique_ptr<TQXObject> object = QXCreateObjectForName(document, extension);
  // A missing file or a folder ends here with null, before an attempt to open it.
  if (object || !IsRegularFile(path)) return object;
  TFileStream file(path, FileMode::OpenRead);
  return QXCreateObjectForData(document, extension, file);
}

std::unique_ptr<TQXObject> QXCreateObjectForData(TQXRTFDataCollectionBase* document,
                                                 std::u16string_view extension, TStream& data) {
  if (std::unique_ptr<TQXObject> object = QXCreateObjectForName(document, extension)) return object;
  constexpr int64_t kEnoughToTell = 4096;
  std::vector<uint8_t> start(kEnoughToTell);
  data.SetPosition(0);
  // Shortens the buffer to what was read; a negative result counts as nothing.
  start.resize(std::max<int64_t>(data.Read(start.data(), kEnoughToTell), 0));
  // Rewound so that the caller can load from the start.
  data.SetPosition(0);
  switch (DetectImage(start)) {
    case ImageKind::Unknown: return nullptr;
    case ImageKind::Emf:
    case ImageKind::Wmf: return QXCreateObjectForName(document, u"EMF");
    default: return QXCreateObjectForName(document, u"BMP");
  }
}

}  // namespace vexa
