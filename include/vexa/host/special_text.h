// How all text of one special kind looks: links, footnote marks, merge fields and so on. An editor has one
// such object, which stands for the kind that was asked for last. Colours are 0x00BBGGRR, and -1 for none.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXCharacterAttr : IDispatch {
  static constexpr Guid kId{0xE7, 0xBF, 0xFC, 0x6F, 0xE0, 0xE1, 0x4D, 0x26,
                            0xAA, 0x80, 0x93, 0xF1, 0x49, 0x3B, 0x16, 0xFE};

  enum Kind : int32_t {
    kHiddenText,
    kFootnote,
    kInsertPoint,  // the marks round a merge field
    kHyperlink,
    kSpanStyle,
    kAutomaticText,  // the text of merge fields
    kProtectedText,
    kBookmark,
    kInsertedText,
    kDeletedText,
    kHighlight,
    kField
  };
  enum Switch : uint8_t { kAsTheText, kOn, kOff };
  enum Effect : int32_t { kNoEffect, kPopup, kOutline, kRecolor };
  enum CodeText : int32_t { kSingleObject, kOpeningObject, kClosingObject };

  // Whether text of this kind is hidden.
  virtual Status Get_Hidden(WordBool* value) = 0;
  virtual Status Set_Hidden(WordBool value) = 0;
  // Those of one byte are each a Switch.
  virtual Status Get_Bold(uint8_t* value) = 0;
  virtual Status Set_Bold(uint8_t value) = 0;
  virtual Status Get_Italic(uint8_t* value) = 0;
  virtual Status Set_Italic(uint8_t value) = 0;
  virtual Status Get_Underline(uint8_t* value) = 0;
  virtual Status Set_Underline(uint8_t value) = 0;
  virtual Status Get_DoubleUnderline(WordBool* value) = 0;
  virtual Status Set_DoubleUnderline(WordBool value) = 0;  // also underlines
  virtual Status Get_StrikeOut(uint8_t* value) = 0;
  virtual Status Set_StrikeOut(uint8_t value) = 0;
  virtual Status Get_SuperScript(uint8_t* value) = 0;
  virtual Status Set_SuperScript(uint8_t value) = 0;
  virtual Status Get_SubScript(uint8_t* value) = 0;
  virtual Status Set_SubScript(uint8_t value) = 0;
  // Of the marker texts; reads 0x1FFFFFFF for none.
  virtual Status Get_CodeTextColor(int32_t* value) = 0;
  virtual Status Set_CodeTextColor(int32_t value) = 0;
  virtual Status Get_TextColor(int32_t* value) = 0;
  virtual Status Set_TextColor(int32_t value) = 0;
  virtual Status Get_UnderlineColor(int32_t* value) = 0;
  virtual Status Set_UnderlineColor(int32_t value) = 0;
  virtual Status Get_BackgroundColor(int32_t* value) = 0;
  virtual Status Set_BackgroundColor(int32_t value) = 0;
  // Of the text under the mouse.
  virtual Status Get_HotTextColor(int32_t* value) = 0;
  virtual Status Set_HotTextColor(int32_t value) = 0;
  // An Effect under the mouse.
  virtual Status Get_HotEffect(int32_t* value) = 0;
  virtual Status Set_HotEffect(int32_t value) = 0;
  // The marker text for a CodeText.
  virtual Status SetCodeText(int32_t which, WideArgument text) = 0;

 protected:
  ~IQXCharacterAttr() = default;
};

}  // namespace vexa
