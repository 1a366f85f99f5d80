// A text block as a host calls it. The host layer makes one for a block, or one that follows an editor.
#pragma once

#include <functional>
#include <memory>

#include "vexa/host/data_block.h"
#include "wordproc/core/interfaces/attr_interface.h"
#include "wordproc/core/interfaces/host_object.h"

namespace vexa {

class TQXDataBlockInt : public HostObject<IQXDataBlock> {
 public:
  using HostObject::HostObject;
  const ClassInfo& Class() const override { return kClass; }
  static const ClassInfo kClass;

  // Whoever names a block frees this object with it, or takes the block away again.
  void SetDataBlock(TQXRTFDataBlock* block) { block_ = block; }
  std::function<TQXRTFDataBlock*()> OnResolveDataBlock;  // asked while no block is named
  TQXRTFDataBlock* DataBlock() const;
  // The object through which paragraphs are handed out, and what a host sees of it.
  void SetCurrPar(std::unique_ptr<TQXAbstractCharParAttrInterface> current, IQXParInterface* face);
  // The number by which a host knows a paragraph; without this, its IDPTR.
  std::function<int64_t(TParagraph&)> OnParagraphHandle;

  Status Clear() override;
  Status Get_ReadOnly(WordBool* value) override;
  Status Set_ReadOnly(WordBool value) override;
  Status Get_Kind(int32_t* value) override;
  Status Set_Kind(int32_t value) override;
  Status Get_Range(int32_t* value) override;
  Status Set_Range(int32_t value) override;
  Status Get_Name(char16_t** value) override;
  Status Set_Name(WideArgument value) override;
  Status Get_SectionID(int32_t* value) override;
  Status Set_SectionID(int32_t value) override;
  Status Get_WorkOnText(WordBool* value) override;
  Status Set_WorkOnText(WordBool value) override;
  Status Set_Text(WideArgument value) override;
  Status Delete() override;
  Status AppendParagraph(IQXParInterface** paragraph) override;
  Status Get_IsEmpty(WordBool* value) override;
  Status Get_ID(int32_t* value) override;
  Status Get_CurrPar(IQXParInterface** paragraph) override;
  Status Get_CurrParAttr(IQXAttrInterface** attributes) override;
  Status GetParPtrFirst(int64_t* handle) override;
  Status GetParPtrLast(int64_t* handle) override;
  Status SelectFirstPar(WordBool* found) override;

 private:
  TQXRTFDataCollectionBase* EditedDocument() const override;
  TQXRTFDataBlock& Block() const;  // throws without one
  int64_t Handle(TParagraph* par) const;

  TQXRTFDataBlock* block_ = nullptr;
  std::unique_ptr<TQXAbstractCharParAttrInterface> currPar_;
  IQXParInterface* currParFace_ = nullptr;
};

}  // namespace vexa
