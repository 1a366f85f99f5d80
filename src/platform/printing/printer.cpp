/*
 * Keeps the chosen printer and its settings, records the pages that are drawn and hands them over
 * as one print job. The printer is described on first need, and that loads its defaults into the
 * settings. A job runs from BeginDoc to EndDoc or Abort; in between, asking for the canvas opens a
 * page, which adds one sheet and one recorded page in step. EndDoc turns the records into a PDF
 * and spools it with the sheets.
 */
#include "platform/printing/printer.h"

#include <algorithm>

#include "platform/graphics/recording_context.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/scope_exit.h"

namespace vexa {

TPrinter::TPrinter() = default;
TPrinter::~TPrinter() = default;

void TPrinter::Select(std::u16string_view name) {
  if (printing_) throw Error("Printing in progress");
  wanted_ = name;
  abilities_.reset();
}

const PrinterAbilities* TPrinter::Abilities() {
  // A failed query is not kept, so the next call asks again.
  if (!abilities_ && (abilities_ = DescribePrinter(wanted_))) {
    const PrinterPaper& paper = abilities_->defaultPaper;
    settings_ = {paper.code, paper.width, paper.length, false, abilities_->defaultDuplex};
  }
  return abilities_ ? &*abilities_ : nullptr;
}

PrinterSettings& TPrinter::Settings() {
  // Loads the printer's defaults first, or a later first query would overwrite what the caller
  // sets here.
  Abilities();
  return settings_;
}

PrinterPaper TPrinter::Paper() {
  if (Abilities()) {
    const auto listed = std::ranges::find(abilities_->papers, settings_.paperSize, &PrinterPaper::code);
    if (listed != abilities_->papers.end()) return *listed;
  }
  constexpr int kLongestSide = 50800;  // of a PDF page
  return {kUserDefinedPaper, std::clamp(settings_.paperWidth, 1, kLongestSide),
          std::clamp(settings_.paperLength, 1, kLongestSide)};
}

// Needs abilities_, which BeginDoc has made sure of and Select cannot drop during a job.
SheetChoice TPrinter::ChosenSheet() {
  const auto bin = std::ranges::find(abilities_->bins, settings_.defaultSource, &PrinterBin::number);
  return {Paper(), bin != abilities_->bins.end() ? bin->keyword : std::string(), settings_.duplex};
}

void TPrinter::BeginDoc() {
  if (printing_) throw Error("Printing in progress");
  if (!Abilities()) throw Error("Printer selected is not valid");
  printing_ = true;
}

TCanvas& TPrinter::Canvas() {
  if (!printing_) throw Error("Printer is not currently printing");
  if (canvas_) return *canvas_;
  const PrinterPaper& paper = sheets_.emplace_back(ChosenSheet()).paper;
  const TQXSize size =
      settings_.landscape ? TQXSize{paper.length, paper.width} : TQXSize{paper.width, paper.length};
  pages_.push_back({size, {}});
  const int dots = abilities_->dotsPerInch;
  context_ = std::make_unique<RecordingContext>(size.cx * 10, size.cy * 10);
  context_->SetMapMode(MapMode::Anisotropic);
  context_->SetViewportExtent({kReferenceDotsPerInch, kReferenceDotsPerInch});
  // With 600 dots per inch, 600 units of the window cover one inch of the viewport, so callers
  // draw in printer dots.
  context_->SetWindowExtent({dots, dots});
  TFont& font = canvas_.emplace(*context_).Font();
  // Read before the resolution changes and set again after it, so that the font keeps its size in
  // points.
  const int points = font.Size();
  font.SetPixelsPerInch(dots);
  font.SetSize(points);
  return *canvas_;
}

void TPrinter::EndPage() {
  if (!canvas_) return;
  canvas_.reset();
  const std::span<const uint8_t> records = context_->Finish();
  // Copied here because the span only refers to the records, and the context goes next.
  pages_.back().records.assign(records.begin(), records.end());
  context_.reset();
}

void TPrinter::EndDoc() {
  if (!printing_) throw Error("Printer is not currently printing");
  // Runs only after SpoolPdf is done with the title and the sheets, which the ticket refers to
  // without a copy.
  const ScopeExit over([this] { Abort(); });
  EndPage();
  if (pages_.empty()) return;
  const auto makePdf = PrintJobToPdf.load();
  if (!makePdf) throw Error("There is no PDF engine to print with");
  const std::string pdf = makePdf(title, pages_);
  try {
    SpoolPdf(abilities_->name, {title, copies, sheets_}, pdf);
  } catch (const Error&) {
    abilities_.reset();  // the printer may be gone, and another be the default
    throw;
  }
}

void TPrinter::Abort() {
  printing_ = false;
  title.clear();
  canvas_.reset();
  context_.reset();
  pages_.clear();
  sheets_.clear();
}

TPrinter& Printer() {
  // Never destroyed: an editor that ends with the process may still have a job open.
  static TPrinter& printer = *new TPrinter;
  return printer;
}

std::recursive_mutex& PrinterLock() {
  static std::recursive_mutex lock;
  return lock;
}

}  // namespace vexa
