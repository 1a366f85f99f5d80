// Metafiles on the pages of a document.
#include "pdf/device/metafiles/metafile_placement.h"
#include "pdf/device/pdf_device.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"

namespace vexa {

bool TQXPDFDevice::PlayMetafile(std::span<const uint8_t> records, CommandTrust trust, int32_t x, int32_t y,
                                int32_t w, int32_t h, int32_t MetaXRes, int32_t MetaYRes) {
  if (records.empty()) return false;
  if (!FOutputIsOpen) InitDC();
  try {
    const auto shown =
        ShowOnThumbnail(records, trust, {x, y, w, h, PageXResolution, PageYResolution, MetaXRes, MetaYRes});
    PlayEnhMetaFile(records, trust, x, y, w, h, false, MetaXRes, MetaYRes);
    return true;
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::exception& problem) {
    if (!FOutputFailed) Error(qxeMetafile, FromUtf8(ReasonOf(problem)));
    return false;
  }
}

bool TQXPDFDevice::PlayMetafile(const Metafile& metafile, int32_t x, int32_t y, int32_t w, int32_t h,
                                int32_t MetaXRes, int32_t MetaYRes) {
  return PlayMetafile(metafile.Bytes(), metafile.trust, x, y, w, h, MetaXRes, MetaYRes);
}

void TQXPDFDevice::MetafileDamaged(int32_t record) {
  TQXGenericPSDevice::MetafileDamaged(record);
  if (!FOutputFailed) Error(qxeMetafile, u"in record " + IntToStr16(record));
}

}  // namespace vexa
