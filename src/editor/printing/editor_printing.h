// The editor's link for printing and the list of papers.
//
// Jobs nest, also across editors: only the outermost BeginPrint starts one, and the last EndPrint spools it.
// Without a printer argument the printer of the process is meant; where that does not exist, all answer
// false.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "editor/clipboard/editor_clipboard.h"
#include "editor/printing/paper_definitions.h"
#include "wordproc/core/pages/page.h"

namespace vexa {

class TPrinter;
struct PrinterSettings;

enum TQXSetupPrinterField : uint8_t { qxPageSize, qxOrientation, qxPaperTay, qxDuplexMode };
using TQXSetupPrinterFields = Set<TQXSetupPrinterField>;

// A page for which the printer is about to be set.
struct PrinterSetup {
  TQXPrintParameter& printParameter;
  TPrinter& printer;
  bool beforeStartDoc;
  PrinterSettings& settings;  // may be changed
  int paintPageNumber;
  ParPosition start;  // of its first line of text
  const TQXRTFEnginePaintPages& paintPage;
  TQXVirtPage* rtfPage;
  TQXSetupPrinterFields changeFields;  // what the editor sets afterwards
};

class EditorPrinting : public EditorClipboard {
 public:
  ~EditorPrinting() override;  // drops a job that only this editor keeps open

  // ---- Jobs (printing.cpp). Pages count from 1; true says that all that was asked for is printed. ----

  // "1,3-5", "@@ODD@@", "@@EVEN@@", "@@DEFAULT@@" for the print parameters' list, or empty for all pages.
  bool Print(std::u16string_view pageRange = u"@@DEFAULT@@", TPrinter* printer = nullptr);
  bool PrintPages(int fromPage, int toPage, TPrinter* printer = nullptr);  // a reversed range goes backwards
  // True when it has started a job, and when it has ended one. The first page, from 0, chooses the paper.
  virtual bool BeginPrint(std::u16string_view title, int startPageNumber = 0, TPrinter* printer = nullptr);
  bool EndPrint();
  // Onto the open page of the printer; the offsets are its dots.
  bool PrintPage(int page, int xoff, int yoff, TQXPrintOptions options, TPrinter* printer = nullptr);
  bool Printing() const { return printing_ > 0; }

  // Paints in the editor's place.
  std::function<bool(TQXPaintModes modes, int page, int xoff, int yoff, TQXPrintOptions options)> OnPrintPage;

  // ---- Papers and bins (printer_setup.cpp) ----

  // Sets paper, orientation, duplex and bin for a page, from 0. Without a size in twips the page's counts.
  virtual void UpdatePrinterProperties(TPrinter* printer, int paintPageNr, int width = 0, int height = 0);
  // Numbers and names. A first name comes first, with the number 0.
  static std::vector<std::pair<int, std::u16string>> GetPaperBins(TPrinter* printer = nullptr,
                                                                  std::u16string_view firstName = {});
  TQXPaperDefinitionCollection& PaperDefs();

  std::function<void(const PrinterSetup&)> OnSetupPrinterEvent;

 protected:
  using EditorClipboard::EditorClipboard;

 private:
  template <class Pages>
  bool InOneJob(TPrinter& printer, Pages print);
  bool PrintRange(std::u16string_view range, TQXPageSides sides, TPrinter& printer);
  bool SetsUpPrinter(TQXPrintOptions options) const;
  void LayOutWhole();

  int printing_ = 0;  // the levels of the job that this editor has opened
  std::unique_ptr<TQXPaperDefinitionCollection> paperDefs_;
};

}  // namespace vexa
