// The bars that stand for report bands and XML tags in the editor.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "wordproc/core/document/document.h"
#include "wordproc/engine/paint/page_paint_state.h"

namespace vexa {
namespace {

int LeftLimit(const TQXPagePaintState& state, const TQXVirtPage& page) {
  if (!state.Desktop() || !state.request.pageMode.Has(qxNoXMargins)) return 1;
  return page.Device().left + 2 * state.unit - state.TwipsToX(state.engine.desktop.xOffset);
}

void DrawBar(TQXPagePaintState& state, const PageLine& line, int left, int right, Colour colour) {
  const TQXRect r{left, line.y + state.unit, right, line.y + line.h - 2 * state.unit};
  state.Fill(r, colour);
  state.UsePen(kButtonShadow);
  state.canvas.Polyline(std::to_array<TQXPoint>({{r.left, r.bottom}, {r.left, r.top}, {r.right, r.top}}));
  state.UsePen(kPaintBlack);
  state.canvas.Polyline(std::to_array<TQXPoint>({{r.right, r.top}, {r.right, r.bottom}, {r.left, r.bottom}}));
}

}  // namespace

void PaintBandMark(TQXPagePaintState& state, const Layer& layer, const PageLine& line) {
  constexpr Colour kGroupColour = 0x83DA76;
  const int u = state.unit, limit = LeftLimit(state, layer.page);
  const bool group = line.par->ParagraphType() == qxIsReportGroup;
  if (!state.data.PaintBandHandled()) {
    if (!group) return DrawBar(state, line, std::max(line.x, limit), line.x + line.w, kButtonFace);
    const int indent = 16 * u * line.par->Depth();
    return DrawBar(state, line, std::max(indent, limit), layer.page.Width() - indent - 32, kGroupColour);
  }
  TQXRect rect{group ? limit : std::max(line.x, limit), line.y + 1,
               group ? layer.page.Width() - 2 * u : line.x + line.w,
               line.h < 2 * u ? line.y + std::max(line.h - 1, 2) : line.y + line.h - 2 * u};
  const TQXPaintBandMode mode = line.Has(lineflag::BandEnd)               ? qxBandEnd
                                : group && line.par->Has(paprIsCollapsed) ? qxBandClosed
                                                                          : qxBandNormal;
  state.marks.Decoration();
  state.dc.SetTextAlign(kAlignTop);
  state.data.PaintBand(&state.engine, state.canvas, line.par, rect, mode, state.request.paintMode);
  state.dc.SetTextAlign(kAlignBaseline);
}

void PaintTagMark(TQXPagePaintState& state, const Layer& layer, const PageLine& line) {
  const int u = state.unit, limit = LeftLimit(state, layer.page);
  const bool opening = line.Has(lineflag::OpeningTag), closing = line.Has(lineflag::ClosingTag);
  state.UsePen(kButtonShadow);
  state.Line({limit + 2 * u, line.y + 1}, {layer.page.Width() - 2 * u, line.y + 1});
  DrawBar(state, line, std::max(line.x, limit), line.x + line.w, kButtonFace);
  state.UseFont(u"Tahoma", MulDiv(line.h, 2, 3), kButtonShadow);
  state.Label({limit + 4 * u, line.y + 1 + 2 * u},
              (opening ? u"<" : u"</") + line.par->AClass() + (opening && closing ? u"/>" : u">"));
}

}  // namespace vexa
