// Footnotes are stacked from the bottom of the page upwards. One that meets an image there is laid out again
// to the width beside it, or goes above it where that is too narrow.
#include <algorithm>
#include <vector>

#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/pages/footnote_space.h"
#include "wordproc/engine/layout/footnotes.h"

namespace vexa::layout {
namespace {

using Frame = TQXVirtPageRTFDataFrame;
using Images = std::vector<const TQXVirtPageImage*>;

struct Strip {
  int x = 0;
  int w = 0;
  bool operator==(const Strip&) const = default;
};

Strip WholeWidth(const TQXVirtPage& page) {
  return {page.Device().left, page.Device().TextWidth()};
}

Images ImagesBeside(const TQXVirtPage& page, int top, int bottom) {
  constexpr int kMostImages =
      500;  // each footnote asks them all, whenever one comes; no real page has as many
  const Strip whole = WholeWidth(page);
  Images images;
  if (page.ImageRefCount() > kMostImages) return images;
  for (const TQXVirtPageImage* image : page.WrappingImages())
    if (image->y < bottom && image->y + image->h > top && image->x < whole.x + whole.w &&
        image->x + image->w > whole.x)
      images.push_back(image);
  return images;
}

Strip WidestBeside(const Images& images, Strip whole, int gap) {
  const int right = whole.x + whole.w;
  const auto from = [&](int x) {
    int end = right;
    for (const TQXVirtPageImage* image : images) {
      const bool isLeft = image->x + image->w + gap <= x;
      const bool mayStand = image->mode.Has(isLeft ? qxImgRightWrap : qxImgLeftWrap);
      end = std::min(end, mayStand ? (isLeft ? right : image->x - gap) : x);
    }
    return Strip{x, std::max(end - x, 0)};
  };
  Strip widest = from(whole.x);
  for (const TQXVirtPageImage* image : images)
    if (const Strip strip = from(std::max(image->x + image->w + gap, whole.x)); strip.w > widest.w)
      widest = strip;
  return widest;
}

void FitInto(const TQXVirtPage& page, Frame& note, Strip strip) {
  const bool isWhole = strip == WholeWidth(page);
  const int widthTw =
      isWhole ? page.Twips().TextWidth() : MulDiv(strip.w, kTwipsPerInch, page.XPixelsPerInch());
  note.x = strip.x;
  note.w = strip.w;
  TQXRTFDataBlock& text = *note.rtfData;
  SpecialPageSetup setup = text.layout.laidOutFor;
  if (setup.paper.width == widthTw) return;
  setup.paper.width = widthTw;
  text.layout.needReformat = true;
  text.ReformatSpecial(setup);
  TakeHeightOfText(note);
}

// Its lowest place above the given bottom.
void PlaceNote(const TQXVirtPage& page, Frame& note, int bottom) {
  constexpr int kLeastShare = 3;
  if (note.coversImages) {
    note.y = bottom - note.h;
    return;
  }
  const int gap = page.XPixelsPerInch() / 25;  // as beside the text
  const Strip whole = WholeWidth(page);
  const bool canChange = note.rtfData && note.rtfData->PageCount() == 1;
  if (canChange) FitInto(page, note, whole);
  for (;;) {
    const Images images = ImagesBeside(page, bottom - note.h, bottom);
    const Strip strip = WidestBeside(images, whole, gap);
    if (images.empty() || (strip.x == note.x && strip.w == note.w)) break;
    if (canChange && strip.w >= whole.w / kLeastShare) {
      FitInto(page, note, strip);
      if (note.rtfData->PageCount() == 1) continue;
    }
    if (canChange) FitInto(page, note, whole);
    bottom = std::ranges::min(images, {}, &TQXVirtPageImage::y)->y;
  }
  note.y = bottom - note.h;
}

}  // namespace

void KeepFootnotesOffImages(TQXVirtPage& page) {
  const int before = page.FootnoteRoom();
  int y = QXMulDiv(page.Twips().height - page.Twips().bottom, page.YPixelsPerInch(), kTwipsPerInch);
  Frame* topmost = nullptr;
  for (int index = page.RTFDataCount(); index-- > 0;) {
    Frame& note = *page.GetRTFData(index);
    if (!note.atBottom) continue;
    const int bottom = y - (topmost ? SpaceBelowFootnote(note) : 0);
    PlaceNote(page, note, bottom);
    note.reserved = y - note.y;
    y = note.y;
    topmost = &note;
  }
  if (!topmost) return;
  topmost->reserved += FootnoteRuleRoom(page.YPixelsPerInch());
  const int more = page.FootnoteRoom() - before;
  for (int index = 0; index < page.FreeRectCount(); ++index) page.GetFreeRect(index).maxh -= more;
}

int RoomOffImages(const TQXVirtPage& page) {
  const int bottom = page.Device().top + page.Device().TextHeight();
  int free = page.Device().top;
  Images images = ImagesBeside(page, free, bottom);
  std::ranges::sort(images, {}, &TQXVirtPageImage::y);
  int room = 0;
  for (const TQXVirtPageImage* image : images) {
    room = std::max(room, image->y - free);
    free = std::max(free, image->y + image->h);
  }
  return std::max(room, bottom - free) - FootnoteRuleRoom(page.YPixelsPerInch());
}

void TakeBackPage(TQXVirtPage& page, const PageMark& mark) {
  const bool hadImages = page.HasWrappingImages();
  page.TakeBack(mark);
  if (hadImages) KeepFootnotesOffImages(page);
}

}  // namespace vexa::layout
