#include "wordproc/core/document/page_furnishing.h"

#include <algorithm>

#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/print_parameter.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

constexpr int kGapAboveFooter = 57;  // twips: a millimetre
constexpr int kLeastTextHeight = 200;
constexpr int kLongestPaper = 288000;  // the 200 inches that a PDF can show

bool PrintsHeaderAndFooter(TQXPrintHeaderFooter choice, int pageNumber, bool lastPage) {
  switch (choice) {
    case qxrNever: return false;
    case qxrNotOnFirstPage: return pageNumber != 1;
    case qxrNotOnFirstAndLastPages: return pageNumber != 1 && !lastPage;
    case qxrNotOnLastPage: return !lastPage;
    case qxrOnlyOnFirstPage: return pageNumber < 2;
    case qxrOnlyOnOddPages: return pageNumber % 2 != 0;
    case qxrOnlyOnEvenPages: return pageNumber % 2 == 0;
    default: return true;
  }
}

class PageFurnishing {
 public:
  PageFurnishing(TQXRTFDataBlock& body, TQXVirtPage& page, int pageNumber)
      : body_(body),
        document_(*body.DataCollection()),
        page_(page),
        pageNumber_(pageNumber),
        sectionID_(document_.NewSectionIDInReformat()),
        section_(*document_.GetSectionProps(sectionID_)),
        xRes_(body.RTFProps()->XPixelsPerInch()),
        yRes_(body.RTFProps()->YPixelsPerInch()),
        outerPage_((pageNumber % 2 != 0) != document_.Has(qxMarginMirrorBookPrint)) {}

  void Run() {
    TQXRTFDataBlock* header = Choose(qxIsHeader);
    TQXRTFDataBlock* footer = Choose(qxIsFooter);
    int top = header ? PlaceHeader(*header) : section_.TopMargin();
    int bottom =
        footer && section_.PageHeight() < kMaxPageLength ? PlaceFooter(*footer) : section_.BottomMargin();
    if (pageNumber_ == body_.layout.lastPageCount - 1) bottom = std::max(bottom, lastPageFootHeight_);
    if (int64_t{top} + bottom >= section_.PageHeight() - Across(kLeastTextHeight)) top = bottom = 0;

    BlockLayout& layout = body_.layout;
    if (layout.frmColumnsX == 0) layout.frmColumnsX = std::max(document_.settings.defColMargin, 0);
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
         .colCount = layout.frmColumns,
         .colGapTw = layout.frmColumnsX,
         .colflags = layout.frmColumnsFlags},
        layout.frmColumnsY);
    page_.info.marginHeaderTop = pushedDown_;
  }

 private:
  int Across(int twips) const { return QXMulDiv(twips, xRes_, kTwipsPerInch); }
  int Down(int twips) const { return QXMulDiv(twips, yRes_, kTwipsPerInch); }
  int TwipsDown(int length) const { return QXMulDiv(length, kTwipsPerInch, yRes_); }
  bool LastPage() const { return pageNumber_ >= body_.layout.lastPageCount; }

  TQXRTFDataBlock* Choose(TQXPagePropertyKind kind) {
    const TQXPrintHeaderFooter choice = document_.PrintParameter()->printHeaderFooter;
    if (!PrintsHeaderAndFooter(choice, pageNumber_, LastPage())) return nullptr;
    if (choice == qxrUseOnlyALLPAGEStext) return document_.Find(kind, qxraOnAllPages);
    if (sectionID_ > 0)
      if (TQXRTFDataBlock* own =
              Ask(kind, pageNumber_ - 1 - document_.state.newSectionPageOffset, sectionID_))
        return own;
    if (sectionID_ > 0 && section_.Select().Has(qxsec_SelectHeaderFooter)) return nullptr;
    if (TQXRTFDataBlock* inherited = Inherited(kind)) return inherited;

    TQXRTFDataBlock* general = Ask(kind, pageNumber_ - 1, 0);
    const bool ofOtherSection =
        general && general->UsedForSectionID() != 0 && general->UsedForSectionID() != sectionID_;
    return ofOtherSection && !document_.state.manualHFChange ? nullptr : general;
  }

  TQXRTFDataBlock* Ask(TQXPagePropertyKind kind, int pageNr, int sectionID) {
    return document_.FindSpecialText(
        {.kind = kind,
         .pageNr = pageNr,
         .lastPage = LastPage(),
         .sectionID = sectionID,
         .formatted = {body_.layout.currentFormatPar, body_.layout.currentFormatPosInPar}});
  }

  // That of the nearest earlier section that has one for all its pages.
  TQXRTFDataBlock* Inherited(TQXPagePropertyKind kind) {
    if (document_.SectionPropertyCount() < 2 || document_.Has(qxfNeverLookForInheritedHeaderFooterInSections))
      return nullptr;
    BlockLayout::Inheritance& known =
        kind == qxIsHeader ? body_.layout.inheritedHeader : body_.layout.inheritedFooter;
    for (; known.pages < std::min(pageNumber_ - 1, body_._PageListCount()); ++known.pages) {
      const int id = body_.GetAPage(known.pages)->SectionID();
      if (id > 0 && document_.Find(kind, qxraOnAllPages, u"*", id)) known.sectionID = id;
    }
    return known.sectionID > 0 ? document_.Find(kind, qxraOnAllPages, u"*", known.sectionID) : nullptr;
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
    return header.Empty() && !document_.Has(qxfDontIgnoreEmptyHeader) ? section_.TopMargin() : top;
  }

  int PlaceFooter(TQXRTFDataBlock& footer) {
    int bottom =
        TwipsDown(LayOut(footer, document_.Has(qxfIgnoreTrailingEmptyParAtFooter))) + section_.MarginFooter();
    if (footer.Range() == qxraOnLastPage) document_.state.lastPageFootHeight = bottom;
    if (bottom > QXMulDiv(section_.PageHeight(), 3, 4)) bottom = section_.PageHeight() / 2;
    const bool closeToText = document_.Has(qxFooterMinimumDistanceToText);
    if (closeToText) bottom = std::max(bottom, section_.BottomMargin());
    AddFrame(footer, Down(section_.PageHeight() - bottom), Down(bottom));
    if (footer.Empty()) return section_.BottomMargin();
    return bottom > 0 && !closeToText ? std::max(bottom + kGapAboveFooter, section_.BottomMargin()) : bottom;
  }

  TQXRTFDataBlock& body_;
  TQXRTFDataCollectionBase& document_;
  TQXVirtPage& page_;
  const int pageNumber_, sectionID_;
  const TQXRTFSectionProps& section_;
  const int xRes_, yRes_;
  const bool outerPage_;
  const int lastPageFootHeight_ = document_.state.lastPageFootHeight;  // the search for a footer may clear it
  int pushedDown_ = 0;                                                 // device units
};

}  // namespace

void FurnishPage(TQXRTFDataBlock& body, TQXVirtPage& page, int pageNumber) {
  PageFurnishing(body, page, pageNumber).Run();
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
