// What the engine and the document tell the editor, and the events that the editor makes of it.
#include <utility>

#include "editor/editor.h"
#include "platform/text/unicode.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

// Connects the engine's callbacks to the editor's virtual methods, so that descendants override a
// method and leave the callback alone. The lambdas hold a plain pointer to the editor, so the
// engine must not call them once the editor is gone.
void EditorBase::BindEngineEvents() {
  TQXRTFEnginePaint& engine = *memo_;
  engine.OnBroadcastMsg = [this](EngineMessage& code, EngineParam param) {
    // Once destruction has begun a message is consumed unseen, which keeps it from reaching
    // overrides in links that may already be torn down.
    if (nowDestroy_)
      code = EngineMessage::None;
    else
      DoEngineNotification(code, param);
  };
  engine.OnInitializeRTFDataObject = [this] { DoInitializeRTFDataObject(); };
  engine.OnInitializedRTFData = [this] { DoInitializedRTFData(); };
  // The document is attached first, so DoAfterInitializeRTFDataObject finds its cursor connected
  // to an engine.
  engine.AfterInitializeRTFDataObject = [this] {
    DocumentAttached(*RTFData());
    DoAfterInitializeRTFDataObject();
  };
  engine.SetEvents(&events);
  engine.InternBeforeInitializePar = [this](TQXRTFDataBlock*, TParagraph& par) {
    // The cursor's position has a meaning only in its own paragraph, so other paragraphs are left
    // as they are.
    if (memo_->EditOptionsEx().Has(qxAutoCaptitalize) && &par == TextCursor()->ActiveParagraph())
      CapitalizeWordBefore(par, TextCursor()->ActivePosInPar());
  };
  engine.OnEditFieldFocus = [this](EngineLink&, auto&&... arguments) { DoEditFieldFocus(arguments...); };
  engine.OnLeaveRTFDataBlock = [this](auto&&... arguments) { DoLeaveRTFDataBlock(arguments...); };
  engine.OnChangeZooming = [this] { DoChangeZooming(); };
  engine.OnChangeScrollPosition = [this](bool horizontal, bool& ignore) {
    DoChangeScrollPosition(horizontal, ignore);
  };
  engine.painterEvents.OnPaintWatermark = [this](const PageSurface& page) { DoPaintWatermark(page); };
}

// ---- Messages ----

void EditorBase::DoEngineNotification(EngineMessage& code, EngineParam param) {
  using enum EngineMessage;
  // The behaviour is told before the switch, because several cases below consume the message by
  // setting it to None.
  Behaviour().EngineNotified(code, param);
  switch (code) {
    case EngineMessage::Repaint:
      code = None;
      StartUpdate(QXUPD_REPAINT);
      break;
    case Reformat:
    case ReformatFromPainter:
      code = None;
      // The document is marked first and the layout only requested, since the request may be
      // performed later or merely recorded.
      RTFData()->NeedReformat();
      StartUpdate(QXUPD_REFORMAT);
      break;
    case EditorUpdate:
      code = None;
      StartUpdate(QXUPD_REFORMATPAGES);
      break;
    case CursorMoved:
      // An editor without the focus does not follow the cursor. During automatic scrolling only
      // the attributes are refreshed, so that the view is not pulled back to the cursor.
      if (!Focused()) break;
      if (!Behaviour().AutoScrollActive()) StartUpdate(QXUPD_SHOWCURSOR);
      StartUpdate(QXUPD_ATTRIBUTES);
      break;
    case CursorMovedQuietly:
      if (!Focused()) break;
      StartUpdate(QXUPD_CARET);
      StartUpdate(QXUPD_ATTRIBUTES);
      break;
    case SelectionChanged:
    case SelectionDeleted:
      // With several views only the focused one reacts; a single view reacts without the focus
      // too. The code has not been consumed, so it can still tell the two requests apart.
      if (Focused() || !allowMultiView)
        StartUpdate(code == SelectionChanged ? QXUPD_SELECTION : QXUPD_SELECTIONDELETED);
      break;
    case AfterClear:
      // The font goes into both attribute sets before DoClear, so an OnClear handler already sees
      // it and can change it.
      if (font.Active()) {
        font.AssignTo(*RTFData()->ANSITextAttr());
        font.AssignTo(*RTFData()->DefaultAttr());
      }
      DoClear();
      break;
    case ObjectUnlinked:
      // Taken by reference so that the cursor's own pointer is cleared. It is only compared and
      // not followed, and a pointer to another object stays.
      if (TQXTextObj*& under = TextCursor()->mouse.textObjectUnderMouse; under == ParamAs<TQXTextObj>(param))
        under = nullptr;
      break;
    case ActiveBlockChanged:
      if (OnWorkOnTextChanged) OnWorkOnTextChanged();
      Invalidate();
      break;
    case BlockCreated:
      if (OnNewRTFDataBlock) OnNewRTFDataBlock(ParamAs<TQXRTFDataBlock>(param));
      break;
    case CheckLocked:
      // The message carries no answer, so a refusal is an exception that unwinds through the
      // engine's operation. Thumbnail views are exempt and Changing is not even asked.
      if (memo_->desktop.layoutMode != qxThumbNailView && !Changing()) throw Error("The text is locked");
      break;
    case TextLoaded: ActOnLoadedText(); break;
    // The using enum above brings in an enumerator of the same name, which hides the method;
    // this-> reaches the method.
    case EngineMessage::ChangeApplied: this->ChangeApplied(); break;
    case HorzScrollBar:
    case VertScrollBar: Behaviour().SetScrollBarSize(code == HorzScrollBar); break;
    case FocusWanted: StartUpdate(QXUPD_NEEDFOCUS); break;
    case PaintPagesReordered: StartUpdate(QXUPD_PAGESREORDERED); break;
    case ScrolledVertically: StartUpdate(QXUPD_SCROLLBARS); break;
    case ScrolledHorizontally: StartUpdate(QXUPD_SCROLLEDHORIZONTALLY); break;
    case AfterCursorMove: StartUpdate(QXUPD_AFTERCURSORMOVE); break;
    case BodyWasEmpty: StartUpdate(QXUPD_CHECKBODY); break;
    case UndoChanged: StartUpdate(QXUPD_UNDOSTATE); break;
    case StyleSheetChanged:
    case StylesUpdated: StartUpdate(QXUPD_STYLESHEET); break;
    default: break;
  }
}

void EditorBase::ActOnLoadedText() {
  // Relative cell widths are set right after an immediate layout, where a mere request could come
  // too late. Otherwise the layout is requested, except during a clipboard operation, for which
  // none is requested here. The final request is made in every case, also while merging, when
  // AfterLoadText stays silent.
  if (memo_->EditOptionsEx().Has(qxAlwaysColWidthPC)) {
    ReformatAll();
    KeepCellWidthsRelative();
  } else if (!memo_->files.inClipboardOP) {
    StartUpdate(QXUPD_REFORMATALL);
  }
  if (AfterLoadText && !InMergeText()) AfterLoadText();
  StartUpdate(QXUPD_TEXTLOADED);
}

// ---- A document comes ----

void EditorBase::DoInitializeRTFDataObject() {
  Document* document = nullptr;
  // Shared properties take precedence, and the event is then not asked. If neither source names
  // anything, nothing is set and the engine goes on with a document of its own.
  TQXRTFProps* props = sharedProps_;
  if (!props && OnInitializeRTFDataObject) OnInitializeRTFDataObject(document, props);
  if (document || props) SetRTFDataOrProps(document, props);
}

// The order matters twice. The staged settings follow the event and so override what its handler
// has set. The flag is raised last because LoadPropertiesFromDFM reads it to tell the first
// handover, which also writes defaults, from later ones.
void EditorBase::DoInitializedRTFData() {
  if (OnInitializedRTFData) OnInitializedRTFData(*RTFData(), *RTFProps());
  Self().LoadPropertiesFromDFM();
  valuesLoaded_ = true;
}

void EditorBase::DocumentAttached(Document& document) {
  // A cursor that already has an engine keeps it, so showing a document here does not take it away
  // from another editor.
  if (!document.Cursor()->RTFEngine()) document.Cursor()->SetRTFEngine(Memo());
  document.OnGridUpdateGetDataAdapter = [](Document& sender, auto&&... arguments) {
    // When no editor is found the call does nothing, and the adapter stays as it was passed in.
    if (EditorBase* editor = EditorOf(sender)) editor->DoGridUpdateGetDataAdapter(arguments...);
  };
}

// ---- Layout and painting ----

// A word that has just been ended gets a capital when it begins the paragraph or a sentence.
void EditorBase::CapitalizeWordBefore(TParagraph& par, int pos) {
  // Stops at position 0 without testing it, and returns a negative position unchanged. That is
  // what happens below when the word starts at 0.
  const auto skipBlanks = [&par](int at) {
    while (at > 0 && par.IsSpace(at)) --at;
    return at;
  };
  // With "Yes. no " and the cursor on the blank at 7, this gives 6, the end of the word. The word
  // then starts at 5, the character before its blank is the full stop at 3, the s at 2 is
  // lowercase, and so the n becomes N.
  int start = skipBlanks(pos);
  // Goes on only if a word lies before the cursor and a blank has ended it; a word still being
  // typed is left alone.
  if (par.IsWordDelimiter(start) || !par.IsSpace(start + 1)) return;
  while (start > 0 && !par.IsWordDelimiter(start - 1)) --start;

  const int before = skipBlanks(start - 1);
  if (before > 0) {
    const char16_t mark = par.CharItem(before);
    // The blank after the mark is required, so the second part of "name.ext" keeps its small
    // letter.
    if ((mark != u'.' && mark != u'!' && mark != u'?') || !par.IsSpace(before + 1)) return;
    // A full stop after anything but a blank or a lowercase letter counts as an abbreviation:
    // "U.S. army" stays as it is. Exclamation and question marks are not subject to this.
    const bool abbreviation = mark == u'.' && !par.IsSpace(before - 1) && !par.IsLowercase(before - 1);
    if (abbreviation) return;
  } else if (start >= 2) {
    // Position 0 holds something and the word starts at 2 or later, as in "a big", so it is not
    // the first word. A start at 1 passes, which allows one leading blank or opening mark.
    return;
  }
  par.SetCharItem(start, ToUpperLetter(par.CharItem(start)));
}

void EditorBase::DoPaintWatermark(const PageSurface& page) {
  if (OnPaintWatermark) OnPaintWatermark(page);
}

void EditorBase::DoChangeZooming() {
  if (OnChangeZooming) OnChangeZooming();
}

// The ignore flag is left as the engine passed it; an override may set it.
void EditorBase::DoChangeScrollPosition(bool horizontal, bool&) {
  Behaviour().SetScrollBarSize(horizontal);
}

// ---- Linked content and data ----

void EditorBase::DoGridUpdateGetDataAdapter(std::u16string_view dataSetName,
                                            TQXDataSetAbstractAdapter*& adapter, TParagraph* grid,
                                            TParagraph* row, TParagraph* cell, TParagraph* templateRow,
                                            TQXGridUpdateModes mode) {
  // The handler may supply or replace the adapter. The editor's own one is only the fallback for
  // when there is still none.
  if (InternalOnGridUpdateGetDataAdapter)
    InternalOnGridUpdateGetDataAdapter(*RTFData(), dataSetName, adapter, grid, row, cell, templateRow, mode);
  if (!adapter) adapter = dataSetAdapter_;
}

// ---- The cursor and the text ----

void EditorBase::DoLeaveRTFDataBlock(TQXRTFDataBlock* from, TQXRTFDataBlock* to, bool& allowed) {
  if (OnLeaveRTFDataBlock) OnLeaveRTFDataBlock(from, to, allowed);
}

// The public handler comes first, and if it aborts, the internal one is not told. Otherwise the
// internal one can still abort.
void EditorBase::DoEditFieldFocus(std::u16string_view name, bool enter, TQXTextObj* field, bool& abort) {
  if (OnEditFieldFocus) OnEditFieldFocus(name, enter, field, abort);
  if (!abort && InternalOnEditFieldFocus) InternalOnEditFieldFocus(name, enter, field, abort);
}

void EditorBase::DoClear() {
  if (OnClear) OnClear();
}

void EditorBase::DoChangeCursorPos() {
  if (memo_->EditOptionsEx2().Has(qxAlwaysTriggerFieldFocusEvent)) CheckEditFieldFocus();
  if (memo_->Has(qxInvertActiveRow)) {
    const TParagraph* par = TextCursor()->ActiveParagraph();
    const TParagraph* row = par ? par->ParentRow() : nullptr;
    // 0 stands for a cursor outside any table. Moving between cells of the row with id 7 exchanges
    // 7 for 7 and paints nothing; leaving the table exchanges 7 for 0 and repaints, which removes
    // the old highlight.
    const uint32_t id = row ? row->IDPTR() : 0;
    if (std::exchange(lastTableRow_, id) != id) Repaint();
  }
  if (OnChangeCursorPos) OnChangeCursorPos();
}

void EditorBase::DoChangeSelection() {
  if (OnChangeSelection) OnChangeSelection();
}

void EditorBase::DoClickCreateHeaderFooter(TQXPagePropertyKind kind, TQXPagePropertyRange& range) {
  if (OnClickCreateHeaderFooter) OnClickCreateHeaderFooter(kind, range);
}

void EditorBase::OnToolBarSelection(int& type, std::u16string_view text, int number) {
  if (OnToolBarSelectionEvent) OnToolBarSelectionEvent(type, text, number);
}

}  // namespace vexa
