// The style sheets that a document names or carries.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vexa {

enum TQXXMLStyleSheetMode {
  qxcssSaveAsLink,   // write a reference
  qxcssEmbedInHTML,  // write the text inside the document
  qxcssIgnore,       // do not write
};

// Texts are bytes of the document.
struct TQXXMLStyleSheet {
  std::string URL = {};
  std::string Sheet = {};  // the style text itself
  TQXXMLStyleSheetMode Mode = qxcssSaveAsLink;
  std::string Media = {};

  std::string DisplayName() const;
  void SaveToFile(std::u16string_view fileName);  // the file becomes the URL
};

using TQXXMLStyleSheetCollection = std::vector<TQXXMLStyleSheet>;
TQXXMLStyleSheet& AppendFromFile(TQXXMLStyleSheetCollection& sheets, std::u16string_view fileName);

}  // namespace vexa
