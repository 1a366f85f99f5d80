// References such as &amp; &eacute; and &#8364;, read and written.
#pragma once

#include <array>
#include <string>
#include <string_view>

namespace vexa {

// Blanks and control characters part the words of a tag.
constexpr bool IsXMLBlank(char c) {
  return static_cast<unsigned char>(c) <= ' ';
}

// Whether the text goes on with more of the same line at its ends. If it does, a line break there parts two
// words; otherwise it only lays the file out.
struct TextNeighbours {
  bool before = false;
  bool behind = false;
};

// Replaces the references in a text and drops its control characters. Line breaks and tabs between two words
// leave one blank. In a UTF-8 document characters from 128 up become UTF-8, else the byte of the system code
// page; "?" stands for unknown names and for characters that the page lacks. Answers whether UTF-8 was
// written.
bool DecodeEntities(std::string_view text, bool utf8, std::string& out, TextNeighbours neighbours = {});

// For each byte the name of its reference: nullptr leaves the byte as it is, an empty name drops it.
using EscapeTable = std::array<const char*, 256>;
extern const EscapeTable kEntityNameMap;     // every byte that has a name
extern const EscapeTable kUtf8EntityNames;   // the same without the bytes that UTF-8 is made of
extern const EscapeTable kXmlEscapes;        // what XML needs: < > & " and line breaks
extern const EscapeTable kHtmlEscapes;       // the same without the double quote
extern const EscapeTable kAttributeEscapes;  // as kXmlEscapes, for values between double quotes
extern const EscapeTable kMarkupEscapes;     // < > &: turns markup into text

void AppendEscaped(std::string& out, std::string_view text, const EscapeTable& escapes);

}  // namespace vexa
