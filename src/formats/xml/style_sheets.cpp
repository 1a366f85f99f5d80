/*
 * Moves style text between files and the records of a document, and names the file as the URL in
 * the bytes of the system code page.
 */
#include "formats/xml/style_sheets.h"

#include "platform/files/stream.h"
#include "platform/text/code_pages.h"

namespace vexa {

std::string TQXXMLStyleSheet::DisplayName() const {
  return "xml-stylesheet type=\"text/css\" href=\"" + URL + "\"";
}

void TQXXMLStyleSheet::SaveToFile(std::u16string_view fileName) {
  TMemoryStream(Sheet).SaveToFile(fileName);
  URL = ToSystem(fileName);
}

TQXXMLStyleSheet& AppendFromFile(TQXXMLStyleSheetCollection& sheets, std::u16string_view fileName) {
  TMemoryStream file;
  file.LoadFromFile(fileName);
  sheets.push_back({.URL = ToSystem(fileName), .Sheet = std::string(file.Bytes())});
  // This reference is valid only until the vector grows or shrinks past it.
  return sheets.back();
}

}  // namespace vexa
