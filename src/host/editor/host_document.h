// The documents that hosts work on: each of their text blocks has an object by which the host can hold it.
#pragma once

#include <memory>
#include <optional>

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
 public:
  // Lays its pages out as another document does, until its text goes. What a host has chosen for it stays.
  void LayOutLike(const TQXRTFDataCollectionBase& other);
  void KeepRowsWhole();                              // until its text goes
  void NoteOwnRules() { ownRules_ = Rules(*this); }  // those that are there before a host chooses any

  void BroadcastToEngines(EngineMessage code, EngineParam param = {},
                          EngineLink* exceptFor = nullptr) override;

 protected:
  std::unique_ptr<TQXRTFDataBlock> NewBlock() override { return std::make_unique<TQXComRTFDataBlock>(*this); }

 private:
  struct Rules {
    Rules() = default;
    explicit Rules(const TQXRTFDataCollectionBase& document);
    bool operator==(const Rules&) const = default;

    TQXFormatOptions options;
    TQXFormatOptionsEx optionsEx;
    TQXFormatOptionsEx2 optionsEx2;
    bool dontCloseBordersAtPageEnd = false;
  };
  void Follow(const Rules& rules);

  Rules ownRules_;
  std::optional<Rules> takenRules_;
  bool keepsRowsWhole_ = false;
};

}  // namespace vexa
