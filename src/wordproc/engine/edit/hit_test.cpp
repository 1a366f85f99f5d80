// What lies under a point of the window or of a page.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/block_kinds.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/engine/edit/engine_edit.h"
#include "wordproc/engine/edit/table_borders.h"

namespace vexa {
namespace {

// Each axis uses its own resolution, since the two may differ. At 96 pixels per inch, 720 twips
// become 720 * 96 / 1440 = 48.
TQXPoint TwipsToDevice(TQXPoint twips, const TQXVirtPage& page) {
  return {MulDiv(twips.x, page.XPixelsPerInch(), kTwipsPerInch),
          MulDiv(twips.y, page.YPixelsPerInch(), kTwipsPerInch)};
}

// The margins of a formatted page that its paint page leaves out, in device units.
TQXPoint CutOffMargins(const TQXRTFEnginePaintPages& shown, const TQXVirtPage& page) {
  // Added to a point of the paint page, the result gives the point on the formatted page. The left
  // margin counts for any text, the top one for main text alone.
  return {shown.modes.Has(qxNoXMargins) ? page.Device().left : 0,
          shown.modes.Has(qxNoYMargins) && IsMainText(page.RTFData()) ? page.Device().top : 0};
}

TQXPoint Shifted(TQXPoint point, TQXPoint by) {
  return {point.x + by.x, point.y + by.y};
}

// The upper corners stand for their side line alone, the lower ones for the side and the bottom
// line. The grips in the middle of the left and right sides have no case of their own and end in
// the default.
TQXFrameBorder BorderOfSizer(TQXPaintSizerRects sizer) {
  switch (sizer) {
    case qxSiz_TL: return {qxLineLeft};
    case qxSiz_TR: return {qxLineRight};
    case qxSiz_TM:
    case qxSiz_BM: return {qxLineMiddleH};
    case qxSiz_BR: return {qxLineRight, qxLineBottom};
    case qxSiz_BL: return {qxLineLeft, qxLineBottom};
    default: return {qxLineMiddleV};
  }
}

}  // namespace

// One search on a formatted page. It looks into the layer (header, footer, footnote or text box) that holds
// the cursor before it looks at the body.
class HitTest {
 public:
  HitTest(TQXRTFEngineEdit& engine, TQXVirtPage& page, TQXPoint point, TQXRTFPositionAtXYModes modes)
      : engine_(engine), modes_(modes), body_{&page, point}, search_(body_) {}

  // The steps run from the most specific target to the least: sizer grips, images over the text,
  // table borders, the text, then images under it. Each step writes what it finds into hit_, and
  // later ones build on that, so their order matters.
  PositionHit Run(int paintPage) {
    if (!ChooseLayer()) return hit_;
    // Grips are looked up with the point on the body page, even when ChooseLayer has moved the
    // search to a layer.
    hit_.sizerElement = engine_.SizerAt(paintPage, body_.point);
    if (hit_.sizerElement != qxSizeNone) {
      hit_.textObject = engine_.Cursor()->SelectedObject();
      hit_.frameBorder = BorderOfSizer(hit_.sizerElement);
      return hit_;
    }
    // An image over the text does not end the search: the text place is still determined, so a hit
    // can carry both. It does keep LeaveMarginText from moving the search out of a header or
    // footer.
    const bool onImage = FindImageOverText();
    const bool onBorder = !modes_.Has(qxIgnoreTableBorders) &&
                          FindTableBorder(search_, static_cast<float>(engine_.CurrentZooming()));
    if (onBorder || (!onImage && LeaveMarginText())) return hit_;
    if (!FindText()) FindInTopmostFrame();
    // An image behind the text counts where no character was hit, that is, beside the characters
    // of a line or where no place was found at all.
    if (!onImage && (hit_.frameBorder.Has(qxLineSmallerThanX) || !hit_.place)) FindImageUnderText();
    return hit_;
  }

 private:
  // A page, and the point as it counts from there.
  struct Area {
    TQXVirtPage* page;
    TQXPoint point;
  };

  // Compares pages rather than blocks, so it turns false again as soon as a step sets search_ back
  // to body_.
  bool InLayer() const { return search_.page != body_.page; }

  // False at a frame that shows nothing.
  bool ChooseLayer() {
    const TQXRTFDataBlock* layer = engine_.CursorOnText();
    if (layer == engine_.DisplayedText()) layer = nullptr;
    // A text box keeps the search just while the point lies in it. Headers, footers and footnotes
    // skip this test and stay the layer for points outside them too. The lookup works on a copy of
    // the point, so body_ stays as it is.
    if (TQXPoint point = body_.point; layer && layer->Kind() == qxIsOwnerSelected) {
      const TQXVirtPage::Frame* frame = body_.page->FindRTFDataXYRecursive(point);
      if (!frame || frame->rtfData != layer) layer = nullptr;
    }
    const bool priority = modes_.Has(qxRTFData_HasPriority);
    TQXPoint point = body_.point;
    // With priority, the topmost frame under the point becomes the layer. Otherwise it replaces
    // the layer during a cursor move, and then just for one of the same kind, where header and
    // footer count as one kind.
    if (const auto* top =
            priority || (layer && engine_.inMoveCursor_) ? body_.page->FindRTFDataXY(point) : nullptr) {
      if (!top->rtfData) return false;
      // The order of the tests matters: layer may be null when priority is set, and priority then
      // ends the condition before layer is read. Without priority, top was looked up for a layer
      // that is not null.
      if (priority || top->rtfData->Kind() == layer->Kind() ||
          (IsHeaderOrFooter(top->rtfData) && IsHeaderOrFooter(layer)))
        layer = top->rtfData;
    }
    TQXPoint offset;
    const TQXVirtPage::Frame* frame = layer ? body_.page->FindRTFData(layer, offset) : nullptr;
    // When the layer has no frame on this page, search_ stays on the body. Otherwise the frame's
    // offset is taken off: a body point (500, 90) in a frame at (100, 40) becomes (400, 50).
    if (TQXVirtPage* page = frame ? frame->ShownPage() : nullptr)
      search_ = {page, {body_.point.x - offset.x, body_.point.y - offset.y}};
    return true;
  }

  bool FindImageOverText() {
    ImageHit found = search_.page->FindImageOrLink(
        &engine_, search_.point, tsTRUE, !InLayer() && modes_.Has(qxLocateObjectsLinkedInOtherLayers));
    // An image of the body page may lie over the layer, so the body is asked when the layer itself
    // has none at the point.
    if (!found && InLayer()) {
      found = body_.page->FindImageOrLink(&engine_, body_.point, tsTRUE, false);
      // The text box that is being edited is not in its own way.
      if (found.image && found.image->textobj == search_.page->RTFData()->layout.parentTxtObject)
        found.image = nullptr;
    }
    // The link is stored even when there is no image, so a hit can consist of a link alone.
    hit_.pageHoverLink = found.link;
    if (found.image) hit_.textObject = found.image->textobj;
    return found.image != nullptr;
  }

  void FindImageUnderText() {
    const ImageHit found = search_.page->FindImageOrLink(&engine_, search_.point, tsFALSE, false);
    if (!found.image) return;
    // The place is emptied to let the image win over the text beside it. c_pos refuses a hit
    // without a place, so such a click leaves the caret alone. Block and line number keep what the
    // text search stored.
    hit_.textObject = found.image->textobj;
    hit_.place = {};
  }

  // Needs a place with a paragraph, because the block is read from it. It returns true so that
  // callers can end their own search with its result.
  bool Found(TextPlace place, int lineNr) {
    hit_.place = place;
    hit_.block = place.par->RTFData();
    hit_.lineNr = lineNr;
    return hit_.found = true;
  }

  // False lets Run go on to the text. That happens when no line belongs to the border, and also
  // for a protected table whose resizing is locked, where a click on the border is treated like
  // one on the text.
  bool FindTableBorder(Area area, float zoom) {
    const BorderHit found = FindTableBorderXY(*area.page, area.point, true, engine_.EditOptions(), zoom);
    hit_.frameBorder = found.border;
    if (found.border.Has(qxLineBottomLeft) && engine_.EditOptionsEx().Has(qxIgnoreSingleCellSelection))
      hit_.frameBorder.Add(qxLineBottom);
    const TQXVirtPage::Line* line = area.page->GetLine(found.line);
    TParagraph* par = line ? line->par : nullptr;
    if (!par || (engine_.EditOptionsEx2().Has(qxLockResizeOfProptectedTables) && par->ParProtected()))
      return false;
    // At the bottom border of a paragraph with children the place is the end of the last child,
    // the text nearest to that line. For other borders it is the start of the paragraph itself.
    const bool atBottom = par->HasChildren() && hit_.frameBorder.Has(qxLineBottom);
    return Found(atBottom ? EndOfParagraph(par->LastChild()) : TextPlace{par, 0}, found.line);
  }

  // Sends a click out of a header or footer that the options close to clicks. From a header it
  // leads to the first text line of the page, from a footer to the last. If that line does not
  // exist, the search goes on, but on the body page.
  bool LeaveMarginText() {
    const TQXPagePropertyKind kind = search_.page->RTFData()->Kind();
    const TQXEditOptionsEx2 options = engine_.EditOptionsEx2();
    if (!InLayer() || !((kind == qxIsHeader && options.Has(qxDontEnterHeaderOnClick)) ||
                        (kind == qxIsFooter && options.Has(qxDontEnterFooterOnClick))))
      return false;
    search_ = body_;
    const int lineNr = kind == qxIsHeader ? body_.page->FindFirstTextLine() : body_.page->FindLastTextLine();
    const TQXVirtPage::Line* line = body_.page->GetLine(lineNr);
    return line && line->par && Found({line->par, 0}, lineNr);
  }

  // Looks for a line exactly at the point, then, when in a layer, for a body line at the point,
  // then for a body line level with it, and last for a line of the searched page that is level
  // with it. An exact hit therefore beats one at the same height.
  bool FindText() {
    const LineHit exact = search_.page->FindLineXY(search_.point, false);
    hit_.belowText = exact.belowText;
    if (exact.line >= 0) return TakeLine(exact.line);
    if (const TQXVirtPageImage* image = search_.page->FindImageXY(search_.point, tsIgnore).imageUnderText)
      hit_.textObject = image->textobj;
    for (const bool ignoreX : {false, true}) {
      const int line = InLayer() ? body_.page->FindLineXY(body_.point, ignoreX).line : -1;
      if (line < 0) continue;
      // The page must change before TakeLine runs, because it reads both the line and the point
      // from search_.
      search_ = body_;
      return TakeLine(line);
    }
    const int beside = search_.page->FindLineXY(search_.point, true).line;
    if (beside < 0 || !TakeLine(beside)) return false;
    NoteMargin(*search_.page->GetLine(beside));
    return true;
  }

  // Turns a line of the searched page into a text place. The line number must be valid, as the
  // line is read without a test; a line without a paragraph gives false.
  bool TakeLine(int lineNr) {
    const TQXVirtPage::Line& line = *search_.page->GetLine(lineNr);
    TParagraph* par = line.par;
    if (!par) return false;
    if (!IsTextParagraph(*par) || line.Has(lineflag::Box)) hit_.frameBorder.Add(qxNoStandardPar);
    // In lines flagged as box or cell the position starts behind the last character instead of at
    // the offset of the line.
    int pos = line.Has(lineflag::Box | lineflag::Cell) ? par->CharCount() : par->LineOffset(line.lineNr);
    // A line that begins with a line break has no character to measure, so the start of the line
    // is already the answer.
    if (par->InText(pos) && !par->CharAtIs(pos, u'\n')) {
      bool onCharacter = false;
      const int start = pos;
      // The X position counts from where the line's text begins. With the point at 150, the line
      // at 40 and a text offset of 10, the lookup gets 100.
      pos = par->LinePosFromX(line.lineNr, search_.point.x - line.x - line.txoff, &onCharacter);
      hit_.atLineEnd = !onCharacter;
      if (!onCharacter) hit_.frameBorder.Add(qxLineSmallerThanX);
      // A position behind the line break belongs to the next line, so it goes back in front of it.
      // The test against start keeps it from looking at the break that ended the line before.
      if (pos > start && par->CharAtIs(pos - 1, u'\n')) --pos;
      // A place between the two units of one character is no valid caret position, so it moves
      // behind the character.
      if (SplitsCharacter({par, pos})) ++pos;
    }
    // An image or object that an earlier step found is kept; the object at the position fills the
    // gap otherwise.
    if (!hit_.textObject) hit_.textObject = par->GetObjectRef(pos);
    return Found(InsideText({par, pos}), lineNr);
  }

  // For a point that is level with a line but not on it.
  void NoteMargin(const TQXVirtPage::Line& line) {
    // The point is known to be off the line, so being right of the line's start means being behind
    // its end. This replaces the value that TakeLine derived from the characters.
    hit_.atLineEnd = search_.point.x > line.x;
    hit_.frameBorder.Add(hit_.atLineEnd ? qxClickRightMargin : qxClickLeftMargin);
    auto& [par, pos] = hit_.place;
    // At a wrapped line the caret goes before a single trailing space, next to the word. If "one
    // two" wraps after "one ", place 4 becomes 3. Where several spaces meet, the place stays.
    if (hit_.atLineEnd && par->CharAtIs(pos - 1, u' ') && !par->IsSpace(pos) && !par->IsSpace(pos - 2)) --pos;
  }

  // The last attempt, for a point where neither the layer nor the body gave a line. It takes the
  // frame on top even if the cursor is elsewhere. When it finds nothing, hit_ keeps what earlier
  // steps stored.
  void FindInTopmostFrame() {
    TQXPoint point = body_.point;
    const TQXVirtPage::Frame* frame = body_.page->FindRTFDataXY(point);
    TQXVirtPage* page = frame ? frame->ShownPage() : nullptr;
    if (!page) return;
    // Borders count just in the frame that holds the cursor. In other frames the point goes
    // straight to the lines.
    if (frame->rtfData == engine_.CursorOnText() && !modes_.Has(qxIgnoreTableBorders) &&
        FindTableBorder({page, point}, 1))
      return;
    const int lineNr = page->FindLineXY(point, false).line;
    const TQXVirtPage::Line* line = page->GetLine(lineNr);
    if (line && line->par && !line->Has(lineflag::Box))
      Found({line->par, line->par->LinePosFromX(line->lineNr, point.x - line->x - line->txoff)}, lineNr);
  }

  TQXRTFEngineEdit& engine_;
  const TQXRTFPositionAtXYModes modes_;
  const Area body_;
  Area search_;
  PositionHit hit_;
};

PositionHit TQXRTFEngineEdit::GetRTFPositionAtXY(PagePoint at, bool xyAsTwips,
                                                 TQXRTFPositionAtXYModes modes) {
  // Without a page, the point is one of the window.
  if (!at && modes.Has(qxLocateDisplacedImages))
    return {.textObject = DesktopImageAt(Shifted(at.point, scroll_))};
  TQXVirtPage* page = GetPaintPage(at.paintPage);
  if (!page) return {};
  TQXPoint point = xyAsTwips ? TwipsToDevice(at.point, *page) : at.point;
  // GetRTFPageAtXY has already added the cut-off margins to its result. The flag tells so, since
  // adding them again would shift the hit by a whole margin.
  if (!modes.Has(qxCoordProcessedBy_GetRTFPageAtXY))
    point = Shifted(point, CutOffMargins(paintPages_[at.paintPage], *page));
  return HitTest(*this, *page, point, modes).Run(at.paintPage);
}

// Gives the paint page under a window point and the point in twips from the page's top left
// corner, with zoom taken out. With findNextPage the point may lie outside the page found: one
// above the page gives a negative y.
PagePoint TQXRTFEngineEdit::GetPageAtXY(TQXPoint window, PageSearch search) const {
  const TQXPoint desk = Shifted(window, scroll_);
  const bool anyX = search.useMargins || IsFlowingLayout(desktop.layoutMode);
  int hit = -1, level = -1, below = -1;
  for (int i = 0; i < PaintPageCount() && hit < 0; ++i) {
    const TQXRTFEnginePaintPages& page = paintPages_[i];
    // Remembers the first page that begins below the point. For a point in the gap between two
    // pages this is the following one.
    if (page.top > desk.y && below < 0) below = i;
    if (desk.y < page.top || desk.y >= page.bottom) continue;
    level = i;
    if (anyX || (desk.x >= page.left && desk.x < page.right)) hit = i;
  }
  // A page at the height of the point is preferred to one further down, so a click beside a page
  // stays on that page.
  if (hit < 0 && search.findNextPage) hit = level >= 0 ? level : below;
  if (hit < 0) return {};
  // At a zoom of 2 and 96 pixels per inch, one pixel is 1440 / 2 / 96 = 7.5 twips.
  const double twipsPerPixel = kTwipsPerInch / CurrentZooming() / screenPixelsPerInch;
  return {hit,
          {Round((desk.x - paintPages_[hit].left) * twipsPerPixel),
           Round((desk.y - paintPages_[hit].top) * twipsPerPixel)}};
}

TQXMouseMarginArea TQXRTFEngineEdit::MarginAreaAt(PagePoint at) {
  const TQXRTFEnginePaintPages* shown = PaintPage(at.paintPage);
  if (!shown || !DisplayedText()) return qxInsidePaintPage;
  const auto twips = [&](int pixels) { return MulDiv(pixels, kTwipsPerInch, screenPixelsPerInch); };
  // Top and bottom are tested before left and right, so a corner counts as top or bottom margin.
  // The point is in twips while the page's measures are in screen pixels, hence the conversion.
  if (at.point.y < twips(shown->marginTop)) return qxTopMargin;
  if (at.point.y > twips(shown->height - shown->marginBottom)) return qxBottomMargin;
  if (at.point.x < twips(shown->marginLeft)) return qxLeftMargin;
  if (at.point.x > twips(shown->width - shown->marginRight)) return qxRightMargin;
  const TQXVirtPage* page = GetPaintPage(at.paintPage);
  // The last printed position is in the page's own device units, so the point is converted to
  // those rather than compared in twips.
  return page && TwipsToDevice(at.point, *page).y > page->LastPrintedYPos() ? qxAfterTextBody
                                                                            : qxInsideTextBody;
}

FormattedPoint TQXRTFEngineEdit::GetRTFPageAtXY(TQXPoint window, bool ignoreX) const {
  const TQXPoint desk = Shifted(window, scroll_);
  const int gap = MulDiv(desktop.yBetween, screenPixelsPerInch, kTwipsPerInch);
  auto shown = std::ranges::find_if(paintPages_, [&](const TQXRTFEnginePaintPages& page) {
    return desk.y >= page.top && desk.y < page.bottom && desk.x >= page.left && desk.x < page.right;
  });
  // The second pass runs when no page holds the point exactly. It ignores X and adds the gap above
  // each page to it, so a point between two pages belongs to the lower one.
  if (shown == paintPages_.end() && ignoreX)
    shown = std::ranges::find_if(paintPages_, [&](const TQXRTFEnginePaintPages& page) {
      return desk.y >= page.top - gap && desk.y < page.bottom;
    });
  // Without a match the index equals the number of pages. GetPaintPage gives null for it, and the
  // function returns before shown is dereferenced.
  const int index = static_cast<int>(shown - paintPages_.begin());
  TQXVirtPage* page = GetPaintPage(index);
  if (!page) return {};
  // Window pixels become inches, then units of the page. At a zoom of 2 and 96 pixels per inch, 96
  // pixels are half an inch, or 300 units on a page with 600 per inch.
  const double inchesPerPixel = 1 / CurrentZooming() / screenPixelsPerInch;
  const TQXPoint point{Round((desk.x - shown->left) * inchesPerPixel * page->XPixelsPerInch()),
                       Round((desk.y - shown->top) * inchesPerPixel * page->YPixelsPerInch())};
  // The stored page number counts from 1, the returned one from 0.
  return {page, index, shown->rtfPageNr - 1, Shifted(point, CutOffMargins(*shown, *page))};
}

TextPlace TQXRTFEngineEdit::GetParAtXY(TQXPoint window, bool findNextPage) const {
  const PagePoint at = GetPageAtXY(window, {.findNextPage = findNextPage});
  const TQXVirtPage* page = GetPaintPage(at.paintPage);
  if (!page) return {};
  const TQXPoint point =
      Shifted(TwipsToDevice(at.point, *page), CutOffMargins(paintPages_[at.paintPage], *page));
  // The line search ignores X, so a point in a side margin still gives a place in the line level
  // with it. Layers are not consulted here, unlike in GetRTFPositionAtXY.
  const TQXVirtPage::Line* line = page->GetLine(page->FindLineXY(point, true).line);
  if (!line || !line->par) return {};
  return {line->par, line->par->LinePosFromX(line->lineNr, point.x - line->x - line->txoff)};
}

}  // namespace vexa
