// The editor's link for showing pages: how they are arranged and zoomed, and painting them on any canvas.
//
// The values live in the engine. Those whose change has no consequence are not repeated here: see desktop,
// colors and painting of Memo(). A setter that is given the current value does nothing.
#pragma once

#include <functional>
#include <string_view>

#include "editor/documents/editor_files.h"

namespace vexa {

enum TPrintPageModeFlag : uint8_t {
  ppmUseBorders,
  ppmPaintTransparent,
  ppmPrintFrame,
  ppmStretchWidth,
  ppmStretchHeight,
  ppmIgnoreSelection,
  ppmDrawSmallAsBlock,
  ppmUseEvents,
  ppmForPDFOutput,
};
using TPrintPageMode = Set<TPrintPageModeFlag>;

enum TQXSetImageMode : uint8_t {
  qxImgShowDialog,
  qxImgAsCharacter,
  qxImgAutoWrapLeftOrRightPar,
  qxImgAutoWrapLeftAndRightPar,
  qxImgNoWrapPage,
  qxImgAutoWrapLeftAndRightPage,
  qxImgToggleUnderText,
  qxImgWrapLeft,
  qxImgWrapRight,
  qxImgWrapBoth,
  qxImgWrapNone,
  qxImgAnchorPar,
  qxImgAnchorPage,
};

// The commands of SetZoomMode. Hosts hold the numbers.
enum ZoomCommand : int {
  // These choose what later commands fall back to.
  kZoomResetDefaults = 0,
  kZoomPreferColumns = -1,
  kZoomPreferFixed = -2,
  kZoomPreferFullLayout = -3,
  kZoomPreferShrunkenLayout = -4,

  kZoomPageBreakView = -10,
  kZoomPageGapView = -11,
  kZoomPageView = -12,
  kZoomPageWidth = -13,
  kZoomWholePage = -14,
  kZoomTwoWholePagesUnlessWidth = -15,
  kZoomTwoPagesWidthUnlessWhole = -16,
  kZoomWrappedPageView = -17,
  kZoomWrappedText = -18,
  kZoomThumbnails = -19,
  kZoomTwoPages = -20,
  kZoomFullLayoutWidth = -21,
  kZoomFullLayoutWholePage = -22,
  kZoomTwoPagesWidth = -23,
  kZoomTwoWholePages = -24,
  kZoomIn = -25,
  kZoomOut = -26,
  kZoomAutomaticColumns = -27,
};

struct ScreenLocking {
  bool allowPaint = false;
  bool keepCursor = false;  // cursor and selection come back with the last unlock
};

class EditorView : public EditorFiles {
 public:
  // ---- Pages (page_painting.cpp) ----

  virtual int PageCount();
  // False for a page that there is not; throws without a canvas.
  bool PaintPageOnCanvas(TCanvas* canvas, const PagePaintRequest& request);
  // Into a rectangle, in screen pixels times the zoom; 0 is 100 percent.
  bool PrintPageOnCanvas(TCanvas& canvas, const TQXRect& rect, int page, TPrintPageMode mode, int zoom = 0);
  // A piece of the text as one band. Both return where the next piece starts, or -1.
  int Draw(TCanvas& canvas, const DrawRequest& band);
  int Draw(TCanvas& canvas, const TQXRect& rect, int zoom, int startY, bool handlePageBreaks);
  int PrintBottomPos() const;  // the height of the last piece, in twips
  virtual void AssignPrintProperties(EditorView* source);
  void SetImageMode(TQXSetImageMode mode);  // of the selected object

  // ---- Zoom (zoom.cpp), in percent ----

  int Zooming() const { return Memo()->Zooming(); }
  void SetZooming(int percent);
  int CurrentZooming() const;                          // what an automatic zoom has made of it
  int Resizing() const { return Memo()->Resizing(); }  // of all fonts
  void SetResizing(int percent);
  TQXAutoZoom AutoZoom() const { return Memo()->desktop.autoZoom; }
  void SetAutoZoom(TQXAutoZoom mode);
  void SetAutoZoomMin(int percent) { Memo()->desktop.autoZoomMin = percent < 1 ? 1 : percent; }
  void SetZoom(std::u16string_view percent);  // "150%"
  void SetZoomMode(int percentOrCommand);

  // ---- The arrangement of the pages (arrangement.cpp) ----

  // Word wrap and the layouts that show whole pages switch each other off.
  TQXLayoutMode LayoutMode() const { return Memo()->desktop.layoutMode; }
  void SetLayoutMode(TQXLayoutMode mode);
  bool WordWrap() const { return EditBoxModes().Has(qxemLimitTextWidth); }
  void SetWordWrap(bool on);
  TQXEditBoxModes EditBoxModes() const { return Memo()->editBoxModes; }
  void SetEditBoxModes(TQXEditBoxModes modes);

  // Round and between the pages, in twips.
  void SetXOffset(int twips) { Rearrange(Memo()->desktop.xOffset, twips); }
  void SetYOffset(int twips) { Rearrange(Memo()->desktop.yOffset, twips); }
  void SetYOffsetNormal(int twips) { Rearrange(Memo()->desktop.normalYOffset, twips); }
  void SetXBetween(int twips) { Rearrange(Memo()->desktop.xBetween, twips); }
  void SetYBetween(int twips) { Rearrange(Memo()->desktop.yBetween, twips); }
  void SetPageColumns(int columns);
  void SetPageMinCount(int count);
  void SetPageMaxCount(int count);

  int Pagenumber() const { return Memo()->PageNumber(); }  // the one in the window
  void SetPagenumber(int page);
  int TopOffset() const { return Memo()->TopOffset(); }  // pixels
  int LeftOffset() const { return Memo()->LeftOffset(); }
  void SetTopOffset(int pixels);
  void SetLeftOffset(int pixels);

  void SetPaperColor(Colour colour) { Recolour(Memo()->colors.paperColor, colour); }
  void SetColorDesktop(Colour colour) { Recolour(Memo()->painting.deskColor, colour); }
  void SetColorDesktopTo(Colour colour) { Recolour(Memo()->painting.deskColorTo, colour); }
  void SetDeskGradientHorizontal(bool horizontal);
  void SetTextColorDefault(Colour colour);

  TQXViewOptions ViewOptions() const { return Memo()->ViewOptions(); }
  TQXViewOptionsEx ViewOptionsEx() const { return Memo()->ViewOptionsEx(); }
  TQXViewOptionsEx2 ViewOptionsEx2() const { return Memo()->ViewOptionsEx2(); }
  void SetViewOptions(TQXViewOptions options);
  void SetViewOptionsEx(TQXViewOptionsEx options);
  void SetViewOptionsEx2(TQXViewOptionsEx2 options);
  void SetShowPagenumber(bool show);
  bool CaretDisabled() const { return Has(qxDisableCaret); }
  void SetCaretDisabled(bool disabled);

  // ---- The picture in the window (screen.cpp) ----

  virtual void Refresh(bool spellCheck = false);  // lays out, arranges and paints
  void LockScreen(ScreenLocking how = {});        // calls nest
  void UnLockScreen(bool restoreScrollPosition);
  virtual void Resize();         // the window has another size
  virtual void UpdateEditBox();  // gives the window the size of the text, where EditBoxModes asks for it
  bool ShowMergeFieldNames() const { return Memo()->showMergeFieldNames; }
  void SetShowMergeFieldNames(bool show);
  bool RefreshAniImages();
  void UpdateMonitorDPI();
  void IgnoreMouse();
  // The guide line of a drag, at a place on the screen or in the window.
  void FrameLineOnScreen(TQXFrameLineMode mode, int screenPos);
  virtual void FrameLine(TQXFrameLineMode mode, int pos) { Memo()->FrameLine(mode, pos); }
  virtual bool FrameLineWasMoved() const { return Memo()->FrameLineWasMoved(); }
  virtual void DoPaint();

  TScrollStyle ScrollBars() const { return scrollBars_; }
  void SetScrollBars(TScrollStyle bars);
  bool Transparent() const { return transparent_; }
  void SetTransparent(bool transparent);

  bool inScrollTrackMode = false;
  bool updateAfterZoom = false;  // a new zoom lays the text out at once

  std::function<void()> OnChangeViewMode, BeforeResize, OnResize, OnPaint;
  std::function<void(TQXSize&size, bool&changed)> OnEditBoxChangeWidth, OnEditBoxChangeHeight;

 protected:
  using EditorFiles::EditorFiles;

 private:
  // Where the outermost LockScreen found the view.
  struct SavedView {
    int scrollPosition = 0, topOffset = 0, leftOffset = 0;
    double zoom = 1;
    int cursorPosition = -1;  // -1 when it is not to come back
    TQXRTFDataCursor::PosLen selection;
  };

  void Rearrange(int& setting, int value);
  void Recolour(Colour& setting, Colour value);
  void RemakePaintPages();
  void ViewModeChanged();
  void ShowUnwrapped(TQXAutoZoom zoom, TQXLayoutMode layout, bool atFullSize = false);
  void StepZoom(bool in);
  void FitWidthToText(TQXSize& size, bool& changed);

  TQXAutoZoom preferredAutoZoom_ = qxAutoZoomAdjustColumnCount;
  TQXLayoutMode preferredPageLayout_ = qxlayFullLayout;
  TScrollStyle scrollBars_ = ssBoth;
  bool transparent_ = false;
  SavedView savedView_;
};

}  // namespace vexa
