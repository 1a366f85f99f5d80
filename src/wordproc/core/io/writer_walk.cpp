// The walk over the paragraphs of a range. Whatever it opens it closes, wherever the range starts and ends.
#include <algorithm>

#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/lone_cell.h"
#include "wordproc/core/io/writer.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/text_paragraph.h"

namespace vexa {
namespace {

// These end before their children, and WriteLevelEnd follows those.
bool IsLevel(TQXParagraphType type) {
  return type == qxIsXMLTopLevel || type == qxIsXMLSubLevel || type == qxIsReportGroup ||
         type == qxIsTextBoxPar;
}

}  // namespace

// Run picks a way to write the range, and each way ends in Tree, which sends a paragraph to Table,
// Row or Text. Text writes the characters and hands the children to Siblings, which calls Tree
// again. The walk stops through two flags: ended_, set at the last paragraph of the range, and the
// writer's refused_, set when the stream fails. Enclosing paragraphs are still closed after
// either.
class TQXCustomTextWriter::Walk {
 public:
  explicit Walk(TQXCustomTextWriter& writer) : w_(writer), options_(writer.walk_), range_(writer.range_) {}

  void Run() {
    TParagraph *start = range_.startPar, *end = range_.endPar;
    if (!start) return;
    const TStoreOptions store = w_.save.storeOptions;
    const bool enclose = !store.HasAny({soWriteCellsAsParagraphs, soDontWriteOpenTagsAutsideOfStartPar});
    if (start == end || (end && end->ParentPar() == start && !start->IsTable())) {
      if (start == end) return Tree(*start, range_.startPos);
      // The end is a child of the start here. The start gives only its own text, since the next
      // line writes the children up to the end and they would otherwise come twice.
      Text(*start, range_.startPos, {.noChildren = true});
      Siblings(start->ChildPar());
    } else if (AreSiblingsInText()) {
      WriteRange(false);
    } else if (w_.save.onlySelection && w_.save.cellSelection && start->ParentTable()) {
      WriteSelectedCells(TableOfSelectedCells());
    } else if (enclose && end && start->ParentRow() && end->ParentRow() && start->ParentTable() &&
               start->ParentTable() == end->ParentTable()) {
      // A range across cells of one table is widened to whole rows, from the row of the start to
      // that of the end.
      WriteRows(*start->ParentTable(), start->ParentRow(), end->ParentRow());
    } else {
      WriteRange(enclose);
    }
  }

 private:
  struct Manner {
    bool plain = false;  // tables come as paragraphs
    bool noChildren = false;
  };

  // ---- Ranges

  bool AreSiblingsInText() const {
    const TParagraph *start = range_.startPar, *parent = start->ParentPar();
    return range_.endPar && parent && parent == range_.endPar->ParentPar() && IsTextParagraph(*start) &&
           IsTextParagraph(*parent);
  }

  void WriteRange(bool enclose) {
    std::vector<TParagraph*> opened;  // the outermost last
    for (TParagraph* above = range_.startPar->ParentPar(); above && enclose; above = above->ParentPar()) {
      const TQXParagraphType type = above->ParagraphType();
      // Nothing above a text box is opened, nor above a report group if open groups are unwanted;
      // the box or group itself is left out too.
      if (type == qxIsTextBoxPar || (type == qxIsReportGroup && w_.opt.dontWriteOpenGroups)) break;
      opened.push_back(above);
    }
    // The list was gathered from the inside out, so it is read backwards to open the outermost
    // first.
    for (auto above = opened.rbegin(); above != opened.rend(); ++above) Open(**above);

    TParagraph* par = range_.startPar;
    Tree(*par, range_.startPos);
    // Climbs from the start to the top. At each level it writes the siblings that follow and then
    // closes the parent around them: opened[0] is the parent of the start, opened[1] the one above
    // it. Without an end paragraph only the siblings of the start itself are written.
    for (size_t level = 0; par; par = par->ParentPar(), ++level) {
      if (level == 0 || range_.endPar) Siblings(par->NextPar());
      if (level < opened.size()) Close(*opened[level]);
    }
  }

  void WriteRows(TParagraph& table, TParagraph* first, TParagraph* last) {
    // With an empty range no paragraph counts as its start or end, so each row is written whole.
    // The writer's own range stays as it was, because range_ is a copy.
    range_ = {};
    Open(table);
    for (TParagraph* row = first; row; row = row == last ? nullptr : row->NextPar()) Tree(*row);
    Close(table);
  }

  // The range may begin in a table inside one of the cells.
  TParagraph& TableOfSelectedCells() const {
    TParagraph* table = range_.startPar->ParentTable();
    // A later find replaces an earlier one, so the outermost table that fits wins. If none fits,
    // it stays the table around the start.
    for (const TParagraph* par = range_.startPar; par; par = par->ParentPar())
      if (par->Has(paprIsTable) && par->Has(paprCellIsSelected) && par->ParentTable())
        table = par->ParentTable();
    return *table;
  }

  void WriteSelectedCells(TParagraph& table) {
    const auto rowOf = [&](TParagraph* par) {
      while (par && par->ParentPar() != &table) par = par->ParentPar();
      return par;
    };
    // Both rows must be found before the range is emptied on the next line. A paragraph outside
    // the table gives null; with no last row the loop runs to the end of the table.
    TParagraph *first = rowOf(range_.startPar), *last = rowOf(range_.endPar);
    range_ = {};
    Open(table);
    for (TParagraph* row = first; row; row = row == last ? nullptr : row->NextPar()) {
      TParagraph* cell = row->ChildPar();
      while (cell && !cell->Has(paprCellIsSelected)) cell = cell->NextPar();
      // Left before Open, so that a row without selected cells leaves no empty row behind.
      if (!cell) continue;
      Open(*row);
      // Takes one unbroken run of cells: of A, B, C and D with B and C selected, it writes B and
      // C.
      for (; cell && cell->Has(paprCellIsSelected); cell = cell->NextPar()) Tree(*cell);
      Close(*row);
    }
    Close(table);
  }

  // What encloses a range is written without its own text.
  void Open(TParagraph& par) {
    const TQXParagraphType type = par.ParagraphType();
    // Raised before the start of the table is written and lowered in Close after its end, so both
    // see the same level.
    if (type == qxIsTable) ++w_.tableLevel_;
    if (par.IsTable() && !options_.dontSeparateTables) {
      type == qxIsTable ? w_.WriteTable(par, true) : w_.WriteRow(par, true);
    } else if (type >= qxIsTable) {
      Start(par);
    } else if (IsTableCell(par)) {
      // The cell is the outer bracket and its paragraph the inner one. Close therefore ends them
      // in the opposite order.
      if (WritesCells()) w_.WriteCell(par, true);
      if (options_.dontSeparateTables) Start(par);
    }
  }

  void Close(TParagraph& par) {
    const TQXParagraphType type = par.ParagraphType();
    if (par.IsTable() && !options_.dontSeparateTables) {
      type == qxIsTable ? w_.WriteTable(par, false) : w_.WriteRow(par, false);
    } else if (type >= qxIsTable) {
      w_.WriteParagraphEnd(par, type, false);
    } else if (IsTableCell(par)) {
      if (options_.dontSeparateTables) w_.WriteParagraphEnd(par, type, false);
      if (WritesCells()) w_.WriteCell(par, false);
    }
    if (type == qxIsTable) w_.tableLevel_ = std::max(w_.tableLevel_ - 1, 0);
  }

  // ---- The tree

  bool IsTableCell(const TParagraph& par) const { return IsWrittenAsCell(par, range_); }
  bool WritesCells() const { return !options_.dontSeparateTables || options_.needWriteCell; }

  void Siblings(TParagraph* first) {
    for (TParagraph* par = first; par && !ended_ && !w_.refused_; par = par->NextPar()) Tree(*par);
  }

  void Tree(TParagraph& par, int from = 0) { Tree(par, from, Manner{}); }

  void Tree(TParagraph& par, int from, Manner manner) {
    if (w_.save.onlySelection && &par == range_.endPar && &par != range_.startPar && par.IsTable() &&
        range_.endPos == 0) {
      ended_ = true;  // the selection reaches up to the table, not into it
      return;
    }
    const bool brackets = !manner.plain && !options_.dontSeparateTables;
    if (w_.opt.ignoreCollapsedPar && par.Has(paprIsCollapsed)) {
      // The children of a collapsed paragraph are never visited. If the end of the range is among
      // them, the walk has to stop here, or it would run on past the end.
      if (par.Contains(range_.endPar)) ended_ = true;
    } else if (brackets && par.ParagraphType() == qxIsTable) {
      Table(par);
    } else if (brackets && par.ParagraphType() == qxIsTableRow) {
      if (par.HasChildren()) Row(par);
    } else if (IsTableCell(par) && WritesCells()) {
      w_.WriteCell(par, true);
      Text(par, from, manner);
      w_.WriteCell(par, false);
    } else {
      Text(par, from, manner);
    }
    if (&par == range_.endPar) ended_ = true;
  }

  void Table(TParagraph& table) {
    ++w_.tableLevel_;
    // If WriteTable answers false, neither the rows nor the end of the table are written, but the
    // level is still lowered.
    if (w_.WriteTable(table, true)) {
      Siblings(table.ChildPar());
      w_.WriteTable(table, false);
    }
    w_.tableLevel_ = std::max(w_.tableLevel_ - 1, 0);
  }

  void Row(TParagraph& row) {
    // A range may begin at a row whose table was not opened. The row then counts as being at level
    // 1 while it is written.
    const bool outsideTable = w_.tableLevel_ == 0;
    if (outsideTable) w_.tableLevel_ = 1;
    if (w_.WriteRow(row, true)) {
      Siblings(row.ChildPar());
      w_.WriteRow(row, false);
    }
    if (outsideTable) w_.tableLevel_ = 0;
  }

  void Start(TParagraph& par) {
    w_.WriteParagraphStart(par, par.ParagraphType());
    TParagraph* templates = w_.opt.supportTableTemplate && par.IsTable() ? par.TemplatePar() : nullptr;
    if (!templates) return;
    w_.WriteParagraphStart(*templates, qxIsTableTemplateList);
    // Plain keeps Tree from sending a template to Table or Row, so it is written through Text like
    // a paragraph.
    for (TParagraph* each = templates; each; each = each->NextPar()) Tree(*each, 0, {.plain = true});
    w_.WriteParagraphEnd(*templates, qxIsTableTemplateList, true);
  }

  // The start of a cell also starts its text, unless more paragraphs follow that.
  bool NeedsStart(const TParagraph& par) const {
    if (options_.dontSeparateTables || !IsTableCell(par)) return true;
    // A cell that holds nothing but an inner table gets no start of its own; one with text
    // followed by more paragraphs does.
    return par.HasChildren() && (par.CharCount() > 0 || par.ChildPar()->ParagraphType() != qxIsTable);
  }

  void Text(TParagraph& par, int from, Manner manner) {
    const TQXParagraphType type = par.ParagraphType();
    const bool started = NeedsStart(par);
    if (started) Start(par);
    const bool last = &par == range_.endPar && !par.IsTable();
    // Positions are forced into the paragraph: with 5 characters an end of 9 becomes 5. A start
    // behind the end is pulled back to it, and nothing is written.
    const int end = last ? std::clamp(range_.endPos, 0, par.CharCount()) : par.CharCount();
    Characters(par, std::clamp(from, 0, end), end);

    if (last) {
      // A range that stops after 3 of 10 characters leaves the paragraph without an end, unless
      // needEndParInSelections asks for one. Children are not written in this branch, as they lie
      // behind the end.
      const bool reachedEnd = end == par.CharCount() && !options_.isTextWriter;
      if (started && (reachedEnd || options_.needEndParInSelections)) w_.WriteParagraphEnd(par, type, true);
    } else if (!options_.writeParTree && IsLevel(type)) {
      w_.WriteParagraphEnd(par, type, true);
      if (!manner.noChildren) Siblings(par.ChildPar());
      w_.WriteLevelEnd(par);
    } else {
      if (!options_.writeParTree && started && (options_.needEndPar || options_.needWriteCell))
        w_.WriteParagraphEnd(par, type, true);
      if (!manner.noChildren) Siblings(par.ChildPar());
      // With writeParTree the end follows the children, so that paragraphs nest as they do in the
      // document.
      if (options_.writeParTree || options_.dontSeparateTables) w_.WriteParagraphEnd(par, type, true);
    }
  }

  // ---- Characters

  // Only its place is still there.
  static bool IsGone(const TParagraph& par, int pos) { return par.CharAttr(pos) & kCharDeleteMark; }

  void Characters(TParagraph& par, int from, int end) {
    // These two fields tell the writer's methods where the walk is, and they hold only while
    // characters are being written.
    w_.writingPar_ = &par;
    w_.writingPosInPar_ = 0;
    options_.writeSubTexts ? WriteRuns(par, from, end) : WriteOneByOne(par, from, end);
    w_.writingPar_ = nullptr;
    w_.writingPosInPar_ = 0;
  }

  void WriteRuns(TParagraph& par, int from, int end) {
    for (int pos = from; pos < end && !w_.refused_;) {
      w_.writingPosInPar_ = pos;
      if (TQXTextObj* object = par.GetObjectRef(pos)) {
        // Object answers the last position it dealt with, which may be a closing tag further on,
        // so the walk goes on one behind it.
        pos = Object(*object, par, pos, end) + 1;
        continue;
      }
      if (IsGone(par, pos)) {
        ++pos;
        continue;
      }
      const int first = pos;
      const uint32_t index = CharAttrIndex(par.CharAttr(pos));
      while (pos < end && !par.IsCharObject(pos) && !IsGone(par, pos) &&
             CharAttrIndex(par.CharAttr(pos)) == index)
        ++pos;
      // The last position is inclusive. If 0 to 4 share index 2 and 5 has index 3, this call gets
      // 0, 4 and 2.
      w_.WriteParText(par, first, pos - 1, index);
    }
  }

  void WriteOneByOne(TParagraph& par, int from, int end) {
    int line = 0, pos = from;
    for (; pos < end && !w_.refused_; ++pos) {
      w_.writingPosInPar_ = pos;
      TQXTextObj* object = par.GetObjectRef(pos);
      // Comes before the object or character, so that a change of attributes is written ahead of
      // what it applies to.
      Attributes(par, pos, object);
      if (object) {
        const bool interrupts =
            IsSpan(*object) || object->ObjType() == qxobjHyperlink || object->IsStartTag();
        if (options_.spanNoAttr && interrupts) w_.CloseCharAttrTags();
        pos = Object(*object, par, pos, end);
      } else if (const char16_t c = par.CharItem(pos); c != 0 && !IsGone(par, pos)) {
        if (par.CharAttr(pos) & kCharHyphen) w_.WriteHyphen();
        if (!w_.WriteChar(c)) break;
      }
      if (!w_.opt.softLineBreaks) continue;
      while (line < par.LineCount() && par.Lines()[line].charStart <= pos) ++line;
      const bool lineEnds = line < par.LineCount() && par.Lines()[line].charStart == pos + 1;
      if (lineEnds && pos + 1 < end && par.CharItem(pos) != u'\n') w_.WriteChar(u'\n');
    }

    // Index 0 leaves nothing to end. If neither mode below is set, the index carries over, and the
    // next paragraph writes attributes only where they differ.
    if (w_.lastCharAttrIndex_ == 0) return;
    if (options_.modes.Has(qxqxMarkCharAttr)) {
      w_.MarkCharAttrEx(false, std::exchange(w_.lastCharAttrIndex_, 0), &par, pos);
    } else if (options_.modes.Has(qxqxUpdateCharAttrAtParEnd)) {
      w_.lastCharAttrIndex_ = 0;
      w_.UpdateCharAttrEx(0, &par, par.CharCount());
    }
  }

  static bool IsSpan(const TQXTextObj& object) { return object.ObjType() == qxobjSPANStyle; }

  void Attributes(TParagraph& par, int pos, const TQXTextObj* object) {
    const uint32_t index = CharAttrIndex(par.CharAttr(pos));
    const bool changed = par.HasAttr() && index != w_.lastCharAttrIndex_;
    if (object) {
      const bool link = object->ObjType() == qxobjHyperlink;
      if (options_.hyperlinkNoAttr && (link || IsSpan(*object) || object->ObjType() == qxobjBookmark)) {
        w_.CloseCharAttrTags();
        return;
      }
      // The attributes around the start of a link are closed in WriteOneByOne, just before the
      // object is written.
      if (IsSpan(*object) || (options_.spanNoAttr && link && object->IsStartTag())) return;
      if (options_.spanNoAttr && (object->IsEndTag() || (link && changed))) {
        w_.CloseCharAttrTags();
        return;
      }
    }
    if (!changed) return;
    w_.lastCharAttrIndex_ = index;
    options_.modes.Has(qxqxMarkCharAttr) ? w_.MarkCharAttrEx(true, index, &par, pos)
                                         : w_.UpdateCharAttrEx(index, &par, pos);
  }

  // Answers the last position that was dealt with.
  int Object(TQXTextObj& object, TParagraph& par, int pos, int end) {
    const TQXTextObjType type = object.ObjType();
    // An unwanted object counts as dealt with, but only its own position is passed over; text
    // between a pair of tags is still written.
    if ((type == qxobjMergeField && w_.opt.noMergeFields) ||
        (type == qxobjHyperlink && w_.opt.noHyperlinks) || (type == qxobjBookmark && w_.opt.noBookmarks))
      return pos;
    // Cleared for each object, so that a request made during WriteObject holds for that object
    // alone.
    w_.skipToClosingObj_ = false;
    w_.WriteObject(object, par, pos);
    w_.writingPar_ = &par;  // a format may have written the text of a box meanwhile
    if (!w_.skipToClosingObj_) return pos;
    const TextPlace closing = object.GetEndTag({&par, pos});
    if (closing.par != &par || closing.pos <= pos) return pos;
    w_.WriteObject(*par.GetObjectRef(closing.pos), par, closing.pos);
    // With a start tag at 4 and its closing tag at 9, the walk goes on at 10. If the range ends at
    // 7, the answer is 6, so the caller never steps past the end.
    return std::min(closing.pos, end - 1);
  }

  TQXCustomTextWriter& w_;
  const QXWalkOptions& options_;
  QXWriteRange range_;
  bool ended_ = false;  // the last paragraph of the range is written
};

bool TQXCustomTextWriter::WriteParagraphs() {
  // When marking, index 0 means that nothing is marked yet. Otherwise the walk starts from
  // kNoCharAttr, so that even index 0 counts as a change.
  lastCharAttrIndex_ = walk_.modes.Has(qxqxMarkCharAttr) ? 0 : kNoCharAttr;
  Walk(*this).Run();
  // A failed write does not show here; refused_ holds it until CloseOutStream reports it.
  return true;
}

}  // namespace vexa
