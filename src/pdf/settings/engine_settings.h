// The settings that both the drawing device and the objects of the file go by.
#pragma once

#include <functional>
#include <string>

#include "pdf/settings/modes.h"
#include "platform/runtime/dates.h"

namespace vexa {

// What the owner of a device hears through QXGlobalEvent.
enum EngineEvent : int32_t {
  kEngineError = 1,       // its number and its text
  kEngineBegan = 2,       // the number of pages of the input file
  kEngineReadsPage = 3,   // a record with a page of the input file
  kEngineMergesText = 4,  // FOnDLLGetTextResult holds a text that may be replaced
};
// Messages of FOnDLLMessage.
constexpr int32_t kMessageFontEmbedded = 3, kMessageInputRead = 4;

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
  TVEXADLLMessage FOnDLLMessage, FOnDLLErrorMessage;
  std::u16string FOnDLLGetTextResult, FMailMergeStart;
  int32_t FDLLNumber = 0;
};

}  // namespace vexa
