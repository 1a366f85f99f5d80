// The logical structure beside the pages: elements whose leaves are marked content, and the way back from a
// page's marks to their elements.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf/objects/object.h"

namespace vexa {

// A named set of layout attributes that structure elements refer to as their class.
class TVEXALayoutElement : public TQXCustomPDFType {
 public:
  explicit TVEXALayoutElement(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  std::string AsString() override { return "/O/Layout" + Values; }
  int32_t id = 0;
  std::u16string name;
  std::string Values;
  std::u16string Role;
  bool Used = false;
};

class TQXPDFStructElement : public TQXCustomPDFType {
 public:
  explicit TQXPDFStructElement(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  ~TQXPDFStructElement() override;
  void WriteIt() override;

  int32_t AddSeq(TQXPDFPage* page);  // a further piece of a page; its marked-content id
  TQXPDFStructElement* AddChild(TQXPDFPage* page);
  void AddAnnotation(TQXPDFLink& annotation);  // each then leads to the other

  TQXPDFStructTreeRoot* FRoot = nullptr;
  TQXCustomPDFType* FP = nullptr;
  int32_t FNestingLevel = 0;
  std::u16string FS;  // structure type
  std::u16string FC;
  std::u16string FID, FLang, FT, FAlt, FActualText, FE;
  int32_t FRowSpan = 1, FColSpan = 1;  // of a table's cell
  std::u16string FScope;               // of a heading cell: Row or Column
  std::vector<TQXPDFLink*> FAnnotations;
  TQXPDFPage* FPg = nullptr;
  std::vector<std::unique_ptr<TQXPDFStructElement>> FKids;
  int32_t FMCID = -1;  // kept for its first piece, on the page on which it was added as a child
  struct Sequence {
    int32_t id;
    TQXPDFPage* page;   // nullptr: on FPg
    size_t kidsBefore;  // where it stands among the kids
  };
  std::vector<Sequence> FOtherPg;
};

// The elements of one page by marked-content id or, without a page, the one element of an annotation.
class TQXPDFParentTreeArr : public TQXCustomPDFType {
 public:
  explicit TQXPDFParentTreeArr(TQXPDFFile* owner) : TQXCustomPDFType(owner) { FNoStartEndCodes = true; }
  void WriteIt() override;
  TQXPDFPage* FRef = nullptr;
  int32_t FNum = 0;
  std::vector<TQXPDFStructElement*> FElements;
};

// A dictionary of names: the class map and the role map of the structure tree.
class TQXPDFArrayObj : public TQXCustomPDFType {
 public:
  explicit TQXPDFArrayObj(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  void WriteIt() override;
  void AddReference(std::u16string_view name, TQXCustomPDFType* object);
  void AddName(std::u16string_view name, std::u16string_view value);

  struct Entry {
    std::string text;
    TQXCustomPDFType* object;
  };
  std::vector<Entry> FNames;
};

class TQXPDFStructTreeRoot : public TQXCustomPDFType {
 public:
  explicit TQXPDFStructTreeRoot(TQXPDFFile* owner);
  ~TQXPDFStructTreeRoot() override;
  void WriteIt() override;

  TQXPDFStructElement* StartDocument(std::u16string_view title);
  TQXPDFStructElement* StartChapter(std::u16string_view title, bool flat);
  void EndChapter();
  TQXPDFStructElement* Add();
  int32_t AddTagNums(TQXPDFPage* page,
                     const std::vector<TQXPDFStructElement*>& tags);  // the page's key, or -1

  TVEXALayoutElement* FindLayoutElement(std::u16string_view name) const;
  TVEXALayoutElement* FindLayoutElement(int32_t id) const;

  std::vector<std::unique_ptr<TQXPDFStructElement>> FKids;
  std::vector<std::unique_ptr<TQXPDFParentTreeArr>> FParentTreeNums;
  std::vector<std::unique_ptr<TVEXALayoutElement>> FAllLayoutElements;  // by name in upper case
  TQXPDFStructElement* FDocument = nullptr;
  TQXPDFStructElement* FChapter = nullptr;
  TQXPDFStructElement* FMarked = nullptr;  // whose marked content has begun last and is still open
  bool FUsesListTypes = false;             // "UL" or "OL", which need a role
};

}  // namespace vexa
