#include "wordproc/engine/paint/page_paint_state.h"

#include <algorithm>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"

namespace vexa {

TQXPagePaintState::TQXPagePaintState(TQXRTFEnginePaint& painting, TCanvas& onCanvas,
                                     const PagePaintRequest& asked)
    : engine(painting),
      data(*engine.RTFData()),
      props(*data.RTFProps()),
      canvas(onCanvas),
      dc(canvas.Context()),
      request(asked),
      paintPage(*engine.PaintPage(asked.paintPageNr)),
      marks(dc, engine, engine.pdfStructure, ForPdf() && engine.vexaParRun > 0),
      resolution{engine.CurrentXPixelsPerInch(), engine.CurrentYPixelsPerInch()},
      unit(std::max(1, resolution.y / QXScreenPixelsPerInch)),
      zoom(Desktop() ? engine.CurrentZooming() : 1),
      activeBlock(data.Cursor()->RTFData()),
      noPrinterBackground(Has(qxpAllFontsAreBlack) ||
                          (Has(qxpOutputToPrinter) && engine.painting.disableBackgroundOnBWPrinter)) {
  if (engine.EditOptions().Has(qxObjectSelecting) && !Has(qxpOutputToPrinter) && !ForPdf() &&
      (!engine.Has(qxHideSelectionNonFocussed) || Has(qxpShowFocusOptional)))
    selectedObject = data.Cursor()->SelectedObject();
  if (Desktop() && !engine.Has(qxDisableMisspellMarkers)) {
    const TQXPagePropertyKinds margins{qxIsHeader, qxIsFooter};
    const TQXPagePropertyKind kind = activeBlock ? activeBlock->Kind() : qxIsBody;
    spellMarkKinds = margins.Has(kind) ? margins : TQXPagePropertyKinds{kind};
  }
}

int TQXPagePaintState::TwipsToX(int twips) const {
  return MulDiv(twips, resolution.x, kTwipsPerInch);
}

int TQXPagePaintState::TwipsToY(int twips) const {
  return MulDiv(twips, resolution.y, kTwipsPerInch);
}

void TQXPagePaintState::MapUnits(TQXPoint origin, double xScale, double yScale) {
  // Extents are whole numbers. With this one the scale is exact for the usual resolutions and zooms.
  constexpr int kWindow = 60000;
  const Matrix before = dc.PageTransform();
  const TQXPoint window = dc.State().windowOrigin;
  dc.SetMapMode(MapMode::Anisotropic);
  dc.SetWindowExtent({kWindow, kWindow});
  dc.SetViewportExtent({Round(kWindow * xScale * before.m11), Round(kWindow * yScale * before.m22)});
  dc.SetWindowOrigin(
      {Round((double(window.x) - origin.x) / xScale), Round((double(window.y) - origin.y) / yScale)});
}

void TQXPagePaintState::Fill(const TQXRect& rect, Colour colour) {
  if (rect.right <= rect.left || rect.bottom <= rect.top) return;
  marks.Decoration();
  canvas.Brush().SetStyle(TBrushStyle::Solid);
  canvas.Brush().SetColour(colour);
  canvas.FillRect(rect);
  canvas.Brush().SetStyle(TBrushStyle::Clear);
}

void TQXPagePaintState::UsePen(Colour colour, int width, PenStyle style) {
  marks.Decoration();
  canvas.Pen().SetColour(colour);
  canvas.Pen().SetWidth(width);
  canvas.Pen().SetStyle(style);
  canvas.Brush().SetStyle(TBrushStyle::Clear);
}

void TQXPagePaintState::Line(TQXPoint from, TQXPoint to) {
  canvas.MoveTo(from.x, from.y);
  canvas.LineTo(to.x, to.y);
}

void TQXPagePaintState::Outline(const TQXRect& rect) {
  canvas.Brush().SetStyle(TBrushStyle::Clear);
  canvas.Rectangle(rect);
}

void TQXPagePaintState::UseFont(std::u16string_view name, int height, Colour colour) {
  SetCanvasFont(canvas, name, kDefaultFontCharset);
  canvas.Font().SetStyle({});
  canvas.Font().SetHeight(-height);
  canvas.Font().SetColour(FontColour(colour));
  canvas.Brush().SetStyle(TBrushStyle::Clear);
}

void TQXPagePaintState::Label(TQXPoint at, std::u16string_view text, uint32_t align) {
  marks.Decoration();
  dc.SetTextAlign(align);
  canvas.TextOut(at.x, at.y, text);
  dc.SetTextAlign(kAlignBaseline);
}

Colour TQXPagePaintState::FontColour(Colour wanted) const {
  return Has(qxpAllFontsAreBlack) && wanted != kPaintWhite ? kPaintBlack : wanted;
}

}  // namespace vexa
