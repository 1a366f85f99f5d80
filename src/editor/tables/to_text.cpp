// Tables become paragraphs.
#include <utility>

#include "editor/editor.h"
#include "editor/tables/table_change.h"
#include "wordproc/core/paragraph/look.h"

namespace vexa {

namespace {

// The table's own paragraph becomes the first line, and the others follow it.
class TableFlattener {
 public:
  // The table's own paragraph is the first line, so text moves into it while the rows still hang
  // below it as children.
  TableFlattener(TParagraph& table, TQXConversionMode mode, std::u16string_view other)
      : table_(table), mode_(mode), other_(other), line_(&table) {}

  // Returns the last line.
  TParagraph* Run() {
    // Read once up front, as StartColumn compares each column's start with it.
    textWidth_ = table_.Document()->Header()->TextAreaWidth();
    for (TParagraph* row = table_.ChildPar(); row; row = row->NextPar()) {
      // The first row has no predecessor and writes into the table's own paragraph. Each later row
      // begins a new line.
      if (row->PrevPar()) NewLine();
      MoveBreaks(*row, *line_);
      Flatten(*row);
    }
    // The cells are let go only now, after Flatten has moved their text out of them.
    table_.SetChildPar(nullptr);
    table_.SetParagraphType(qxIsSTDPar);
    // This has to come after the rows, because StartColumn still reads BoxWidth from the table.
    DropWidths();
    table_.Exclude(paprGridTable);
    table_.MarkStale();
    return line_;
  }

 private:
  struct Cell {
    std::vector<TParagraph*> parts;
    int width;
  };

  // A table that is made of the first line later has a place and a width of its own.
  void DropWidths() {
    // The codes are gathered first and deleted together afterwards, so the words do not change
    // while they are walked.
    std::vector<uint8_t> codes;
    for (const uint32_t word : table_.Words())
      if (attr::OwnerOf(AttrCode(word)) == AttrOwner::Table) codes.push_back(AttrCode(word));
    table_.ADelAllIn(codes);
  }

  bool Multiline() const { return mode_ == qxconTabsMultiline || mode_ == qxconTabsMultilineEx; }
  bool WithTabs() const { return Multiline() || mode_ == qxconTabs; }

  void NewLine() {
    line_ = line_->AppendParagraphAsNext();
    line_->TabstopClear();
  }

  static std::vector<TParagraph*> PartsOf(TParagraph& cell) {
    std::vector<TParagraph*> parts;
    for (TParagraph* par = &cell; par; par = par->NextWithin(&cell)) parts.push_back(par);
    // Its text can stand below the cell alone.
    if (parts.size() > 1 && cell.CharCount() == 0) parts.erase(parts.begin());
    return parts;
  }

  static void CutAtLines(TParagraph& cell) {
    for (TParagraph* par : PartsOf(cell)) {
      const std::vector<TLine> lines = par->Lines();
      // Cuts from the last line back to the second, so the starts of earlier lines stay valid.
      // With lines at 0, 40 and 75 it splits at 75 and then at 40. The line starts come from the
      // layout, which the callers bring up to date first.
      for (size_t i = lines.size(); i-- > 1;) par->SplitAt(lines[i].charStart);
    }
  }

  // Collects the cells that count and then writes them from left to right. In the multiline modes
  // this happens once for each part of the tallest cell: cells with 1 and 3 parts give three
  // lines. Other modes take a single pass.
  void Flatten(TParagraph& row) {
    std::vector<Cell> cells;
    size_t passes = 1;
    for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) {
      if (WithTabs() && cell->Has(paprColMerge) && cell->IsEmpty()) continue;  // its tab would lead nowhere
      if (mode_ == qxconTabsMultilineEx) CutAtLines(*cell);
      cells.push_back({PartsOf(*cell), cell->IsWidthTw()});
      if (Multiline()) passes = std::max(passes, cells.back().parts.size());
    }
    for (size_t pass = 0; pass < passes; ++pass) {
      if (pass > 0) NewLine();
      int x = 0;
      for (const Cell& cell : cells) {
        // Passes the left edge of the cell and moves x on to its right edge. Widths of 2000, 3000
        // and 1000 start columns at 0, 2000 and 5000.
        StartColumn(std::exchange(x, x + cell.width));
        Write(cell, pass);
        // A cell that has no part left for this pass still gets its separator, which keeps the
        // later cells in their columns.
        Separate();
      }
    }
  }

  void StartColumn(int x) {
    if (WithTabs() && x > 0) line_->TabstopAdd(x, tkLeft);
    // A column that starts beyond the text area widens the line by a negative indent: a table of
    // 12000 in a text area of 9000 gives -3000.
    if (const int width = table_.AGetDef(attr::BoxWidth, 0); width > 0 && x > textWidth_)
      line_->SetIndentRight(textWidth_ - width);
  }

  void Write(const Cell& cell, size_t pass) {
    for (size_t i = 0; i < cell.parts.size(); ++i) {
      if (Multiline() && i != pass) continue;
      // Without multiline, the parts of a cell share one line, so "a" and "b" become "a b".
      if (!Multiline() && i > 0) line_->Append(u" ");
      TParagraph& part = *cell.parts[i];
      // Must come before the text is moved, because it tells the first text of a line by the line
      // being empty.
      LookLike(part);
      part.MoveChar(0, part.CharCount(), *line_, line_->CharCount());
    }
  }

  // A line looks like its first cell, and the text of the others as it did in theirs.
  void LookLike(TParagraph& part) {
    if (line_->CharCount() > 0) return KeepCharacterLook(part, *line_, true);
    line_->TakeLook(part, LookPart::Layout);
    line_->TabstopClear();
  }

  void Separate() {
    if (mode_ == qxconOther)
      line_->Append(other_);
    else if (mode_ != qxconParagraphs)
      line_->AppendChar(WithTabs() ? u'\t' : u';', 0);
    else if (line_->CharCount() > 0)
      NewLine();
  }

  TParagraph& table_;
  const TQXConversionMode mode_;
  const std::u16string_view other_;
  TParagraph* line_;
  int textWidth_ = 0;
};

}  // namespace

void EditorTables::FlattenTable(TParagraph& table, TQXConversionMode mode, std::u16string_view other) {
  TableChange change(*this);
  HideSelection();
  change.Save(nullptr, qxuStoreCursorPos, qxutChangeObject);
  change.Save(&table, qxuReplaceParTotal, qxutChangeObject);
  TParagraph* last = nullptr;
  {
    const UndoOff unrecorded(*RTFData());
    std::vector<TParagraph*> tables;
    for (TParagraph* par = &table; par; par = par->NextWithin(&table))
      if (IsTablePar(par)) tables.push_back(par);
    for (auto each = tables.rbegin(); each != tables.rend(); ++each) {
      // Lines take their text from the cells side by side.
      if (mode == qxconTabsMultiline || mode == qxconTabsMultilineEx)
        ForEachCell(**each, [&](TParagraph& cell) { change.RemovePairsLeaving(cell, **each); });
      last = TableFlattener(**each, mode, other).Run();
    }
  }
  for (TParagraph* line = &table; line != last;)
    change.Save(line = line->NextPar(), qxuDeletePar, qxutChangeObject);
  change.Done();
}

bool EditorTables::ConvertTableToText(TQXConversionMode mode, std::u16string_view other, TParagraph* table) {
  if (!table) table = Table();
  if (!IsTablePar(table) || Readonly()) return false;
  UpdateLayout();
  FlattenTable(*table, mode, other);
  return true;
}

int EditorTables::ConvertTablesToText(TQXConversionMode mode, std::u16string_view other) {
  if (Readonly()) return 0;
  UpdateLayout();
  const EditorChange oneStep(*this);
  int count = 0;
  for (TParagraph* par = FirstPar(); par; par = par->NextPar()) {
    if (!IsTablePar(par)) continue;
    FlattenTable(*par, mode, other);
    ++count;
  }
  return count;
}

}  // namespace vexa
