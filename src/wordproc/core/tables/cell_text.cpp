/*
 * Treats the text of a table cell as one thing, though it can be spread over the cell and the
 * paragraphs below it. NextTextIn gives the walk that the others share: from the cell through its
 * descendants, with tables passed over whole. FirstTextOf finds the paragraph to start from, and
 * LastTextOf and ReplaceTextOfCell build on its choice. SetTextApart marks a cell by its line
 * spacing, which HasTextApart looks for.
 */
#include "wordproc/core/tables/cell_text.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/place_edits.h"
#include "wordproc/core/paragraph/text_paragraph.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

constexpr int kLeastLine = 4;  // twips; a pixel

// Characters up to kClosingObjectChar do not count, so a paragraph of nothing but these passes for
// empty.
bool SaysSomething(const TParagraph& par) {
  return std::ranges::any_of(par.CharItem(), [](char16_t c) { return c > kClosingObjectChar; });
}

}  // namespace

// The look is copied before AClear takes it from the cell, and the spacing is set after that, or
// it would be cleared too.
void SetTextApart(TParagraph& cell) {
  ParagraphPtr first = TParagraph::Create(cell.RTFData());
  first->TakeLook(cell);
  TParagraph& inner = *cell.PrependChildren(std::move(first));
  cell.MoveChar(0, cell.CharCount(), inner, 0);
  inner.SetLoadedCharAttr(cell.LoadedCharAttr());
  cell.AClear();
  cell.SetStyleNr(0);
  cell.ASet(attr::SpaceBetween, -kLeastLine);  // its own line stays, and must not be seen
}

bool HasTextApart(const TParagraph& cell) {
  return cell.AGetDef(attr::SpaceBetween, 0) == -kLeastLine;
}

bool HoldsTable(const TParagraph& cell) {
  const TParagraph* child = cell.ChildPar();
  while (child && !child->IsTable()) child = child->NextPar();
  return child;
}

bool BeginsMergedCell(const TParagraph& table) {
  const TParagraph* cell = table.ParentPar();
  return cell && !table.PrevPar() && cell->Has(paprIsTable) && cell->CharCount() == 0 && cell->NextPar() &&
         cell->NextPar()->Has(paprColMerge);
}

bool OnlyHoldsParagraphs(const TParagraph& cell) {
  return cell.Has(paprIsTable) && cell.CharCount() == 0 && cell.HasChildren() && cell.Hidden();
}

TParagraph& FirstLineOf(TParagraph& cell) {
  return OnlyHoldsParagraphs(cell) && IsTextParagraph(*cell.ChildPar()) ? *cell.ChildPar() : cell;
}

// NextAfter leaves out what stands in a table. It is repeated because the next paragraph can be a
// table again.
TParagraph* NextTextIn(const TParagraph& cell, const TParagraph& par) {
  TParagraph* next = par.NextWithin(&cell);
  while (next && next->IsTable()) next = next->NextAfter(&cell);
  return next;
}

// The cell itself is tried first. If nothing says anything, the first text paragraph without
// children is taken, so of two empty ones below an empty cell the upper.
const TParagraph& FirstTextOf(const TParagraph& cell) {
  const TParagraph* empty = nullptr;
  for (const TParagraph* par = &cell; par; par = NextTextIn(cell, *par)) {
    if (SaysSomething(*par)) return *par;
    if (!empty && !par->HasChildren() && IsTextParagraph(*par)) empty = par;
  }
  return empty ? *empty : cell;
}

TParagraph& FirstTextOf(TParagraph& cell) {
  return *Self(&FirstTextOf(std::as_const(cell)));
}

TParagraph& LastTextOf(TParagraph& cell) {
  TParagraph* last = &FirstTextOf(cell);
  for (TParagraph* par = last; par; par = NextTextIn(cell, *par))
    if (SaysSomething(*par)) last = par;
  return *last;
}

std::u16string TextOfCell(const TParagraph& cell) {
  std::u16string all;
  for (const TParagraph* par = &cell; par; par = NextTextIn(cell, *par)) {
    // Skipped before the break is added, so "a", an empty paragraph and "b" give two lines and not
    // three.
    if (!SaysSomething(*par)) continue;
    if (!all.empty()) all += u'\n';
    all += par->GetText();
  }
  return all;
}

void ReplaceTextOfCell(TParagraph& cell, std::u16string_view text) {
  KeepPairsOutside(cell);
  // Recorded once, before anything changes; the pause covers the steps after it. With children
  // more than the cell's own text changes, hence the total record.
  SaveUndo(cell, cell.HasChildren() ? qxuReplaceParTotal : qxuReplaceParText, qxutReplace);
  const UndoPause pause(cell);
  TParagraph& first = FirstTextOf(cell);
  // Gathered before any is deleted, since the walk needs the paragraph that it stands at. A parent
  // that still has children when its turn comes, such as a table or the first text, only loses its
  // own text.
  std::vector<TParagraph*> others;
  for (TParagraph* par = NextTextIn(cell, cell); par; par = NextTextIn(cell, *par))
    if (par != &first) others.push_back(par);
  first.SetText(text);
  // Those inside come before what is around them.
  for (auto other = others.rbegin(); other != others.rend(); ++other)
    (*other)->HasChildren() ? (*other)->ClearText() : void((*other)->DeleteParagraph());
  first.MarkStale();
  cell.MarkStale();
}

}  // namespace vexa
