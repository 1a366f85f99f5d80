// An editor's current attributes. Character codes are those for typing; the others are those of the
// selection, or of the cursor's paragraph.
#pragma once

#include <optional>

#include "wordproc/core/interfaces/attr_interface.h"

namespace vexa {

class TQXCustomRtfEdit;

class TQXExCurrentWritingmodeAttrInterface final : public TQXAbstractCharAttrInterface {
 public:
  explicit TQXExCurrentWritingmodeAttrInterface(TQXCustomRtfEdit& editor) : editor_(editor) {}

  TQXRTFProps* RTFProps() const override;
  uint32_t CharAttr() const override;
  void SetCharAttr(uint32_t word) override;
  std::optional<int> GetIntValue(int code) const override;
  void SetIntValue(int code, int value) override;
  void DelIntValue(int code) override;
  void SetCharStyles(int mask, int on) override;
  using TQXAbstractCharAttrInterface::Clear;
  void Clear() override { SetCharAttr(0); }

 private:
  TQXCustomRtfEdit& editor_;
};

}  // namespace vexa
