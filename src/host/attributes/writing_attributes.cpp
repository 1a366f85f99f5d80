#include "host/attributes/writing_attributes.h"

#include "editor/editor.h"
#include "host/references/host_values.h"
#include "wordproc/core/interfaces/stored_attr.h"

namespace vexa {

TQXRTFProps* TQXExCurrentWritingmodeAttrInterface::RTFProps() const {
  return editor_.RTFProps();
}

uint32_t TQXExCurrentWritingmodeAttrInterface::CharAttr() const {
  return editor_.RTFData()->DefaultAttr()->CharAttr();
}

void TQXExCurrentWritingmodeAttrInterface::SetCharAttr(uint32_t word) {
  editor_.RTFData()->DefaultAttr()->SetCharAttr(HostAttrIndex(*RTFProps(), static_cast<int32_t>(word)));
}

std::optional<int> TQXExCurrentWritingmodeAttrInterface::GetIntValue(int code) const {
  return IsCharAttrCode(code) ? editor_.RTFData()->DefaultAttr()->GetIntValue(code)
                              : editor_.AGet(HostAttrCode(code));
}

void TQXExCurrentWritingmodeAttrInterface::SetIntValue(int code, int value) {
  if (IsCharAttrCode(code))
    editor_.RTFData()->DefaultAttr()->SetIntValue(code, value);
  else if (editor_.CheckHasBody())
    editor_.ASet(HostAttrCode(code), value);
}

void TQXExCurrentWritingmodeAttrInterface::DelIntValue(int code) {
  if (IsCharAttrCode(code))
    editor_.RTFData()->DefaultAttr()->DelIntValue(code);
  else
    editor_.ADel(HostAttrCode(code));
}

void TQXExCurrentWritingmodeAttrInterface::SetCharStyles(int mask, int on) {
  editor_.RTFData()->DefaultAttr()->SetCharStyles(mask, on);
}

}  // namespace vexa
