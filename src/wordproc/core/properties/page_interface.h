// The page of a section as hosts see it.
#pragma once

#include "vexa/host/page_size.h"
#include "wordproc/core/interfaces/host_object.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {

class PageSizeObject final : public HostObject<IQXPageSize> {
 public:
  explicit PageSizeObject(TQXRTFSectionProps& section) : section_(section) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXRTFSectionProps"};

  Status Get_PageWidth(int32_t* value) override {
    return Read(value, [&] { return section_.PageWidth(); });
  }
  Status Set_PageWidth(int32_t value) override {
    return Edit([&] { section_.SetPageWidth(value); });
  }
  Status Get_PageHeight(int32_t* value) override {
    return Read(value, [&] { return section_.PageHeight(); });
  }
  Status Set_PageHeight(int32_t value) override {
    return Edit([&] { section_.SetPageHeight(value); });
  }
  Status Get_LeftMargin(int32_t* value) override {
    return Read(value, [&] { return section_.LeftMargin(); });
  }
  Status Set_LeftMargin(int32_t value) override {
    return Edit([&] { section_.SetLeftMargin(value); });
  }
  Status Get_RightMargin(int32_t* value) override {
    return Read(value, [&] { return section_.RightMargin(); });
  }
  Status Set_RightMargin(int32_t value) override {
    return Edit([&] { section_.SetRightMargin(value); });
  }
  Status Get_TopMargin(int32_t* value) override {
    return Read(value, [&] { return section_.TopMargin(); });
  }
  Status Set_TopMargin(int32_t value) override {
    return Edit([&] { section_.SetTopMargin(value); });
  }
  Status Get_BottomMargin(int32_t* value) override {
    return Read(value, [&] { return section_.BottomMargin(); });
  }
  Status Set_BottomMargin(int32_t value) override {
    return Edit([&] { section_.SetBottomMargin(value); });
  }
  Status Get_MarginHeader(int32_t* value) override {
    return Read(value, [&] { return section_.MarginHeader(); });
  }
  Status Set_MarginHeader(int32_t value) override {
    return Edit([&] { section_.SetMarginHeader(value); });
  }
  Status Get_MarginFooter(int32_t* value) override {
    return Read(value, [&] { return section_.MarginFooter(); });
  }
  Status Set_MarginFooter(int32_t value) override {
    return Edit([&] { section_.SetMarginFooter(value); });
  }
  Status Get_Landscape(WordBool* value) override {
    return Read(value, [&] { return section_.Landscape(); });
  }
  Status Set_Landscape(WordBool value) override {
    return Edit([&] { section_.SetLandscape(value != 0); });
  }
  Status Get_MarginMirror(WordBool* value) override {
    return Read(value, [&] { return section_.MarginMirror(); });
  }
  Status Set_MarginMirror(WordBool value) override {
    return Edit([&] { section_.SetMarginMirror(value != 0); });
  }

  Status SetPageWH(int32_t width, int32_t height, int32_t left, int32_t right, int32_t top, int32_t bottom,
                   WordBool* changed) override {
    return Edit(changed, [&] { return section_.SetPageWH({width, height, left, right, top, bottom}); });
  }
  Status SetProp(int32_t id, int32_t value) override;
  Status GetProp(int32_t id, int32_t* value) override;
  Status MakeDefault() override { return kStatusOk; }
  Status ReadDefault() override { return kStatusOk; }

 private:
  TQXRTFDataCollectionBase* EditedDocument() const override { return section_.RTFData(); }
  void RequireEditable() const override {}  // it holds no text

  TQXRTFSectionProps& section_;
};

}  // namespace vexa
