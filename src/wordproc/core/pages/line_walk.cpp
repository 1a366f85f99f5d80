#include "wordproc/core/pages/line_walk.h"

#include <algorithm>
#include <deque>

#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/paragraph_object.h"

namespace vexa {
namespace {

struct WalkedParagraph {
  TQXVirtPagePaintParam param;
  bool closed = false;  // for further paragraphs
};

WalkedParagraph* FindWalked(std::deque<WalkedParagraph>& all, const TParagraph* par) {
  for (auto walked = all.rbegin(); walked != all.rend(); ++walked) {
    const TQXVirtPagePaintParam& param = walked->param;
    if (param.useUntilExcludingPar == par) walked->closed = true;
    const bool kept = !walked->closed && (param.useUntilExcludingPar || param.useUntilIncludingPar);
    if (kept || param.par == par) return &*walked;
  }
  return nullptr;
}

}  // namespace

TQXRect TQXVirtPagePaintParam::UnionRect() const {
  return {std::min(firstRect.left, rect.left), firstRect.top, std::max(firstRect.right, rect.right),
          rect.bottom};
}

void TQXVirtPagePaintParam::PaintParagraphObjects(TQXRTFEngineBasis* engine, TCanvas* onCanvas) const {
  if (!par || !onCanvas) return;
  const TQXRect area = UnionRect();
  TQXPopupParagraphObjRect place;
  place.x = area.left;
  place.y = area.top;
  place.width = area.Width();
  place.height = area.Height();
  for (TCustomParagraphObj* object = par->ParagraphObjGet(0); object; object = object->Next())
    object->Paint(engine, *onCanvas, place);
}

void TQXVirtPage::LineCallback(const TQXVirtPagePaintEvent& event, const LineWalk& walk) {
  if (!event) return;
  std::deque<WalkedParagraph> all;
  auto closeAll = [&] {
    for (; !all.empty(); all.pop_back())
      if (all.back().param.callAgainToClose) event(walk.sender, walk.engine, all.back().param, true);
  };
  try {
    for (int index = 0; index < LineCount(); ++index) {
      const Line line = lines_[index];
      if (!line.par || line.Has(lineflag::Cell) != walk.cellsOnly) continue;
      const int x = line.x + walk.xoff, y = line.y + walk.yoff;
      WalkedParagraph* walked = FindWalked(all, line.par);
      if (!walked) {
        walked = &all.emplace_back();
        walked->param.canvas = walk.canvas;
        walked->param.firstPar = line.par;
        walked->param.page = this;
        walked->param.pageNo = walk.pageNo;
        walked->param.firstRect = {x, y, x + line.w, y + line.h};
        walked->param.paintingInEditor = walk.paintInEditor;
      }
      TQXVirtPagePaintParam& param = walked->param;
      param.lineRef = line;
      param.rect = {x, y, x + line.w, y + line.h + line.extrah};
      param.line = line.lineNr;
      param.par = line.par;
      event(walk.sender, walk.engine, param, false);
      if (param.useUntilIncludingPar == line.par) walked->closed = true;
    }
  } catch (...) {
    closeAll();
    throw;
  }
  closeAll();
}

}  // namespace vexa
