// The print queues of CUPS. Its library is loaded on first use; without it, or without a server, there is no
// queue.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vexa {

constexpr int kUserDefinedPaper = 256;

// Sizes are tenths of a millimetre. Codes and numbers are those that documents and hosts know, and lie above
// 256 for what has none.
struct PrinterPaper {
  int code = kUserDefinedPaper;
  int width = 0, length = 0;
  std::u16string name = {};
  std::string keyword = {};  // by which the queue knows it
};

struct PrinterBin {
  int number = 0;
  std::string keyword;
};

enum class PrinterDuplex { Simplex = 1, Vertical = 2, Horizontal = 3 };  // vertical turns on the long edge

struct PrinterAbilities {
  std::u16string name;
  std::vector<PrinterPaper> papers;
  std::vector<PrinterBin> bins;
  PrinterPaper defaultPaper{9, 2100, 2970, u"A4", "iso_a4_210x297mm"};
  std::optional<PrinterDuplex> defaultDuplex;  // nothing when it prints on one side only
  int dotsPerInch = 600;
};

// What a page is printed on.
struct SheetChoice {
  PrinterPaper paper;
  std::string bin;  // empty leaves the choice to the printer
  std::optional<PrinterDuplex> duplex;
};

struct JobTicket {
  std::u16string_view title;
  int copies = 1;
  std::span<const SheetChoice> pages;  // at least one
};

std::vector<std::u16string> PrinterNames();
// An empty name means the user's default, or the first when there is none. Nothing when it does not answer.
std::optional<PrinterAbilities> DescribePrinter(std::u16string_view name);
// Throws when the queue does not take the whole job.
void SpoolPdf(std::u16string_view printerName, const JobTicket& ticket, std::string_view pdf);

}  // namespace vexa
