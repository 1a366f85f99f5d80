// The look of one kind of special text in an editor's document, as a host calls it.
#pragma once

#include "vexa/host/special_text.h"
#include "wordproc/core/interfaces/host_object.h"
#include "wordproc/core/properties/special_text.h"

namespace vexa {

class TQXCustomRtfEdit;

class TQXSpecialTextAttrInt final : public HostSettings<IQXCharacterAttr> {
 public:
  explicit TQXSpecialTextAttrInt(TQXCustomRtfEdit& editor) : editor_(editor) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXSpecialTextAttrInt"};

  IQXCharacterAttr* Select(int32_t kind);  // one that it does not know means fields

  Status Get_Hidden(WordBool* value) override;
  Status Set_Hidden(WordBool value) override;
  Status Get_Bold(uint8_t* value) override;
  Status Set_Bold(uint8_t value) override;
  Status Get_Italic(uint8_t* value) override;
  Status Set_Italic(uint8_t value) override;
  Status Get_Underline(uint8_t* value) override;
  Status Set_Underline(uint8_t value) override;
  Status Get_DoubleUnderline(WordBool* value) override;
  Status Set_DoubleUnderline(WordBool value) override;
  Status Get_StrikeOut(uint8_t* value) override;
  Status Set_StrikeOut(uint8_t value) override;
  Status Get_SuperScript(uint8_t* value) override;
  Status Set_SuperScript(uint8_t value) override;
  Status Get_SubScript(uint8_t* value) override;
  Status Set_SubScript(uint8_t value) override;
  Status Get_CodeTextColor(int32_t* value) override;
  Status Set_CodeTextColor(int32_t value) override;
  Status Get_TextColor(int32_t* value) override;
  Status Set_TextColor(int32_t value) override;
  Status Get_UnderlineColor(int32_t* value) override;
  Status Set_UnderlineColor(int32_t value) override;
  Status Get_BackgroundColor(int32_t* value) override;
  Status Set_BackgroundColor(int32_t value) override;
  Status Get_HotTextColor(int32_t* value) override;
  Status Set_HotTextColor(int32_t value) override;
  Status Get_HotEffect(int32_t* value) override;
  Status Set_HotEffect(int32_t value) override;
  Status SetCodeText(int32_t which, WideArgument text) override;

 private:
  TQXRTFDataCollectionBase* EditedDocument() const override;
  TCharacterAttr& Look() const;

  TQXCustomRtfEdit& editor_;
  TQXSpecialCharacterAttrKind kind_ = qxFieldTextObjects;
};

}  // namespace vexa
