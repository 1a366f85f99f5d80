#include "wordproc/engine/layout/fingerprint.h"

#include "platform/runtime/restored.h"
#include "wordproc/core/basics/hashing.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa::layout {
namespace {

template <class... Values>
uint64_t HashOf(uint64_t hash, Values... values) {
  ((hash = MixHash(hash, uint64_t(values))), ...);
  return hash;
}

uint64_t HashOfOptions(const Settings& settings) {
  const TQXRTFDataCollectionBase& document = settings.document;
  const DocumentSettings& chosen = document.settings;
  return HashOf(0, settings.engine, settings.xResolution, settings.yResolution, settings.pixelStep,
                settings.hidesFlaggedText, settings.decimalSeparator, document.FormatOptions().ToBits(),
                document.FormatOptionsEx().ToBits(), document.FormatOptionsEx2().ToBits(),
                document.FormatOptionsEx3().ToBits(), chosen.maxParLength, chosen.defColMargin,
                chosen.keepOutlineWithNextLineCount, chosen.rtlAlwaysRightAligned,
                chosen.checkTableHeightInFormat, chosen.dontUseCellBorderStack,
                chosen.dontCloseBordersAtPageEnd);
}

uint64_t HashOfStyles(uint64_t hash, const TQXRTFStyleCollection& styles) {
  for (int index = 0; index < styles.Count(); ++index) {
    const TQXRTFStyleElement& style = *styles.Items(index);
    hash = style.TextStyle().Fingerprint(HashOf(hash, style.ID()));
  }
  return hash;
}

uint64_t HashOfSection(uint64_t hash, const Settings& settings, int id) {
  const TQXRTFSectionProps& section = *settings.document.GetSectionProps(id);
  return HashOf(hash, id, section.Select().ToBits(), section.PageWidth(), section.PageHeight(),
                section.DefaultTabstop());
}

bool LooksAlike(const TQXVirtPage& page, const TQXVirtPage& other) {
  if (page.Twips() != other.Twips() || page.FreeRectCount() != other.FreeRectCount() ||
      page.RTFDataCount() != other.RTFDataCount())
    return false;
  for (int index = 0; index < page.RTFDataCount(); ++index) {
    const TQXVirtPageRTFDataFrame &a = *page.GetRTFData(index), &b = *other.GetRTFData(index);
    if (a.rtfData != b.rtfData || a.x != b.x || a.y != b.y || a.h != b.h) return false;
  }
  return true;
}

}  // namespace

uint64_t FingerprintOfBody(const Settings& settings) {
  const TQXRTFDataCollectionBase& document = settings.document;
  if (document.TableCount() == 0 || settings.onLabels || document.OnHyphenate || document.BeforeFormatTable ||
      document.BeforeFormatTableRow || document.OnGetSpecialText ||
      document.state.resizeTableRowsAfterReformat || document.state.illegalParHeightDuringReformat)
    return 0;
  uint64_t hash = HashOfSection(HashOfOptions(settings), settings, 0);
  for (int index = 0; index < settings.block.PageCount(); ++index) {
    const TQXVirtPage& page = *settings.block.GetAPage(index);
    if (page.FreeRectCount() != 1) return 0;
    hash = HashOf(hash, page.LineCount());
  }
  for (const TParagraph* par = settings.block._FirstPar(); par; par = par->Next()) {
    if (par->HasObjects()) return 0;
    if (par->Has(paprNewSection)) hash = HashOfSection(hash, settings, par->SectionID());
    hash = HashOf(hash, par->Fingerprint(HashOf(0, par, par->ParentPar(), par->Prop().ToBits(),
                                                par->ParagraphType(), par->layout.lineKey)));
  }
  hash = HashOfStyles(hash, document.RTFProps()->ParStyles());
  return HashOfStyles(hash, document.RTFProps()->NumberStyles()) | 1;
}

bool PagesStillHold(const Settings& settings) {
  TQXRTFDataBlock& body = settings.block;
  TQXRTFDataCollectionBase& document = settings.document;
  if (body.layout.fingerprint == 0 || FingerprintOfBody(settings) != body.layout.fingerprint) return false;

  const int lastSection = document.NewSectionIDInReformat();
  const Restored sectionStart(document.state.newSectionPageOffset);
  bool holds = true;
  TQXVirtPage trial(&body);
  for (int index = 0; holds && index < body.PageCount(); ++index) {
    const TQXVirtPage& page = *body.GetAPage(index);
    document.SetNewSectionIDInReformat(page.SectionID());
    document.state.newSectionPageOffset = page.info.sectionStart;
    trial.info = {};
    trial.ClearFreeRects();
    body.InitPage(trial, index + 1);
    holds = LooksAlike(page, trial);
  }
  document.SetNewSectionIDInReformat(lastSection);
  return holds;
}

}  // namespace vexa::layout
