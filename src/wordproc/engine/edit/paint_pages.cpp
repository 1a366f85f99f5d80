// The paint pages of an engine: what they are, and which of them shows a place in the text.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/engine/edit/engine_edit.h"

namespace vexa {
namespace {

// Where a page of a block lies on a page of the displayed text. A negative page stands for any.
std::optional<TQXPoint> LayerOffset(const TQXVirtPage& page, const TQXRTFDataBlock& block, int layerPage) {
  // The block's own frame is looked for on the page itself, and for a text box also one level
  // down, in the frames of headers, footers and other text boxes.
  for (int i = 0; i < page.RTFDataCount(); ++i) {
    const TQXVirtPageRTFDataFrame& frame = *page.GetRTFData(i);
    if (frame.rtfData == &block && (layerPage < 0 || frame.selectedPage == layerPage))
      return TQXPoint{frame.x, frame.y};
    // A text box may stand in a header, a footer or another text box.
    if (block.Kind() != qxIsOwnerSelected || !frame.rtfData ||
        !TQXPagePropertyKinds{qxIsHeader, qxIsFooter, qxIsOwnerSelected}.Has(frame.rtfData->Kind()))
      continue;
    // The two offsets add up: a header at (100, 40) with a box at (20, 10) in it gives (120, 50).
    // The box is looked up on the first page of the block that contains it.
    if (const TQXVirtPageRTFDataFrame* inner = frame.rtfData->GetPages(0)->FindRTFData(&block))
      return TQXPoint{frame.x + inner->x, frame.y + inner->y};
  }
  return std::nullopt;
}

}  // namespace

// The handler sees each page that has an extern page or a watermark while these still exist;
// FreePaintPages deletes them afterwards. Without a handler the loop does not run.
void TQXRTFEngineEdit::ClearPaintPages() {
  for (size_t i = 0; BeforeDestroyPaintPage && i < paintPages_.size(); ++i) {
    TQXRTFEnginePaintPages& page = paintPages_[i];
    if (page.externPageRef || page.watermarkRef)
      BeforeDestroyPaintPage(page.externPageRef, page.watermarkRef);
  }
  FreePaintPages();
}

// The engine owns extern pages and watermarks unless the page's flags say otherwise; those that it
// does not own must be released elsewhere. It does not call the handler, which is left to
// ClearPaintPages.
void TQXRTFEngineEdit::FreePaintPages() {
  for (const TQXRTFEnginePaintPages& page : paintPages_) {
    if (!page.dontFreeExternPageRef) delete page.externPageRef;
    if (!page.dontFreeWatermarkRef) delete page.watermarkRef;
  }
  paintPages_.clear();
}

// The pointer leads into paintPages_, so it must not be kept across a change of that list.
const TQXRTFEnginePaintPages* TQXRTFEngineEdit::PaintPage(int index) const {
  return index >= 0 && index < PaintPageCount() ? &paintPages_[index] : nullptr;
}

// Gives a copy, or a default page for a bad index, so the getters below need no range check of
// their own.
TQXRTFEnginePaintPages TQXRTFEngineEdit::PaintPageOrBlank(int index) const {
  const TQXRTFEnginePaintPages* page = PaintPage(index);
  return page ? *page : TQXRTFEnginePaintPages{};
}

// Page numbers are stored from 1, while GetPages counts from 0. A number below 1 has no formatted
// page, and one beyond the count can remain when the text has become shorter; both give null.
TQXVirtPage* TQXRTFEngineEdit::GetPaintPage(int index) const {
  const TQXRTFEnginePaintPages* page = PaintPage(index);
  TQXRTFDataBlock* block = DisplayedText();
  if (!page || !block || page->rtfPageNr < 1 || page->rtfPageNr > block->PageCount()) return nullptr;
  return block->GetPages(page->rtfPageNr - 1);
}

int TQXRTFEngineEdit::GetPaintPageLeft(int index) const {
  return PaintPageOrBlank(index).left;
}

int TQXRTFEngineEdit::GetPaintPageWidth(int index) const {
  const TQXRTFEnginePaintPages page = PaintPageOrBlank(index);
  return page.right - page.left;
}

int TQXRTFEngineEdit::GetPaintPageHeight(int index) const {
  const TQXRTFEnginePaintPages page = PaintPageOrBlank(index);
  return page.bottom - page.top;
}

TQXSize TQXRTFEngineEdit::GetPaintPageWH(int index) const {
  const TQXRTFEnginePaintPages page = PaintPageOrBlank(index);
  return {page.widthTw, page.heightTw};
}

int TQXRTFEngineEdit::GetPaintPageTextHeight(int index) const {
  return PaintPageOrBlank(index).lastPrintedYPos;
}

int TQXRTFEngineEdit::GetPaintPageTopMargin(int index) const {
  return PaintPageOrBlank(index).marginTop;
}

int TQXRTFEngineEdit::GetPaintPageBottomMargin(int index) const {
  return PaintPageOrBlank(index).marginBottom;
}

// An index behind the last page gives the top of the last one. Without pages the limit is -1,
// which leads to the blank page.
int TQXRTFEngineEdit::GetPaintPageTop(int index) const {
  return PaintPageOrBlank(std::min(index, PaintPageCount() - 1)).top;
}

TQXVirtPage* TQXRTFEngineEdit::GetPaintPageRTFPage(int index) {
  const int number = PaintPageOrBlank(std::min(index, PaintPageCount() - 1)).rtfPageNr;
  // Takes the page from the body, while GetPaintPage takes it from the displayed text.
  return number >= 1 ? Body()->GetAPage(number - 1) : nullptr;
}

TParagraph* TQXRTFEngineEdit::GetPaintPageStartPar(int index) {
  const TQXVirtPage* page = GetPaintPageRTFPage(index);
  return page ? page->FindFirstTextPar(false).par : nullptr;
}

int TQXRTFEngineEdit::PageTextHeightPix() {
  const int index = PageNumber();
  const TQXVirtPage* page = GetPaintPage(index);
  // The printed height is converted from the page's resolution to that of the screen. Without a
  // formatted page the height of the paint page stands in.
  return page ? MulDiv(page->LastPrintedYPos(), QXScreenPixelsPerInch, CurrentYPixelsPerInch())
              : PaintPageOrBlank(index).height;
}

// Takes a page number counted from 0 and gives -1 when no paint page shows it. Extern pages shift
// the index: with one in front, page 0 is found at paint page 1.
int TQXRTFEngineEdit::PaintPageOfRTFPage(int rtfPageNr) const {
  if (rtfPageNr < 0) return -1;
  if (PaintPageOrBlank(rtfPageNr).rtfPageNr == rtfPageNr + 1) return rtfPageNr;  // without extern pages
  const auto found = std::ranges::find(paintPages_, rtfPageNr + 1, &TQXRTFEnginePaintPages::rtfPageNr);
  return found == paintPages_.end() ? -1 : static_cast<int>(found - paintPages_.begin());
}

// Text of the displayed block is found through its line's page, text of other blocks through the
// frames on the pages. A paragraph without a block gives an empty place.
PagePlace TQXRTFEngineEdit::GetPageWithParEx(TParagraph* par, int pos) {
  if (!par) return {};
  if (!DisplayedText() || par->RTFData() == DisplayedText()) return PlaceInDisplayedText(par, pos);
  return par->RTFData() ? PlaceInLayer(*par, pos) : PagePlace{};
}

PagePlace TQXRTFEngineEdit::PlaceInDisplayedText(TParagraph* par, int pos) {
  while (par && par->Has(paprIsClippedCell) && par->LineCount() == 0) par = par->Prev();
  // Clipped cells without lines have been replaced by the paragraph before them. A paragraph that
  // still has no lines has not been laid out and has no page.
  if (!par || par->LineCount() == 0) return {};
  PagePlace place;
  place.rtfPageNr = par->LinePageNr(par->LineOfPos(pos));
  place.paintPage = PaintPageOfRTFPage(place.rtfPageNr);
  // The page number is returned even when this engine does not show the page; paintPage is then
  // -1.
  if (place.paintPage >= 0 || !switchPathFocusIfNeeded || !displayOnlyOnePage || !DisplayedText())
    return place;

  // The text flows through several editors, and another one shows this page.
  TQXVirtPage* page = DisplayedText()->GetAPage(place.rtfPageNr);
  if (auto* other = page ? dynamic_cast<TQXRTFEngineEdit*>(page->info.onePageRTFEngine) : nullptr;
      other && other != this)
    other->BroadcastEvent(EngineMessage::FocusWanted, page);
  return place;
}

PagePlace TQXRTFEngineEdit::PlaceInLayer(TParagraph& par, int pos) {
  const int layerPage = std::max(par.LinePageNr(par.LineOfPos(pos)), 0);
  // The search begins at the last body page and wraps around: with 5 pages and a start of 3 the
  // order is 3, 4, 0, 1, 2. Without pages the loop does not run, so nothing is divided by zero.
  const int first = std::clamp(lastBodyPaintPage, 0, PaintPageCount());
  for (int step = 0; step < PaintPageCount(); ++step) {
    const int index = (first + step) % PaintPageCount();
    const TQXVirtPage* page = GetPaintPage(index);
    // From the starting page on, the frame must show the very page of the layer that holds the
    // text. On pages before it any page of the layer will do.
    if (const auto offset =
            page ? LayerOffset(*page, *par.RTFData(), index >= first ? layerPage : -1) : std::nullopt)
      return {index, paintPages_[index].rtfPageNr - 1, par.RTFData(), layerPage, *offset};
  }
  return {};
}

// This engine gives no rectangle for any place, so callers must be ready for an empty result.
std::optional<TQXRect> TQXRTFEngineEdit::GetTextScreenRect(TParagraph*, int, const TextRectOptions&) {
  return std::nullopt;
}

}  // namespace vexa
