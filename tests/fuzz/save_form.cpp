#include "fuzz/target.h"
#include "platform/graphics/recording_context.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/textobjects/object.h"

// What can be read can be painted, copied and saved again.
FUZZ_TARGET(save_form, std::string_view bytes) {
  vexa::TQXRTFDataCollectionBase document;
  document.MakeRTFProps();
  vexa::TMemoryStream input(bytes), saved;
  const auto object = vexa::QXCreateObjectFromVCL(&document, input);
  if (!object) return;
  vexa::RecordingContext page(21000, 29700);
  vexa::TCanvas canvas(page);
  object->PaintEx(canvas, {10, 10, 200, 100}, nullptr, {vexa::qxPaintObjDestIsPDF}, 96, 96, nullptr);
  object->CreateCopy(&document)->SaveVCL(saved);
  if (!vexa::QXCreateObjectFromVCL(&document, saved)) std::abort();
}
