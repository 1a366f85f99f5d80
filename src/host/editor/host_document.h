// The documents that hosts work on: each of their text blocks has an object by which the host can hold it.
#pragma once

#include <memory>

#include "wordproc/core/interfaces/block_interface.h"
#include "wordproc/engine/base/engine_document.h"

namespace vexa {

// Gives a new block object what it needs to hand out paragraphs. The layer of the host's objects sets it at
// its start.
inline void (*QXPrepareBlockInterfaceHook)(TQXDataBlockInt& object, TQXRTFDataBlock& block) = nullptr;

class TQXComRTFDataBlock : public TQXRTFDataBlockEd {
 public:
  using TQXRTFDataBlockEd::TQXRTFDataBlockEd;

  IQXDataBlock* HostInterface();  // always the same one, which ends with the block

 private:
  std::unique_ptr<TQXDataBlockInt> object_;
};

class HostDocument : public TQXRTFDataCollection {
 protected:
  std::unique_ptr<TQXRTFDataBlock> NewBlock() override { return std::make_unique<TQXComRTFDataBlock>(*this); }
};

}  // namespace vexa
