// What a document tells its engines and other onlookers, and what it keeps for the formatter and the painter.
#include <algorithm>
#include <array>
#include <memory_resource>

#include "platform/runtime/dates.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/page_references.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/label_def.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

// Links a document to its engines: it keeps the list of attached engines, picks the one to work
// with, and passes on messages, deaths and requests from the formatter and painter. Changes reach
// the engines through BroadcastToEngines, which holds back repaints and plain reformats while an
// update lock is set; the last EndUpdateData then makes up for them with ReformatAll. Detaching an
// engine also clears it as work engine and as the cursor's engine, so neither keeps a pointer to
// it. The table list kept for formatting is built by AddTable and corrected when a paragraph dies.
void TQXRTFDataCollectionBase::SetRTFEngine(EngineLink* engine, bool attach) {
  if (!engine) return;
  if (attach) {
    if (std::ranges::find(engines_, engine) == engines_.end()) engines_.push_back(engine);
    return;
  }
  std::erase(engines_, engine);
  if (workEngine_ == engine) workEngine_ = nullptr;
  if (cursor_->RTFEngine() == engine) cursor_->SetRTFEngine(nullptr);
}

// The work engine comes first, then the cursor's engine, then the one attached earliest. Null
// means that none is attached.
EngineLink* TQXRTFDataCollectionBase::RTFEngine() const {
  if (workEngine_) return workEngine_;
  if (cursor_->RTFEngine()) return cursor_->RTFEngine();
  return engines_.empty() ? nullptr : engines_.front();
}

// If the preferred engine has no events, the first attached engine that has some is used. The
// result is always a valid reference, if need be to the shared kNoEvents.
const EngineEvents& TQXRTFDataCollectionBase::EditorEvents() const {
  if (const EngineLink* engine = RTFEngine(); engine && engine->HasEvents()) return engine->Events();
  const auto held = std::ranges::find_if(engines_, [](const EngineLink* each) { return each->HasEvents(); });
  return held == engines_.end() ? EngineLink::kNoEvents : (*held)->Events();
}

void TQXRTFDataCollectionBase::BroadcastToEngines(EngineMessage code, EngineParam param,
                                                  EngineLink* exceptFor) {
  const bool repaint = code == EngineMessage::Repaint;
  // A repaint requested while one is being broadcast is dropped, which stops receivers from
  // setting each other off endlessly.
  if (engines_.empty() || (repaint && inRepaintBroadcast_)) return;
  // ReformatAll is not held back by the locks, so a full reformat reaches the engines even during
  // an update.
  if (updateLocks_ > 0 && (repaint || code == EngineMessage::Reformat)) return;
  // Or-ing with the old value keeps the flag set when another kind of message is sent from within
  // a repaint; the old value returns when the guard goes.
  const Restored guard(inRepaintBroadcast_, inRepaintBroadcast_ || repaint);
  // A receiver may detach itself or another engine. It must hear of an end also when memory is short, so a
  // copy of this size takes none.
  std::array<std::byte, 32 * sizeof(EngineLink*)> room;
  std::pmr::monotonic_buffer_resource memory(room.data(), room.size());
  // The copy fixes who is addressed, and the search in engines_ skips an engine that was detached
  // meanwhile without touching it. Up to 32 engines fit in the local room; beyond that the copy
  // takes heap memory.
  for (EngineLink* engine : std::pmr::vector<EngineLink*>(engines_.begin(), engines_.end(), &memory))
    if (engine != exceptFor && std::ranges::find(engines_, engine) != engines_.end())
      engine->BroadcastMsg(this, code, param);
}

// NeedReformat is called even when the update locks swallow the messages that follow.
void TQXRTFDataCollectionBase::ReformatAll(bool initializeAll) {
  NeedReformat();
  BroadcastToEngines(initializeAll ? EngineMessage::ReformatAll : EngineMessage::Reformat);
  BroadcastToEngines(EngineMessage::Repaint);
}

void TQXRTFDataCollectionBase::BeginUpdateData() {
  ++updateLocks_;
}

void TQXRTFDataCollectionBase::EndUpdateData() {
  // Locks nest: after two calls of BeginUpdateData only the second EndUpdateData reformats. A
  // surplus call does nothing, so the count never goes below zero.
  if (updateLocks_ > 0 && --updateLocks_ == 0) ReformatAll();
}

void TQXRTFDataCollectionBase::UpdateReformatMode(bool formatToPrinter, bool doNotReformat) {
  if (!props_) return;
  props_->SetFormatToPrinter(formatToPrinter);
  props_->FontCache().Clear();
  props_->SetAlwaysFormatWithScreenRes(Has(qxfAlwaysFormatWithScreenRes));
  if (doNotReformat) return;
  // The properties can be attached to several documents, and a changed mode affects them all, so
  // each one is fully reformatted, not just this one.
  for (int i = 0; i < props_->AttachedRTFDataCount(); ++i) props_->AttachedRTFData(i)->ReformatAll(true);
}

// Applies the current mode again, which picks up a changed qxfAlwaysFormatWithScreenRes flag and
// reformats.
void TQXRTFDataCollectionBase::UpdateReformatMode() {
  if (props_) UpdateReformatMode(props_->FormatToPrinter());
}

void TQXRTFDataCollectionBase::StatusMsg(int code, std::u16string_view message) {
  if (!OnStatus) return;
  const uint32_t now = TickCount();
  // An empty message is not reported but still restarts the clock, so the next message gives the
  // time since then. Zero stands for no earlier time. The unsigned subtraction survives a wrap of
  // the counter: from 0xFFFFFFF0 to 0x10 gives 32.
  const uint32_t before = std::exchange(statusTime_, now);
  if (!message.empty()) OnStatus(*this, code, message, before == 0 ? 0 : now - before);
}

void TQXRTFDataCollectionBase::ParagraphDies(TParagraph* par) {
  cursor_->ParagraphDies(*par);
  pageReferences_->Forget(par);
  if (currentCalcPar_ == par) currentCalcPar_ = nullptr;
  // The slot is set to null rather than erased, because tableIndexes_ stores positions: if table 1
  // of 0, 1 and 2 dies, table 2 must still be found at 2. Whoever reads tables_ has to expect
  // nulls.
  if (!tableIndexes_.empty())
    if (const auto entry = tableIndexes_.extract(par)) tables_[entry.mapped()] = nullptr;
  // This walks the live list and not a copy, so an engine must not attach or detach engines from
  // within this call.
  for (EngineLink* engine : engines_) engine->ParagraphDies(par);
  if (OnParagraphDies) OnParagraphDies(par);
}

void TQXRTFDataCollectionBase::TextObjectDies(TQXTextObj* object) {
  // The bookmark's name is given up first, while the object can still be read.
  if (object->ObjType() == qxobjBookmark) bookmarkNames.Goes(*object);
  cursor_->TextObjectDies(*object);
  pageReferences_->Forget(object);
  for (EngineLink* engine : engines_) engine->TextObjectDies(object);
  if (OnTextObjectDies) OnTextObjectDies(object);
}

// ---- For the formatter and the painter ----

void TQXRTFDataCollectionBase::SetOwnedFormatter(
    std::unique_ptr<TQXAbstractRTFDataBlockFormatter> formatter) {
  ownedFormatter_ = std::move(formatter);
  formatter_ = ownedFormatter_.get();
}

// While the label definition is active, the ID is stored as 0 whatever was passed.
void TQXRTFDataCollectionBase::SetNewSectionIDInReformat(int id) {
  newSectionIDInReformat_ = labelDef_->Active() ? 0 : id;
}

// A table that is already listed keeps its position, and adding it again has no effect.
void TQXRTFDataCollectionBase::AddTable(TParagraph* table) {
  if (tableIndexes_.try_emplace(table, TableCount()).second) tables_.push_back(table);
}

// Both go together, since the map holds positions in the vector.
void TQXRTFDataCollectionBase::ClearTables() {
  tables_.clear();
  tableIndexes_.clear();
}

// Offers the page size to the paint engine's handler, then to the internal handler, then to the
// engines, and stops asking once one has set changed. They work on a copy, so without a change the
// caller's param stays as it was. A page with a locked size is not offered at all.
void TQXRTFDataCollectionBase::MeasurePage(TQXMeasurePageParam& param) {
  TQXVirtPage& page = *param.rtfPage;
  if (page.info.lockedSize) return;
  TQXMeasurePageParam offered = param;
  offered.changed = offered.internalChanged = false;
  offered.colMargin = settings.defColMargin;
  offered.colMode = page.info.defcolmode;
  if (InternOnMeasurePage_PaintEngine) InternOnMeasurePage_PaintEngine(*this, offered);
  if (!offered.changed && InternOnMeasurePage) InternOnMeasurePage(*this, offered);
  if (!offered.changed) BroadcastToEngines(EngineMessage::MeasurePage, &offered);
  if (!offered.changed) return;

  // The accepted margin becomes the document's default and so the starting value for the next page
  // measured, while the column mode is kept with this page only.
  settings.defColMargin = offered.colMargin;
  page.info.defcolmode = offered.colMode;
  param = offered;
}

// Without a handler, keepTogether keeps the value the caller gave it.
void TQXRTFDataCollectionBase::DoBeforeFormatTable(TParagraph* table, bool& keepTogether) {
  if (BeforeFormatTable) BeforeFormatTable(*this, table, keepTogether);
}

void TQXRTFDataCollectionBase::DoBeforeFormatTableRow(TParagraph* row, bool& keepRowTogether) {
  if (BeforeFormatTableRow) BeforeFormatTableRow(*this, row, keepRowTogether);
}

void TQXRTFDataCollectionBase::PaintBand(EngineLink* engine, TCanvas& canvas, TParagraph* par, TQXRect& rect,
                                         TQXPaintBandMode bandMode, TQXPaintModes paintModes) {
  // OnPaintBand replaces the internal painting instead of adding to it; with neither set, nothing
  // is painted.
  if (const auto& paint = OnPaintBand ? OnPaintBand : InternalPaintBand)
    paint(engine, canvas, par, rect, bandMode, paintModes);
}

void TQXRTFDataCollectionBase::DoCALCObjectPaintEvent(TQXExTextObjectPaintCalcEventParams& params) {
  if (InternObjectPaintCalc) InternObjectPaintCalc(params);
}

}  // namespace vexa
