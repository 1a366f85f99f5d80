// The print settings that every document carries.
#pragma once

#include <string>

#include "wordproc/core/basics/print_options.h"

namespace vexa {

struct TQXPrintParameter {
  TQXPageRange pageRange = qxrAllPages;
  std::u16string pageList;  // counts with qxrPageList
  TQXPageSides pageSides = qxsAll;
  int printXOffset = 0;
  int printYOffset = 0;
  std::u16string printTitle;  // of the print job
  TQXPrintHeaderFooter printHeaderFooter = qxrOnAllPages;
  int firstPagePaperSource = 0;
  int allPagePaperSource = 0;
  TQXPrintOptions printOptions;
  TQXDuplexMode duplexMode = TQXDuplexMode::qxdDontChangeDuplex;

  // Takes all but the two offsets, which adjust a printer and do not travel with a document.
  void Assign(const TQXPrintParameter& source) {
    const int x = printXOffset, y = printYOffset;
    *this = source;
    printXOffset = x;
    printYOffset = y;
  }
};

}  // namespace vexa
