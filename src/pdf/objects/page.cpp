#include "pdf/objects/page.h"

#include <algorithm>

#include "pdf/objects/dictionary_strings.h"
#include "pdf/objects/pdf_file.h"
#include "pdf/objects/resources.h"
#include "pdf/objects/stream.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// Writes what is new in a list of resources; done counts those in front that need no further look.
template <class List>
void WritePending(List& list, size_t& done) {
  for (; done < list.size(); ++done) {
    TQXPDFStream& object = *list[done].object;
    if (!object.FWasWritten && !object.FIgnored) object.WriteEnd();
  }
}

// The number of the object. Blank pages can come by the thousand: one object holds them all.
int32_t WriteContents(TQXPDFStream& stream) {
  constexpr size_t kLongestOfBlankPage = 200, kMostKept = 1000;
  int32_t itsOwn = 0;
  const bool mayBeBlank = !stream.FPacked && stream.FContents.size() <= kLongestOfBlankPage;
  auto& blankPages = stream.Owner->Resource->FBlankPages;
  if (blankPages.size() >= kMostKept) blankPages.clear();  // short ones that all differ
  int32_t& number = mayBeBlank ? blankPages[stream.FContents] : itsOwn;
  if (number == 0) {
    stream.WriteEnd();
    number = stream.AsReferenceNr();
  }
  return number;
}

}  // namespace

TQXPDFPage::TQXPDFPage(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
TQXPDFPage::~TQXPDFPage() = default;

TQXPDFStream* TQXPDFPage::AddContent(std::unique_ptr<TQXPDFStream> stream) {
  FContents.push_back(std::move(stream));
  return FContents.back().get();
}

void TQXPDFPage::WritePageContents() {
  if (FContentsWritten) return;
  constexpr int32_t kReferencesInLine = 8;
  contentReferences_.clear();  // of an attempt that failed
  contentCount_ = 0;
  for (const auto& stream : FContents) {
    if (contentCount_ > 0) contentReferences_ += contentCount_ % kReferencesInLine == 0 ? '\n' : ' ';
    contentReferences_ += IntToStr(WriteContents(*stream)) + " 0 R";
    ++contentCount_;
  }
  std::vector<std::unique_ptr<TQXPDFStream>>().swap(FContents);
  TQXPDFResource& resource = *Owner->Resource;
  WritePending(resource.FXObject, resource.FDoneXObjects);
  WritePending(resource.FColorSpace, resource.FDoneColorSpaces);
  WritePending(resource.FPattern, resource.FDonePatterns);
  // Writing those may have made new pictures, soft masks for instance.
  WritePending(resource.FXObject, resource.FDoneXObjects);
  FContentsWritten = true;
}

void TQXPDFPage::AddThumb(const TBitmap& bitmap) {
  Thumb = Owner->AddBitmapHandle(bitmap, 1);
}

void TQXPDFPage::AddToAnnots(TQXCustomPDFType* annotation) {
  Annots.push_back(annotation);
}

void TQXPDFPage::WriteIt() {
  if (!FParentPages) throw Error("Page has no parent!");
  WritePageContents();
  UpdateXRef();
  Owner->RawWriteLN(ObjStart());
  Owner->RawWriteLN("/Type/Page");
  if (!FExtra.empty()) Owner->RawWriteLN(EncipherStrings(*this, FExtra));
  Owner->RawWriteLN("/Parent " + FParentPages->AsReferenceString());
  if (Thumb) Owner->RawWriteLN("/Thumb " + Thumb->AsReferenceString());
  if (Rotate != 0) Owner->RawWriteLN("/Rotate " + IntToStr(Rotate));
  Owner->RawWriteLN("/Resources " + Owner->Resource->AsReferenceString());
  Owner->RawWriteMediabox(CurrentPageSize72cx, CurrentPageSize72cy);
  if (FStructParents >= 0) Owner->RawWriteLN("/StructParents " + IntToStr(FStructParents));
  if (!Annots.empty()) {
    std::string list = "/Annots [";
    for (TQXCustomPDFType* annotation : Annots)  // some wait for the update of their signature
      if (annotation->FWriteInUpdateNr <= Owner->FIncUpd) list += annotation->AsReferenceString() + " ";
    Owner->RawWrite(list += "]\n");
  }
  if (contentCount_ > 1) Owner->RawWriteLN("/Count " + IntToStr(contentCount_));
  if (contentCount_ > 0)
    Owner->RawWriteLN(contentCount_ == 1 ? "/Contents " + contentReferences_
                                         : "/Contents [ " + contentReferences_ + " ]");
  Owner->RawWriteLN(">>\r\nendobj");
}

}  // namespace vexa
