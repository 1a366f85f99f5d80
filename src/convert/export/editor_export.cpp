/*
 * Prints the laid-out pages of an editor into a PDF. PrintPages opens a document unless the host
 * already has one open, PrintOpenPages makes one PDF page for each laid-out page, and PaintPage
 * has the editor's paint engine draw on the Canvas. Paragraph styles are written once per run, at
 * its first page, and headings go to the outline page by page. Source must be set before printing,
 * and outline_ lasts as long as the document.
 */
#include "convert/export/editor_export.h"

#include <algorithm>
#include <cstdio>

#include "convert/page_printing.h"
#include "platform/graphics/command_numbers.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/scope_exit.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

// "/StartIndent 36.00/TextAlign /Justify"
std::string LayoutAttributes(const TQXTextStyle& style) {
  // Lengths come in twips, 20 to the point, so twice fifty hundredths make one: 720 twips * 5 =
  // 3600, written "36.00". Whole numbers keep a locale's decimal comma out of the PDF syntax. The
  // sign is written apart because -10 twips would lose it in the division; they give "-0.50". A
  // negative line spacing is written as its magnitude.
  constexpr std::pair<uint8_t, std::string_view> kLengths[] = {
      {attr::IndentLeft, "/StartIndent "}, {attr::IndentRight, "/EndIndent "},
      {attr::IndentFirst, "/TextIndent "}, {attr::SpaceBefore, "/SpaceBefore "},
      {attr::SpaceAfter, "/SpaceAfter "},  {attr::SpaceBetween, "/LineHeight "}};
  constexpr std::string_view kAlignments[] = {"Start", "Center", "End", "Justify"};
  std::string text;
  for (const auto& [code, key] : kLengths) {
    const auto twips = style.AGet(code);
    if (!twips) continue;
    const int hundredths = std::abs(*twips) * 5;
    char number[24];
    std::snprintf(number, sizeof number, "%s%d.%02d", *twips < 0 && code != attr::SpaceBetween ? "-" : "",
                  hundredths / 100, hundredths % 100);
    text.append(key).append(number);
  }
  // The value is an index into kAlignments; one outside the table adds no key.
  if (const auto alignment = style.AGet(attr::Alignment);
      alignment && *alignment >= 0 && *alignment < std::ssize(kAlignments))
    text.append("/TextAlign /").append(kAlignments[*alignment]);
  return text;
}

}  // namespace

TQXPDFExportCOM::TQXPDFExportCOM() {
  Info.Producer = u"Morvalis (https://morvalis.example)";
  // Both calls add to the base defaults, so qxClipRectSupport stays on.
  SetModes(Modes() | TQXDevModes{qxArabicAlwaysAsOutline, qxHebrewAlwaysAsOutline});
  SetOptions(Options() | TVEXAOptions{qxAllSymbolFontsAsGlyph});
}

void TQXPDFExport::BeginDoc() {
  // The base class ignores BeginDoc while a document is open, so the outline must then keep the
  // entries it already has.
  if (!Printing()) outline_ = {};
  TQXCustomPDFExport::BeginDoc();
}

void TQXPDFExport::EndDoc() {
  TQXCustomPDFExport::EndDoc();
  if (Source) Source->Invalidate();
}

std::optional<PageGeometry> TQXPDFExport::GetFirstPageInfo() {
  if (!Source) return std::nullopt;
  // Twips to points: paper 12240 twips wide gives 612.
  const TTextHeader& paper = *Source->Header();
  return PageGeometry{MulDiv(paper.PageWidth(), 72, kTwipsPerInch),
                      MulDiv(paper.PageHeight(), 72, kTwipsPerInch)};
}

void TQXPDFExport::PrintPages(int first, int last) {
  if (!Source) throw Error("No text source was specified!");
  // Takes back only this one mode, and only if the host had not set it, so other mode changes made
  // by event handlers survive. It runs after EndDoc and also when printing throws.
  const ScopeExit restore([this, had = Modes().Has(qxNoAutoTagsForPDFA)] {
    if (!had) SetModes(Modes() - TQXDevModes{qxNoAutoTagsForPDFA});
  });
  SetModes(Modes() | TQXDevModes{qxNoAutoTagsForPDFA});  // the painter tags the pages
  // Asked before BeginDoc, since afterwards the answer would always be true. A host's document
  // stays open, so several runs can share one file.
  const bool ownDocument = !Printing();
  try {
    if (ownDocument) BeginDoc();
    PrintOpenPages(first, last);
  } catch (...) {
    // Set before EndDoc so that EMFErrorDuringCreation still reports the failure once the engine
    // is gone. EndDoc delivers the pages made so far, then the error goes on to the caller.
    failedWhilePrinting_ = true;
    if (ownDocument) EndDoc();
    throw;
  }
  if (ownDocument) EndDoc();
}

void TQXPDFExport::PrintOpenPages(int first, int last) {
  // Print passes INT_MAX, which becomes 2 for three pages. last never drops below 0, so a text
  // without pages still tries page 0 and meets the test in the loop.
  first = std::max(first, 0);
  last = std::max(std::min(last, Source->PageCount() - 1), 0);
  TQXRTFEnginePaint& engine = *Source->Memo();
  StartPdfRun(engine, Engine()->Device(), lastRun_);
  for (int page = first; page <= last && !Aborted(); ++page) {
    // Tested before StartPage, so this error leaves no page open.
    if (page >= engine.PaintPageCount()) throw Error("Source text needs Reformat!");
    const TQXSize twips = engine.GetPaintPageWH(page);
    // The PDF page gets the editor's own resolution: at 96 dots per inch, 12240 twips become 816
    // units.
    const int dots = Source->RTFData()->RTFProps()->YPixelsPerInch();
    StartPage(MulDiv(twips.cx, dots, kTwipsPerInch), MulDiv(twips.cy, dots, kTwipsPerInch), dots, dots, 0);
    try {
      PaintPage(page, page == first);
    } catch (...) {
      // EndDoc closes the canvas but not the page, so a failed page has to be ended here.
      EndPage();
      throw;
    }
    EndPage();
  }
}

void TQXPDFExport::PaintPage(int page, bool first) {
  // PDF/A gets the style tags even when CreatePDFTags is off.
  if (first && (CreatePDFTags || PDFAMode() != vexaaOff)) WriteStyleTags();
  if (OnBeforePrintPage) {
    OnBeforePrintPage(page);
    // Plays the handler's drawing now, so that it lies below the images of the page. The painter
    // then starts with a new recording.
    CloseCanvas();
    InitDC();
  }
  if (CreateOutlines) AddHeadings(page);
  Source->Memo()->PaintRTFPage(Canvas(), {.paintPageNr = page,
                                          .paintMode = {qxpInPaintForVexa},
                                          .destXRes = XPixelsPerInch(),
                                          .destYRes = YPixelsPerInch()});
  if (OnAfterPrintPage) {
    // The canvas stays open here: what the handler draws on it follows the text in the same
    // recording and lies above it.
    InitDC();
    OnAfterPrintPage(page);
  }
  ReportProgress();
}

void TQXPDFExport::WriteStyleTags() {
  const TQXRTFStyleCollection& styles = Source->RTFData()->RTFProps()->ParStyles();
  for (int i = 0; i < styles.Count(); ++i) {
    TQXRTFStyleElement& style = *styles.Items(i);
    // The left edge of the rectangle carries the style's number. The text reads like
    // "Quote=P#/StartIndent 36.00/TextAlign /Justify".
    WriteGDICommentStr(record::LayoutElement, {style.ID(), 0, 0, 0},
                       std::u16string(style.Name()) + u"=P#" + FromUtf8(LayoutAttributes(style.TextStyle())));
  }
}

void TQXPDFExport::AddHeadings(int page) {
  TQXRTFEnginePaint& engine = *Source->Memo();
  const TQXVirtPage* formatted = engine.GetPaintPage(page);
  if (!formatted) return;
  // rtfPageNr counts from 1, and the lookup goes by this text page rather than by the number of
  // the paint page.
  for (Heading& heading : HeadingsOnPage(engine, engine.PaintPage(page)->rtfPageNr - 1)) {
    bool abort = false;
    // The handler gets the heading itself, so its changes to caption and level reach the outline;
    // abort drops just this heading.
    if (OnPrintOutline) OnPrintOutline(heading, abort);
    if (abort) continue;
    outline_.Add(
        Engine()->Device(), heading.level, heading.caption,
        {MulDiv(formatted->Twips().left, 72, kTwipsPerInch), MulDiv(heading.top, 72, kTwipsPerInch)});
  }
}

}  // namespace vexa
