#include "formats/xml/xml_tree.h"
#include "fuzz/target.h"

FUZZ_TARGET(xml, std::string_view bytes) {
  vexa::TQXCustomXMLTree tree;
  tree.LoadFromString(bytes);
  tree.AsString();
}
