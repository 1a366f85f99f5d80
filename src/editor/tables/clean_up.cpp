// Tidying up a text that was built or merged: empty paragraphs, blanks and hard line ends.
#include <utility>

#include "editor/editor.h"
#include "editor/tables/table_change.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/text_paragraph.h"

namespace vexa {

namespace {

// The public commands at the end prepare a change, and the helpers above them decide what counts
// as blank and do the walking. Deletions run under a TableChange and a BlockRecording, opened
// before the first paragraph is touched; hiding paragraphs and deleting a page do without them.
// ConditionalDeletion and BreakRemover both go from the last paragraph to the first, the one
// descending into tables, the other joining siblings of one level. Commands finish with
// change.Done().
bool IsText(const TParagraph* par) {
  return par && IsTextParagraph(*par);
}

// An empty one can show a line, a ground or a number.
bool ShowsFrameOrNumber(const TParagraph& par) {
  return BorderFlagsOf(par) != 0 || ShadingOf(par) || par.GetNumberStyle();
}

// In a web page a no-break space stands for an empty line.
bool IsBlankLineOfWebPage(const TParagraph& par) {
  return IsText(&par) && par.ParagraphType() != qxIsSTDPar && !par.HasChildren() &&
         par.CharItem().find_first_not_of(u" \t\n\u00A0") == std::u16string_view::npos;
}

// Null gives false, which ends the loops of DeleteTrailingSpace and DeleteLeadingSpace when no
// paragraph is left. A border, shading or number style keeps even a blank paragraph.
bool ShowsNothing(const TParagraph* par, bool emptyFieldsToo) {
  if (!par || ShowsFrameOrNumber(*par)) return false;
  return IsBlankLineOfWebPage(*par) ||
         (IsText(par) &&
          !par->IsNonSpace(emptyFieldsToo ? TQXTextObjTypes{qxobjMergeField} : TQXTextObjTypes{}));
}

// A text keeps its last paragraph.
bool IsAllThereIs(const TParagraph& par) {
  return par.IsEmpty() && !par.PrevPar() && !par.NextPar();
}

// If all characters are blanks, the search gives npos and the minimum caps it at the length, so
// the whole text goes. With "  ab" it gives 2.
bool DeleteLeading(TParagraph& par, std::u16string_view blanks) {
  return par.DeleteChars(
      0, static_cast<int>(std::min<size_t>(par.CharItem().find_first_not_of(blanks), par.CharCount())));
}

class ConditionalDeletion {
 public:
  ConditionalDeletion(const TQXCheckParagraph& condition, const EditorChange& change)
      : condition_(condition), change_(change) {}

  bool Run(TParagraph* last) {
    for (TParagraph* before = last; before;) {
      // Step to the predecessor first, as par may be gone after this round.
      TParagraph& par = *std::exchange(before, before->PrevPar());
      if (IsTablePar(&par) ? ClearTable(par) : Meets(par)) Remove(par);
    }
    return changed_;
  }

 private:
  bool Meets(TParagraph& par) const { return IsText(&par) && condition_(par); }

  void Remove(TParagraph& par) {
    change_.RemoveParagraph(par);
    changed_ = true;
  }

  // These return whether the whole is to go.
  bool ClearTable(TParagraph& table) {
    // Every cell is cleared even after one has refused, since &= doesn't short-circuit. A row of
    // another type than qxIsTableRow has its cells cleared too but stays.
    for (TParagraph* before = table.LastChild(); before;) {
      TParagraph& row = *std::exchange(before, before->PrevPar());
      bool all = row.ParagraphType() == qxIsTableRow;
      for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) all &= ClearCell(*cell);
      // The last row is left in place and the caller removes the table with it, so no table
      // without rows remains. Of three emptied rows, the third and second are removed here, and
      // the first makes the result true.
      if (all && table.ChildrenCount() == 1) return true;
      if (all) Remove(row);
    }
    return false;
  }

  // Children go first, then the condition sees the cell itself. The result is true only if the
  // cell met it and no child is left; otherwise the row has to stay.
  bool ClearCell(TParagraph& cell) {
    for (TParagraph* before = cell.LastChild(); before;)
      if (TParagraph& child = *std::exchange(before, before->PrevPar()); Meets(child)) Remove(child);
    if (!condition_(cell)) return false;
    const bool nothingLeft = !cell.HasChildren();
    // This needs the range up to the end of the cell, so it comes before the characters are
    // deleted.
    change_.RemovePartnersOutside({{&cell, 0}, EndOfParagraph(&cell)});
    cell.DeleteChars(0, cell.CharCount());
    if (!nothingLeft) cell.DeleteParagraphEnd();
    changed_ = true;
    return nothingLeft;
  }

  // Both are references, so the object may not outlive the call that made it.
  const TQXCheckParagraph& condition_;
  const EditorChange& change_;
  bool changed_ = false;
};

class BreakRemover {
 public:
  explicit BreakRemover(TQXDeleteParagraphBreakModes mode) : mode_(mode) {}

  // Backwards over the siblings, each joining the one that follows it.
  void Run(TParagraph* par, const TParagraph* stop) {
    // The paragraph at stop is still visited; a null stop means back to the first sibling.
    for (int spared = 0; par; par = par->PrevPar()) {
      if (spared > 0)
        --spared;
      else if (IsText(par))
        spared = Visit(*par);
      if (par != stop && par->PrevPar()) continue;
      // Visit trims only the paragraph that follows, so the first one of the range is trimmed
      // here.
      if (mode_.Has(qxDeleteTrailingSpaces)) DeleteLeading(*par, kIndentation);
      return;
    }
  }

 private:
  static constexpr std::u16string_view kIndentation = u" \u00A0\t";

  // At least three blanks: "   a" gives 3 and counts, "  a" gives 2 and doesn't. Tabs don't count,
  // but a text of three or more blanks alone does, as npos is also greater than 2.
  static bool StartsIndented(const TParagraph& par) {
    return par.CharCount() > 2 && par.CharItem().find_first_not_of(u" \u00A0") > 2;
  }

  // Runs of two and three between words; longer ones are meant.
  static void ShortenSpaces(TParagraph& par) {
    // Leading blanks are skipped, so the indentation survives.
    int pos = 0;
    while (par.InText(pos) && par.IsSpace(pos)) ++pos;
    for (; par.InText(pos); ++pos) {
      int run = 0;
      while (par.CharAtIs(pos + run, u' ')) ++run;
      // In "a  b" the run at 1 is 2 long; one space is deleted and "a b" remains. A run of four is
      // stepped over whole.
      if ((run == 2 || run == 3) && !par.IsSpace(pos + run))
        par.DeleteChars(pos, run - 1);
      else if (run > 0)
        pos += run - 1;
    }
  }

  // Returns how many of the paragraphs before it are passed over.
  int Visit(TParagraph& par) {
    if (mode_.Has(qxDeleteDoubleSpaceBetweenWord)) ShortenSpaces(par);
    TParagraph* next = par.NextPar();
    if (!IsText(next) || par.HasChildren() || par.Has(paprIsTable)) return 0;
    const bool indented = mode_.Has(qxKeepIfStartWith3SPC) && StartsIndented(*next);
    // A blank paragraph separates logical ones and stays, except that with qxKeepIfStartWith3SPC
    // it is joined when no text stands before it. So "A", "", "", "B" keeps one blank. Before an
    // indented paragraph it stays, and the 1 also spares the break in front of it.
    if (mode_.Has(qxKeepLogicalPar) && !par.IsNonSpace()) {
      if (indented) return 1;
      if (!mode_.Has(qxKeepIfStartWith3SPC) || (par.PrevPar() && par.PrevPar()->IsNonSpace())) return 0;
    } else if (mode_.Has(qxKeepLogicalPar) ? !next->IsNonSpace() : indented) {
      return 0;
    }
    // Only now, because the tests above look at these blanks.
    if (mode_.Has(qxDeleteTrailingSpaces)) DeleteLeading(*next, kIndentation);
    const int seam = par.CharCount();
    // An empty paragraph needs no separator, and seam - 1 would be no valid position for the
    // attribute below.
    if (!par.DeleteParagraphEnd() || seam == 0) return 0;
    if (mode_.Has(qxReplaceWithNL))
      par.Insert(seam, u"\n", par.CharAttr(seam - 1));
    else if (mode_.Has(qxReplaceWithSPC) && par.CharCount() > seam)
      par.Insert(seam, u" ", par.CharAttr(seam - 1));
    return 0;
  }

  const TQXDeleteParagraphBreakModes mode_;
};

}  // namespace

// Returns whether a paragraph met the condition, even if it was hidden already. An empty condition
// shows all hidden text paragraphs, unless dontShowOther is set.
bool EditorTables::HideParWithCondition(const TQXCheckParagraph& condition, bool dontShowOther) {
  bool any = false;
  for (TParagraph* par = Readonly() ? nullptr : FirstPar(); par; par = par->NextPar()) {
    if (!IsText(par)) continue;
    const bool hide = condition && condition(*par);
    any |= hide;
    if (hide == par->Has(qxstHidden) || (!hide && dontShowOther)) continue;
    hide ? par->Include(qxstHidden) : par->Exclude(qxstHidden);
    par->MarkStale();
    RTFData()->NeedReformat();
  }
  return any;
}

bool EditorTables::DeleteParWithCondition(const TQXCheckParagraph& condition) {
  if (!condition || Readonly() || !CheckHasBody()) return false;
  TableChange change(*this);
  const BlockRecording recording(DisplayedText(), change.WithUndo());
  if (!ConditionalDeletion(condition, change).Run(LastPar())) return false;
  // The cursor may have been in a removed paragraph.
  SetCPPosition(0);
  return change.Done();
}

bool EditorTables::DeleteParWithText(std::u16string_view findText) {
  return DeleteParWithCondition(
      [text = std::u16string(findText)](TParagraph& par) { return par.HasTextW(text, false, false); });
}

// A paragraph without merge fields fails this test, so DeleteParWithEmptyFields leaves plain blank
// lines alone.
bool EditorTables::cmpIsEmpty(const TParagraph& par) {
  return par.HasObjects({qxobjMergeField}) && !par.IsNonSpace({qxobjMergeField}, par.Has(paprIsTable));
}

void EditorTables::DeletePage(int index) {
  if (Readonly()) return;
  // The index refers to laid out pages, so the layout has to be current.
  UpdateLayout();
  Memo()->DeletePage(index);
}

void EditorTables::DeleteParagraphBreaks(TQXDeleteParagraphBreakModes mode) {
  if (Readonly() || !CheckHasBody()) return;
  TParagraph* last = ActiveText()->LastPar();
  const TParagraph* stop = nullptr;
  if (mode.Has(qxWorkWithSelection)) {
    const auto [start, end] = TextCursor()->Selection();
    if (!start || start.par == end.par) return;
    // The ends of the selection can lie at different depths. Both climb until they are siblings
    // under the innermost parent that holds the two.
    for (last = end.par; last->ParentPar() && !last->ParentPar()->Contains(start.par);)
      last = last->ParentPar();
    for (stop = start.par; stop && stop->ParentPar() != last->ParentPar();) stop = stop->ParentPar();
    if (stop == last) return;
    // The break behind the last selected paragraph is not touched; the walk starts one earlier and
    // joins that paragraph as the following one.
    last = last->PrevPar();
  }
  TableChange change(*this);
  {
    const BlockRecording recording(ActiveText(), change.WithUndo());
    const KeptSelection kept(*TextCursor());
    BreakRemover(mode).Run(last, stop);
  }
  change.Done();
}

bool EditorTables::DeleteTrailingSpace(TrailingSpace how) {
  if (Readonly() || !CheckHasBody()) return false;
  TableChange change(*this);
  const BlockRecording recording(DisplayedText(), change.WithUndo());
  bool deleted = false;
  TParagraph* par = LastPar();
  // LastPar is asked again after each removal, until a paragraph shows something or only one empty
  // one is left.
  for (; ShowsNothing(par, how.emptyFieldsToo) && !IsAllThereIs(*par); par = LastPar()) {
    if (how.keepPageBreakAtEnd && par->Has(paprNewPage)) break;
    change.RemoveParagraph(*par);
    deleted = true;
  }
  const bool isText = IsText(par);
  int end = isText ? par->CharCount() : 0;
  while (end > 0 && par->IsSpace(end - 1)) --end;
  // The blanks at the end of the remaining paragraph go as well: "ab  " is cut from 4 to 2. That
  // alone completes the change but doesn't make the result true.
  if ((isText && par->DeleteChars(end, par->CharCount())) || deleted) change.Done();
  return deleted;
}

bool EditorTables::DeleteLeadingSpace(LeadingSpace how) {
  if (Readonly() || !CheckHasBody()) return false;
  TableChange change(*this);
  const BlockRecording recording(DisplayedText(), change.WithUndo());
  bool deleted = false;
  for (; ShowsNothing(FirstPar(), how.emptyFieldsToo) && !IsAllThereIs(*FirstPar()); deleted = true)
    change.RemoveParagraph(*FirstPar());
  // Unlike at the end of the text, trimmed characters count towards the result here.
  if (how.inFirstPar && FirstPar()) deleted |= DeleteLeading(*FirstPar(), u" \t\n\u00A0");
  SetCPPosition(0);
  return deleted && change.Done();
}

}  // namespace vexa
