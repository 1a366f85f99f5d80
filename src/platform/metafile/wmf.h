// Old-style metafiles: 16-bit records, which a picture of today reads and writes only at its borders.
//
//   placeable header, 22 bytes, often absent:
//     0 key (0x9AC6CDD7)  4 handle (u16)  6 box: left, top, right, bottom (i16)  14 units an inch (u16)
//     16 zeros  20 checksum: the ten words before it, combined by xor (u16)
//   header, 18 bytes:
//     0 type (u16, 1 memory, 2 file)  2 its size in words (u16, 9)  4 version (u16, 0x0100 or 0x0300)
//     6 words of the file (u32)  10 objects (u16)  12 words of the longest record (u32)  16 zero
//   records:
//     0 size in words (u32, at least 3)  4 function (u16)  6 parameters, the last argument first
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/runtime/types.h"

namespace vexa {

constexpr uint32_t kPlaceableKey = 0x9AC6CDD7;
constexpr size_t kPlaceableSize = 22, kWmfHeaderSize = 18;

// Functions by their published numbers.
enum WmfFunction : uint16_t {
  META_EOF = 0x0000,
  META_SAVEDC = 0x001E,
  META_REALIZEPALETTE = 0x0035,
  META_SETPALENTRIES = 0x0037,
  META_CREATEPALETTE = 0x00F7,
  META_CREATEBRUSH = 0x00F8,
  META_SETBKMODE = 0x0102,
  META_SETMAPMODE = 0x0103,
  META_SETROP2 = 0x0104,
  META_SETPOLYFILLMODE = 0x0106,
  META_SETSTRETCHBLTMODE = 0x0107,
  META_SETTEXTCHAREXTRA = 0x0108,
  META_RESTOREDC = 0x0127,
  META_INVERTREGION = 0x012A,
  META_PAINTREGION = 0x012B,
  META_SELECTCLIPREGION = 0x012C,
  META_SELECTOBJECT = 0x012D,
  META_SETTEXTALIGN = 0x012E,
  META_DIBCREATEPATTERNBRUSH = 0x0142,
  META_DELETEOBJECT = 0x01F0,
  META_CREATEPATTERNBRUSH = 0x01F9,
  META_SETBKCOLOR = 0x0201,
  META_SETTEXTCOLOR = 0x0209,
  META_SETTEXTJUSTIFICATION = 0x020A,
  META_SETWINDOWORG = 0x020B,
  META_SETWINDOWEXT = 0x020C,
  META_SETVIEWPORTORG = 0x020D,
  META_SETVIEWPORTEXT = 0x020E,
  META_OFFSETWINDOWORG = 0x020F,
  META_OFFSETVIEWPORTORG = 0x0211,
  META_LINETO = 0x0213,
  META_MOVETO = 0x0214,
  META_OFFSETCLIPRGN = 0x0220,
  META_FILLREGION = 0x0228,
  META_SELECTPALETTE = 0x0234,
  META_CREATEPENINDIRECT = 0x02FA,
  META_CREATEFONTINDIRECT = 0x02FB,
  META_CREATEBRUSHINDIRECT = 0x02FC,
  META_CREATEBITMAPINDIRECT = 0x02FD,
  META_CREATEBITMAP = 0x06FE,
  META_POLYGON = 0x0324,
  META_POLYLINE = 0x0325,
  META_SCALEWINDOWEXT = 0x0410,
  META_SCALEVIEWPORTEXT = 0x0412,
  META_EXCLUDECLIPRECT = 0x0415,
  META_INTERSECTCLIPRECT = 0x0416,
  META_ELLIPSE = 0x0418,
  META_RECTANGLE = 0x041B,
  META_SETPIXEL = 0x041F,
  META_FRAMEREGION = 0x0429,
  META_TEXTOUT = 0x0521,
  META_POLYPOLYGON = 0x0538,
  META_ROUNDRECT = 0x061C,
  META_PATBLT = 0x061D,
  META_ESCAPE = 0x0626,
  META_CREATEREGION = 0x06FF,
  META_ARC = 0x0817,
  META_PIE = 0x081A,
  META_CHORD = 0x0830,
  META_BITBLT = 0x0922,
  META_DIBBITBLT = 0x0940,
  META_EXTTEXTOUT = 0x0A32,
  META_STRETCHBLT = 0x0B23,
  META_DIBSTRETCHBLT = 0x0B41,
  META_SETDIBTODEV = 0x0D33,
  META_STRETCHDIB = 0x0F43,
};

struct WmfHeader {
  bool placeable = false;
  TQXRect box;               // of a placeable file, in its own units
  int32_t unitsPerInch = 0;  // 0: not said
  std::span<const uint8_t> records;
};
// Nothing when the bytes are no old-style metafile.
std::optional<WmfHeader> ReadWmfHeader(std::span<const uint8_t> file);

// The enhanced metafile that an old-style one was made from, when it still carries it; else nothing.
std::vector<uint8_t> ReadEmbeddedEmf(std::span<const uint8_t> file);
// Old-style records without a placeable header, made to carry the enhanced ones that they were made from.
std::string EmbedEmf(std::span<const uint8_t> wmf, std::span<const uint8_t> emf);

}  // namespace vexa
