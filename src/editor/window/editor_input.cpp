#include "editor/window/editor_input.h"

#include "editor/window/editor_window.h"
#include "editor/window/preview.h"
#include "platform/graphics/raster_context.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/engine/desktop/desktop_painter.h"

namespace vexa {

EditorInput::EditorInput(TComponent* owner) : EditorPrinting(owner) {}

EditorInput::~EditorInput() = default;

// ---- The window ----

void EditorInput::ShowIn(Window& window) {
  if (IsDynamic()) {
    UpdateLayout();
    _MakeEditable();
  }
  SetWindow(nullptr);
  SetWindow(&window, std::make_unique<EditorWindow>(Self(), window));
  window.SetBorder(borderStyle_ == bsSingle);
}

EditorWindow* EditorInput::Shown() {
  return dynamic_cast<EditorWindow*>(&Behaviour());
}

void EditorInput::SetFocus() {
  if (Has(qxDisableGetFocus)) return;
  const bool had = Focused();
  EditorPrinting::SetFocus();
  if (!had && Focused() && inputEvents.OnSetFocus) inputEvents.OnSetFocus();
}

void EditorInput::SetBorderStyle(TBorderStyle style) {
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
  if (!Shown() || CalcMousePageAtXY(point) < 0) return false;
  TextCursor()->SetSelectText(false);
  CPMoveTo(mousePlace.twips, BodyIsActiveAndRestricted());
  ProcessDblClick(mousePlace.twips, {.fireEvent = false, .evenAfterDrag = true, .growSelection = extend});
  return true;
}

void EditorInput::SetViewRTFData(Document* document) {
  if (document == ViewRTFData()) return;
  Memo()->RemoveRTFData();
  viewRTFData_ = document;
  if (!document) return;
  Memo()->SetRTFDataOrProps(document, nullptr);
  Memo()->SetDisplayedText(document->Body());
}

// ---- Painting ----

DesktopPainter& EditorInput::Desktop() {
  if (desktop_) return *desktop_;
  desktop_ = std::make_unique<DesktopPainter>(*Memo());
  desktop_->OnPaintDesktopBackground = std::bind_front(&EditorInput::DoPaintDesktopBackground, this);
  desktop_->OnChangedTopOffset = [this] { Fire(inputEvents.OnChangedTopOffset); };
  Memo()->painterEvents.OnRefreshDesktopImages = [this] { return desktop_->RefreshAniImages(); };
  return *desktop_;
}

void EditorInput::PaintTo(TCanvas& canvas, TQXPoint at) {
  UpdateLayout();
  const DesktopSettings& desktop = Memo()->desktop;
  const TQXSize size =
      GetWindow().Exists() ? GetWindow().ClientSize() : TQXSize{desktop.windowWidth, desktop.windowHeight};
  if (size.cx < 1 || size.cy < 1) return;
  TBitmap picture(size.cx, size.cy);
  {
    const Restored painting(layoutInUse_, true);
    RasterContext context(picture);
    TCanvas onPicture(context);
    Desktop().PaintDesktop(onPicture, size, {qxDontUseDoubleBuffer, qxDrawFocusOptional});
  }
  canvas.Draw(at.x, at.y, picture);
}

void EditorInput::DoPaintDesktopBackground(TCanvas& canvas, const TQXRect& rect) {
  if (inputEvents.OnPaintDesktopBackground)
    inputEvents.OnPaintDesktopBackground(canvas, rect);
  else if (Has(qxPaintThemedBackground) && GetWindow().Style() && !Has(qxPaintPageShade))
    canvas.Context().FillRect(rect, GetWindow().Style()->toolBar);
  else
    Desktop().PaintDesktopBackground(canvas, rect);
  Fire(inputEvents.AfterPaintDesktopBackground, canvas, rect);
}

void EditorInput::PaintPageHint(TCanvas& canvas) {
  constexpr int kFontSize = 9, kPadding = 20, kFromRight = 50, kTop = 10;
  constexpr Colour kEdgeColour = 0x0000FF;
  if (Has(qxDontDisplayScrollPageHint)) return;
  const int page = Pagenumber() + 1, width = GetWindow().ClientSize().cx;
  const int count = AttachedEditBox() ? AttachedEditBox()->PageCount() : PageCount();
  const std::u16string text = u" " + IntToStr16(page) + u" / " + IntToStr16(count) + u" ";
  PageHint hint{canvas, {width, 0}, page, count, text, count < 2};
  Fire(inputEvents.OnPaintPageHint, hint);
  if (hint.ignore) return;
  const TFont plainFont;
  const TPen plainPen;
  canvas.Font().Assign(&plainFont);
  canvas.Font().SetName(u"Tahoma");
  canvas.Font().SetSize(kFontSize);
  canvas.Pen().Assign(&plainPen);
  canvas.Pen().SetColour(kEdgeColour);
  canvas.Brush().SetColour(input.pageHintColor);
  const TQXSize extent = canvas.TextExtent(hint.text);
  const int right = width - kFromRight, left = right - extent.cx - 2 * kPadding;
  canvas.Rectangle(left, kTop, right, kTop + extent.cy + 4);
  canvas.TextOut(left + kPadding, kTop + 2, hint.text);
}

void EditorInput::UpdateThemedColors(Set<TQXThemedColor> which) {
  EngineColors& colors = Memo()->colors;
  const WindowStyle* style = GetWindow().Style();
  const Colour text = ColourToRgb(style ? style->editText : kWindowText);
  if (which.Has(qxThSetTextColor)) SetTextColorDefault(text);
  colors.borderColor = which.Has(qxThSetBorderColor) ? text : kNoColour;
  if (which.Has(qxThSetPaperColor)) colors.paperColor = style ? style->edit : kWindowColour;
  if (which.Has(qxThSetHighlightColor)) {
    colors.highLightTextColor = text ^ 0xFFFFFF;
    colors.highLightColor = text;
  }
  ReformatAll({}, true);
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
  const Restored current(currentSection_, RTFData()->FindSectionProps(link.tag));
  return currentSection_ && OpenDialog(qxdiaSectionPageSetup);
}

void EditorInput::DoHyperlinkEvent(std::u16string_view text, std::u16string_view url, TQXTextObj*) {
  Fire(inputEvents.HyperLinkEvent, text, url);
}

// ---- Previews ----

void EditorInput::DoEngineNotification(EngineMessage& code, EngineParam param) {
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

void EditorInput::DetachPreviews() {
  while (!previews_.empty()) previews_.back()->SetQXRichText(nullptr);
}

}  // namespace vexa
