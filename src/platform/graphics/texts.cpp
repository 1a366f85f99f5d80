// Texts of a device context: their measures, and their outlines in a path.
//
// Widths come from the face's own advances, added up and rounded once a character: however small the logical
// unit, a text is as wide as its letters are together, to half a unit.
#include <algorithm>
#include <cmath>

#include "platform/graphics/device_context.h"
#include "platform/graphics/text_layout.h"
#include "platform/runtime/numbers.h"

namespace vexa {

LogFont DeviceContext::SizedRequest() const {
  LogFont request = state_.font;
  // 12 points of the device, in logical units.
  if (request.lfHeight == 0)
    request.lfHeight = std::min(-1, -Round(state_.dotsPerInch.y / 6 / std::abs(PageTransform().m22)));
  return request;
}

const Font& DeviceContext::SelectedFont() const {
  if (!font_) font_ = Font::Create(SizedRequest());
  return *font_;
}

const std::shared_ptr<const Font>& DeviceContext::OutlineFont() const {
  if (!outlineFont_) outlineFont_ = vexa::OutlineFont(state_.font);
  return outlineFont_;
}

FontScale DeviceContext::OutlineScale() const {
  const TextMetrics& cell = OutlineFont()->Metrics();
  double height = SizedRequest().lfHeight;
  // A positive height is that of the cell.
  FontScale scale;
  scale.y = height < 0 ? -height / kOutlineSize : height / std::max(cell.tmHeight, 1);
  // Where the mapping stretches one direction, glyphs keep their shape.
  Matrix page = PageTransform();
  scale.x = scale.y * std::abs(page.m22 / page.m11);
  if (state_.font.lfWidth != 0)
    scale.x = std::abs(static_cast<double>(state_.font.lfWidth)) / std::max(cell.tmAveCharWidth, 1);
  return scale;
}

int32_t DeviceContext::TextAdvances(std::u16string_view text, int32_t* advances) const {
  double scale = OutlineScale().x;
  std::vector<int32_t> own;
  if (!advances) {
    own.resize(text.size());
    advances = own.data();
  }
  OutlineAdvances(OutlineFont(), text, advances);
  const bool spreads = state_.breakCount > 0 && state_.breakExtra != 0;
  const double share = spreads ? double(state_.breakExtra) / state_.breakCount : 0;
  int32_t blanks = 0;
  int64_t exact = 0, width = 0;
  const auto place = [&](size_t i, auto spread) {
    exact += advances[i];
    const auto end = static_cast<int64_t>(spread(static_cast<double>(exact) * scale + 0.5));
    advances[i] = static_cast<int32_t>(end - width);
    width = end;
  };
  if (!spreads)
    for (size_t i = 0; i < text.size(); ++i) place(i, [](double edge) { return edge; });
  else
    for (size_t i = 0; i < text.size(); ++i) {
      if (text[i] == u' ' && blanks < state_.breakCount) ++blanks;
      place(i, [&](double edge) { return std::floor(edge + share * blanks); });
    }
  return static_cast<int32_t>(std::clamp<int64_t>(width, INT32_MIN, INT32_MAX));
}

TQXSize DeviceContext::TextExtent(std::u16string_view text) const {
  return {TextAdvances(text, nullptr), FontMetrics().tmHeight};
}

void DeviceContext::ExtTextOut(int32_t x, int32_t y, uint32_t options, const TQXRect*,
                               std::u16string_view text, std::span<const int32_t> advances) {
  bool moves = (state_.textAlign & kUpdatePosition) != 0;
  if (!inPath_ && !moves) return;
  TextLayout layout = LayOutText(*this, moves ? state_.position : TQXPoint{x, y}, options, text, advances);
  if (inPath_)
    for (const TextLayout::Glyph& glyph : layout.glyphs) layout.AppendOutline(glyph, path_);
  if (moves) MoveAlongText(Round(layout.width));
}

void DeviceContext::MoveAlongText(int32_t width) {
  // Centred text leaves the current point where it is; text to its left moves it to the left.
  uint32_t align = state_.textAlign & kAlignCentre;
  if (align == kAlignCentre) return;
  TQXPoint by = AlongText(*this, align == kAlignRight ? -width : width);
  state_.position = {Round(double(state_.position.x) + by.x), Round(double(state_.position.y) + by.y)};
}

}  // namespace vexa
