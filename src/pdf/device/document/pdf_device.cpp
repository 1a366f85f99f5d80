// The life of a document, from the first byte of its file to the last.
#include "pdf/device/pdf_device.h"

#include <utility>

#include "pdf/objects/encryption.h"
#include "pdf/objects/outline.h"
#include "pdf/objects/page.h"
#include "pdf/objects/signature.h"
#include "pdf/objects/structure_tree.h"
#include "platform/files/debug_output.h"
#include "platform/files/files.h"
#include "platform/files/new_files.h"
#include "platform/files/random.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"

namespace vexa {

TQXPDFDevice::TQXPDFDevice() {
  Info.Creator = u"Vexa";
}

TQXPDFDevice::~TQXPDFDevice() = default;

void TQXPDFDevice::InitDC() {
  TQXGenericPSDevice::InitDC();
  FNextPicture.key.clear();
}

bool TQXPDFDevice::BeginDoc(int32_t PageWidth, int32_t PageHeight, int32_t Resolution, int32_t /*Rotate*/) {
  if (FStreamIsOpen) EndDoc();
  FStartDate = Now();
  FAbortTask = FEMFErrorDuringCreation = false;
  FAnnotID = FBDCNesting = DevOutLevel = OutlineCharset = 0;
  iOverRideCharset = 0;
  FieldNo = 1;
  FWordByWord = PrintWordByWord || FDeviceModesEx.Has(qxPrintTextWordByWord);
  FIgnoreNextLink = false;
  FNextPicture = {};
  FAddFileAttachmentName.clear();
  FImageClones.clear();
  FLetterForms.clear();
  FMissingLetters.clear();
  FRepeated.clear();
  FThumbnailParts.reset();
  FOpenRepeated.clear();
  FInputPDFList.clear();
  FToAppendList.clear();
  FPDFAllOutlineNodes.clear();

  if (ReadPDFMode == 0 && PasswordWouldLoseLetters(*this)) {
    Error(qxeText, u"A password has letters outside the system code page, which only AES encryption takes");
    return false;
  }
  if (!OpenOutput()) return false;
  FStreamIsOpen = true;
  FPageIsOpen = false;
  if (Resolution <= 0) Resolution = 72;
  PageXResolution = PageYResolution = Resolution;
  InitialPageSize72 = {static_cast<float>(MulDiv(PageWidth, 72, Resolution)),
                       static_cast<float>(MulDiv(PageHeight, 72, Resolution))};
  CurrentPageSize72 = InitialPageSize72;
  FIncUpd = 0;

  try {
    FFileIdBuf = CreateGuid();
    InitDC();
    FXRef.assign(1, {{.state = XRefEntry::Free}});
    FCatalog = FQXPDFCatalogClass ? FQXPDFCatalogClass(*this) : std::make_unique<TQXPDFCatalog>(this);
    Fonts = std::make_unique<DocumentFonts>(this);
    Resource = std::make_unique<TQXPDFResource>(this, *Fonts);
    if (FPDFAMode != vexaaOff) {
      FCatalog->FOutputIntents = std::make_unique<TQXPDFOutputIntents>(this);
      FCatalog->FOutputIntents->FNoStartEndCodes = true;
      PSAddColorSpace(u"C1", 1, {}, 3, {});
    }
    // Without its old pages the document must not take the place of the input file.
    if (!ReadInputFile() && !FOutputFile.empty() && SameFile(InputFile, FOutputFile)) {
      CloseDocument(false);
      return false;
    }
    if (ReadPDFMode == 0) WriteFileStartCodes();
  } catch (...) {
    CloseDocument(false);
    if (FOutputFailed) return false;  // reported already
    throw;
  }
  return true;
}

// The stream that the host gave, else a file of the wanted name, else memory.
bool TQXPDFDevice::OpenOutput() {
  if (FOwnOutStream) SetOutStream(nullptr);
  FOutputFile.clear();
  if (!FOutStream) {
    if (Filename.empty() || ReadPDFMode != 0) {
      FOwnOutStream = std::make_unique<TMemoryStream>();
    } else {
      try {
        FOwnOutStream = std::make_unique<DraftFile>(Filename);
        FOutputFile = Filename;
      } catch (const StreamError&) {
        if (!std::exchange(FTestFile, false)) Error(qxeCannotOpenFile, Filename);
        return false;
      }
    }
    FOutStream = FOwnOutStream.get();
  }
  StartOutput();
  return true;
}

// False when there is one that cannot be read.
bool TQXPDFDevice::ReadInputFile() {
  FInputFilePageCount = 0;
  FInputFailed = false;
  if (InputFile.empty()) return true;
  if (InputFileMode < kInputPagesFirst || InputFileMode > kInputOnlyRead) {
    DebugOutput(u"The input file is left out, since no mode says what becomes of its pages");
    return true;
  }
  // A file that grows with each document begins with none.
  if (!FOutputFile.empty() && !FileExists(InputFile) && SameFile(InputFile, FOutputFile)) return true;
  try {
    ReadPDFFile(InputFile);
    if (FOnDLLMessage) FOnDLLMessage(FDLLNumber, kMessageInputRead, InputFile.c_str(), FInputFilePageCount);
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::exception& problem) {
    if (FOutputFailed) throw;
    Error(qxeImportFile, InputFile + u". " + FromUtf8(ReasonOf(problem)));
    FInputFailed = true;
    FInputFilePageCount = 0;
  }
  if (QXGlobalEvent) QXGlobalEvent(ParentPtr, kEngineBegan, FInputFilePageCount, nullptr);
  return !FInputFailed;
}

void TQXPDFDevice::EndDoc() {
  if (!FStreamIsOpen) return;
  try {
    if (LastXForm) EndXForm();
    if (FPageIsOpen) EndPage();
  } catch (const std::exception& problem) {
    // The page stays in the document with what could be written of it.
    if (!FOutputFailed) Error(qxeText, u"The last page is incomplete: " + FromUtf8(ReasonOf(problem)));
  }
  if (!FOutputFailed) TellMissingLetters();
  if (Fonts && Fonts->foundNone) FailOutput(u"No font was found for its text");
  try {
    for (auto& page : FToAppendList)
      if (page) FCatalog->AddPage(std::move(page));
    FToAppendList.clear();
    if (ReadPDFMode == 0) {
      WriteFileEndCode();
      FinishOutput();
    }
  } catch (...) {
    CloseDocument(false);
    if (FOutputFailed) return;  // reported already
    throw;
  }
  CloseDocument(true);
}

void TQXPDFDevice::CloseDocument(bool complete) {
  if (!FOutputFile.empty()) SetOutStream(nullptr);  // what was made in memory waits for the host
  if (!complete) FOutputFile.clear();
  FStreamIsOpen = FPageIsOpen = FOutputIsOpen = false;
  FCurrMemStream = nullptr;
  LastPage = nullptr;
  LastStream = LastXForm = nullptr;
  FNextPicture = {};
  FsRGBColorSpace = FSpecialColorSpace = nullptr;
  FCurrType3Font = nullptr;
  FCurrFontNr = 0;
  FAllGroupElements.clear();
  FBookmarkNames.Clear();
  FPDFAllOutlineNodes.clear();
  CurrentPage.reset();
  FCatalog.reset();
  Resource.reset();
  Fonts.reset();
  FInfoObj.reset();
  FEncryptInfo.reset();
  FFieldResource.reset();  // its number belongs to this file
  AllFinish();
}

void TQXPDFDevice::AllFinish() {
  FAllAnnots.clear();
  FLinkTargets.clear();
  FEarlierTargets.clear();
  FNamesOfDocument.Clear();
  FNumberedTargets.clear();
  Nopin.reset();
}

}  // namespace vexa
