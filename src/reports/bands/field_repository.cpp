/*
 * Builds the menu of fields and turns a chosen item back into a field name. The two directions
 * meet in the tag: AppendFields packs the positions of an entry and of its line into one number,
 * and GetFieldName takes them apart again. Tags hold positions and not names, so items and
 * fieldNames must keep their order while a menu is in use.
 */
#include "reports/bands/field_repository.h"

#include <map>
#include <set>

#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"
#include "reports/bands/super_merge.h"

namespace vexa {
namespace {

constexpr int kTagsOfEntry = 0x10000;

}  // namespace

std::u16string TQXReporterFields::GetDisplayName() const {
  const std::u16string prefix = parentDatasetName.empty() ? u"" : parentDatasetName + u'.';
  std::u16string text;
  for (const std::u16string& field : fieldNames)
    text += (&field == &fieldNames[0] ? u"" : u", ") + prefix + field;
  return text;
}

void TQXReporterFieldsCollection::AppendToMenu(FieldMenuItem& menu,
                                               const FieldMenuItem::Click& onClick) const {
  std::map<std::u16string, std::u16string> descriptions;
  for (const TQXReporterFields& entry : items)
    descriptions.try_emplace(ToLowerText(entry.parentDatasetDescription), entry.parentDatasetDescription);
  // The keys are in lower case and give the order of the submenus. An empty description sorts
  // first, and its fields go straight into the menu.
  for (const auto& [key, description] : descriptions) {
    if (description.empty()) {
      AppendFields(description, menu, onClick);
    } else {
      FieldMenuItem& submenu = menu.items.emplace_back(FieldMenuItem{.caption = description});
      submenu.enabled = AppendFields(description, submenu, onClick) > 0;
    }
  }
}

int TQXReporterFieldsCollection::AppendFields(const std::u16string& description, FieldMenuItem& menu,
                                              const FieldMenuItem::Click& onClick) const {
  std::set<std::u16string> captions;
  for (int index = 0; index < std::ssize(items); ++index) {
    const TQXReporterFields& entry = items[index];
    if (entry.parentDatasetDescription != description) continue;
    if (!entry.requiredParentGroup.empty() && !(engine_ && engine_->InsideGroup(entry.requiredParentGroup)))
      continue;
    int tag = index * kTagsOfEntry;
    for (const std::u16string& line : entry.fieldNames) {
      const auto split = SplitNameValue(line);
      const bool qualify = !simpleFieldNames && !description.empty() && line.find(u'.') == line.npos;
      // For data set ORD, "No=Number" shows Number, "No" shows ORD.No, and "X.No" stays as it is.
      const std::u16string caption = split.hasValue ? std::u16string(split.value)
                                     : qualify      ? entry.parentDatasetName + u'.' + line
                                                    : line;
      if (captions.insert(ToLowerText(caption)).second)
        menu.items.push_back({.caption = caption, .tag = tag, .OnClick = onClick});
      // Lines left out as duplicates are counted too, or the tags behind them would name the wrong
      // line.
      ++tag;
    }
  }
  return static_cast<int>(captions.size());
}

std::u16string TQXReporterFieldsCollection::GetFieldName(int indexTag) const {
  const size_t entry = static_cast<uint32_t>(indexTag) / kTagsOfEntry;
  const size_t line = static_cast<uint32_t>(indexTag) % kTagsOfEntry;
  if (entry >= items.size() || line >= items[entry].fieldNames.size()) return {};
  return QualifiedName(items[entry], items[entry].fieldNames[line]);
}

std::u16string TQXReporterFieldsCollection::QualifiedName(const TQXReporterFields& entry,
                                                          const std::u16string& line) const {
  return simpleFieldNames || entry.parentDatasetName.empty() ? line : entry.parentDatasetName + u'.' + line;
}

}  // namespace vexa
