// The labels that stand for groups and bands while a template is shown.
#pragma once

#include "reports/bands/band_manager.h"
#include "wordproc/core/basics/options.h"

namespace vexa {

// The engine may be missing. The rectangle is in units of the canvas, and comes back narrowed to the label.
void QXPaintReportBand(EngineLink* engine, TCanvas& canvas, TParagraph& par, TQXRect& rect,
                       TQXPaintBandMode bandMode, TQXPaintModes paintModes, const TQXBandProps& look);

enum class BandFlagIcon {
  OutsideData,
  NotOutsideData,
  BetweenData,
  NotBetweenData,
  NewPageAfter = 7,
  NewPageBefore
};

// 40 by 14 and 13 by 14 pixels of the screen; the resolution is that of the canvas.
void QXDrawBandStateIcon(TCanvas& canvas, TQXMergeShowOptions pages, TQXPoint at, int resolution);
void QXDrawBandFlagIcon(bool footer, TCanvas& canvas, BandFlagIcon icon, TQXPoint at, int resolution);

}  // namespace vexa
