#include "wordproc/engine/paint/dynamic_objects.h"

#include <algorithm>

#include "platform/graphics/saved_state.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"

namespace vexa {
namespace {

// The bits of attr::CellUIOpt.
enum CellButton : int {
  kSortButton = 1,
  kSortedUp = 2,
  kFilterButton = 4,
  kGroupButton = 8,
  kCollapseButton = 32,
  kCollapsed = 64,
};

bool BelongsTo(const TQXDynamicObject& object, const TQXRTFEnginePaint& engine) {
  return !object.owner || object.owner == &engine;
}

TQXDynamicObject& UseObject(TQXRTFEnginePaint& engine, TQXVirtPage& page, TQXDynmicObjectType type,
                            TParagraph* par) {
  auto found = std::ranges::find_if(page.DynamicObjects, [&](const auto& object) {
    return object->owner == &engine && object->objType == type && (!par || object->par == par);
  });
  if (found == page.DynamicObjects.end()) {
    // The page may outlive the engine.
    auto forget = [marks = engine.DesktopMarksLink()](TQXDynamicObject& gone) {
      const std::shared_ptr<DesktopMarks> alive = marks.lock();
      if (alive && alive->hoverDynamicObject == &gone) alive->hoverDynamicObject = nullptr;
      if (alive && alive->hoverDynamicObjectPressed == &gone) alive->hoverDynamicObjectPressed = nullptr;
    };
    found = page.DynamicObjects.insert(found, std::make_unique<TQXDynamicObject>(forget));
  }
  TQXDynamicObject& object = **found;
  object.owner = &engine;
  object.objType = type;
  object.par = par;
  object.used = true;
  // A handle that is being dragged may have moved to another page.
  DesktopMarks& marks = engine.desktopMarks;
  if (!par && marks.hoverDynamicObjectPressed && marks.hoverDynamicObjectPressed->objType == type)
    marks.hoverDynamicObjectPressed = marks.hoverDynamicObject = &object;
  return object;
}

void PlaceButtons(TQXRTFEnginePaint& engine, TQXVirtPage& page, const PageLine& line, int buttons) {
  TParagraph& cell = *line.par;
  const int gap = page.XPixelsPerInch() / 40,
            size = std::min({line.h, line.w / 2, page.XPixelsPerInch() / 5});
  int right = line.x + line.w;
  auto place = [&](CellButton button, TQXDynmicObjectType type, TQXDynmicObjectPaintType shape) {
    if (!(buttons & button)) return;
    TQXDynamicObject& object = UseObject(engine, page, type, &cell);
    object.paintType = shape;
    object.x = right - size - gap;
    object.x1 = object.x + size - 2 * gap;
    object.y = line.y + size / 4;
    object.y1 = object.y + size / 2;
    object.hotR = {object.x, line.y, object.x1, line.y + line.h};
    right -= object.x1 - object.x + 1;
  };
  place(kSortButton, qxObjSort, buttons & kSortedUp ? qxObjArrowUp : qxObjArrowDown);
  place(kCollapseButton, qxObjCollapse, buttons & kCollapsed ? qxObjArrowDown : qxObjArrowUp);
  place(kFilterButton, qxObjFilter, qxObjDrawFilter);
  place(kGroupButton, qxObjGroup, qxObjDrawAddGroup);
}

void PlaceButtonsOfCell(TQXRTFEnginePaint& engine, TQXVirtPage& page, const PageLine& line) {
  TParagraph& cell = *line.par;
  const TParagraph* row = cell.ParentRow();
  if (!row || cell.AGetDef(attr::CELLFlags, 0) & kIndentCell || row->AGetDef(attr::GROUPLEVEL, 0) != 0 ||
      !row->IsHeaderRow())
    return;
  if (IQXEditLinkCheck* link = cell.GetEditLink())
    PlaceButtons(engine, page, line, link->CellUIOptions(cell));
  const bool collapsed = row->NextPar() && row->NextPar()->Has(paprHidden);
  PlaceButtons(engine, page, line,
               (cell.AGetDef(attr::CellUIOpt, 0) & ~kCollapsed) | (collapsed ? kCollapsed : 0));
}

void PlaceHandle(TQXRTFEnginePaint& engine, TQXVirtPage& page, const PageLine& line, TQXDynmicObjectType type,
                 TextPlace place) {
  constexpr int kScreenSize = 20;
  constexpr Colour kHandleColour = 0xFF9900;
  if (place.par != line.par) return;
  const int column = place.pos - line.par->LineOffset(line.lineNr);
  if (column < 0 || column > line.par->LineLength(line.lineNr)) return;
  const int x = line.x + line.txoff + line.par->LineXFromPos(line.lineNr, column);
  TQXDynamicObject& object = UseObject(engine, page, type, nullptr);
  object.paintType = qxObjDragMarker;
  object.color = kHandleColour;
  object.posInPar = place.pos;
  object.relY = MulDiv(kScreenSize, page.XPixelsPerInch(), 96);
  object.relX = object.relY / 2;
  object.x = x - object.relX;
  object.x1 = x + object.relX;
  object.y = line.y;
  object.y1 = line.y + line.h + object.relY;
  object.hotR = {object.x, line.y + line.h, object.x1, object.y1};
}

void DrawShape(TQXPagePaintState& state, TQXDynmicObjectPaintType shape, const TQXRect& r, int knob,
               Colour colour) {
  TCanvas& canvas = state.canvas;
  const int half = std::min(r.Width() + 1, r.Height() + 1) / 2;
  const int middle = (r.left + r.right) / 2, centre = (r.top + r.bottom) / 2;
  auto angle = [&](TQXPoint a, TQXPoint b, TQXPoint c) { canvas.Polyline(std::array{a, b, c}); };
  state.UsePen(colour, 1);
  switch (shape) {
    case qxObjDragMarker:
      state.UsePen(QXShadeColor(colour, 50), r.Width() > 30 ? 2 : 0);
      canvas.Brush().SetColour(colour);
      canvas.Ellipse({r.left, r.bottom - knob, r.right, r.bottom});
      state.UsePen(colour, 4);
      state.Line({middle, r.top}, {middle, r.bottom - knob + 8});
      break;
    case qxObjRectangle:
      state.Line({middle, r.top}, {middle, r.bottom - knob});
      state.Outline(r);
      break;
    case qxObjArrowLeft: angle({r.left, r.top}, {r.right, centre}, {r.left, r.bottom}); break;
    case qxObjArrowRight: angle({r.right, r.top}, {r.left, centre}, {r.right, r.bottom}); break;
    case qxObjArrowUp:
      angle({middle - half, r.top + 2 * half + 2}, {middle, r.top + 2},
            {middle + half + 1, r.top + 2 * half + 3});
      break;
    case qxObjArrowDown:
      angle({middle - half, r.top + 2}, {middle, r.top + 2 * half + 2}, {middle + half + 1, r.top + 1});
      break;
    case qxObjDrawFilter:
      angle({r.left, r.top}, {middle, r.bottom}, {r.right, r.top});
      angle({r.left, r.top}, {middle, centre}, {r.right, r.top});
      break;
    case qxObjDrawAddGroup: state.Line({r.left, r.top}, {r.right, r.bottom}); break;
    case qxObjDrawDelGroup: break;
  }
}

}  // namespace

void PrepareDynamicObjects(TQXRTFEnginePaint& engine, TQXVirtPage& page) {
  for (const auto& object : page.DynamicObjects)
    if (object->owner == &engine) object->used = false;
  const TQXRTFDataCursor& cursor = *engine.Cursor();
  const bool selection =
      (engine.Has(qxpInteractiveSelectionMarker) || engine.desktopMarks.selectionBy2FingerTab) &&
      cursor.BlockS() && cursor.BlockE();
  const TQXTextObj* selected = selection ? cursor.SelectedObject() : nullptr;
  for (const PageLine& line : page.Lines()) {
    if (!line.par || line.Has(lineflag::Box | lineflag::NoLabels) || line.lineNr >= line.par->LineCount())
      continue;
    if (line.lineNr == 0 && line.par->Has(paprIsTable)) PlaceButtonsOfCell(engine, page, line);
    if (selection && !(selected && selected->IsImage(true))) {
      PlaceHandle(engine, page, line, qxObjSelStart, cursor.BlockS());
      PlaceHandle(engine, page, line, qxObjSelEnd, cursor.BlockE());
    } else if (!selection && engine.Has(qxpInteractiveCursor)) {
      PlaceHandle(engine, page, line, qxObjCPPos, cursor.Place());
    }
  }
  page.FreeDynamicObject(&engine, true);
}

// They keep their size at every zoom, so they are drawn in screen pixels.
void PrintDynamicObjects(TQXPagePaintState& state) {
  if (state.page->DynamicObjects.empty()) return;
  const DesktopMarks& marks = state.engine.desktopMarks;
  const TQXPoint origin = state.dc.LogicalToDevice({});
  const SavedState saved(state.dc);
  state.dc.SetMapMode(MapMode::Text);
  state.dc.SetWindowOrigin({});
  state.dc.SetViewportOrigin({});
  for (const auto& object : state.page->DynamicObjects) {
    if (!BelongsTo(*object, state.engine)) continue;
    object->offX = origin.x;
    object->offY = origin.y;
    if (QXPaintDynamicObjectHook) {
      QXPaintDynamicObjectHook(state.dc, origin.x, origin.y, *object);
      continue;
    }
    Colour colour = object->color;
    if (object.get() == marks.hoverDynamicObject)
      colour =
          QXShadeColor(object.get() == marks.hoverDynamicObjectPressed ? kPaintWhite ^ colour : colour, 60);
    DrawShape(state, object->paintType,
              {origin.x + Round(object->x * state.scaleX), origin.y + Round(object->y * state.scaleY),
               origin.x + Round(object->x1 * state.scaleX), origin.y + Round(object->y1 * state.scaleY)},
              Round(object->relY * state.scaleY), colour);
  }
}

TQXDynamicObject* FindDynamicObject(const TQXRTFEnginePaint& engine, const TQXVirtPage& page,
                                    TQXPoint point) {
  for (const auto& object : page.DynamicObjects)
    if (BelongsTo(*object, engine) && point.x >= object->x && point.x <= object->x1 && point.y > object->y &&
        point.y < object->y1)
      return object.get();
  return nullptr;
}

}  // namespace vexa
