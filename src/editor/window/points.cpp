// From a point of the window to a page and a place in the text.
#include "editor/editor.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/pages/page.h"

namespace vexa {

// Turns window points into pages, paragraphs and objects, and moves the cursor to them. The
// methods that take a window point bring the layout up to date first, directly or through
// ScreenToRTFPage, because the engine's answer depends on it. ScreenToRTFPage is the common step
// below the lookups of lines, objects and page coordinates.
int EditorInput::CalcMousePageAtXY(TQXPoint point, bool useMargins) {
  UpdateLayout();
  const PagePoint at = Memo()->GetPageAtXY(point, {.useMargins = useMargins});
  mousePlace = {point, at, Memo()->MarginAreaAt(at),
                at ? Memo()->GetPaintPageWH(at.paintPage) : mousePlace.pageSize};
  return at.paintPage;
}

bool EditorInput::CPMoveTo(TQXPoint point, bool dontLeaveDataBlock) {
  UpdateLayout();
  return CPMoveTo(Memo()->GetPageAtXY(point), dontLeaveDataBlock);
}

bool EditorInput::CPMoveTo(PagePoint twips, bool dontLeaveDataBlock) {
  // A point that hits no page leaves the cursor alone. A successful call need not have moved it,
  // so the caret and the typed characters are only touched when the moved switch is set.
  if (!twips || !Memo()->MoveCursor(twips, dontLeaveDataBlock)) return false;
  if (TextCursor()->switches.moved) {
    Behaviour().UpdateCaretPos();
    typedHistory.Break();
  }
  return true;
}

std::optional<TQXRect> EditorInput::GetTextScreenRect(TParagraph* par, int pos, bool charOffset) {
  UpdateLayout();
  return Memo()->GetTextScreenRect(par, pos, {.charOffset = charOffset});
}

FormattedPoint EditorInput::ScreenToRTFPage(TQXPoint point, bool ignoreX) {
  UpdateLayout();
  return Memo()->GetRTFPageAtXY(point, ignoreX);
}

PositionHit EditorInput::GetLineFromXY(TQXPoint point) {
  // Ignoring x lets a point beside the text still find its line.
  const FormattedPoint at = ScreenToRTFPage(point, true);
  return Memo()->GetRTFPositionAtXY({at.paintPage, at.point}, false, {qxCoordProcessedBy_GetRTFPageAtXY});
}

TQXTextObj* EditorInput::GetObjectFromXY(TQXPoint point) {
  // The first lookup respects x and turns away points that GetLineFromXY alone would accept.
  return ScreenToRTFPage(point, false) ? GetLineFromXY(point).textObject : nullptr;
}

PageAndParagraph EditorInput::GetPageXYfromXY(TQXPoint point) {
  const FormattedPoint at = ScreenToRTFPage(point, false);
  if (!at) return {};
  return {{at.paintPage,
           {MulDiv(at.point.x, kTwipsPerInch, at.page->XPixelsPerInch()),
            MulDiv(at.point.y, kTwipsPerInch, at.page->YPixelsPerInch())}},
          at.page->FindFirstTextParStart(false)};
}

TParagraph* EditorInput::GetPar(int index) {
  TParagraph* par = FirstPar();
  // Zero or a negative index gives the first paragraph, an index past the end gives null.
  for (; par && index > 0; --index) par = par->Next();
  return par;
}

TParagraph* EditorInput::TopVisiblePar() {
  TParagraph* par = GetLineFromXY({0, 0}).place.par;
  return par ? par : FirstPar();
}

}  // namespace vexa
