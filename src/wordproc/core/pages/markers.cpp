// The hot spots and markers that painting engines leave on a page.
#include "wordproc/core/pages/page.h"

namespace vexa {

TQXPageHoverRects& TQXVirtPage::AddLinkRect(const TQXRect& rect, const void* engine,
                                            TQXPageHoverRectMode mode) {
  return *links_.emplace_back(
      std::make_unique<TQXPageHoverRects>(TQXPageHoverRects{.engine = engine, .mode = mode, .rec = rect}));
}

void TQXVirtPage::FreeLinks(const void* engine) {
  std::erase_if(links_, [&](const auto& link) { return !engine || link->engine == engine; });
}

TQXPageHoverRects* TQXVirtPage::FindLinkXY(TQXPoint point, const void* engine,
                                           std::optional<TQXPageHoverRectMode> mode) const {
  for (size_t index = links_.size(); index-- > 0;) {
    TQXPageHoverRects& link = *links_[index];
    const TQXRect& rect = link.rec;
    if (link.engine == engine && mode.value_or(link.mode) == link.mode && rect.left <= point.x &&
        point.x <= rect.right && rect.top <= point.y && point.y <= rect.bottom)
      return &link;
  }
  return nullptr;
}

void TQXVirtPage::FreeDynamicObject(const void* owner, bool onlyNotUsed) {
  std::erase_if(DynamicObjects, [&](const auto& marker) {
    return !owner || (marker->owner == owner && !(onlyNotUsed && marker->used));
  });
}

}  // namespace vexa
