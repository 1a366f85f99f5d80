// Makes a PDF of what the editors hold. Get it with VEXA_CMD_GET_PDF_CREATOR (convert.h). Settings count from
// the next document on; the numbers of the modes are those of vexa.h. Its title is VEXA_S_TITLE, which only
// VEXA_CMD_LOAD_FILE and VEXA_CMD_LOAD_MEMORY take from a document.
//
//   creator->Set_PDFFile(WideText(u"letter.pdf"));
//   creator->Print(&done);
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

// For Set_Protection; bits. The others count only with the first.
enum PdfProtection : int32_t {
  kPdfEncrypt = 1,
  kPdfAllowPrinting = 2,
  kPdfAllowChanging = 4,
  kPdfAllowCopying = 8,
  kPdfLowQualityPrintOnly = 16,
  kPdfAllowAssembly = 32,
  kPdfAllowFormFillIn = 64,
  kPdfAllowAccessibility = 128,
  kPdfPlainMetadata = 256,
};

// For SetProp. Lists of fonts are names between commas.
enum PdfCreatorProp : int32_t {
  kPdfClearError,
  kPdfClearInfo,
  kPdfClearExcludedFonts,
  kPdfExcludedFonts,
  kPdfClearType3Fonts,
  kPdfType3Fonts,
  kPdfCopyrightNotice,
  kPdfCopyrightUrl,
  kPdfPublicDomain,  // "true"
  kPdfXmpExtension,
  kPdfXmpSchemaExtension,
};

struct IQXPdfCreator : IDispatch {
  static constexpr Guid kId{0x0C, 0x71, 0x31, 0x01, 0x41, 0x10, 0x58, 0x53,
                            0x73, 0x52, 0x0E, 0x6F, 0x77, 0x82, 0x61, 0x84};

  // The password that opens the PDF. Both need kPdfEncrypt.
  virtual Status Get_UserWP(char16_t** value) = 0;
  virtual Status Set_UserWP(WideArgument value) = 0;
  virtual Status Get_OwnerPW(char16_t** value) = 0;  // the one that lifts its restrictions
  virtual Status Set_OwnerPW(WideArgument value) = 0;
  virtual Status Get_Security(int32_t* value) = 0;  // keys: 0 of 40 bits, 1 of 128, 2 and 3 AES of 256
  virtual Status Set_Security(int32_t value) = 0;
  virtual Status Get_Protection(int32_t* value) = 0;  // see PdfProtection
  virtual Status Set_Protection(int32_t value) = 0;
  virtual Status Get_FontMode(int32_t* value) = 0;
  virtual Status Set_FontMode(int32_t value) = 0;
  // Bit 0 compresses streams. The bits above it are a JPEG quality for images; 0 for none.
  virtual Status Get_Compression(int32_t* value) = 0;
  virtual Status Set_Compression(int32_t value) = 0;
  virtual Status Get_PDFFile(char16_t** value) = 0;  // empty: the PDF is made in memory
  virtual Status Set_PDFFile(WideArgument value) = 0;
  // The first editor's pages: a PDF of their own, unless BeginDoc has opened one.
  virtual Status Print(WordBool* done) = 0;
  virtual Status PrintSecond(WordBool* done) = 0;
  virtual Status BeginDoc(WordBool* done) = 0;  // calls nest
  virtual Status EndDoc() = 0;                  // a failure is only logged; that of VEXA_EndDoc is answered
  virtual Status SetProp(int32_t id, WideArgument value) = 0;  // see PdfCreatorProp
  // "info" adds an entry name=value to the PDF's information, "exclude" a font that is not embedded.
  virtual Status SetProperty(WideArgument name, WideArgument value) = 0;
  // "error", "exclude"; else "<null>"
  virtual Status GetProperty(WideArgument name, char16_t** value) = 0;
  virtual Status Get_CIDFontMode(int32_t* value) = 0;
  virtual Status Set_CIDFontMode(int32_t value) = 0;
  virtual Status Get_PDFAMode(int32_t* value) = 0;
  virtual Status Set_PDFAMode(int32_t value) = 0;
  // Prints an editor, the second for an index above 1, into a new file, and adds that to the editor's list of
  // attachments. Answers 1, 0 when printing fails, and -1 after an error or while a document is open.
  virtual Status PreparePDFAttachment(WideArgument name, int32_t index, int32_t reserved,
                                      int32_t* result) = 0;
  virtual Status Export(WordBool* done) = 0;  // the same as Print

 protected:
  ~IQXPdfCreator() = default;
};

}  // namespace vexa
