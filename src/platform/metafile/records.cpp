/*
 * Reads enhanced metafiles in place: the header into a struct, then record after record by the
 * size each states, and the bitmap that a record refers to. Sizes and offsets come from the file,
 * so what does not fit gives nullopt.
 */
#include "platform/metafile/records.h"

#include "platform/images/dib.h"

namespace vexa {

std::optional<EmfHeader> ReadEmfHeader(std::span<const uint8_t> file) {
  const RecordView view(file);
  const uint32_t size = view.U32(4);
  if (file.size() < 88 || view.Type() != EMR_HEADER || view.U32(40) != kEmfSignature || size < 88 ||
      size > file.size())
    return std::nullopt;
  EmfHeader header;
  header.bounds = view.Rect(8);
  header.frame = view.Rect(24);
  header.records = view.U32(52);
  header.handles = view.U16(56);
  header.device = {view.I32(72), view.I32(76)};
  header.millimeters = {view.I32(80), view.I32(84)};
  return header;
}

std::optional<RecordView> RecordReader::Next() {
  if (rest_.empty() || damaged_) return std::nullopt;
  const uint32_t size = RecordView(rest_).U32(4);
  // A size below 8 cannot cover type and size, and 0 would never advance. Once damaged_ is set,
  // later calls give nothing, as at the end.
  if (rest_.size() < 8 || size < 8 || size % 4 != 0 || size > rest_.size()) {
    damaged_ = true;
    return std::nullopt;
  }
  const RecordView record(rest_.first(size));
  rest_ = rest_.subspan(size);
  return record;
}

std::optional<RecordBitmap> BitmapInRecord(const RecordView& record, uint64_t referenceAt) {
  if (!record.Holds(referenceAt, 4, 4)) return std::nullopt;
  // Offset and size of the info, then of the pixels, both counted from the start of the record.
  const uint32_t infoAt = record.U32(referenceAt), infoSize = record.U32(referenceAt + 4);
  const uint32_t bitsAt = record.U32(referenceAt + 8), bitsSize = record.U32(referenceAt + 12);
  if (infoSize == 0 || bitsSize == 0 || !record.Holds(infoAt, infoSize, 1) ||
      !record.Holds(bitsAt, bitsSize, 1))
    return std::nullopt;
  const RecordBitmap bitmap{record.Span(infoAt, infoSize), record.Span(bitsAt, bitsSize)};
  if (!DibFits(bitmap.info, bitmap.bits)) return std::nullopt;
  return bitmap;
}

}  // namespace vexa
