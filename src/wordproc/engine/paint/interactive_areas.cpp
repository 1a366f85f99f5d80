// Live controls in a line of the desktop: each is offered its area, and painted later over the page.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/text_object.h"
#include "wordproc/engine/paint/page_paint_state.h"

namespace vexa {
namespace {

// A fixed size counts from the start, or, when negative, back from it.
std::pair<int, int> EdgesOnScreen(int start, int end, int fixedSize) {
  if (fixedSize == 0) return {start, end};
  return std::minmax({start, start + fixedSize});
}

void Offer(TQXPagePaintState& state, const Layer& layer, int lineIndex, TCustomParagraphObj& control,
           TParagraph& par, const TQXRect& rect, int pos) {
  TQXRTFEnginePaint& engine = state.engine;
  TQXPopupParagraphObjRect area;
  area.callPaint =
      !control.CanPaintVirtually(&engine, state.canvas, layer.offset.x, layer.offset.y, rect, par, pos);
  if (!control.CheckPopup(&engine, par, layer.page, lineIndex, area, pos)) return;

  const bool atCharacter = pos >= 0;
  const int px = state.request.x, py = state.request.y;
  area.scXMult = state.scaleX;
  area.scYMult = state.scaleY;
  area.xOff = px + (atCharacter ? engine.LeftOffset() : 0);
  area.yOff = py + (atCharacter ? engine.TopOffset() : 0);
  area.paragraphObj = &control;
  std::tie(area.scRect.left, area.scRect.right) =
      EdgesOnScreen(px + Round(area.x * state.scaleX), px + Round((area.x + area.w) * state.scaleX),
                    atCharacter ? 0 : area.width);
  std::tie(area.scRect.top, area.scRect.bottom) =
      EdgesOnScreen(py + Round(area.y * state.scaleY), py + Trunc((area.y + area.h) * state.scaleY),
                    atCharacter ? 0 : area.height);
  if (atCharacter) {
    TQXPaintExtraParams look;
    engine.SetCanvasAttr(par, pos, &state.canvas, look);
    area.onPageLevel = true;
    area.parentTextObject = par.GetObjectRef(pos);
    area.canvasFontName = state.canvas.Font().Name();
    area.canvasFontHeight = state.canvas.Font().Height();
    area.canvasFontStyle = state.canvas.Font().Style();
  }
  area.index = static_cast<int>(engine.desktopMarks.popupRects.size()) + 1;
  engine.desktopMarks.popupRects.push_back(std::move(area));
}

}  // namespace

void OfferInteractiveAreas(TQXPagePaintState& state, const Layer& layer, const PageLine& line,
                           int lineIndex) {
  if (line.Has(lineflag::Box)) return;
  TParagraph& par = *line.par;
  const int first = par.LineOffset(line.lineNr);
  const int end =
      par.HasObjects() ? std::min<int>(first + par.LineLength(line.lineNr), par.CharPos().size()) : 0;
  for (int pos = first, x = line.x + line.txoff; pos < end; ++pos) {
    x += par.CharPos()[pos].xoff;
    const TQXTextObj* object = par.GetObjectRef(pos);
    if (TQuorileInplaceEditorAbstractBase* editor = object ? object->InplaceEditor() : nullptr)
      Offer(state, layer, lineIndex, *editor, par, {x, line.y, x + par.CharPos()[pos].width, line.y + line.h},
            pos);
  }
  if (line.lineNr > 0) return;
  for (TCustomParagraphObj* control = par.ParagraphObjGet(0); control; control = control->Next())
    Offer(state, layer, lineIndex, *control, par, {line.x, line.y, line.x + line.w, line.y + line.h}, -1);
}

}  // namespace vexa
