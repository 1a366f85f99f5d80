// Setting the printer for a page: paper, orientation, duplex and bin.
#include <algorithm>
#include <cstdlib>

#include "editor/editor.h"
#include "platform/printing/printer.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/print_parameter.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

// How far a paper may be from a page, in twips: to stay in the printer, to be taken at once, to serve at all.
constexpr int kPaperStays = 10, kPaperIsExact = 1, kPaperServes = 89;

// The next document that names no bin must not get this one. Behind PrinterLock.
bool paperSourceWasSet = false;

// The worse of the two sides counts, so a paper fits only when width and length both do. Paper
// measures divided by 100 are centimetres: 2100 is 21 cm, or about 11906 twips.
int DistanceOfPaper(const PrinterPaper& paper, TQXSize twips) {
  return std::max(std::abs(QXCmToTwips(paper.width / 100.0) - twips.cx),
                  std::abs(QXCmToTwips(paper.length / 100.0) - twips.cy));
}

// Expects twips in portrait order, as the caller has swapped a landscape page. The measures are
// written in any case, so a page that no paper serves keeps kUserDefinedPaper with its own size.
void ChoosePaper(PrinterSettings& settings, const PrinterAbilities& printer, TQXSize twips) {
  settings.paperSize = kUserDefinedPaper;
  settings.paperWidth = Round(QXTwipsToCm(twips.cx) * 100);
  settings.paperLength = Round(QXTwipsToCm(twips.cy) * 100);
  for (const PrinterPaper& paper : printer.papers) {
    const int distance = DistanceOfPaper(paper, twips);
    // A later paper that serves replaces an earlier one, until one within kPaperIsExact ends the
    // search.
    if (distance <= kPaperServes) settings.paperSize = paper.code;
    if (distance <= kPaperIsExact) break;
  }
}

// Everything but the two duplex modes gives Simplex, even qxdDontChangeDuplex. The caller must
// therefore leave out the duplex field for that mode.
PrinterDuplex DuplexOfMode(TQXDuplexMode mode) {
  return mode == TQXDuplexMode::qxdHorizontal ? PrinterDuplex::Horizontal
         : mode == TQXDuplexMode::qxdVertical ? PrinterDuplex::Vertical
                                              : PrinterDuplex::Simplex;
}

// paintPageNr counts from 0. With duplex the first sheet carries pages 0 and 1, so both take the
// first page's bin; with simplex only page 0 does.
int PaperSourceOfPage(const TQXPrintParameter& parameter, const PrinterSettings& settings, int paintPageNr) {
  const int pagesOfSheet = settings.duplex.value_or(PrinterDuplex::Simplex) == PrinterDuplex::Simplex ? 1 : 2;
  return paintPageNr < pagesOfSheet && parameter.firstPagePaperSource != 0 ? parameter.firstPagePaperSource
                                                                           : parameter.allPagePaperSource;
}

}  // namespace

// Compares the page with the printer's present settings, offers the differing fields to the host's
// handler and then writes what the fields still hold. A width or height below 1 means that the
// page's own size is used for both.
void EditorPrinting::UpdatePrinterProperties(TPrinter* printer, int paintPageNr, int width, int height) {
  const std::lock_guard lock(PrinterLock());
  if (!printer) printer = &Printer();
  UpdateLayout();
  const TQXRTFEnginePaintPages* paintPage = Memo()->PaintPage(paintPageNr);
  if (!paintPage || !printer->Abilities()) return;
  TQXVirtPage* page = Memo()->GetPaintPage(paintPageNr);

  // An exact measure in twips wins over pixels. At 96 pixels per inch, 816 pixels would become 816
  // * 1440 / 96 = 12240 twips.
  TQXSize twips{width, height};
  if (width < 1 || height < 1) {
    const auto side = [](int exact, int pixels) {
      return exact != 0 ? exact : MulDiv(pixels, kTwipsPerInch, QXScreenPixelsPerInch);
    };
    twips = {side(paintPage->widthTw, paintPage->width), side(paintPage->heightTw, paintPage->height)};
  }
  const bool landscape =
      page ? RTFData()->GetSectionProps(page->SectionID())->Landscape() : twips.cx > twips.cy;
  // Papers are compared upright and orientation is a setting of its own, so a page of 15840 by
  // 12240 is looked up as 12240 by 15840.
  if (landscape) std::swap(twips.cx, twips.cy);

  TQXPrintParameter& parameter = *PrintParameter();
  PrinterSettings& settings = printer->Settings();
  TQXSetupPrinterFields fields;
  fields.Put(qxPageSize, DistanceOfPaper(printer->Paper(), twips) > kPaperStays);
  fields.Put(qxOrientation, landscape != settings.landscape);
  fields.Put(qxDuplexMode, settings.duplex && parameter.duplexMode != TQXDuplexMode::qxdDontChangeDuplex);
  fields.Put(qxPaperTay,
             paperSourceWasSet || parameter.firstPagePaperSource != 0 || parameter.allPagePaperSource != 0);
  if (OnSetupPrinterEvent)
    OnSetupPrinterEvent({parameter, *printer, !printer->Printing(), settings, paintPageNr,
                         page ? page->FindFirstTextPar(false) : ParPosition(), *paintPage, page, fields});

  // The abilities are fetched again because the handler was given the printer and may have changed
  // it.
  if (const PrinterAbilities* abilities = printer->Abilities(); abilities && fields.Has(qxPageSize))
    ChoosePaper(settings, *abilities, twips);
  if (fields.Has(qxOrientation)) settings.landscape = landscape;
  if (fields.Has(qxDuplexMode)) settings.duplex = DuplexOfMode(parameter.duplexMode);
  // Comes after the duplex setting, which PaperSourceOfPage reads. After a document with bin 4,
  // one without bins still gets this field, writes 0 and clears the flag, so a third one leaves
  // the bin alone.
  if (fields.Has(qxPaperTay)) {
    settings.defaultSource = PaperSourceOfPage(parameter, settings, paintPageNr);
    paperSourceWasSet = settings.defaultSource != 0;
  }
}

// Pairs of bin number and name. A firstName adds an entry with number 0, the value that stands for
// no bin in the print parameter. Without abilities the list is empty, even without that entry.
std::vector<std::pair<int, std::u16string>> EditorPrinting::GetPaperBins(TPrinter* printer,
                                                                         std::u16string_view firstName) {
  const std::lock_guard lock(PrinterLock());
  const PrinterAbilities* abilities = (printer ? *printer : Printer()).Abilities();
  if (!abilities) return {};
  std::vector<std::pair<int, std::u16string>> bins;
  if (!firstName.empty()) bins.emplace_back(0, firstName);
  for (const PrinterBin& bin : abilities->bins) bins.emplace_back(bin.number, FromUtf8(bin.keyword));
  return bins;
}

// Made at the first call and owned by this object, so the reference lasts as long as it does.
TQXPaperDefinitionCollection& EditorPrinting::PaperDefs() {
  if (!paperDefs_) paperDefs_ = std::make_unique<TQXPaperDefinitionCollection>(&Self());
  return *paperDefs_;
}

}  // namespace vexa
