/*
 * Takes the rows of a table apart into headers, plain rows, groups and footers, sorts or filters
 * them, and writes them back as one list. LoadItems moves the entries out of the source while
 * RowGrouping decides at each row whether the open group goes on; WriteItems joins the parts in
 * the order headers, plain rows, groups, footers. Ownership travels inside the entries, so sorting
 * and regrouping move entries or whole groups and free no paragraph. The host supplies comparisons
 * and checks as callbacks.
 */
#include "wordproc/core/paragraph/paragraph_list.h"

#include <algorithm>
#include <iterator>
#include <map>

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

namespace {

// A host's comparison may contradict itself, and the sorts of the standard library then run past the ends.
// Merging never does, and keeps equal items in their order.
template <class Item, class Less>
void MergeSort(std::span<Item> items, Less less) {
  if (items.size() < 2) return;
  const std::span<Item> left = items.first(items.size() / 2);
  const std::span<Item> right = items.subspan(left.size());
  MergeSort(left, less);
  MergeSort(right, less);
  // The merged order is first noted as pointers while the items stay in place, because less()
  // still needs them whole. If less() throws, no item is lost.
  std::vector<Item*> order;
  // One item is taken per pass, so the loop ends after items.size() passes whatever less()
  // answers. The right side wins only when it is strictly less or the left is used up: 1, 3 merged
  // with 1, 2 gives the left 1, the right 1, then 2 and 3.
  for (auto a = left.begin(), b = right.begin(); a != left.end() || b != right.end();)
    order.push_back(&*(a == left.end() || (b != right.end() && less(*b, *a)) ? b : a)++);
  std::vector<Item> merged;
  merged.reserve(items.size());
  for (Item* item : order) merged.push_back(std::move(*item));
  std::ranges::move(merged, items.begin());
}

// A missing row or cell counts as one without a number.
bool HasNumberInColumn(const TParagraph* row, int column) {
  const TParagraph* cell = row ? row->Cols(column) : nullptr;
  return cell && cell->IsNumber();
}

// Decides, row by row, where one group ends and the next begins.
class RowGrouping {
 public:
  RowGrouping(TQXListLoadItemsMode mode, int column) : mode_(mode), column_(column) {}
  bool RestIsOneGroup() const { return restIsOneGroup_; }

  void StartWith(const TParagraph& row) {
    first_ = &row;
    // try_emplace keeps the first name seen on a level; later groups on that level do not replace
    // it.
    if (mode_.Has(qxListSubListOnGROUPLEVEL)) nameOfLevel_.try_emplace(LevelOf(row), row.NameFirstPart());
  }

  // Needs an earlier StartWith, since first_ is null before it. A differing column count or number
  // cell ends the group even where IDs or names agree, because those checks come first.
  bool Continues(const TParagraph& row) {
    if (restIsOneGroup_) return true;
    if (mode_.Has(qxListSameColumnCount) && row.ColCount() != first_->ColCount()) return false;
    if (mode_.Has(qxListSubListOnTextInColumn) &&
        HasNumberInColumn(&row, column_) != HasNumberInColumn(first_, column_))
      return false;
    // With group levels, the rows 1 "A", 2, 2, 1 "A", 1 "B" give one group of three and one of a
    // single row. The last row shares the level but not the name, so it opens the group that takes
    // all remaining rows.
    if (BelongsToFirst(row)) return true;
    // Another data set on the same level ends what can be sorted.
    if (mode_.Has(qxListSubListOnGROUPLEVEL) && LevelOf(row) == LevelOf(*first_))
      restIsOneGroup_ = nameOfLevel_[LevelOf(row)] != row.NameFirstPart();
    return false;
  }

 private:
  static int LevelOf(const TParagraph& row) { return row.AGetDef(attr::GROUPLEVEL, 0); }

  bool BelongsToFirst(const TParagraph& row) const {
    // Used without IDs, names or levels, these two flags merely split: a row that got past their
    // checks belongs to the group.
    if (mode_.HasAny({qxListSameColumnCount, qxListSubListOnTextInColumn}) &&
        !mode_.HasAny({qxListCompareRowIDs, qxListCompareRowNames, qxListSubListOnGROUPLEVEL}))
      return true;
    // One match is enough. Two rows without a ParID both read -1 and so match.
    return (mode_.Has(qxListCompareRowIDs) &&
            row.AGetDef(attr::ParID, -1) == first_->AGetDef(attr::ParID, -1)) ||
           (mode_.Has(qxListCompareRowNames) && row.Name() == first_->Name()) ||
           (mode_.Has(qxListSubListOnGROUPLEVEL) && LevelOf(row) > LevelOf(*first_)) ||
           (mode_.Has(qxListSubListOnRowMerge) && row.ParagraphType() == qxIsTableRow &&
            row.HasProp(paprRowMerge));
  }

  TQXListLoadItemsMode mode_;
  int column_;
  const TParagraph* first_ = nullptr;
  std::map<int, std::u16string> nameOfLevel_;
  bool restIsOneGroup_ = false;
};

}  // namespace

// ---- One list

void TQXParagraphList::Add(ParagraphPtr par) {
  TParagraph* entry = par.get();
  entries_.push_back({entry, std::move(par)});
}

void TQXParagraphList::Delete(int index) {
  if (index >= 0 && index < Count()) entries_.erase(entries_.begin() + index);
}

void TQXParagraphList::Clear() {
  entries_.clear();
  // The linked row is no entry and must be dropped separately. value_, current_ and toBottom_ keep
  // what they had.
  linkedWithNext_ = {};
}

int TQXParagraphList::IndexOf(const TParagraph* par) const {
  const auto found = std::ranges::find(entries_, par, &Entry::par);
  return found == entries_.end() ? -1 : static_cast<int>(found - entries_.begin());
}

ParagraphPtr TQXParagraphList::Release(int index) {
  // Only the owner moves out, so the caller must keep the paragraph alive while the entry looks at
  // it. An index out of range throws.
  return std::move(entries_.at(index).owned);
}

void TQXParagraphList::MoveAllTo(TQXParagraphList& dest) {
  // Moving a list into itself would append to the entries being walked, and Clear would then drop
  // them all.
  if (&dest == this) return;
  if (linkedWithNext_.par) dest.entries_.push_back(std::move(linkedWithNext_));
  std::ranges::move(entries_, std::back_inserter(dest.entries_));
  // Moved entries still hold their raw pointers, so they have to be removed explicitly.
  Clear();
}

bool TQXParagraphList::ToStart() {
  current_ = 0;
  return Count() > 0;
}

bool TQXParagraphList::ToEnd() {
  current_ = Count() - 1;
  return Count() > 0;
}

bool TQXParagraphList::NextPar() {
  if (current_ >= Count()) return false;
  ++current_;
  return true;
}

bool TQXParagraphList::PrevPar() {
  --current_;
  return current_ >= 1 && current_ < Count();
}

TParagraph* TQXParagraphList::Current() const {
  // current_ may stand outside the entries, for instance at -1 after ToEnd on an empty list.
  return current_ >= 0 && current_ < Count() ? Get(current_) : nullptr;
}

TParagraph* TQXParagraphList::First(const TParagraph* templatePar) const {
  for (const Entry& entry : entries_)
    if (!templatePar || entry.par->SourceTemplate() == templatePar) return entry.par;
  return nullptr;
}

void TQXParagraphList::HideAll(bool hidden) {
  for (const Entry& entry : entries_) entry.par->SetHidden(hidden);
}

void TQXParagraphList::Filter(const TQXParagraphListCheckFilter& passes, bool additive,
                              const TParagraph* templatePar) {
  if (templatePar) {
    // Without an entry made from the template there is no judge, and nothing is changed.
    TParagraph* judge = First(templatePar);
    const bool hidden = judge && !passes(*judge);
    if (judge && (hidden || !additive)) HideAll(hidden);
    return;
  }
  for (const Entry& entry : entries_) {
    const bool hidden = !passes(*entry.par);
    if (hidden || !additive) entry.par->SetHidden(hidden);
  }
}

void TQXParagraphList::CalcValue(const TQXParagraphListCalcValue& calculate) {
  // Reset first, so that an earlier answer does not survive when no entry gives one.
  value_ = 0.0;
  for (const Entry& entry : entries_) {
    if (std::optional<Variant> value = calculate(*entry.par)) {
      value_ = std::move(*value);
      return;
    }
  }
}

void TQXParagraphList::SortEx(int first, int last, const TQXParagraphListCompare& compare) {
  // Both bounds are inclusive and are cut to the list: -2 and 10 on four entries become 0 and 3,
  // which is 3 - 0 + 1 = 4 entries.
  first = std::max(first, 0);
  last = std::min(last, Count() - 1);
  if (first >= last) return;
  MergeSort(std::span(entries_).subspan(first, last - first + 1),
            [&](const Entry& a, const Entry& b) { return compare(*a.par, *b.par) < 0; });
}

// ---- The rows of a table

void TQXListOfParagraphList::LoadItems(TQXParagraphList& source, TQXListLoadItemsMode mode, int columnNr) {
  // Only the unbroken runs at the two ends become headers and footers; a header row further down
  // is grouped like any other. Rows from an earlier load stay, and the new ones are put behind
  // them.
  auto first = source.entries_.begin();
  auto end = source.entries_.end();
  while (!mode.Has(qxListIgnoreHeaderRows) && first != end && first->par->IsHeaderRow()) ++first;
  while (!mode.Has(qxListIgnoreFooterRows) && first != end && end[-1].par->IsFooterRow()) --end;
  std::move(source.entries_.begin(), first, std::back_inserter(headers_.entries_));
  std::move(end, source.entries_.end(), std::back_inserter(footers_.entries_));
  // The exchange sets first to end, so the grouping loop below finds no rows.
  if (mode.Has(qxListSimpleDataRows))
    std::move(std::exchange(first, end), end, std::back_inserter(data_.entries_));

  RowGrouping grouping(mode, columnNr);
  for (TQXParagraphList* group = nullptr; first != end; ++first) {
    const TParagraph& row = *first->par;
    // An open group without entries holds at most its linked row, so the next row joins it
    // unasked.
    if (!group || (group->Count() > 0 && !grouping.Continues(row))) {
      group = &groups_.emplace_back();
      group->toBottom_ = grouping.RestIsOneGroup();
    }
    // Only the first row of a group can become its linked row. A second flagged row right after it
    // becomes an ordinary entry, and it is the one the following rows are compared with.
    if (group->Count() == 0 && !group->LinkedWithNext() &&
        (row.AGetDef(attr::ParFlags, 0) & kLinkedWithNext)) {
      group->linkedWithNext_ = std::move(*first);
      continue;
    }
    if (group->Count() == 0) grouping.StartWith(row);
    group->entries_.push_back(std::move(*first));
  }
  // The source still lists the raw pointers of the rows that were moved out.
  source.Clear();
}

void TQXListOfParagraphList::WriteItems(TQXParagraphList& dest) {
  headers_.MoveAllTo(dest);
  data_.MoveAllTo(dest);
  for (TQXParagraphList& group : groups_) group.MoveAllTo(dest);
  footers_.MoveAllTo(dest);
  groups_.clear();
}

void TQXListOfParagraphList::Sort(const TQXParagraphListCompare& compare, int column,
                                  TQXParagraphCompareModes mode, const TParagraph* templateRow) {
  data_.SortEx(compare);
  if (mode.Has(qxSortSubElements)) {
    // The order of the groups stays. A group with no row made from templateRow has no number to
    // find and is skipped under qxCompareNumbers.
    for (TQXParagraphList& group : groups_)
      if (!mode.Has(qxCompareNumbers) || HasNumberInColumn(group.First(templateRow), column))
        group.SortEx(compare);
    return;
  }
  // Whole groups move, linked row included, so a reference from Get() may afterwards see another
  // group.
  MergeSort(std::span(groups_), [&](const TQXParagraphList& a, const TQXParagraphList& b) {
    if (a.ToBottom() || b.ToBottom()) return !a.ToBottom();
    TParagraph* first = a.First(templateRow);
    TParagraph* second = b.First(templateRow);
    // A group without a judging row counts as equal to every ordinary group. That is no consistent
    // order, which MergeSort tolerates.
    return first && second && compare(*first, *second) < 0;
  });
}

void TQXListOfParagraphList::Filter(const TQXParagraphListCheckFilter& passes, bool additive,
                                    const TParagraph* templateRow) {
  data_.Filter(passes, additive, templateRow);
  for (TQXParagraphList& group : groups_) {
    // A group may consist of a linked row alone, and Get(0) would throw.
    if (group.Count() == 0) continue;
    const bool hidden = !passes(*group.Get(0));
    group.Filter(passes, additive, templateRow);
    // A failing first row hides all entries. If it passes, an additive filter keeps what
    // group.Filter has just hidden, while a plain one shows the whole group.
    if (hidden || !additive) group.HideAll(hidden);
  }
}

int TQXListOfParagraphList::CountAll() const {
  int count = headers_.Count() + data_.Count() + footers_.Count();
  for (const TQXParagraphList& group : groups_) count += group.Count();
  return count;
}

}  // namespace vexa
