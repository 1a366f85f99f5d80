// How an editor's document goes to a printer.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

// For Set_Options; bits.
enum PrintOption : int32_t {
  kPrintNoBorders = 1,
  kPrintNoShading = 2,
  kPrintNoText = 4,
  kPrintNoGraphics = 8,
  kPrintOwnPageNumbers = 16,
  kPrintKeepPrinterDefaults = 32,
  kPrintNoWatermark = 64,
  kPrintNoPaperNames = 128,
  kPrintNoFieldMarkers = 256,
  kPrintNoSelection = 512,
};

struct IQXPrintParameter : IDispatch {
  static constexpr Guid kId{0xE1, 0xD6, 0x89, 0xC8, 0x68, 0x37, 0xA8, 0x32,
                            0x0E, 0xFA, 0x77, 0x10, 0x1B, 0x56, 0x58, 0xA6};

  virtual Status Get_Title(char16_t** value) = 0;  // of the job
  virtual Status Set_Title(WideArgument value) = 0;
  // Only stored: for pages such as "1,3-5" see kTextPrint (editor_commands.h).
  virtual Status Get_PageList(char16_t** value) = 0;
  virtual Status Set_PageList(WideArgument value) = 0;
  virtual Status Get_PageSides(int32_t* value) = 0;  // 0 all, 1 even, 2 odd; others are ignored
  virtual Status Set_PageSides(int32_t value) = 0;
  virtual Status Get_DontUpdateDEVMode(WordBool* value) = 0;  // kPrintKeepPrinterDefaults
  virtual Status Set_DontUpdateDEVMode(WordBool value) = 0;
  // 0 the printer's, 1 none, 2 horizontal, 3 vertical; others are ignored
  virtual Status Get_DuplexMode(int32_t* value) = 0;
  virtual Status Set_DuplexMode(int32_t value) = 0;
  virtual Status Get_FirstPagePaperSource(int32_t* value) = 0;  // the number of a tray
  virtual Status Set_FirstPagePaperSource(int32_t value) = 0;
  virtual Status Get_AllPagePaperSource(int32_t* value) = 0;
  virtual Status Set_AllPagePaperSource(int32_t value) = 0;
  virtual Status Get_Options(int32_t* value) = 0;  // all of them; see PrintOption
  virtual Status Set_Options(int32_t value) = 0;
  virtual Status SetExtraProp(int32_t id, int32_t value) = 0;  // has no effect

 protected:
  ~IQXPrintParameter() = default;
};

}  // namespace vexa
