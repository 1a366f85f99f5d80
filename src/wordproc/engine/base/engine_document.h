// The document and the text block that engines make: those of the model, with band reports and mail merge.
#pragma once

#include "platform/properties/string_list.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/text_block.h"

namespace vexa {

// The band report that takes a document as its template.
class TQXAbstractSuperMerge {
 public:
  virtual ~TQXAbstractSuperMerge() = default;

  virtual void DetachSource() = 0;  // the template is being destroyed
  virtual TQXRTFDataCollectionBase* GetSource() const = 0;
  virtual TQXRTFDataCollectionBase* GetDestination() const = 0;
  virtual void SetSource(TQXRTFDataCollectionBase* source) = 0;
  virtual void SetDestination(TQXRTFDataCollectionBase* destination) = 0;
  virtual void InternalEnterBand(TParagraph* par) = 0;
  virtual void InternalLeaveBand(TParagraph* par) = 0;
};

struct MergeRequest;

class TQXRTFDataBlockEd : public TQXRTFDataBlock {
 public:
  using TQXRTFDataBlock::TQXRTFDataBlock;

  // See merge/text_merge.h. True when a field got a value.
  bool MergeText(const MergeRequest& request);
  void DoMergeAfterLoadText(TQXRTFDataCollectionBase& document, TStream& stream, TQXCustomTextReader& reader,
                            bool onlyBodyText, TQXRTFDataBlock*& loadedText) override;

  int mergeFieldCount = 0;  // the fields that the last mail merge accepted
};

// One that derives from it and makes blocks of its own derives those from TQXRTFDataBlockEd.
class TQXRTFDataCollection : public TQXRTFDataCollectionBase {
 public:
  ~TQXRTFDataCollection() override;

  TQXRTFDataBlock* FindObj(const TObject* ref) const;  // the block that it is; compares pointers only
  // Adds the names of the blocks of a kind. Blocks without a name are left out unless objects are wanted.
  void GetLayerNames(TQXPagePropertyKind kind, TStringList& list, bool addObjects) const;

  TQXAbstractSuperMerge* SuperMerge() const { return superMerge_; }
  void SetSuperMerge(TQXAbstractSuperMerge* merge) { superMerge_ = merge; }
  void InternalEnterBand(TParagraph* par) override;
  void InternalLeaveBand(TParagraph* par) override;

 protected:
  std::unique_ptr<TQXRTFDataBlock> NewBlock() override;

 private:
  TQXAbstractSuperMerge* superMerge_ = nullptr;
};

}  // namespace vexa
