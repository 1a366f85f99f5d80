// Lists that look at text objects and in-place editors without owning them.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/properties/string_list.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/textobjects/text_object_types.h"

namespace vexa {

struct TQXTextObjListItem {
  TQXTextObj* single = nullptr;  // the object, or the opening half
  TQXTextObj* closing = nullptr;
  int tag = 0;  // the caller's, not the object's
};

// Everything that takes an index throws for a wrong one. Searches return -1 when they find nothing.
class TQXTextObjList {
 public:
  int Count() const { return static_cast<int>(items_.size()); }
  void Add(TQXTextObj* single, TQXTextObj* closing = nullptr) { items_.push_back({single, closing}); }
  void Delete(int index);
  bool DeleteLast();  // returns whether items remain
  void Clear() { items_.clear(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

  TQXTextObj* GetAItem(int index) const { return items_[Checked(index)].single; }
  void SetAItem(int index, TQXTextObj* object) { items_[Checked(index)].single = object; }
  TQXTextObj* GetAClosing(int index) const { return items_[Checked(index)].closing; }
  void SetAClosing(int index, TQXTextObj* object) { items_[Checked(index)].closing = object; }
  int GetATag(int index) const { return items_[Checked(index)].tag; }
  void SetATag(int index, int tag) { items_[Checked(index)].tag = tag; }
  // The setters write to both halves.
  std::u16string GetAName(int index) const;
  void SetAName(int index, std::u16string_view name);
  std::u16string GetASource(int index) const;
  void SetASource(int index, std::u16string_view source);

  int IndexOf(const TQXTextObj* object) const;
  int IndexOfClosing(const TQXTextObj* object) const;
  int IndexOfName(std::u16string_view name) const;
  int IndexOfSource(std::u16string_view source, bool startWith = false) const;
  int IndexOfTag(int objectTag) const;
  int IndexOfTagBackwards(int objectTag) const;

  TQXTextObj* First() const { return items_.empty() ? nullptr : items_.front().single; }
  TQXTextObj* Last() const { return items_.empty() ? nullptr : items_.back().single; }
  TQXTextObj* FirstClosing() const { return items_.empty() ? nullptr : items_.front().closing; }
  TQXTextObj* LastClosing() const { return items_.empty() ? nullptr : items_.back().closing; }

  void AssignTo(TStringList& dest) const;  // a line for each name, with its object

 private:
  size_t Checked(int index) const;
  std::vector<TQXTextObjListItem> items_;
};

struct TQXInplaceEditorListItem {
  std::u16string Name() const;  // the editor's

  TQuorileInplaceEditorAbstractBase* editor = nullptr;
  TQXTextObj* textObject = nullptr;
  TParagraph* par = nullptr;
  int posInPar = 0;
  std::unique_ptr<TObject> userData;
  TObject* dataRef = nullptr;
};

class TQXInplaceEditorList {
 public:
  TQXInplaceEditorListItem& Add();  // an empty item for the caller to fill
  void Clear() { items_.clear(); }
  int Count() const { return static_cast<int>(items_.size()); }
  TQXInplaceEditorListItem& GetAItem(int index) const { return *items_.at(index); }
  TQXInplaceEditorListItem* First() const { return items_.empty() ? nullptr : items_.front().get(); }
  // The editor's name before and after its first ".".
  std::u16string FirstNamePart(int index) const;
  std::u16string SecondNamePart(int index) const;

 private:
  std::vector<std::unique_ptr<TQXInplaceEditorListItem>> items_;
};

}  // namespace vexa
