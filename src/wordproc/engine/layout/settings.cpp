#include "wordproc/engine/layout/settings.h"

#include <utility>

#include "platform/runtime/error.h"
#include "platform/text/locale.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/label_def.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/engine/paint/engine_paint.h"

namespace vexa::layout {

Settings::Settings(TQXRTFDataBlock& laidOut)
    : block(laidOut),
      document(*laidOut.DataCollection()),
      engine(AsEngine(document.RTFEngine())),
      xResolution(std::max(document.RTFProps()->XPixelsPerInch(), 1)),
      yResolution(std::max(document.RTFProps()->YPixelsPerInch(), 1)),
      pixelStep(Round(double(xResolution) / std::max<int>(QXScreenPixelsPerInch, 1) + 0.49)),
      isBody(laidOut.Kind() == qxIsBody),
      hasPages(isBody || laidOut.Kind() == qxIsFootnote),
      onLabels(isBody && document.LabelDef()->Active()),
      hidesText(document.settings.hiddenAttrFlags.Has(qxHiddenText) && !document.Has(qxShowInvisibleText)),
      hidesFlaggedText(document.settings.useCAfsHiddenTextMode == qxHideCAfsHiddenText && hidesText),
      decimalSeparator(document.Header()->DecimalTabChar() > u' ' ? document.Header()->DecimalTabChar()
                                                                  : HostDecimalSeparator()) {}

bool Settings::Hides(TParagraph& par, int pos) const {
  if (!hidesText) return false;
  if ((hidesFlaggedText && (par.CharAttr(pos) & kCharHidden)) || par.IsCharStyle(pos, {afsHidden}))
    return true;
  TQXRTFEnginePaint* painter = Painter();
  if (!painter || par.NeedCharPos()[pos].width != 0) return false;
  if (std::exchange(walkedPar_, &par) != &par) spans_.emplace(par);
  TQXPaintExtraParams look;
  painter->SetCanvasAttr(par, pos, nullptr, look,
                         {.printing = true, .baseCA = &spans_->At(pos), .dontCheckObjects = true});
  return look.specialTextFlags.Has(qxHiddenText);
}

TQXRTFEnginePaint* Settings::Painter() const {
  return dynamic_cast<TQXRTFEnginePaint*>(engine);
}

void ThrowPageTooSmall(const Settings& settings) {
  settings.document.state.pageSizeTooSmallError = true;
  throw Error("Page too small [10000]");  // hosts know the text with this number
}

}  // namespace vexa::layout
