// The objects of an old-style metafile: pens, brushes, fonts, palettes and regions in a table that the
// records fill.
#pragma once

#include <memory>
#include <variant>
#include <vector>

#include "platform/graphics/device_state.h"
#include "platform/metafile/records.h"

namespace vexa {

using WmfPalette = std::shared_ptr<const std::vector<Colour>>;
using WmfRegion = std::vector<TQXRect>;
struct WmfUnusable {};  // holds its place in the table
using WmfObject = std::variant<std::monostate, Pen, Brush, LogFont, WmfPalette, WmfRegion, WmfUnusable>;

// A new object takes the first free place, and records name it by that.
class WmfObjectTable {
 public:
  void Add(WmfObject object);
  const WmfObject& At(uint32_t index) const;
  void Delete(uint32_t index);

 private:
  std::vector<WmfObject> objects_;
  size_t firstFree_ = 0;  // no free place lies before it
};

// From the parameters of the creating records.
Pen ReadWmfPen(const RecordView& parameters);
Brush ReadWmfBrush(const RecordView& parameters);
LogFont ReadWmfFont(const RecordView& parameters);
WmfPalette ReadWmfPalette(const RecordView& parameters);
WmfRegion ReadWmfRegion(const RecordView& parameters);

// A device-dependent bitmap: type, width, height, bytes a row (i16), planes, bits a pixel (u8), at 10 or,
// behind a pattern's 18 spare bytes, at 32 the rows from the top.
std::optional<TBitmap> ReadWmfBitmap(std::span<const uint8_t> bytes, size_t rowsAt);
// A description with its colours and rows right behind it. The colours may be numbers of the palette.
std::optional<TBitmap> ReadPackedDib(std::span<const uint8_t> bytes, bool paletteNumbers,
                                     const std::vector<Colour>* palette);

}  // namespace vexa
