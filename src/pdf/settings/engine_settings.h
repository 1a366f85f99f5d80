// The settings that both the drawing device and the objects of the file go by.
#pragma once

#include <functional>
#include <string>

#include "pdf/settings/modes.h"
#include "platform/runtime/dates.h"

namespace vexa {

using TQXPDF_CallBack = std::function<void(void* parent, int32_t msgid, int32_t value, void* ptr)>;
// Number of the host's environment, message, text, its length or a value.
using TVEXADLLMessage = std::function<void(int32_t number, int32_t id, const char16_t* text, int32_t length)>;

// The face that stands in for the old screen font, in the whole process.
std::u16string GlobalSansSerifReplacement();
void SetGlobalSansSerifReplacement(std::u16string_view face);

struct TQXEngineSettings {
  TQXDevModes FDeviceModes;
  TQXDevModesEx FDeviceModesEx;
  TQXPDFAMode FPDFAMode = vexaaOff;
  DateTime FStartDate = 0;
  TQXPDFCidFontMode CidFontMode() const { return FFontMode == qxEmbedCIDFonts ? qxCIDUnicode : FCidFontMode; }
  void SetCidFontMode(TQXPDFCidFontMode mode) { FCidFontMode = mode; }
  TVEXAOptions FOptions;
  TQXPDFCidFontMode FCidFontMode = qxCIDOff;
  TQXPDFFontMode FFontMode = qxUseTrueTypeFonts;
  bool SPACE_NO_WIDTH = false;

  // Hooks of the embedding program.
  void* ParentPtr = nullptr;
  TQXPDF_CallBack QXGlobalEvent;
  TVEXADLLMessage FOnDLLMessage, FOnDLLErrorMessage, FOnDLLGetText;
  int32_t FOnDLLGetTextNr = 0;
  std::u16string FOnDLLGetTextResult, FMailMergeStart;
  int32_t FDLLNumber = 0;
};

}  // namespace vexa
