// Sizes and margins page by page: the first entry is for the first page, and the last one for all that
// remain. A page with a top margin of 0 gets no header, and one with a bottom margin of 0 no footer.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXPageSizeList : IDispatch {
  static constexpr Guid kId{0xD5, 0xFA, 0x0E, 0x43, 0xAE, 0x6F, 0xE9, 0x8D,
                            0x2A, 0x38, 0xD2, 0x5D, 0x80, 0xF4, 0xC1, 0x73};

  virtual Status Get_Count(int32_t* count) = 0;
  virtual Status Get_Active(WordBool* value) = 0;  // the list is used only while this is set
  virtual Status Set_Active(WordBool value) = 0;
  virtual Status Delete(int32_t index) = 0;               // from 0
  virtual Status Add(int32_t width, int32_t height) = 0;  // a page without margins
  // -1 keeps the document's value.
  virtual Status AddEx(int32_t width, int32_t height, int32_t left, int32_t right, int32_t top,
                       int32_t bottom) = 0;
  virtual Status Clear() = 0;                         // also switches LastPageMaxHeight off
  virtual Status Get_Resolution(int32_t* value) = 0;  // units to the inch; 1440 at first
  virtual Status Set_Resolution(int32_t value) = 0;
  // Pages after those of the list are as high as their text, up to the 200 inches that viewers show.
  virtual Status Get_LastPageMaxHeight(WordBool* value) = 0;
  virtual Status Set_LastPageMaxHeight(WordBool value) = 0;
  virtual Status Get_LastPageHeight(int32_t* height) = 0;  // of the text on the last page
  virtual Status Get_AsString(char16_t** value) = 0;       // the entries in hexadecimal, for storing
  virtual Status Set_AsString(WideArgument value) = 0;

 protected:
  ~IQXPageSizeList() = default;
};

}  // namespace vexa
