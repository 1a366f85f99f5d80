// Making tables and other groups of paragraphs.
#include <algorithm>
#include <utility>

#include "editor/editor.h"
#include "editor/tables/table_change.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/scope_exit.h"
#include "wordproc/core/tables/row_builder.h"

namespace vexa {

namespace {

constexpr int kNewLineWidth = 10;  // twips
constexpr int kIndentColumnPC = 200;
// Table, row and cell each take one level of nesting.
constexpr int kLevelsOfATable = 3;

int CountOf(TQXTableAddOptions options, std::initializer_list<TQXTableAddOption> wanted) {
  return static_cast<int>(std::ranges::count_if(wanted, [&](auto option) { return options.Has(option); }));
}

// The rows of one TableAdd.
class RowsBuilder {
 public:
  // Without afterRow the table is new and the rows go to its end; with it they follow that row.
  // request is held by reference and must outlive the builder.
  RowsBuilder(TParagraph& table, TParagraph* afterRow, const TableRequest& request, uint32_t charAttr)
      : table_(table),
        request_(request),
        options_(request.options),
        charAttr_(charAttr),
        columns_(std::max(request.colCount, 1)),
        ownsTable_(!afterRow),
        endsTable_(!afterRow || !afterRow->NextPar()),
        lastRow_(afterRow ? afterRow : table.LastChild()) {}

  // Adds headers, then numbered rows, then footers. abort is a reference because the text callback
  // can set the flag it refers to, which is looked at before each row.
  void Build(const bool& abort) {
    // Also runs when the callback throws, so that a half-made row is handed to the table and
    // recorded in rows_.
    const ScopeExit finish([&] { EndRow(); });
    const int headers =
        CountOf(options_, {qxtblCreateHeaderRow, qxtblCreateSubHeader, qxtblCreateSubHeader2});
    int footers =
        CountOf(options_, {qxtblCreateFooterRow, qxtblCreateSummaryFooter, qxtblCreateSummaryFooter2});
    // The last header also ends the table if neither rows nor footers follow. With rowCount 0, two
    // headers and no footer, that is the second one.
    for (int i = 0; i < headers && !abort; ++i)
      AddRow(kHeaderRowNr, request_.rowCount < 1 && !footers && i + 1 == headers);
    for (int nr = 1; nr <= request_.rowCount && !abort; ++nr) AddRow(nr, !footers && nr == request_.rowCount);
    // After an abort only the last footer is still added, and only if a footer row was asked for,
    // so that a table cut short still ends properly.
    for (; footers > 0; --footers)
      if (!abort || (footers == 1 && options_.Has(qxtblCreateFooterRow))) AddRow(kFooterRowNr, footers == 1);
    // After an abort the row meant to be last, with its bottom line, may never have come, so the
    // line is drawn below the row that did.
    if (!rows_.empty() && Framed() && endsTable_ && (abort || ownsTable_)) DrawLineBelow(*lastRow_);
  }

  const std::vector<TParagraph*>& Rows() const { return rows_; }

 private:
  bool Framed() const { return options_.Has(qxtblActivateBorders); }

  // Makes one numbered row, which can become several table rows when the callback ends a row
  // early. If it does so at column 1 of 3, column 1 stands alone and columns 2 and 3 share the
  // next row, under the same rowNr_.
  void AddRow(int rowNr, bool last) {
    rowNr_ = rowNr;
    StartRow(last);
    const bool followsRowBefore = options_.HasAny({qxtblRowsUseSameWidthPC, qxtblContinueRowSpan});
    // The first row takes its widths from the row the request names. Later ones look at the row
    // before only if an option asks for it.
    row_->SetLastRow(rows_.empty() ? request_.widthSourceRow : followsRowBefore ? lastRow_ : nullptr);
    row_->SetContinueRowSpan(options_.Has(qxtblContinueRowSpan));
    for (int col = 1; col <= columns_; ++col) {
      if (!AddCell(col) || col == columns_) continue;
      CloseOnTheRight();
      EndRow();
      StartRow(last);
      row_->SetLastRow(rows_.empty() ? nullptr : lastRow_);
      // The rest of a divided row continues row spans whatever the options say.
      row_->SetContinueRowSpan(true);
    }
    CloseOnTheRight();
    EndRow();
  }

  // Header and footer rows use the cells' style when they have none of their own.
  void StartRow(bool last) {
    row_ = table_.CreateRow(lastRow_, false);
    const TableStyles& styles = request_.styles;
    const TQXTextStyle* own = rowNr_ == kHeaderRowNr   ? styles.header
                              : rowNr_ == kFooterRowNr ? styles.footer
                                                       : nullptr;
    row_->Assign(own ? own : styles.cells);
    row_->SetRowsUseSameWidthPC(options_.Has(qxtblRowsUseSameWidthPC));
    if (Framed()) {
      // Each cell draws left and top, so neighbours do not double a line. The bottom is added only
      // to a last row that also ends the table, and the right side comes from AddCell or
      // CloseOnTheRight.
      row_->ASet(attr::BorderFlags,
                 kLeftBorderFlag | kTopBorderFlag | (last && endsTable_ ? kBottomBorderFlag : 0));
      row_->ASet(attr::BorderWidth, kNewLineWidth);
    }
    if (!options_.Has(qxtblCreateIndentColumn)) return;
    // The indent cell comes before the numbered columns, so the callback never gets it, and col 1
    // is the second cell of the row.
    TParagraph& indent = *row_->InputCell();
    indent.SetProperty(attr::CELLFlags, kIndentCell).SetProperty(attr::COLWIDTH_PC, kIndentColumnPC);
    indent.ADel(attr::COLWIDTH);
    if (!options_.Has(qxtblActivateBordersInIndentCol)) indent.ASet(attr::BorderFlags, 0);
  }

  // The last column takes what the division leaves: with a whole of 10000, three columns get 3333,
  // 3333 and 3334. Beside an indent column the first gives up 200 and becomes 3133, but it never
  // falls below 200.
  int WidthOf(int col) const {
    const int share = kWholeWidthPC / columns_;
    const int width = col == columns_ ? kWholeWidthPC - share * (columns_ - 1) : share;
    const bool besideIndent = col == 1 && options_.Has(qxtblCreateIndentColumn);
    return besideIndent ? std::max(width - kIndentColumnPC, kIndentColumnPC) : width;
  }

  // True when the callback ends the row behind it.
  bool AddCell(int col) {
    TParagraph& cell = *row_->InputCell();
    if (!options_.Has(qxtblDoNotSetColWidthProperty)) {
      cell.ADel(attr::COLWIDTH);
      cell.ASet(attr::COLWIDTH_PC, WidthOf(col));
    }
    if (!options_.Has(qxtblDontApplyWritingAttr)) cell.SetLoadedCharAttr(charAttr_);
    if (Framed() && col == columns_) cell.ASetAdd(attr::BorderFlags, kRightBorderFlag);
    if (!request_.callBackForText) return false;
    constexpr TQXTextStyleStates kAnswers{qxstLevelEnd, qxstParError};
    // The two states serve as the callback's answer. They are cleared before the call so that an
    // old one is not taken for an answer, and afterwards so that the cell does not keep them.
    cell.SetState(cell.State() - kAnswers);
    request_.callBackForText(rowNr_, col, cell);
    const TQXTextStyleStates answer = cell.State();
    cell.SetState(answer - kAnswers);
    // The answer has been read by now, because cell must not be used once it is deleted.
    if (answer.Has(qxstParError)) row_->DeleteLastCell();
    // True when this cell is not the right end of a full row. If the cell of column 3 of 3 is
    // deleted, column 2 becomes the last and still lacks its right line.
    open_ = answer.Has(qxstParError) || (answer.Has(qxstLevelEnd) && col < columns_);
    return answer.Has(qxstLevelEnd);
  }

  // For a row that does not end with the cell of the last column.
  void CloseOnTheRight() {
    // The mark is cleared in any case, so that it does not reach the next row. A row whose cells
    // were all deleted has no last cell to draw on.
    if (std::exchange(open_, false) && Framed() && row_->LastPar())
      row_->LastPar()->ASetAdd(attr::BorderFlags, kRightBorderFlag);
  }

  // Hands the row to the table and makes it the one that the next row follows. Does nothing when
  // no row is open, as after a normal end of Build.
  void EndRow() {
    if (!row_) return;
    // Asked before row_ is given away. A row without cells is left out of rows_, and lastRow_
    // stays where it was.
    const bool hasCells = row_->FirstRow()->HasChildren();
    TParagraph* row = table_.EndRow(std::move(row_));
    if (!hasCells) return;
    // Collapsible rows lie one level below the request's, but only those with a positive number:
    // with rowGroupLevel 1, row 4 gets level 2.
    const int level = request_.rowGroupLevel + (rowNr_ > 0 && options_.Has(qxtblCreateCollapsibleRows));
    if (level > 0) row->ASet(attr::GROUPLEVEL, level);
    row->Put(paprIsHeader, rowNr_ == kHeaderRowNr);
    row->Put(paprIsFooter, rowNr_ == kFooterRowNr);
    rows_.push_back(lastRow_ = row);
  }

  TParagraph& table_;
  const TableRequest& request_;
  const TQXTableAddOptions options_;
  const uint32_t charAttr_;
  const int columns_;
  const bool ownsTable_, endsTable_;
  TParagraph* lastRow_;
  std::vector<TParagraph*> rows_;
  std::unique_ptr<TQXTableRowStyle> row_;
  int rowNr_ = 0;
  bool open_ = false;
};

// An empty paragraph becomes the table, and any other is followed by it.
bool HoldsOnlyText(const TParagraph& par) {
  return !par.IsTable() && !par.HasChildren();
}

// Gives null when the table would lie too deep. The test stands before the split, so a refusal
// leaves the text untouched.
TParagraph* TableAt(TextPlace at, bool split, bool reuseAnyType, const EditorChange& change) {
  TParagraph& par = *at.par;
  if (par.Depth() + kLevelsOfATable >= kMaxNesting) return nullptr;
  if (split && at.pos < par.CharCount()) par.SplitAt(at.pos);
  // Asked after the split, which may have emptied the paragraph. One that cannot be reused gets a
  // new table made from it, and undo only has to delete that table.
  if (!par.IsEmpty() || par.Has(paprIsTable) || (!HoldsOnlyText(par) && !reuseAnyType)) {
    TParagraph* table = TParagraph::CreateTable(&par);
    change.Save(table, qxuDeletePar, qxutChangeTable);
    return table;
  }
  // Saved whole before it is changed, because undo must bring back the paragraph with its type and
  // properties.
  change.Save(&par, qxuReplaceParTotal, qxutChangeTable);
  par.SetParagraphType(qxIsTable);
  par.SetHidden(false);
  par.ADelAllFromTo(1, attr::kLastPar);
  return &par;
}

// With a text area of 9000, left 500 and right 300, the table starts at 500 and is 8200 wide.
void AlignWithin(TParagraph& table, int left, int right, const TQXRTFSectionProps& page) {
  table.ASet(attr::BoxMarginLeft, left);
  table.ASet(attr::BoxWidth, page.TextAreaWidth() - left - right);
}

}  // namespace

// Opens a bracket: the first table made in it gets the name, and later TableAdd calls with the
// cursor in that table add rows to it.
void EditorTables::BeginTable(std::u16string_view tableName) {
  beginTable_ = beginTableCreate_ = true;
  beginTableName_ = tableName;
}

void EditorTables::EndTable() {
  beginTable_ = beginTableCreate_ = false;
  beginTableName_.clear();
}

// Nothing when the rows are to join the cursor's table, or when a table would lie too deep.
TParagraph* EditorTables::NewTable(TQXTableAddOptions options, const EditorChange& change) {
  // beginTable_ stays on until EndTable, while beginTableCreate_ only says that the bracket's
  // table is still to come.
  const bool opensBracket = beginTable_ && beginTableCreate_;
  TParagraph* table = nullptr;
  if (options.Has(qxtblAppendTableAtEnd)) {
    table = ActiveText()->AppendNewPar(true, qxIsTable);
    change.Save(table, qxuDeletePar, qxutChangeTable);
  } else if (opensBracket || options.Has(qxtblAllowNestedTables) || !TableRow()) {
    // A bracket does not split the paragraph at the cursor, and only a bracket may reuse an empty
    // paragraph of another type.
    table = TableAt(TextCursor()->Place(), !opensBracket,
                    opensBracket && options.Has(qxtblReuseCurrentParIfEmpty), change);
    beginTableCreate_ = false;
  }
  if (table && (opensBracket || (beginTable_ && options.Has(qxtblAppendTableAtEnd))))
    table->SetName(beginTableName_);
  return table;
}

// Returns the first new cell by default, or the table if the options ask for it; null means that
// nothing was added. A free table is owned by the caller, ignores Readonly and is not recorded for
// undo.
TParagraph* EditorTables::TableAdd(const TableRequest& request) {
  const TQXTableAddOptions options = request.options;
  const bool free = options.Has(qxtblCreateTableAsFreeParagraph);
  TQXRTFDataBlock* text = CheckActiveText(true);
  // Reset for each call, so an abort of the last table does not stop this one.
  abortTableAdd = false;
  if (request.rowCount < 1 &&
      !options.HasAny({qxtblCreateHeaderRow, qxtblCreateFooterRow, qxtblCreateDynamicGrid}))
    return nullptr;
  if ((!free && Readonly()) || !CheckHasBody()) return nullptr;
  TQXRTFDataCursor& cursor = *TextCursor();
  // Read before anything moves the cursor or turns the active paragraph into the table.
  const int left = ActiveParagraph()->IndentLeft(), right = ActiveParagraph()->IndentRight();
  const auto align = [&](TParagraph& table, const TParagraph* near) {
    if (options.Has(qxtblAlignWithinCurrentIndents)) AlignWithin(table, left, right, *near->CurrentSection());
  };

  if (free) {
    const UndoOff unrecorded(*RTFData());
    ParagraphPtr table = TParagraph::Create(text);
    table->SetParagraphType(qxIsTable);
    table->SetName(beginTableName_);
    align(*table, ActiveParagraph());
    RowsBuilder(*table, nullptr, request, WritingAttr().CharAttr()).Build(abortTableAdd);
    return table.release();
  }

  TableChange change(*this);
  cursor.HideSelection();
  cursor.SetPlace(PlaceInText(cursor.Place()));
  change.Save(nullptr, qxuStoreCursorPos, qxutChangeTable);
  TParagraph* table = NewTable(options, change);
  // Without a new table the rows go behind the cursor's row.
  TParagraph* afterRow = table ? nullptr : TableRow();
  if (!table && !(table = Table())) return nullptr;
  if (afterRow && options.Has(qxtblAlignWithinCurrentIndents)) change.Save(table, qxuUpdateAttr);
  align(*table, table);

  RowsBuilder builder(*table, afterRow, request, WritingAttr().CharAttr());
  const std::vector<TParagraph*>& rows = builder.Rows();
  {
    // Runs after unrecorded has ended, as it was declared first, so the rows can be recorded
    // again. It also runs when Build throws, so the rows made until then can be undone.
    const ScopeExit settle([&] {
      // Rows of a new table need no record of their own, since undoing the table removes them.
      if (afterRow)
        for (TParagraph* row : rows) change.Save(row, qxuDeletePar, qxutChangeTable);
      if (!afterRow && table->HasChildren()) MoveBreaks(*table, *table->ChildPar());
      cursor.SetPlace(PlaceInText(cursor.Place()));
      change.Done();
    });
    const UndoOff unrecorded(*RTFData());
    builder.Build(abortTableAdd);
  }
  // The callback may have deleted every cell. A table without rows is only kept for a dynamic
  // grid.
  if (!table->HasChildren() && !options.Has(qxtblCreateDynamicGrid)) {
    change.RemoveParagraph(*table);
    return nullptr;
  }

  if (options.Has(qxtblPutCursorAfterTable) && !options.Has(qxtblAppendTableAtEnd)) {
    // The cursor needs a paragraph of text behind the table, so one is made if the table is last
    // or is followed by a table or a group.
    if (!table->NextPar() || !HoldsOnlyText(*table->NextPar()))
      change.Save(table->AppendParagraphAsNext(true), qxuDeletePar, qxutChangeTable);
    cursor.SetPlace({table->NextPar(), 0});
  }
  if (options.HasAny({qxtblAppendTableAtEnd, qxtblCreateDynamicGrid})) return table;
  if (options.Has(qxtblPlaceCursorInLastCell) && !rows.empty()) {
    cursor.SetPlace({rows.back()->LastChild(), 0});
    GetCharAttr();
  }
  if (options.Has(qxtblReturnCreatedTableObject)) return table;
  // With an indent column the first cell is the indent, so the cell at index 1 is returned instead
  // of the one at 0.
  return rows.empty() ? nullptr : rows.front()->Children(options.Has(qxtblCreateIndentColumn));
}

// Cells look like the cursor's paragraph, without its character attributes and with its indents
// limited to suit narrow cells.
TParagraph* EditorTables::AddTable(int colCount, int rowCount, bool border) {
  constexpr int kLargestIndent = 360;  // twips
  if (!CheckHasBody()) return nullptr;
  TQXTextStyle look(RTFProps());
  look.ACopy(ActiveParagraph(), 1, attr::kLastPar);
  look.TabstopAssign(ActiveParagraph());
  look.ADelAllIn({attr::CharFont, attr::CharCharset, attr::CharFontSize, attr::CharEffect, attr::CharStyleON,
                  attr::CharHighlight, attr::UnderlineMode, attr::TextLanguage, attr::CharStyleSheet});
  // The first line may not reach left of the cell, and the right indent may not exceed the left.
  // Indents of 1000 left, -700 first line and 500 right become 360, -360 and 360.
  const int left = std::min(look.AGetDef(attr::IndentLeft, 0), kLargestIndent);
  look.ASetNeutral(attr::IndentLeft, left);
  look.ASetNeutral(attr::IndentFirst,
                   std::max(std::min(look.AGetDef(attr::IndentFirst, 0), kLargestIndent), -left));
  look.ASetNeutral(attr::IndentRight, std::min(look.AGetDef(attr::IndentRight, 0), left));
  // request points to look, which lives until TableAdd has returned.
  TableRequest request{.colCount = colCount, .rowCount = rowCount, .styles = {.cells = &look}};
  request.options.Put(qxtblActivateBorders, border);
  return TableAdd(request);
}

// Builds a paragraph of typeOutside with countInside children. A free group is owned by the
// caller; otherwise it belongs to the text and the pointer is only for use.
TParagraph* EditorTables::AddParagraphs(TQXParagraphType typeOutside, int countInside,
                                        TQXParagraphType typeInside, TQXAddParagraphsOptions options) {
  TQXRTFDataBlock* text = CheckActiveText(true);
  ParagraphPtr group = TParagraph::Create(text);
  group->SetParagraphType(typeOutside);
  for (int i = 0; i < countInside; ++i) group->AppendChild()->SetParagraphType(typeInside);
  if (options.Has(qxtapCreateAsFreeParagraph)) return group.release();
  // Tested after the free case, which does not touch the document. The unused group is deleted
  // here with its ParagraphPtr.
  if (Readonly() || !CheckHasBody()) return nullptr;

  TableChange change(*this);
  HideSelection();
  // Taken before the group is moved into the text, as group is empty afterwards.
  TParagraph* outer = group.get();
  if (const auto [par, pos] = PlaceInText(TextCursor()->Place()); options.Has(qxtapCreateAtEnd)) {
    text->TopLevel().Append(std::move(group));
  } else {
    // Dividing the paragraph first puts the group between its two halves. In a table paragraph the
    // group becomes its first child instead of its neighbour.
    if (pos < par->CharCount()) par->SplitAt(pos);
    par->Has(paprIsTable) ? par->PrependChildren(std::move(group)) : par->SetNextPar(std::move(group));
  }
  change.Save(outer, qxuDeletePar);
  // The inner place wins if both are asked for, and a group without children falls back to the
  // outer one only if that option is set as well.
  if (options.Has(qxtapPutCursorInInner) && outer->HasChildren())
    TextCursor()->SetPlace({outer->ChildPar(), 0});
  else if (options.Has(qxtapPutCursorInOuter))
    TextCursor()->SetPlace({outer, 0});
  change.Done();
  return outer;
}

}  // namespace vexa
