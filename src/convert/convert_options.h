// The options of a conversion in one call; vexa/convert.h lists them.
#pragma once

#include <string>
#include <string_view>

#include "pdf/device/pdf_device.h"

namespace vexa {

class ConvertOptions {
 public:
  explicit ConvertOptions(std::u16string_view text);

  std::u16string Format() const { return entries_.Value(u"FORMAT"); }
  void ApplyTo(TQXPDFDevice& device) const;

 private:
  bool Has(std::u16string_view name) const { return entries_.IndexOfName(name) >= 0; }
  void RefuseMisreadPassword(const std::u16string& name) const;
  void TellOfUnknown() const;
  template <class Mode>
  void TakeMode(std::u16string_view name, Mode& mode, Mode last) const;
  void ApplySecurity(TQXPDFDevice& device) const;

  TStringList entries_;
};

}  // namespace vexa
