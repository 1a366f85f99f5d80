// What an event gets while TQXVirtPage::LineCallback walks the lines of a page: one parameter for all lines
// of a paragraph, or of several paragraphs if the event asks to keep it.
#pragma once

#include <functional>

#include "wordproc/core/pages/page_records.h"

namespace vexa {

class TCanvas;
class TObject;
class TQXRTFEngineBasis;

struct TQXVirtPagePaintParam {
  TQXVirtPageImageLineRef lineRef;
  TCanvas* canvas = nullptr;
  TParagraph* par = nullptr;
  TParagraph* firstPar = nullptr;
  int line = 0;
  TQXVirtPage* page = nullptr;
  int pageNo = 0;
  TQXRect rect;  // on the canvas
  TQXRect firstRect;
  bool paintingInEditor = false;

  // The event's own.
  TParagraph* useUntilIncludingPar = nullptr;
  TParagraph* useUntilExcludingPar = nullptr;
  bool callAgainToClose = false;  // asks for a last call when the walk ends
  int tag = 0;
  TObject* anyObject = nullptr;

  // From the top of the first line to the bottom of the current one.
  TQXRect UnionRect() const;
  // Lets every paragraph object of the current paragraph paint itself into UnionRect.
  void PaintParagraphObjects(TQXRTFEngineBasis* engine, TCanvas* onCanvas) const;
};

using TQXVirtPagePaintEvent = std::function<void(TObject* sender, TQXRTFEngineBasis* engine,
                                                 TQXVirtPagePaintParam& param, bool endOfPageRun)>;

struct LineWalk {
  TObject* sender = nullptr;
  TQXRTFEngineBasis* engine = nullptr;
  bool paintInEditor = false;
  TCanvas* canvas = nullptr;
  int pageNo = 0;
  int xoff = 0;  // where the page lies on the canvas
  int yoff = 0;
  bool cellsOnly = false;  // the frames of cells in place of all other records
};

}  // namespace vexa
