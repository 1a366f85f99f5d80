#include "wordproc/core/cursor/cursor.h"

#include "wordproc/core/cursor/finder.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/interfaces/attr_emulator.h"
#include "wordproc/core/interfaces/cursor_attr.h"
#include "wordproc/core/interfaces/selection_attr.h"

namespace vexa {

TQXRTFDataCursor::TQXRTFDataCursor(TQXRTFDataCollectionBase& owner)
    : owner_(owner),
      currentPar_(std::make_unique<TQXCursorCharAttrInterface>(this)),
      selectedText_(std::make_unique<TQXSelectedTextAttrInterface>(this)),
      writingText_(std::make_unique<TQXCurrentWritingmodeAttrInterface>(this)),
      emulator_(std::make_unique<TQXTAttrEmulator>(*this)),
      finder_(std::make_unique<TQXTextFinder>(*this)) {}

TQXRTFDataCursor::~TQXRTFDataCursor() = default;

TQXRTFProps* TQXRTFDataCursor::RTFProps() const {
  return owner_.RTFProps();
}

void TQXRTFDataCursor::SetRTFData(TQXRTFDataBlock* block) {
  if (block == block_) return;
  bool abort = false;
  if (block && owner_.BeforeEditRTFBlock) owner_.BeforeEditRTFBlock(owner_, block, abort);
  if (abort || (block && !owner_.Verify(block))) return;
  HideSelection();
  block_ = block;
  if (block && (!caret_ || caret_.par->RTFData() != block)) {
    TParagraph* first = block->FirstPar();
    TParagraph* text = TextParagraphFrom(first);
    caret_ = {text ? text : first, 0};
    switches.maxPosInLine = switches.maxPosInLineX = 0;
  }
  owner_.BroadcastToEngines(EngineMessage::ActiveBlockChanged, block);
}

TParagraph* TQXRTFDataCursor::FirstPar() const {
  return FirstParOf(block_);
}

void TQXRTFDataCursor::SetFirstPar(TParagraph* par) {
  if (!par)
    SetRTFData(nullptr);
  else if (FirstParOf(par->RTFData()) == par)
    SetRTFData(par->RTFData());
}

TParagraph* TQXRTFDataCursor::LastPar() const {
  return FirstPar() ? block_->LastPar()->LastInnerChild() : nullptr;
}

void TQXRTFDataCursor::SetRTFEngine(EngineLink* engine) {
  if (engine == engine_) return;
  if (engine_) engine_->CursorOff();
  engine_ = engine;
  if (engine) engine->CursorOn();
}

bool TQXRTFDataCursor::EngineHas(TQXEditOption option) const {
  return engine_ && engine_->EditOptions().Has(option);
}

bool TQXRTFDataCursor::EngineHas(TQXEditOptionEx option) const {
  return engine_ && engine_->EditOptionsEx().Has(option);
}

bool TQXRTFDataCursor::EngineHas(TQXEditOptionEx2 option) const {
  return engine_ && engine_->EditOptionsEx2().Has(option);
}

bool TQXRTFDataCursor::EngineHas(TProtectPropFlag option) const {
  return engine_ && engine_->ProtectedProp().Has(option);
}

bool TQXRTFDataCursor::RecordsUndo() const {
  return EngineHas(qxActivateUndo) || (block_ && block_->ActivateUNDO());
}

bool TQXRTFDataCursor::ProtectionIsOn() const {
  return engine_ && !engine_->ProtectedProp().Empty() && !engine_->NothingIsProtected();
}

int TQXRTFDataCursor::NextHotId() {
  hot.start = hot.end = {};
  return ++hot.parId;
}

void TQXRTFDataCursor::EnableForms() {
  if (--formsLock_ < 0) throw Error("DisableForms/EnableForms calls do not match");
}

TQXSelectedTextAttrInterface& TQXRTFDataCursor::CurrAttribute() const {
  return IsSelected() ? *selectedText_ : *writingText_;
}

bool TQXRTFDataCursor::Find(std::u16string_view text, bool findNext, bool moveToEnd) {
  if (!findNext) finder_->ToStart();
  if (!finder_->Next(text)) return false;
  return moveToEnd ? finder_->MoveToFoundPositionEnd() : finder_->MoveToFoundPositionStart();
}

}  // namespace vexa
