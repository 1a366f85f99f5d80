// A list of texts with an object a line, as options, properties and file contents use it.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/runtime/object.h"

namespace vexa {

class TStringList : public TPersistent {
 public:
  const ClassInfo& Class() const override;
  static const ClassInfo kClass;

  int Count() const { return static_cast<int>(lines_.size()); }
  const std::u16string& Line(int index) const { return lines_.at(index).text; }
  void SetLine(int index, std::u16string_view text);
  TObject* Object(int index) const { return lines_.at(index).object; }

  // Answers the index of the new line; in a sorted list its place is found, and a text that is
  // there already is not added.
  int Add(std::u16string_view text, TObject* object = nullptr);
  void Insert(int index, std::u16string_view text, TObject* object = nullptr);
  void Append(const TStringList& other);
  void Delete(int index);
  void Clear();
  void Assign(const TPersistent* source) override;

  // -1 when absent. Letter case counts only after SetCaseSensitive.
  int IndexOf(std::u16string_view text) const;
  int IndexOfName(std::u16string_view name) const;

  // Lines of the form name=value, split at the first "=".
  std::u16string Name(int index) const;
  std::u16string ValueAt(int index) const;
  std::u16string Value(std::u16string_view name) const;
  void SetValue(std::u16string_view name, std::u16string_view value);  // an empty value removes the line

  // Lines end with CR LF when read out; CR, LF and CR LF are taken on input.
  std::u16string Text() const;
  void SetText(std::u16string_view text);
  // One line: items between commas, quoted where needed, quotes inside doubled.
  std::u16string CommaText() const;
  void SetCommaText(std::u16string_view text);
  std::u16string DelimitedText(char16_t delimiter) const;  // the same with another separator
  void SetDelimitedText(std::u16string_view text, char16_t delimiter);
  // By its byte-order mark UTF-8 or UTF-16, else in the system code page.
  void LoadFromFile(std::u16string_view path);

  void Sort();  // by letter case rules of the list
  bool Sorted() const { return sorted_; }
  void SetSorted(bool sorted);
  void SetCaseSensitive(bool caseSensitive);

  std::function<void(TStringList&)> OnChange;
  void BeginUpdate() { ++updates_; }
  void EndUpdate();

 private:
  struct Entry {
    std::u16string text;
    TObject* object = nullptr;
  };
  int Compare(std::u16string_view a, std::u16string_view b) const;
  bool Find(std::u16string_view text, int& index) const;
  void Changed();
  void Arrange();
  void SortLines();
  std::vector<Entry> lines_;
  bool sorted_ = false;
  bool caseSensitive_ = false;
  int updates_ = 0;
};

}  // namespace vexa
