// How an editor paints its desktop and the hint of the page, and which colours it takes from the window.
#include <functional>

#include "editor/editor.h"
#include "editor/window/editor_input.h"
#include "editor/window/window_part.h"
#include "platform/graphics/raster_context.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/engine/desktop/desktop_painter.h"

namespace vexa {

// Paints through a DesktopPainter that is made on first use and wired to the editor's events.
// PaintTo brings the layout up to date, lets the painter fill a bitmap and then draws that bitmap
// on the target. While it paints, the painter calls back for the background, which comes from a
// handler, from the window's style or from the painter itself. The page hint and the themed
// colours don't use the painter: one draws straight on the canvas it is given, the other writes
// the engine's colours and reformats.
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
  // Without a window the size comes from the desktop settings, so an editor that has none can
  // still be painted.
  const TQXSize size =
      GetWindow().Exists() ? GetWindow().ClientSize() : TQXSize{desktop.windowWidth, desktop.windowHeight};
  if (size.cx < 1 || size.cy < 1) return;
  TBitmap picture(size.cx, size.cy);
  {
    // The block ends the raster context and its canvas before the finished bitmap is drawn on the
    // target.
    const Restored painting(layoutInUse_, true);
    RasterContext context(picture);
    TCanvas onPicture(context);
    Desktop().PaintDesktop(onPicture, size, {qxDontUseDoubleBuffer, qxDrawFocusOptional});
  }
  canvas.Draw(at.x, at.y, picture);
}

void EditorInput::DoPaintDesktopBackground(TCanvas& canvas, const TQXRect& rect) {
  // The three sources exclude each other, so a handler replaces the background completely; the
  // event after them fires in every case.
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
  // The last value presets ignore for fewer than two pages, so such a text gets no hint unless the
  // handler clears it. The handler can also change the text, which is measured only afterwards.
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
  // With a width of 800 and a text 60 wide, the box runs from 650 to 750 and the text starts at
  // 670.
  const int right = width - kFromRight, left = right - extent.cx - 2 * kPadding;
  canvas.Rectangle(left, kTop, right, kTop + extent.cy + 4);
  canvas.TextOut(left + kPadding, kTop + 2, hint.text);
}

void EditorInput::UpdateThemedColors(Set<TQXThemedColor> which) {
  EngineColors& colors = Memo()->colors;
  const WindowStyle* style = GetWindow().Style();
  const Colour text = ColourToRgb(style ? style->editText : kWindowText);
  if (which.Has(qxThSetTextColor)) SetTextColorDefault(text);
  // Unlike the other colours, which keep their value when they aren't asked for, the border is
  // reset to no colour.
  colors.borderColor = which.Has(qxThSetBorderColor) ? text : kNoColour;
  if (which.Has(qxThSetPaperColor)) colors.paperColor = style ? style->edit : kWindowColour;
  if (which.Has(qxThSetHighlightColor)) {
    // Flipping all 24 bits gives the opposite colour: black text is highlighted as white on black.
    colors.highLightTextColor = text ^ 0xFFFFFF;
    colors.highLightColor = text;
  }
  ReformatAll({}, true);
}

}  // namespace vexa
