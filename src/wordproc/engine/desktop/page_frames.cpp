/*
 * Draws what surrounds pages that have already been placed: paper edge and shadow, the lines
 * across page gaps, the marks of the selected and the hovered page, and the captions.
 * PaintPageFrame treats the paper edge first, because that helper hands back the rectangle that
 * encloses the edge, and the marks and the caption are placed against that result. Pen, brush and
 * font are changed on the canvas and not put back, so a drawing step sets its own beforehand. The
 * banner and the warning stand apart from this path and write text only.
 */
#include "wordproc/engine/desktop/page_frames.h"

#include <array>

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/basics/page_shadow.h"
#include "wordproc/core/document/document.h"
#include "wordproc/engine/paint/page_paint_state.h"

namespace vexa {
namespace {

constexpr Colour kThumbnailShadow = 0x505050, kHoverFrameColour = 0xFF9933;

TQXRect Grown(const TQXRect& rect, int by) {
  return {rect.left - by, rect.top - by, rect.right + by, rect.bottom + by};
}

// The clear brush keeps Rectangle from filling, so what is already painted inside the frame
// survives. A caller that wants a filled box must set the brush colour after this call.
void UseFramePen(TCanvas& canvas, Colour colour, int width = 1) {
  canvas.Pen().SetColour(colour);
  canvas.Pen().SetWidth(width);
  canvas.Pen().SetStyle(PenStyle::Solid);
  canvas.Brush().SetStyle(TBrushStyle::Clear);
}

// The clear brush lets the text stand on whatever is below it, without a box of background colour.
void UseCaptionFont(TCanvas& canvas, int height, Colour colour, TFontStyles style = {}) {
  canvas.Font().SetName(u"Tahoma");
  canvas.Font().SetHeight(-height);
  canvas.Font().SetColour(colour);
  canvas.Font().SetStyle(style);
  canvas.Brush().SetStyle(TBrushStyle::Clear);
  canvas.Context().SetTextAlign(kAlignTop);
}

// Returns the rectangle with its edge.
TQXRect PaintPaperEdge(TQXRTFEnginePaint& engine, TCanvas& canvas, int index, TQXRect page) {
  constexpr int kNarrowestWithShadow = 6;
  const bool framed = !engine.Has(qxDontPaintPageFrame);
  UseFramePen(canvas, kPaintBlack);
  if (framed) canvas.Rectangle(Grown(page, 1));
  // A page only a few pixels wide gets no shadow, but its frame has been drawn and counts in the
  // result.
  if (page.Width() < kNarrowestWithShadow) return Grown(page, 1);
  if (engine.Has(qxPaintPageShade)) {
    canvas.Brush().SetColour(engine.colors.paperColor);
    canvas.Pen().SetColour(QXPageShadowPen);
    canvas.Pen().SetStyle(framed ? PenStyle::Solid : PenStyle::Clear);
    QXPaintPageShadow(&canvas, page, false, index == engine.hooverPage || engine.PageIsSelected(index));
  } else if (engine.desktop.layoutMode == qxThumbNailView) {
    UseFramePen(canvas, kThumbnailShadow);
    canvas.Polyline(std::to_array<TQXPoint>(
        {{page.right + 1, page.top + 1}, {page.right + 1, page.bottom + 1}, {page.left, page.bottom + 1}}));
    // Makes the returned rectangle end inside the shadow line: with a right side of 110 the line
    // runs at 111, and the result, grown by one again, ends at 110.
    --page.right, --page.bottom;
  }
  return Grown(page, 1);
}

void PaintPageCaption(TQXRTFEnginePaint& engine, TCanvas& canvas, int index, const TQXRect& page) {
  constexpr int kFontHeight = 12, kPadding = 5, kBoxHeight = 16, kRightRoom = 7;
  // In single page mode the index counts from the page that was set: index 0 with
  // lastSetPageNumber 4 gives 5.
  const int number = index + 1 + (engine.SinglePageMode() ? engine.lastSetPageNumber : 0);
  const bool inGap = IsPageGapLayout(engine.desktop.layoutMode), shaded = engine.Has(qxPaintPageShade);
  const auto& event = engine.painterEvents.OnGetPageGapText;
  const std::u16string text = event ? event(number) : (inGap ? u"--- " : u"") + IntToStr16(number);
  UseCaptionFont(canvas, kFontHeight, kPaintBlack, inGap ? TFontStyles{TFontStyle::Bold} : TFontStyles{});
  const int width = canvas.TextWidth(text);
  if (inGap) return canvas.TextOut(engine.desktop.windowWidth - width - kRightRoom, page.bottom + 3, text);
  // Centres the text and then steps back by the padding. For a page from 100 to 300 and a text 20
  // wide, the box runs from 185 to 215 and the text starts at 190.
  const int left = (page.left + page.right - width) / 2 - kPadding, top = page.bottom + (shaded ? -1 : 2);
  if (!shaded) {
    UseFramePen(canvas, kPaintBlack);
    canvas.Brush().SetColour(kPaintWhite);
    canvas.Rectangle(left, top, left + width + 2 * kPadding, top + kBoxHeight);
    canvas.Brush().SetStyle(TBrushStyle::Clear);
  }
  canvas.TextOut(left + kPadding, top + 1, text);
}

}  // namespace

void PaintPageFrame(TQXRTFEnginePaint& engine, TCanvas& canvas, int index, TQXRect page) {
  const TQXLayoutMode layout = engine.desktop.layoutMode;
  const bool thumbnail = layout == qxThumbNailView, wholePage = layout >= qxlayShrunkenLayout;
  if (wholePage) {
    page = PaintPaperEdge(engine, canvas, index, page);
  } else if (IsPageGapLayout(layout)) {
    // One line lies just above the page and one just below, both across the whole canvas and not
    // only the page's width.
    for (const int y : {page.top - 1, page.bottom})
      canvas.Context().FillRect({0, y, canvas.Context().Size().cx, y + 1}, kPaintBlack);
  }
  if (index == engine.SelectedPage()) {
    UseFramePen(canvas, kPaintBlue, 2);
    canvas.Rectangle(Grown(page, thumbnail ? 0 : 2));
  }
  // With page shading the shadow routine has already been told about the hovered page, so no
  // second mark is drawn.
  if (index == engine.hooverPage && !(wholePage && engine.Has(qxPaintPageShade))) {
    UseFramePen(canvas, kHoverFrameColour);
    canvas.Rectangle(Grown(page, -1));
  }
  // Between pages that have no gap the page painter writes the number.
  if ((engine.Has(qxShowPageNRinGap) && !IsFlowingLayout(layout)) ||
      (thumbnail && engine.Has(qxAutoThumbnailMode)))
    PaintPageCaption(engine, canvas, index, page);
}

void PaintVersionBanner(TQXRTFEnginePaint& engine, TCanvas& canvas, const TQXRect& lastPage) {
  constexpr int kSmallestZoom = 51, kFontHeight = 10;
  const TQXLayoutMode layout = engine.desktop.layoutMode;
  if (layout < qxlayShrunkenLayout || layout == qxThumbNailView || engine.Zooming() < kSmallestZoom) return;
  const TParagraph* first = engine.RTFData()->FirstBodyPar();
  if (!first || !first->HasText(u"qbxmarkerprobe?", true, false)) return;
  const std::u16string version = FromUtf8(QXVersionText);
  UseCaptionFont(canvas, kFontHeight, kButtonShadow);
  canvas.TextOut(lastPage.right - 2 - canvas.TextWidth(version),
                 lastPage.bottom - canvas.TextHeight(u"Ag") - 1, version);
}

void PaintMissingFormatterWarning(TCanvas& canvas) {
  UseCaptionFont(canvas, 13, kPaintRed);
  // Has to follow UseCaptionFont, which clears the brush; the colour is what puts yellow behind
  // the red text.
  canvas.Brush().SetColour(kPaintYellow);
  canvas.TextOut(10, 10, u" TQXRichText: Please link unit QXRTEFormatA or other formatter! ");
}

}  // namespace vexa
