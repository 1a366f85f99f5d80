// Where a running report stands: one entry for the top level and one for each group that is open.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/basics/string_builder.h"
#include "wordproc/core/document/bookmark_references.h"
#include "wordproc/core/paragraph/place_edits.h"
#include "wordproc/objects/band.h"

namespace vexa {

class TQXSuperMerge;
class TQXTextCombineStack;

using TParagraphProperty = TQXTextStyle;
using TQXOnRetrieveStringDataEvent =
    std::function<void(TQXTextCombineStack& stack, std::u16string_view dataName)>;

// A text block of the result. It is named and not pointed at, since a handler may clear the result.
struct ReportTarget {
  TQXPagePropertyKind kind = qxIsBody;
  TQXPagePropertyRange range = qxraOnAllPages;
  std::u16string name = {};
  int sectionID = 0;
};

// The first and the last paragraph or row that was printed for something.
struct PrintedRange {
  TParagraph* start = nullptr;
  TParagraph* end = nullptr;
  explicit operator bool() const { return start && end; }
};

class TQXTextCombineStack {
 public:
  TQXTextCombineStack(TQXSuperMerge& engine, TQXTextCombineStack* previous);

  TQXTextCombineStack* Previous() const { return previous_; }  // of the group around
  TQXTextCombineStack* Next() const { return next_; }
  int Count() const { return count_; }  // the number of the run, from 1
  bool IsLastRun() const { return isLastRun_; }

  // ---- In the template
  TQXRTFDataBlock* SourceText() const;
  TParagraph* CurrentGroup() const { return group_; }  // nullptr at the top level
  TParagraph* CurrentBand() const { return band_; }
  TParagraph* CurrentParagraph() const { return paragraph_; }
  TParagraph* StartedParagraph() const { return started_; }  // the one for which the prepare event was fired
  TQXBand* GroupBand() const { return FindBandObj(group_); }
  TQXBand* Band() const { return FindBandObj(band_); }
  std::vector<TParagraph*> HeaderList() const { return BandsOfType(qxIsReportHeaderBand); }
  std::vector<TParagraph*> FooterList() const { return BandsOfType(qxIsReportFooterBand); }
  std::vector<TParagraph*> DataList() const;  // with the group's first child, whatever it is
  const std::vector<TParagraph*>& ProcessedList() const { return processed_; }  // printed in this run

  // ---- In the result
  TQXRTFDataBlock* DestRTFData() const;                 // nullptr while nothing is printed
  TParagraphProperty& ParProps() { return parProps_; }  // are laid over every printed paragraph

  // From now on the text is collected and not printed. The event gets it when the name changes, when it is
  // removed, and when the group ends.
  void AddTextToStringBuilder(TQXOnRetrieveStringDataEvent retrieve, std::u16string_view dataName);
  void RemoveStringBuilder();
  TQXStringBuilder* DestStringBuilder() const { return builder_.get(); }

  void Abort();  // the report ends before its next paragraph

  // ---- For handlers
  int copies = 0;  // the runs that remain; 0 when nobody counts
  bool groupStartCodeResult = false;
  bool pagebreakAtGroupEnd = false;  // after each run
  bool pagebreakAfterThisGroup = false;
  bool resetCharAttr = false;  // printed paragraphs lose the attributes of their characters
  std::unique_ptr<TObject> dataObject;
  TObject* groupBookmark = nullptr;

 private:
  friend class TQXSuperMerge;
  friend class BandExpansion;
  friend class BandPrinter;

  std::vector<TParagraph*> BandsOfType(TQXParagraphType type) const;
  // These stand around the printing of a header or footer of the group, which can come in the midst of
  // another band. That header or footer starts with the attributes of the groups around, and not with those
  // of the band.
  void SetBandAside(TParagraph* marker);
  void ResumeBand();
  bool Forget(const TParagraph* dying);  // true when the run cannot go on without it

  TQXSuperMerge& engine_;
  TQXTextCombineStack* previous_;
  TQXTextCombineStack* next_ = nullptr;
  bool heldByRun_ = false;  // the run stands on this entry, so nobody else may take it off
  bool repeats_ = false;    // it repeats its group, which the top level and a host's entries do not

  TParagraph* group_ = nullptr;
  TParagraph* band_ = nullptr;
  TParagraph* paragraph_ = nullptr;
  TParagraph* started_ = nullptr;
  std::vector<TParagraph*> processed_;
  bool headersWait_ = true;         // headers of the group may still be printed in this run
  std::optional<bool> hasOwnText_;  // outside of its headers and footers; empty until a run asks for it
  int count_ = 1;
  int run_ = 0;  // its number among those of all groups
  bool isLastRun_ = false;
  bool passedHeader_ = false;    // this run has come to a header band of the group
  bool hasDataInGroup_ = false;  // it has printed its first headers, and content if it has any
  bool hasDataInRun_ = false;    // likewise in this run, or it has come to a group inside
  bool abort_ = false;
  std::unordered_set<const TParagraph*> anchored_;  // markers whose boxes have been printed

  std::optional<ReportTarget> target_;
  PrintedRange bandRange_, groupRange_;
  TParagraph* runStart_ = nullptr;    // the first paragraph that this run has printed into the body
  NewNameEnds bookmarks_;             // the first copy of each bookmark in this run
  int lastBlockBefore_ = 0;           // the last text that the result had before this run
  TParagraph* summedList_ = nullptr;  // the end of the last inner group of this run that has a total
  bool hasTotal_ = false;             // the group has a total in a footer behind all its runs
  int section_ = 0;                   // the section of the result in which the runs begin
  ColumnsStart columns_;              // likewise
  struct {
    TParagraph* band = nullptr;
    TParagraph* started = nullptr;
    PrintedRange range;
  } aside_;
  TParagraph* printed_ = nullptr;  // the copy that is being filled
  TParagraphProperty parProps_, parPropsAside_;
  std::unique_ptr<TQXStringBuilder> builder_;
  TQXOnRetrieveStringDataEvent retrieve_;
};

}  // namespace vexa
