// Between points and places in the text.
#include <algorithm>

#include "host/memo/memo_interfaces.h"
#include "host/paragraph/tree_edits.h"
#include "platform/runtime/numbers.h"

namespace vexa {

namespace {

constexpr TQXPoint kNoPoint{-1, -1};
constexpr int kPointInWindow = 16, kLinkTextPoint = 17;  // beside PointKind

TQXPoint PointOfKind(TQXDllRichText& editor, int kind) {
  TQXRTFEnginePaint& engine = *editor.Memo();
  if (kind >= kCursorInView && kind < kCursorOnPage) return {editor.CPXPos(), editor.CPYPos()};
  if ((kind > kCursorOnPage && kind < kScrollOffsets) || kind == kPointInWindow)
    ReportUnavailable(u"GetXY(" + IntToStr16(kind) + u")");
  switch (kind) {
    case kCursorOnPage: {
      const PagePoint at = engine.GetXYPositionAtRTFTW(editor.TextCursor()->Place(), true);
      return at ? at.point : kNoPoint;
    }
    case kScrollOffsets: return {editor.LeftOffset(), editor.TopOffset()};
    case kDesktopSize: return {engine.DeskWidth(), engine.DeskHeight()};
    case kTextSize: MeasureWidestLine(editor); return {engine.TextWidth(0), engine.TextHeight(0)};
    case kPrintOffsets: return {editor.PrintParameter()->printXOffset, editor.PrintParameter()->printYOffset};
    case kLayoutResolution: return {engine.CurrentXPixelsPerInch(), engine.CurrentYPixelsPerInch()};
    case kLinkTextPoint: return {};  // only a link with windows moves it
    default: return kNoPoint;
  }
}

PositionHit HitOnDesktop(TQXDllRichText& editor, int x, int y) {
  constexpr int kFarAway = 1 << 28;  // beyond every desktop, and safe to add to
  const TQXPoint window{std::clamp(x, -kFarAway, kFarAway) - editor.LeftOffset(),
                        std::clamp(y, -kFarAway, kFarAway) - editor.TopOffset()};
  const PagePoint at = editor.Memo()->GetPageAtXY(window, {.findNextPage = true});
  return at ? editor.Memo()->GetRTFPositionAtXY(at, true, {qxIgnoreTableBorders}) : PositionHit{};
}

TQXTextObj* ObjectOfHit(TQXDllRichText& editor, const PositionHit& hit, int type) {
  if (type == qxobjImage || (type == 0 && hit.textObject)) return hit.textObject;
  if (!hit.place.par || type > qxobjCondition) return nullptr;
  TQXTextObj* atCharacter = hit.place.par->GetObjectRef(hit.place.pos);
  if (type == qxobjTextObject || (type < 1 && atCharacter)) return atCharacter;
  if (type < 1)
    return editor.OpenCodeAt(hit.place, {qxobjMergeField, qxobjHyperlink, qxobjBookmark, qxobjSPANStyle});
  return editor.OpenCodeAt(hit.place, {static_cast<TQXTextObjType>(type)});
}

}  // namespace

// Lines that a layout takes over from the one before count with all of their room.
void MeasureWidestLine(TQXDllRichText& editor) {
  editor.ReformatAll({.initializeAll = true});
}

Status TQXMemo::GetXY(int32_t kind, int32_t* x, int32_t* y) {
  return ReadLaidOut([&] {
    if (kind == kSetScrollOffsets) {
      if (x && *x > 0) editor_.SetLeftOffset(*x);
      if (y && *y > 0) editor_.SetTopOffset(*y);
      return;
    }
    auto tell = [&](TQXPoint point) {
      if (x) *x = point.x;
      if (y) *y = point.y;
    };
    tell(kNoPoint);  // stays after an error
    tell(PointOfKind(editor_, kind));
  });
}

Status TQXMemo::GetObjAtXY(int32_t x, int32_t y, int32_t type, int32_t, IQXTextObj** object) {
  return ReadLaidOut(object, [&] {
    TQXTextObj* found = ObjectOfHit(editor_, HitOnDesktop(editor_, x, y), type);
    if (found) objects_.openObj.SetThisObj(found);
    return found ? &objects_.openObj : nullptr;
  });
}

Status TQXMemo::GetPosAtXY(int32_t x, int32_t y, int32_t mode, int32_t* position, WordBool* found) {
  constexpr int kInParagraph = 0x100;
  if (position) *position = 0;
  return ReadLaidOut(found, [&] {
    const TextPlace place = HitOnDesktop(editor_, x, y).place;
    if (!place.par) return false;
    if (mode & kInParagraph) {
      PlaceCaret(*place.par, place.pos);
    }
    if (position)
      *position = mode & kInParagraph ? place.pos : place.par->RTFData()->GetPosition(place.par, place.pos);
    return true;
  });
}

Status TQXMemo::GetMouseXY(int32_t* page, int32_t* x, int32_t* y, int32_t* area) {
  auto tell = [&](PagePoint twips, TQXMouseMarginArea marginArea) {
    if (page) *page = twips ? twips.paintPage : -1;
    if (x) *x = twips.point.x;
    if (y) *y = twips.point.y;
    if (area) *area = marginArea + 1;
  };
  return Read([&] {
    tell({}, qxInsidePaintPage);  // stays without a window, and after an error
    if (!editor_.GetWindow().Exists()) return;
    // The pages may have moved under the pointer since it was last seen.
    editor_.CalcMousePageAtXY(editor_.mousePlace.client);
    tell(editor_.mousePlace.twips, editor_.mousePlace.marginArea);
  });
}

}  // namespace vexa
