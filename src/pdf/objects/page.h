// Pages and the tree that lists them. A page's contents leave memory when the page ends; its dictionary is
// written with the tree at the end of the document.
#pragma once

#include <memory>
#include <vector>

#include "pdf/objects/object.h"
#include "platform/images/bitmap.h"

namespace vexa {

struct LinkTarget;

class TQXPDFPages : public TQXCustomPDFType {
 public:
  explicit TQXPDFPages(TQXPDFFile* owner);
  ~TQXPDFPages() override;
  void WriteIt() override;
  void AddPage(std::unique_ptr<TQXPDFPage> page);
  int32_t PageCount() const { return static_cast<int32_t>(FList.size() + FWritePageList.size()); }

  std::vector<std::unique_ptr<TQXPDFPage>> FList;           // of the root, in page order
  std::vector<TQXPDFPage*> FWritePageList;                  // of an intermediate node
  std::vector<std::unique_ptr<TQXPDFPages>> FPageKidPages;  // the intermediate nodes of the root
  TQXPDFPages* parentpages = nullptr;

 private:
  void MakeIntermediateNodes();
};

class TQXPDFPage : public TQXCustomPDFType {
 public:
  explicit TQXPDFPage(TQXPDFFile* owner);
  ~TQXPDFPage() override;
  void WriteIt() override;

  TQXPDFStream* AddContent(std::unique_ptr<TQXPDFStream> stream);
  void WritePageContents();
  void AddThumb(const TBitmap& bitmap);

  // Targets: web and mail addresses, "file://", "Launch://", "LaunchN://", "GoToR://", else a name in this
  // document. Points, y counted from the top of the page.
  void AddIndexLink(const TQXRect& R, LinkTarget& target, std::u16string_view custom_action);
  TQXPDFLink* AddWidget(const TQXRect& R, std::string_view FieldText);
  void AddToAnnots(TQXCustomPDFType* annotation);

  std::vector<std::unique_ptr<TQXPDFStream>> FContents;  // until they are written
  TQXPDFPages* FParentPages = nullptr;
  int32_t Rotate = 0;
  std::unique_ptr<TQXPDFStream> Thumb;
  bool FContentsWritten = false;
  int32_t FStructParents = -1;
  std::vector<TQXPDFStructElement*> FTagList;  // by marked-content id
  float CurrentPageSize72cx = 0, CurrentPageSize72cy = 0;
  float cy72 = 0;
  std::vector<TQXCustomPDFType*> Annots;
  std::string FExtra;

 private:
  // Thousands of pages wait for the end of the document, nearly all with one reference.
  std::string contentReferences_;
  int32_t contentCount_ = 0;
};

}  // namespace vexa
