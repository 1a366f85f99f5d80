// Templates out of letters and tables.
#include "platform/runtime/scope_exit.h"
#include "reports/bands/super_merge.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/paragraph/look.h"

namespace vexa {
namespace {

TQXMergeShowOptions PagesOfRange(TQXPagePropertyRange range) {
  switch (range) {
    case qxraOnAllPages: return qxmShowAll;
    case qxraOnOddPages: return qxmShowOdd;
    case qxraOnEvenPages: return qxmShowEven;
    case qxraOnFirstPage: return qxmShowFirst;
    case qxraNotOnFirstPage: return qxmShowAllNotFirst;
    // A range without a case of its own hides the band instead of showing it on the wrong pages.
    default: return qxmHide;
  }
}

void MoveBlocksIntoBands(TQXRTFDataCollectionBase& document, TQXPagePropertyKind kind,
                         TQXRTFDataBlock& body) {
  // Counts down because DeleteRTFData takes the block out of the collection, and the indices still
  // to come must stay valid.
  for (int index = document.Count(); index-- > 0;) {
    TQXRTFDataBlock* block = document.Items(index);
    // Blocks tied to a section, and named or ignored ones, stay where they are.
    if (block->Kind() != kind || block->UsedForSectionID() != 0 || block->Range() == qxraNamed ||
        block->Range() == qxraIgnored)
      continue;
    TParagraph* marker =
        body.InsertPar(nullptr, kind == qxIsHeader ? qxIsReportHeaderBand : qxIsReportFooterBand);
    GetBandObj(marker)->showOnPage = PagesOfRange(block->Range());
    body.AppendParList(block->TakeParagraphs());
    document.DeleteRTFData(block);
  }
}

}  // namespace

TParagraph* TQXSuperMerge::ConvertLetterIntoTemplate() {
  Document& source = SourceForEditing();
  source.SelectBody();  // undo stores the text with the cursor
  // Undo cannot bring a header back, and would lose its text.
  const ScopeExit forget([&, blocks = source.Count()] {
    if (source.Count() < blocks) source.UndoClear();
  });
  // Declared after the scope exit, so it is destroyed first: the undo level is closed before
  // UndoClear can run.
  const TemplateChange change(*this, source);
  TQXRTFDataBlock& body = *source.Body();
  // The text leaves the body before the first band goes in, so the calls below alone decide the
  // order: headers, group, footers.
  ParagraphPtr letter = body.TakeParagraphs();
  MoveBlocksIntoBands(source, qxIsHeader, body);
  TParagraph* group = body.InsertPar(nullptr, qxIsReportGroup);
  if (letter) group->AppendChildren(std::move(letter));
  MoveBlocksIntoBands(source, qxIsFooter, body);
  return ShowEdited(group);
}

TParagraph* TQXSuperMerge::ConvertTableIntoGroup(TParagraph* table) {
  if (!table || table->ParagraphType() != qxIsTable || !table->HasChildren() || !table->Document())
    throw Error("The argument for ConvertTableIntoGroup must be a qxIsTable paragraph!");
  const TemplateChange change(*this, *table->Document());
  // The bands get copies and the old rows die with this call, so the cursor must be out of them
  // first.
  table->Document()->Cursor()->ParagraphLeaves(*table);
  const ParagraphPtr rows = table->UnlinkChildren();
  table->SetParagraphType(qxIsReportGroup);
  // The heads and the record; what follows them is for the end. A single row is the record.
  TParagraph* const second = rows->NextPar();
  // Copies the rows from first up to, but not including, behind; with a null behind it runs to the
  // last row.
  const auto addBand = [&](TQXMrgStyle style, const TParagraph& first, const TParagraph* behind) {
    TParagraph* marker = table->AppendChild();
    marker->SetParagraphType(BandParagraphType(style));
    if (style != qxmData) GetBandObj(marker)->cond = {qxmOutsideData};
    TParagraph* piece = table->AppendChild();
    piece->SetParagraphType(qxIsTable);
    TakeLookOfTable(*piece, *table);
    for (const TParagraph* row = &first; row != behind; row = row->NextPar())
      piece->AppendChildren(row->CreateCopy(table->RTFData()));
  };
  // Rows A, B, C and D give A to the header, B to the data, C and D to the footer. With A and B
  // there is no footer.
  if (second) addBand(qxmHeader, *rows, second);
  const TParagraph& record = second ? *second : *rows;
  addBand(qxmData, record, record.NextPar());
  if (record.NextPar()) addBand(qxmFooter, *record.NextPar(), nullptr);
  // Cleared last, because addBand reads the look of the table from this same paragraph, which
  // lives on as the group.
  table->AClear();
  table->SetStyleNr(0);
  return table;
}

// Acts when just one of the two exists for the first page; with both or neither the document stays
// as it is.
void TQXSuperMerge::AddMissingHeaderFooter(Document& document) {
  const bool header = document.FindAny({qxIsHeader}, {qxraOnFirstPage});
  const bool footer = document.FindAny({qxIsFooter}, {qxraOnFirstPage});
  if (header != footer) document.Get(header ? qxIsFooter : qxIsHeader, qxraOnFirstPage);
}

}  // namespace vexa
