// The page of a document or of one of its sections, in twips.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXPageSize : IDispatch {
  static constexpr Guid kId{0x86, 0x76, 0x43, 0x3A, 0x0F, 0x94, 0x40, 0x64,
                            0xA8, 0x46, 0x26, 0xCC, 0x6B, 0xA1, 0x5A, 0xFF};

  // A size below 1 or a negative margin keeps the present value.
  virtual Status SetPageWH(int32_t width, int32_t height, int32_t left, int32_t right, int32_t top,
                           int32_t bottom, WordBool* changed) = 0;
  virtual Status Get_PageWidth(int32_t* value) = 0;
  virtual Status Set_PageWidth(int32_t value) = 0;
  virtual Status Get_PageHeight(int32_t* value) = 0;
  virtual Status Set_PageHeight(int32_t value) = 0;
  virtual Status Get_LeftMargin(int32_t* value) = 0;
  virtual Status Set_LeftMargin(int32_t value) = 0;
  virtual Status Get_RightMargin(int32_t* value) = 0;
  virtual Status Set_RightMargin(int32_t value) = 0;
  virtual Status Get_TopMargin(int32_t* value) = 0;
  virtual Status Set_TopMargin(int32_t value) = 0;
  virtual Status Get_BottomMargin(int32_t* value) = 0;
  virtual Status Set_BottomMargin(int32_t value) = 0;
  virtual Status Get_MarginHeader(int32_t* value) = 0;
  virtual Status Set_MarginHeader(int32_t value) = 0;
  virtual Status Get_MarginFooter(int32_t* value) = 0;
  virtual Status Set_MarginFooter(int32_t value) = 0;
  // A change turns the page: width and height change places. So give a wide page either its size or this.
  virtual Status Get_Landscape(WordBool* value) = 0;
  virtual Status Set_Landscape(WordBool value) = 0;
  virtual Status Get_MarginMirror(WordBool* value) = 0;
  virtual Status Set_MarginMirror(WordBool value) = 0;
  // 0 the number of the section (read only), 1 the groups of values that it defines, 2 the style of page
  // numbers, 3 the page frame. Others read as -1.
  virtual Status SetProp(int32_t id, int32_t value) = 0;
  virtual Status GetProp(int32_t id, int32_t* value) = 0;
  // Store this page as the one that a cleared document gets, and go back to it. On a section they do nothing.
  virtual Status MakeDefault() = 0;
  virtual Status ReadDefault() = 0;

 protected:
  ~IQXPageSize() = default;
};

}  // namespace vexa
