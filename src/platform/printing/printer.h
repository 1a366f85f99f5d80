// A printer with its settings, and the job that is being drawn for it.
//
//   printer.BeginDoc();
//   printer.Canvas().TextOut(300, 300, u"Hello");  // dots of the printer, from the corner of the sheet
//   printer.EndPage();
//   ...
//   printer.EndDoc();  // the recorded pages become a PDF, which is spooled
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/canvas/canvas.h"
#include "platform/printing/queues.h"

namespace vexa {

class RecordingContext;

// A page takes the values that hold when it starts.
struct PrinterSettings {
  int paperSize = kUserDefinedPaper;    // the code of one of the printer's papers, else the two sizes count
  int paperWidth = 0, paperLength = 0;  // upright, in tenths of a millimetre
  bool landscape = false;
  std::optional<PrinterDuplex> duplex;  // nothing for a printer that cannot
  int defaultSource = 0;                // the number of a bin; 0 leaves the choice to the printer
};

struct RecordedPage {
  TQXSize size;  // tenths of a millimetre, as it is read
  std::vector<uint8_t> records;
};

// Makes the PDF of a job. The layer that knows the PDF engine sets it.
inline std::atomic<std::string (*)(std::u16string_view title, std::span<const RecordedPage> pages)>
    PrintJobToPdf{nullptr};

class TPrinter {
 public:
  TPrinter();
  ~TPrinter();

  // One of PrinterNames, or with an empty name the default. Its settings become the printer's own again.
  void Select(std::u16string_view name);
  // Null while there is no such printer.
  const PrinterAbilities* Abilities();
  PrinterSettings& Settings();
  PrinterPaper Paper();  // that the settings choose

  std::u16string title;  // of the next job
  int copies = 1;

  bool Printing() const { return printing_; }
  void BeginDoc();
  TCanvas& Canvas();  // starts a page when none is open; it lasts until the page ends
  void EndPage();
  void EndDoc();  // throws when the job could not be spooled; it is over all the same
  void Abort();

 private:
  SheetChoice ChosenSheet();

  std::u16string wanted_;
  std::optional<PrinterAbilities> abilities_;
  PrinterSettings settings_;

  bool printing_ = false;
  std::vector<RecordedPage> pages_;
  std::vector<SheetChoice> sheets_;
  std::unique_ptr<RecordingContext> context_;  // while a page is open
  std::optional<TCanvas> canvas_;
};

// The printer of the process. Whoever uses it holds the lock.
TPrinter& Printer();
std::recursive_mutex& PrinterLock();

}  // namespace vexa
