#include "wordproc/core/properties/number_interface.h"

#include "platform/graphics/colours.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

constexpr int32_t kCommandLock = 1;
constexpr uint8_t kLockBits = 7;

constexpr bool IsCodeOfHost(int32_t code) {
  return code >= 1 && code <= UINT8_MAX;
}

}  // namespace

TQXRTFDataCollectionBase* TQXComNumberStyle::EditedDocument() const {
  return style_.Collection().StyleRTFProps().AttachedRTFData(0);
}

Status TQXComNumberStyle::Get_Mode(int32_t* value) {
  return Read(value, [&] { return style_.Style(); });
}

Status TQXComNumberStyle::Set_Mode(int32_t value) {
  return Edit([&] {
    if (const auto kind = static_cast<TQXNumberStyle>(value); kind <= qx_01) style_.SetStyle(kind);
  });
}

Status TQXComNumberStyle::Get_Color(int32_t* value) {
  return Read(value, [&] {
    const Colour colour = style_.TextStyle().AGetColor(attr::CharColor);
    return colour == kNoColour ? colour : ColourToRgb(colour);
  });
}

Status TQXComNumberStyle::Set_Color(int32_t value) {
  return Edit([&] {
    style_.TextStyle().ASetColor(attr::CharColor, value == 0 ? kNoColour : static_cast<Colour>(value));
  });
}

Status TQXComNumberStyle::Get_Size(float* value) {
  return Read(value, [&] { return style_.TextStyle().AGetDef(attr::CharFontSize, 0) / 100.0; });
}

Status TQXComNumberStyle::Set_Size(float value) {
  return Edit(
      [&] { style_.TextStyle().ASetNeutral(attr::CharFontSize, value > 0 ? Round(value * 100.0) : 0); });
}

Status TQXComNumberStyle::ASet(int32_t code, int32_t value) {
  return Edit([&] {
    if (IsCodeOfHost(code)) style_.TextStyle().ASet(static_cast<uint8_t>(code), value);
  });
}

Status TQXComNumberStyle::AGet(int32_t code, int32_t* value, WordBool* found) {
  return Read(found, [&] {
    const auto stored =
        IsCodeOfHost(code) ? style_.TextStyle().AGet(static_cast<uint8_t>(code)) : std::nullopt;
    if (value) *value = stored.value_or(0);
    return stored.has_value();
  });
}

Status TQXComNumberStyle::ADel(int32_t code) {
  return Edit([&] {
    if (IsCodeOfHost(code)) style_.TextStyle().ADel(static_cast<uint8_t>(code));
  });
}

Status TQXComNumberStyle::Get_QXCSS(char16_t** value) {
  return Read(value, [&] { return style_.TextStyle().StyleString(); });
}

Status TQXComNumberStyle::Set_QXCSS(WideArgument value) {
  return Edit([&] { style_.TextStyle().SetStyleString(WideView(value)); });
}

Status TQXComNumberStyle::SelectStyle() {
  return Read([&] { style_.Collection().SetSelectedStyle(&style_); });
}

Status TQXComNumberStyle::Command(int32_t command, int32_t parameter) {
  if (command == kCommandLock) style_.SetLocked(TQXRTFStyleElementLocks::FromBits(parameter & kLockBits));
  return kStatusOk;
}

// This object ends with the style, so nothing may touch it afterwards.
Status TQXComNumberStyle::DeleteStyle() {
  TQXRTFDataCollectionBase* document = EditedDocument();
  style_.Collection().DeleteItem(&style_);
  NoteEdit(document);
  return kStatusOk;
}

}  // namespace vexa
