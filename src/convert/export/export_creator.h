// A host's PDF creator on top of the export component, for a link that has no converter behind it.
#pragma once

#include "convert/export/editor_export.h"
#include "host/link/host_link.h"
#include "vexa/host/pdf_creator.h"
#include "wordproc/core/interfaces/component.h"

namespace vexa {

// Gives a host the PDF creator interface for one export component and the two editors of a link.
// Settings are stored in the component, so changes made there directly show up in these getters. A
// host sets them and calls Print, or puts Print and PrintSecond between BeginDoc and EndDoc to get
// both texts into one file.
class ExportPdfCreator : public QXDispatch<IQXPdfCreator> {
 public:
  // It owns neither.
  ExportPdfCreator(TQXPDFExportCOM& pdfExport, TQXDLLEventObj& link) : export_(pdfExport), link_(link) {}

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
  // The next Print writes into this file again: name another one before it.
  Status PreparePDFAttachment(WideArgument name, int32_t index, int32_t reserved, int32_t* result) override;
  // Without a converter an export is a plain Print, so it takes the first editor.
  Status Export(WordBool* done) override { return Print(done); }

 private:
  // Answers false when printing throws a standard exception.
  bool PrintEditor(bool second);

  // Kept as plain references: the component and the link must outlive this object.
  TQXPDFExportCOM& export_;
  TQXDLLEventObj& link_;
  // Names the last number SetProp did not know; failed prints leave nothing here.
  std::u16string error_;
};

}  // namespace vexa
