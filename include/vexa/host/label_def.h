// The sheet of labels on which a document is printed, without its headers and footers. Lengths are inches or
// centimetres; values that make no sheet are ignored.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXLabelDef : IDispatch {
  static constexpr Guid kId{0xCA, 0x80, 0x0D, 0xC6, 0xD6, 0x13, 0x4E, 0x8D,
                            0xB7, 0x7C, 0xFF, 0xAF, 0x9F, 0x0B, 0xFE, 0x63};

  virtual Status Get_Active(WordBool* value) = 0;
  virtual Status Set_Active(WordBool value) = 0;
  virtual Status Get_StartNr(int32_t* value) = 0;  // how many labels of the first sheet stay empty
  virtual Status Set_StartNr(int32_t value) = 0;
  virtual Status Get_ColumnCount(int32_t* value) = 0;  // 1 to 255
  virtual Status Set_ColumnCount(int32_t value) = 0;
  virtual Status get_RowCount(int32_t* value) = 0;
  virtual Status Set_RowCount(int32_t value) = 0;
  virtual Status Get_UnitIsInch(WordBool* value) = 0;  // a change converts no length
  virtual Status Set_UnitIsInch(WordBool value) = 0;
  virtual Status Get_Left(float* value) = 0;
  virtual Status Set_Left(float value) = 0;
  virtual Status Get_Right(float* value) = 0;
  virtual Status Set_Right(float value) = 0;
  virtual Status Get_Top(float* value) = 0;
  virtual Status Set_Top(float value) = 0;
  virtual Status Get_Bottom(float* value) = 0;
  virtual Status Set_Bottom(float value) = 0;
  virtual Status Get_Horizontal(float* value) = 0;  // the gap between columns
  virtual Status Set_Horizontal(float value) = 0;
  virtual Status Get_Vertical(float* value) = 0;
  virtual Status Set_Vertical(float value) = 0;
  virtual Status Get_AsText(char16_t** value) = 0;  // name and geometry, for storing
  virtual Status Set_AsText(WideArgument value) = 0;
  virtual Status Get_Name(char16_t** value) = 0;
  virtual Status Set_Name(WideArgument value) = 0;
  virtual Status Get_SheetWidth(float* value) = 0;
  virtual Status Set_SheetWidth(float value) = 0;
  virtual Status Get_SheetHeight(float* value) = 0;
  virtual Status Set_SheetHeight(float value) = 0;
  virtual Status Get_Padding(float* value) = 0;
  virtual Status Set_Padding(float value) = 0;
  virtual Status Get_LabelWidth(float* value) = 0;  // setting it chooses the columns and their gap
  virtual Status Set_LabelWidth(float value) = 0;
  virtual Status Get_LabelHeight(float* value) = 0;
  virtual Status Set_LabelHeight(float value) = 0;
  virtual Status Get_Caption(char16_t** value) = 0;
  virtual Status Set_Caption(WideArgument value) = 0;

 protected:
  ~IQXLabelDef() = default;
};

}  // namespace vexa
