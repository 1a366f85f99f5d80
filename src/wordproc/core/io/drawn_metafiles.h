// Metafiles that a save turns into pixels, because who reads its format may know no metafiles. Each gets the
// dots that its places in the document need, however large it calls itself, and equal ones are drawn once.
// When the dots of all are too many, all get fewer in the same measure, and none is left out.
// RTF has them in old records, whose growth they share.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "platform/canvas/picture.h"
#include "platform/playback/metafile.h"
#include "platform/playback/shared_work.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class QXDrawnMetafiles {
 public:
  static constexpr int kDotsPerInch = 200;

  struct Picture {
    TQXSize size;                       // twips, as large as it is shown anywhere
    std::u16string reference;           // to the file or part that holds it already
    std::string png;                    // for output that holds it itself
    std::optional<int64_t> growthLeft;  // when its records were first converted
  };

  explicit QXDrawnMetafiles(const TQXRTFDataCollectionBase& document);

  Picture* Find(const TQXTextObj& place);  // the same for equal ones; null for other pictures
  TQXSize PixelsOf(const Picture& picture, int dotsPerInch = kDotsPerInch) const;
  SharedWork drawing;

  // Converts to old records with what is left for their growth. A logo is the same on each page.
  template <class Convert>
  auto InOldStyle(const TQXTextObj& place, const Convert& convert) {
    Picture* picture = Find(place);
    if (picture && !picture->growthLeft) {
      picture->growthLeft = growthLeft_;
      return convert(growthLeft_);
    }
    int64_t growthLeft = picture ? *picture->growthLeft : growthLeft_;
    return convert(growthLeft);
  }

 private:
  struct Known {
    TPicture keepsBytes;
    Picture* picture;
  };

  std::unordered_map<std::string_view, Picture> pictures_;  // by their records
  std::unordered_map<const uint8_t*, Known> known_;         // so that records are compared once
  double affordableDotsPerInch_ = kDotsPerInch;
  int64_t growthLeft_ = kMostGrowthOfWmf;
};

}  // namespace vexa
