// Chooses the zoom of a desktop and gives every page its place on it. Knows no document.
#pragma once

#include <span>

#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/basics/view_options.h"
#include "wordproc/engine/edit/paint_pages.h"

namespace vexa {

// What the layout needs of its engine beside the settings.
struct DesktopView {
  TQXViewOptions options;
  TQXViewOptionsEx optionsEx;
  TQXPagePropertyKind blockKind = qxIsBody;
  int xRes = 96, yRes = 96;
  int zooming = 100;            // percent
  double monitorFactor = 1;     // for a zoom that is not automatic
  double limitedTextWidth = 0;  // pixels at 100 %; above 0 the automatic width fits this and not the page
};

class DesktopLayout {
 public:
  // Sets the modes of the pages, and completes the window size and the columns of the settings.
  DesktopLayout(std::span<TQXRTFEnginePaintPages> pages, DesktopSettings& settings, const DesktopView& view);

  int PagesHeight() const { return pagesHeight_; }  // pixels at 100 %
  double Zoom() const { return zoom_; }
  TQXSize Place();  // returns the size of the desktop

 private:
  void ChooseGaps();
  void MeasurePages();
  void ChooseColumns();
  double ChooseZoom();
  double AutomaticZoom() const;
  TQXSize ShownSize(TQXRTFEnginePaintPages& page) const;
  int FirstColumn() const;
  void Centre(size_t first, size_t end, int right);

  std::span<TQXRTFEnginePaintPages> pages_;
  DesktopSettings& settings_;
  const DesktopView view_;
  TQXSize border_, gap_, thumb_;  // pixels
  TQXSize largest_;               // pixels at 100 %
  int pagesHeight_ = 0;
  int columns_ = 1;
  double zoom_ = 1;
};

}  // namespace vexa
