// Two objects that stand for something only while their event runs.
#pragma once

#include "vexa/host/measure_page.h"
#include "vexa/host/text_writer.h"
#include "wordproc/core/engine_messages.h"
#include "wordproc/core/interfaces/component.h"

namespace vexa {

class TQXMeasurePageParamInt final : public QXDispatch<IQXMeasurePageParam> {
 public:
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXMeasurePageParamInt"};

  TQXMeasurePageParam* page = nullptr;

  Status Get_Changed(WordBool* value) override;
  Status Set_Changed(WordBool value) override;
  Status Get_PageNr(int32_t* value) override;
  Status Get_Width(int32_t* value) override;
  Status Set_Width(int32_t value) override;
  Status Get_Height(int32_t* value) override;
  Status Set_Height(int32_t value) override;
  Status Get_MarginLeft(int32_t* value) override;
  Status Set_MarginLeft(int32_t value) override;
  Status Get_MarginRight(int32_t* value) override;
  Status Set_MarginRight(int32_t value) override;
  Status Get_MarginTop(int32_t* value) override;
  Status Set_MarginTop(int32_t value) override;
  Status Get_MarginBottom(int32_t* value) override;
  Status Set_MarginBottom(int32_t value) override;
  Status Get_ColCount(int32_t* value) override;
  Status Set_ColCount(int32_t value) override;
};

class TQXTextWriterInt final : public QXDispatch<IQXTextWriter> {
 public:
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXTextWriterInt"};

  TQXCustomTextWriter* writer = nullptr;

  Status Get_Format(char16_t** value) override;
  Status Get_SavePath(char16_t** value) override;
  Status Set_SavePath(WideArgument value) override;
  Status Get_SaveName(char16_t** value) override;
  Status Set_SaveName(WideArgument value) override;
  Status WriteString(WideArgument text) override;
  Status WriteData(const void* data, int32_t length) override;
};

}  // namespace vexa
