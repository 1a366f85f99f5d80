// Enhanced metafiles: checked views of their records. A view never reads outside its record.
//
// A file is a list of records, little-endian:
//   0 type (u32)  4 size in bytes (u32, a multiple of 4, at least 8)  8 fields of the type ...
// The first record is the header:
//   8 bounds (4 x i32, device units)  24 frame (4 x i32, 0.01 mm)  40 signature " EMF" (0x464D4520)  44
//   version 48 bytes of the file  52 records  56 handles (u16)  60 description length, 64 its offset  68
//   palette entries 72 device size in pixels (2 x i32)  80 device size in millimetres (2 x i32)
#pragma once

#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <string_view>
#include <type_traits>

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

// The bytes of one record, or of any block from outside. Reading outside gives zeros and is remembered in
// Bad.
class RecordView {
 public:
  RecordView() = default;
  explicit RecordView(std::span<const uint8_t> bytes) : bytes_(bytes) {}

  size_t Size() const { return bytes_.size(); }
  std::span<const uint8_t> Bytes() const { return bytes_; }
  uint32_t Type() const { return U32(0); }
  bool Bad() const { return bad_; }

  template <class T>
  T At(uint64_t offset) const {
    static_assert(std::is_trivially_copyable_v<T>);
    T value{};
    if (offset > bytes_.size() || bytes_.size() - offset < sizeof(T))
      bad_ = true;
    else
      std::memcpy(&value, bytes_.data() + offset, sizeof(T));
    return value;
  }
  uint8_t U8(uint64_t offset) const { return At<uint8_t>(offset); }
  uint16_t U16(uint64_t offset) const { return At<uint16_t>(offset); }
  int16_t I16(uint64_t offset) const { return At<int16_t>(offset); }
  uint32_t U32(uint64_t offset) const { return At<uint32_t>(offset); }
  int32_t I32(uint64_t offset) const { return At<int32_t>(offset); }
  float F32(uint64_t offset) const { return At<float>(offset); }
  TQXPoint Point(uint64_t offset) const { return {I32(offset), I32(offset + 4)}; }
  TQXPoint Point16(uint64_t offset) const { return {I16(offset), I16(offset + 2)}; }
  TQXRect Rect(uint64_t offset) const {
    return {I32(offset), I32(offset + 4), I32(offset + 8), I32(offset + 12)};
  }

  // count elements of elementSize bytes from offset lie inside; the product is formed in 64 bits.
  bool Holds(uint64_t offset, uint64_t count, uint64_t elementSize) const {
    return offset <= bytes_.size() && count <= (bytes_.size() - offset) / (elementSize ? elementSize : 1);
  }
  // Empty and Bad when it does not lie inside.
  std::span<const uint8_t> Span(uint64_t offset, uint64_t length) const {
    if (!Holds(offset, length, 1)) {
      bad_ = true;
      return {};
    }
    return bytes_.subspan(offset, length);
  }

 private:
  std::span<const uint8_t> bytes_;
  mutable bool bad_ = false;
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
