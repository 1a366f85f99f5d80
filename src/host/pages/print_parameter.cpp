#include "host/pages/print_parameter.h"

#include "editor/editor.h"
#include "host/references/host_values.h"

namespace vexa {

constexpr int32_t kHostPrintOptions = 2 * kPrintNoSelection - 1;

Status TQXPrintParameterInt::Get_Title(char16_t** value) {
  return Read(value, [&] { return editor_.PrintParameter()->printTitle; });
}

Status TQXPrintParameterInt::Set_Title(WideArgument value) {
  return Edit([&] { editor_.PrintParameter()->printTitle = WideView(value); });
}

Status TQXPrintParameterInt::Get_PageList(char16_t** value) {
  return Read(value, [&] { return editor_.PrintParameter()->pageList; });
}

Status TQXPrintParameterInt::Set_PageList(WideArgument value) {
  return Edit([&] { editor_.PrintParameter()->pageList = WideView(value); });
}

Status TQXPrintParameterInt::Get_PageSides(int32_t* value) {
  return Read(value, [&] { return editor_.PrintParameter()->pageSides; });
}

Status TQXPrintParameterInt::Set_PageSides(int32_t value) {
  return Edit([&] { editor_.PrintParameter()->pageSides = HostEnum(value & 0xFF, qxsOdd); });
}

Status TQXPrintParameterInt::Get_DuplexMode(int32_t* value) {
  return Read(value, [&] { return editor_.PrintParameter()->duplexMode; });
}

Status TQXPrintParameterInt::Set_DuplexMode(int32_t value) {
  return Edit([&] {
    editor_.PrintParameter()->duplexMode =
        static_cast<TQXDuplexMode>(HostEnum(value & 0xFF, static_cast<int>(TQXDuplexMode::qxdVertical)));
  });
}

Status TQXPrintParameterInt::Get_FirstPagePaperSource(int32_t* value) {
  return Read(value, [&] { return editor_.PrintParameter()->firstPagePaperSource; });
}

Status TQXPrintParameterInt::Set_FirstPagePaperSource(int32_t value) {
  return Edit([&] { editor_.PrintParameter()->firstPagePaperSource = value; });
}

Status TQXPrintParameterInt::Get_AllPagePaperSource(int32_t* value) {
  return Read(value, [&] { return editor_.PrintParameter()->allPagePaperSource; });
}

Status TQXPrintParameterInt::Set_AllPagePaperSource(int32_t value) {
  return Edit([&] { editor_.PrintParameter()->allPagePaperSource = value; });
}

Status TQXPrintParameterInt::Get_DontUpdateDEVMode(WordBool* value) {
  return Read(value,
              [&] { return editor_.PrintParameter()->printOptions.Has(qxDoNotChangePrinterDefaults); });
}

Status TQXPrintParameterInt::Set_DontUpdateDEVMode(WordBool value) {
  return Edit([&] { editor_.PrintParameter()->printOptions.Put(qxDoNotChangePrinterDefaults, value != 0); });
}

Status TQXPrintParameterInt::Get_Options(int32_t* value) {
  return Read(value, [&] { return editor_.PrintParameter()->printOptions.ToBits() & kHostPrintOptions; });
}

Status TQXPrintParameterInt::Set_Options(int32_t value) {
  return Edit(
      [&] { editor_.PrintParameter()->printOptions = TQXPrintOptions::FromBits(value & kHostPrintOptions); });
}

Status TQXPrintParameterInt::SetExtraProp(int32_t, int32_t) {
  return kStatusOk;
}

}  // namespace vexa
