// The print settings of an editor.
#pragma once

#include "vexa/host/print_parameter.h"
#include "wordproc/core/interfaces/host_object.h"

namespace vexa {

class TQXCustomRtfEdit;

class TQXPrintParameterInt final : public HostObject<IQXPrintParameter> {
 public:
  explicit TQXPrintParameterInt(TQXCustomRtfEdit& editor) : editor_(editor) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXPrintParameterInt"};

  Status Get_Title(char16_t** value) override;
  Status Set_Title(WideArgument value) override;
  Status Get_PageList(char16_t** value) override;
  Status Set_PageList(WideArgument value) override;
  Status Get_PageSides(int32_t* value) override;
  Status Set_PageSides(int32_t value) override;
  Status Get_DontUpdateDEVMode(WordBool* value) override;
  Status Set_DontUpdateDEVMode(WordBool value) override;
  Status Get_DuplexMode(int32_t* value) override;
  Status Set_DuplexMode(int32_t value) override;
  Status Get_FirstPagePaperSource(int32_t* value) override;
  Status Set_FirstPagePaperSource(int32_t value) override;
  Status Get_AllPagePaperSource(int32_t* value) override;
  Status Set_AllPagePaperSource(int32_t value) override;
  Status Get_Options(int32_t* value) override;
  Status Set_Options(int32_t value) override;
  Status SetExtraProp(int32_t id, int32_t value) override;

 private:
  TQXRTFDataCollectionBase* EditedDocument() const override { return nullptr; }  // no page depends on them
  TQXCustomRtfEdit& editor_;
};

}  // namespace vexa
