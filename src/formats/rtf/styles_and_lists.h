// The style sheet and the lists of a file, as they are read and until they are styles of the document.
#pragma once

#include <deque>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/basics/file_options.h"

namespace vexa::rtf {

class StyleSheet {
 public:
  static constexpr int kNoStyle = -1;

  struct Entry {
    explicit Entry(TQXRTFProps* props) : style(props) {}

    TQXTextStyle style;
    std::u16string name;
    int number = 0, basedOn = kNoStyle, next = 0;  // as the file counts
    bool isDefault = false;
    bool complete = false;
    int usedAs = 0;                         // the number in the document
    TQXRTFStyleElement* element = nullptr;  // when it has the attributes of this entry
  };

  StyleSheet(TQXRTFProps& props, TLoadOptions options) : props_(props), options_(options) {}

  TQXTextStyle& BeginEntry() { return entries_.emplace_back(&props_).style; }
  Entry* CurrentEntry() { return entries_.empty() ? nullptr : &entries_.back(); }
  void EndEntry(std::u16string_view name);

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

// Paragraphs name an override by its place in the file, and that names a list. Overrides of one list count on
// together, but the first item of an override can start its level anew.
class ListTable {
 public:
  explicit ListTable(TQXRTFProps& props) : props_(props) {}

  void BeginList() { lists_.emplace_back(); }
  void SetListId(int id);
  TQXTextStyle* BeginLevel();  // nullptr for a tenth one
  TQXTextStyle* CurrentLevel();
  void BeginOverride() { overrides_.emplace_back(); }
  void SetOverriddenList(int id);
  void BeginOverriddenLevel();
  void StartAnew(std::optional<int> number = std::nullopt);  // the level begun last; its number comes later

  // The number style of the first level; all levels are added at the first use. 0 for none.
  int Get(int overrideNumber);
  // Whether the number style is that of a list without further levels.
  bool HasOneLevel(int numberStyle) const { return simpleLists_.contains(numberStyle); }
  bool StartsAnew(int overrideNumber) const;
  // The number at which the override starts a level anew, counted from 0. It does so once.
  std::optional<int> TakeStart(int overrideNumber, int level);
  // The attributes of a level, counted from 0; nullptr where the file has none.
  const TQXTextStyle* LevelOf(int overrideNumber, int level) const;

 private:
  struct List {
    int id = 0;
    std::vector<std::unique_ptr<TQXTextStyle>> levels;
    int usedAs = 0;
  };

  struct Override {
    List* list = nullptr;
    std::vector<std::optional<int>> starts;  // by level
  };

  const Override* Find(int overrideNumber) const;
  void AddNumberStyles(List& list);

  TQXRTFProps& props_;
  std::deque<List> lists_;
  std::unordered_map<int, List*> byId_;
  std::vector<Override> overrides_;
  std::unordered_set<int> simpleLists_;
  int lastGroup_ = 0;
};

}  // namespace vexa::rtf
