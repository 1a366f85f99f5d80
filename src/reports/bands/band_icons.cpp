// The small pictures in the label of a band. They are drawn, so that they are sharp at any resolution.
#include "platform/runtime/numbers.h"
#include "reports/bands/template_display.h"
#include "wordproc/core/basics/defaults.h"

namespace vexa {
namespace {

constexpr Colour kIconPaper = 0xFFFFFF, kIconInk = 0x803000, kIconFaint = 0xC0C0C0;

// Draws in pixels of the screen, from the corner of the icon.
struct IconPen {
  TCanvas& canvas;
  TQXPoint at;
  int resolution;

  void Fill(int left, int top, int right, int bottom, Colour colour) const {
    const auto scaled = [&](int pixels) { return MulDiv(pixels, resolution, QXScreenPixelsPerInch); };
    canvas.Brush().SetColour(colour);
    canvas.FillRect({at.x + scaled(left), at.y + scaled(top), at.x + scaled(right), at.y + scaled(bottom)});
  }

  void Page(int left, int width, Colour inside) const {
    Fill(left, 1, left + width, 13, kButtonShadow);
    Fill(left + 1, 2, left + width - 1, 12, inside);
  }
};

}  // namespace

// Four pages, of which those with the band are dark.
void QXDrawBandStateIcon(TCanvas& canvas, TQXMergeShowOptions pages, TQXPoint at, int resolution) {
  constexpr uint8_t kPagesShown[] = {0b1111, 0b0101, 0b1010, 0b0001, 0b1110, 0b0100, 0};
  const int shown = pages < std::size(kPagesShown) ? kPagesShown[pages] : 0;
  for (int page = 0; page < 4; ++page)
    IconPen{canvas, at, resolution}.Page(page * 10, 9, shown >> page & 1 ? kIconInk : kIconPaper);
}

// A page with a bar where the band is printed.
void QXDrawBandFlagIcon(bool footer, TCanvas& canvas, BandFlagIcon icon, TQXPoint at, int resolution) {
  using enum BandFlagIcon;
  const IconPen pen{canvas, at, resolution};
  pen.Page(1, 11, kIconPaper);
  if (icon == NewPageAfter || icon == NewPageBefore) {
    const int top = icon == NewPageAfter ? 10 : 2;
    for (int left = 0; left < 13; left += 5) pen.Fill(left, top, left + 3, top + 2, 0);
    return;
  }
  const int top = icon == BetweenData || icon == NotBetweenData ? 6 : footer ? 9 : 3;
  pen.Fill(3, top, 10, top + 2, icon == OutsideData || icon == BetweenData ? kIconInk : kIconFaint);
}

}  // namespace vexa
