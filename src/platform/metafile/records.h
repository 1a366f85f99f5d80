// Enhanced metafiles: checked views of their records. A view never reads outside its record.
//
// A file is a list of records, little-endian:
//   0 type (u32)  4 size in bytes (u32, a multiple of 4, at least 8)  8 fields of the type ...
// The first record is the header:
//   8 bounds (4 x i32, device units)  24 frame (4 x i32, 0.01 mm)  40 signature " EMF" (0x464D4520)
//   44 version  48 bytes of the file  52 records  56 handles (u16)  60 description length  64 its offset
//   68 palette entries  72 device size in pixels (2 x i32)  80 device size in millimetres (2 x i32)
#pragma once

#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <string_view>
#include <type_traits>

#include "platform/runtime/record_view.h"
#include "platform/runtime/types.h"

namespace vexa {

constexpr uint32_t kEmfSignature = 0x464D4520;

// Record types by their published numbers.
enum EmrType : uint32_t {
  EMR_HEADER = 1,
  EMR_POLYBEZIER = 2,
  EMR_POLYGON = 3,
  EMR_POLYLINE = 4,
  EMR_POLYBEZIERTO = 5,
  EMR_POLYLINETO = 6,
  EMR_POLYPOLYLINE = 7,
  EMR_POLYPOLYGON = 8,
  EMR_SETWINDOWEXTEX = 9,
  EMR_SETWINDOWORGEX = 10,
  EMR_SETVIEWPORTEXTEX = 11,
  EMR_SETVIEWPORTORGEX = 12,
  EMR_SETBRUSHORGEX = 13,
  EMR_EOF = 14,
  EMR_SETPIXELV = 15,
  EMR_SETMAPPERFLAGS = 16,
  EMR_SETMAPMODE = 17,
  EMR_SETBKMODE = 18,
  EMR_SETPOLYFILLMODE = 19,
  EMR_SETROP2 = 20,
  EMR_SETSTRETCHBLTMODE = 21,
  EMR_SETTEXTALIGN = 22,
  EMR_SETCOLORADJUSTMENT = 23,
  EMR_SETTEXTCOLOR = 24,
  EMR_SETBKCOLOR = 25,
  EMR_OFFSETCLIPRGN = 26,
  EMR_MOVETOEX = 27,
  EMR_SETMETARGN = 28,
  EMR_EXCLUDECLIPRECT = 29,
  EMR_INTERSECTCLIPRECT = 30,
  EMR_SCALEVIEWPORTEXTEX = 31,
  EMR_SCALEWINDOWEXTEX = 32,
  EMR_SAVEDC = 33,
  EMR_RESTOREDC = 34,
  EMR_SETWORLDTRANSFORM = 35,
  EMR_MODIFYWORLDTRANSFORM = 36,
  EMR_SELECTOBJECT = 37,
  EMR_CREATEPEN = 38,
  EMR_CREATEBRUSHINDIRECT = 39,
  EMR_DELETEOBJECT = 40,
  EMR_ANGLEARC = 41,
  EMR_ELLIPSE = 42,
  EMR_RECTANGLE = 43,
  EMR_ROUNDRECT = 44,
  EMR_ARC = 45,
  EMR_CHORD = 46,
  EMR_PIE = 47,
  EMR_SELECTPALETTE = 48,
  EMR_CREATEPALETTE = 49,
  EMR_SETPALETTEENTRIES = 50,
  EMR_RESIZEPALETTE = 51,
  EMR_REALIZEPALETTE = 52,
  EMR_EXTFLOODFILL = 53,
  EMR_LINETO = 54,
  EMR_ARCTO = 55,
  EMR_POLYDRAW = 56,
  EMR_SETARCDIRECTION = 57,
  EMR_SETMITERLIMIT = 58,
  EMR_BEGINPATH = 59,
  EMR_ENDPATH = 60,
  EMR_CLOSEFIGURE = 61,
  EMR_FILLPATH = 62,
  EMR_STROKEANDFILLPATH = 63,
  EMR_STROKEPATH = 64,
  EMR_FLATTENPATH = 65,
  EMR_WIDENPATH = 66,
  EMR_SELECTCLIPPATH = 67,
  EMR_ABORTPATH = 68,
  EMR_GDICOMMENT = 70,
  EMR_FILLRGN = 71,
  EMR_FRAMERGN = 72,
  EMR_INVERTRGN = 73,
  EMR_PAINTRGN = 74,
  EMR_EXTSELECTCLIPRGN = 75,
  EMR_BITBLT = 76,
  EMR_STRETCHBLT = 77,
  EMR_MASKBLT = 78,
  EMR_PLGBLT = 79,
  EMR_SETDIBITSTODEVICE = 80,
  EMR_STRETCHDIBITS = 81,
  EMR_EXTCREATEFONTINDIRECTW = 82,
  EMR_EXTTEXTOUTA = 83,
  EMR_EXTTEXTOUTW = 84,
  EMR_POLYBEZIER16 = 85,
  EMR_POLYGON16 = 86,
  EMR_POLYLINE16 = 87,
  EMR_POLYBEZIERTO16 = 88,
  EMR_POLYLINETO16 = 89,
  EMR_POLYPOLYLINE16 = 90,
  EMR_POLYPOLYGON16 = 91,
  EMR_POLYDRAW16 = 92,
  EMR_CREATEMONOBRUSH = 93,
  EMR_CREATEDIBPATTERNBRUSHPT = 94,
  EMR_EXTCREATEPEN = 95,
  EMR_POLYTEXTOUTA = 96,
  EMR_POLYTEXTOUTW = 97,
  EMR_SETICMMODE = 98,
  EMR_SMALLTEXTOUT = 108,
  EMR_ALPHABLEND = 114,
  EMR_SETLAYOUT = 115,
  EMR_TRANSPARENTBLT = 116,
  EMR_GRADIENTFILL = 118,
  EMR_SETTEXTJUSTIFICATION = 120,
};

struct EmfHeader {
  TQXRect bounds;  // device units
  TQXRect frame;   // 0.01 mm
  uint32_t records = 0;
  uint32_t handles = 0;
  TQXSize device;  // pixels
  TQXSize millimeters;
};
// Nothing when the bytes are no enhanced metafile: at least 88 bytes, type 1 and the signature.
std::optional<EmfHeader> ReadEmfHeader(std::span<const uint8_t> file);

// Walks the records of a file. A record whose size is below 8, no multiple of 4, or beyond the end ends the
// walk and leaves Damaged set.
class RecordReader {
 public:
  explicit RecordReader(std::span<const uint8_t> file) : rest_(file) {}
  std::optional<RecordView> Next();
  bool Damaged() const { return damaged_; }

 private:
  std::span<const uint8_t> rest_;
  bool damaged_ = false;
};

// A bitmap inside a record: its description with the colour table, and its bits. Checked against the record
// and against each other; nothing when they do not fit. Rows that are not compressed are all there; the
// colour table may be shorter than the description says.
struct RecordBitmap {
  std::span<const uint8_t> info;
  std::span<const uint8_t> bits;
};
// referenceAt is the offset of four values: header offset, header size, bits offset, bits size.
std::optional<RecordBitmap> BitmapInRecord(const RecordView& record, uint64_t referenceAt);

}  // namespace vexa
