// Character attributes: of the caret, the selection, the text typed next, a paragraph or a style.
//
// A getter tells whether the value is defined, and gives 0 or no text when it is not. A negative number, a
// size of 0, an empty name and the colour 0x1FFFFFFF undefine a value. Colours are 0x00BBGGRR; a "Nr" is an
// index into the document's colours. Styles are bits: bold 1, italic 2, underline 4, strike-out 8,
// superscript 16, subscript 32, hidden 64, and so on; ToggleStyle takes the number of a bit.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXAttrInterface : IDispatch {
  static constexpr Guid kId{0x66, 0xE3, 0x31, 0xC2, 0x1F, 0x7A, 0x43, 0x62,
                            0xA7, 0x0B, 0x0E, 0xF8, 0xF5, 0x03, 0x8F, 0xA6};

  virtual Status ColorToNr(const char16_t* colorName, int32_t* nr) = 0;
  virtual Status NrToColor(int32_t nr, char16_t** colorName) = 0;
  virtual Status GetStyles(uint16_t* styles, WordBool* defined) = 0;
  virtual Status SetStyles(uint16_t styles) = 0;
  virtual Status IncludeStyles(uint16_t styles) = 0;
  virtual Status ExcludeStyles(uint16_t styles) = 0;
  virtual Status SetFontface(const char16_t* fontName) = 0;
  virtual Status GetFontface(char16_t** fontName, WordBool* defined) = 0;
  virtual Status GetFontCharset(int32_t* charSet, WordBool* defined) = 0;
  virtual Status SetFontCharSet(int32_t charSet) = 0;
  virtual Status GetCharWidth(int32_t* width, WordBool* defined) = 0;
  virtual Status SetCharWidth(int32_t width) = 0;
  virtual Status SetFontSize(float points) = 0;
  virtual Status GetFontSize(float* points, WordBool* defined) = 0;
  virtual Status SetColorNr(int32_t nr) = 0;
  virtual Status SetColor(uint32_t color) = 0;
  virtual Status GetColorNr(int32_t* nr, WordBool* defined) = 0;
  virtual Status GetColor(uint32_t* color, WordBool* defined) = 0;
  virtual Status SetBGColorNr(int32_t nr) = 0;
  virtual Status SetBGColor(uint32_t color) = 0;
  virtual Status GetBGColorNr(int32_t* nr, WordBool* defined) = 0;
  virtual Status GetBGColor(uint32_t* color, WordBool* defined) = 0;
  virtual Status GetTextLanguage(int32_t* language, WordBool* defined) = 0;
  virtual Status SetTextLanguage(int32_t language) = 0;
  virtual Status GetUnderlineMode(int32_t* mode, WordBool* defined) = 0;
  virtual Status SetUnderlineMode(int32_t mode) = 0;
  virtual Status SetUnderlineColorNr(int32_t nr) = 0;
  virtual Status SetUnderlineColor(uint32_t color) = 0;
  virtual Status GetUnderlineColorNr(int32_t* nr, WordBool* defined) = 0;
  virtual Status GetUnderlineColor(uint32_t* color, WordBool* defined) = 0;
  virtual Status GetCharStyleSheetName(char16_t** name, WordBool* defined) = 0;
  virtual Status SetCharStyleSheetName(const char16_t* name) = 0;
  virtual Status GetQXCSS(char16_t** text) = 0;
  virtual Status SetQXCSS(const char16_t* text) = 0;
  virtual Status AttrSet(int32_t code, int32_t value) = 0;
  virtual Status AttrGet(int32_t code, int32_t* value, WordBool* defined) = 0;
  virtual Status Clear() = 0;
  virtual Status BeginUpdate() = 0;
  virtual Status EndUpdate(WordBool* changed) = 0;
  virtual Status AttrDel(int32_t code) = 0;
  virtual Status Get_CharAttrIndex(int32_t* index) = 0;
  virtual Status Set_CharAttrIndex(int32_t index) = 0;
  virtual Status ToggleStyle(int32_t style) = 0;

 protected:
  ~IQXAttrInterface() = default;
};

}  // namespace vexa
