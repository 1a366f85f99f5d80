// The list of pages and watermarks that come from elsewhere.
#include <algorithm>

#include "wordproc/engine/edit/engine_edit.h"

namespace vexa {

TQXRTFExternPageRef* TQXRTFEngineEdit::ExternPageRefAdd(TQXRTFExternPageRefMode mode, int pageNrX, int order,
                                                        TObject* externPageRef, TObject* watermarkRef) {
  auto added = std::make_unique<TQXRTFExternPageRef>();
  added->mode = mode;
  added->pageNrX = pageNrX;
  added->order = order;
  added->addOrder = static_cast<int>(externPageRefs.size());
  added->externPageRef = externPageRef;
  added->watermarkRef = watermarkRef;
  const auto place = std::ranges::lower_bound(externPageRefs, order, {}, &TQXRTFExternPageRef::order);
  return externPageRefs.insert(place, std::move(added))->get();
}

void TQXRTFEngineEdit::ReleaseExternPages(const TQXRTFExternPageRef& reference) {
  for (TQXRTFEnginePaintPages& page : paintPages_) {
    if (page.externPageRef == reference.externPageRef) page.externPageRef = nullptr;
    if (page.watermarkRef == reference.watermarkRef) page.watermarkRef = nullptr;
  }
}

void TQXRTFEngineEdit::ExternPageRefDelete(const TQXRTFExternPageRef* reference) {
  const auto found = std::ranges::find(externPageRefs, reference, &std::unique_ptr<TQXRTFExternPageRef>::get);
  if (found == externPageRefs.end()) return;
  ReleaseExternPages(*reference);
  externPageRefs.erase(found);
}

void TQXRTFEngineEdit::ExternPageRefClear() {
  for (const auto& reference : externPageRefs) ReleaseExternPages(*reference);
  externPageRefs.clear();
}

}  // namespace vexa
