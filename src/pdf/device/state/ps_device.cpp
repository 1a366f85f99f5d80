// The life of a content stream: "q" levels, sections, and figures with their one painting operator.

#include "pdf/device/ps_device.h"

#include <algorithm>
#include <utility>

#include "platform/runtime/error.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// Raster modes that leave white paper as it is.
constexpr int32_t kLeavesAll = 11, kLightensInverted = 12, kLightens = 15;

}  // namespace

// The buffer gets its parent before anything is written, because AppendColor reads brightness and
// colour modes through it. InitDC is named with its class: during construction a virtual call
// would not reach a derived class anyway.
TQXGenericPSDevice::TQXGenericPSDevice() : FBuffer(std::make_unique<TQXPDFDeviceWorkBuffer>()) {
  FBuffer->FParentDevice = this;
  TQXGenericPSDevice::InitDC();
}

TQXGenericPSDevice::~TQXGenericPSDevice() = default;

// With an open output, the old levels are closed and written to the target first, while the
// current record still says how a pending figure is painted. After the reset, the same target goes
// on with a fresh first level.
void TQXGenericPSDevice::InitDC() {
  if (FOutputIsOpen) {
    CloseSections();
    CloseLevels();
  }
  FontWidthMult = 0;
  FCurrentFontMult = 1;
  FUseTextRotation = false;
  fPathLevel = 0;
  FPathStart = -1;
  FIsQuorileData = false;
  FFontColor = FPenColor = FFillColor = {};
  // AppendColor recalculates a colour in this mode from the RGB value on each call, so the three
  // commands need no values yet.
  if (FOptions.Has(qxCMYKMode) && FPDFAMode == vexaaOff)
    FFontColor.mode = FPenColor.mode = FFillColor.mode = TVexaColorCommand::kMadeCmyk;
  FUseType3Fonts = 0;
  TQXGenericDevice::InitDC();
  if (!FOutputIsOpen) return;
  PushWrittenData();
  FBuffer->Append("q ");
  FNeedWorld = true;
}

// Keeps the address of target, which must stay alive until PSEndOutput, since CloseLevels writes
// there. The pushed record and the "q " belong together: the depth of FWrittenData is the number
// of open "q" levels.
bool TQXGenericPSDevice::PSStartOutput(std::string& target) {
  if (FOutputIsOpen) throw vexa::Error("Output is already open!");
  FCurrMemStream = &target;
  FOutputIsOpen = true;
  FBuffer->Clear();
  FBuffer->QuickZoomLevel = QuickZoomLevel;
  FPSMode = qxsUndefined;
  FFigureMode = qxsNoFigure;
  FPathStart = -1;
  FNeedStrokeFill = false;
  FNeedWorld = true;
  FWrittenData.clear();
  PushWrittenData();
  FBuffer->Append("q ");
  DCData().fClip = DCData().fOuterClip = nullptr;
  FClipsLeftOut = false;
  return true;
}

// The target is forgotten last, because CloseLevels still writes through FCurrMemStream.
void TQXGenericPSDevice::PSEndOutput() {
  if (!FOutputIsOpen) throw vexa::Error("Output is not open!");
  PSFlushPending();
  CloseLevels();
  FCurrMemStream = nullptr;
  FOutputIsOpen = false;
}

// The next drawing starts from nothing that an unfinished path left behind.
void TQXGenericPSDevice::PSFlushPending() {
  AbortPath();
  if (FOutputIsOpen) CloseSections();
  FNeedWorld = true;
}

void TQXGenericPSDevice::CloseSections() {
  PSEndText();
  PSEndGraphic();
}

void TQXGenericPSDevice::CloseLevels() {
  while (PopWrittenData()) FBuffer->Append("Q ");
  // Every "q" has its "Q" by now, the first level's included, so what reaches the target is
  // balanced.
  FBuffer->Write(*FCurrMemStream);
  FBuffer->Clear();
}

void TQXGenericPSDevice::PSStartGraphic(bool new_clip) {
  // PSCheckOutput has the chance to open an output; the second test finds out whether it did.
  if (!FOutputIsOpen) PSCheckOutput();
  if (!FOutputIsOpen) throw vexa::Error("Output is not open!");
  PSEndText();
  FPSMode = qxsGraphic;
  // Outside a path bracket a started path is a figure still waiting for its operator. It is
  // painted now, or the new figure would run into it.
  if (fPathLevel == 0 && FPathStart >= 0) {
    PSFinishFigure();
    DropPath();
  }
  bool pathBegins = fPathLevel > 0 && !PathIsOpen();
  PSWriteWorld(new_clip);
  // The start is taken after PSWriteWorld, so that its operators lie in front of the path. PDF
  // allows no change of state between the construction of a path and its painting.
  if (pathBegins) FPathStart = FBuffer->Pos();
}

void TQXGenericPSDevice::PSEndGraphic() {
  if (FPSMode != qxsGraphic) return;
  PSFinishFigure();
  DropPath();
  FPSMode = qxsUndefined;
}

void TQXGenericPSDevice::PSSaveState() {
  if (!FOutputIsOpen) PSCheckOutput();
  if (!FOutputIsOpen) return;  // there is no stream yet that a level could belong to
  PSEndText();
  FPSMode = qxsGraphic;
  // A "q" may not stand inside a path. It is appended and then moved in front of the open path,
  // which thereby belongs to the new level.
  int32_t from = FBuffer->Pos();
  FBuffer->Append("q ");
  PutBeforePath(from);
  PushWrittenData();
}

void TQXGenericPSDevice::PSRestoreState() {
  PSEndText();
  FNeedWorld = true;
  if (WrittenDepth() < 2) return;  // the first level belongs to the stream itself
  // An open path cannot outlast its level, so it is ended before the "Q".
  DropPath();
  PopWrittenData();
  FBuffer->Append("Q ");
}

int32_t TQXGenericPSDevice::SaveDC() {
  if (!FOutputIsOpen) PSCheckOutput();  // the level to come back to is that of the open stream
  int32_t level = TQXGenericDevice::SaveDC();
  PSSaveState();
  return level;
}

// One step back in the record stack may need several "Q", or none. With four levels open and
// fWrittenDepth 2 in the restored record, two are closed. An unchanged stack depth means that
// nothing was restored, and the stream stays as it is.
void TQXGenericPSDevice::RestoreDC(int32_t rel) {
  int32_t before = FStack->Depth();
  TQXGenericDevice::RestoreDC(rel);
  if (FStack->Depth() == before) return;
  // At least 1, because PSRestoreState refuses to close the first level and the loop below would
  // never end.
  int32_t depth = FStack->Empty() ? 1 : std::max(DCData().fWrittenDepth, 1);
  while (WrittenDepth() > depth) PSRestoreState();
  if (FClipsLeftOut) MatchClip();
}

// Inside a path bracket nothing is written yet; PSPaintFigure puts the attributes in front of the
// path later.
void TQXGenericPSDevice::PSStartFigureCheck(bool stroke, bool fill) {
  if (fPathLevel == 0) PSWriteGraphicAttributes(stroke, fill, FBuffer.get());
}

// The flag makes PSPaintFigure end the path with "n" when neither pen nor brush leaves anything to
// paint.
void TQXGenericPSDevice::PSPaintIfNoPath(bool stroke, bool fill) {
  FNeedStrokeFill = true;
  if (fPathLevel == 0) PSPaintFigure(stroke, fill, false);
}

void TQXGenericPSDevice::PSFinishFigure() {
  switch (FFigureMode) {
    case qxsNoFigure: break;
    case qxsStroke: PSPaintFigure(true, false, false); break;
    case qxsFill: PSPaintFigure(false, true, false); break;
    case qxsStrokeAndFill: PSPaintFigure(true, true, false); break;
    case qxsIntersectClip: PSPaintFigure(false, false, true); break;
  }
}

void TQXGenericPSDevice::PSPaintFigure(bool stroke, bool fill, bool clip) {
  const TQXDCStackVar& state = DCData();
  const TQXBushData& brush = state.fBrushData;
  // This comes before the test for a null pen, so a fill turned into a stroke still vanishes if
  // there is no pen.
  if (fill && FDeviceModes.Has(qxNeverFill)) {
    fill = false;
    stroke = true;
  }
  if (brush.lbStyle == qxbs_Null) fill = false;
  if (brush.lbColor == 0xFFFFFF && FDeviceModes.Has(qxWhiteBrushIsTransparent)) fill = false;
  if (state.fPenData.lbStyle == qxps_Null) stroke = false;
  if (state.fROP2 == kLeavesAll || state.fROP2 == kLightens || state.fROP2 == kLightensInverted)
    stroke = fill = false;

  // PSWriteDash writes nothing while FPathStart is set, so the start is hidden during the call. It
  // is put back before PutBeforePath, which needs it to move the attributes ahead of the path.
  if ((stroke || fill) && !FPathHasAttr) {
    // Pen and brush may have been chosen after the path was drawn.
    int32_t path = std::exchange(FPathStart, -1);
    int32_t from = FBuffer->Pos();
    PSWriteGraphicAttributes(stroke, fill, FBuffer.get());
    FPathStart = path;
    PutBeforePath(from);
  }
  bool winding = state.fPolyFillWinding;
  if (clip && FDeviceModes.Has(qxClipRectSupport)) {
    // The page's outline added to the path, together with the even-odd rule, turns the clip inside
    // out: what lay inside the path is now outside.
    if (FClipPathDIFF) WriteWholePage();
    const bool evenOdd = !winding || FClipPathDIFF;
    // The path is kept before "W" follows it, so the kept text holds construction alone.
    if (FPathStart >= 0) KeepClip(FPathStart, evenOdd);
    FBuffer->Append(evenOdd ? "W* " : "W ");
  }
  // "W" only marks the path, and the clip takes effect with the painting operator after it. That
  // is why a clip without stroke or fill still needs "n". The starred operators use the even-odd
  // rule.
  if (stroke && fill)
    FBuffer->Append(winding ? "b " : "b* ");
  else if (stroke)
    FBuffer->Append("S ");
  else if (fill)
    FBuffer->Append(winding ? "f " : "f* ");
  else if (clip || FNeedStrokeFill)
    FBuffer->Append("n ");

  FFigureMode = qxsNoFigure;
  FPathHasAttr = FNeedStrokeFill = false;
  FNeedMoveTo = true;
  FPathStart = -1;
}

// Moves what was written since from to the front of the open path. With a path from 100 to 140 and
// "q " appended at 140, the two bytes go to 100 and FPathStart becomes 102. Without a path, or if
// it starts at from or later, the order is already right.
void TQXGenericPSDevice::PutBeforePath(int32_t from) {
  if (FPathStart < 0 || FPathStart >= from) return;
  const int32_t length = FBuffer->Pos() - from;
  FBuffer->MoveTail(from, FPathStart);
  FPathStart += length;
}

// Ends a path that nobody painted.
void TQXGenericPSDevice::DropPath() {
  if (HasPath()) FBuffer->Append("n ");
  FPathTexts.clear();
  FPathStart = -1;
  FNeedStrokeFill = false;
  FNeedMoveTo = true;
}

// The base class goes first, then the stream's own part of the path is ended.
void TQXGenericPSDevice::AbortPath() {
  TQXGenericDevice::AbortPath();
  DropPath();
}

// A positive counter wins over everything, then the embedding mode unless texts are drawn as
// glyphs, and last the list of single fonts.
bool TQXGenericPSDevice::UseType3Font(std::u16string_view FontName) const {
  if (FUseType3Fonts > 0) return true;
  if (FFontMode == qxEmbedType3 && !FDeviceModes.Has(qxTextAsGlyphs)) return true;
  return std::any_of(EmbeddedType3Fonts.begin(), EmbeddedType3Fonts.end(),
                     [FontName](const std::u16string& name) { return SameText(name, FontName); });
}

// Reports that nothing was prepared and leaves both spans untouched.
bool TQXGenericPSDevice::PSPrepareType3Text(std::u16string_view, std::span<int32_t>, std::span<uint8_t>) {
  return false;
}

std::string TQXGenericPSDevice::PSWideCharToMultiByte(std::u16string_view text) {
  return ToSystem(text);
}

}  // namespace vexa
