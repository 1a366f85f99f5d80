#include "wordproc/engine/layout/settings.h"

#include "platform/runtime/error.h"
#include "platform/text/locale.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/label_def.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/engine/base/engine_basis.h"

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

bool Settings::Hides(const TParagraph& par, int pos) const {
  return (hidesFlaggedText && (par.CharAttr(pos) & kCharHidden)) ||
         (hidesText && par.IsCharStyle(pos, {afsHidden}));
}

void ThrowPageTooSmall(const Settings& settings) {
  settings.document.state.pageSizeTooSmallError = true;
  throw Error("Page too small [10000]");  // hosts know the text with this number
}

}  // namespace vexa::layout
