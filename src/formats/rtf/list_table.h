// The lists of a file, as they are read and until they are number styles of the document.
#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/fwd.h"

namespace vexa::rtf {

// Paragraphs name an override by its place in the file, and that names a list. Overrides of one list count on
// together, but the first item of an override can start its level anew.
class ListTable {
 public:
  explicit ListTable(TQXRTFProps& props) : props_(props) {}

  void BeginList() { lists_.emplace_back(); }
  void SetListId(int id);
  TQXTextStyle* BeginLevel();  // nullptr for a tenth one
  TQXTextStyle* CurrentLevel();
  int CurrentLevelIndex() const { return static_cast<int>(lists_.back().levels.size()) - 1; }
  void BeginOverride() { overrides_.emplace_back(); }
  void SetOverriddenList(int id);
  void BeginOverriddenLevel();
  void StartAnew(std::optional<int> number = std::nullopt);  // the level begun last; its number comes later

  // The number style of the first level; all levels are added at the first use. 0 for none.
  int Get(int overrideNumber);
  // Makes the text count in a list of the document, if that has all levels. Must come before the first Get.
  void GiveWay(int overrideNumber, const TQXRTFNumberingStyle& toList);
  // The list keeps its own count, but looks as one of the document. Must come before the first Get, too.
  void LookLike(int overrideNumber, const TQXRTFNumberingStyle& other);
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
    int usedAs = 0;  // the number style of its first level; 0 until it is used
  };

  struct Override {
    List* list = nullptr;
    std::vector<std::optional<int>> starts;  // by level
  };

  const Override* Find(int overrideNumber) const;
  List* FindUnused(int overrideNumber, const TQXRTFNumberingStyle& other) const;
  void AddNumberStyles(List& list);

  TQXRTFProps& props_;
  std::deque<List> lists_;
  std::unordered_map<int, List*> byId_;
  std::vector<Override> overrides_;
  std::unordered_set<int> simpleLists_;
  int lastGroup_ = 0;
};

}  // namespace vexa::rtf
