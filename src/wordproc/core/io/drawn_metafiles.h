// Metafiles that a save turns into pixels, because who reads its format may know no metafiles. Each gets the
// dots that its places in the document need, however large it calls itself, and equal ones are drawn once.
#pragma once

#include <string>

#include "wordproc/core/fwd.h"
#include "wordproc/core/io/picture_map.h"

namespace vexa {

class QXDrawnMetafiles {
 public:
  static constexpr int kDotsPerInch = 200;

  struct Picture {
    TQXSize size;              // twips, as large as it is shown anywhere
    std::u16string reference;  // to the file or part that holds it already
    std::string png;           // for output that holds it itself
  };

  explicit QXDrawnMetafiles(const TQXRTFDataCollectionBase& document);

  Picture* Find(const TQXTextObj& place);  // the same for equal ones; null for other pictures
  static TQXSize PixelsOf(const Picture& picture, double dotsPerInch = kDotsPerInch);

 private:
  QXPictureMap<Picture> pictures_;
};

}  // namespace vexa
