// What the last painting has left for the mouse: hot text, handles, images and controls.
#include "platform/runtime/numbers.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {

bool TQXRTFEnginePaint::SetHOTStyle(TextPlace start, TextPlace end, int hotMode) {
  CursorHotRange& hot = Cursor()->hot;
  if (!start && !hot.start) return false;
  if (!end) end = EndOfParagraph(start.par);
  if (start == hot.start && end == hot.end && hotMode == hot.parMode) return true;
  dBufferIsValid = false;
  if (!start) {
    hot.start = {};
    if (OnDeactivateHotStyle) OnDeactivateHotStyle();
    return true;
  }
  const int id = Cursor()->NextHotId();
  hot = {id, hotMode, start, end};
  ForEachPiece({start, end}, [id](TParagraph& par, int, int) { par.layout.hotParID = id; });
  if (OnActivatingHotStyle) OnActivatingHotStyle(*start.par, start.pos);
  return true;
}

TQXPaintSizerRects TQXRTFEnginePaint::SizerAt(int paintPage, TQXPoint point) {
  if (desktopMarks.sizerRectsOnPage != paintPage || !Cursor()->SelectedObject()) return qxSizeNone;
  const int size = desktopMarks.sizerSize * (pointer.touchOP ? 2 : 1);
  const int reach = MulDiv(size, CurrentXPixelsPerInch(), screenPixelsPerInch) / 2;
  for (int sizer = qxSiz_TL; sizer <= qxSiz_ML; ++sizer) {
    const TQXRect& rect = desktopMarks.sizerRects[sizer];
    if (point.x >= rect.left - reach && point.x < rect.right + reach && point.y >= rect.top - reach &&
        point.y < rect.bottom + reach)
      return static_cast<TQXPaintSizerRects>(sizer);
  }
  return qxSizeNone;
}

TQXTextObj* TQXRTFEnginePaint::DesktopImageAt(TQXPoint point) {
  const double pixelsPerInch = CurrentZooming() * screenPixelsPerInch;
  for (const TQXVirtPageImage* image : desktopMarks.desktopImages) {
    const double x = (point.x - image->screenx) / pixelsPerInch * CurrentXPixelsPerInch();
    const double y = (point.y - image->screeny) / pixelsPerInch * CurrentYPixelsPerInch();
    if (x >= 0 && x < image->w && y >= 0 && y < image->h) return image->textobj;
  }
  return nullptr;
}

const TQXPopupParagraphObjRect* TQXRTFEnginePaint::GetPopupParagraphObj(TQXPoint window) const {
  for (const TQXPopupParagraphObjRect& popup : desktopMarks.popupRects)
    if (popup.visible && window.x >= popup.scRect.left - 1 && window.x <= popup.scRect.right &&
        window.y >= popup.scRect.top - 1 && window.y <= popup.scRect.bottom)
      return &popup;
  return nullptr;
}

TQXPopupParagraphObjRect* TQXRTFEnginePaint::GetPopupParagraphObjRect(int index) {
  return index >= 1 && index <= std::ssize(desktopMarks.popupRects) ? &desktopMarks.popupRects[index - 1]
                                                                    : nullptr;
}

}  // namespace vexa
