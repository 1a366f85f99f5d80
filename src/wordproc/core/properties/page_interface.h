// The page of a section as hosts see it.
#pragma once

#include "vexa/host/page_size.h"
#include "wordproc/core/interfaces/component.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {

class PageSizeObject final : public QXDispatch<IQXPageSize> {
 public:
  explicit PageSizeObject(TQXRTFSectionProps& section) : section_(section) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXRTFSectionProps", &TQXComponent::kClass};

  Status Get_PageWidth(int32_t* value) override {
    return Answer(value, [&] { return section_.PageWidth(); });
  }
  Status Set_PageWidth(int32_t value) override {
    return Guard([&] { section_.SetPageWidth(value); });
  }
  Status Get_PageHeight(int32_t* value) override {
    return Answer(value, [&] { return section_.PageHeight(); });
  }
  Status Set_PageHeight(int32_t value) override {
    return Guard([&] { section_.SetPageHeight(value); });
  }
  Status Get_LeftMargin(int32_t* value) override {
    return Answer(value, [&] { return section_.LeftMargin(); });
  }
  Status Set_LeftMargin(int32_t value) override {
    return Guard([&] { section_.SetLeftMargin(value); });
  }
  Status Get_RightMargin(int32_t* value) override {
    return Answer(value, [&] { return section_.RightMargin(); });
  }
  Status Set_RightMargin(int32_t value) override {
    return Guard([&] { section_.SetRightMargin(value); });
  }
  Status Get_TopMargin(int32_t* value) override {
    return Answer(value, [&] { return section_.TopMargin(); });
  }
  Status Set_TopMargin(int32_t value) override {
    return Guard([&] { section_.SetTopMargin(value); });
  }
  Status Get_BottomMargin(int32_t* value) override {
    return Answer(value, [&] { return section_.BottomMargin(); });
  }
  Status Set_BottomMargin(int32_t value) override {
    return Guard([&] { section_.SetBottomMargin(value); });
  }
  Status Get_MarginHeader(int32_t* value) override {
    return Answer(value, [&] { return section_.MarginHeader(); });
  }
  Status Set_MarginHeader(int32_t value) override {
    return Guard([&] { section_.SetMarginHeader(value); });
  }
  Status Get_MarginFooter(int32_t* value) override {
    return Answer(value, [&] { return section_.MarginFooter(); });
  }
  Status Set_MarginFooter(int32_t value) override {
    return Guard([&] { section_.SetMarginFooter(value); });
  }
  Status Get_Landscape(WordBool* value) override {
    return Answer(value, [&] { return section_.Landscape(); });
  }
  Status Set_Landscape(WordBool value) override {
    return Guard([&] { section_.SetLandscape(value != 0); });
  }
  Status Get_MarginMirror(WordBool* value) override {
    return Answer(value, [&] { return section_.MarginMirror(); });
  }
  Status Set_MarginMirror(WordBool value) override {
    return Guard([&] { section_.SetMarginMirror(value != 0); });
  }

  Status SetPageWH(int32_t width, int32_t height, int32_t left, int32_t right, int32_t top, int32_t bottom,
                   WordBool* changed) override {
    return Answer(changed, [&] { return section_.SetPageWH({width, height, left, right, top, bottom}); });
  }
  Status SetProp(int32_t id, int32_t value) override;
  Status GetProp(int32_t id, int32_t* value) override;
  Status MakeDefault() override { return kStatusOk; }
  Status ReadDefault() override { return kStatusOk; }

 private:
  TQXRTFSectionProps& section_;
};

}  // namespace vexa
