// Where a text stands, and how its letters come to their measured places.
//
// A font's own widths agree with what was measured but for roundings, so most texts are shown as they are.
// Justified lines get wider blanks and spaced letters a wider spacing; only what fits neither is corrected
// letter by letter.

#include <algorithm>
#include <cmath>
#include <numeric>

#include "pdf/device/text/text_call.h"
#include "platform/graphics/outline_text.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr double kDefaultPoints = 12;  // of a font without a height
constexpr double kSmallestSize = 0.0001;
constexpr double kTolerance = 0.095;       // points: less than can be seen
constexpr double kHalfUnit = 0.55;         // measured places are whole units
constexpr double kExactTolerance = 0.001;  // logical units
constexpr int32_t kWeightTakenForWidth = 400;

// How much larger a unit is across the text than along it, where window and viewport stretch the drawing.
// Letters keep their shape.
double Stretch(TQXGenericPSDevice& device) {
  const TQXDCStackVar& state = device.DCData();
  if (state.cMapMode != MapMode::Anisotropic || device.FDeviceModesEx.Has(qxDontDetectHorizontalDistortion))
    return 1;
  const TQXPoint view = state.cViewPortExt, window = state.cWindowExt;
  if (view.x == 0 || view.y == 0 || window.x == 0 || window.y == 0) return 1;
  return std::abs(double(view.y) / window.y / (double(view.x) / window.x));
}

// The size of a font whose cell has this height.
double SizeOfCell(double height, const TextMetrics& cell) {
  constexpr double kStep = 0.5;
  const double size = height * kEm / std::max(cell.tmHeight, 1);
  if (TextGlobals.HeightsByMetrics || !TextGlobals.HeightsBySteps) return size;
  return std::max(std::floor(size / kStep) * kStep, kStep);
}

}  // namespace

// Letters stand upright where only the units count backwards, and where a transform makes y grow upward. One
// that turns left and right round shows them in a mirror, as all else. Angles are meant on axes of which y
// grows downward.
void TQXTextCall::PlaceFrame(TQXPoint at) {
  TQXDCStack& stack = *device.FStack;
  const TQXXFORM& turn = stack.TextWorld();
  const double cosine = turn.eM11, sine = stack.fBottomUpY ? -turn.eM12 : turn.eM12;
  const double stretch = Stretch(device);
  const Matrix world = Matrix::From(stack.FCurrentWorld);
  double right = 1, up = 1;
  if (state.fUseWorld && Matrix::From(state.fWorld).Determinant() < 0) {
    const double downward = stack.fBottomUpY ? -1 : 1;
    const bool onlyUpward = world.m11 > 0 && world.m22 * downward < 0;
    up = onlyUpward ? -downward : downward;
  } else {
    if (stack.WorldMirrored) up = -1;
    if ((world.Determinant() < 0) != stack.WorldMirrored) right = -1;
  }
  frame = {right * cosine,
           right * sine / stretch,
           -up * sine * stretch,
           up * cosine,
           double(at.x) + device.CoordinateXOff,
           double(device.ToPDFY(at.y))};
  turned = right < 0 || up < 0 || sine != 0 || cosine != 1;

  const TextMetrics& cell = font->Metrics();
  const double height = state.fFontData.lfHeight;
  size = height < 0   ? -height
         : height > 0 ? SizeOfCell(height, cell)
                      : kDefaultPoints / std::max(std::hypot(world.m21, world.m22), 1e-6);
  size = std::max(size * device.FCurrentFontMult, kSmallestSize);
  scaling = HorizontalScaling();
  state.fTextScaling = static_cast<float>(scaling);
  ascent = cell.tmAscent * size / kEm;
  descent = cell.tmDescent * size / kEm;
  if (font->Outline() && SameText(state.faFontName, u"Cambria Math")) {
    // Its cell has room for the tallest signs of a formula.
    ascent = font->Outline()->otmAscent * size / kEm;
    descent = -font->Outline()->otmDescent * size / kEm;
  }
  if (device.FDeviceModes.Has(qxInputIsWMFData)) MeasureAgain();
  if (advances.empty() && device.fJustTextBreakExtra != 0) SpreadBlanks();
  width = Width(0, text.size());
  const bool exact = device.FDeviceModes.Has(qxExactTextPositioning) || device.FAllwaysExactText;
  const double unit = std::max(std::hypot(world.m11, world.m12), 1e-6);
  tolerance = exact ? kExactTolerance : std::max(kTolerance / unit, kHalfUnit);
  // The word processor rounds along the paragraph, so within a run a letter can be a whole unit off.
  // Following that would only put the rounding into the file.
  if (!exact && device.FIsQuorileData && unit < 2 * kTolerance)
    tolerance = std::max(tolerance, 2 * kHalfUnit);

  const TQXTextAlign align = state.fSetTextAlign;
  double above = ascent, below = descent;
  if (!TextGlobals.GlobalTextToBaseline && !device.FDeviceModesEx.Has(qxMoveTopAlignedTextToBaseline)) {
    // Without the room for accents.
    const int32_t leading = cell.tmInternalLeading;
    above = (cell.tmAscent - leading) * size / kEm;
    below = (TextGlobals.GlobalFontHeightFromTM ? cell.tmDescent + leading : cell.tmDescent) * size / kEm;
  }
  const double x = align.Has(qxal_RIGHT) ? -width : align.Has(qxal_CENTER) ? -width / 2 : 0;
  const double y = align.Has(qxal_BASELINE) ? 0 : align.Has(qxal_BOTTOM) ? below : -above;
  const PointF start = frame.Map(x, y);
  frame.dx = start.x;
  frame.dy = start.y;
}

double TQXTextCall::HorizontalScaling() const {
  const int32_t wanted = state.fFontData.lfWidth;
  if (device.FDeviceModes.Has(qxNoTextScaling)) return 1;
  if (wanted == 0 || wanted == kWeightTakenForWidth) return Stretch(device);
  const double own = font->Metrics().tmAveCharWidth * size / kEm;
  return own > 0 ? std::abs(wanted / own) : 1;
}

// Old drawings have advances in whole units of a coarse device.
void TQXTextCall::MeasureAgain() {
  if (advances.empty() || options & kTextGlyphIndex) return;
  std::vector<int32_t> measured(advances.begin(), advances.end());
  for (size_t i = 0; i < text.size(); ++i)
    if (text[i] > ' ') measured[i] = Round(OutlineWidth(font, text.substr(i, 1)) * size * scaling / kEm);
  room.decodedAdvances = std::move(measured);
  advances = room.decodedAdvances;
}

// A text without measured letters gets the room that its blanks are to share.
void TQXTextCall::SpreadBlanks() {
  const int32_t blanks = device.fJustTextBreakCount;
  if (blanks <= 0 || options & kTextGlyphIndex) return;
  std::vector<int32_t> spread(text.size());
  int32_t number = 0;
  for (size_t next = 0, i = 0; i < text.size(); i = next) {
    NextCodePoint(text, next);
    spread[i] = Round(OutlineWidth(font, text.substr(i, next - i)) * size * scaling / kEm);
    if (text[i] != u' ' || number >= blanks) continue;
    spread[i] += MulDiv(device.fJustTextBreakExtra, number + 1, blanks) -
                 MulDiv(device.fJustTextBreakExtra, number, blanks);
    ++number;
  }
  room.decodedAdvances = std::move(spread);
  advances = room.decodedAdvances;
}

double TQXTextCall::Width(size_t from, size_t to) const {
  if (!advances.empty())
    return static_cast<double>(std::accumulate(advances.begin() + static_cast<ptrdiff_t>(from),
                                               advances.begin() + static_cast<ptrdiff_t>(to), int64_t{0}));
  double own = 0;
  if (options & kTextGlyphIndex)
    for (char16_t glyph : text.substr(from, to - from)) own += font->GlyphAdvance(glyph);
  else
    own = OutlineWidth(font, text.substr(from, to - from));
  return own * size * scaling / kEm;
}

TQXPoint TQXTextCall::ToLogical(PointF at) const {
  const double y = at.y - device.CoordinateYOff;
  return {Round(at.x - device.CoordinateXOff), Round(device.FStack->fBottomUpY ? y : -y)};
}

// The next text goes on behind this one, or in front of it when it grew to the left.
void TQXTextCall::MoveCurrentPosition(TQXPoint at) {
  const TQXPoint end = ToLogical(frame.Map(width, 0));
  device.FCurrentTextXPos = end.x;
  device.FCurrentTextYPos = end.y;

  const TQXTextAlign align = state.fSetTextAlign;
  if (!align.Has(qxal_UPDATECP) || align.Has(qxal_CENTER)) return;
  const PointF by = frame.MapVector(align.Has(qxal_RIGHT) ? -width : width, 0);
  device.FCurrentXPos = Round(at.x + by.x);
  device.FCurrentYPos = Round(at.y + (device.FStack->fBottomUpY ? by.y : -by.y));
}

// What each blank or each letter has to be wider by, so that the last letter comes to its place, and all
// others stand where they were measured. These places are rounded, so the last one may have to give way.
std::optional<double> TQXTextCall::SpacingThatFits(const TQXShownCodes& shown, bool ofBlanks,
                                                   bool lastGivesWay) const {
  const double unit = size * scaling / kEm;
  double missing = -ahead, parts = 0, least = -HUGE_VAL, most = HUGE_VAL;
  for (size_t i = 0, last = shown.Count() - 1; i < last; ++i) {
    missing += shown.advances[i] - shown.widths[i] * unit;
    // Readers take a code that shows nothing for another word when the next one stands before it.
    if (!ofBlanks && shown.widths[i] == 0) return {};
    if (!ofBlanks || shown.IsBlank(i)) ++parts;
    if (parts == 0 && std::abs(missing) > tolerance) return {};
    if (parts == 0) continue;
    least = std::max(least, (missing - tolerance) / parts);
    most = std::min(most, (missing + tolerance) / parts);
    if (least > most) return {};
  }
  if (parts == 0) return {};
  const double exact = missing / parts;
  if (!lastGivesWay && (exact < least || exact > most)) return {};
  // Few different numbers take little room.
  const double rounded = std::round(exact * 100) / 100;
  if (!shown.kerning.empty() && rounded >= least && rounded <= most) return rounded;
  return std::clamp(exact, least, most);
}

// Whether all letters stand where they were measured as they are.
bool TQXTextCall::Fits(const TQXShownCodes& shown) const {
  const double unit = size * scaling / kEm;
  const int32_t *measured = shown.advances.data(), *own = shown.widths.data();
  double off = ahead;
  for (const int32_t* last = own + shown.Count() - 1; own != last; ++own, ++measured) {
    off += *own * unit - *measured;
    if (std::abs(off) > tolerance) return false;
  }
  return true;
}

// Kerning is written as the font has it, and not by the measured places, which are rounded: a word that is
// written the same way everywhere takes little room in a file.
void TQXTextCall::Kern(TQXShownCodes& shown, std::u16string_view letters) const {
  if (letters.size() < 2 || device.FDeviceModes.Has(qxDontAdjustTextSpacing)) return;
  if (shown.advances.empty() || shown.widths.size() != letters.size() || Fits(shown)) return;
  room.kerning.resize(letters.size());
  KerningOf(*font, kEm, letters, room.kerning);
  for (size_t i = 0; i < letters.size(); ++i) room.widths[i] += room.kerning[i];  // those of `shown`
  shown.kerning = room.kerning;
}

// False when letters have to be placed one by one.
bool TQXTextCall::FitSpacing(const TQXShownCodes& shown) {
  state.fWordSpacing = state.fCharSpacing = 0;
  if (shown.Count() < 2 || shown.advances.empty() || shown.widths.empty()) return true;
  if (device.FDeviceModes.Has(qxDontAdjustTextSpacing)) return true;
  if (Fits(shown)) return true;

  const double unit = scaling * std::max(device.QuickZoomLevel, 1);
  // Word spacing widens the code of a blank in simple fonts alone.
  const bool hasBlank = !shown.isCID && shown.blank == ' ';
  for (const bool lastGivesWay : {false, true}) {
    if (lastGivesWay && device.FIsQuorileData) break;  // its lines end where others do
    if (const auto word = hasBlank ? SpacingThatFits(shown, true, lastGivesWay) : std::nullopt) {
      state.fWordSpacing = static_cast<float>(*word / unit);
      return true;
    }
    if (const auto letter = SpacingThatFits(shown, false, lastGivesWay)) {
      state.fCharSpacing = static_cast<float>(*letter / unit);
      return true;
    }
  }
  return false;
}

}  // namespace vexa
