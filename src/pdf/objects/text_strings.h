// How numbers, names, dates and texts are written in PDF syntax. The enciphering of a string is its object's
// matter.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/runtime/dates.h"

namespace vexa {

// What follows the backslash for a byte that has a short escape, 0 for the others.
char EscapeLetter(char c);
void AppendOctalEscape(std::string& out, char c);
// Escapes for the inside of a literal string. Bytes outside 32 to 127 become octal.
std::string CleanString(std::string_view text);
std::string CleanString(std::u16string_view text);  // in the system code page
// The bytes of UTF-16 text, as they are stored: brackets, backslashes and line ends alone are escaped, since
// a reader turns every bare line end into a line feed.
std::string CleanStringW(std::string_view utf16Bytes);
std::string CleanPChar(std::string_view text, bool isUnicode);

std::string PDFFloatToStr(double value);   // "0", "1", whole numbers as such, else three decimals
std::string PDFFloatFixed3(double value);  // always three decimals
int HexDigitOf(char c);                    // its value; -1 for any other character
void AppendHex(std::string& out, std::string_view bytes);  // 00ab
std::string BinToHexString(std::string_view bytes);        // <00ab>
std::string PDFDateString(DateTime date);                  // D:20261226101500
std::string PDFDateStringUtc(DateTime localDate);          // the same moment in UTC, with its Z
std::string UTF16BEBytes(std::u16string_view text);        // high bytes first, no mark
std::string UTF16BEString(std::u16string_view text);       // with the mark FE FF; empty for an empty text
std::string MakeNamePDFConform(std::u16string_view name);  // for names of fonts, forms and structure types
std::string NameWithHexEscapes(std::string_view text);     // "#" and two digits for blanks and delimiters

int32_t CharsetToCodePage(int32_t charset);  // 1252 for all without a page of their own

}  // namespace vexa
