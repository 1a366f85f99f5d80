// The root of the document. It owns the document-level objects and writes them, then itself, at the end.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "pdf/objects/object.h"

namespace vexa {

class TQXPDFCatalog : public TQXCustomPDFType {
 public:
  explicit TQXPDFCatalog(TQXPDFFile* owner);
  ~TQXPDFCatalog() override;

  void WriteIt() override;
  // For the form-capable catalog: entries of its own while the dictionary is open, and its form object.
  virtual void WriteExtra() {}
  virtual TQXCustomPDFType* AcroForm() { return nullptr; }

  void AddPage(std::unique_ptr<TQXPDFPage> page);
  TQXPDFPage* GetPage(int32_t index) const;
  TQXPDFDocMDP* DocMDP() const;  // the signature of the current update section, nullptr outside one
  void BuildXMPMetadata();

  std::unique_ptr<TQXPDFPages> FPages;
  std::unique_ptr<TQXPDFOutline> FOutline;
  std::unique_ptr<TQXPDFNames> FPDFNames;
  std::unique_ptr<TQXPDFNamedDest> FPDFNamedDest;
  std::unique_ptr<TQXPDFStructTreeRoot> FStructTreeRoot;
  std::unique_ptr<TQXXMPString> FXMPInfo;
  std::unique_ptr<TQXPDFOutputIntents> FOutputIntents;
  std::unique_ptr<TQXPDFNamedDest> FEmbeddedFiles;
  std::vector<std::unique_ptr<TVEXAEmbeddedFiles>> FAttachedFiles;
  std::vector<std::unique_ptr<TQXPDFDocMDP>> FDocMDP;
  std::string FLayers;  // of pages taken over from a file: which ones are shown
  bool FCContentsWritten = false;

 protected:
  virtual void WriteOpenAction();
  std::string ZoomAction() const;  // its entries; empty when the reader chooses the zoom

 private:
  void WriteOwnedObjects();
  void WriteAttachedFiles();
  void WriteLanguage();
};

}  // namespace vexa
