// Objects of an input file on their way into the document, under their own numbers. Only what the pages need
// comes along.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pdf/fwd.h"
#include "pdf/input/input_pdf.h"
#include "pdf/input/named_places.h"

namespace vexa {

class InputCopy {
 public:
  explicit InputCopy(const InputPdf& file) : file(file), places(file) {}
  // Objects as the new document has them: links lead to the same places, and nothing happens by itself. The
  // number of an object that the file lacks belongs to another one there.
  std::string TextFor(std::string_view objectsOfFile) const;
  void Take(std::string_view text);  // everything that this piece of syntax leads to
  // For a form that has none: its words are in the fonts of its page.
  void GiveResources(std::string_view form, std::string_view ofPage);
  // For an annotation that has none.
  void GiveAppearance(int32_t annotation, std::string form);
  void Write(TQXPDFFile& output) const;
  bool NamesFonts() const;  // that readers must have, since the file does not hold them
  bool HasSoftMasks() const;
  bool HasForms() const;
  bool HidesByShownLayers() const;  // what is to be seen only while a layer is off, or by another rule

 private:
  void FindReferences(std::string_view text);
  const InputPdf& file;
  const NamedPlaces places;
  std::vector<bool> seen;
  std::vector<InputValue> waiting;
  std::vector<InputObject> objects;
  int64_t size = 0;
  std::unordered_map<int32_t, std::string_view> givenResources;  // by the number of the form
  std::unordered_map<int32_t, std::string> givenAppearances;     // by that of the annotation
};

}  // namespace vexa
