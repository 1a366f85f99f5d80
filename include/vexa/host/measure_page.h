// The page that OnMeasurePage (events.h) asks about, in twips. New values count only with Set_Changed.
// Outside the event the numbers read -1, and nothing is stored. The margins are those of the text alone:
// header and footer are laid out for the page afterwards, and move it further in where they need room.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXMeasurePageParam : IDispatch {
  static constexpr Guid kId{0x31, 0x7A, 0xEA, 0xE2, 0x83, 0x76, 0x87, 0xD9,
                            0x1A, 0xE1, 0x79, 0x7A, 0xA2, 0x1F, 0x91, 0xF8};

  virtual Status Get_Changed(WordBool* value) = 0;
  virtual Status Set_Changed(WordBool value) = 0;
  virtual Status Get_PageNr(int32_t* value) = 0;  // from 1
  virtual Status Get_Width(int32_t* value) = 0;
  virtual Status Set_Width(int32_t value) = 0;
  virtual Status Get_Height(int32_t* value) = 0;
  virtual Status Set_Height(int32_t value) = 0;
  virtual Status Get_MarginLeft(int32_t* value) = 0;
  virtual Status Set_MarginLeft(int32_t value) = 0;
  virtual Status Get_MarginRight(int32_t* value) = 0;
  virtual Status Set_MarginRight(int32_t value) = 0;
  virtual Status Get_MarginTop(int32_t* value) = 0;
  virtual Status Set_MarginTop(int32_t value) = 0;
  virtual Status Get_MarginBottom(int32_t* value) = 0;
  virtual Status Set_MarginBottom(int32_t value) = 0;
  virtual Status Get_ColCount(int32_t* value) = 0;  // of text columns
  virtual Status Set_ColCount(int32_t value) = 0;

 protected:
  ~IQXMeasurePageParam() = default;
};

}  // namespace vexa
