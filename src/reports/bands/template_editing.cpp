// New bands and groups at the cursor of a template, and their deletion.
#include "platform/runtime/blanks.h"
#include "platform/runtime/scope_exit.h"
#include "reports/bands/super_merge.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"

namespace vexa {
namespace {

bool IsGroupPar(const TParagraph* par) {
  return par && par->ParagraphType() == qxIsReportGroup;
}

// Finds the place for a new marker; the first case that fits wins. Use the returned paragraph and
// not the one passed in, because a blank active paragraph may become the marker itself.
TParagraph* PlaceMarker(ParagraphPtr marker, TParagraph& active, TThreeState insideGroup) {
  if (IsGroupPar(&active) && insideGroup == tsTRUE) return active.PrependChildren(std::move(marker));
  if (active.ParentGroup() && insideGroup == tsFALSE)
    return active.ParentGroup()->SetNextPar(std::move(marker));
  if (active.ParagraphType() == qxIsTable) return active.SetPrevPar(std::move(marker));
  // Inside a table the marker goes behind it. If rows follow the active one, the table is split
  // first, so with the cursor in row 2 of 3 the marker lands between rows 2 and 3.
  if (TParagraph* row = active.IsTable() ? &active : active.ParentRow(); row && row->ParentPar()) {
    TParagraph* table = row->ParentPar();
    if (row->NextPar()) row->SplitTable(false);
    return table->SetNextPar(std::move(marker));
  }
  if (!active.Has(paprNewPage)) return active.SetNextPar(std::move(marker));
  // A blank paragraph that starts a page is turned into the marker and so keeps its page break;
  // children of the marker move over.
  if (active.Empty({.exceptForWhiteSpace = true})) {
    active.ClearText();
    active.SetParagraphType(marker->ParagraphType());
    if (marker->HasChildren()) active.AppendChildren(marker->UnlinkChildren());
    return &active;
  }
  // The marker goes before the text and takes over its section and breaks. Otherwise the page
  // would break between the marker and the text.
  marker->SetSectionID(active.SectionID());
  for (const TParOneProp flag : {paprNewPage, paprNewSection}) {
    marker->Put(flag, active.Has(flag));
    active.Exclude(flag);
  }
  return active.SetPrevPar(std::move(marker));
}

// The header, the data and the footer of a new group: a band and a table each.
class GroupTables {
 public:
  // Fields are spread over the rows, rounded up: 7 fields in 3 rows need (7 + 2) / 3 = 3 columns.
  // A row count below 1 counts as 1, which also keeps the division valid.
  GroupTables(TParagraph& group, const ReportGroupPlan& plan, std::vector<std::u16string> fields)
      : group_(group),
        plan_(plan),
        fields_(std::move(fields)),
        rows_(std::max(plan.rowCount, 1)),
        columns_(static_cast<int>((std::ssize(fields_) + rows_ - 1) / rows_)) {}

  void Append(TQXMrgStyle style, bool small) {
    TParagraph* marker = group_.AppendChild();
    marker->SetParagraphType(BandParagraphType(style));
    // A header or footer gets both conditions; the data band keeps its defaults.
    if (style != qxmData) GetBandObj(marker)->cond = {qxmOutsideData, qxmBetweenData};
    TParagraph* table = group_.AppendChild();
    // Without fields there are no columns, and a plain paragraph follows the marker instead of a
    // table.
    if (columns_ == 0) return;
    table->SetParagraphType(qxIsTable);
    const int rows = small ? 1 : rows_;
    // The line runs on from row to row. With 7 fields in 3 by 3 cells, the last two cells stay
    // empty.
    for (int rowNr = 1, line = 0; rowNr <= rows; ++rowNr) {
      TParagraph* row = table->AppendChild();
      row->SetParagraphType(qxIsTableRow);
      for (int colNr = 1; colNr <= columns_; ++colNr, ++line) {
        TParagraph& cell = *row->AppendChild();
        cell.Include(paprIsTable);
        // The cells of a small row get no text, only borders and the callback.
        if (!small && line < std::ssize(fields_)) Fill(cell, fields_[line], style == qxmData);
        PutBorders(cell, style, rowNr == rows, colNr == columns_);
        // The sign and parity of the row number tell the caller the part: data rows are 1, 2, 3,
        // header rows -1, -3, -5 and footer rows -2, -4, -6. It runs last, when text and borders
        // are in place.
        if (plan_.callBack)
          plan_.callBack(style == qxmData     ? rowNr
                         : style == qxmHeader ? 1 - 2 * rowNr
                                              : -2 * rowNr,
                         colNr, cell);
      }
    }
  }

 private:
  // A line with a name and a value gives both; a line without a value is its own caption. Data
  // cells get a merge field, the others the plain caption.
  static void Fill(TParagraph& cell, std::u16string_view line, bool withField) {
    const auto field = SplitNameValue(line);
    const std::u16string_view caption = field.hasValue ? field.value : line;
    if (withField)
      cell.AppendNewObjectPair(qxobjMergeField, caption, 0)->SetName(field.name);
    else
      cell.SetText(caption);
  }

  void PutBorders(TParagraph& cell, TQXMrgStyle style, bool lastRow, bool lastColumn) const {
    constexpr int kWidthTw = 10;
    if (plan_.mode.Has(qxCreateBorders)) {
      // A cell draws its left and top edge. The right edge is left to the last column and the
      // bottom to the last footer row, so neighbours do not draw the same line twice.
      cell.ASet(attr::BorderFlags, kLeftBorderFlag | kTopBorderFlag | (lastColumn ? kRightBorderFlag : 0) |
                                       (lastRow && style == qxmFooter ? kBottomBorderFlag : 0));
      cell.ASet(attr::BorderWidth, kWidthTw);
    }
    // Added to the flags already there, so it works with or without the full borders.
    if (plan_.mode.Has(qxCreateBottomBorder) && lastRow && style == qxmData)
      cell.ASetAdd(attr::BorderFlags, kBottomBorderFlag);
  }

  TParagraph& group_;
  const ReportGroupPlan& plan_;
  const std::vector<std::u16string> fields_;
  const int rows_, columns_;
};

// Keeps the order of the collection, skips empty lines and returns qualified names.
std::vector<std::u16string> FieldsOfDataset(const TQXReporterFieldsCollection& fields,
                                            std::u16string_view dataset) {
  std::vector<std::u16string> lines;
  for (const TQXReporterFields& entry : fields.items)
    for (const std::u16string& line : entry.fieldNames)
      if (entry.parentDatasetName == dataset && !line.empty())
        lines.push_back(fields.QualifiedName(entry, line));
  return lines;
}

}  // namespace

TQXRTFDataCollectionBase& TQXSuperMerge::SourceForEditing() const {
  if (!GetSource()) throw Error("Source has not been assigned");
  return *GetSource();
}

// Must be created before the first edit, because it stores the document as it is now. After that
// undo is disabled, so the single steps are not recorded on their own.
TQXSuperMerge::TemplateChange::TemplateChange(const TQXSuperMerge& engine, Document& document)
    : document_(document) {
  document.SetModified(true);
  document.StartUndolevel();
  document.UndoStoreComplete(engine.options.Has(qxAllUndoOperationAsStream));
  document.UndoDisable();
}

// Undoes the constructor in reverse order, also when an edit throws.
TQXSuperMerge::TemplateChange::~TemplateChange() {
  document_.UndoEnable();
  document_.EndUndolevel();
}

// A null paragraph leaves the cursor where it is, but the document is still formatted anew.
// Callers make sure first that there is a source.
TParagraph* TQXSuperMerge::ShowEdited(TParagraph* par) {
  if (par) GetSource()->Cursor()->MoveTo(par, 0);
  GetSource()->ReformatAll();
  Invalidate();
  return par;
}

TParagraph* TQXSuperMerge::AddBand(TQXMrgStyle style, bool plusParagraph, TThreeState insideGroup) {
  Document& source = SourceForEditing();
  TQXRTFDataCursor& cursor = *source.Cursor();
  if (!cursor.ActiveParagraph()) throw Error("Source has no cursor");
  const TemplateChange change(*this, source);
  TQXRTFDataBlock* block = cursor.ActiveParagraph()->RTFData();
  ParagraphPtr marker = TParagraph::Create(block);
  // A section marker keeps the type that a new paragraph has.
  if (style != qxmSection) marker->SetParagraphType(BandParagraphType(style));

  TParagraph* par = nullptr;
  if (style == qxmGroup && cursor.IsSelected()) {
    // The group stands where its paragraphs stood.
    TParagraph* first = cursor.GetBlockStart().par;
    // Climbs from the cell to the row right below the table. If rows stand above it, the table is
    // split there, and those rows stay outside the group.
    if (TParagraph* table = first->ParentParentTable()) {
      while (first != table && first->ParentPar() != table) first = first->ParentPar();
      if (first->PrevPar() && first != table) table = first->SplitTable(true);
      first = table;
    }
    // The marker goes in while first is still in its place; the next line takes the selected
    // paragraphs out of the tree.
    par = first->SetPrevPar(std::move(marker));
    if (ParagraphPtr selected = cursor.GetSelectedParTree()) par->AppendChildren(std::move(selected));
  } else {
    par = PlaceMarker(std::move(marker), *cursor.ActiveParagraph(), insideGroup);
  }
  // The cursor ends in the extra paragraph: inside a new group, but behind any other marker.
  if (plusParagraph)
    par = style == qxmGroup ? par->AppendChild() : par->SetNextPar(TParagraph::Create(block));
  return ShowEdited(par);
}

// At the cursor, anything but a group paragraph will do, even no paragraph; AddBand then throws.
// The other places need a group around the cursor.
bool TQXSuperMerge::AddGroupTest(TQXMrgGroupCreate where) const {
  const TParagraph* active = ActiveParagraph();
  return where == qxatPosition ? !IsGroupPar(active) : active && active->ParentGroup();
}

TParagraph* TQXSuperMerge::AddGroup(TQXMrgGroupCreate where) {
  if (!GetSource()) return nullptr;
  GetSource()->SetModified(true);
  if (!AddGroupTest(where)) return nullptr;
  // AddBand opens a TemplateChange of its own.
  if (where == qxatPosition) return AddBand(qxmGroup, false);

  const TemplateChange change(*this, *GetSource());
  TParagraph& nearest = *ActiveParagraph()->ParentGroup();
  ParagraphPtr made = TParagraph::Create(nearest.RTFData());
  made->SetParagraphType(qxIsReportGroup);
  TParagraph* group = where == qxatInsideStart ? nearest.PrependChildren(std::move(made))
                      : where == qxatInsideEnd ? nearest.AppendChildren(std::move(made))
                                               : nearest.SetPrevPar(std::move(made));
  // The new group already stands before the nearest one, which now moves into it with its content.
  if (where == qxatOutside) group->AppendChildren(nearest.UnlinkParagraph());
  return ShowEdited(group);
}

TParagraph* TQXSuperMerge::AddReportGroup(const ReportGroupPlan& plan) {
  if (!GetSource()) throw Error("QXSuperMerge requires call to SetSourceDest()!");
  const TemplateChange change(*this, *GetSource());
  TParagraph* group = AddGroup(IsGroupPar(ActiveParagraph()) ? qxatInsideEnd : qxatPosition);
  GetBandObj(group)->alias = plan.alias;
  // Fields given in the plan win; otherwise those of the dataset named by the alias are used.
  GroupTables tables(*group, plan, plan.fields ? *plan.fields : FieldsOfDataset(fields_, plan.alias));
  // If both sizes are asked for, the small one wins, and there is still one header.
  if (plan.mode.HasAny({qxCreateSmallHeaderRow, qxCreateHeaderRow}))
    tables.Append(qxmHeader, plan.mode.Has(qxCreateSmallHeaderRow));
  if (plan.mode.Has(qxCreateDataRow)) tables.Append(qxmData, false);
  if (plan.mode.HasAny({qxCreateSmallFooterRow, qxCreateFooterRow}))
    tables.Append(qxmFooter, plan.mode.Has(qxCreateSmallFooterRow));
  // A group that ends the text at the top level gets an empty paragraph behind it, so there is a
  // place to go on writing.
  if (!group->NextPar() && !group->ParentPar()) group->SetNextPar(TParagraph::Create(group->RTFData()));
  return ShowEdited(group);
}

TParagraph* TQXSuperMerge::InsertParAtrEndOfGroup() {
  if (!IsGroupPar(ActiveParagraph())) return nullptr;
  const TemplateChange change(*this, *GetSource());
  return ShowEdited(ActiveParagraph()->AppendChild());
}

bool TQXSuperMerge::DeleteActive() {
  Document& source = SourceForEditing();
  // ShowEdited returns its null argument, which turns into false here.
  if (!IsReportBand(ActiveParagraph())) return ShowEdited(nullptr);
  // Leaving the band can move the cursor, so the active paragraph is read and checked again below.
  if (!IsGroupPar(ActiveParagraph())) InternalLeaveBand(ActiveParagraph());
  TParagraph* par = ActiveParagraph();
  if (!IsReportBand(par)) return false;
  const TemplateChange change(*this, source);
  // A group with nothing before it gets an empty paragraph there first.
  if (IsGroupPar(par) && !par->Prev()) par->SetPrevPar(TParagraph::Create(par->RTFData()));
  par->ADel(attr::ParProtected);
  // A group is dissolved and its children stay; for any other band the marker itself is deleted.
  ShowEdited(IsGroupPar(par) ? par->DeleteParagraphKeepChildren() : par->DeleteParagraph());
  return true;
}

// Merges in place in the template, block by block, and returns the number of fields. Without a
// handler, passed in or set on this object, it returns 0 before undo is touched.
int TQXSuperMerge::PrepocessFields(std::u16string_view fieldName, bool withUndo,
                                   TQXMailMergeGetTextEvent mergeEvent,
                                   TQXMailMergeUseFieldCallback checkField) {
  Document& source = SourceForEditing();
  const MergeRequest request{.callBack = mergeEvent ? mergeEvent : OnMailMergeGetText,
                             .sender = this,
                             .fieldName = fieldName,
                             .options = {qxDontUseTextCursor},
                             .checkField = std::move(checkField)};
  if (!request.callBack) return 0;
  withUndo ? source.UndoStreamStart(qxutTemplate) : source.UndoDisable();
  // Closes whichever of the two undo modes was opened, also when a handler throws.
  const ScopeExit done([&] { withUndo ? source.UndoStreamEnd() : source.UndoEnable(); });
  // Reset here, because a flag left over from an aborted run would end the loop before its first
  // block.
  source.RTFEngineParams.abortMerge = false;
  int count = 0;
  for (int index = 0; index < source.Count() && !source.RTFEngineParams.abortMerge; ++index) {
    auto* block = As<TQXRTFDataBlockEd>(source.Items(index));
    // Blocks of another class, and those whose merge reports failure, do not count.
    if (block && block->MergeText(request)) count += block->mergeFieldCount;
  }
  return count;
}

}  // namespace vexa
