// Copies paragraphs of a template into the result of a report and fills their fields. It holds the page and
// section breaks that wait for the next paragraph.
#pragma once

#include <unordered_map>

#include "reports/bands/super_merge.h"

namespace vexa {

bool HasMergeFields(const TParagraph& row);  // itself, or its cells

class BandPrinter {
 public:
  // Which rows the pages repeat.
  enum class Rows {
    Headings,      // header rows of the template without fields
    AsInTemplate,  // as they are marked there
    Repeated,      // those of a header band, and of a footer band that is not printed between the runs
    OnlyRepeated,  // likewise, and those of a header band are hidden where they stand
  };

  BandPrinter(TQXSuperMerge& engine, bool fillCollectedText)
      : engine_(engine), fillCollectedText_(fillCollectedText) {}

  void Print(TQXTextCombineStack& level, TParagraph& source, Rows rows);  // a table row by row
  void TakeBreaksOf(TParagraph& source);
  void StartOwnPages(int section);  // takes a section that the result has already
  // The next paragraph starts a section like this one of the result, or like its document for nullptr.
  void StartSection(const TQXRTFSectionProps* like);
  void ReturnToSection(int id);  // does nothing if it is the current one
  void BeginSectionAgain(int id, bool restartsPageNumbers);
  void EndRecordsWithPages(int section);  // what follows can have other page headers
  const ColumnsStart& Columns() const { return columns_; }
  void ReturnToColumns(const ColumnsStart& columns);
  void PutBookmark(PrintedRange range, std::u16string_view name);
  void FillFields(TQXRTFDataBlock& block, TParagraph* only);  // nullptr for all of them
  void EndPage(TQXTextCombineStack& level);                   // the page ends with the last text of the run
  // References in the run lead to the copies of their bookmarks in the same run.
  void LeadToOwnBookmarks(TQXTextCombineStack& level);

  bool pageBreak = false;         // the next paragraph begins a page
  bool breakIsOfLeftOut = false;  // pageBreak came with a band that is not printed; both end with the record
  bool changesRecord = false;     // the next paragraph is the first of a record, or behind the last one
  bool recordBegins = false;      // the first record of a group whose records have pages of their own begins
  bool breaksAllowed = true;      // false inside a page header or footer

 private:
  void PrintOne(TQXTextCombineStack& level, TParagraph& source, Rows rows);
  void MarkRepetition(TParagraph& copy, const TParagraph& source, Rows rows, const TParagraph* band) const;
  void JoinToRecordAbove(TParagraph& copy, const TParagraph& source);
  void RepeatOnce(TParagraph& copy, const TParagraph& source);
  static void PutAnchored(TQXTextCombineStack& level, TParagraph& copy);
  static void ExtendRanges(TQXTextCombineStack& level, TParagraph* first, TParagraph* last);
  void Collect(TQXTextCombineStack& level, TParagraph& source);
  TParagraph* AppendCopy(TQXTextCombineStack& level, TQXRTFDataBlock& block, TParagraph& source);
  bool NeedsOwnTable(const TQXRTFDataBlock& block, const TParagraph& row) const;
  void PutBreaks(TParagraph& copy);
  void StartColumns(const ColumnsStart& columns);
  static const TParagraph* RowAboveSummed(const TQXTextCombineStack& level, bool isOfList);
  static void SumOwnRecordOnly(TQXTextCombineStack& level, TParagraph& row);

  // Headers and footers (margin_texts.cpp).
  void TakeMarginTexts(bool isFirst);
  void NameRecordInHeaders();
  std::optional<int> SourceOfMarginTexts(int original, bool isFirst);
  int GiverOfMarginText(TQXPagePropertyKind kind, int section) const;
  const TQXTextCombineStack* RecordWithPages() const;  // the innermost, or nullptr
  bool HasTextsOfTitlePage(int section) const;         // takes a section of the result

  TQXSuperMerge& engine_;
  const bool fillCollectedText_;
  bool sectionStart_ = false;
  bool sectionTurnsPage_ = false;  // the current section began on a new page
  bool pageNumbersRestart_ = false;
  ColumnsStart columns_{1};  // the last ones, perhaps still without a paragraph
  bool columnsStart_ = false;
  std::unordered_map<int, int> sectionsOfTemplate_;  // for each section of the result, that of the template
  // Margin texts are headers and footers.
  bool hasOwnMarginTexts_ = false;  // a section so far has some of its own
  int sourceOfMarginTexts_ = 0;     // the section of the template that the latest come from
  int recordInHeaders_ = 0;         // the run whose fields the latest show

  // The rows that the pages of the last table repeat: their numbers in it, by the rows of the template.
  std::unordered_map<const TParagraph*, int> repeated_;
  const TParagraph* endedTable_ = nullptr;  // the template's table whose last row was printed just before
};

}  // namespace vexa
