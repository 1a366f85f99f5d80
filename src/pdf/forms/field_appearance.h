// How a field looks before anybody changes it: small drawings that its widget refers to.
#pragma once

#include <string>
#include <string_view>

#include "pdf/forms/field_settings.h"
#include "pdf/forms/form_device.h"

namespace vexa {

struct TQXFieldLook {
  std::u16string font = u"Helv", installedFont;
  std::u16string fontSize = u"0";  // "0": as it fits
  int32_t charset = 0;
  int32_t align = 0;  // 0 left, 1 centre, 2 right
  bool border = false, multiLine = false;
  bool secret = false;  // a password
  Colour background = kNoColour, borderColour = kNoColour, textColour = kNoColour, lineColour = kNoColour;
};

// The reference of a drawing of the text in a box of that size in points.
std::string DrawTextAppearance(TQXPDFDeviceEX& device, std::u16string_view text, int32_t width,
                               int32_t height, const TQXFieldLook& look);
// Those of a check box: "/Yes 12 0 R", and with a border also " /Off 13 0 R".
std::string DrawCheckAppearances(TQXPDFDeviceEX& device, int32_t width, int32_t height,
                                 const TQXFieldLook& look);

// For a widget that shows nothing.
std::string DrawEmptyAppearance(TQXPDFDeviceEX& device);

}  // namespace vexa
