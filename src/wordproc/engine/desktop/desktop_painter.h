// Paints what a window shows of an engine's desktop: the background, the visible pages with their frames and
// captions, the controls that stand in the text, and the guide line of a drag.
//
// The picture is cached in a bitmap a little larger than the window, so that uncovering the window or a small
// scroll only copies pixels. The engines of one thread take turns with one such bitmap, unless they ask for
// their own.
#pragma once

#include <functional>
#include <memory>

#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {

enum TQXPaintDesktopMode : uint8_t {
  qxClearDoubleBuffer,
  qxDontUseDoubleBuffer,
  qxDontClearBackground,
  qxDontPaintPageBackground,
  qxDontPaintImages,
  qxDrawFocusOptional,
};
using TQXPaintDesktopModes = Set<TQXPaintDesktopMode>;

class DesktopPainter {
 public:
  explicit DesktopPainter(TQXRTFEnginePaint& engine) : engine_(engine) {}

  // False when it has left the canvas alone: painting is locked, or the document is and nothing is cached.
  bool PaintDesktop(TCanvas& canvas, TQXSize window, TQXPaintDesktopModes modes);
  TQXPaintModes PaintDesktopPrepareExView(TQXPaintDesktopModes modes) const;  // those for the pages
  void PaintDesktopBackground(TCanvas& canvas, const TQXRect& rect) const;
  bool RefreshAniImages();  // on a cache of the engine's own; true when there were any

  std::function<void(TCanvas&, const TQXRect&)> OnPaintDesktopBackground;  // in place of the built-in one
  std::function<void(TCanvas&)> AfterPrepareDoubleBuffer;
  std::function<void()> OnChangedTopOffset;

 private:
  struct Cache {
    TBitmap bitmap;
    TQXPoint origin;              // on the desktop
    const void* owner = nullptr;  // only compared
    bool inUse = false;
  };

  Cache& ChooseCache();
  TQXPoint VisibleOrigin() const;
  bool CacheCovers(const Cache& cache, TQXPoint origin, TQXSize window) const;
  void FillCache(Cache& cache, TQXSize window, TQXPaintDesktopModes modes);
  void PaintFresh(TCanvas& canvas, TQXSize area, TQXPaintDesktopModes modes);
  bool FillWaitingGridRows(const TQXRect& visible);
  void PaintPages(TCanvas& canvas, const TQXRect& visible, TQXPaintModes modes);
  void PaintPage(TCanvas& canvas, int index, TQXRect rect, int areaHeight, TQXPaintModes modes);
  void PaintControls(TCanvas& canvas, bool onlyOnPageLevel);
  void PaintGuideLine(TCanvas& canvas, TQXSize window) const;

  TQXRTFEnginePaint& engine_;
  Cache ownCache_;
  std::shared_ptr<Cache> sharedCache_;
  int lastTopOffset_ = 0;
  bool painting_ = false;
};

}  // namespace vexa
