// What callers hand to the page painter, and the events in which they can take part.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/canvas/canvas.h"
#include "wordproc/core/basics/view_options.h"
#include "wordproc/core/engine_messages.h"
#include "wordproc/core/pages/line_walk.h"
#include "wordproc/core/paragraph/paragraph_object.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/engine/edit/edit_types.h"
#include "wordproc/engine/edit/paint_pages.h"
#include "wordproc/engine/measure/canvas_attributes.h"

namespace vexa {

constexpr int kWholePage = -1;

// Where a piece of the continuous text ends on a page, in its pixels.
struct PieceEnd {
  int next;    // lines that start here or below belong to the next piece
  int bottom;  // of the lowest line before them
};

struct PagePaintRequest {
  int paintPageNr = 0;
  int x = 0, y = 0;    // of the page on the canvas
  int pw = 0, ph = 0;  // its size there; 0 takes it from the resolution
  TQXPaintModes paintMode = {};
  int destXRes = 0, destYRes = 0;  // units of the canvas an inch; 0 asks the device
  int clipY = kWholePage,
      clipH = kWholePage;  // the band that needs painting, in pixels of the formatted page
  TQXRTFEnginePaintPagesModes pageMode = {};
  TQXVirtPage* rtfPage = nullptr;         // in place of the one that the paint page shows
  std::optional<PieceEnd> pieceEnd = {};  // with qxDrawFunctionMode; else lines are painted that fit the band
};

// A piece of the text of all pages, taken as one continuous band.
struct DrawRequest {
  int x = 0, y = 0, h = 0;  // units of the canvas
  int xres = 0, yres = 0;   // 0 asks the device
  int startY = 0;           // in the band, in pixels of the layout
  bool handlePageBreaks = false;
};

struct SingleParRequest {
  TQXRect rect;  // an empty one only measures
  int xres = 0, yres = 0;
  std::u16string_view text = {};  // in place of the paragraph's own
  bool ignoreFontColor = false;   // takes that of the canvas
};

// A paint page that is about to be made, in twips. What the handler puts into the two references belongs to
// the paint page.
struct InitPageParams {
  int paintPageNr = 0, rtfPageNr = 0;
  TObject* externPageRef = nullptr;
  TObject* watermarkRef = nullptr;
  Colour paperColor = 0;
  int pageWidth = 0, pageHeight = 0;
  int marginLeft = 0, marginTop = 0, marginRight = 0, marginBottom = 0;
};

// For watermarks and extern pages.
struct PageSurface {
  TCanvas& canvas;
  TQXRect pageRect;
  int paintPageNr, rtfPageNr;
  TObject* ref;
  int xres, yres;
  double zoom;
  TQXPaintModes paintMode;
  TQXPoint offset;  // of the content in the rectangle
};

enum TQXInternPaintParStage : uint8_t {
  qxBeforeLineText,
  qxBeforeLineBorders,
  qxAfterLineText,
  qxAfterLineBorders
};

// What a handler may change about one line.
struct LineOverrides {
  Colour parColor = kNoColour;
  Colour textColor = kNoColour;
  TObject* anyObject = nullptr;
  bool ignoreOutput = false;
};

enum TQXTextObjectPaintResultFlag : uint8_t {
  qxObjPaintContents,
  qxObjPaintFrame,
  qxobjPaintSelection,
  qxobjSizerRectsAreInactive,
  qxobjPaintRedCross,
};
using TQXTextObjectPaintResult = Set<TQXTextObjectPaintResultFlag>;

// An object of a page that is about to be painted.
struct PlacedObject {
  TQXTextObj& textObj;
  TCanvas& canvas;
  TQXRect rect;
  TQXVirtPage& page;
  TQXTextObjectPaintModes modes;
  const TQXPaintExtraParams& look;
};

enum TQXDrawStage : uint8_t { qxDrawBackground, qxDrawForeground };

struct UnderlineParams {
  TQXDrawStage stage;
  TCanvas& canvas;
  TQXRect rect;  // the underlined text, as high as its line
  TQXSpecialCharacterAttrKinds specialTextFlags;
  int baseY;
  TQXPaintModes paintMode;
  TQXPoint resolution;
  TParagraph& par;
  int posInPar;
  // The handler's to change.
  int lineMode;
  Colour lineColor;
  bool ignore = false;
};

struct PainterEvents {
  std::function<void(InitPageParams& page)> OnInitPage;
  std::function<void(const PageSurface&page)> OnPaintWatermark, OnPaintExternPage;
  std::function<void(TCanvas&, const TQXRect&, int paintPageNr, TQXPaintModes, bool& handled)>
      OnFillPaperColorOnScreen;
  // For each column, label or text area of a page.
  std::function<void(TCanvas&, int paintPageNr, int frameNr, TQXVirtPage&, const TQXRect&, bool& done)>
      OnPaintTextFrameRect;
  // Before a header, footer, footnote or text box.
  std::function<void(TQXRTFDataBlock&, TCanvas&, const TQXRect&, bool inEditor, bool isEditing)>
      BeforePaintLayer;
  TQXVirtPagePaintEvent OnCustomLinePaintBefore, OnCustomLinePaintAfter;
  std::function<void(TQXInternPaintParStage, const TQXVirtPageImageLineRef&, TQXVirtPage&, TCanvas&,
                     LineOverrides&)>
      OnInternPaintPar;
  std::function<void(const PlacedObject& object, TQXTextObjectPaintResult& continueMode)> OnTextObjectPaint;
  std::function<void(UnderlineParams& underline)> OnDrawUnderline;
  std::function<std::u16string(int pageNumber)> OnGetPageGapText;
  // Set by whoever has painted the desktop: paints it again in the same place.
  std::function<void(bool clearDoubleBuffer)> OnRepaintDesktop;
  std::function<bool()> OnRefreshDesktopImages;  // true when there were any
};

enum TQXFrameLineMode : uint8_t { qxNoFrameLine, qxDisableFrameLine, qxHorzFrameLine, qxVertFrameLine };

// What painting on the desktop leaves for the mouse, and what the mouse leaves for the next painting.
struct DesktopMarks {
  std::array<TQXRect, qxSiz_ML + 1> sizerRects{};  // the handles of the selected object
  int sizerRectsOnPage = -1;
  int sizerSize = 6;  // screen pixels
  std::vector<TQXPopupParagraphObjRect> popupRects;
  std::vector<TQXVirtPageImage*> desktopImages;
  TQXDynamicObject* hoverDynamicObject = nullptr;
  TQXDynamicObject* hoverDynamicObjectPressed = nullptr;
  bool selectionBy2FingerTab = false;
  bool hasSelectionPaint = false;
  bool selectsCompletePar = false;  // a click below the text has taken the caret to its paragraph's end
  int highlightedSectionMarker = 0;
  int thisPageMaxHeight = 0;  // the bottom of the text area of the page being painted, in its pixels
  // The guide line that follows a drag, in pixels of the desktop.
  TQXFrameLineMode showFrameLine = qxNoFrameLine;
  int showFrameLinePos = 0, startFrameLinePos = 0;
  uint64_t startFrameLineTime = 0;
};

// A host may paint the backgrounds and borders of web pages itself. The flags come in as 0 or kWebBorderPass.
enum WebPagePaintFlag : uint8_t {
  kWebHandlesBorders = 1,
  kWebHandlesBackgrounds = 2,
  kWebStopsPage = 4,
  kWebBorderPass = 8,
};
inline void (*QXWebPageLinePaintHook)(TQXRTFEngineBasis& engine, TCanvas& canvas, TQXVirtPage& page,
                                      TQXPaintModes paintMode, const TQXVirtPageImageLineRef& line,
                                      uint8_t& flags) = nullptr;
// Paints the handles and buttons of the desktop in place of the built-in shapes.
inline void (*QXPaintDynamicObjectHook)(DeviceContext& dc, int offX, int offY,
                                        TQXDynamicObject& object) = nullptr;

void StartPainter();

}  // namespace vexa
