// The caret: where it stands in the window, how it is drawn, and how the mouse and the view follow it.
#include <algorithm>
#include <utility>

#include "platform/graphics/raster_operations.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {
namespace {

constexpr int kCaretWidthBehindRow = 10;  // pixels at 100 %
constexpr int kLowestWideCaret = 8;

// From device units to pixels of the desktop.
int Zoomed(const TQXRTFEnginePaint& engine, int length, int resolution) {
  return Round(double(length) / resolution * engine.screenPixelsPerInch * engine.CurrentZooming());
}

TextPlace ShownCaretPlace(TQXRTFEnginePaint& engine) {
  const TextPlace caret = engine.Cursor()->Place();
  if (!caret) return caret;
  if (caret.par->ParagraphType() == qxIsTextBoxPar) return {caret.par->ChildPar(), 0};
  if (caret.par->ParagraphType() == qxIsTableRow && engine.EditOptionsEx().Has(qxAllowCursorInRow))
    return {caret.par, 0};
  return caret.par->IsTable() ? TextPlace{caret.par->ColFirst(), 0} : caret;
}

// In a cell that cuts its text off, the caret stands at the last place that is shown.
std::optional<TQXRect> CaretRectInCell(TQXRTFEnginePaint& engine, TextPlace place, bool atEnd) {
  const TextPlace cellStart{place.par->Cell(), 0};
  do {
    const bool upperLine = atEnd || place.par->CharAtIs(place.pos, u'\n');
    if (auto rect = engine.GetTextScreenRect(place.par, place.pos, {.favourizeEnd = upperLine})) return rect;
  } while (place != cellStart && TQXRTFDataCursor::CPMoveStep(true, place));
  return std::nullopt;
}

void InvertCaret(TCanvas& canvas, const TQXRect& rect, TQXPaintCursorMode mode) {
  constexpr Colour kDotColour = 0x9FFF0F;
  constexpr int kDotDistance = 3;
  DeviceContext& context = canvas.Context();
  if (mode != qxDottedLine) return context.InvertRegion({&rect, 1});
  canvas.Brush().SetColour(kDotColour);
  canvas.FillRect({});  // selects the brush
  for (int y = rect.top; y < rect.bottom; y += kDotDistance)
    context.PatternFill({rect.left, y, rect.left + 1, y + 1}, kRasterBrushInvert);
}

bool MayEnterByClick(const TQXRTFEnginePaint& engine, TQXPagePropertyKind kind) {
  return !(kind == qxIsHeader && engine.EditOptionsEx2().Has(qxDontEnterHeaderOnClick)) &&
         !(kind == qxIsFooter && engine.EditOptionsEx2().Has(qxDontEnterFooterOnClick));
}

// For a click that meets no line.
TextPlace PlaceBesideText(TQXRTFEnginePaint& engine, PagePoint at, bool belowText) {
  const TQXMouseMarginArea area = engine.MarginAreaAt(at);
  const TQXPagePropertyKind kind = area == qxTopMargin      ? qxIsHeader
                                   : area == qxBottomMargin ? qxIsFooter
                                                            : qxIsBody;
  if (kind != qxIsBody && MayEnterByClick(engine, kind))
    if (TQXRTFDataBlock* block = engine.GetRTFBlockOnPaintPage(kind, at.paintPage))
      return {block->FirstPar(), 0};
  return belowText ? engine.GetLastParOnPage(at.paintPage) : engine.GetFirstParOnPage(at.paintPage);
}

bool MayChangeBlock(TQXRTFEnginePaint& engine, TQXRTFDataBlock& to, bool dontLeaveDataBlock) {
  TQXRTFDataBlock* from = engine.CursorOnText();
  bool allowed = !dontLeaveDataBlock && MayEnterByClick(engine, to.Kind());
  if (engine.OnLeaveRTFDataBlock) engine.OnLeaveRTFDataBlock(from, &to, allowed);
  return (allowed || !from) && !(to.Readonly() && to.Kind() != qxIsBody) && !engine.pointer.mouseDown;
}

// The point of the desktop that is to be seen for a place, or for a floating image that is anchored there.
PagePoint PointToShow(TQXRTFEnginePaint& engine, TextPlace place, const TQXTextObj* object) {
  PagePoint at = engine.GetXYPositionAtRTF(place);
  const TQXVirtPage* page = engine.GetPaintPage(at.paintPage);
  const bool floats = object && object->IsImage() && object->PositionMode() != qxotChar;
  if (const TQXVirtPageImage* image = floats && page ? page->FindImage(object) : nullptr) {
    const TQXRTFEnginePaintPages& shown = *engine.PaintPage(at.paintPage);
    at.point = {shown.left + shown.rtfXOff + Zoomed(engine, image->x, page->XPixelsPerInch()),
                shown.top + shown.rtfYOff + Zoomed(engine, image->y, page->YPixelsPerInch())};
  } else {
    at.point.y += Zoomed(engine, place.par->SpaceBefore(), kTwipsPerInch);
  }
  return at;
}

void ScrollToRow(TQXRTFEnginePaint& engine, TextPlace place, int y, int yOffset) {
  constexpr int kAbove = 10, kLeastLineHeight = 16, kFlowMargin = 32, kPageMargin = 16;  // pixels
  const int bottom = engine.TopOffset() + engine.desktop.windowHeight;
  if (y < engine.TopOffset()) return engine.SetTopOffset(y - kAbove);
  if (engine.EditOptionsEx().Has(qxScrollLineWise)) {
    const bool measured = !place.par->Has(paprMustInit) && place.par->InText(place.pos) &&
                          place.pos < std::ssize(place.par->CharPos());
    const int height = measured ? MulDiv(place.par->CharPos()[place.pos].height, engine.screenPixelsPerInch,
                                         engine.CurrentYPixelsPerInch()) +
                                      2
                                : 0;
    const int line = Round(std::max(height, kLeastLineHeight) * engine.CurrentZooming());
    if (y > bottom - line) engine.SetTopOffset(y - engine.desktop.windowHeight + line);
    return;
  }
  const int margin = IsFlowingLayout(engine.desktop.layoutMode) ? kFlowMargin : kPageMargin;
  if (y > bottom - Round(margin * engine.CurrentZooming())) engine.SetTopOffset(y - yOffset);
}

void ScrollToColumn(TQXRTFEnginePaint& engine, int x) {
  constexpr int kLeftRoom = 10, kRightRoom = 32;  // pixels
  const int width = engine.desktop.windowWidth;
  if (x < engine.LeftOffset())
    engine.SetLeftOffset(x - std::min(width / 5, kLeftRoom));
  else if (x > engine.LeftOffset() + width - kRightRoom)
    engine.SetLeftOffset(x - MulDiv(width, 2, 3));
}

}  // namespace

// ---- Where it is

CaretBox TQXRTFEnginePaint::GetCursorXYWH(TextPlace place) {
  if (inGetCursorXYWH_ || !HasData()) return {};
  const Restored busy(inGetCursorXYWH_, true);
  TQXRTFDataCursor& cursor = *Cursor();
  const bool atEnd = !place && cursor.switches.showCAtLineEnd;
  if (!place) place = ShownCaretPlace(*this);
  TParagraph* par = place.par;
  TParagraph* lastCell = par && par->ParagraphType() == qxIsTableRow ? par->LastChild() : nullptr;

  std::optional<TQXRect> rect;
  if (lastCell)
    rect = GetTextScreenRect(lastCell, 0, {.favourizeEnd = true});
  else if (par && par->Cell() && !RTFData()->Has(qxfDontHideOverflowLinesInTableCells))
    rect = CaretRectInCell(*this, place, atEnd);
  else
    rect = GetTextScreenRect(par, place.pos, {.favourizeEnd = atEnd});
  if (!rect) {
    if (!par || !par->PrevPar() || caretPoint_.x == 0 || caretPoint_.y == 0)
      caretPoint_ = {Zoomed(*this, RTFData()->Header()->LeftMargin(), kTwipsPerInch),
                     Zoomed(*this, RTFData()->Header()->TopMargin(), kTwipsPerInch)};
    return {caretPoint_.x, caretPoint_.y, 1, 0, false};
  }

  if (place == cursor.Place() && thisRTFPage_ >= 0) cursor.switches.activePage = thisRTFPage_;
  CaretBox box{rect->left, rect->top, rect->Height() < kLowestWideCaret ? 1 : 2, rect->Height(), true};
  if (lastCell) {
    box.x += Zoomed(*this, lastCell->layout.isWidth, CurrentXPixelsPerInch());
    box.w = Round(kCaretWidthBehindRow * CurrentZooming());
  } else if ((blockCursor || !cursor.switches.inserting) && par->InText(place.pos) && rect->Width() != 0) {
    box.w = rect->Width();
  }
  caretPoint_ = {box.x, box.y};
  return box;
}

void TQXRTFEnginePaint::PaintCursor(TQXPaintCursorMode mode, TextPlace place, TCanvas* canvas,
                                    TQXPoint offset) {
  if (!canvas) return;
  std::optional<TQXRect> rect;
  if (mode != qxDontDrawCaret && (place || (HasData() && Cursor()->Place()))) {
    const CaretBox box = GetCursorXYWH(place);
    const int x = box.x + offset.x, y = box.y + offset.y;
    rect = {x, y, x + (mode == qxInvertedLine || mode == qxDottedLine ? 1 : box.w), y + box.h};
  }
  if (rect && lastCaret_ && mode != qxSolidCaret && lastCaret_->rect.left == rect->left &&
      lastCaret_->rect.top == rect->top)
    return;
  if (const auto last = std::exchange(lastCaret_, std::nullopt)) InvertCaret(*canvas, last->rect, last->mode);
  if (!rect) return;
  if (mode == qxSolidCaret) {
    canvas->Brush().SetColour(0);
    return canvas->FillRect(*rect);
  }
  lastCaret_ = {*rect, mode};
  InvertCaret(*canvas, *rect, mode);
}

// ---- Moving it, and the view after it

bool TQXRTFEnginePaint::MoveCursor(PagePoint at, bool dontLeaveDataBlock) {
  if (inMoveCursor_) return false;
  const Restored moving(inMoveCursor_, true);
  lastBodyPaintPage = std::max(at.paintPage, 0);
  const TQXRTFEnginePaintPages* shown = PaintPage(at.paintPage);
  if (shown) at.point.x = std::min(at.point.x, MulDiv(shown->width, kTwipsPerInch, screenPixelsPerInch));
  const PositionHit hit = GetRTFPositionAtXY(at, true);
  TQXRTFDataCursor& cursor = *Cursor();
  cursor.switches.moved = false;
  pagingOff_ = 0;

  TextPlace place = hit.place || !shown ? hit.place : PlaceBesideText(*this, at, hit.belowText);
  if (place && place.par->ParagraphType() == qxIsTable) place = {place.par->ColFirst(), 0};
  if (!place) return false;
  const bool changesBlock = place.par->RTFData() != cursor.RTFData();
  if (changesBlock && !MayChangeBlock(*this, *place.par->RTFData(), dontLeaveDataBlock)) return false;
  if (changesBlock && EditOptions().Has(qxActivateUndo))
    RTFData()->UndoBufferSaveTo(nullptr, qxuStoreCursorPosAbsoluteIndex, qxutAny);
  cursor.switches.showCAtLineEnd = hit.atLineEnd;
  cursor.MoveTo(place, {.mouseMove = !pointer.altKeyDown});
  desktopMarks.selectsCompletePar =
      !pointer.altKeyDown && hit.belowText && place.pos >= place.par->CharCount();
  cursor.GetCharAttr();
  if (changesBlock) Repaint();
  return true;
}

void TQXRTFEnginePaint::CheckCursor() {
  RTFData()->BroadcastToEngines(EngineMessage::CursorMoved, Cursor()->ActiveParagraph());
}

bool TQXRTFEnginePaint::ShowCursor() {
  return HasData() && ScrollLinePos(Cursor()->Place(), Cursor()->SelectedObject(),
                                    MulDiv(desktop.windowHeight, 2, 3), false);
}

bool TQXRTFEnginePaint::ScrollLinePos(TextPlace place, const TQXTextObj* object, int yOffset, bool forced) {
  if (!place || place.par->RTFData() != CursorOnText()) return false;
  const PagePoint at = PointToShow(*this, place, object);
  if (!at) return false;
  const TQXPoint before{LeftOffset(), TopOffset()};
  if (forced)
    SetTopOffset(at.point.y - yOffset);
  else
    ScrollToRow(*this, place, at.point.y, yOffset);
  ScrollToColumn(*this, at.point.x);
  if (before == TQXPoint{LeftOffset(), TopOffset()}) return false;
  Repaint();
  return true;
}

}  // namespace vexa
