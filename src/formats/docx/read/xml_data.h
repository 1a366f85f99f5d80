// XML data that a package carries for its content controls. They name their values by simple paths:
//
//   path     = { "/" name [ "[" position "]" ] } [ "/@" attribute | "/text()" ]
//
// Names are compared without their prefixes. Other paths lead to nothing.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "formats/docx/read/scanner.h"

namespace vexa::docx {

class XmlData {
 public:
  explicit XmlData(std::string_view utf8);
  XmlData(const XmlData&) = delete;

  // Empty for what is not there, and for elements that hold others.
  std::u16string ValueAt(std::string_view path) const;

 private:
  struct Element {
    int number = 0;
    TQXDOCXHTMLTag tag;
    std::u16string text;
  };

  void Add(TQXDOCXReadState& xml, const TQXDOCXHTMLTag& tag, int parent, int position);

  const std::string xml_;                              // the tags look into it
  std::unordered_map<std::string, Element> elements_;  // by parent, name and position
};

}  // namespace vexa::docx
