// Going through the selection: for callers, for its text, and to tell what it holds.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

namespace {

// Feeds the callbacks of a visitor, of which those left empty are skipped. A callback ends the
// walk through abort_, which is passed by reference. The visitor is only referred to, so it must
// outlive the walk.
class SelectionWalk {
 public:
  explicit SelectionWalk(const SelectionVisitor& visitor) : visitor_(visitor) {}

  void Cells(TParagraph& table) {
    if (Has(qxReportParentTables)) ReportParent(table);
    const TParagraph* lastRow = nullptr;
    ForEachCell(table, [&](TParagraph& cell) {
      if (!cell.Has(paprCellIsSelected)) return;
      // Aborting ends only the current cell; the next selected cell starts afresh.
      abort_ = false;
      // A row is reported once, at its first selected cell, because the last row seen is
      // remembered.
      if (std::exchange(lastRow, cell.ParentPar()) != cell.ParentPar() && Has(qxReportParentRows))
        ReportParent(*cell.ParentPar());
      // The cell is followed by what is nested in it, and each of these paragraphs is reported in
      // the form of a parent.
      for (TParagraph* par = &cell; par && !abort_; par = par->NextWithin(&cell)) {
        ReportParent(*par);
        Characters(*par, 0, par->CharCount());
      }
    });
  }

  void Text(TextSpan span) {
    ReportParentsOf(*span.start.par, *span.end.par);
    for (TParagraph* par = span.start.par; par && !abort_;
         par = par == span.end.par ? nullptr : par->Next()) {
      const bool first = par == span.start.par, last = par == span.end.par;
      const int from = first ? std::max(span.start.pos, 0) : 0;
      // The option silences only the paragraph callback; the characters of the first paragraph are
      // still visited.
      if (visitor_.paragraph && !(first && Has(qxDontReportFirstPar))) {
        if (last && span.end.pos == 0 && Has(qxDontReportEmptyLastPar)) return;
        // A paragraph that the selection runs beyond reports one position more than it has
        // characters, for its break. With 5 characters and start 2 the range is 2 to 6, while the
        // last paragraph ends at the selection's end.
        visitor_.paragraph(*par, false, from, last ? span.end.pos : par->CharCount() + 1, abort_);
      }
      Characters(*par, from, last ? span.end.pos : par->CharCount());
      ReportParentsOf(*par, *span.start.par);
    }
  }

 private:
  bool Has(TQXCallForSelectedTextOption option) const { return visitor_.options.Has(option); }

  void ReportParent(TParagraph& parent) {
    // The flag and the empty range 0 to -1 tell a parent from a paragraph whose text is selected.
    if (visitor_.paragraph && !abort_) visitor_.paragraph(parent, true, 0, -1, abort_);
  }

  void ReportParentsOf(const TParagraph& par, const TParagraph& otherEnd) {
    const auto report = [&](TParagraph* parent, const TParagraph* ofOtherEnd) {
      // With the option, a parent that also encloses the other end is left out, as the selection
      // does not go beyond it.
      if (parent && parent != &par && !(parent == ofOtherEnd && Has(qxNotReportParentsOutsideOfSelection)))
        ReportParent(*parent);
    };
    if (Has(qxReportParentTables)) report(par.ParentTable(), otherEnd.ParentTable());
    if (Has(qxReportParentRows)) report(par.ParentRow(), otherEnd.ParentRow());
  }

  void Characters(TParagraph& par, int from, int to) {
    // InText is asked at every step, so the walk also ends where the text does if that comes
    // before the given end.
    for (int pos = from; pos < to && par.InText(pos) && !abort_; ++pos) {
      if (visitor_.charAttr) Attributes(par, pos);
      if (visitor_.character) {
        const char16_t old = par.CharItem(pos);
        char16_t c = old;
        visitor_.character(c, par, pos, abort_);
        // Only a changed character is written back, so a visitor that just reads leaves the
        // paragraph alone.
        if (c != old) par.SetCharItem(pos, c);
      }
      if (TQXTextObj* object = visitor_.object ? par.GetObjectRef(pos) : nullptr)
        visitor_.object(*object, par, pos, abort_);
    }
  }

  void Attributes(TParagraph& par, int pos) {
    const uint32_t old = par.CharAttr(pos);
    // The option compares with the previous character only, not with all earlier ones: indexes 3,
    // 3, 7, 3 give calls for the first, third and fourth. The start value makes the first
    // character differ from ordinary indexes.
    if (std::exchange(lastIndex_, CharAttrIndex(old)) == CharAttrIndex(old) && Has(qxReportUniqueCharAttr))
      return;
    uint32_t word = old;
    visitor_.charAttr(word, par, pos, abort_);
    if (word != old) par.SetCharAttr(pos, word);
  }

  const SelectionVisitor& visitor_;
  uint32_t lastIndex_ = UINT32_MAX;
  bool abort_ = false;
};

void AddMergeFlags(TQXSelectionContents& contents, const TParagraph& cell) {
  if (cell.Has(paprColMerge)) contents.Add(qxMergedColumns);
  if (cell.Has(paprRowMerge)) contents.Add(qxMergedRows);
}

TQXSelectionContents ContentsOfCells(const TParagraph& table) {
  // Both are assumed at first and removed when a cell speaks against them. With no cell selected
  // the row flag can remain, so the result means something only together with qxSelTableCells.
  TQXSelectionContents contents{qxSelCompleteTable, qxSelCompleteTableRow};
  ForEachCell(table, [&](const TParagraph& cell) {
    const bool selected = cell.Has(paprCellIsSelected);
    // Neighbours in a row that differ show that the row is only partly selected.
    if (cell.PrevPar() && cell.PrevPar()->Has(paprCellIsSelected) != selected)
      contents.Remove(qxSelCompleteTableRow);
    if (!selected) return contents.Remove(qxSelCompleteTable);
    contents.Add(qxSelTableCells);
    AddMergeFlags(contents, cell);
  });
  return contents;
}

void AddObjectKinds(TQXSelectionContents& contents, const TParagraph& par, int from, int to) {
  for (int pos = from; par.HasObjects() && pos < to; ++pos) {
    const TQXTextObj* object = par.GetObjectRef(pos);
    if (!object) continue;
    if (object->ObjType() == qxobjMergeField) contents.Add(qxMergeFields);
    if (object->ObjType() == qxobjHyperlink) contents.Add(qxHyperlinks);
    if (object->ObjType() == qxobjImage) contents.Add(qxImages);
  }
}

}  // namespace

// A given span comes first, then marked cells, then the selection widened to its block edges. With
// none of them no callback is called.
void TQXRTFDataCursor::CallForSelectedText(const SelectionVisitor& visitor, TextSpan span) const {
  SelectionWalk walk(visitor);
  if (span)
    walk.Text(span);
  else if (TParagraph* table = TableOfSelectedCells())
    walk.Cells(*table);
  else if (Selection())
    walk.Text({GetBlockStart(), GetBlockEnd()});
}

std::u16string TQXRTFDataCursor::GetSelText() const {
  constexpr char16_t kEnDash = u'\u2013';
  std::u16string text;
  bool first = true;
  CallForSelectedText({
      .paragraph =
          [&](TParagraph&, bool, int, int, bool&) {
            // The break goes in front of each reported paragraph but the first, so the text does
            // not end with an extra one.
            if (!std::exchange(first, false)) text += u'\r';
          },
      .character = [&](char16_t& c, TParagraph&, int, bool&) { text += c == kEnDash ? u'-' : c; },
  });
  return text;
}

std::u16string TQXRTFDataCursor::GetSelTextW() const {
  std::u16string text;
  bool first = true;
  CallForSelectedText({
      .paragraph =
          [&](TParagraph& par, bool, int, int, bool&) {
            // Empty paragraphs that are not text, such as containers, add no break, and they do
            // not use up the exception for the first one either.
            const bool isText = IsTextParagraph(par) || par.CharCount() > 0;
            if (isText && !std::exchange(first, false)) text += u'\r';
          },
      .character =
          [&](char16_t& c, TParagraph&, int, bool&) {
            // Codes 0 to 7 are dropped, while tabs and line breaks stay. Unlike in GetSelText, an
            // en dash is kept.
            if (c >= u'\b') text += c;
          },
  });
  return text;
}

TQXSelectionContents TQXRTFDataCursor::SelectionContents() const {
  // Marked cells answer the question by themselves. If the table turns out to have none, the span
  // is examined instead.
  if (const TParagraph* table = TableOfSelectedCells())
    if (const TQXSelectionContents cells = ContentsOfCells(*table); cells.Has(qxSelTableCells)) return cells;

  const TextSpan span{GetBlockStart(), GetBlockEnd()};
  // Merges are gathered apart, because they are added only if the span turns out to hold table
  // cells.
  TQXSelectionContents contents, merges;
  ForEachPiece(span, [&](const TParagraph& par, int from, int to) {
    AddObjectKinds(contents, par, from, to);
    // The last paragraph counts only for the objects in it; being a cell there does not mean that
    // the cell is covered.
    if (&par == span.end.par) return;
    const bool isCell = par.Has(paprIsTable);
    if (isCell) AddMergeFlags(merges, par);
    // The cell in which the selection starts does not count, as the selection may hold only text
    // inside it. Any further cell, or a row, does.
    if ((isCell && &par != span.start.par) || par.ParagraphType() == qxIsTableRow)
      contents.Add(qxSelTableCells);
    if (par.ParagraphType() == qxIsTable) contents.Add(qxSelCompleteTable);
  });
  if (!contents.Has(qxSelTableCells)) return contents;
  // Table cells were found, so at least one paragraph was visited and both ends are set. The whole
  // text is reported only when both ends lie at the top level.
  if (!span.start.par->ParentPar() && !span.end.par->ParentPar() && CoversBlock(span))
    contents.Add(qxSelAllText);
  return contents | merges | TQXSelectionContents{qxSelStandardText, qxSelParagraphBreaks};
}

}  // namespace vexa
