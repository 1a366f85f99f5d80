// The headers and footers of the result. Records that begin on new pages can have their own.
#include <algorithm>
#include <optional>
#include <utility>

#include "reports/bands/band_printer.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/block_kinds.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

// Without a walk over all texts, since each record can have a section with headers of its own.
bool HasMarginTexts(TQXRTFDataCollectionBase& document, int section) {
  for (const TQXPagePropertyKind kind : {qxIsHeader, qxIsFooter})
    for (size_t range = 0; range < std::size(kBlockRangeNames); ++range)
      if (const auto* text = document.Find(kind, static_cast<TQXPagePropertyRange>(range), u"*", section);
          text && !text->Empty())
        return true;
  return false;
}

}  // namespace

bool BandPrinter::HasTextsOfTitlePage(int section) const {
  TQXRTFDataCollectionBase& result = *engine_.GetDestination();
  return result.Find(qxIsHeader, qxraOnFirstPage, u"*", section) ||
         result.Find(qxIsFooter, qxraOnFirstPage, u"*", section);
}

void BandPrinter::NameRecordInHeaders() {
  const TQXTextCombineStack* record = RecordWithPages();
  if (!record) return;  // it has printed nothing
  const bool isOnFirstPages = engine_.pageBandsWait_ || !engine_.marginTextsToFill_.empty();
  engine_.FillMarginTexts();
  if (isOnFirstPages)
    recordInHeaders_ = record->run_;
  else if (!sectionStart_)
    TakeMarginTexts(false);  // text of the record around has begun the page
}

// The section of the template whose headers and footers one of the result gets, 0 for the template itself.
// Without one, its pages go on with those of the section before. The first section has none before it, and
// behind one with headers of its own those of the template return.
std::optional<int> BandPrinter::SourceOfMarginTexts(int original, bool isFirst) {
  if (original != 0 && HasMarginTexts(*engine_.GetSource(), original)) {
    hasOwnMarginTexts_ = true;
    return original;
  }
  return isFirst || (original == 0 && hasOwnMarginTexts_) ? std::optional(0) : std::nullopt;
}

// A section of the template that has no such text goes on with that of one before.
int BandPrinter::GiverOfMarginText(TQXPagePropertyKind kind, int section) const {
  int giver = 0;
  TQXRTFDataCollectionBase& source = *engine_.GetSource();
  for (const TParagraph* par = section != 0 ? source.FirstBodyPar() : nullptr; par; par = par->Next()) {
    if (!par->Has(paprNewSection)) continue;
    if (par->SectionID() == section) break;
    if (source.Find(kind, qxraOnAllPages, u"*", par->SectionID())) giver = par->SectionID();
  }
  return giver;
}

const TQXTextCombineStack* BandPrinter::RecordWithPages() const {
  const TQXTextCombineStack* level = engine_.Stack();
  while (level && !(level->repeats_ && engine_.BeginsPages(*level->group_))) level = level->Previous();
  return level;
}

// They come along with those of the template, and their fields are the record's. What stands behind the
// records goes on with those of the last one.
void BandPrinter::TakeMarginTexts(bool isFirst) {
  TQXRTFDataCollectionBase& result = *engine_.GetDestination();
  const int id = engine_.currentSectionID_, original = sectionsOfTemplate_[id];
  TQXRTFSectionProps* section = result.FindSectionProps(id);
  const bool hasThemSoon = engine_.pageBandsWait_ && id == engine_.sectionOfPages;
  if (!section || hasThemSoon || HasMarginTexts(result, id)) return;
  constexpr TQXRTFSectionPropsSelect kOnlyOwnTexts{qxsec_SelectHeaderFooter};
  const std::optional<int> source = SourceOfMarginTexts(original, isFirst);
  const TQXTextCombineStack* record = RecordWithPages();
  const bool isNewRecord = record && record->run_ != std::exchange(recordInHeaders_, record->run_);
  if (source && engine_.takesMarginTexts) {
    if (original == 0) section->SetSelect(section->Select() | kOnlyOwnTexts);
    sourceOfMarginTexts_ = *source;
  } else {
    if (source && *source != 0) section->SetSelect(section->Select() - kOnlyOwnTexts);
    if (!isNewRecord || !engine_.marginTextsHaveFields_) return;
  }
  engine_.CopyMarginTexts(sourceOfMarginTexts_, id);
  if (hasOwnMarginTexts_ && (isNewRecord || original == 0)) {
    // Else it would go on with those of a section of the record before.
    for (const TQXPagePropertyKind kind : {qxIsHeader, qxIsFooter}) {
      const int giver = GiverOfMarginText(kind, original);
      if (giver != sourceOfMarginTexts_ && !result.Find(kind, qxraOnAllPages, u"*", id))
        engine_.CopyMarginTexts(giver, id, {kind});
      result.Get(kind, qxraOnAllPages, id);
    }
  }
  // They can name a record inside, which may begin below the text of this one.
  if (!record || !engine_.HoldsRecordsWithPages(*record->group_)) engine_.FillMarginTexts();
  if (isNewRecord && HasTextsOfTitlePage(id)) section->Layout().hasTitlePg = true;
}

// A section that has such a text already goes on with this one below it.
void TQXSuperMerge::CopyMarginText(const TQXRTFDataBlock& text, int toSection) {
  Document& result = *GetDestination();
  TQXRTFDataBlock* copy = result.Find(text.Kind(), text.Range(), text.Name(), toSection);
  if (!copy) copy = result.Append(text.Kind(), text.Range(), text.Name(), toSection);
  copy->AppendText(&text);
  if (!std::ranges::count(marginTextsToFill_, copy->ID())) marginTextsToFill_.push_back(copy->ID());
}

void TQXSuperMerge::CopyMarginTexts(int fromSection, int toSection, TQXPagePropertyKinds kinds) {
  constexpr TQXPagePropertyRanges kCopied{qxraOnAllPages, qxraOnOddPages, qxraOnEvenPages, qxraOnFirstPage},
      kLeaveOutPages{qxraOnLastPage, qxraNotOnFirstAndLastPages, qxraNotOnLastPage, qxraNotOnFirstPage};
  TQXPagePropertyKinds withGaps;
  for (int index = 0; takesMarginTexts && index < GetSource()->Count(); ++index)
    if (const TQXRTFDataBlock& text = *GetSource()->Items(index);
        kinds.Has(text.Kind()) && (kCopied | kLeaveOutPages).Has(text.Range()) &&
        text.UsedForSectionID() == fromSection) {
      CopyMarginText(text, toSection);
      if (kLeaveOutPages.Has(text.Range())) withGaps.Add(text.Kind());
    }
  if (running_ && fromSection == 0) CopyPageBands(toSection, kinds);
  // Else the pages that they leave out would go on with the texts of the record before.
  for (const TQXPagePropertyKind kind : {qxIsHeader, qxIsFooter})
    if (toSection != 0 && withGaps.Has(kind)) GetDestination()->Get(kind, qxraOnAllPages, toSection);
  if (!running_ && !BeginsWithRecordsWithPages()) FillMarginTexts();
}

void TQXSuperMerge::CopyPageBands(int toSection, TQXPagePropertyKinds kinds) {
  for (const TQXPagePropertyKind kind : {qxIsHeader, qxIsFooter})
    for (const auto range : {qxraOnAllPages, qxraOnOddPages, qxraOnEvenPages, qxraOnFirstPage})
      if (const auto* text = GetDestination()->Find(kind, range, u"*", kSectionOfPageBands);
          text && kinds.Has(kind))
        CopyMarginText(*text, toSection);
}

bool TQXSuperMerge::BeginsPages(TParagraph& group) const {
  return RunsHavePages(*GetBandObj(&group)) || HoldsRecordsWithPages(group);
}

bool TQXSuperMerge::HoldsRecordsWithPages(TParagraph& group) const {
  for (TParagraph* par = group.ChildPar(); par; par = par->NextWithin(&group))
    if (par->ParagraphType() == qxIsReportGroup && RunsHavePages(*GetBandObj(par))) return true;
  return false;
}

bool TQXSuperMerge::BeginsWithRecordsWithPages() const {
  const bool nameRecords = MarginTextsHaveFields();
  for (TParagraph* par = GetSource()->FirstBodyPar(); par && !par->Has(paprNewSection); par = par->Next())
    if (par->ParagraphType() == qxIsReportGroup && RunsHavePages(*GetBandObj(par), nameRecords)) return true;
  return false;
}

// Those of the template, and those that its bands outside of groups make.
bool TQXSuperMerge::MarginTextsHaveFields() const {
  const auto haveFields = [](TParagraph* par, bool isMarginText) {
    for (; par; par = par->NextPar())
      if (IsReportBand(par))
        isMarginText = IsHeaderOrFooterBand(*par);
      else if (isMarginText && HasMergeFields(*par))
        return true;
    return false;
  };
  return haveFields(GetSource()->FirstBodyPar(), false) ||
         (takesMarginTexts && std::ranges::any_of(GetSource()->Blocks(), [&](const auto& text) {
            return IsHeaderOrFooter(text.get()) && haveFields(text->_FirstPar(), true);
          }));
}

void TQXSuperMerge::FillMarginTexts() {
  if (std::exchange(pageBandsWait_, false)) CopyPageBands(sectionOfPages, {qxIsHeader, qxIsFooter});
  // By number, since a handler may change the result.
  for (const int id : std::exchange(marginTextsToFill_, {}))
    if (TQXRTFDataBlock* copy = GetDestination()->FindItemID(id))
      BandPrinter(*this, false).FillFields(*copy, nullptr);
}

}  // namespace vexa
