// The interactive form of a document, and the catalog that names it.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf/forms/form_device.h"
#include "pdf/objects/catalog.h"

namespace vexa {

class TVEXAAcroForm : public TQXCustomPDFType {
 public:
  explicit TVEXAAcroForm(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  std::string AsString() override { return {}; }
  void WriteIt() override;
  bool NotEmpty() const;  // something belongs to this update of the file or an earlier one

  std::vector<TQXPDFLink*> FFields;

  // A text field may have several places, which show one value.
  struct TextField {
    size_t listedAt = 0;  // in FFields
    std::u16string value, hint;
    std::string asPlace;          // what becomes of its widget once there are others
    TQXPDFLink* field = nullptr;  // then the field stands apart from its places
  };
  std::unordered_map<std::u16string, TextField> FTextFields;
  bool FToldOfEqualNames = false;

  std::u16string OwnNameOfCheckBox(const std::u16string& name);  // with a number behind it if another has it
  std::unordered_map<std::u16string, int> FCheckBoxes;           // by name, how many wanted it
  std::unordered_map<int32_t, std::u16string> FOwnNames;         // by the number that the last ones had

 private:
  void WriteFieldResource();
};

class TQXPDFCatalogEx : public TQXPDFCatalog {
 public:
  using TQXPDFCatalog::TQXPDFCatalog;
  void WriteExtra() override;
  TQXCustomPDFType* AcroForm() override {
    return FAcroForm && FAcroForm->NotEmpty() ? FAcroForm.get() : nullptr;
  }

  std::unique_ptr<TVEXAAcroForm> FAcroForm;
  std::vector<TQXPDFAction*> FOpenActions;

 private:
  void WriteOpenAction() override;
};

// The form of the open document, made for its first field.
TVEXAAcroForm& FormOf(TQXPDFDeviceEX& device);

}  // namespace vexa
