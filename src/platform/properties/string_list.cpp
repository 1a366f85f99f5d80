#include "platform/properties/string_list.h"

#include <algorithm>

#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

void RefuseWhenSorted(bool sorted) {
  if (sorted) throw Error("Operation not allowed on sorted list");
}

}  // namespace

const ClassInfo TStringList::kClass{"TStringList"};

const ClassInfo& TStringList::Class() const {
  return kClass;
}

int TStringList::Compare(std::u16string_view a, std::u16string_view b) const {
  if (caseSensitive_) return a.compare(b);
  size_t common = std::min(a.size(), b.size());
  for (size_t i = 0; i < common; ++i) {
    if (a[i] == b[i]) continue;
    int difference = int(FoldAscii(a[i])) - int(FoldAscii(b[i]));
    if (difference != 0) return difference;
  }
  return a.size() < b.size() ? -1 : a.size() > b.size();
}

// In a sorted list: the first line that is not before the text.
bool TStringList::Find(std::u16string_view text, int& index) const {
  auto place = std::lower_bound(
      lines_.begin(), lines_.end(), text,
      [this](const Entry& line, std::u16string_view wanted) { return Compare(line.text, wanted) < 0; });
  index = static_cast<int>(place - lines_.begin());
  return place != lines_.end() && Compare(place->text, text) == 0;
}

void TStringList::Changed() {
  if (updates_ == 0 && OnChange) OnChange(*this);
}

void TStringList::EndUpdate() {
  if (updates_ > 0) --updates_;
  Changed();
}

void TStringList::SetLine(int index, std::u16string_view text) {
  RefuseWhenSorted(sorted_);
  lines_.at(static_cast<size_t>(index)).text = text;
  Changed();
}

int TStringList::Add(std::u16string_view text, TObject* object) {
  int index = Count();
  if (sorted_ && Find(text, index)) return index;
  lines_.insert(lines_.begin() + index, Entry{std::u16string(text), object});
  Changed();
  return index;
}

void TStringList::Insert(int index, std::u16string_view text, TObject* object) {
  RefuseWhenSorted(sorted_);
  if (index < 0 || index > Count()) throw Error("List index out of bounds (" + std::to_string(index) + ")");
  lines_.insert(lines_.begin() + index, Entry{std::u16string(text), object});
  Changed();
}

void TStringList::Append(const TStringList& other) {
  const std::vector<Entry> lines = other.lines_;  // the other one may be this list
  lines_.insert(lines_.end(), lines.begin(), lines.end());
  Arrange();
}

// After lines were put at the end all at once: in a sorted list each goes to its place.
void TStringList::Arrange() {
  if (sorted_) {
    SortLines();
    auto same = [this](const Entry& a, const Entry& b) { return Compare(a.text, b.text) == 0; };
    lines_.erase(std::unique(lines_.begin(), lines_.end(), same), lines_.end());
  }
  Changed();
}

void TStringList::Delete(int index) {
  static_cast<void>(lines_.at(static_cast<size_t>(index)));  // throws for a line that is not there
  lines_.erase(lines_.begin() + index);
  Changed();
}

void TStringList::Clear() {
  if (lines_.empty()) return;
  lines_.clear();
  Changed();
}

void TStringList::Assign(const TPersistent* source) {
  auto* other = dynamic_cast<const TStringList*>(source);
  if (!other) return TPersistent::Assign(source);
  if (other == this) return;
  lines_ = other->lines_;
  Arrange();
}

int TStringList::IndexOf(std::u16string_view text) const {
  if (sorted_) {
    int index;
    return Find(text, index) ? index : -1;
  }
  for (size_t i = 0; i < lines_.size(); ++i)
    if (lines_[i].text.size() == text.size() && Compare(lines_[i].text, text) == 0)
      return static_cast<int>(i);
  return -1;
}

int TStringList::IndexOfName(std::u16string_view name) const {
  if (name.find(u'=') != name.npos) return -1;
  auto isNamed = [&](std::u16string_view line) {
    return line.size() > name.size() && line[name.size()] == u'=' &&
           Compare(line.substr(0, name.size()), name) == 0;
  };
  if (sorted_) {
    // "name=" itself would stand just before all lines of that name.
    int index;
    Find(std::u16string(name) + u'=', index);
    return index < Count() && isNamed(Line(index)) ? index : -1;
  }
  for (size_t i = 0; i < lines_.size(); ++i)
    if (isNamed(lines_[i].text)) return static_cast<int>(i);
  return -1;
}

std::u16string TStringList::Name(int index) const {
  const auto line = SplitNameValue(Line(index));
  return std::u16string(line.hasValue ? line.name : u"");
}

std::u16string TStringList::ValueAt(int index) const {
  return std::u16string(SplitNameValue(Line(index)).value);
}

std::u16string TStringList::Value(std::u16string_view name) const {
  int index = IndexOfName(name);
  return index < 0 ? std::u16string() : ValueAt(index);
}

void TStringList::SetValue(std::u16string_view name, std::u16string_view value) {
  int index = IndexOfName(name);
  if (value.empty()) {
    if (index >= 0) Delete(index);
    return;
  }
  std::u16string line;
  line.append(name).append(1, u'=').append(value);
  if (index < 0) {
    Add(line);
  } else if (!sorted_) {
    SetLine(index, line);
  } else {
    TObject* object = Object(index);
    lines_.erase(lines_.begin() + index);
    Add(line, object);
  }
}

void TStringList::SortLines() {
  std::stable_sort(lines_.begin(), lines_.end(),
                   [this](const Entry& a, const Entry& b) { return Compare(a.text, b.text) < 0; });
}

void TStringList::Sort() {
  SortLines();
  Changed();
}

void TStringList::SetSorted(bool sorted) {
  if (sorted && !sorted_) Sort();
  sorted_ = sorted;
}

void TStringList::SetCaseSensitive(bool caseSensitive) {
  if (caseSensitive == caseSensitive_) return;
  caseSensitive_ = caseSensitive;
  if (sorted_) Sort();
}

}  // namespace vexa
