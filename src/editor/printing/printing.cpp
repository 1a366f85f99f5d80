// Print jobs and ranges of pages.
#include <algorithm>
#include <climits>

#include "editor/editor.h"
#include "platform/files/debug_output.h"
#include "platform/printing/printer.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/runtime/restored.h"
#include "platform/text/date_text.h"
#include "wordproc/core/document/print_parameter.h"
#include "wordproc/core/io/registry.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

// The one job of the process, behind PrinterLock.
struct {
  // The sum of the open BeginPrint calls of all editors. Each editor keeps its own share in
  // printing_, and the job ends when the sum falls to 0.
  int depth = 0;
  TPrinter* printer = nullptr;
  // Copied from the print parameter when the job opens, so a later change there does not reach
  // pages of a running job.
  TQXPrintOptions options;
  int pageNr = 0;  // how many are printed
  bool inPrintPages = false;
} openJob;

// Each option that is set turns on its paint mode. The two modes that modes starts with hold for
// every printed page.
TQXPaintModes PaintModesForPrinting(TQXPrintOptions options) {
  constexpr std::pair<TQXPrintOption, TQXPaintMode> kModes[] = {
      {qxIgnoreBorders, qxpNoParLines},
      {qxIgnoreShading, qxpNoParShading},
      {qxIgnoreText, qxpNoTextAtAll},
      {qxIgnoreGraphics, qxpNoImages},
      {qxUsePrintPageNumber, qxpUsePrintPageNumberFromEnviroment},
      {qxDontPrintWatermark, qxpNoWatermarks},
      {qxNoHeaderFooter, qxpNoHeaderFooter}};
  TQXPaintModes modes{qxpWhiteIsTransparent, qxpOutputToPrinter};
  for (const auto& [option, mode] : kModes) modes.Put(mode, options.Has(option));
  return modes;
}

// "5" or "3-1", in rising order.
std::pair<int, int> PagesOfItem(std::u16string_view item) {
  const size_t dash = item.find(u'-');
  const int first = StrToInt(Trim(item.substr(0, dash)));
  const int last = dash == item.npos ? first : StrToInt(Trim(item.substr(dash + 1)));
  return {std::min(first, last), std::max(first, last)};
}

}  // namespace

// An editor that goes away with open BeginPrint calls gives back its share. If no other editor
// holds the job, it is aborted, since nobody is left to call EndPrint.
EditorPrinting::~EditorPrinting() {
  if (printing_ == 0) return;
  const std::lock_guard lock(PrinterLock());
  if ((openJob.depth -= printing_) == 0) openJob.printer->Abort();
}

// A handler wants to be called even when the options forbid changes to the printer, so its
// presence alone is enough.
bool EditorPrinting::SetsUpPrinter(TQXPrintOptions options) const {
  return OnSetupPrinterEvent || !options.Has(qxDoNotChangePrinterDefaults);
}

// A speed reformat does not count as a full layout, so page numbers are only relied on after
// ReformatAll.
void EditorPrinting::LayOutWhole() {
  if (PageCount() == 0 || RTFData()->state.lastReformatWasSpeedReformat) ReformatAll();
}

// Runs print between BeginPrint and EndPrint, joining a job that is already open. The result is
// true when print succeeded and, if this call opened the job, the job also ended well.
template <class Pages>
bool EditorPrinting::InOneJob(TPrinter& printer, Pages print) {
  const int before = printing_;
  const bool outermost = BeginPrint(PrintParameter()->printTitle, 0, &printer);
  // BeginPrint returns false both for a refusal and for joining an open job. Only an unchanged
  // printing_ tells the refusal, and then there is no EndPrint to call.
  if (printing_ == before) return false;
  bool printed = false;
  try {
    printed = print();
  } catch (...) {
    EndPrint();
    throw;
  }
  // EndPrint stands first so that it runs whatever print returned. In a joined job it returns
  // false because the job goes on, which !outermost makes up for.
  return (EndPrint() || !outermost) && printed;
}

// Lays the text out for paper, prints the range and restores the screen layout, also after an
// exception. The lock is taken again by the calls below it, so PrinterLock must allow the same
// thread to enter repeatedly.
bool EditorPrinting::Print(std::u16string_view pageRange, TPrinter* printer) {
  const std::lock_guard lock(PrinterLock());
  if (!printer) printer = &Printer();
  if (!printer->Abilities()) return false;

  const TQXPrintParameter& parameter = *PrintParameter();
  TQXPageSides sides = parameter.pageSides;
  std::u16string range(pageRange);
  if (range == u"@@ODD@@" || range == u"@@EVEN@@") {
    sides = range == u"@@ODD@@" ? qxsOdd : qxsEven;
    range.clear();
  } else if (range == u"@@DEFAULT@@") {
    range = parameter.pageRange == qxrPageList ? parameter.pageList : u"";
  }

  // Both are read before anything changes. hideMarkers is false when the markers are hidden
  // already, so the restoring call cannot show what the user had hidden.
  const bool wrapped = WordWrap();
  const bool hideMarkers =
      parameter.printOptions.Has(qxAlwaysHideFieldmarkers) && !InsertPointAttr()->Hidden();
  const auto layOutForPaper = [&](bool paper) {
    if (hideMarkers) InsertPointAttr()->SetHidden(paper);
    if (wrapped) SetWordWrap(!paper);
    if (hideMarkers || wrapped) ReformatAll({.initializeAll = hideMarkers});
  };
  bool printed = false;
  try {
    layOutForPaper(true);
    LayOutWhole();
    printed = PrintRange(range, sides, *printer);
  } catch (...) {
    layOutForPaper(false);
    throw;
  }
  layOutForPaper(false);
  return printed;
}

// Pages by themselves, such as "1,4-6", go through separate PrintPages calls, so an outer job is
// opened to keep them in one document. sides has an effect only when range is empty.
bool EditorPrinting::PrintRange(std::u16string_view range, TQXPageSides sides, TPrinter& printer) {
  if (range.empty() && sides == qxsAll) return PrintPages(1, INT_MAX, &printer);
  return InOneJob(printer, [&] {
    bool any = false, all = true;
    const auto print = [&](int first, int last) {
      any = true;
      all &= PrintPages(first, last, &printer);
    };
    if (range.empty())
      for (int page = sides == qxsOdd ? 1 : 2; page <= PageCount(); page += 2) print(page, page);
    TStringList items;
    items.SetCommaText(range);
    // An item whose higher page is 0 or less is skipped. If nothing was asked for in the end, as
    // with the even sides of a single page, the result is false.
    for (int i = 0; i < items.Count(); ++i)
      if (const auto [first, last] = PagesOfItem(items.Line(i)); last > 0) print(first, last);
    return any && all;
  });
}

// Page numbers count from 1 and are clamped to the document; a fromPage above toPage prints
// backwards. With 4 pages, 5 to 3 prints 4 and then 3, while 5 to 9 prints nothing and returns
// false.
bool EditorPrinting::PrintPages(int fromPage, int toPage, TPrinter* printer) {
  const std::lock_guard lock(PrinterLock());
  if (!printer) printer = &Printer();
  if (!printer->Abilities()) return false;
  // A handler called while pages are printed could come back here. The flag is reset by Restored
  // on every way out, so separate calls in one job are allowed.
  if (openJob.inPrintPages) throw Error("Illegal Recursion in PrintPages()!");
  const Restored running(openJob.inPrintPages, true);
  const Restored noDesktopPainting(RTFData()->state.lockedForPrinting, 1);

  LayOutWhole();
  const int count = PageCount();
  if (count == 0 || std::min(fromPage, toPage) > count) return false;
  const int first = std::clamp(fromPage, 1, count), last = std::clamp(toPage, 1, count);
  const bool setUp = SetsUpPrinter(openJob.depth > 0 ? openJob.options : PrintParameter()->printOptions);
  // BeginPrint leaves the printer alone while inPrintPages is set, so a job opened by this call
  // gets its first page's settings here, before BeginDoc.
  if (setUp) UpdatePrinterProperties(printer, first - 1);
  return InOneJob(*printer, [&] {
    bool all = true;
    for (int page = first;; page += first < last ? 1 : -1) {
      // What a host has drawn in a new job stays on its first page.
      if (openJob.pageNr++ > 0) printer->EndPage();
      // Stands after EndPage and before painting, so that new paper or orientation applies to the
      // coming page and not to the one just finished.
      if (setUp && page != first) UpdatePrinterProperties(printer, page - 1);
      all &= PrintPage(page, 0, 0, openJob.options, printer);
      if (page == last) return all;
    }
  });
}

// Returns true only for the call that opens the job. startPageNumber counts from 0, as it goes
// straight to UpdatePrinterProperties. Each call that raised printing_ needs its own EndPrint.
bool EditorPrinting::BeginPrint(std::u16string_view title, int startPageNumber, TPrinter* printer) {
  const std::lock_guard lock(PrinterLock());
  if (!printer) printer = &Printer();
  if (!printer->Abilities()) return false;
  if (openJob.depth == 0) {
    if (!title.empty()) printer->title = title;
    if (printer->title.empty()) printer->title = PrintParameter()->printTitle;
    if (printer->title.empty()) printer->title = u"Printing " + FormatDateTime(u"c", Now(), HostFormat());
    // Characters that file names cannot hold become underscores; the date in the default title can
    // bring in slashes and colons. "Report 1/2" becomes "Report 1_2".
    std::ranges::replace_if(
        printer->title,
        [](char16_t c) { return std::u16string_view(u"*/:?\\").find(c) != std::u16string::npos; }, u'_');
    openJob.options = PrintParameter()->printOptions;
    if (openJob.inPrintPages) openJob.options.Remove(qxUsePrintPageNumber);
    LayOutWhole();
    if (!openJob.inPrintPages && SetsUpPrinter(openJob.options))
      UpdatePrinterProperties(printer, startPageNumber);
    printer->BeginDoc();
    openJob.printer = printer;
    openJob.pageNr = 0;
  }
  // Counted only after BeginDoc, so an exception from it leaves no share behind.
  ++printing_;
  return ++openJob.depth == 1;
}

// Gives back one share and ends the job with the last. Without a share of this editor, it is true
// only if no job is open and the default printer has abilities.
bool EditorPrinting::EndPrint() {
  const std::lock_guard lock(PrinterLock());
  if (printing_ == 0) return openJob.depth == 0 && Printer().Abilities();
  --printing_;
  if (--openJob.depth > 0) return false;
  // The counts are already lowered, so a failing EndDoc still leaves no job open. It is reported
  // as false and not thrown, which lets InOneJob pass on the exception it is handling.
  try {
    openJob.printer->EndDoc();
    return true;
  } catch (const std::exception& error) {
    DebugOutput(ReasonOf(error));
    return false;
  }
}

// page counts from 1, the painter from 0. The painter sees the state of the open job for the time
// of this call, while the paint modes come from the options passed in. An OnPrintPage handler
// replaces the painting and its result is returned.
bool EditorPrinting::PrintPage(int page, int xoff, int yoff, TQXPrintOptions options, TPrinter* printer) {
  const std::lock_guard lock(PrinterLock());
  if (!printer) printer = &Printer();
  if (!printer->Abilities()) return false;
  TCanvas& canvas = printer->Canvas();
  QXSharedPrinting& seenByPainter = RTFData()->RTFProps()->Enviroment().printing;
  const Restored before(seenByPainter);
  seenByPainter.printing = openJob.depth;
  seenByPainter.pageNr = openJob.pageNr;
  seenByPainter.options = openJob.options;

  const TQXPaintModes modes = PaintModesForPrinting(options);
  if (OnPrintPage) return OnPrintPage(modes, page, xoff, yoff, options);
  const int dots = printer->Abilities()->dotsPerInch;
  return PaintPageOnCanvas(&canvas, {.paintPageNr = page - 1,
                                     .x = xoff,
                                     .y = yoff,
                                     .paintMode = modes,
                                     .destXRes = dots,
                                     .destYRes = dots});
}

}  // namespace vexa
