#include "wordproc/core/interfaces/host_object.h"

#include "platform/runtime/error.h"
#include "platform/runtime/reason.h"
#include "wordproc/core/basics/exception_log.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"

namespace vexa {

void NoteEdit(TQXRTFDataCollectionBase* document) {
  if (!document || BusyText::Holds(document)) return;
  document->SetModified(true);
  document->NeedReformat();
}

void NoteSetting(TQXRTFDataCollectionBase* document) {
  if (document && !BusyText::Holds(document)) document->NeedReformat();
}

void BringUpToDate(TQXRTFDataCollectionBase* document) {
  if (!document || BusyText::Holds(document)) return;
  EngineLink* engine = document->RTFEngine();
  if (!engine) return;
  try {
    engine->UpdateLayout();
  } catch (const Error& error) {
    // The text is there to be read and saved also where a header and footer leave it no room.
    if (!document->state.pageSizeTooSmallError) throw;
    QXLogException("Error", ReasonOf(error));
  }
}

}  // namespace vexa
