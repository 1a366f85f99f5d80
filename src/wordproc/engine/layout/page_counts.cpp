#include "wordproc/engine/layout/page_counts.h"

#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/engine/base/engine_basis.h"
#include "wordproc/engine/layout/objects.h"
#include "wordproc/engine/layout/settings.h"
#include "wordproc/engine/measure/field_texts.h"

namespace vexa::layout {
namespace {

// The first page that shows a header, footer, footnote or text box.
std::unordered_map<const TQXRTFDataBlock*, TQXVirtPage*> PagesOfInnerTexts(const TQXRTFDataBlock& body) {
  std::unordered_map<const TQXRTFDataBlock*, TQXVirtPage*> pages;
  for (int index = 0; index < body.PageCount(); ++index) {
    TQXVirtPage& page = *body.GetAPage(index);
    for (int nr = 0; nr < page.RTFDataCount(); ++nr) pages.try_emplace(page.GetRTFData(nr)->rtfData, &page);
  }
  return pages;
}

}  // namespace

void UpdatePageCounts(TQXRTFDataBlock& body, bool inBody) {
  const Settings settings(body);
  if (!settings.engine) return;
  std::vector<TextPlace> fields;
  for (const auto& block : settings.document.Blocks()) {
    if (block.get() == &body && !inBody) continue;
    TextPlace next;
    while (const TQXTextObj* object = block->EnumTxtObjects(next, {qxobjTextObject}))
      if (CountsPages(*object)) fields.push_back({next.par, next.pos - 1});
  }
  if (fields.empty()) return;

  const auto pagesOfInnerTexts = PagesOfInnerTexts(body);
  std::optional<SpanWalk> spans;
  const TParagraph* walked = nullptr;
  for (const auto& [par, pos] : fields) {
    if (std::exchange(walked, par) != par) spans.emplace(*par);
    TQXTextObj* field = par->GetObjectRef(pos);
    TQXVirtPage* page = nullptr;
    if (par->RTFData() == &body)
      page = body.GetAPage(field->ParentRTFPage());
    else if (const auto found = pagesOfInnerTexts.find(par->RTFData()); found != pagesOfInnerTexts.end())
      page = found->second;
    if (!page) continue;
    MeasuredObject size{.w = field->Width(), .h = field->Height(), .paintObject = field};
    MeasureOnPage(settings, {par, pos}, *page, *spans, size);
  }
}

}  // namespace vexa::layout
