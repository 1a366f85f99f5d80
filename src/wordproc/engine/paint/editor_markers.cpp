// Small signs beside a line for whoever edits: section starts, column breaks, tags, names and commands.
#include "platform/runtime/numbers.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/properties/label_def.h"
#include "wordproc/engine/paint/page_paint_state.h"

namespace vexa {
namespace {

void DrawSectionStart(TQXPagePaintState& state, const PageLine& line) {
  const int tenth = state.resolution.x / 10, id = line.par->SectionID();
  const int top = line.y, tip = top + MulDiv(tenth, 3, 2);
  if (state.Desktop() && state.data.FindSectionProps(id))
    state.page->AddLinkRect({tenth, top, 5 * tenth, tip}, &state.engine, qxSectionLink).tag = id;
  const Colour colour = id == state.engine.desktopMarks.highlightedSectionMarker ? kPaintRed : kPaintBlack;
  state.UsePen(colour, 1);
  state.Line({tenth, top}, {tenth, tip});
  state.Line({tenth, tip}, {tenth - tenth / 2 - 2, tip - tenth / 2});
  state.Line({tenth, tip}, {tenth + tenth / 2, tip - tenth / 2});
  state.Line({tenth, top}, {2 * tenth, top});
  state.UsePen(colour, 1, PenStyle::Dot);
  state.Line({2 * tenth, top}, {5 * tenth, top});
  state.UsePen(kPaintBlack);
}

void DrawOutlineTag(TQXPagePaintState& state, const PageLine& line) {
  const TParagraph& par = *line.par;
  const std::u16string text = (!par.HasChildren()         ? u"<"
                               : par.Has(paprIsCollapsed) ? u"+ <"
                                                          : u"- <") +
                              par.AClass() + IntToStr16(par.SiblingNr()) + u">";
  state.UseFont(u"Courier New", state.resolution.x / 8, kPaintBlack);
  const TQXSize size = state.canvas.TextExtent(text);
  state.Label({line.x - size.cx, line.y + (line.h - size.cy) / 2}, text);
}

void DrawRowIndicator(TQXPagePaintState& state, const PageLine& line) {
  const int tenth = state.resolution.x / 10;
  const TQXRect r{line.x, line.y + line.h - tenth, line.x + tenth, line.y + line.h};
  state.UsePen(kPaintBlack);
  state.Line({r.left, r.top}, {r.right, r.bottom});
  state.Line({r.left, r.bottom}, {r.right, r.top});
  state.canvas.Ellipse(r);
}

void DrawCaretPlaces(TQXPagePaintState& state, const PageLine& line) {
  state.UseFont(u"Courier New", 16, kPaintGreen);
  const int first = line.par->LineOffset(line.lineNr);
  for (int pos = first; pos < first + line.par->LineLength(line.lineNr); ++pos) {
    const std::optional<RTLCursorGeometry> place = line.par->GetRTLCursorPos(pos);
    if (!place) continue;
    const int left = line.x + line.txoff + place->x + std::min(place->w, 0);
    state.UsePen(place->w < 0 ? kPaintYellow : kButtonShadow);
    state.Outline({left, line.y, left + std::abs(place->w), line.y + line.h});
    state.Label({left, line.y}, IntToStr16(pos));
  }
}

void DrawParagraphLabels(TQXPagePaintState& state, const PageLine& line) {
  constexpr Colour kNameGround = 0xF2F3F0;
  const TParagraph& par = *line.par;
  auto points = [&](int count) { return MulDiv(state.resolution.y, count, 72); };
  auto note = [&](uint8_t code, Colour colour, int y, uint32_t align) {
    const std::u16string text = par.AGetDefStringProp(code, {});
    if (text.empty()) return;
    state.UseFont(u"Tahoma", points(5), colour);
    state.canvas.Brush().SetColour(kPaintYellow);
    state.Label({line.x + state.resolution.y / 15, y}, text, align);
    state.canvas.Brush().SetStyle(TBrushStyle::Clear);
  };
  if (state.engine.Has(qxShowParCalcNames)) note(attr::PAR_NAME, kPaintRed, line.y, kAlignTop);
  if (state.engine.Has(qxShowParNames) && !par.Name().empty()) {
    state.UseFont(u"Tahoma", points(10), kPaintBlack);
    const TQXRect box{line.x - state.canvas.TextWidth(par.Name()) - points(4), line.y, line.x - points(2),
                      line.y + line.h};
    state.Fill(box, kNameGround);
    state.UsePen(kPaintBlack);
    state.Outline(box);
    state.Label({box.left + points(1), line.y}, par.Name());
  }
  if (state.engine.Has(qxShowParCalcCommands))
    note(attr::PAR_COMMAND, kPaintBlue, line.y + line.h, kAlignBottom);
}

}  // namespace

void PaintMarkersBeforeText(TQXPagePaintState& state, const PageLine& line) {
  const TParagraph& par = *line.par;
  if (state.Has(qxpShowSelection)) {
    if (line.lineNr == 0 && par.Has(paprNewSection) && par.SectionID() > 0 && !line.Has(lineflag::Box) &&
        !state.engine.Has(qxDontDrawSectionMarker) && !state.data.LabelDef()->Active())
      DrawSectionStart(state, line);
    if (line.lineNr == par.LastLine() && par.Next() && par.Next()->Has(paprNewColumn)) {
      state.UsePen(kButtonShadow, 0, PenStyle::Dot);
      state.Line({line.x, line.y + line.h}, {line.x + line.w / 2, line.y + line.h});
      state.UsePen(kPaintBlack);
    }
  }
  if (line.lineNr == 0 && state.data.Has(qxfXMLOutlineMode) && (par.CharCount() == 0 || par.Has(paprIsTable)))
    DrawOutlineTag(state, line);
}

void PaintMarkersAfterText(TQXPagePaintState& state, const Layer& layer, const PageLine& line) {
  if (line.par->ParagraphType() == qxIsTableRow && state.Has(qxpShowTableRowIndicator) && !layer.inFrame)
    DrawRowIndicator(state, line);
  if (state.engine.painting.drawDebugRTLCursorRects) DrawCaretPlaces(state, line);
  if (line.lineNr == 0 && !line.Has(lineflag::NoLabels | lineflag::Cell)) DrawParagraphLabels(state, line);
}

}  // namespace vexa
