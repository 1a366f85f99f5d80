// Footnotes, joining tables, what a selection has in common, and the pages that come from elsewhere.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/selection_attr.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/core/undo/document_undo.h"
#include "wordproc/engine/edit/engine_edit.h"

namespace vexa {
namespace {

// Looks the style up by name and creates it only if it is absent, so an existing footnote style
// keeps its look. A new one gets the default font, 2 points smaller than the default size.
int FootnoteStyleNr(TQXRTFProps& props) {
  constexpr std::u16string_view kName = u"footnote";
  constexpr float kSmallerBy = 2;  // points
  if (const TQXRTFStyleElement* known = props.ParStyles().FindStyle(kName)) return known->ID();
  TQXRTFStyleElement* style = props.ParStyles().Add(kName);
  style->TextStyle().ASetFontName(QXDefaultFontName());
  style->TextStyle().ASet(attr::CharFontSize, QXStoredFontSize(QXDefaultFontSize - kSmallerBy));
  return style->ID();
}

TQXRTFDataBlock& NewFootnoteText(TQXRTFDataCollectionBase& document, std::u16string_view text,
                                 TQXInputFootnoteModes mode) {
  TQXRTFDataBlock& block =
      *document.Append(qxIsFootnote, qxraOnAllPages, document.UniqueName(qxIsFootnote, u"FOOT_"));
  // Block and first paragraph get the same style.
  block.SetStyleNr(FootnoteStyleNr(*document.RTFProps()));
  TParagraph& par = *block.FirstPar();
  par.SetStyleNr(block.StyleNr());
  // The number is appended before the text and therefore stands in front of it. Only the number
  // takes the superscript look; the text is appended with attribute 0.
  if (mode.Has(qxCreateNumberInFootnote)) {
    TQXStoredCharAttrInterface look(&document);
    if (mode.Has(qxNumberInFootnoteIsSuperScript)) look.IncludeStyle(afsSuper);
    par.Append(qxobjTextObject, ObjectHalf::Single, u"SYMBOL", u"FOOTNR", look.CharAttr());
  }
  par.Append(text, 0);
  return block;
}

// Returns how many of the tables that follow it directly were joined.
int JoinNextTables(TParagraph& table, int atMost, bool withUndo) {
  const auto isTable = [](const TParagraph* par) { return par && par->ParagraphType() == qxIsTable; };
  // Left before anything is recorded, so a table without a table directly behind it adds nothing
  // to the undo buffer.
  if (!isTable(&table) || !isTable(table.NextPar())) return 0;
  // The first table is saved whole before its rows grow. After that the automatic recording of the
  // block is paused until the function returns, and the records written here by hand describe the
  // change.
  if (withUndo) table.Document()->UndoBufferSaveTo(&table, qxuReplaceParTotal, qxutChangeTable);
  const BlockRecording paused(table.RTFData(), false);
  int joins = 0;
  for (; joins < atMost && isTable(table.NextPar()); ++joins) {
    TParagraph& next = *table.NextPar();
    // Has to be saved while it still holds its rows; after UnlinkChildren an undo would bring back
    // an empty table.
    if (withUndo) table.Document()->UndoBufferSaveTo(&next, qxuInsertPar, qxutChangeTable);
    // The rows are unlinked first, so that deleting the emptied table does not take them along.
    if (next.HasChildren()) table.AppendChildren(next.UnlinkChildren());
    // The deletion brings the following paragraph up to NextPar, where the loop tests it. Of three
    // tables in a row, the first takes in two and the result is 2.
    next.DeleteParagraph();
  }
  table.IncludeProps({paprMustInit, paprMustReformat});
  return joins;
}

}  // namespace

// Works only with the cursor in the body, so a footnote cannot hold another one. Returns the mark
// in the text, or null if none could be inserted.
TQXTextObj* TQXRTFEngineEdit::InputFootnote(std::u16string_view initText, TQXInputFootnoteModes mode) {
  TQXRTFDataBlock* body = CursorOnText();
  if (!body || body->Kind() != qxIsBody) return nullptr;
  TQXRTFDataCollectionBase& document = *RTFData();
  TQXTextObj* mark = nullptr;
  {
    // The inner scope closes the undo step right after the mark is inserted, before the text of
    // the note is made.
    const BlockRecording recording(body, Cursor()->RecordsUndo());
    const UndoStep step(document, body->ActivateUNDO());
    mark = document.TextObjects()->InsertNewObject(qxobjFootnote);
  }
  // Tested before the note is made, so a failed insertion leaves no footnote text without a mark.
  if (!mark) return nullptr;
  TQXRTFDataBlock& note = NewFootnoteText(document, initText, mode);
  // The shared name is what links the mark to its text.
  mark->SetName(note.Name());
  document.BroadcastToEngines(EngineMessage::Reformat);
  if (mode.Has(qxPlaceCursorInFootnote)) {
    // The new note has to be laid out before the cursor is moved to its end.
    ReformatAll();
    Cursor()->MoveTo(EndOfParagraph(note.FirstPar()));
    Cursor()->GetCharAttr();
    ShowCursor();
  }
  return mark;
}

// Without a start, it begins at the first paragraph or, with onlyThis, at the table around the
// caret. A caret outside tables then gives 0.
int TQXRTFEngineEdit::CombineAdjacentTables(TParagraph* startPar, bool onlyThis) {
  const TParagraph* caret = Cursor()->ActiveParagraph();
  if (!startPar) startPar = !onlyThis ? FirstPar() : caret ? caret->ParentTable() : nullptr;
  const bool withUndo = EditOptions().Has(qxActivateUndo);
  int joins = 0;
  {
    const UndoStep step(*RTFData(), withUndo);
    // Two tables, a line of text and three more tables give 1 + 2 = 3 joins. With onlyThis, at
    // most one following table is joined. All joins share one undo step.
    for (TParagraph* par = startPar; par; par = onlyThis ? nullptr : par->NextPar())
      joins += JoinNextTables(*par, onlyThis ? 1 : INT32_MAX, withUndo);
  }
  ReformatAll();
  return joins;
}

// Returns the number of tables that changed, not of cells, and formats anew only if there was one.
int TQXRTFEngineEdit::CreateMergeCells(TParagraph* startPar) {
  int changed = 0;
  for (TParagraph* par = startPar ? startPar : FirstPar(); par; par = par->Next())
    if (par->ParagraphType() == qxIsTable && par->CreateMergedCells()) ++changed;
  if (changed > 0) ReformatAll();
  return changed;
}

bool TQXRTFEngineEdit::Selected() {
  // The order matters: the cursor is reached only once HasData has confirmed that there is a
  // document.
  return HasData() && Cursor()->IsSelected(true);
}

std::optional<TQXBlockAttribute> TQXRTFEngineEdit::GetBlockAttr() {
  // An empty result stands for no selection, not for a selection with uniform attributes.
  if (!Selected()) return std::nullopt;
  const TQXSelectedTextAttrInterface& selected = Cursor()->SelectedTextAttr();
  const TQXSelectionContents contents = Cursor()->SelectionContents();
  return TQXBlockAttribute{
      .unionStyle = selected.GetStyles().value_or(WrtStyle{}),
      .fontDiffers = !selected.GetFont(),
      .sizeDiffers = !selected.GetFontSize(),
      .colorDiffers = !selected.GetColorNr(),
      .bkColorDiffers = !selected.GetBGColorNr(),
      .alignDiffers = !selected.AGet(attr::Alignment),
      .indentfirstDiffers = !selected.AGet(attr::IndentFirst),
      .indentleftDiffers = !selected.AGet(attr::IndentLeft),
      .indentrightDiffers = !selected.AGet(attr::IndentRight),
      .spacebeforeDiffers = !selected.AGet(attr::SpaceBefore),
      .spaceafterDiffers = !selected.AGet(attr::SpaceAfter),
      .spacebetweenDiffers = !selected.AGet(attr::SpaceBetween),
      .parcolorDiffers = !selected.AGet(attr::FGColor),
      .parshadingDiffers = !selected.AGet(attr::ShadingValue),
      .parstyleDiffers = !selected.AGetBaseStyle(),
      .parInTableDiffers = contents.Has(qxSelStandardText) && contents.Has(qxSelTableCells),
      .parIDDiffers = !selected.AGet(attr::ParID),
      .parBorderDiffers = !selected.AGet(attr::BorderFlags)};
}

std::u16string TQXRTFEngineEdit::GetNumberText(const TParagraph& par) const {
  return par.GetNumberText().text;
}

// The list owns the new entry, and the entry deletes both objects when it goes unless the caller
// sets its dontFree flags afterwards. The returned pointer stays valid until the entry is deleted,
// even when others are inserted, since the list holds pointers.
TQXRTFExternPageRef* TQXRTFEngineEdit::ExternPageRefAdd(TQXRTFExternPageRefMode mode, int pageNrX, int order,
                                                        TObject* externPageRef, TObject* watermarkRef) {
  auto added = std::make_unique<TQXRTFExternPageRef>();
  added->mode = mode;
  added->pageNrX = pageNrX;
  added->order = order;
  added->addOrder = static_cast<int>(externPageRefs.size());
  added->externPageRef = externPageRef;
  added->watermarkRef = watermarkRef;
  // Keeps the list sorted by order. An entry goes in front of those with an equal order: adding 20
  // to 10, 20, 20 puts it at index 1.
  const auto place = std::ranges::lower_bound(externPageRefs, order, {}, &TQXRTFExternPageRef::order);
  return externPageRefs.insert(place, std::move(added))->get();
}

// The displayed pages hold plain pointers to the same objects, which would dangle once the
// reference deletes them. A null in the reference matches only pages that have null there already,
// so it changes nothing.
void TQXRTFEngineEdit::ReleaseExternPages(const TQXRTFExternPageRef& reference) {
  for (TQXRTFEnginePaintPages& page : paintPages_) {
    if (page.externPageRef == reference.externPageRef) page.externPageRef = nullptr;
    if (page.watermarkRef == reference.watermarkRef) page.watermarkRef = nullptr;
  }
}

void TQXRTFEngineEdit::ExternPageRefDelete(const TQXRTFExternPageRef* reference) {
  const auto found = std::ranges::find(externPageRefs, reference, &std::unique_ptr<TQXRTFExternPageRef>::get);
  // A pointer that is not in the list is ignored, null included.
  if (found == externPageRefs.end()) return;
  // Must come before erase, which destroys the reference that is read here.
  ReleaseExternPages(*reference);
  externPageRefs.erase(found);
}

void TQXRTFEngineEdit::ExternPageRefClear() {
  // The pages let go of every entry's objects before clear destroys the entries.
  for (const auto& reference : externPageRefs) ReleaseExternPages(*reference);
  externPageRefs.clear();
}

}  // namespace vexa
