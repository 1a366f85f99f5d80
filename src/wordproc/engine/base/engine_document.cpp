#include "wordproc/engine/base/engine_document.h"

namespace vexa {

TQXRTFDataCollection::~TQXRTFDataCollection() {
  if (superMerge_) superMerge_->DetachSource();
}

TQXRTFDataBlock* TQXRTFDataCollection::FindObj(const TObject* ref) const {
  for (const auto& block : Blocks())
    if (block.get() == ref) return block.get();
  return nullptr;
}

void TQXRTFDataCollection::GetLayerNames(TQXPagePropertyKind kind, TStringList& list, bool addObjects) const {
  for (const auto& block : Blocks())
    if (block->Kind() == kind && (addObjects || !block->Name().empty()))
      list.Add(block->Name(), addObjects ? block.get() : nullptr);
}

void TQXRTFDataCollection::InternalEnterBand(TParagraph* par) {
  if (superMerge_) superMerge_->InternalEnterBand(par);
}

void TQXRTFDataCollection::InternalLeaveBand(TParagraph* par) {
  if (superMerge_) superMerge_->InternalLeaveBand(par);
}

std::unique_ptr<TQXRTFDataBlock> TQXRTFDataCollection::NewBlock() {
  return std::make_unique<TQXRTFDataBlockEd>(*this);
}

}  // namespace vexa
