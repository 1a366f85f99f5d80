#include "wordproc/core/interfaces/host_object.h"

#include "wordproc/core/document/document.h"
#include "wordproc/core/document/page_bound.h"
#include "wordproc/core/engine_link.h"

namespace vexa {

void NoteEdit(TQXRTFDataCollectionBase* document) {
  if (!document || BusyText::Holds(document)) return;
  document->SetModified(true);
  AddRoomForPages(document->state, 1);
  document->NeedReformat();
}

void NoteSetting(TQXRTFDataCollectionBase* document) {
  if (document && !BusyText::Holds(document)) document->NeedReformat();
}

void BringUpToDate(TQXRTFDataCollectionBase* document) {
  if (!document || BusyText::Holds(document)) return;
  if (EngineLink* engine = document->RTFEngine()) engine->UpdateLayout();
}

}  // namespace vexa
