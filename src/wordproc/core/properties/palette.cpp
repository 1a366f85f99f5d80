// The colours of the document properties.
#include <algorithm>

#include "platform/runtime/restored.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/io/registry.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

constexpr Colour kPaperWhite = 0xFFFFFF;
constexpr Colour kStandardColours[] = {0x000000, 0x0000FF, 0x008000, 0xFF0000, 0x00FFFF, 0xFF00FF,
                                       0x800080, 0x000080, 0x00FF00, 0xFFFF00, 0x808000, 0x800000,
                                       0xFFFFFF, 0xC0C0C0, 0x808080, 0x000000};
constexpr size_t kFirstPaletteSize = 256;
constexpr size_t kPaletteGrowth = 100;
constexpr int kOpaque = 255;

// Characters keep 16 bits of a colour's number. Half of the numbers are for colours as they are. Once these
// are taken, the other half holds every colour to within what can be seen: 32 shades of red, green and blue.
constexpr int kExactColours = 0x8000;
Colour NearestShade(Colour colour) {
  constexpr uint32_t kShades = 31, kBrightest = 255;
  Colour nearest = 0;
  for (int shift = 0; shift < 24; shift += 8) {
    const uint32_t shade = ((colour >> shift & kBrightest) * kShades + kBrightest / 2) / kBrightest;
    nearest |= (shade * kBrightest + kShades / 2) / kShades << shift;
  }
  return nearest;
}

}  // namespace

void TQXRTFProps::InitPalette() {
  palette_.assign(kFirstPaletteSize, kNoColour);
  std::ranges::copy(kStandardColours, palette_.begin());
  usedColours_ = std::size(kStandardColours);
  IndexColours();
}

void TQXRTFProps::IndexColours() {
  colourIndex_.clear();
  for (int index = 1; index < usedColours_; ++index) colourIndex_.emplace(palette_[index], index);
}

int TQXRTFProps::AddColor(Colour colour) {
  return colour == 0 || colour == kNoColour || colour == standardTextColour_ ? 0 : AddVisibleColor(colour);
}

int TQXRTFProps::AddColor(std::u16string_view text) {
  return AddColor(QXStringToColor(text, kNoColour));
}

int TQXRTFProps::AddVisibleColor(Colour colour) {
  if (usedColours_ >= kExactColours && !colourIndex_.contains(colour)) colour = NearestShade(colour);
  const auto [place, added] = colourIndex_.try_emplace(colour, usedColours_);
  if (added) {
    if (usedColours_ == std::ssize(palette_)) palette_.resize(palette_.size() + kPaletteGrowth, kNoColour);
    palette_[usedColours_++] = colour;
  }
  return HandedOut(place->second, keptColour_);
}

int TQXRTFProps::AddColorForFile(Colour colour) {
  const Restored kept(keptColour_);
  return AddColor(colour);
}

Colour TQXRTFProps::PaletteEntries(int index) const {
  return index >= 0 && index <= NumPaletteEntries() ? palette_[index] : kNoColour;
}

Colour TQXRTFProps::GetColorTable(int index) const {
  const Colour colour = PaletteEntries(index);
  const bool inBlack = NowPrinting() && Enviroment().printing.options.Has(qxAllColorsAreBlack);
  return inBlack && colour != kPaperWhite ? 0 : colour;
}

void TQXRTFProps::SetColorTable(int index, Colour colour) {
  if (index < 0 || index > NumPaletteEntries() || palette_[index] == colour) return;
  palette_[index] = colour;
  usedColours_ = std::max(usedColours_, HandedOut(index, keptColour_) + 1);
  IndexColours();
}

std::string TQXRTFProps::GetColorName(int index) const {
  return QXColorToString(GetColorTable(index));
}

int TQXRTFProps::ColorTableCount() const {
  return usedColours_;
}

ParFill TQXRTFProps::AParColor(const TParagraph& paragraph, Colour explicitColour) const {
  const bool isExplicit = explicitColour != kNoColour;
  const auto percent = paragraph.AGetInherited(attr::ShadingValue);
  ParFill fill;
  fill.shadingType = paragraph.AGetDefInherited(attr::ShadingType, kShadingSolid);
  if (isExplicit || (fill.shadingType == kShadingClear && percent.value_or(0) != 0))
    fill.shadingType = kShadingSolid;

  auto [foreground, background] = paragraph.AGetFBBGCOlor().value_or(ShadingColours());
  if (background == foreground) background = 0;
  if (fill.shadingType == kShadingClear || (!isExplicit && foreground <= 0 && background <= 0)) return fill;

  fill.alpha = percent ? QXMulDiv(kOpaque, *percent, 100) : kOpaque;
  if (isExplicit) {
    fill.colour = fill.background = explicitColour;
    return fill;
  }
  if (foreground > 0) fill.colour = PaletteEntries(foreground);
  if (background != 0) fill.background = PaletteEntries(background);
  if (fill.colour == kPaperWhite || (fill.shadingType == kShadingSolid && percent == 0))
    fill.colour = fill.background;
  return fill;
}

}  // namespace vexa
