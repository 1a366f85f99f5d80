// The page of whichever document an editor shows.
#pragma once

#include "vexa/host/page_size.h"
#include "wordproc/core/interfaces/host_object.h"

namespace vexa {

class TQXCustomRtfEdit;

// The current page becomes the one that a cleared document gets.
void MakePageDefault(TTextHeader& paper);

class TQXPageSizeInt final : public HostObject<IQXPageSize> {
 public:
  explicit TQXPageSizeInt(TQXCustomRtfEdit& editor) : editor_(editor) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXPageSizeInt"};

  Status SetPageWH(int32_t width, int32_t height, int32_t left, int32_t right, int32_t top, int32_t bottom,
                   WordBool* changed) override;
  Status Get_PageWidth(int32_t* value) override;
  Status Set_PageWidth(int32_t value) override;
  Status Get_PageHeight(int32_t* value) override;
  Status Set_PageHeight(int32_t value) override;
  Status Get_LeftMargin(int32_t* value) override;
  Status Set_LeftMargin(int32_t value) override;
  Status Get_RightMargin(int32_t* value) override;
  Status Set_RightMargin(int32_t value) override;
  Status Get_TopMargin(int32_t* value) override;
  Status Set_TopMargin(int32_t value) override;
  Status Get_BottomMargin(int32_t* value) override;
  Status Set_BottomMargin(int32_t value) override;
  Status Get_MarginHeader(int32_t* value) override;
  Status Set_MarginHeader(int32_t value) override;
  Status Get_MarginFooter(int32_t* value) override;
  Status Set_MarginFooter(int32_t value) override;
  Status Get_Landscape(WordBool* value) override;
  Status Set_Landscape(WordBool value) override;
  Status Get_MarginMirror(WordBool* value) override;
  Status Set_MarginMirror(WordBool value) override;
  Status SetProp(int32_t id, int32_t value) override;
  Status GetProp(int32_t id, int32_t* value) override;
  Status MakeDefault() override;
  Status ReadDefault() override;

 private:
  TQXRTFDataCollectionBase* EditedDocument() const override;
  IQXPageSize& Page() const;

  TQXCustomRtfEdit& editor_;
};

}  // namespace vexa
