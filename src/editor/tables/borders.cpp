// Borders, colour and shading of paragraphs and of blocks of cells. A line between two cells is stored once,
// as the left or top line of the later one.
#include <unordered_set>

#include "editor/editor.h"
#include "editor/tables/table_change.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/tables/cell_places.h"

namespace vexa {

namespace {

// The codes of one property of lines: left, top, right, bottom and the two diagonals follow each other.
struct LineProperty {
  // The option that must be set for this property to be changed at all.
  TQXUpdateBorderProperty mode;
  uint8_t left, allSides;
};
// allSides is the one code that stands for every side when a side has none of its own. SetSides
// replaces it by codes for the single sides.
constexpr LineProperty kLineProperties[] = {{qxSetBorderType, attr::BorderTypeL, attr::BorderType},
                                            {qxSetBorderWidth, attr::BorderWidthL, attr::BorderWidth},
                                            {qxSetBorderColor, attr::BorderColorL, attr::BorderColor}};
constexpr int kSideCount = 4, kSidesAndDiagonals = 6;

// Applies one request to paragraphs or cells: outer_ gives the lines at the edge of a block and
// inner_ those within it, and mode_ says which properties are touched. The styles are held by
// reference and must outlive the setter.
class BorderSetter {
 public:
  BorderSetter(const TQXTextStyle& inner, const TQXTextStyle& outer, TQXUpdateBorderProperties mode)
      : inner_(inner), outer_(outer), mode_(mode) {}

  // They share one frame.
  void Paragraphs(TextSpan span) const {
    ForEachPiece(span, [&](TParagraph& par, int, int) {
      if (par.IsTable()) return;
      Paragraph(par);
      // Paragraph has removed the end mark from every paragraph, so only the last of the span
      // carries it. One without lines has no BorderFlags and gets no mark.
      if (&par == span.end.par && mode_.Has(qxSetBorderFlags) && par.AHasAttrib(attr::BorderFlags))
        par.ASetAdd(attr::BorderFlags, kLastOfBorderRun);
    });
  }

  // Copies from outer_ alone, since a paragraph has no inner lines. Also used for a single cell.
  void Paragraph(TParagraph& par) const {
    const int flags = outer_.AGetDef(attr::BorderFlags, 0) & ~kLastOfBorderRun;
    // With no lines left, their types, widths and colours go as well, instead of staying behind
    // unseen.
    if (mode_.Has(qxSetBorderFlags) && flags == 0) {
      par.ADelAllFromTo(attr::kFirstBorder, attr::BorderFlags);
    } else {
      if (mode_.Has(qxSetBorderFlags)) par.ASet(attr::BorderFlags, flags);
      for (const LineProperty& property : kLineProperties) {
        if (!mode_.Has(property.mode)) continue;
        // Runs from the left line to the second diagonal, six codes in a row.
        Take(par, property.left, property.left + kSidesAndDiagonals - 1);
        Take(par, property.allSides, property.allSides);
      }
    }
    if (mode_.Has(qxSetParColor)) Take(par, attr::BGColor, attr::FGColor);
    if (mode_.Has(qxSetParShading)) Take(par, attr::ShadingValue, attr::ShadingType);
    par.MarkStale();
  }

  // The edges of the block lie where a neighbour is not wanted. Rows by themselves have their own top and
  // bottom.
  template <class Wanted>
  void Cells(const TParagraph& table, bool rowsByThemselves, Wanted wanted) const {
    // A whole row is asked, not only the cell above or below. For rows by themselves the answer is
    // false, so each row counts as having nothing above or below it.
    const auto anyIn = [&](const TParagraph* row) {
      for (const TParagraph* cell = row && !rowsByThemselves ? row->ChildPar() : nullptr; cell;
           cell = cell->NextPar())
        if (wanted(*cell)) return true;
      return false;
    };
    for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
      // With a block of two rows and two columns, the first cell has top and left as its edges and
      // the last one bottom and right. As rows by themselves, all four cells have top and bottom.
      const int top = anyIn(row->PrevPar()) ? 0 : kTopBorderFlag;
      for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) {
        if (!wanted(*cell)) continue;
        const auto edge = [&](const TParagraph* beside, int side) {
          return beside && wanted(*beside) ? 0 : side;
        };
        // The first of merged cells draws the lines of them all.
        const TParagraph *right = cell->NextPar(), *lowest = cell;
        while (ContinuesRight(right)) right = right->NextPar();
        while (const TParagraph* part = cell->Has(paprRowMerge) ? nullptr : MergedCellBelow(*lowest))
          lowest = part;
        // Asks the row below the lowest merged part. The row below the cell itself may still
        // belong to it, and its bottom line would then be taken for an inner one.
        const int bottom = anyIn(lowest->ParentPar()->NextPar()) ? 0 : kBottomBorderFlag;
        Cell(*cell, top | bottom | edge(cell->PrevPar(), kLeftBorderFlag) | edge(right, kRightBorderFlag));
      }
    }
  }

  // A no-op unless colours are to be set. ApplyToTable uses it on the table and its rows, so that
  // they hold no colour of their own beside the cells'.
  void Uncolour(TParagraph& holder) const {
    if (mode_.Has(qxSetParColor)) holder.ADelAllIn({attr::BGColor, attr::FGColor});
  }

 private:
  // A property that outer_ lacks is deleted from the paragraph, so the result equals the style.
  // last must stay below 255, or the counter would wrap and the loop would not end.
  void Take(TParagraph& par, uint8_t first, uint8_t last) const {
    for (uint8_t code = first; code <= last; ++code) {
      const auto value = outer_.AGet(code);
      value ? void(par.ASet(code, *value)) : par.ADel(code);
    }
  }

  void Cell(TParagraph& cell, int edges) const {
    Uncolour(cell);
    if (mode_.Has(qxSetParColor)) Take(cell, attr::BGColor, attr::BGColor);
    // A new colour without new shading sets the shading type to 0, so an old pattern does not stay
    // with the new colour.
    if (mode_.Has(qxSetParShading))
      Take(cell, attr::ShadingValue, attr::ShadingType);
    else if (mode_.Has(qxSetParColor))
      cell.ASet(attr::ShadingType, 0);
    SetLines(cell, edges);
    for (const LineProperty& property : kLineProperties)
      if (mode_.Has(property.mode)) SetSides(cell, property, edges);
    cell.IncludeProps({paprMustInit, paprMustReformat});
  }

  // Edges come from outer_ and the other sides from inner_, and a group that is not to be set
  // keeps the cell's own flags. Flags beyond the four sides are kept in any case.
  void SetLines(TParagraph& cell, int edges) const {
    const bool setOuter = mode_.HasAny({qxSetBorderFlags, qxSetOuterBorderFlags});
    const bool setInner = mode_.HasAny({qxSetBorderFlags, qxSetInnerBorderFlags});
    if (!setOuter && !setInner) return;
    const int own = cell.AGetDef(attr::BorderFlags, 0);
    const int outer = setOuter ? outer_.AGetDef(attr::BorderFlags, 0) : own;
    // Inner lines are only stored as left and top, because the neighbour draws the others. With
    // all lines on, the first cell of a block gets left and top at its edges and nothing on the
    // right or below; the last cell gets all four.
    const int inner =
        setInner ? inner_.AGetDef(attr::BorderFlags, 0) & (kLeftBorderFlag | kTopBorderFlag) : own;
    cell.ASet(attr::BorderFlags,
              (own & ~kOuterBorderFlags) | (outer & edges) | (inner & ~edges & kOuterBorderFlags));
  }

  // Writes each side's own code and drops the one for all sides. The styles must therefore give
  // the sides separately, since their code for all sides is not read here. If a cell has width 15
  // all round and only outer lines become 20, with edges left and top, then left and top get 20
  // while right and bottom get 15.
  void SetSides(TParagraph& cell, const LineProperty& property, int edges) const {
    // Who changes only the outer or only the inner lines leaves the others as they look.
    const bool onlyOuter = mode_.Has(qxSetOuterBorderFlags), onlyInner = mode_.Has(qxSetInnerBorderFlags);
    const bool both = onlyOuter == onlyInner || mode_.Has(qxSetBorderFlags);
    const int allSides = cell.AGetDef(property.allSides, 0);
    cell.ADel(property.allSides);
    for (int side = 0; side < kSideCount; ++side) {
      const uint8_t code = property.left + side;
      // Relies on the border flags being bits in the same order as the codes: left, top, right,
      // bottom.
      const bool edge = edges & (1 << side);
      // The first case keeps a side outside the group being changed. Inner sides take the left
      // value for vertical lines and the top value for horizontal ones, hence side % 2: right (2)
      // reads left and bottom (3) reads top.
      const int value = !both && edge != onlyOuter ? cell.AGetDef(code, allSides)
                        : edge                     ? outer_.AGetDef(code, 0)
                                                   : inner_.AGetDef(property.left + side % 2, 0);
      // Paragraphs in the cell lose their own value for this side, so that the cell's value is the
      // one left.
      for (TParagraph* child = cell.ChildPar(); child; child = child->NextPar()) child->ADel(code);
      value >= 1 ? void(cell.ASet(code, value)) : cell.ADel(code);
    }
  }

  const TQXTextStyle& inner_;
  const TQXTextStyle& outer_;
  const TQXUpdateBorderProperties mode_;
};

// Odd and even follow SiblingNr: 0, 2 and 4 are odd rows, 1 and 3 are even. A mode that names no
// rows matches none.
bool IsRowMeant(const TParagraph& row, const TParagraph& ofCursor, TQXParagraphBordApply mode) {
  switch (mode) {
    case qxapRow: return &row == &ofCursor;
    case qxapRowFirst: return !row.PrevPar();
    case qxapRowLast: return !row.NextPar();
    case qxapRowOdd: return row.SiblingNr() % 2 == 0;
    case qxapRowEven: return row.SiblingNr() % 2 == 1;
    default: return mode == qxapTable;
  }
}

// cell must lie in a table. A single cell is treated like a paragraph, with all its lines from
// outer; the other modes work on a block of cells.
void ApplyToTable(const BorderSetter& setter, TParagraph& cell, TQXParagraphBordApply mode) {
  TParagraph& table = *cell.ParentTable();
  if (mode == qxapCell) return setter.Paragraph(cell);
  if (mode == qxapColumn) {
    // Collected beforehand because Cells asks for each cell and its neighbours whether they are
    // wanted. The column is one block, so only its first and last rows get outer lines above and
    // below.
    std::unordered_set<const TParagraph*> column;
    for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar())
      column.insert(CellInLineWith(cell, row));
    return setter.Cells(table, false, [&](const TParagraph& each) { return column.contains(&each); });
  }
  const auto meant = [&](const TParagraph& row) { return IsRowMeant(row, *cell.ParentPar(), mode); };
  if (mode == qxapTable) setter.Uncolour(table);
  for (TParagraph* row = table.ChildPar(); row; row = row->NextPar())
    if (meant(*row)) setter.Uncolour(*row);
  // Only the whole table is one block. Chosen rows each get an outer line above and below, even
  // when they touch.
  setter.Cells(table, mode != qxapTable, [&](const TParagraph& each) { return meant(*each.ParentPar()); });
}

}  // namespace

// Selected cells win over a selected text; without them, the selection or the cursor's paragraph
// is treated as paragraphs. The remaining modes need the cursor in a cell and change nothing
// elsewhere.
void EditorTables::SetBorderProperties(const TQXTextStyle& inner, const TQXTextStyle& outer,
                                       TQXParagraphBordApply applyMode, TQXUpdateBorderProperties mode) {
  if (!CheckHasBody() || !Changing()) return;
  {
    const BorderSetter setter(inner, outer, mode);
    TQXRTFDataCursor& cursor = *TextCursor();
    TableChange change(*this);
    const std::vector<TParagraph*> cells = cursor.GetSelectedCells({.noNestedCells = true});
    if (applyMode == qxapSelection && !cells.empty()) {
      change.Keep(*cells.front()->ParentTable());
      setter.Cells(*cells.front()->ParentTable(), false,
                   [](const TParagraph& cell) { return cell.Has(paprCellIsSelected); });
    } else if (applyMode == qxapSelection || applyMode == qxapParagraph) {
      const bool ofSelection = applyMode == qxapSelection && cursor.Selection();
      const TextSpan span = ofSelection ? cursor.Selection() : TextSpan{cursor.Place(), cursor.Place()};
      // The old state is saved for undo before the setter touches a paragraph, as Keep does for
      // tables.
      ForEachPiece(span,
                   [&](TParagraph& par, int, int) { change.Save(&par, qxuUpdateAttr, qxutChangeBorder); });
      setter.Paragraphs(span);
    } else if (TParagraph* cell = TableCell()) {
      change.Keep(*Table());
      ApplyToTable(setter, *cell, applyMode);
    }
  }
  FinishChange();
}

// Without activate, outer has no border flags and the lines at the edges go away. A negative
// borderWidth leaves widths as they are, while 0 removes them.
void EditorTables::SetOuterCellBorders(bool activate, int borderWidth, TQXParagraphBordApply mode) {
  TQXTextStyle inner(RTFProps()), outer(RTFProps());
  if (activate) outer.ASet(attr::BorderFlags, kOuterBorderFlags);
  // With several paragraphs or cells selected, the lines within the block stay. Otherwise all
  // flags are replaced, and since inner is empty, inner lines are cleared.
  TQXUpdateBorderProperties what{TextCursor()->ParBlockCount() > 0 ? qxSetOuterBorderFlags
                                                                   : qxSetBorderFlags};
  what.Put(qxSetBorderWidth, borderWidth >= 0);
  for (const uint8_t code : {attr::BorderWidthL, attr::BorderWidthT, attr::BorderWidthR, attr::BorderWidthB})
    if (borderWidth >= 0) outer.ASet(code, borderWidth);
  SetBorderProperties(inner, outer, mode, what);
}

// Touches only lines between cells, so a single cell, all of whose sides are edges, keeps its
// lines.
void EditorTables::SetInnerCellBorders(bool activate, int borderWidth, TQXParagraphBordApply mode) {
  TQXTextStyle inner(RTFProps()), outer(RTFProps());
  if (activate) inner.ASet(attr::BorderFlags, kOuterBorderFlags);
  TQXUpdateBorderProperties what{qxSetInnerBorderFlags};
  what.Put(qxSetBorderWidth, borderWidth >= 0);
  // Left and top are enough, since SetSides reads no other side from inner.
  for (const uint8_t code : {attr::BorderWidthL, attr::BorderWidthT})
    if (borderWidth >= 0) inner.ASet(code, borderWidth);
  SetBorderProperties(inner, outer, mode, what);
}

}  // namespace vexa
