// A style of numbers or bullets, or one level of an outline. It lives as long as that style.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXNumberStyle : IDispatch {
  static constexpr Guid kId{0x31, 0xC6, 0x41, 0xB0, 0x06, 0x95, 0x47, 0x37,
                            0xB9, 0xFC, 0x96, 0xC8, 0xDC, 0x53, 0xA0, 0xCD};

  enum Mode : int32_t {
    kNone,
    kBullet,  // shows its text (Set_TextB), and nothing without one
    kCircle,
    kArabic,            // 1
    kUpperRoman,        // I
    kLowerRoman,        // i
    kUpperLetter,       // A
    kLowerLetter,       // a
    kOrdinal,           // 1st
    kNumberAsWord,      // One; only other programs show it, after saving
    kOrdinalAsWord,     // First; likewise
    kCharacter,         // 12 means the same
    kLeadingZero = 13,  // 01
  };

  virtual Status Get_TextA(char16_t** value) = 0;  // after the number
  virtual Status Set_TextA(WideArgument value) = 0;
  virtual Status Get_TextB(char16_t** value) = 0;  // before it
  virtual Status Set_TextB(WideArgument value) = 0;
  // A Mode. Other values are ignored.
  virtual Status Get_Mode(int32_t* value) = 0;
  virtual Status Set_Mode(int32_t value) = 0;
  virtual Status Get_Font(char16_t** value) = 0;
  virtual Status Set_Font(WideArgument value) = 0;
  virtual Status Get_Color(int32_t* value) = 0;  // 0x00BBGGRR; setting 0 means none, read as 0x1FFFFFFF
  virtual Status Set_Color(int32_t value) = 0;
  virtual Status Get_Size(float* value) = 0;  // points; 0 for none
  virtual Status Set_Size(float value) = 0;
  virtual Status Get_Level(int32_t* value) = 0;
  virtual Status Get_ID(int32_t* value) = 0;
  virtual Status ASet(int32_t code, int32_t value) = 0;
  virtual Status AGet(int32_t code, int32_t* value, WordBool* found) = 0;
  virtual Status ADel(int32_t code) = 0;
  virtual Status DeleteStyle() = 0;                // ends this object too
  virtual Status Get_QXCSS(char16_t** value) = 0;  // all attributes as text
  virtual Status Set_QXCSS(WideArgument value) = 0;
  virtual Status SelectStyle() = 0;
  // Command 1 locks the style: bit 0 against clearing, bit 1 against loading; with bit 2 it is always saved.
  virtual Status Command(int32_t command, int32_t parameter) = 0;
  virtual Status Get_Group(int32_t* value) = 0;
  virtual Status Get_LegalNumbering(WordBool* value) = 0;  // the numbers of the levels above come first
  virtual Status Set_LegalNumbering(WordBool value) = 0;
  virtual Status Get_Indent(int32_t* value) = 0;  // twips
  virtual Status Set_Indent(int32_t value) = 0;

 protected:
  ~IQXNumberStyle() = default;
};

}  // namespace vexa
