// Merging, splitting, sorting, clearing and formatting the cursor's table.
#include <algorithm>
#include <utility>

#include "host/cursor/text_cursor.h"
#include "host/paragraph/tree_edits.h"
#include "host/references/host_values.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/properties/style_sheet.h"
#include "wordproc/core/tables/cell_text.h"

namespace vexa {
namespace {

using HostCursor = IQXTextCursor;
constexpr int kLetters = 26;

std::vector<TParagraph*> RowsOfTable(const TParagraph& table) {
  std::vector<TParagraph*> rows;
  for (TParagraph* row = table.ChildPar(); row; row = row->NextPar()) rows.push_back(row);
  return rows;
}

// Rows that lack the cell come last, so that the order is a true one.
int CompareRows(const TParagraph& a, const TParagraph& b, int column, CompareMethod method) {
  const TParagraph *first = a.Children(column), *second = b.Children(column);
  return first && second ? first->ComparePar(*second, method) : (second != nullptr) - (first != nullptr);
}

// Which cells ASetCellProp and ASetCellStyle mean.
struct CellBands {
  int64_t topRows, bottomRows;
  WordBool oddRows, evenRows;
  int firstCol, lastCol;

  // Calls change(cell, column from 1, number of the row between the bands or 0). Returns whether it did.
  template <class Change>
  bool ForEach(const TParagraph* table, Change change) const {
    if (!table) return false;
    const int64_t top = std::abs(topRows), count = table->ChildrenCount();
    // The row behind the top band is never one of the bottom band.
    const int64_t bottomStart = std::max(count - std::abs(bottomRows), top < count ? top + 1 : 0);
    bool any = false;
    int index = 0;
    for (const TParagraph* row = table->ChildPar(); row; row = row->NextPar(), ++index) {
      const int number = index < top || index >= bottomStart ? 0 : static_cast<int>(index - top + 1);
      if (!(number > 0 ? (number % 2 ? oddRows : evenRows) != 0 : (index < top ? topRows : bottomRows) > 0))
        continue;
      int column = 1;
      for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar(), ++column) {
        if ((firstCol != 0 || lastCol != 0) && (column < firstCol || column > lastCol)) continue;
        change(*cell, column, number);
        cell->MarkStale();
        any = true;
      }
    }
    return any;
  }
};

std::u16string LetterOfRow(int number) {
  return number > 0 ? std::u16string(1, static_cast<char16_t>(u'A' + number - 1)) : u"";
}

// Puts the value in place of "%d" or "%s", which may ask for a width and for digits: "%4.2d". Nothing for a
// format that wants something else, or more.
std::optional<std::u16string> FillFormat(std::u16string_view format, char16_t kind,
                                         std::u16string_view value) {
  constexpr int kWidest = 255;
  std::u16string text;
  bool used = false;
  size_t i = 0;
  auto skip = [&](char16_t c) { return i < format.size() && ToLowerLetter(format[i]) == c && ++i; };
  auto number = [&] {
    size_t n = 0;
    for (; i < format.size() && format[i] >= u'0' && format[i] <= u'9'; ++i)
      n = std::min<size_t>(n * 10 + format[i] - u'0', kWidest);
    return n;
  };
  while (i < format.size()) {
    const char16_t c = format[i++];
    if (c != u'%' || skip(u'%')) {
      text += c;
      continue;
    }
    const bool left = skip(u'-');
    const size_t width = number(), digits = skip(u'.') ? number() : 0;
    if (std::exchange(used, true) || !skip(kind)) return std::nullopt;
    std::u16string field(value);
    if (kind == u'd' && field.size() < digits) field.insert(0, digits - field.size(), u'0');
    if (field.size() < width) field.insert(left ? field.size() : 0, width - field.size(), u' ');
    text += field;
  }
  return text;
}

void AppendText(TParagraph& cell, std::u16string_view text) {
  TParagraph& last = LastTextOf(cell);
  RecordChange(last);
  last.Append(text);
  last.MarkStale();
}

void WriteIntoCell(TParagraph& cell, int mode, std::u16string_view text, int number) {
  std::optional<std::u16string> filled;
  if (mode == HostCursor::kStyleIsText) filled = text;
  if (mode == HostCursor::kStyleIsAppendedText) AppendText(cell, WithLineBreaks(text));
  if (mode == HostCursor::kStyleIsNumberFormat) filled = FillFormat(text, u'd', IntToStr16(number));
  if (mode == HostCursor::kStyleIsLetterFormat && number <= kLetters)
    filled = FillFormat(text, u's', LetterOfRow(number));
  if (filled) ReplaceTextOfCell(cell, WithLineBreaks(*filled));
}

void ChangeCell(TParagraph& cell, int mode, int code, int value, int number) {
  switch (mode) {
    case HostCursor::kCellSet: cell.ASet(HostAttrCode(code), value); break;
    case HostCursor::kCellAddBits: cell.ASetAdd(HostAttrCode(code), value); break;
    case HostCursor::kCellRemoveBits: cell.ASetDel(HostAttrCode(code), value); break;
    case HostCursor::kCellAdd:
      cell.ASet(HostAttrCode(code), cell.AGetDef(HostAttrCode(code), 0) + AttrValue(value));
      break;
    case HostCursor::kCellRowNumber: ReplaceTextOfCell(cell, IntToStr16(number)); break;
    case HostCursor::kCellRowLetter:
      if (number <= kLetters) ReplaceTextOfCell(cell, LetterOfRow(number));
      break;
    case HostCursor::kCellDelete: cell.ADel(HostAttrCode(code)); break;
    case HostCursor::kCellClearAttributes: cell.AClear(); break;
    case HostCursor::kCellClearCharacters: ClearCharacterLooks(cell); break;
  }
}

}  // namespace

Status TQXTextCursor::CombineCellHorz(WordBool* done) {
  return MarkSelected(done, [&] { return editor_.CombineCells(); });
}

Status TQXTextCursor::CombineCellVert(WordBool* done) {
  return MarkSelected(done, [&] { return editor_.CombineCellsVertically(); });
}

Status TQXTextCursor::MergeCellHorz(int32_t count, WordBool* done) {
  return MarkSelected(done, [&] {
    if (count == 0) return editor_.CombineCellsVertHorz();
    TParagraph* cell = editor_.TableCell();
    if (!cell || count < 2 || !cell->NextPar()) return false;
    for (int merged = 1; merged < count && (cell = cell->NextPar()); ++merged)
      PutMergeFlag(*cell, paprColMerge);
    return true;
  });
}

Status TQXTextCursor::MergeCellVert(int32_t count, WordBool* done) {
  return MarkSelected(done, [&] {
    if (count == 0) return editor_.CombineCellsVertically();
    TParagraph* cell = editor_.TableCell();
    if (!cell || count < 2 || !cell->RowDown()) return false;
    PutMergeFlag(*cell, paprRowMergeFirst);
    for (int merged = 1; merged < count && (cell = cell->RowDown()); ++merged)
      PutMergeFlag(*cell, paprRowMerge);
    return true;
  });
}

Status TQXTextCursor::TableSplit(WordBool above, WordBool* done) {
  return Edit(done, [&] {
    const TextPlace place = Cursor().Place();
    const Watched<TParagraph> active(place.par);
    if (const TParagraph* cell = editor_.TableCell(); above && cell) {
      const TParagraph* rowAbove = cell->ParentPar()->PrevPar();
      if (!rowAbove || !GoTo(rowAbove->ChildPar())) return false;
    }
    const bool split = editor_.SplitTable(false);
    if (InThisText(active.Get())) PlaceCaret(*active.Get(), place.pos);
    return split;
  });
}

Status TQXTextCursor::TableSort(int32_t skipFirst, int32_t skipLast, int32_t column, int32_t method,
                                WordBool* done) {
  return Edit(done, [&] {
    TParagraph* table = TableAtCursor();
    if (!table) return false;
    const CompareMethod how = static_cast<CompareMethod>(HostEnum(method, kSortDates));
    std::vector<TParagraph*> rows = RowsOfTable(*table);
    const int64_t count = std::ssize(rows);
    int64_t first = std::max(skipFirst, 0), end = count - std::max(skipLast, 0);
    while (skipFirst < 0 && first < count && rows[first]->Has(paprIsHeader)) ++first;
    while (skipLast < 0 && end > 0 && rows[end - 1]->Has(paprIsFooter)) --end;
    const TParagraph* cell = nullptr;  // the column is what stands in line with it
    for (int64_t row = first; row < end && !cell; ++row) cell = rows[row]->Children(column);
    if (end - first < 2 || !cell) return true;
    editor_.TableFilterSort({.rowCompare = [how](TParagraph& a, TParagraph& b, int inColumn,
                                                 auto) { return CompareRows(a, b, inColumn, how); },
                             .mode = {qxListIgnoreHeaderRows, qxListIgnoreFooterRows, qxListSimpleDataRows},
                             .skipFirst = static_cast<int>(first),
                             .skipLast = static_cast<int>(count - end)},
                            cell);
    return true;
  });
}

Status TQXTextCursor::TableClear(int32_t skipTop, int32_t skipBottom, int32_t maxRows, WordBool skipProtected,
                                 WordBool onlyMergeFieldCells, int32_t firstCol, int32_t skipRightCols) {
  return Edit([&] {
    const TParagraph* table = TableAtCursor();
    if (!table) return;
    const std::vector<TParagraph*> rows = RowsOfTable(*table);
    const int64_t first = std::max(skipTop, 0), bound = std::ssize(rows) - 1 - std::max(skipBottom, 0);
    for (int64_t index = first; index < bound; ++index) {
      TParagraph& row = *rows[index];
      if (maxRows != 0 && index - first >= maxRows) {
        RemoveParagraph(row);
        continue;
      }
      for (int column = std::max(firstCol, 0); column < row.ChildrenCount() - std::max(skipRightCols, 0);
           ++column) {
        TParagraph& cell = *row.Children(column);
        if (skipProtected && cell.AGetDef(attr::ParProtected, 0) != 0) continue;
        if (onlyMergeFieldCells && !cell.HasObjects({qxobjMergeField})) continue;
        EmptyCell(cell);
      }
    }
  });
}

Status TQXTextCursor::TableDelete() {
  return Edit([&] {
    TParagraph* table = TableAtCursor();
    if (!table) return;
    TParagraph* beside = table->PrevPar() ? table->PrevPar() : table->NextPar();
    GoTo(beside ? beside : table->ParentPar());
    RemoveParagraph(*table);
  });
}

Status TQXTextCursor::ASetCellProp(int32_t topRows, WordBool oddRows, WordBool evenRows, int32_t bottomRows,
                                   int32_t firstCol, int32_t lastCol, int32_t code, int32_t value,
                                   int32_t mode) {
  return Edit([&] {
    const CellBands bands{topRows, bottomRows, oddRows, evenRows, firstCol, lastCol};
    return bands.ForEach(TableAtCursor(), [&](TParagraph& cell, int column, int number) {
      if (mode == kCellMerge)
        PutFlag(cell, paprColMerge, column > firstCol && cell.PrevPar());
      else
        ChangeCell(cell, mode, code, value, number);
    });
  });
}

Status TQXTextCursor::ASetCellStyle(int32_t topRows, WordBool oddRows, WordBool evenRows, int32_t bottomRows,
                                    int32_t firstCol, int32_t lastCol, WideArgument styleName, int32_t mode) {
  return Edit([&] {
    const CellBands bands{topRows, bottomRows, oddRows, evenRows, firstCol, lastCol};
    const bool named = TableAtCursor() && !WideView(styleName).empty() && mode < kStyleIsText;
    const uint32_t document = editor_.RTFData()->DocumentBit();
    const int style = named ? editor_.RTFProps()->ParStyles().AddFor(document, WideView(styleName))->ID() : 0;
    return bands.ForEach(TableAtCursor(), [&](TParagraph& cell, int, int number) {
      if (mode >= kStyleIsText && mode <= kStyleIsLetterFormat)
        return WriteIntoCell(cell, mode, WideView(styleName), number);
      cell.SetStyle(style, {.parAttr = (mode & kStyleClearsParagraph) != 0,
                            .charAttr = (mode & kStyleClearsCharacters) != 0});
      if (mode & kStyleClearsText) ClearCharacterLooks(cell);
    });
  });
}

}  // namespace vexa
