// Makes the PDFs of an environment from the editors of its converter, as a host calls it.
#pragma once

#include <string>

#include "vexa/host/pdf_creator.h"
#include "wordproc/core/interfaces/component.h"

namespace vexa {

class TQXPDFDeviceEX;
class TVEXARtfEngine;

namespace converter {

class TQXPdfCreator final : public QXDispatch<IQXPdfCreator> {
 public:
  explicit TQXPdfCreator(TVEXARtfEngine& engine) : engine_(engine) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXPdfCreator"};

  // Into the environment's open PDF, whoever has opened it, or else into one of its own.
  bool PrintEditor(bool second);

  Status Get_UserWP(char16_t** value) override;
  Status Set_UserWP(WideArgument value) override;
  Status Get_OwnerPW(char16_t** value) override;
  Status Set_OwnerPW(WideArgument value) override;
  Status Get_Security(int32_t* value) override;
  Status Set_Security(int32_t value) override;
  Status Get_Protection(int32_t* value) override;
  Status Set_Protection(int32_t value) override;
  Status Get_FontMode(int32_t* value) override;
  Status Set_FontMode(int32_t value) override;
  Status Get_Compression(int32_t* value) override;
  Status Set_Compression(int32_t value) override;
  Status Get_PDFFile(char16_t** value) override;
  Status Set_PDFFile(WideArgument value) override;
  Status Print(WordBool* done) override;
  Status PrintSecond(WordBool* done) override;
  Status BeginDoc(WordBool* done) override;
  Status EndDoc() override;
  Status SetProp(int32_t id, WideArgument value) override;
  Status SetProperty(WideArgument name, WideArgument value) override;
  Status GetProperty(WideArgument name, char16_t** value) override;
  Status Get_CIDFontMode(int32_t* value) override;
  Status Set_CIDFontMode(int32_t value) override;
  Status Get_PDFAMode(int32_t* value) override;
  Status Set_PDFAMode(int32_t value) override;
  Status PreparePDFAttachment(WideArgument name, int32_t index, int32_t reserved, int32_t* result) override;
  Status Export(WordBool* done) override;

 private:
  TQXPDFDeviceEX& Device() const;
  bool Open();
  bool Close();  // false when the PDF could not be written
  int PrintAttachment(std::u16string name, bool second);

  TVEXARtfEngine& engine_;
  std::u16string lastError_, fileName_;
  int inBeginDoc_ = 0;
};

}  // namespace converter

}  // namespace vexa
