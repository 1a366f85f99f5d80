// Texts: the way in, the text objects of the content stream, and the face that a text is measured with.

#include <algorithm>
#include <cstring>
#include <utility>

#include "pdf/device/text/text_call.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {

TQXTextCall::TQXTextCall(TQXGenericPSDevice& target, uint32_t textOptions, const TQXRect& rect)
    : device(target),
      state(target.DCData()),
      buffer(*target.FBuffer),
      room(target.FTextRoom),
      options(textOptions),
      box(rect),
      charset(state.fFontData.lfCharSet),
      type3Fonts(target.FUseType3Fonts) {}

TQXTextCall::~TQXTextCall() noexcept(false) {
  if (clipped) end.Do([&] { device.PSRestoreState(); });
}

void TQXTextCall::Draw(TQXPoint at, std::u16string_view text16, std::string_view text8,
                       std::span<const int32_t> dx) {
  std::u16string merged;
  if (const std::u16string& start = device.FMailMergeStart;
      !start.empty() && device.QXGlobalEvent && !(options & kTextGlyphIndex) && text16.starts_with(start)) {
    // The owner may put another text in its place, for which the advances do not hold.
    device.FOnDLLGetTextResult = text16;
    device.QXGlobalEvent(device.ParentPtr, kEngineMergesText, 0, device.FOnDLLGetTextResult.data());
    merged = device.FOnDLLGetTextResult;
    if (merged != text16) dx = {};
    text16 = merged;
    text8 = {};
  }
  if (text16.empty() && text8.empty()) {
    if (options & kTextOpaque) FillBox();
    return;
  }
  Read(text16, text8, dx);
  if (ShowsNothing()) return;
  const bool outlined = IsOutlined();
  if (state.fSetTextAlign.Has(qxal_UPDATECP)) at = {device.FCurrentXPos, device.FCurrentYPos};
  PlaceFrame(at);
  if (device.fPathLevel > 0) {
    DrawInPath(outlined);
  } else {
    if (device.PSTextBegins(frame.Map(0, 0), frame.Map(width, 0), size) && !outlined) {
      device.PSWriteTextAttributes(nullptr, 0);
      ShowBlank();
      pen = 0;
    }
    DrawBackground();
    if (!MakeLink()) {
      outlined ? DrawOutlined() : DrawRuns();
      if (outlined && IsOutlinedForItsScript()) KeepScriptSearchable();
      DrawLines();
    }
  }
  MoveCurrentPosition(at);
}

bool TQXTextCall::ShowsNothing() const {
  if (text.empty()) return true;
  if (options & kTextGlyphIndex || font->IsSymbol()) return false;
  return text[0] == 0 || (text.size() == 1 && text[0] < ' ');
}

// Outlines join the path. Text cannot, so it is shown at once, and the path goes on behind it as if nothing
// had come between.
void TQXTextCall::DrawInPath(bool outlined) {
  if (outlined) return DrawOutlined();
  if (!device.FOutputIsOpen) device.PSCheckOutput();
  device.PSEndText();
  const int32_t from = buffer.Pos(), start = device.FPathStart;
  const size_t known = device.FPathTexts.size();
  {
    Restored ofPath(device.FTextIsOfPath, !state.fTextIsOutline);
    Restored level(device.fPathLevel, 0);
    Restored noPath(device.FPathStart, -1);
    Restored pending(device.FNeedStrokeFill, false);
    Restored mode(device.FPSMode, qxsUndefined);
    Restored move(device.FNeedMoveTo);
    Restored world(device.FNeedWorld);
    Restored edge(state.fTextIsOutline, true);
    buffer.Append("q ");
    device.PushWrittenData();
    device.WrittenData().fBoldMode = false;
    DrawRuns();
    device.PSEndText();
    device.PSEndGraphic();
    device.PopWrittenData();
    buffer.Append("Q ");
  }
  if (start == from) {
    device.FPathStart = buffer.Pos();
    return;
  }
  device.PutBeforePath(from);
  if (start < 0) return;
  for (size_t i = known; i < device.FPathTexts.size(); ++i) device.FPathTexts[i].at -= from - start;
}

void TQXGenericPSDevice::ExtTextOut(int32_t X, int32_t Y, uint32_t Option, const TQXRect& r,
                                    std::u16string_view text, std::string_view text8,
                                    std::span<const int32_t> dx) {
  TQXTextCall(*this, Option, r).Draw({X, Y}, text, text8, dx);
}

void TQXGenericPSDevice::TextOut(int32_t X, int32_t Y, std::string_view text, const TQXRect* R) {
  TextExtOut(X, Y, text, {}, R);
}

void TQXGenericPSDevice::TextExtOut(int32_t X, int32_t Y, std::string_view text, std::span<const int32_t> dx,
                                    const TQXRect* R) {
  Restored align(DCData().fSetTextAlign, TQXTextAlign{qxal_BASELINE});
  ExtTextOut(X, Y, DCData().fOpaque ? kTextOpaque : 0u, R ? *R : TQXRect(), {}, text, dx);
}

void TQXGenericPSDevice::TextAppend(std::string_view text) {
  Restored align(DCData().fSetTextAlign, TQXTextAlign{qxal_BASELINE});
  ExtTextOut(FCurrentTextXPos, FCurrentTextYPos, 0, {}, {}, text, {});
}

void TQXGenericPSDevice::SettlePathTexts(bool stroke, bool fill) {
  const TQXPenData& pen = DCData().fPenData;
  if (pen.lbStyle == qxps_Null) stroke = false;
  if (DCData().fBrushData.lbStyle == qxbs_Null) fill = false;
  const int32_t end = FBuffer->Pos(), pathStart = FPathStart;
  if (stroke) {
    FBuffer->Append("0 J 0 j ");
    FBuffer->AppendColor(pen.lcColor, FPenColor, QXSStrokeColor);
    FBuffer->AppendFloatXY(pen.Width);
    FBuffer->Append("w [] 0 d ");
  }
  if (fill) FBuffer->AppendColor(DCData().fBrushData.lbColor, FFillColor, qxsFillColor);
  FBuffer->Append(stroke && fill ? "2 Tr " : stroke ? "1 Tr " : fill ? "0 Tr " : "3 Tr ");
  const std::string look(FBuffer->Since(end));
  const int32_t first = FPathTexts.front().at;
  const std::string before(FBuffer->Since(first).substr(0, static_cast<size_t>(end - first)));
  FBuffer->SetPos(first);
  std::string_view rest = before;
  int32_t done = first;
  for (const PathText& text : std::exchange(FPathTexts, {})) {
    FBuffer->Append(rest.substr(0, static_cast<size_t>(text.at - done)));
    FBuffer->Append(look);
    done = text.at + text.length;
    rest = std::string_view(before).substr(static_cast<size_t>(done - first));
    if (pathStart > text.at) FPathStart += static_cast<int32_t>(look.size()) - text.length;
  }
  FBuffer->Append(rest);
}

bool TQXGenericPSDevice::CheckMove() {
  PSWriteDash(FBuffer.get());
  if (!FNeedMoveTo) return false;
  WritePoint(FCurrentXPos, FCurrentYPos, "m ");
  FNeedMoveTo = false;
  return true;
}

void TQXGenericPSDevice::PSStartText() {
  if (!FOutputIsOpen) PSCheckOutput();
  if (!FOutputIsOpen) throw vexa::Error("Output is not open!");
  if (FPSMode == qxsText && !FNeedWorld) return;
  PSEndText();  // a matrix cannot change inside
  if (fPathLevel == 0) PSEndGraphic();
  PSWriteWorld(false);
  FBuffer->Append("\nBT ");
  FPSMode = qxsText;
  FTextMatrix = Matrix();
  FTextLine = PointF();
  FNeedMoveTo = true;
  WrittenData().fFontIsNew = true;
}

void TQXGenericPSDevice::PSEndText() {
  if (FPSMode != qxsText) return;
  FBuffer->Append("ET ");
  FPSMode = qxsUndefined;
  FNeedMoveTo = FNeedWorld = true;
  FPathHasAttr = false;
  // Letters have changed colours and perhaps the pen.
  TQXWriterStackVar& written = WrittenData();
  written.fFontIsNew = written.fPenIsNew = written.fBrushIsNew = true;
}

const std::shared_ptr<const Font>& TQXGenericPSDevice::TextFace() {
  const TQXDCStackVar& state = DCData();
  LogFont request = state.fFontData;
  request.lfHeight = -1000;
  request.lfWidth = request.lfEscapement = request.lfOrientation = 0;
  request.lfWeight = std::clamp(request.lfWeight, 0, 1000);  // records may hold any number
  request.lfUnderline = request.lfStrikeOut = 0;
  if (!state.faFontName.empty()) request.SetFaceName(state.faFontName);
  if (!FTextFace || std::memcmp(&request, &FTextFaceRequest, sizeof request) != 0) {
    FTextFace = Font::Create(request);
    FTextFaceRequest = request;
  }
  return FTextFace;
}

}  // namespace vexa
