// The settings of form fields, as command records change them one by one. They stay in force for the fields
// that follow, until a reset or the end of the document.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/images/bitmap.h"

namespace vexa {

struct TQXFieldSettings {
  enum Type : uint8_t { Text, Signature, Choice, Button };

  std::u16string fFieldFont = u"Helv";   // one of the fonts that every reader has
  std::u16string fFieldFontSize = u"0";  // "0": as it fits
  std::u16string fFieldAlign;            // "0", "1", "2" or nothing
  std::u16string fFieldFontEx;           // an installed font instead; it outlives the document
  bool fFieldMulti = false;
  int32_t fInitialFfValue = 0;  // flags of the next field
  // The next check box shares its name with none but those of this number. The first of them has the sign +.
  int32_t ownName = 0;
  bool border = false;
  bool multiLineLook = false;
  int32_t fFieldCharSet = 0;
  Type fFieldType = Text;
  Colour fFieldBGColor = kNoColour, fFieldBorderColor = kNoColour, fFieldLineColor = kNoColour,
         fFieldFontColor = kNoColour;
  std::u16string fFieldItems;  // one a line

  // "KEY=VALUE"; what it does not know changes nothing.
  void Apply(std::u16string_view setting);
  void Reset(bool keepInstalledFont);
};

}  // namespace vexa
