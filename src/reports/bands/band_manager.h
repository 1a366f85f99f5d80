// How a report template is shown, and its bands by number.
#pragma once

#include <functional>

#include "platform/canvas/canvas.h"
#include "platform/graphics/colours.h"
#include "wordproc/objects/band.h"

namespace vexa {

class TQXSuperMerge;

struct BandColours {
  Colour headerColor = 0xFFBF80, footerColor = 0x9C75F7, dataColor = 0x80FF80, groupColor = kButtonFace;
  Colour headerFontColor = 0, footerFontColor = 0, dataFontColor = 0, groupFontColor = 0;
};

class TQXBandProps : public BandColours {
 public:
  TQXBandProps();
  TQXBandProps(const TQXBandProps&) = delete;
  TQXBandProps& operator=(const TQXBandProps&) = delete;
  void Assign(const TQXBandProps& source);  // all but the paper and the mode

  Colour paperColor = kWindowColour;
  int bandHeightTW = 283;
  TFont font;
  bool templateMode = false;  // bands are shown with a box that switches them on and off
  std::function<void(TParagraph& par, TQXBand& band, std::u16string& caption)> OnPrepareBandCaption;
};

class TQXBandManager : public TQXBandProps {
 public:
  explicit TQXBandManager(TQXSuperMerge* engine = nullptr);

  // Groups and bands of the template's body, in document order. An index that names none throws.
  int Count() const;
  TParagraph* BandParagraph(int index) const;
  TQXBand* GetBand(int index) const { return GetBandObj(BandParagraph(index)); }
  void SetBand(int index, const TQXBand& band) { GetBand(index)->Assign(band); }
  TParagraph* CurrentBandPar() const;  // nullptr unless the cursor stands in one
  TQXBand* CurrentBand() const { return GetBandObj(CurrentBandPar()); }

 private:
  TQXRTFDataCollectionBase* Source() const;

  TQXSuperMerge* engine_;
};

}  // namespace vexa
