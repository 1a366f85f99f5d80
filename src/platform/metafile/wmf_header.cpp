#include "platform/metafile/records.h"
#include "platform/metafile/wmf.h"

namespace vexa {

std::optional<WmfHeader> ReadWmfHeader(std::span<const uint8_t> file) {
  const RecordView view(file);
  WmfHeader header;
  size_t at = 0;
  if (view.U32(0) == kPlaceableKey) {
    header.placeable = true;
    header.box = {view.I16(6), view.I16(8), view.I16(10), view.I16(12)};
    header.unitsPerInch = view.U16(14);
    at = kPlaceableSize;
  }
  const uint16_t type = view.U16(at), words = view.U16(at + 2), version = view.U16(at + 4);
  if ((type != 1 && type != 2) || words != kWmfHeaderSize / 2 || (version != 0x0100 && version != 0x0300) ||
      !view.Holds(at, kWmfHeaderSize, 1))
    return std::nullopt;
  header.records = file.subspan(at + kWmfHeaderSize);
  return header;
}

}  // namespace vexa
