// Places of an input file that go by a name. The lists of names do not come along with pages that are taken
// over, so their links say the place itself.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "pdf/input/input_pdf.h"

namespace vexa {

class NamedPlaces {
 public:
  explicit NamedPlaces(const InputPdf& file);
  // PDF objects, with the places in place of their names. Names that nobody knows stay.
  std::string TextWithPlaces(std::string_view text) const;

 private:
  void ReadTree(const InputValue& root);
  std::string_view Find(const InputValue& name) const;

  const InputPdf& file;
  std::unordered_map<std::string, InputValue> names;  // of the tree, then those of old files
};

}  // namespace vexa
