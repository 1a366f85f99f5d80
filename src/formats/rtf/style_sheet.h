// The style sheet of a file, as it is read and until its entries are styles of the document.
#pragma once

#include <deque>
#include <string>
#include <unordered_map>

#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/basics/file_options.h"

namespace vexa::rtf {

class ListTable;

class StyleSheet {
 public:
  static constexpr int kNoStyle = -1;

  struct Entry {
    explicit Entry(TQXRTFProps* props) : style(props) {}

    TQXTextStyle style;
    std::u16string name;
    int number = 0, basedOn = kNoStyle, next = kNoStyle;  // as the file counts
    int list = 0;                                         // its list, which the file describes further on
    bool isDefault = false;
    bool complete = false;
    int usedAs = 0;                         // the number in the document
    TQXRTFStyleElement* element = nullptr;  // the document's style, if that took the attributes of this entry
  };

  StyleSheet(TQXRTFProps& props, TLoadOptions options) : props_(props), options_(options) {}

  TQXTextStyle& BeginEntry() { return entries_.emplace_back(&props_).style; }
  Entry* CurrentEntry() { return entries_.empty() ? nullptr : &entries_.back(); }
  void EndEntry(std::u16string_view name);
  void GiveLists(ListTable& lists, bool isInserted);  // call it when all lists have been read

  // The document's number for a style of the file, which is added at its first use; 0 for none.
  int Get(int number);
  const TQXTextStyle* AttributesOf(int number) const;
  // What a style says of characters itself or takes from those that it is based on.
  TQXCharAttr CharactersOf(int number) const;
  // What the file says of a style that the document had already and keeps; nullptr for all others.
  const TQXTextStyle* OverruledAttributes(int id) const;
  void Link();  // base styles, next styles and the default one
  void DropWhatBasesSay();

 private:
  size_t IndexOf(int number) const;  // may lie beyond the entries
  std::u16string_view NameOf(int number) const;

  TQXRTFProps& props_;
  TLoadOptions options_;
  std::deque<Entry> entries_;
  std::unordered_map<int, size_t> indexes_;  // of the first entry with a number
  std::unordered_map<int, const TQXTextStyle*> overruled_;
};

}  // namespace vexa::rtf
