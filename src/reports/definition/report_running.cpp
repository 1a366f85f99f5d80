// What a report definition asks of its engine.

#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "reports/bands/band_printer.h"
#include "reports/bands/template_display.h"
#include "reports/bands/tokens.h"
#include "reports/definition/report.h"
#include "reports/formula/letter_formulas.h"
#include "wordproc/core/basics/exception_log.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {

void TQXReport::SetReport(TQXSuperMerge* engine) {
  engine_ = engine;
  if (!engine) return;
  FreeNotification(engine);
  bands_.Assign(engine->Bands());
}

void TQXReport::ComponentRemoved(TComponent* component) {
  TQXCustomXMLTree::ComponentRemoved(component);
  if (component == engine_) engine_ = nullptr;
}

bool TQXReport::MayRun(bool intoItself) {
  if (engine_ && engine_->Running()) throw Error("The report is running already");
  errors_.clear();
  for (TQXRTFDataCollectionBase* text : Texts()) text->state.loadError.clear();
  const bool ready = engine_ && engine_->GetSource() && engine_->GetDestination() &&
                     (intoItself || engine_->GetSource() != engine_->GetDestination());
  if (!ready) AddError(u"Internal: References not defined");
  return ready;
}

std::vector<TQXRTFDataCollectionBase*> TQXReport::Texts() const {
  std::vector<TQXRTFDataCollectionBase*> texts;
  for (auto* text : {engine_ ? engine_->GetSource() : nullptr, engine_ ? engine_->GetDestination() : nullptr})
    if (text) texts.push_back(text);
  return texts;
}

std::u16string TQXReport::DamageOfValues() const {
  for (const TQXRTFDataCollectionBase* text : Texts())
    if (!text->state.loadError.empty()) return text->state.loadError;
  return {};
}

int TQXReport::CreateReport() {
  if (!MayRun(false)) return 1;
  TQXRTFDataCollectionBase& result = *engine_->GetDestination();
  result.Clear({.styles = StylesFate::TextsGo, .pageInfo = false});
  TTextHeader& pages = *result.Header();
  if (pages.Layout() != takenPages_) pagesBefore_ = pages.Layout();
  pages.Assign(engine_->GetSource()->Header());
  takenPages_ = pages.Layout();
  resultHasMarginTexts_ = false;
  namingPageTexts_ = {};
  return Run();
}

// Clearing a template that is its own result would leave nothing to print.
int TQXReport::CreateReportEx(bool append) {
  if (!MayRun(append)) return 1;
  TQXRTFDataCollectionBase& result = *engine_->GetDestination();
  const Restored marginTexts(engine_->takesMarginTexts, !append || resultHasMarginTexts_);
  if (append) {
    const Restored pages(engine_->sectionOfPages, NeedsOwnPages() ? AddPages() : 0);
    if (engine_->sectionOfPages != 0 && resultHasMarginTexts_)
      engine_->CopyMarginTexts(0, engine_->sectionOfPages);
    return Run();
  }
  result.Clear({.styles = StylesFate::TextsGo, .pageInfo = false});
  // What a report has taken from another template goes with it.
  TQXLayout& pages = result.Header()->Layout();
  if (pages == takenPages_ && pages != engine_->GetSource()->Header()->Layout()) pages = pagesBefore_;
  engine_->CopyMarginTexts(0, 0);
  resultHasMarginTexts_ = true;
  namingPageTexts_ = {};
  return Run();
}

// On the template's paper, unless the result has a page layout of its own.
int TQXReport::AddPages() {
  TQXRTFSectionProps& pages = *engine_->GetDestination()->AddSectionProps();
  if (!resultHasMarginTexts_) {
    pages.Assign(engine_->GetSource()->Header());
    pages.SetSelect({qxsec_PageSize, qxsec_Margins, qxsec_TabDefault});
  }
  // Where the template has none, those of the last record before would go on.
  for (const TQXPagePropertyKind kind : {qxIsHeader, qxIsFooter})
    if (resultHasMarginTexts_ || namingPageTexts_.Has(kind))
      engine_->GetDestination()->Get(kind, qxraOnAllPages, pages.SectionID());
  return pages.SectionID();
}

// Of the pages, those that the template's bands and fields make.
void TQXReport::NoteNamingPageTexts() {
  const TParagraph* marker = nullptr;
  for (const TParagraph* par = engine_->GetSource()->FirstBodyPar(); par; par = par->NextPar()) {
    if (IsReportBand(par)) marker = par;
    const TQXPagePropertyKind kind =
        marker && marker->ParagraphType() == qxIsReportHeaderBand ? qxIsHeader : qxIsFooter;
    if (!marker || (kind == qxIsFooter && marker->ParagraphType() != qxIsReportFooterBand)) continue;
    if (HasMergeFields(*par)) namingPageTexts_.Add(kind);
  }
}

// Else what stands before the report would get its headers and footers, too.
bool TQXReport::NeedsOwnPages() const {
  TQXRTFDataCollectionBase& result = *engine_->GetDestination();
  if (engine_->GetSource() == &result || result.Body()->Empty()) return false;
  if (engine_->BeginsWithRecordsWithPages()) return true;
  bool hasPageText = false, hasBodyText = false;
  TParagraph* marker = nullptr;
  for (TParagraph* par = engine_->GetSource()->FirstBodyPar(); par; par = par->NextPar()) {
    if (IsReportBand(par)) marker = par;
    if (par == marker && par->ParagraphType() != qxIsReportGroup) continue;
    const TQXBand* band = GetBandObj(marker);
    if (!band || (band->style != qxmHeader && band->style != qxmFooter))
      hasBodyText = true;
    else if (band->showOnPage != qxmHide)
      hasPageText = true;
  }
  return hasPageText && hasBodyText;
}

int TQXReport::Run() {
  TQXRTFDataCollectionBase& result = *engine_->GetDestination();
  engine_->PrepareLayout();
  TellOfLetterFormulas(*engine_->GetSource());
  const bool finished = engine_->Execute(false);
  NoteNamingPageTexts();
  TCharacterAttr& fieldMarks = *result.SpecialTextAttr(qxInsertpoints);
  const bool hadVisibleMarks = !fieldMarks.Hidden();
  fieldMarks.SetHidden(true);
  result.ReformatAll(hadVisibleMarks);
  return finished ? 0 : 1;
}

bool TQXReport::ConvertTokens() {
  if (!engine_ || !engine_->GetSource()) return false;
  TQXRTFDataCollectionBase& source = *engine_->GetSource();
  const TokenErrors errors =
      vexa::ConvertTokens(source, {kConvertFields, kConvertBands, kConvertGroups, kClearTokenMarks});
  // Headers, notes and text boxes have fields only, and what else looks like a token there is text.
  for (const auto& block : source.Blocks())
    if (block.get() != source.Body() && block->Kind() != qxIsLoadedBody && block->Kind() != qxIsDeleted)
      vexa::ConvertTokens(source, {kConvertFields}, block.get());
  if (!errors.Empty()) QXLogException("TQXReport", ToUtf8(TokenComplaints(errors)));
  return errors.Empty();
}

std::vector<TParagraph*> TQXReport::TopLevelBands() const {
  std::vector<TParagraph*> bands;
  const TQXRTFDataCollectionBase* source = engine_ ? engine_->GetSource() : nullptr;
  for (TParagraph* par = source ? source->FirstBodyPar() : nullptr; par; par = par->NextPar())
    if (IsReportBand(par)) bands.push_back(par);
  return bands;
}

void TQXReport::ShowTemplate() {
  if (!engine_) return;
  engine_->ShowTemplate(true);
  if (!editorForm) return;
  editorForm->Init(Editor(), *engine_, *this);
  editorForm->Show();
}

void TQXReport::ShowResult() {
  if (!engine_) return;
  engine_->ShowTemplate(false);
  if (editorForm) editorForm->Close();
}

void TQXReport::PaintBand(EngineLink* engine, TCanvas& canvas, TParagraph& par, TQXRect& rect,
                          TQXPaintBandMode bandMode, TQXPaintModes paintModes) {
  bands_.templateMode = true;
  QXPaintReportBand(engine, canvas, par, rect, bandMode, paintModes, bands_);
}

}  // namespace vexa
