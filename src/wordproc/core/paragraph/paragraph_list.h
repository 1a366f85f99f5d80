// Lists of paragraphs, with which the rows of a table are filtered and sorted.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "platform/runtime/variant.h"
#include "wordproc/core/paragraph/paragraph_types.h"

namespace vexa {

using TQXParagraphListCompare = std::function<int(TParagraph& first, TParagraph& second)>;
using TQXParagraphListCheckFilter = std::function<bool(TParagraph& par)>;
using TQXParagraphListCalcValue = std::function<std::optional<Variant>(TParagraph& par)>;

// An entry either only looks at a paragraph of a tree, or owns one that was taken out of it. Owned ones keep
// their owner wherever they are moved, and are freed with the list that holds them last.
class TQXParagraphList {
 public:
  int Count() const { return static_cast<int>(entries_.size()); }
  TParagraph* Get(int index) const { return entries_.at(index).par; }
  void Put(int index, TParagraph* par) { entries_.at(index) = {par, nullptr}; }
  void Add(TParagraph* par) { entries_.push_back({par, nullptr}); }
  void Add(ParagraphPtr par);
  void Delete(int index);
  void Clear();
  int IndexOf(const TParagraph* par) const;
  ParagraphPtr Release(int index);  // the entry goes on looking at it; nullptr for one that was not owned
  void MoveAllTo(TQXParagraphList& dest);  // LinkedWithNext first

  bool ToStart();
  bool ToEnd();
  bool NextPar();
  bool PrevPar();
  TParagraph* Current() const;

  TParagraph* First(const TParagraph* templatePar = nullptr) const;  // that was made from the template
  // A leading row that belongs to the group but is none of its entries.
  TParagraph* LinkedWithNext() const { return linkedWithNext_.par; }
  bool ToBottom() const { return toBottom_; }  // the group sorts behind all others

  // Hides what fails, and shows what passes unless the filter adds to an earlier one. With a template, the
  // first entry made from it decides for all.
  void Filter(const TQXParagraphListCheckFilter& passes, bool additive,
              const TParagraph* templatePar = nullptr);
  void CalcValue(const TQXParagraphListCalcValue& calculate);  // the first answer, else 0
  const Variant& Value() const { return value_; }
  // Equal entries keep their order. A comparison that contradicts itself does no harm.
  void SortEx(const TQXParagraphListCompare& compare) { SortEx(0, Count() - 1, compare); }
  void SortEx(int first, int last, const TQXParagraphListCompare& compare);

 private:
  friend class TQXListOfParagraphList;
  struct Entry {
    TParagraph* par = nullptr;
    ParagraphPtr owned;
  };
  void HideAll(bool hidden);

  std::vector<Entry> entries_;
  Entry linkedWithNext_;
  Variant value_;
  int current_ = 0;
  bool toBottom_ = false;
};

class TQXParagraphPosList : public TQXParagraphList {
 public:
  int GetY(int index) const { return static_cast<size_t>(index) < yPos.size() ? yPos[index] : -1; }
  std::vector<int> yPos;  // one for each entry
};

enum TQXParagraphCompareMode : uint8_t {
  qxCompareSortReverse,
  qxCompareCasesensitive,
  qxCompareNumbers,
  qxCompareIgnoreText,
  qxSortSubElements,  // the rows inside each group, not the groups
};
using TQXParagraphCompareModes = Set<TQXParagraphCompareMode>;

enum TQXListLoadItemsModeFlag : uint8_t {
  qxListIgnoreHeaderRows,
  qxListIgnoreFooterRows,
  qxListSimpleDataRows,  // no groups
  qxListCompareRowNames,
  qxListCompareRowIDs,
  qxListSubListOnGROUPLEVEL,
  qxListSubListOnRowMerge,
  qxListSubListOnTextInColumn,
  qxListSameColumnCount,
};
using TQXListLoadItemsMode = Set<TQXListLoadItemsModeFlag>;

// The rows of a table as headers, plain rows, groups that stay together, and footers.
class TQXListOfParagraphList {
 public:
  void LoadItems(TQXParagraphList& source, TQXListLoadItemsMode mode, int columnNr);  // empties the source
  void WriteItems(TQXParagraphList& dest);                                            // empties this list
  // A group is judged by its first row that was made from templateRow. The column counts only for
  // qxCompareNumbers with qxSortSubElements: groups without a number there stay as they are.
  void Sort(const TQXParagraphListCompare& compare, int column, TQXParagraphCompareModes mode,
            const TParagraph* templateRow = nullptr);
  void Filter(const TQXParagraphListCheckFilter& passes, bool additive,
              const TParagraph* templateRow = nullptr);

  int Count() const { return static_cast<int>(groups_.size()); }
  TQXParagraphList& Get(int index) { return groups_.at(index); }
  int CountAll() const;  // rows
  TQXParagraphList& HeaderList() { return headers_; }
  TQXParagraphList& FooterList() { return footers_; }
  TQXParagraphList& DataList() { return data_; }

 private:
  TQXParagraphList headers_;
  TQXParagraphList footers_;
  TQXParagraphList data_;
  std::vector<TQXParagraphList> groups_;
};

}  // namespace vexa
