// The sizes and margins that a host gives an editor's pages one by one.
#pragma once

#include <vector>

#include "vexa/host/page_size_list.h"
#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/engine_messages.h"
#include "wordproc/core/interfaces/host_object.h"

namespace vexa {

class TQXCustomRtfEdit;

// In the units of the list. Its text form is these bytes in hexadecimal.
struct TQXPageSizeListRec {
  int32_t width, height, left, right, top, bottom;
};

class TQXPageSizeList final : public HostSettings<IQXPageSizeList> {
 public:
  explicit TQXPageSizeList(TQXCustomRtfEdit& editor) : editor_(editor) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXPageSizeList"};

  // Both are false while the list does not apply. Pages count from 1.
  bool ShapePage(TQXMeasurePageParam& page) const;
  bool LeavesNoRoomFor(TQXPagePropertyKind kind, int pageNr) const;

  Status Get_Count(int32_t* count) override;
  Status Get_Active(WordBool* value) override;
  Status Set_Active(WordBool value) override;
  Status Delete(int32_t index) override;
  Status Add(int32_t width, int32_t height) override;
  Status AddEx(int32_t width, int32_t height, int32_t left, int32_t right, int32_t top,
               int32_t bottom) override;
  Status Clear() override;
  Status Get_Resolution(int32_t* value) override;
  Status Set_Resolution(int32_t value) override;
  Status Get_LastPageMaxHeight(WordBool* value) override;
  Status Set_LastPageMaxHeight(WordBool value) override;
  Status Get_LastPageHeight(int32_t* height) override;
  Status Get_AsString(char16_t** value) override;
  Status Set_AsString(WideArgument value) override;

 private:
  TQXRTFDataCollectionBase* EditedDocument() const override;
  const TQXPageSizeListRec* EntryFor(int pageNr) const;

  TQXCustomRtfEdit& editor_;
  std::vector<TQXPageSizeListRec> sizes_;
  int resolution_ = 1440;
  bool lastPageMaxHeight_ = false;
  bool active_ = false;
};

}  // namespace vexa
