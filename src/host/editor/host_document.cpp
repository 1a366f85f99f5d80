#include "host/editor/host_document.h"

#include <utility>

namespace vexa {

IQXDataBlock* TQXComRTFDataBlock::HostInterface() {
  if (!object_) {
    object_ = std::make_unique<TQXDataBlockInt>();
    object_->SetDataBlock(this);
    if (QXPrepareBlockInterfaceHook) QXPrepareBlockInterfaceHook(*object_, *this);
  }
  return object_.get();
}

HostDocument::Rules::Rules(const TQXRTFDataCollectionBase& document)
    : options(document.FormatOptions()),
      optionsEx(document.FormatOptionsEx()),
      optionsEx2(document.FormatOptionsEx2()),
      dontCloseBordersAtPageEnd(document.settings.dontCloseBordersAtPageEnd) {}

void HostDocument::Follow(const Rules& rules) {
  const bool otherResolution =
      rules.options.Has(qxfAlwaysFormatWithScreenRes) != Has(qxfAlwaysFormatWithScreenRes);
  SetFormatOptions(rules.options);
  SetFormatOptionsEx(rules.optionsEx);
  SetFormatOptionsEx2(rules.optionsEx2);
  settings.dontCloseBordersAtPageEnd = rules.dontCloseBordersAtPageEnd;
  if (otherResolution) UpdateReformatMode();
}

void HostDocument::LayOutLike(const TQXRTFDataCollectionBase& other) {
  if (Rules(*this) != takenRules_.value_or(ownRules_)) return;
  takenRules_ = Rules(other);
  Follow(*takenRules_);
}

void HostDocument::KeepRowsWhole() {
  if (Has(qxfDontBreakTableRows)) return;
  keepsRowsWhole_ = true;
  SetFormatOptions(FormatOptions() | TQXFormatOptions{qxfDontBreakTableRows});
}

void HostDocument::BroadcastToEngines(EngineMessage code, EngineParam param, EngineLink* exceptFor) {
  if (code == EngineMessage::AfterClear && std::exchange(keepsRowsWhole_, false))
    SetFormatOptions(FormatOptions() - TQXFormatOptions{qxfDontBreakTableRows});
  if (code == EngineMessage::AfterClear && takenRules_) {
    if (Rules(*this) == *takenRules_) Follow(ownRules_);
    takenRules_.reset();
  }
  TQXRTFDataCollection::BroadcastToEngines(code, param, exceptFor);
}

}  // namespace vexa
