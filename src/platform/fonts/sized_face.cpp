#include "platform/fonts/sized_face.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "platform/fonts/log_font.h"

namespace vexa {
namespace {

constexpr int32_t kDefaultHeight = -16;  // 12 points at 96 dots an inch

}  // namespace

SizedFace::SizedFace(const FontMatch& match, const LogFont& request)
    : face(match.face), simulatedBold(match.simulatedBold), simulatedItalic(match.simulatedItalic) {
  const FaceMetrics& metrics = face->Metrics();
  averageWidth = match.averageOfText ? metrics.textWidth : metrics.averageWidth;
  const int64_t height = request.lfHeight ? request.lfHeight : kDefaultHeight;
  up = std::abs(height);
  upOf = height < 0 ? metrics.unitsPerEm : metrics.winAscent + metrics.winDescent;
  across = request.lfWidth ? std::abs(int64_t(request.lfWidth)) : up;
  acrossOf = request.lfWidth ? averageWidth : upOf;
}

int32_t SizedFace::Scaled(int64_t units, int64_t by, int64_t of) {
  const int64_t product = units * by;
  const int64_t rounded = (product + (product < 0 ? -of : of) / 2) / of;
  return static_cast<int32_t>(
      std::clamp<int64_t>(rounded, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
}

int32_t SizedFace::Advance(char32_t character) const {
  if (IsInvisible(character)) return 0;
  const uint16_t glyph = face->Characters().Glyph(character);
  if (glyph == 0 && IsSquare(character)) return X(face->Metrics().unitsPerEm);
  return X(face->Advance(glyph));
}

TextMetrics MeasureText(const SizedFace& sized, const LogFont& request) {
  const FaceMetrics& face = sized.face->Metrics();
  TextMetrics m{};
  m.tmAscent = sized.Y(face.winAscent);
  // A height that was asked for as a cell is kept to the unit.
  m.tmDescent = request.lfHeight > 0 ? request.lfHeight - m.tmAscent : sized.Y(face.winDescent);
  m.tmHeight = m.tmAscent + m.tmDescent;
  m.tmInternalLeading = m.tmHeight - sized.Y(face.unitsPerEm);
  m.tmExternalLeading = sized.Y(face.externalLeading);
  m.tmAveCharWidth = sized.X(sized.averageWidth);
  m.tmCharSet = sized.face->IsSymbol()                 ? kSymbolCharset
                : request.lfCharSet == kDefaultCharset ? 0
                                                       : request.lfCharSet;
  return m;
}

OutlineMetrics MeasureOutline(const SizedFace& sized) {
  const FaceMetrics& face = sized.face->Metrics();
  OutlineMetrics m{};
  m.otmAscent = sized.Y(face.typoAscender);
  m.otmDescent = sized.Y(face.typoDescender);
  m.otmsCapEmHeight = sized.Y(face.capHeight);
  m.otmsXHeight = sized.Y(face.xHeight);
  m.otmItalicAngle = face.italicAngle;
  m.otmrcFontBox = {sized.X(face.box.left), sized.Y(face.box.top), sized.X(face.box.right),
                    sized.Y(face.box.bottom)};
  m.otmsUnderscorePosition = sized.Y(face.underlinePosition);
  m.otmsUnderscoreSize = sized.Y(face.underlineSize);
  m.otmsStrikeoutPosition = sized.Y(face.strikeoutPosition);
  m.otmsStrikeoutSize = sized.Y(face.strikeoutSize);
  m.otmEMSquare = static_cast<uint32_t>(face.unitsPerEm);
  return m;
}

}  // namespace vexa
