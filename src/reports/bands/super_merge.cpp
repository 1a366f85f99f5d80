/*
 * Ties the report engine to its template, its result and its evaluator, and finds groups and bands
 * in the template. SetSource makes the link in both directions and hands the template its band
 * painting and the answers for calculated fields; the destructor goes through it to undo the link.
 * The lookups walk the paragraphs of whatever GetSource returns and find nothing without a
 * template. Init code and database names are read from the template's variables while there is
 * one, and from members otherwise.
 */
#include "reports/bands/super_merge.h"

#include "platform/text/unicode.h"
#include "reports/bands/template_display.h"
#include "reports/formula/engine.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/properties/extra_data.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

constexpr std::u16string_view kInitCodeVariable = u"InitCode", kDataBasesVariable = u"DataBases";

// The first match in document order wins, so of several groups with one alias the later ones are
// not reached.
template <class Test>
TParagraph* FirstGroupThat(const TQXRTFDataCollectionBase* source, Test test) {
  for (TParagraph* par = source ? source->FirstBodyPar() : nullptr; par; par = par->Next())
    if (par->ParagraphType() == qxIsReportGroup && test(*par)) return par;
  return nullptr;
}

}  // namespace

TQXSuperMerge::TQXSuperMerge(TComponent* owner)
    : TComponent(owner),
      props_(std::make_unique<TQXRTFProps>()),
      self_(std::make_shared<TQXSuperMerge*>(this)) {}

// The band painter is bound to a bare pointer to this engine, so it has to be taken off the
// template before the engine goes.
TQXSuperMerge::~TQXSuperMerge() {
  TQXSuperMerge::SetSource(nullptr);
}

void TQXSuperMerge::SetSource(Document* source) {
  // The cast can throw, so it comes before anything is changed and the old link survives a
  // failure.
  TQXRTFDataCollection* document = source ? &Cast<TQXRTFDataCollection>(source) : nullptr;
  // The handlers are cleared only if the document still names this engine. Setting the same
  // document again is fine: it is released here and linked anew below.
  if (source_ && source_->SuperMerge() == this) {
    source_->InternalPaintBand = {};
    source_->SetSuperMerge(nullptr);
  }
  source_ = document;
  if (!source_) return;
  // A document tells only one engine of its end.
  if (source_->SuperMerge()) source_->SuperMerge()->DetachSource();
  source_->SetSuperMerge(this);
  source_->InternalPaintBand = std::bind_front(&TQXSuperMerge::PaintBand, this);
  AnswerCalculatedFieldsOf(*source_);
}

// Links nothing back. The result gets its handler for calculated fields in Execute.
void TQXSuperMerge::SetDestination(Document* destination) {
  destination_ = destination ? &Cast<TQXRTFDataCollection>(destination) : nullptr;
}

void TQXSuperMerge::SetSourceDest(Document* source, Document* destination) {
  SetSource(source);
  SetDestination(destination);
}

void TQXSuperMerge::AnswerCalculatedFieldsOf(Document& document) {
  // The weak pointer expires with the engine, so a document left behind finds nobody and the
  // parameters stay as they were.
  document.InternObjectPaintCalc = [engine =
                                        std::weak_ptr(self_)](TQXExTextObjectPaintCalcEventParams& params) {
    if (const auto alive = engine.lock()) (*alive)->DoCALCObjectPaintEvent(params);
  };
}

void TQXSuperMerge::InternalEnterBand(TParagraph*) {
  if (InternOnBandChange) InternOnBandChange();
  if (OnEnterBand) OnEnterBand();
}

// The reverse order of entering: here the host hears of the change first, and InternOnBandChange
// follows.
void TQXSuperMerge::InternalLeaveBand(TParagraph*) {
  if (OnLeaveBand) OnLeaveBand();
  if (InternOnBandChange) InternOnBandChange();
}

void TQXSuperMerge::Invalidate() {
  if (GetSource()) GetSource()->BroadcastToEngines(EngineMessage::Repaint);
}

void TQXSuperMerge::SetEvalEngine(TQXCustomEvalEngine* evaluator) {
  evaluator_ = evaluator;
  if (evaluator) FreeNotification(evaluator);
}

void TQXSuperMerge::ComponentRemoved(TComponent* component) {
  TComponent::ComponentRemoved(component);
  // An earlier evaluator may end after another was set, so only the current one clears the
  // pointer.
  if (component == evaluator_) evaluator_ = nullptr;
}

std::u16string TQXSuperMerge::InitCode() const {
  return GetSource() ? GetSource()->RTFVariables()->GetString(kInitCodeVariable) : initCode_;
}

// Stored in both places, so the code can still be read after the template is detached.
void TQXSuperMerge::SetInitCode(std::u16string_view code) {
  initCode_ = code;
  if (GetSource()) GetSource()->RTFVariables()->SetString(kInitCodeVariable, code);
}

std::u16string TQXSuperMerge::DataBases() const {
  return GetSource() ? GetSource()->RTFVariables()->GetString(kDataBasesVariable) : dataBases_;
}

void TQXSuperMerge::SetDataBases(std::u16string_view names) {
  dataBases_ = names;
  if (GetSource()) GetSource()->RTFVariables()->SetString(kDataBasesVariable, names);
}

// Climbs from the inside out and puts each group in front. From a paragraph in Orders the path is
// first "Orders", then "Customers#" goes before it; parents that are no groups add nothing.
std::u16string TQXSuperMerge::GetPathStr(TParagraph* par) {
  std::u16string path;
  for (; par; par = par->ParentPar())
    if (par->ParagraphType() == qxIsReportGroup)
      path.insert(0, GetBandObj(par)->name + (path.empty() ? u"" : u"#"));
  return path;
}

TParagraph* TQXSuperMerge::ActiveParagraph() const {
  return GetSource() ? GetSource()->Cursor()->ActiveParagraph() : nullptr;
}

bool TQXSuperMerge::InsideGroup(std::u16string_view alias) const {
  for (TParagraph* par = ActiveParagraph(); par; par = par->ParentPar())
    if (alias.empty() || (IsReportBand(par) && SameText(GetBandObj(par)->alias, alias))) return true;
  return false;
}

TParagraph* TQXSuperMerge::FindGroup(std::u16string_view alias) const {
  return FirstGroupThat(GetSource(),
                        [&](TParagraph& group) { return SameText(GetBandObj(&group)->alias, alias); });
}

TParagraph* TQXSuperMerge::FindGroupFromPath(std::u16string_view path) const {
  return FirstGroupThat(GetSource(), [&](TParagraph& group) { return SameText(GetPathStr(&group), path); });
}

// A group as start means its children, while another paragraph is itself tested first. NextPar
// stays on one level, so bands of groups further inside are not found.
TParagraph* TQXSuperMerge::FindBand(TQXMrgStyle style, TQXMergeShowOptions pages, TParagraph* start) const {
  if (!start)
    start = GetSource() ? GetSource()->FirstBodyPar() : nullptr;
  else if (start->ParagraphType() == qxIsReportGroup)
    start = start->ChildPar();
  for (TParagraph* par = start; par; par = par->NextPar())
    if (par->ParagraphType() == BandParagraphType(style) && GetBandObj(par)->showOnPage == pages) return par;
  return nullptr;
}

void TQXSuperMerge::PaintBand(EngineLink* engine, TCanvas& canvas, TParagraph* par, TQXRect& rect,
                              TQXPaintBandMode bandMode, TQXPaintModes paintModes) {
  if (par) QXPaintReportBand(engine, canvas, *par, rect, bandMode, paintModes, bands_);
}

}  // namespace vexa
