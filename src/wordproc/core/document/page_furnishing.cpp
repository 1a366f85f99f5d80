#include "wordproc/core/document/page_furnishing.h"

#include <algorithm>
#include <set>
#include <utility>

#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/print_parameter.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/undo/margin_texts_undo.h"

namespace vexa {
namespace {

constexpr int kGapAboveFooter = 57;  // twips: a millimetre
constexpr int kLeastTextHeight = 200;
constexpr int kLongestPaper = 288000;  // the 200 inches that a PDF can show

bool PrintsHeaderAndFooter(TQXPrintHeaderFooter choice, int pageNumber, int printedNr, bool lastPage) {
  switch (choice) {
    case qxrNever: return false;
    case qxrNotOnFirstPage: return pageNumber != 1;
    case qxrNotOnFirstAndLastPages: return pageNumber != 1 && !lastPage;
    case qxrNotOnLastPage: return !lastPage;
    case qxrOnlyOnFirstPage: return pageNumber < 2;
    case qxrOnlyOnOddPages: return printedNr % 2 != 0;
    case qxrOnlyOnEvenPages: return printedNr % 2 == 0;
    default: return true;
  }
}

// Whether a page is the first of its section, and whether it is a left or a right one, are two questions.
void NumberPage(const TQXRTFDataBlock& body, PageInfo& page, int pageNumber, PageStart& start) {
  const TQXRTFDataCollectionBase& document = *body.DataCollection();
  const TQXVirtPage* before = pageNumber > 1 ? body.GetAPage(pageNumber - 2) : nullptr;
  const PageInfo* previous = before ? &before->info : nullptr;
  const TQXRTFSectionProps* section = document.FindSectionProps(page.sectionID);
  const bool startsSection = section && (!previous || previous->sectionID != page.sectionID);
  const bool restarts = startsSection && (document.Has(qxfSectionsRestartPageNumbers) ||
                                          section->Select().Has(qxsec_ResetPageNumber));
  const int given = std::exchange(start.printedNr, 0);
  page.pagenrAsDefined = given > 0   ? given
                         : restarts  ? 1
                         : !previous ? std::max(document.settings.pageStartNumber, 1)
                                     : previous->pagenrAsDefined + 1;
  page.rtfPageNrInSection = !previous || startsSection ? 1 : previous->rtfPageNrInSection + 1;
}

class PageFurnishing {
 public:
  PageFurnishing(TQXRTFDataBlock& body, TQXVirtPage& page, int pageNumber, PageStart& start)
      : body_(body),
        document_(*body.DataCollection()),
        page_(page),
        start_(start),
        pageNumber_(pageNumber),
        sectionID_(document_.NewSectionIDInReformat()),
        section_(*document_.GetSectionProps(sectionID_)),
        xRes_(body.RTFProps()->XPixelsPerInch()),
        yRes_(body.RTFProps()->YPixelsPerInch()),
        printedNr_(page.info.pagenrAsDefined),
        outerPage_((printedNr_ % 2 != 0) != document_.Has(qxMarginMirrorBookPrint)) {}

  void Run() {
    TQXRTFDataBlock* header = Choose(qxIsHeader);
    TQXRTFDataBlock* footer = Choose(qxIsFooter);
    int top = header ? PlaceHeader(*header) : section_.TopMargin();
    int bottom =
        footer && section_.PageHeight() < kMaxPageLength ? PlaceFooter(*footer) : section_.BottomMargin();
    if (pageNumber_ == body_.layout.lastPageCount - 1) bottom = std::max(bottom, lastPageFootHeight_);
    if (int64_t{top} + bottom >= section_.PageHeight() - Across(kLeastTextHeight)) top = bottom = 0;

    PageStart::Columns& columns = start_.columns;
    if (columns.gapTw == 0) columns.gapTw = std::max(document_.settings.defColMargin, 0);
    const bool swapped = section_.MarginMirror() && !outerPage_;
    page_.Init(
        {.logPageNr = pageNumber_,
         .xPixelsPerInch = xRes_,
         .yPixelsPerInch = yRes_,
         .widthTw = std::min(section_.PageWidth(), kLongestPaper),
         .heightTw = section_.PageHeight() < kMaxPageLength ? std::min(section_.PageHeight(), kLongestPaper)
                                                            : section_.PageHeight(),
         .marginLeftTw = swapped ? section_.RightMargin() : section_.LeftMargin(),
         .marginTopTw = top,
         .marginRightTw = swapped ? section_.LeftMargin() : section_.RightMargin(),
         .marginBottomTw = bottom,
         .colCount = columns.count,
         .colGapTw = columns.gapTw,
         .colflags = columns.flags},
        columns.heightTw);
    page_.info.marginHeaderTop = pushedDown_;
  }

 private:
  int Across(int twips) const { return QXMulDiv(twips, xRes_, kTwipsPerInch); }
  int Down(int twips) const { return QXMulDiv(twips, yRes_, kTwipsPerInch); }
  int TwipsDown(int length) const { return QXMulDiv(length, kTwipsPerInch, yRes_); }
  bool LastPage() const { return pageNumber_ >= body_.layout.lastPageCount; }

  TQXRTFDataBlock* Choose(TQXPagePropertyKind kind) {
    const TQXPrintHeaderFooter choice = document_.PrintParameter()->printHeaderFooter;
    if (!PrintsHeaderAndFooter(choice, pageNumber_, printedNr_, LastPage())) return nullptr;
    if (choice == qxrUseOnlyALLPAGEStext) return document_.Find(kind, qxraOnAllPages);
    if (sectionID_ > 0) {
      const bool titlePage = pageNumber_ - 1 == start_.sectionStart;
      const auto [own, chosen] = Ask(kind, titlePage, sectionID_);
      if (chosen) return own;
      const bool isOfTitlePage =
          own && !TQXPagePropertyRanges{qxraOnAllPages, qxraOnOddPages, qxraOnEvenPages}.Has(own->Range());
      const bool inherits = !section_.Select().Has(qxsec_SelectHeaderFooter);
      if (titlePage && section_.Layout().hasTitlePg && !isOfTitlePage && inherits)
        if (TQXRTFDataBlock* title = Inherited(kind, true)) return title;
      if (own || !inherits) return own;
      if (TQXRTFDataBlock* inherited = Inherited(kind, false)) return inherited;
    }
    const auto [general, chosen] = Ask(kind, pageNumber_ == 1, 0);
    const bool ofOtherSection =
        general && general->UsedForSectionID() != 0 && general->UsedForSectionID() != sectionID_;
    return ofOtherSection && !chosen ? nullptr : general;
  }

  SpecialText Ask(TQXPagePropertyKind kind, bool titlePage, int sectionID) {
    return document_.FindSpecialText({.kind = kind,
                                      .pageNr = pageNumber_ - 1,
                                      .printedNr = printedNr_,
                                      .titlePage = titlePage,
                                      .lastPage = LastPage(),
                                      .sectionID = sectionID,
                                      .formatted = start_.formatted});
  }

  // That of the nearest earlier section that has one for such a page.
  TQXRTFDataBlock* Inherited(TQXPagePropertyKind kind, bool titlePage) {
    using Inheritance = BlockLayout::Inheritance;
    if (document_.Has(qxfNeverLookForInheritedHeaderFooterInSections)) return nullptr;
    Inheritance& known = kind == qxIsHeader ? body_.layout.inheritedHeader : body_.layout.inheritedFooter;
    const auto find = [&](TQXPagePropertyRange range, int id) {
      return id == Inheritance::kNone ? nullptr : document_.Find(kind, range, u"*", id);
    };
    for (; known.pages < std::min(pageNumber_ - 1, body_._PageListCount()); ++known.pages) {
      const int id = body_.GetAPage(known.pages)->SectionID();
      if (find(qxraOnFirstPage, id)) known.titlePage = id;
      if (id == 0) continue;  // its other texts are asked for last
      const bool onAllPages = find(qxraOnAllPages, id);
      if (onAllPages || find(qxraOnOddPages, id)) known.oddPages = id;
      if (onAllPages || find(qxraOnEvenPages, id)) known.evenPages = id;
    }
    if (titlePage) return find(qxraOnFirstPage, known.titlePage);
    const bool even = printedNr_ % 2 == 0;
    const int id = even ? known.evenPages : known.oddPages;
    TQXRTFDataBlock* ofSide = find(even ? qxraOnEvenPages : qxraOnOddPages, id);
    return ofSide ? ofSide : find(qxraOnAllPages, id);
  }

  int LayOut(TQXRTFDataBlock& block, bool heightOfVisibleOnly) {
    return block.ReformatSpecial(HeaderPageOf(section_, *body_.RTFProps()), heightOfVisibleOnly);
  }

  void AddFrame(TQXRTFDataBlock& block, int y, int height) {
    const bool shifted = section_.MarginMirror() && outerPage_;
    page_.AddRTFData({.rtfData = &block,
                      .x = shifted ? Across(section_.LeftMargin() - section_.RightMargin()) : 0,
                      .w = Across(section_.PageWidth()),
                      .h = height,
                      .y = y,
                      .sectionID = sectionID_});
  }

  // These two return the margin of the text in twips. Neither may take more than three quarters of the page.
  int PlaceHeader(TQXRTFDataBlock& header) {
    int height = LayOut(header, false);
    if (height > Down(QXMulDiv(section_.PageHeight(), 3, 4))) height = Down(section_.PageHeight() / 2);
    AddFrame(header, Down(section_.MarginHeader()), height);
    const int top = std::max(TwipsDown(height) + section_.MarginHeader(), section_.TopMargin());
    pushedDown_ = Down(top - section_.TopMargin());
    return TakesRoom(header) || document_.Has(qxfDontIgnoreEmptyHeader) ? top : section_.TopMargin();
  }

  int PlaceFooter(TQXRTFDataBlock& footer) {
    int bottom =
        TwipsDown(LayOut(footer, document_.Has(qxfIgnoreTrailingEmptyParAtFooter))) + section_.MarginFooter();
    if (footer.Range() == qxraOnLastPage) document_.state.lastPageFootHeight = bottom;
    if (bottom > QXMulDiv(section_.PageHeight(), 3, 4)) bottom = section_.PageHeight() / 2;
    const bool closeToText = document_.Has(qxFooterMinimumDistanceToText);
    if (closeToText) bottom = std::max(bottom, section_.BottomMargin());
    AddFrame(footer, Down(section_.PageHeight() - bottom), Down(bottom));
    if (!TakesRoom(footer)) return section_.BottomMargin();
    return bottom > 0 && !closeToText ? std::max(bottom + kGapAboveFooter, section_.BottomMargin()) : bottom;
  }

  TQXRTFDataBlock& body_;
  TQXRTFDataCollectionBase& document_;
  TQXVirtPage& page_;
  PageStart& start_;
  const int pageNumber_, sectionID_;  // the number from 1
  const TQXRTFSectionProps& section_;
  const int xRes_, yRes_;
  const int printedNr_;
  const bool outerPage_;
  const int lastPageFootHeight_ = document_.state.lastPageFootHeight;  // the search for a footer may clear it
  int pushedDown_ = 0;                                                 // device units
};

}  // namespace

bool TakesRoom(const TQXRTFDataBlock& text) {
  return !text.Empty() ||
         (text._FirstPar() && text._FirstPar()->AGetDef(attr::ParFlags, 0) & kTakesRoomWhenEmpty);
}

void FurnishPage(TQXRTFDataBlock& body, TQXVirtPage& page, int pageNumber, PageStart& start) {
  NumberPage(body, page.info, pageNumber, start);
  PageFurnishing(body, page, pageNumber, start).Run();
}

void RemoveMarginTexts(TQXRTFDataCollectionBase& document, TQXPagePropertyKind kind) {
  const MarginTextsUndo undo(document, {kind});
  const TQXPagePropertyKind other = kind == qxIsHeader ? qxIsFooter : qxIsHeader;
  std::set<int> sectionsWithOther;
  for (const auto& block : document.Blocks())
    if (block->Kind() == other) sectionsWithOther.insert(block->UsedForSectionID());
  for (int index = 0; index < document.SectionPropertyCount(); ++index) {
    TQXRTFSectionProps& section = *document.SectionProperty(index);
    const int id = section.SectionID();
    if (!section.Select().Has(qxsec_SelectHeaderFooter)) continue;
    // Where such a section showed none of the other kind, it still does.
    if (!sectionsWithOther.empty() && !sectionsWithOther.contains(id))
      document.Append(other, qxraOnAllPages, {}, id)->Clear();
    section.SetSelect(section.Select() - TQXRTFSectionPropsSelect{qxsec_SelectHeaderFooter});
  }
  for (int index = document.Count(); index-- > 0;)
    if (index < document.Count() && document.Items(index)->Kind() == kind)
      undo.Remove(*document.Items(index));
}

SpecialPageSetup HeaderPageOf(const TQXRTFSectionProps& section, const TQXRTFProps& props) {
  const bool mirror = section.MarginMirror();
  return {.xPixelsPerInch = props.XPixelsPerInch(),
          .yPixelsPerInch = props.YPixelsPerInch(),
          .widthTW = section.PageWidth(),
          .heightTW = section.PageHeight(),
          .marginLeft = mirror ? section.RightMargin() : section.LeftMargin(),
          .marginTop = section.TopMargin(),
          .marginRight = mirror ? section.LeftMargin() : section.RightMargin(),
          .marginBottom = section.BottomMargin()};
}

}  // namespace vexa
