#include "reports/bands/band_manager.h"

#include "platform/runtime/numbers.h"
#include "reports/bands/super_merge.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"

namespace vexa {

TQXBandProps::TQXBandProps() {
  font.SetName(u"Arial");
  font.SetSize(11);
}

void TQXBandProps::Assign(const TQXBandProps& source) {
  const int height = source.bandHeightTW;
  font.Assign(&source.font);
  bandHeightTW = height;
  static_cast<BandColours&>(*this) = source;
}

TQXBandManager::TQXBandManager(TQXSuperMerge* engine) : engine_(engine) {
  constexpr int kPaddingTw = 90;
  font.OnChange = [this](TGraphicsObject&) { bandHeightTW = font.Size() * kTwipsPerPoint + kPaddingTw; };
}

TQXRTFDataCollectionBase* TQXBandManager::Source() const {
  return engine_ ? engine_->GetSource() : nullptr;
}

int TQXBandManager::Count() const {
  int count = 0;
  for (TParagraph* par = Source() ? Source()->FirstBodyPar() : nullptr; par; par = par->Next())
    count += IsReportBand(par);
  return count;
}

TParagraph* TQXBandManager::BandParagraph(int index) const {
  if (!Source()) throw Error("Source not assigned");
  int number = 0;
  for (TParagraph* par = Source()->FirstBodyPar(); par; par = par->Next())
    if (IsReportBand(par) && number++ == index) return par;
  throw Error("Band [" + IntToStr(index) + "] not found!");
}

TParagraph* TQXBandManager::CurrentBandPar() const {
  TParagraph* par = Source() ? Source()->Cursor()->ActiveParagraph() : nullptr;
  return IsReportBand(par) ? par : nullptr;
}

}  // namespace vexa
