// A new footnote at the caret: its mark, its text and its style.

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/core/undo/document_undo.h"
#include "wordproc/engine/edit/engine_edit.h"

namespace vexa {
namespace {

// Both names are tried in the order listed before a style is added, so a second footnote finds the
// style that the first one made. When the document knows both, "footnote" wins. Font and size are
// set just on a newly added style; one that was found keeps its look.
int FootnoteStyleNr(const TQXRTFDataCollectionBase& document) {
  constexpr std::u16string_view kName = u"footnote", kNameInWordProcessors = u"footnote text";
  constexpr float kSmallerBy = 2;  // points
  TQXRTFStyleCollection& styles = document.RTFProps()->ParStyles();
  for (const std::u16string_view name : {kName, kNameInWordProcessors})
    if (const TQXRTFStyleElement* known = styles.FindFor(document.DocumentBit(), name)) return known->ID();
  TQXRTFStyleElement* style = styles.AddFor(document.DocumentBit(), kName);
  style->TextStyle().ASetFontName(QXDefaultFontName());
  style->TextStyle().ASet(attr::CharFontSize, QXStoredFontSize(QXDefaultFontSize - kSmallerBy));
  return style->ID();
}

TQXRTFDataBlock& NewFootnoteText(TQXRTFDataCollectionBase& document, std::u16string_view text,
                                 TQXInputFootnoteModes mode) {
  // The block gets a unique name built on FOOT_. InputFootnote reads that name back to tie the
  // mark to this text.
  TQXRTFDataBlock& block =
      *document.Append(qxIsFootnote, qxraOnAllPages, document.UniqueName(qxIsFootnote, u"FOOT_"));
  block.SetStyleNr(FootnoteStyleNr(document));
  TParagraph& par = *block.FirstPar();
  par.SetStyleNr(block.StyleNr());
  if (mode.Has(qxCreateNumberInFootnote)) {
    TQXStoredCharAttrInterface look(&document);
    if (mode.Has(qxNumberInFootnoteIsSuperScript)) look.IncludeStyle(afsSuper);
    // The number is appended before the text, so it stands at the start of the note. A superscript
    // look covers the number alone, because the text below goes in with attribute 0.
    par.Append(qxobjTextObject, ObjectHalf::Single, u"SYMBOL", u"FOOTNR", look.CharAttr());
  }
  par.Append(text, 0);
  return block;
}

}  // namespace

// Returns null without any change when the caret is not in the body, so a header, a text box or
// another footnote gets no mark. A failed insertion of the mark also gives null, and then no note
// block is made.
TQXTextObj* TQXRTFEngineEdit::InputFootnote(std::u16string_view initText, TQXInputFootnoteModes mode) {
  TQXRTFDataBlock* body = CursorOnText();
  if (!body || body->Kind() != qxIsBody) return nullptr;
  TQXRTFDataCollectionBase& document = *RTFData();
  TQXTextObj* mark = nullptr;
  {
    // The inner scope ends the recording and the undo step before the note's block is created, so
    // they cover the insertion of the mark.
    const BlockRecording recording(body, Cursor()->RecordsUndo());
    const UndoStep step(document, body->ActivateUNDO());
    mark = document.TextObjects()->InsertNewObject(qxobjFootnote);
  }
  if (!mark) return nullptr;
  TQXRTFDataBlock& note = NewFootnoteText(document, initText, mode);
  // The shared name is the link from the mark to its text, so it has to be set before the
  // reformatting is broadcast.
  mark->SetName(note.Name());
  document.BroadcastToEngines(EngineMessage::Reformat);
  if (mode.Has(qxPlaceCursorInFootnote)) {
    // The caret goes behind the number and the initial text. The layout is redone first, so that
    // the new note has been formatted when ShowCursor looks for the caret.
    ReformatAll();
    Cursor()->MoveTo(EndOfParagraph(note.FirstPar()));
    Cursor()->GetCharAttr();
    ShowCursor();
  }
  return mark;
}

}  // namespace vexa
