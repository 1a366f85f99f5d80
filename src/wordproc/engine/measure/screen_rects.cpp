// Where places of the text and objects lie in the window.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/engine/base/shown_alignment.h"
#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {
namespace {

using PageLine = TQXVirtPageImageLineRef;

constexpr int kHeightOfUnknownPlace = 16;  // pixels

// From the pixels of a formatted page to those of the window.
class WindowMapping {
 public:
  WindowMapping(const TQXRTFEnginePaint& engine, const TQXRTFEnginePaintPages& paintPage,
                const TQXVirtPage& page)
      : engine_(engine), paintPage_(paintPage), page_(page) {}

  int Across(int pixels) const { return Scaled(pixels, page_.XPixelsPerInch()); }
  int Down(int pixels) const { return Scaled(pixels, page_.YPixelsPerInch()); }
  int X(int x) const { return paintPage_.left + paintPage_.rtfXOff + Across(x) - engine_.LeftOffset(); }
  int Y(int y) const { return paintPage_.top + paintPage_.rtfYOff + Down(y) - engine_.TopOffset(); }

 private:
  int Scaled(int pixels, int resolution) const {
    return resolution > 0
               ? Round(double(pixels) / resolution * engine_.screenPixelsPerInch * engine_.CurrentZooming())
               : 0;
  }

  const TQXRTFEnginePaint& engine_;
  const TQXRTFEnginePaintPages& paintPage_;
  const TQXVirtPage& page_;
};

// In pixels of the formatted page.
struct CharacterBox {
  int x = 0;
  std::optional<int> width = {};  // without one, a pixel of the screen
  int height = 0;
  int base = 0;
};

CharacterBox LineHigh(const PageLine& line, int x) {
  return {.x = x, .height = line.h, .base = line.tybase};
}

CharacterBox BoxAtEnd(const TParagraph& par, const PageLine& line, int pos) {
  const std::span<const TQXCharPos> cells = par.CharPos();
  const int count = par.CharCount();
  const int last = std::min<int>(count, std::ssize(cells)) - 1;
  int x = line.x + line.txoff + par.LineXFromPos(line.lineNr, count);
  if (last < 0)
    return par.layout.defaultHeight > 0 ? CharacterBox{x, 0, par.layout.defaultHeight, 0} : LineHigh(line, x);

  const bool aloneInLine =
      (pos == count && par.LineLength(line.lineNr) == 1) || count == 1 || par.CharAtIs(last - 1, u'\n');
  if (par.CharAtIs(last, u'\n'))
    x -= cells[last].xoff;
  else if (aloneInLine)
    x += cells[last].width;
  for (int i = last; i >= 0; --i)
    if (cells[i].width != 0)
      return cells[i].height > 0 ? CharacterBox{x, cells[i].width, cells[i].height, cells[i].base}
                                 : LineHigh(line, x);
  return LineHigh(line, x);
}

CharacterBox BoxOfCharacter(const TParagraph& par, const PageLine& line, int pos) {
  const bool rightToLeft = par.Has(paprRightToLeft);
  const int alignment = ShownAlignment(par);
  if (par.LineLength(line.lineNr) == 0 && (alignment == kAlignedCentre || alignment == kAlignedRight)) {
    const int width = line.lineNr < par.LineCount() ? par.Lines()[line.lineNr].rectWidth : 0;
    return LineHigh(line, line.x + (alignment == kAlignedCentre ? width / 2 : width));
  }
  if (pos >= par.CharCount() && !rightToLeft) return BoxAtEnd(par, line, pos);

  const int x = line.x + line.txoff + par.LineXFromPos(line.lineNr, pos - par.LineOffset(line.lineNr));
  if (pos >= std::ssize(par.CharPos()) || par.CharPos()[pos].width == 0) return LineHigh(line, x);
  const TQXCharPos cell = par.CharPos()[pos];
  return {x, cell.width, cell.height, cell.base};
}

TQXRect RectAt(int x, int y, int width, int height) {
  return {x, y, x + width, y + height};
}

TQXRect RectOfLine(const WindowMapping& map, const TParagraph& par, const PageLine& line, TQXPoint offset) {
  const int width =
      line.lineNr < par.LineCount() ? std::max(par.Lines()[line.lineNr].rectWidth, line.w) : line.w;
  return RectAt(map.X(line.x + std::min(line.txoff, 0) + offset.x), map.Y(line.y + offset.y),
                map.Across(width), map.Down(line.h));
}

TQXRect RectOfCharacter(const WindowMapping& map, const TParagraph& par, const PageLine& line, int pos,
                        TQXPoint offset) {
  const CharacterBox box = BoxOfCharacter(par, line, pos);
  const int height = map.Down(box.height), baseline = map.Down(line.tybase);
  int y = map.Y(line.y + offset.y);
  if (height < baseline && par.ParagraphType() != qxIsTableRow)
    y += box.base < 1 ? baseline - height : map.Down(line.tybase - box.base);
  return RectAt(map.X(box.x + offset.x), y, box.width ? map.Across(*box.width) : 1, height);
}

// The formatted page that holds the lines of a place: that of the paint page, or one in a frame on it.
struct PageOfLines {
  TQXVirtPage* page = nullptr;
  const TQXVirtPageRTFDataFrame* frame = nullptr;
  TQXPoint offset = {};
};

PageOfLines FindLayer(TQXVirtPage* page, const PagePlace& place) {
  if (!page || !place.layerBlock) return {page};
  if (const TQXVirtPageRTFDataFrame* frame = page->FindRTFData(place.layerBlock))
    return {frame->ShownPage(), frame, {frame->x, frame->y}};
  return {place.layerBlock->PageCount() > 0 ? place.layerBlock->GetPages(0) : page, nullptr,
          place.layerOffset};
}

}  // namespace

int TQXRTFEnginePaint::TextWidth(int resolution) {
  return resolution == 0 ? textSize.cx : MulDiv(textSize.cx, resolution, CurrentXPixelsPerInch());
}

int TQXRTFEnginePaint::TextHeight(int resolution) {
  return resolution == 0 ? textSize.cy : MulDiv(textSize.cy, resolution, CurrentYPixelsPerInch());
}

TQXVirtPage* TQXRTFEnginePaint::GetTextPageScreenRect(TParagraph* par, int pos, TQXRect& rect, int pageNr) {
  rect = {};
  if (!par) return nullptr;
  if (pageNr < 0) {
    const bool isRow = par->ParagraphType() == qxIsTableRow;
    pageNr = GetPageWithParEx(isRow ? par->LastChild() : par, isRow ? 0 : std::max(pos, 0)).paintPage;
  }
  const TQXRTFEnginePaintPages* page = PaintPage(pageNr);
  if (!page) return nullptr;
  rect = {page->left - LeftOffset(), page->top - TopOffset(), page->right - LeftOffset(),
          page->bottom - TopOffset()};
  return GetPaintPage(pageNr);
}

std::optional<TQXRect> TQXRTFEnginePaint::GetTextScreenRect(TParagraph* par, int pos,
                                                            const TextRectOptions& options) {
  thisRTFPage_ = -1;
  if (!par) return std::nullopt;
  if (par->ParagraphType() == qxIsTableRow && par->HasChildren()) par = par->ChildPar();
  pos = std::max(pos, 0);
  PagePlace place;
  place.paintPage = options.pageNr;
  if (place.paintPage < 0) place = GetPageWithParEx(par, std::min(pos, par->CharCount()));
  if (!PaintPage(place.paintPage)) return std::nullopt;

  // A line may stand on an earlier page than its paragraph says.
  const int parLine = pos >= par->CharCount() ? par->LastLine() : par->LineOfPos(pos, options.favourizeEnd);
  PageOfLines layer;
  const PageLine* line = nullptr;
  for (;; --place.paintPage) {
    layer = FindLayer(GetPaintPage(place.paintPage), place);
    if (layer.page)
      line = layer.page->GetLine(options.lineNr >= 0 ? options.lineNr
                                                     : layer.page->LineNrFromParLin(par, parLine));
    if (line || options.lineNr >= 0 || place.paintPage == 0) break;
  }
  const TQXRTFEnginePaintPages& paintPage = *PaintPage(place.paintPage);
  thisRTFPage_ = paintPage.rtfPageNr - 1;

  if (!line) {
    if (!layer.frame)
      return RectAt(paintPage.left - LeftOffset(), paintPage.top - TopOffset(), 1, kHeightOfUnknownPlace);
    const int right = MulDiv(layer.frame->x + layer.frame->w, QXScreenPixelsPerInch, CurrentXPixelsPerInch());
    const int bottom =
        MulDiv(layer.frame->y + layer.frame->h, QXScreenPixelsPerInch, CurrentYPixelsPerInch());
    return TQXRect{right - 1, bottom - kHeightOfUnknownPlace, right, bottom};
  }
  if (line->h == 0 && line->Has(lineflag::HeightLimited)) return std::nullopt;
  const WindowMapping map(*this, paintPage, *layer.page);
  TQXRect rect = options.charOffset && !line->Has(lineflag::OnEnd)
                     ? RectOfCharacter(map, *par, *line, pos, layer.offset)
                     : RectOfLine(map, *par, *line, layer.offset);
  rect.right = std::min(rect.right, paintPage.right - LeftOffset());
  return rect;
}

std::optional<TQXRect> TQXRTFEnginePaint::ObjectWindowRect(TQXTextObj& textObject, int currentPaintPageNr) {
  TParagraph* par = textObject.ParentPar();
  if (!par) return std::nullopt;
  int pageNr = -1;
  const TQXVirtPage* page = nullptr;
  TQXPoint offset;
  if (TQXRTFDataBlock* layer = CursorOnText(); layer && layer != DisplayedText() && layer == par->RTFData()) {
    pageNr = currentPaintPageNr;
    page = layer->GetPages(0);
    const TQXVirtPage* shown = GetPaintPage(pageNr);
    if (const TQXVirtPageRTFDataFrame* frame = shown ? shown->FindRTFData(layer) : nullptr)
      offset = {frame->x, frame->y};
  } else {
    pageNr = PaintPageOfRTFPage(textObject.ParentRTFPage());
  }
  if (pageNr < 0) pageNr = GetPageWithParEx(par, par->PositionOfObject(&textObject)).paintPage;
  if (!page) page = GetPaintPage(pageNr);
  const TQXVirtPageImage* image = page && PaintPage(pageNr) ? page->FindImage(&textObject) : nullptr;
  if (!image) return std::nullopt;

  if (textObject.PositionMode() == qxotChar) offset = {};
  const WindowMapping map(*this, *PaintPage(pageNr), *page);
  return RectAt(map.X(image->x + offset.x + image->offset), map.Y(image->y + offset.y + image->offset),
                map.Across(image->w), map.Down(image->h));
}

std::optional<FoundImage> TQXRTFEnginePaint::GetImageAtXY(int paintPageNr, int x, int y) {
  const TQXVirtPage* page = GetPaintPage(paintPageNr);
  for (int frame = -1; page && frame < page->RTFDataCount(); ++frame) {
    TQXPoint offset;
    const TQXVirtPage* layer = frame < 0 ? page : page->ElementPage(frame, offset);
    const TQXVirtPageImage* image =
        layer ? layer->FindImageXY({x - offset.x, y - offset.y}, tsIgnore).image : nullptr;
    if (!image || !image->textobj) continue;
    if (image->textobj->PositionMode() == qxotChar) offset = {};
    return FoundImage{image->textobj, RectAt(image->x + offset.x, image->y + offset.y, image->w, image->h)};
  }
  return std::nullopt;
}

}  // namespace vexa
