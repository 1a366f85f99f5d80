/*
 * Plays enhanced records onto a context that writes old-style ones, in units chosen from the size
 * of the picture.
 */
#include "platform/playback/metafile.h"
#include "platform/playback/wmf_context.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {

std::vector<uint8_t> ConvertEmfToWmf(std::span<const uint8_t> emf) {
  if (!ReadEmfHeader(emf)) throw Error("This is not a valid metafile");
  const Metafile metafile({emf.begin(), emf.end()});
  const double width = std::max(metafile.WidthMM100(), 1) / 2540.0,
               height = std::max(metafile.HeightMM100(), 1) / 2540.0;
  // Twips, or the finest units in which the picture fits into 16 bits.
  constexpr double kTwips = 1440, kMostUnits = 32000;
  // A side of 20 inches keeps 1440 units an inch, 28800 in all; one of 40 inches gets 32000 / 40 =
  // 800. At least 1 is needed for a usable scale.
  const int32_t unitsPerInch = std::max(Trunc(std::min(kTwips, kMostUnits / std::max(width, height))), 1);
  const TQXSize size{std::max(Round(width * unitsPerInch), 1), std::max(Round(height * unitsPerInch), 1)};
  WmfContext context(size, unitsPerInch);
  PlayOn(context, emf, {0, 0, size.cx, size.cy});
  return context.Finish();
}

}  // namespace vexa
