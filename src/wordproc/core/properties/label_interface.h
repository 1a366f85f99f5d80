// A label sheet as hosts see it.
#pragma once

#include "vexa/host/label_def.h"
#include "wordproc/core/interfaces/host_object.h"
#include "wordproc/core/properties/label_def.h"

namespace vexa {

class LabelDefObject final : public HostSettings<IQXLabelDef> {
 public:
  explicit LabelDefObject(TQXLabelDef& labels) : labels_(labels) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXLabelDef"};

  Status Get_Active(WordBool* value) override {
    return Read(value, [&] { return labels_.Active(); });
  }
  Status Set_Active(WordBool value) override {
    return Edit([&] { labels_.SetActive(value != 0); });
  }
  Status Get_StartNr(int32_t* value) override {
    return Read(value, [&] { return labels_.StartNr(); });
  }
  Status Set_StartNr(int32_t value) override {
    return Edit([&] { labels_.SetStartNr(value); });
  }
  Status Get_ColumnCount(int32_t* value) override {
    return Read(value, [&] { return labels_.ColumnCount(); });
  }
  Status Set_ColumnCount(int32_t value) override {
    return Edit([&] { labels_.SetColumnCount(value); });
  }
  Status get_RowCount(int32_t* value) override {
    return Read(value, [&] { return labels_.RowCount(); });
  }
  Status Set_RowCount(int32_t value) override {
    return Edit([&] { labels_.SetRowCount(value); });
  }
  Status Get_UnitIsInch(WordBool* value) override {
    return Read(value, [&] { return labels_.UnitIsInch(); });
  }
  Status Set_UnitIsInch(WordBool value) override {
    return Edit([&] { labels_.SetUnitIsInch(value != 0); });
  }
  Status Get_Left(float* value) override {
    return Read(value, [&] { return labels_.Left(); });
  }
  Status Set_Left(float value) override {
    return Edit([&] { labels_.SetLeft(value); });
  }
  Status Get_Right(float* value) override {
    return Read(value, [&] { return labels_.Right(); });
  }
  Status Set_Right(float value) override {
    return Edit([&] { labels_.SetRight(value); });
  }
  Status Get_Top(float* value) override {
    return Read(value, [&] { return labels_.Top(); });
  }
  Status Set_Top(float value) override {
    return Edit([&] { labels_.SetTop(value); });
  }
  Status Get_Bottom(float* value) override {
    return Read(value, [&] { return labels_.Bottom(); });
  }
  Status Set_Bottom(float value) override {
    return Edit([&] { labels_.SetBottom(value); });
  }
  Status Get_Horizontal(float* value) override {
    return Read(value, [&] { return labels_.Horizontal(); });
  }
  Status Set_Horizontal(float value) override {
    return Edit([&] { labels_.SetHorizontal(value); });
  }
  Status Get_Vertical(float* value) override {
    return Read(value, [&] { return labels_.Vertical(); });
  }
  Status Set_Vertical(float value) override {
    return Edit([&] { labels_.SetVertical(value); });
  }
  Status Get_AsText(char16_t** value) override {
    return Read(value, [&] { return labels_.AsText(); });
  }
  Status Set_AsText(WideArgument value) override {
    return Edit([&] { labels_.SetAsText(WideView(value)); });
  }
  Status Get_Name(char16_t** value) override {
    return Read(value, [&] { return labels_.Name(); });
  }
  Status Set_Name(WideArgument value) override {
    return Edit([&] { labels_.SetName(WideView(value)); });
  }
  Status Get_SheetWidth(float* value) override {
    return Read(value, [&] { return labels_.SheetWidth(); });
  }
  Status Set_SheetWidth(float value) override {
    return Edit([&] { labels_.SetSheetWidth(value); });
  }
  Status Get_SheetHeight(float* value) override {
    return Read(value, [&] { return labels_.SheetHeight(); });
  }
  Status Set_SheetHeight(float value) override {
    return Edit([&] { labels_.SetSheetHeight(value); });
  }
  Status Get_Padding(float* value) override {
    return Read(value, [&] { return labels_.Padding(); });
  }
  Status Set_Padding(float value) override {
    return Edit([&] { labels_.SetPadding(value); });
  }
  Status Get_LabelWidth(float* value) override {
    return Read(value, [&] { return labels_.LabelWidth(); });
  }
  Status Set_LabelWidth(float value) override {
    return Edit([&] { labels_.SetLabelWidth(value); });
  }
  Status Get_LabelHeight(float* value) override {
    return Read(value, [&] { return labels_.LabelHeight(); });
  }
  Status Set_LabelHeight(float value) override {
    return Edit([&] { labels_.SetLabelHeight(value); });
  }
  Status Get_Caption(char16_t** value) override {
    return Read(value, [&] { return labels_.Caption(); });
  }
  Status Set_Caption(WideArgument value) override {
    return Edit([&] { labels_.SetCaption(WideView(value)); });
  }

 private:
  TQXRTFDataCollectionBase* EditedDocument() const override { return labels_.Document(); }

  TQXLabelDef& labels_;
};

}  // namespace vexa
