// Files inside the document: attached to the whole of it, or to a place on a page.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "pdf/objects/stream.h"
#include "platform/graphics/attachment_package.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/dates.h"

namespace vexa {

class TVEXAEmbeddedFile : public TQXPDFStream {
 public:
  explicit TVEXAEmbeddedFile(TQXPDFFile* owner);
  void WriteStart() override;
  void WriteParams() override;
  void LoadData(std::string_view data) { FEmbeddedContents = data; }
  void LoadFromFile(std::u16string_view path);
  void LoadDataFromStream(TStream& source);

  DateTime CreationDate = 0, ModDate;  // 0: not known
  std::string BaseType;                // "F", "DOS", "Mac", "Unix"
  std::string Subtype;                 // the MIME type
  std::string FEmbeddedContents;       // until it is written

 private:
  int64_t FSize = 0;
};

class TVEXAFileSpec : public TQXCustomPDFType {
 public:
  explicit TVEXAFileSpec(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  std::string AsString() override { return FValue; }
  std::string FValue;
};

// A file specification: an attachment of the document, or an annotation with its icon.
class TVEXAEmbeddedFiles : public TQXCustomPDFType {
 public:
  explicit TVEXAEmbeddedFiles(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  void WriteIt() override;

  std::u16string FFileSpecNameStr;
  TPDFEmbeddedFileElementIcon FIcon = qxemNone;
  std::vector<std::unique_ptr<TVEXAEmbeddedFile>> FOwnElements;
  std::vector<TVEXAEmbeddedFile*> FElements;  // own ones and those of an attachment of the document
  std::string FRectStr;
  TStringList Params;
  bool IsUTF8 = false;
  TQXPDFPage* parentpage = nullptr;
  std::u16string Desc;
  bool InAFArray = false;
  std::u16string AFRelationship = u"Alternative";

 private:
  void WriteFileSpecification();
  void WriteAnnotation();
};

}  // namespace vexa
