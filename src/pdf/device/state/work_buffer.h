// The growing buffer of a content stream: the one place that knows how numbers, colours and texts look in it.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "pdf/fwd.h"
#include "platform/graphics/command_trust.h"
#include "platform/images/bitmap.h"
#include "platform/runtime/types.h"

namespace vexa {

// How a colour is written. A host's colour record replaces one of the device's three whole, so the layout is
// fixed.
struct TVexaColorCommand {
  // A negative mode is written as the positive one; kMadeCmyk first takes its values from the colour given.
  enum Mode : int32_t { kAsGiven = 0, kRgb = 1, kCmyk = 2, kGray = 3, kMadeCmyk = -kCmyk };

  int32_t select = 0;  // 1 font, 2 pen, 3 fill
  int32_t magic = 0;   // kColorCommandMagic
  int32_t mode = kAsGiven;
  float RC = 0, GM = 0, BY = 0, K = 0;
};
static_assert(sizeof(TVexaColorCommand) == kColourRecordSize);
constexpr int32_t kColorCommandMagic = kColourRecordMark;

enum TVEXAColorSel : uint8_t { QXSStrokeColor, qxsFillColor };
enum TQXPDFDeviceWorkBufferDelay : uint8_t { qxDelayOff, qxInitDelay, qxNowDelay, qxDelayAbort };

class TQXPDFDeviceWorkBuffer {
 public:
  explicit TQXPDFDeviceWorkBuffer(int32_t minsize = 0);

  void Clear();
  void BeginUse();  // raises an Error when it is in use already
  void EndUse() { bUsed = false; }
  void EnsureSpace(int64_t Count);

  // The three end a delayed section first.
  const std::string& Contents();
  std::string Copy(int32_t startindex, int32_t len);
  void Write(std::string& target);  // appends all of it; an empty target takes the bytes over without a copy

  void SetContents(std::string_view text);
  int32_t Pos() const { return static_cast<int32_t>(data.size()); }
  std::string_view Since(int32_t from) const { return std::string_view(data).substr(size_t(from)); }
  std::string TakeSince(int32_t from);
  void SetPos(int32_t newLength);  // cuts back
  void Shrink(int32_t count);
  // What was written from one position on moves in front of another.
  void MoveTail(int32_t from, int32_t to) {
    const std::string tail(Since(from));
    data.resize(size_t(from));
    data.insert(size_t(to), tail);
  }

  // What is written between qxInitDelay and qxNowDelay moves behind what comes before qxDelayOff.
  void Delay(TQXPDFDeviceWorkBufferDelay mode);

  void Append(char letter) { data += letter; }
  void Append(std::string_view text) { data.append(text); }
  void Append(std::u16string_view text);  // in the system code page
  void AppendInt(int64_t value, bool andSpace = true);
  void AppendFloat(double value, int32_t digits = 3, bool noSpace = false);
  // Coordinates: divided by QuickZoomLevel, with a blank behind.
  void AppendFloatXY(double value);
  void AppendIntXY(int32_t value);
  void AppendIntTextX(int32_t value);
  void AppendFloats(std::span<const double> values, int32_t digits);  // no blank behind the last
  void AppendFloats(std::initializer_list<double> values, int32_t digits) {
    AppendFloats(std::span(values.begin(), values.size()), digits);
  }
  void AppendColor(Colour color, TVexaColorCommand& exColor, TVEXAColorSel select,
                   std::string_view command = {});
  void AppendClean(std::string_view text);  // for the inside of a literal string
  void AppendClean(std::u16string_view text);
  void AppendHexStr(std::string_view text);
  void AppendPWide(std::u16string_view text);

  int32_t QuickZoomLevel = 1;
  TQXGenericPSDevice* FParentDevice = nullptr;  // the colour settings come from it
  std::string _LastTJ;                          // the last text shown in one piece
  std::string _LastPSFontName;                  // "F" and the number of the last font selected
  TQXRect bbox;                                 // of glyph outlines, set by their renderer

 private:
  std::string data;
  std::string fDelayedOutput;
  size_t fDelayStartPos = 0;
  TQXPDFDeviceWorkBufferDelay fDelayMode = qxDelayOff;
  bool bUsed = false;
};

Colour ResolveColour(Colour color);  // system colours become plain ones
Colour AdjustBrightness(Colour color, int32_t percent);
bool IsGrayColor(Colour color);
std::string PDFColorToRGBText(Colour color);  // three fractions with six decimals

}  // namespace vexa
