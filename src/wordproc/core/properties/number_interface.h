// A number style as hosts see it.
#pragma once

#include "vexa/host/number_style.h"
#include "wordproc/core/interfaces/host_object.h"
#include "wordproc/core/properties/number_styles.h"

namespace vexa {

class TQXComNumberStyle final : public HostObject<IQXNumberStyle> {
 public:
  explicit TQXComNumberStyle(TQXRTFNumberingStyle& style) : style_(style) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXComNumberStyle"};

  Status Get_TextA(char16_t** value) override {
    return Read(value, [&] { return style_.TextA(); });
  }
  Status Set_TextA(WideArgument value) override {
    return Edit([&] { style_.SetTextA(WideView(value)); });
  }
  Status Get_TextB(char16_t** value) override {
    return Read(value, [&] { return style_.TextB(); });
  }
  Status Set_TextB(WideArgument value) override {
    return Edit([&] { style_.SetTextB(WideView(value)); });
  }
  Status Get_Font(char16_t** value) override {
    return Read(value, [&] { return style_.Font(); });
  }
  Status Set_Font(WideArgument value) override {
    return Edit([&] { style_.SetFont(WideView(value)); });
  }
  Status Get_LegalNumbering(WordBool* value) override {
    return Read(value, [&] { return style_.UsePrev(); });
  }
  Status Set_LegalNumbering(WordBool value) override {
    return Edit([&] { style_.SetUsePrev(value != 0); });
  }
  Status Get_Indent(int32_t* value) override {
    return Read(value, [&] { return style_.Indent(); });
  }
  Status Set_Indent(int32_t value) override {
    return Edit([&] { style_.SetIndent(value); });
  }
  Status Get_Level(int32_t* value) override {
    return Read(value, [&] { return style_.LevelInGroup(); });
  }
  Status Get_ID(int32_t* value) override {
    return Read(value, [&] { return style_.ID(); });
  }
  Status Get_Group(int32_t* value) override {
    return Read(value, [&] { return style_.Group(); });
  }

  Status Get_Mode(int32_t* value) override;
  Status Set_Mode(int32_t value) override;
  Status Get_Color(int32_t* value) override;
  Status Set_Color(int32_t value) override;
  Status Get_Size(float* value) override;
  Status Set_Size(float value) override;
  Status ASet(int32_t code, int32_t value) override;
  Status AGet(int32_t code, int32_t* value, WordBool* found) override;
  Status ADel(int32_t code) override;
  Status Get_QXCSS(char16_t** value) override;
  Status Set_QXCSS(WideArgument value) override;
  Status SelectStyle() override;
  Status Command(int32_t command, int32_t parameter) override;
  Status DeleteStyle() override;

 private:
  TQXRTFDataCollectionBase* EditedDocument() const override;

  TQXRTFNumberingStyle& style_;
};

}  // namespace vexa
