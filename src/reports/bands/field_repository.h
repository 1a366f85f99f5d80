// The data fields that a template may use, by data set, as a designer offers them in a menu.
#pragma once

#include <deque>
#include <functional>
#include <string>
#include <vector>

namespace vexa {

class TQXSuperMerge;

struct TQXReporterFields {
  std::u16string parentDatasetName = {};
  std::u16string parentDatasetDescription = {};  // entries that share it share a submenu
  std::vector<std::u16string> fieldNames = {};   // "name" or "name=caption"
  std::u16string requiredParentGroup = {};       // offered only inside the group with this alias

  std::u16string GetDisplayName() const;  // "ORD.No, ORD.Date"
};

struct FieldMenuItem {
  using Click = std::function<void(const FieldMenuItem& item)>;
  std::u16string caption = {};
  bool enabled = true;
  int tag = 0;  // for GetFieldName
  Click OnClick = {};
  std::vector<FieldMenuItem> items = {};
};

class TQXReporterFieldsCollection {
 public:
  // Without an engine, entries that require a group are never offered.
  explicit TQXReporterFieldsCollection(const TQXSuperMerge* engine = nullptr) : engine_(engine) {}

  TQXReporterFields& Add() { return items.emplace_back(); }
  void AddFields(TQXReporterFields entry) { items.push_back(std::move(entry)); }
  void AppendToMenu(FieldMenuItem& menu, const FieldMenuItem::Click& onClick) const;
  std::u16string GetFieldName(int indexTag) const;  // the whole line; empty for a tag that names none
  std::u16string QualifiedName(const TQXReporterFields& entry, const std::u16string& line) const;

  std::deque<TQXReporterFields> items;
  bool simpleFieldNames = false;  // without the data set in front

 private:
  int AppendFields(const std::u16string& description, FieldMenuItem& menu,
                   const FieldMenuItem::Click& onClick) const;

  const TQXSuperMerge* engine_;
};

}  // namespace vexa
