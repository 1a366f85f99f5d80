// Merging and splitting cells, rows and tables.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/tables/asked_width.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

constexpr int kIndentCellWidth = 288;

bool WantsTableUndo(const TParagraph& par) {
  return RecordsUndo(par) || EngineWantsUndo(par);
}

// One record for all that an operation does inside a row or table.
void SaveWhole(TParagraph& part) {
  if (WantsTableUndo(part)) part.Document()->UndoBufferSaveTo(&part, qxuReplaceParTotal, qxutAny);
}

bool IsIndentCell(const TParagraph* cell) {
  return cell && (cell->AGetDef(attr::CELLFlags, 0) & kIndentCell);
}

bool IsContinued(const TParagraph& cell) {
  return cell.NextPar() && cell.NextPar()->Has(paprColMerge);
}

void PassSelectionEnd(TParagraph& from, TParagraph& to) {
  TQXRTFDataCursor* cursor = CursorOf(from);
  if (cursor && cursor->BlockE().par == &from)
    cursor->SetBlockE({&to, std::min(cursor->BlockE().pos, to.CharCount())});
}

void CountSelectedCells(const TParagraph& cell, int change) {
  if (TQXRTFDataCursor* cursor = CursorOf(cell))
    cursor->SetParBlockCount(std::max(cursor->ParBlockCount() + change, 0));
}

void AddWidthOf(const TParagraph& other, TParagraph& cell) {
  const AskedWidth own = AskedWidth::Of(cell), added = AskedWidth::Of(other);
  if (own.IsAny() && added.IsAny()) {
    (own + added).PutOn(cell);
  } else if (const int width = (own.twips > 0 ? own.twips : cell.CellWidthTwips()) +
                               (added.twips > 0 ? added.twips : other.CellWidthTwips());
             width > 0) {
    AskedWidth{width}.PutOn(cell);
  }
  cell.ASet(attr::GridSpan,
            std::max(cell.AGetDef(attr::GridSpan, 1), 1) + std::max(other.AGetDef(attr::GridSpan, 1), 1));
}

TParagraph* HalveCell(TParagraph& cell) {
  TParagraph& half = *cell.AppendNewCell();
  half.SetLoadedCharAttr(cell.LoadedCharAttr());
  half.Put(paprColMerge, cell.Has(paprColMerge));
  if (cell.Has(paprCellIsSelected)) {
    half.IncludeProps({paprCellIsSelected, paprIsSelected});
    CountSelectedCells(cell, 1);
    PassSelectionEnd(cell, half);
  }
  if (const AskedWidth asked = AskedWidth::Of(cell); asked.IsAny()) {
    const AskedWidth kept{asked.twips / 2, asked.share / 2};
    kept.PutOn(cell);
    (asked - kept).PutOn(half);
  }
  half.layout.isWidth = cell.layout.isWidth / 2;
  cell.layout.isWidth -= half.layout.isWidth;
  return &half;
}

// The cells of a merged group get equal parts of its width; the first one takes what is left over.
void ShareGroupWidth(const std::vector<TParagraph*>& group) {
  TParagraph& first = *group.front();
  const int count = static_cast<int>(group.size());
  AskedWidth total;
  for (const TParagraph* cell : group) total = total + AskedWidth::Of(*cell);
  const auto partOf = [&](int sum, bool isFirst) { return sum / count + (isFirst ? sum % count : 0); };
  const int formatted = first.layout.isWidth;
  for (TParagraph* cell : group) {
    cell->TakeLook(first);
    cell->layout.isWidth = partOf(formatted, cell == &first);
    cell->MarkStale();
    if (total.IsAny())
      AskedWidth{partOf(total.twips, cell == &first), partOf(total.share, cell == &first)}.PutOn(*cell);
  }
}

// Returns the first cell of the second part.
TParagraph* BreakUpGroup(TParagraph& first, bool intoTwoGroups) {
  std::vector<TParagraph*> group{&first};
  while (IsContinued(*group.back())) group.push_back(group.back()->NextPar());
  const bool closedOnTheRight = (WithSidesOfBox(first.AGetDef(attr::BorderFlags, 0)) & kRightBorderFlag) ||
                                (WithSidesOfBox(group[1]->AGetDef(attr::BorderFlags, 0)) & kLeftBorderFlag);
  ShareGroupWidth(group);
  if (closedOnTheRight && !group.back()->NextPar())
    group.back()->ASetAdd(attr::BorderFlags, kRightBorderFlag);
  TParagraph* second = group[intoTwoGroups ? group.size() / 2 : 1];
  for (TParagraph* cell : group) cell->Put(paprColMerge, intoTwoGroups && cell != &first && cell != second);
  for (TParagraph* cell : group) cell->Put(paprColMergeFirst, !cell->Has(paprColMerge) && IsContinued(*cell));
  return second;
}

void SplitTemplateRow(TParagraph& cell, TQXSplitRowMode mode) {
  const TParagraph* row = cell.ParentPar();
  for (const TParagraph* each : {row, static_cast<const TParagraph*>(row->NextPar())}) {
    for (const TParagraph* other = each ? each->ChildPar() : nullptr; other; other = other->NextPar())
      if (other->HasSourceTemplate()) other->SourceTemplate()->layout.isWidth = other->layout.isWidth;
  }
  cell.SourceTemplate()->SplitRow(mode | TQXSplitRowMode{qxDontModifyTemplate, qxDontFreeRows});
}

TParagraph& NewRowBelow(TParagraph& row, const TParagraph& splitCell, TQXSplitRowMode mode) {
  TParagraph& below = *row.AppendNewRow();
  below.SetProp(row.Prop() - TParProp{paprNewPage, paprNewSection});
  TParagraph* first = row.ChildPar();
  if (IsIndentCell(first) && first != &splitCell && !mode.Has(qxDontCopyIndentCells)) {
    below.AppendChild(first->DuplicateUnlinked(
        {.copyText = true, .copyChildren = true, .modes = {qxParCopyName, qxParCopyStyles}}));
  } else if (mode.Has(qxAddIndentCell)) {
    below.AppendNewCell(true)
        ->SetProperty(attr::CELLFlags, kIndentCell)
        .SetProperty(attr::COLWIDTH, kIndentCellWidth);
  }
  return below;
}

// The cells from `first` to `last` lose their widths to the one on their left.
void LeaveWidthsBehind(TParagraph& first, const TParagraph& last) {
  int share = 0;
  int width = 0;
  for (const TParagraph* cell = &first; cell != last.NextPar(); cell = cell->NextPar()) {
    share += cell->AGetDef(attr::COLWIDTH_PC, 0);
    width += cell->AGetDef(attr::COLWIDTH, cell->IsWidthTw());
  }
  if (TParagraph* left = first.PrevPar()) {
    const int tableWidth = first.ParentTable()->IsWidthTw();
    const int ownShare = tableWidth > 0 ? Round(double(left->IsWidthTw()) / tableWidth * kWholeWidthPC) : 0;
    if (share > 0)
      left->ASet(attr::COLWIDTH_PC, left->AGetDef(attr::COLWIDTH_PC, ownShare) + share);
    else
      left->ASet(attr::COLWIDTH, left->AGetDef(attr::COLWIDTH, left->IsWidthTw()) + width);
  }
  for (TParagraph* cell = &first; cell != last.NextPar(); cell = cell->NextPar())
    cell->ADelAllIn({attr::COLWIDTH, attr::COLWIDTH_PC});
}

template <class Visit>
void ForCellsOf(TParagraph& root, Visit visit) {
  for (TParagraph* par = &root; par; par = par->IsTable() ? par->NextWithin(&root) : par->NextAfter(&root))
    if (par->ParagraphType() == qxIsSTDPar) visit(*par);
}

}  // namespace

// The other cell's text goes into the receiver when that is empty, else into a new last paragraph of this
// cell.
void TParagraph::TakeContentOf(TParagraph& cell, TParagraph& receiver) {
  TParagraph* lastBefore = LastChild();
  if (cell.CharCount() > 0) {
    TParagraph* holder = &receiver;
    if (!receiver.IsEmpty()) {
      holder = AppendChild();
      holder->TakeLook(cell, LookPart::Layout);
      LeaveBorders(*holder);
      holder->SetName(cell.Name());
    } else if (receiver.CharCount() == 0) {
      TakeLookOfContent(receiver, cell);
    }
    cell.MoveTail(0, *holder, 0);
  }
  AppendChildren(cell.UnlinkChildren());
  layout.isWidth += std::exchange(cell.layout.isWidth, 0);
  for (TParagraph* par = lastBefore ? lastBefore->next_ : ChildPar(); par; par = par->next_) {
    par->layout.isWidth = layout.isWidth;
    par->MarkStale();
  }
  MarkStale();
}

void TParagraph::MergeCell(bool keepMergedColumn) {
  TParagraph* cell = Cell();
  if (!cell || !cell->next_ || !cell->ParentRow()) return;
  TParagraph& right = *cell->next_;
  SaveWhole(*cell->ParentRow());
  const UndoPause pause(*this);
  if (!keepMergedColumn) AddWidthOf(right, *cell);
  // A continuation cell shows nothing, so the first of its group takes the text.
  TParagraph* start = cell;
  while (start->Has(paprColMerge) && start->prev_) start = start->prev_;
  start->TakeContentOf(right, start == cell ? *this : *start);
  if (keepMergedColumn) {
    start->Include(paprColMergeFirst);
    right.Include(paprColMerge);
    right.Exclude(paprColMergeFirst);
    return;
  }
  if (right.Has(paprCellIsSelected)) {
    if (cell->Has(paprCellIsSelected)) CountSelectedCells(right, -1);
    cell->Include(paprCellIsSelected);
    PassSelectionEnd(right, *cell);
  }
  right.DeleteParagraph();
}

TParagraph* TParagraph::SplitCell(int pos, TQXSplitCellMode mode) {
  TParagraph* cell = Cell();
  if (!cell) return nullptr;
  const bool startsGroup = !cell->Has(paprColMerge) && IsContinued(*cell);
  if (!startsGroup && mode.Has(qxOnlySplitMergedCells) && !mode.Has(qxSplitCreateBefore)) return nullptr;
  SaveWhole(*cell->parent_);
  const UndoPause pause(*this);
  TParagraph* other = nullptr;
  if (mode.Has(qxSplitCreateBefore)) {
    other = cell->SetPrevPar(NewParagraphFor(*cell));
    other->Include(paprIsTable);
    other->loadedCharAttr_ = loadedCharAttr_;
  } else {
    other = startsGroup ? BreakUpGroup(*cell, !mode.Has(qxSplitDontBreakUpInGroups)) : HalveCell(*cell);
  }
  // What follows the characters that move goes with them, or a pair of objects could close before it opens.
  if (pos < cell->CharCount() && !mode.Has(qxSplitCreateBefore))
    other->PrependChildren(cell->UnlinkChildren());
  cell->MoveTail(std::clamp(pos, 0, cell->CharCount()), *other, 0);
  cell->MarkStale();
  return other;
}

TParagraph* TParagraph::SplitRow(TQXSplitRowMode mode) {
  TParagraph* cell = Cell();
  if (!cell || !IsRow(cell->parent_)) return nullptr;
  TParagraph& row = *cell->parent_;
  const bool intoNextRow = IsRow(row.next_) && mode.HasAny({qxAppendToNextRow, qxPrependToNextRow});
  if (!intoNextRow && row.ChildrenCount() == 1) return nullptr;
  // Undo cannot find template rows, and they are split from the rows that are made of them.
  if (row.FirstSibling() == cell->ParentTable()->ChildPar()) SaveWhole(*cell->ParentTable());
  const UndoPause pause(*this);

  // The widths of generated cells are those of their templates, and must move only once.
  if (cell->HasSourceTemplate() && !mode.Has(qxDontModifyTemplate))
    SplitTemplateRow(*cell, mode);
  else
    LeaveWidthsBehind(*cell, mode.Has(qxOnlyMoveOneCell) ? *cell : *row.LastChild());

  TParagraph& target = intoNextRow ? *row.next_ : NewRowBelow(row, *cell, mode);
  ParagraphPtr moved = cell->TakeOutUpTo(mode.Has(qxOnlyMoveOneCell) ? *cell : *row.LastChild());
  TParagraph* after = target.LastChild();
  if (intoNextRow && mode.Has(qxPrependToNextRow))
    after = IsIndentCell(target.ChildPar()) ? target.ChildPar() : nullptr;
  target.NeedChildren().Insert(after, std::move(moved));
  row.IncludeProps({paprMustInit, paprMustReformat});
  target.IncludeProps({paprMustInit, paprMustReformat});
  if (!row.HasChildren() && !mode.Has(qxDontFreeRows)) row.DeleteParagraph();
  return cell;
}

TParagraph* TParagraph::SplitTable(bool beforeRow) {
  TParagraph* table = IsRow(this) ? ParentTable() : nullptr;
  if (!table) throw Error("SplitTable must be executed with row paragraphs");
  SaveUndo(*table, qxuReplaceParTotal, qxutAny);
  ParagraphPtr created = NewParagraphFor(*this, qxIsTable);
  TParagraph& other = *created;
  TakeLookOfTable(other, *table);
  TParagraph* lastKept = beforeRow ? prev_ : this;
  other.AppendChild(
      lastKept && lastKept->next_
          ? lastKept->next_->UnlinkParagraphList()
          : (lastKept ? lastKept : this)->CreateCopyList(false, {qxParCopyName, qxParCopyStyles}));
  lastKept ? table->SetNextPar(std::move(created)) : table->SetPrevPar(std::move(created));
  SaveUndoOfInserted(other, other);
  return &other;
}

void TParagraph::CellSelectionAdd() {
  TQXRTFDataCursor* cursor = CursorOf(*this);
  ForCellsOf(*this, [&](TParagraph& cell) {
    if (cell.Has(paprCellIsSelected)) return;
    cell.prop_ = cell.prop_ | TParProp{paprIsSelected, paprCellIsSelected};
    if (!cursor) return;
    CountSelectedCells(cell, 1);
    if (!cursor->BlockS()) cursor->SetBlockS({&cell, 0});
    cursor->SetBlockE({&cell, cell.CharCount()});
  });
}

void TParagraph::CellSelectionRemove() {
  ForCellsOf(*this, [](TParagraph& cell) {
    if (!cell.Has(paprCellIsSelected)) return;
    cell.prop_ = cell.prop_ - TParProp{paprIsSelected, paprCellIsSelected};
    CountSelectedCells(cell, -1);
  });
}

}  // namespace vexa
