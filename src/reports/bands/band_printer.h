// Copies paragraphs of a template into the result of a report and fills their fields. It holds the page and
// section breaks that wait for the next paragraph.
#pragma once

#include "reports/bands/super_merge.h"

namespace vexa {

class BandPrinter {
 public:
  // What becomes of the marks that make pages repeat a row.
  enum class Rows { NotRepeated, AsInTemplate, Repeated, OnlyRepeated };

  BandPrinter(TQXSuperMerge& engine, bool fillCollectedText)
      : engine_(engine), fillCollectedText_(fillCollectedText) {}

  void Print(TQXTextCombineStack& level, TParagraph& source, Rows rows);  // a table row by row
  void TakeBreaksOf(const TParagraph& source);
  void PutBookmark(PrintedRange range, std::u16string_view name);

  bool pageBreak = false;
  bool breaksAllowed = true;  // not inside a page header

 private:
  void PrintOne(TQXTextCombineStack& level, TParagraph& source, Rows rows);
  static void ExtendRanges(TQXTextCombineStack& level, TParagraph* first, TParagraph* last);
  void Collect(TQXTextCombineStack& level, TParagraph& source);
  TParagraph* AppendCopy(TQXRTFDataBlock& block, TParagraph& source);
  bool NeedsOwnTable(const TQXRTFDataBlock& block, const TParagraph& row) const;
  void PutBreaks(TParagraph& copy);
  void FillFields(TQXRTFDataBlock& block, TParagraph* only);

  TQXSuperMerge& engine_;
  const bool fillCollectedText_;
  bool sectionStart_ = false;
};

}  // namespace vexa
