// Where places of the text, the selection and objects are shown.
#include <utility>

#include "editor/editor.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/cursor/text_walk.h"

namespace vexa {
namespace {

std::optional<TQXPoint> PointIfShown(PagePoint at) {
  return at ? std::optional(at.point) : std::nullopt;
}

// From device units to pixels of the desktop.
TQXPoint ToDesktop(TQXRTFEnginePaint& engine, TQXPoint length) {
  const double pixelsPerInch = engine.screenPixelsPerInch * engine.CurrentZooming();
  return {Round(length.x * pixelsPerInch / engine.CurrentXPixelsPerInch()),
          Round(length.y * pixelsPerInch / engine.CurrentYPixelsPerInch())};
}

}  // namespace

PagePoint EditorCommands::WindowPointOf(TextPlace place, TQXGetXYPositionAtRTFModes modes) {
  UpdateLayout();
  modes.Add(qxCalcScrolling);
  return Memo()->GetXYPositionAtRTF(place, modes);
}

std::optional<TQXPoint> EditorCommands::GetParXYBaselineScreen(TParagraph* par, int pos) {
  return PointIfShown(WindowPointOf({par, pos}, {qxUseBaseline}));
}

std::optional<TQXPoint> EditorCommands::GetObjXYBottomlineScreen(const TQXTextObj* object, bool rightPos) {
  TQXGetXYPositionAtRTFModes modes{qxUseBottomLine};
  modes.Put(qxRightPosition, rightPos);
  return PointIfShown(WindowPointOf(PlaceOfObject(object), modes));
}

int EditorCommands::CPXPos() {
  const PagePoint at = WindowPointOf(TextCursor()->Place());
  return at ? at.point.x : -1;
}

int EditorCommands::CPYPos() {
  const PagePoint at = WindowPointOf(TextCursor()->Place());
  return at ? at.point.y : -1;
}

std::optional<TQXPoint> EditorCommands::GetCPXYPoint() {
  const PagePoint at = WindowPointOf(TextCursor()->Place());
  return at ? std::optional(GetWindow().ClientToScreen(at.point)) : std::nullopt;
}

TQXPoint EditorCommands::GetPointFromParLin(TParagraph* par, int pos) {
  return WindowPointOf({par, pos}).point;
}

TQXRect EditorCommands::SelRect() {
  auto [start, end] = TextCursor()->Selection();
  if (!start) return {};
  if (end.pos > 0 && end.pos == end.par->CharCount()) --end.pos;
  const TQXPoint from = WindowPointOf(start).point;
  PagePoint to = WindowPointOf(end);
  if (to && end.pos < std::ssize(end.par->CharPos()))
    to.point.y += ToDesktop(*Memo(), {0, end.par->CharPos()[end.pos].height}).y;
  return {std::min(from.x, to.point.x), from.y, std::max(from.x, to.point.x), to.point.y};
}

std::optional<FoundImage> EditorCommands::GetImageAtXY(TQXPoint window) {
  UpdateLayout();
  TQXRTFEnginePaint& engine = *Memo();
  const FormattedPoint at = engine.GetRTFPageAtXY(window, true);
  std::optional<FoundImage> image = engine.GetImageAtXY(at.paintPage, at.point.x, at.point.y);
  if (!image) return image;
  const TQXRTFEnginePaintPages& page = *engine.PaintPage(at.paintPage);
  const TQXPoint corner = ToDesktop(engine, {image->rect.left, image->rect.top});
  const TQXPoint size = ToDesktop(engine, {image->rect.Width(), image->rect.Height()});
  const int x = page.left + page.rtfXOff + corner.x - LeftOffset();
  const int y = page.top + page.rtfYOff + corner.y - TopOffset();
  image->rect = {x, y, x + size.x, y + size.y};
  return image;
}

int EditorCommands::GetXPositionTw() {
  UpdateLayout();
  const PagePoint at = Memo()->GetXYPositionAtRTFTW(TextCursor()->Place(), false);
  return at ? at.point.x : -1;
}

int EditorCommands::GetYPositionTw() {
  UpdateLayout();
  const PagePoint at = Memo()->GetXYPositionAtRTFTW(TextCursor()->Place(), true);
  return at ? at.point.y : -1;
}

int EditorCommands::TextWidth(int resolution) {
  UpdateLayout();
  return Memo()->TextWidth(resolution);
}

int EditorCommands::TextHeight(int resolution) {
  UpdateLayout();
  return Memo()->TextHeight(resolution);
}

void EditorCommands::ScrollLinePos(TParagraph* par, int pos, bool limitScrolling) {
  UpdateLayout();
  Memo()->ScrollLinePos({par, pos}, nullptr, 0, !limitScrolling);
}

}  // namespace vexa
