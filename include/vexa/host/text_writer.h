// The writer that is about to save an image, in OnBeforeSaveImage (events.h). What the host writes goes into
// the file at that place. Outside the event the texts read empty, and nothing is written.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXTextWriter : IDispatch {
  static constexpr Guid kId{0x8B, 0xB7, 0xC4, 0x83, 0x64, 0x69, 0x7F, 0x0D,
                            0x18, 0xA7, 0x85, 0xC3, 0x41, 0xD4, 0x19, 0x2D};

  // "HTML", "RTF", "UNICODE" or, for all others, "ANSI"
  virtual Status Get_Format(char16_t** value) = 0;
  virtual Status Get_SavePath(char16_t** value) = 0;  // the folder of the file
  virtual Status Set_SavePath(WideArgument value) = 0;
  virtual Status Get_SaveName(char16_t** value) = 0;
  virtual Status Set_SaveName(WideArgument value) = 0;
  virtual Status WriteString(WideArgument text) = 0;               // in the writer's encoding
  virtual Status WriteData(const void* data, int32_t length) = 0;  // the bytes as they are

 protected:
  ~IQXTextWriter() = default;
};

}  // namespace vexa
