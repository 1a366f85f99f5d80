#include "convert/outline_levels.h"

#include <algorithm>

#include "pdf/device/pdf_device.h"
#include "pdf/objects/outline.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/paragraph_list.h"

namespace vexa {

std::vector<Heading> HeadingsOnPage(TQXRTFEngineBasis& engine, int rtfPageNr) {
  TQXParagraphPosList paragraphs;
  engine.ParagraphsOnPage(rtfPageNr, paragraphs);
  std::vector<Heading> headings;
  for (int i = 0; i < paragraphs.Count(); ++i) {
    TParagraph* par = paragraphs.Get(i);
    int level = par->AGetDefInherited(attr::ParIsOutline, 0);
    if (level < 1) continue;
    // Level 1 may only say that it is a heading, and leave the depth to its number.
    if (level == 1) level = std::max(par->AGetDefInherited(attr::NumberLevel, 0), 1);
    headings.push_back({par, std::min(level, HeadingOutline::kDeepest), par->GetText({.numberText = true}),
                        paragraphs.GetY(i)});
  }
  return headings;
}

void HeadingOutline::Add(TQXPDFDevice& device, int level, std::u16string_view caption, TQXPoint place) {
  if (level < 1) return;
  level = std::min(level, kDeepest);
  for (int at = std::min(level_ + 1, level); at <= level; ++at) {
    auto node = std::make_unique<TQXPDFOutlineNode>(&device, at == level ? caption : u"", u"", kShowPlace,
                                                    place.x, place.y, 0, 0, 0);
    lastEntry_[at] = device.AddOutlineNode(std::move(node), kOutlineBelowNumber, lastEntry_[at - 1]);
  }
  level_ = level;
}

}  // namespace vexa
