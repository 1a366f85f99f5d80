/*
 * Ties the editor to the window it is shown in and passes what happens there on to the host's
 * event handlers. Requests such as scrolling, clicks and popups go to the EditorWindow that Shown
 * finds, and have no effect while there is none. The virtual steps whose names begin with Do
 * mostly fire one event, which lets a descendant step in before the host. Attached previews are
 * told here when the shown pages or the selection change.
 */
#include "editor/window/editor_input.h"

#include "editor/window/editor_window.h"
#include "editor/window/preview.h"
#include "platform/runtime/restored.h"
#include "wordproc/engine/desktop/desktop_painter.h"

namespace vexa {

EditorInput::EditorInput(TComponent* owner) : EditorPrinting(owner) {}

// Defined here because the header only declares DesktopPainter, and destroying the unique_ptr to
// it needs the complete type.
EditorInput::~EditorInput() = default;

// ---- The window ----

void EditorInput::ShowIn(Window& window) {
  if (IsDynamic()) {
    UpdateLayout();
    _MakeEditable();
  }
  // The old window is let go before the new EditorWindow is made. Both use the same hooks of the
  // engine, which the constructor sets and the destructor clears, so an old one that died later
  // would wipe out the hooks of the new one.
  SetWindow(nullptr);
  SetWindow(&window, std::make_unique<EditorWindow>(Self(), window));
  window.SetBorder(borderStyle_ == bsSingle);
}

EditorWindow* EditorInput::Shown() {
  // Gives null when the current behaviour is of another kind, so callers have to test the result.
  return dynamic_cast<EditorWindow*>(&Behaviour());
}

void EditorInput::SetFocus() {
  if (Has(qxDisableGetFocus)) return;
  const bool had = Focused();
  EditorPrinting::SetFocus();
  // Fires only when the focus really arrives, not when the editor had it already or failed to get
  // it.
  if (!had && Focused() && inputEvents.OnSetFocus) inputEvents.OnSetFocus();
}

void EditorInput::SetBorderStyle(TBorderStyle style) {
  // Stores the new style and compares the old one in one step; an unchanged style does not
  // recreate the window.
  if (std::exchange(borderStyle_, style) == style) return;
  GetWindow().SetBorder(style == bsSingle);
  GetWindow().Recreate();
}

void EditorInput::ProcessScrollEvent(bool horizontal, ScrollCode code, int position) {
  if (Shown()) Shown()->scroller.ProcessScrollEvent(horizontal, code, position);
}

bool EditorInput::PopupAtCursor() {
  return Shown() && Shown()->mouse.ContextPopup(kPopupByKey, true);
}

bool EditorInput::SelectWordAtXY(TQXPoint point, bool extend) {
  // A negative page means that the point hit none. The call also fills mousePlace, which the lines
  // below use.
  if (!Shown() || CalcMousePageAtXY(point) < 0) return false;
  TextCursor()->SetSelectText(false);
  CPMoveTo(mousePlace.twips, BodyIsActiveAndRestricted());
  // The double click is simulated, so the host gets no event for it, and a drag that came before
  // does not suppress it.
  ProcessDblClick(mousePlace.twips, {.fireEvent = false, .evenAfterDrag = true, .growSelection = extend});
  return true;
}

void EditorInput::SetViewRTFData(Document* document) {
  if (document == ViewRTFData()) return;
  // The previous document is detached first; null therefore just leaves the view without one. The
  // document is stored as a plain pointer and stays with its owner.
  Memo()->RemoveRTFData();
  viewRTFData_ = document;
  if (!document) return;
  Memo()->SetRTFDataOrProps(document, nullptr);
  Memo()->SetDisplayedText(document->Body());
}

// ---- State ----

void EditorInput::GetCellNames(TStringList& list) const {
  RTFData()->ListNamesAndCommands({qxListParCalcNames}, list);
}

void EditorInput::GetCellCommands(TStringList& list) const {
  RTFData()->ListNamesAndCommands({qxListParCommands}, list);
}

void EditorInput::DoUpdateEditState() {
  const auto clipboard = GetClipboard();
  const auto holdsAny = [&](std::initializer_list<int> formats) {
    return std::ranges::any_of(formats, [&](int format) { return clipboard->contains(format); });
  };
  const bool text = holdsAny({FormatQXT(), FormatQXTSec(), FormatHTM(), FormatRTF(), FormatQXTStyle(),
                              kClipboardText, kClipboardUnicodeText});
  // A clipboard that holds nothing but a bitmap counts as empty when pasting graphics is turned
  // off.
  const bool picture =
      !clipboardOptions.Has(qxcoDontPasteGraphics) &&
      holdsAny({kClipboardBitmap, kClipboardOldMetafile, kClipboardMetafile, kClipboardPicture});
  DoUpdateEditStateEx(TextCursor()->IsSelected(), text || picture, TextCursor()->SelectionContents());
}

void EditorInput::DoUpdateEditStateEx(bool selectionMarked, bool clipboardNotEmpty, TQXSelectionContents) {
  Fire(inputEvents.OnEditStateChanged, selectionMarked, clipboardNotEmpty);
}

void EditorInput::DoUpdateUndoState() {
  Fire(inputEvents.OnUndoStateChanged);
}

// ---- Clicks ----

void EditorInput::DoQueryDrag(bool& allow, TQXPoint point) {
  Fire(inputEvents.OnQueryDrag, allow, point);
}

void EditorInput::ProcessClick(PagePoint twips) {
  if (Shown()) Shown()->mouse.ProcessClick(twips);
}

void EditorInput::ProcessDblClick(PagePoint twips, DoubleClickMode mode) {
  if (Shown()) Shown()->mouse.ProcessDblClick(twips, mode);
}

void EditorInput::DoClick(PagePoint twips, bool& ignore) {
  Fire(inputEvents.OnClick, twips, ignore);
}

void EditorInput::DoClickPage(int page) {
  Fire(inputEvents.OnClickPage, page);
}

bool EditorInput::DoClickPageHover(const TQXPageHoverRects& link) {
  if (!Has(qxTriggerOpenDialogForSectionProps) || link.mode != qxSectionLink) return false;
  // The section is set just for the time of the dialog, and the earlier value returns on every way
  // out. If no section has this tag, no dialog opens and the result is false.
  const Restored current(currentSection_, RTFData()->FindSectionProps(link.tag));
  return currentSection_ && OpenDialog(qxdiaSectionPageSetup);
}

void EditorInput::DoHyperlinkEvent(std::u16string_view text, std::u16string_view url, TQXTextObj*) {
  Fire(inputEvents.HyperLinkEvent, text, url);
}

// ---- Previews ----

void EditorInput::DoEngineNotification(EngineMessage& code, EngineParam param) {
  // Previews hear of it before the base class, which receives code by reference and could change
  // it.
  if (code == EngineMessage::Repaint || code == EngineMessage::SelectionChanged)
    for (TQXPreview* preview : previews_) preview->ShownEditorChanged();
  EditorPrinting::DoEngineNotification(code, param);
}

void EditorInput::RefreshPreview() {
  for (TQXPreview* preview : previews_) preview->Relink();
}

void EditorInput::InvalidatePreviewsLater() {
  for (TQXPreview* preview : previews_) preview->DelayedInvalidate(QXUPD_DELAYEDINVALIDATE);
}

// The loop ends only because SetQXRichText(nullptr) takes the preview out of previews_; that must
// remain so.
void EditorInput::DetachPreviews() {
  while (!previews_.empty()) previews_.back()->SetQXRichText(nullptr);
}

}  // namespace vexa
