// Where places of the text lie on the pages and on the desktop, and what a page shows.
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/engine/edit/engine_edit.h"

namespace vexa {
namespace {

// The line of a place, with the pages that it stands on.
struct ShownLine {
  int paintPage = -1;
  const TQXVirtPage* page = nullptr;
  const TQXVirtPage::Line* line = nullptr;
  TQXPoint offset = {};  // of the page's frame, when it is a layer's
};

ShownLine FindShownLine(TQXRTFEngineEdit& engine, TextPlace place) {
  const PagePlace shown = engine.GetPageWithParEx(place.par, place.pos);
  if (shown.paintPage < 0) return {};
  for (const int step : {0, 1, -1}) {
    const TQXVirtPage* page = shown.layerBlock ? shown.layerBlock->GetPages(shown.layerPageNr)
                                               : engine.GetPaintPage(shown.paintPage + step);
    if (const TQXVirtPage::Line* line =
            page ? page->GetLine(page->LineNrFromParLin(place.par, place.par->LineOfPos(place.pos)))
                 : nullptr)
      return {shown.paintPage + step, page, line, shown.layerOffset};
  }
  return {};
}

int XOfPlace(const TQXVirtPage::Line& line, TextPlace place) {
  return line.x + line.txoff +
         place.par->LineXFromPos(line.lineNr, place.pos - place.par->LineOffset(line.lineNr));
}

TQXVirtPage::Frame* FrameOf(const TQXRTFDataBlock* shown, int rtfPageNr, const TQXRTFDataBlock* block) {
  const TQXVirtPage* page = shown ? shown->GetAPage(rtfPageNr) : nullptr;
  return page ? page->FindRTFData(block) : nullptr;
}

}  // namespace

int TQXRTFEngineEdit::GetPageWithSelectionStart() {
  const TextPlace start = Selected() ? Cursor()->Selection().start : TextPlace{};
  return GetPageWithPar(start.par, start.pos);
}

int TQXRTFEngineEdit::GetPageWithSelectionEnd() {
  const TextPlace end = Selected() ? Cursor()->Selection().end : TextPlace{};
  return GetPageWithPar(end.par, end.pos);
}

PagePoint TQXRTFEngineEdit::GetXYPositionAtRTF(TextPlace place, TQXGetXYPositionAtRTFModes mode) {
  place = InsideText(place);
  const auto [paintPage, page, line, offset] = FindShownLine(*this, place);
  if (!line) return {};
  int x = offset.x + XOfPlace(*line, place);
  if (mode.Has(qxRightPosition) && place.par->InText(place.pos) &&
      place.pos < std::ssize(place.par->CharPos()))
    x += place.par->CharPos()[place.pos].width;
  const int y = offset.y + line->y +
                (mode.Has(qxUseBaseline)     ? line->tybase
                 : mode.Has(qxUseBottomLine) ? line->h
                                             : 0);

  const TQXRTFEnginePaintPages& shown = paintPages_[paintPage];
  const TQXPoint scroll = mode.Has(qxCalcScrolling) ? scroll_ : TQXPoint{};
  const double pixelsPerInch = screenPixelsPerInch * CurrentZooming();
  return {paintPage,
          {shown.left + shown.rtfXOff + Round(x * pixelsPerInch / page->XPixelsPerInch()) - scroll.x,
           shown.top + shown.rtfYOff + Round(y * pixelsPerInch / page->YPixelsPerInch()) - scroll.y}};
}

PagePoint TQXRTFEngineEdit::GetXYPositionAtRTFTW(TextPlace place, bool includeMargins) {
  place = InsideText(place);
  const auto [paintPage, page, line, offset] = FindShownLine(*this, place);
  if (!line) return {};
  const PageBox margins = includeMargins ? PageBox{} : page->Device();
  return {paintPage,
          {MulDiv(offset.x + XOfPlace(*line, place) - margins.left, kTwipsPerInch, page->XPixelsPerInch()),
           MulDiv(offset.y + line->y - margins.top, kTwipsPerInch, page->YPixelsPerInch())}};
}

std::optional<TQXPoint> TQXRTFEngineEdit::GetXYOfRTFPage(const TQXRTFDataBlock* block, int rtfPageNr) const {
  const TQXRTFEnginePaintPages* shown =
      block == DisplayedText() ? PaintPage(PaintPageOfRTFPage(rtfPageNr)) : nullptr;
  return shown ? std::optional(TQXPoint{shown->left, shown->top}) : std::nullopt;
}

std::optional<TQXPoint> TQXRTFEngineEdit::RTFDataOffset(int rtfPageNr, const TQXRTFDataBlock* block) const {
  const TQXVirtPage::Frame* frame = FrameOf(DisplayedText(), rtfPageNr, block);
  return frame ? std::optional(TQXPoint{frame->x, frame->y}) : std::nullopt;
}

void TQXRTFEngineEdit::SetRTFDataOffset(int rtfPageNr, const TQXRTFDataBlock* block, TQXPoint offset) {
  TQXVirtPage::Frame* frame = FrameOf(DisplayedText(), rtfPageNr, block);
  if (!frame) return;
  frame->x = offset.x;
  frame->y = offset.y;
}

TQXRTFDataBlock* TQXRTFEngineEdit::GetRTFBlockOnPaintPage(TQXPagePropertyKind kind, int paintPage) const {
  const TQXVirtPage* page = GetPaintPage(paintPage);
  if (!page) return nullptr;
  if (kind == qxIsBody) return page->RTFData();
  const TQXVirtPage::Frame* frame = page->FindRTFData(kind);
  return frame ? frame->rtfData : nullptr;
}

TextPlace TQXRTFEngineEdit::GetFirstParOnPage(int paintPage) const {
  const TQXVirtPage* page = GetPaintPage(paintPage);
  const TQXVirtPage::Line* line = page ? page->GetLine(page->FindFirstTextLine()) : nullptr;
  return line && line->par ? TextPlace{line->par, line->par->LineOffset(line->lineNr)} : TextPlace{};
}

TextPlace TQXRTFEngineEdit::GetLastParOnPage(int paintPage) const {
  const TQXVirtPage* page = GetPaintPage(paintPage);
  const TQXVirtPage::Line* line = page ? page->GetLine(page->FindLastTextLine()) : nullptr;
  if (!line || !line->par) return {};
  return {line->par, line->par->LineOffset(line->lineNr) + line->par->LineLength(line->lineNr)};
}

bool TQXRTFEngineEdit::RTFDataIsVisible(const TQXRTFDataBlock* block) {
  if (!block) return false;
  if (block == DisplayedText()) return true;
  for (int index = 0; index < PaintPageCount(); ++index)
    if (const TQXVirtPage* page = GetPaintPage(index); page && page->FindRTFData(block)) return true;
  return false;
}

}  // namespace vexa
