// The resource dictionary that all pages share.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf/crypto/digests.h"
#include "pdf/objects/colour_space.h"
#include "pdf/objects/pattern.h"

namespace vexa {

template <class T>
struct TQXNamedObject {
  std::u16string name;
  std::unique_ptr<T> object;
};

// What a resource dictionary needs of the document's fonts.
class FontResources {
 public:
  virtual void WriteFonts() = 0;
  virtual std::string FontEntries() = 0;  // "/F1 5 0 R" for each; empty without fonts

 protected:
  ~FontResources() = default;
};

class TQXPDFResource : public TQXCustomPDFType {
 public:
  TQXPDFResource(TQXPDFFile* owner, FontResources& fonts) : TQXCustomPDFType(owner), fonts(fonts) {}
  void WriteIt() override;
  // An archive lets no form hold itself, so each has resources of its own: what is placed until it ends.
  TQXCustomPDFType& BeginFormResources();
  void EndFormResources();
  void PlaceXObject(int32_t number);

  int32_t AddXObject(std::u16string_view name, std::unique_ptr<TQXPDFStream> object);  // its number from 1
  TQXPDFStream* XObject(int32_t number) const;  // nullptr outside 1 to the count
  TQXPDFStream* FindColorSpace(std::u16string_view name) const;
  TQXPDFStream* FindPattern(std::u16string_view name) const;
  void AddPattern(std::u16string_view name, std::unique_ptr<TQXPDFPatternStream> pattern);

  std::vector<TQXNamedObject<TQXPDFColorSpaceStream>> FColorSpace;
  std::vector<TQXNamedObject<TQXPDFStream>> FXObject;        // images and forms
  std::unordered_map<std::u16string, int32_t> FFormNumbers;  // by name in upper case
  std::vector<TQXNamedObject<TQXPDFPatternStream>> FPattern;
  std::unordered_map<std::u16string, TQXPDFPatternStream*> FPatternsByName;  // in upper case
  bool FInverts = false;                                                     // some page turns colours round
  std::map<TSHA256Digest, int32_t> FPictures;  // by what went into them, so that each is in the file once
  std::map<std::string, int32_t> FBlankPages;  // the numbers of their contents, by these
  // How many of the three lists above are known to be written: every page end looks for new ones.
  size_t FDoneXObjects = 0, FDoneColorSpaces = 0, FDonePatterns = 0;

 private:
  struct FormResources {
    std::unique_ptr<TQXCustomPDFType> object;
    std::set<int32_t> placed;  // numbers of images and forms
  };
  std::vector<FormResources> formResources;
  std::vector<size_t> openForms;  // places in formResources, outermost first
  void WriteDictionary(TQXCustomPDFType& object, const std::vector<int32_t>& pictures);

  FontResources& fonts;
};

}  // namespace vexa
