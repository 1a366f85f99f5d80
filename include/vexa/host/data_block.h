// One text block of a document: the body, a header, a footer, a footnote.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXAttrInterface;
struct IQXParInterface;

struct IQXDataBlock : IDispatch {
  static constexpr Guid kId{0x9F, 0x3A, 0xB0, 0xED, 0x39, 0x43, 0x45, 0xBA,
                            0x84, 0x0C, 0x5B, 0xBF, 0xB2, 0x06, 0xAE, 0x93};

  enum Kind : int32_t { kBody, kHeader, kFooter, kFootnote, kTextBox = 6 };

  virtual Status Clear() = 0;  // leaves no paragraph
  virtual Status Get_ReadOnly(WordBool* value) = 0;
  virtual Status Set_ReadOnly(WordBool value) = 0;
  virtual Status Get_Kind(int32_t* value) = 0;   // a Kind
  virtual Status Set_Kind(int32_t value) = 0;    // a new body deletes the old one
  virtual Status Get_Range(int32_t* value) = 0;  // the IQXTextCursor::PageRange of a header or footer
  virtual Status Set_Range(int32_t value) = 0;
  virtual Status Get_Name(char16_t** value) = 0;
  virtual Status Set_Name(WideArgument value) = 0;
  virtual Status Get_SectionID(int32_t* value) = 0;
  virtual Status Set_SectionID(int32_t value) = 0;
  virtual Status Get_WorkOnText(WordBool* value) = 0;  // the cursor is in this block
  virtual Status Set_WorkOnText(WordBool value) = 0;   // false does nothing
  // In any format that is known by its content.
  virtual Status Set_Text(WideArgument value) = 0;
  virtual Status Delete() = 0;  // the interface ends with its block
  virtual Status AppendParagraph(IQXParInterface** paragraph) = 0;
  virtual Status Get_IsEmpty(WordBool* value) = 0;
  virtual Status Get_ID(int32_t* value) = 0;
  virtual Status Get_CurrPar(IQXParInterface** paragraph) = 0;
  virtual Status Get_CurrParAttr(IQXAttrInterface** attributes) = 0;
  virtual Status GetParPtrFirst(int64_t* handle) = 0;  // 0 for an empty block
  virtual Status GetParPtrLast(int64_t* handle) = 0;
  virtual Status SelectFirstPar(WordBool* found) = 0;  // makes it the current paragraph

 protected:
  ~IQXDataBlock() = default;
};

}  // namespace vexa
