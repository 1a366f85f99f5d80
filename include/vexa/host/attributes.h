// Character attributes: of the caret, the selection, the text typed next, a paragraph or a style.
//
// A getter tells whether the value is defined, and gives 0 or no text when it is not. A negative number, a
// size of 0, an empty name and the colour 0x1FFFFFFF undefine a value. Colours are 0x00BBGGRR; a "Nr" is an
// index into the document's colours.
//
// What characters define for themselves wins over their paragraph's style. The attributes for typing start
// with a font and a size: Clear them, if the styles are to decide.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXAttrInterface : IDispatch {
  static constexpr Guid kId{0x66, 0xE3, 0x31, 0xC2, 0x1F, 0x7A, 0x43, 0x62,
                            0xA7, 0x0B, 0x0E, 0xF8, 0xF5, 0x03, 0x8F, 0xA6};

  enum Style : uint16_t {
    kBold = 0x1,
    kItalic = 0x2,
    kUnderline = 0x4,
    kStrikeOut = 0x8,
    kSuperscript = 0x10,
    kSubscript = 0x20,
    kHidden = 0x40,
    kUppercase = 0x80,
    kSmallCaps = 0x100,
    kLowercase = 0x200,
    kNoSpellCheck = 0x400,
    kDoubleStrikeOut = 0x800,
    kProtected = 0x2000,
  };

  // The usual attributes, for all methods that take a code. Lengths are twips. Fonts, colours and texts are
  // given by their index; see IQXParInterface::ConvertColorToIndex and its neighbours.
  enum Code : int32_t {
    // Of characters, as are all codes up to 16.
    kFont = 1,
    kFontSize = 3,  // in hundredths of a point
    kStylesDefined = 6,
    kStylesOn = 7,
    kTextColor = 8,
    kTextBackground = 9,
    kLetterSpacing = 10,
    // Of paragraphs and cells.
    kIndentLeft = 17,
    kIndentRight = 18,
    kIndentFirst = 19,
    kSpaceBefore = 20,
    kSpaceAfter = 21,
    kLineHeight = 22,    // in percent
    kSpaceBetween = 23,  // the least height of a line, or below 0 the exact one
    kPaddingLeft = 24,   // between the border and the text
    kPaddingRight = 25,
    kPaddingTop = 26,
    kPaddingBottom = 27,
    kAlignment = 29,      // an IQXParInterface::Alignment
    kVertAlignment = 30,  // an IQXParInterface::VertAlignment
    kBackground = 50,
    kShadingColor = 51,
    kShadingPercent = 52,
    kBorderWidth = 88,
    kBorderColor = 89,
    kBorders = 90,  // bits of IQXParInterface::Border
    kPadding = 91,  // on all sides
    kKeepTogether = 93,
    kKeepWithNext = 94,
    kOutlineLevel = 160,
    kCellWidthPercent = 175,  // in hundredths of a percent
    kCellWidth = 176,
    // Of tables and rows.
    kTableWidth = 104,
    kRowMinHeight = 107,
    kRowExactHeight = 109,
    kTableWidthPercent = 119,  // in hundredths of a percent
    kTableMarginLeft = 120,
    kTableMarginRight = 121,
  };

  // The index of a colour that is given as a text, such as "red" or "#FF0000", and the way back.
  virtual Status ColorToNr(WideArgument colorName, int32_t* nr) = 0;
  virtual Status NrToColor(int32_t nr, char16_t** colorName) = 0;
  // Bits of Style. SetStyles undefines all others; the next two leave them as they are.
  virtual Status GetStyles(uint16_t* styles, WordBool* defined) = 0;
  virtual Status SetStyles(uint16_t styles) = 0;
  virtual Status IncludeStyles(uint16_t styles) = 0;
  virtual Status ExcludeStyles(uint16_t styles) = 0;
  // The name of the font.
  virtual Status SetFontface(WideArgument fontName) = 0;
  virtual Status GetFontface(char16_t** fontName, WordBool* defined) = 0;
  // Its character set, as \fcharset has it in RTF.
  virtual Status GetFontCharset(int32_t* charSet, WordBool* defined) = 0;
  virtual Status SetFontCharSet(int32_t charSet) = 0;
  // A scaling of the letters, which is only stored.
  virtual Status GetCharWidth(int32_t* width, WordBool* defined) = 0;
  virtual Status SetCharWidth(int32_t width) = 0;
  // The size of the font.
  virtual Status SetFontSize(float points) = 0;
  virtual Status GetFontSize(float* points, WordBool* defined) = 0;
  // The colour of the text.
  virtual Status SetColorNr(int32_t nr) = 0;
  virtual Status SetColor(uint32_t color) = 0;
  virtual Status GetColorNr(int32_t* nr, WordBool* defined) = 0;
  virtual Status GetColor(uint32_t* color, WordBool* defined) = 0;
  // The colour behind it.
  virtual Status SetBGColorNr(int32_t nr) = 0;
  virtual Status SetBGColor(uint32_t color) = 0;
  virtual Status GetBGColorNr(int32_t* nr, WordBool* defined) = 0;
  virtual Status GetBGColor(uint32_t* color, WordBool* defined) = 0;
  // Its language, as \lang has it in RTF.
  virtual Status GetTextLanguage(int32_t* language, WordBool* defined) = 0;
  virtual Status SetTextLanguage(int32_t language) = 0;
  // The kind of line under it, such as 2 dotted, 3 dashed, 9 thick and 17 wavy.
  virtual Status GetUnderlineMode(int32_t* mode, WordBool* defined) = 0;
  virtual Status SetUnderlineMode(int32_t mode) = 0;
  // The colour of that line.
  virtual Status SetUnderlineColorNr(int32_t nr) = 0;
  virtual Status SetUnderlineColor(uint32_t color) = 0;
  virtual Status GetUnderlineColorNr(int32_t* nr, WordBool* defined) = 0;
  virtual Status GetUnderlineColor(uint32_t* color, WordBool* defined) = 0;
  // The character style, by its name.
  virtual Status GetCharStyleSheetName(char16_t** name, WordBool* defined) = 0;
  virtual Status SetCharStyleSheetName(WideArgument name) = 0;
  // All attributes as a text, such as "CharFont:'Arial';CharFontSize:1100;".
  virtual Status GetQXCSS(char16_t** text) = 0;
  virtual Status SetQXCSS(WideArgument text) = 0;
  // Sets and reads an attribute by its Code.
  virtual Status AttrSet(int32_t code, int32_t value) = 0;
  virtual Status AttrGet(int32_t code, int32_t* value, WordBool* defined) = 0;
  // Undefines all character attributes. Of a selection it only drops changes that wait for EndUpdate.
  virtual Status Clear() = 0;
  // The changes between these two count as one.
  virtual Status BeginUpdate() = 0;
  virtual Status EndUpdate(WordBool* changed) = 0;
  // Undefines the attribute of a Code.
  virtual Status AttrDel(int32_t code) = 0;
  // The number that stands for these attributes in the document, which methods such as InputString take.
  virtual Status Get_CharAttrIndex(int32_t* index) = 0;
  virtual Status Set_CharAttrIndex(int32_t index) = 0;
  // Switches a Style by the number of its bit: 0 bold, 1 italic, 2 underline and so on.
  virtual Status ToggleStyle(int32_t style) = 0;

 protected:
  ~IQXAttrInterface() = default;
};

}  // namespace vexa
