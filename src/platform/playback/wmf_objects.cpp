/*
 * Turns the parameters of creating records into drawing objects and keeps these in a table where
 * later records find them by number. Add takes the first free place and Delete opens one again, so
 * the numbers are right only when both run in the order of the file. The readers hold no state of
 * their own: palettes and regions keep what came before an entry that does not fit, and the bitmap
 * readers give nothing when the sizes contradict each other.
 */
#include "platform/playback/wmf_objects.h"

#include "platform/images/dib.h"
#include "platform/images/input_checks.h"
#include "platform/text/code_pages.h"

namespace vexa {

// firstFree_ is a lower bound, so the search steps over places filled since. With 0, 1 and 2 taken
// and 1 deleted, the next object gets 1, and the one after it passes 2 and is appended as 3.
void WmfObjectTable::Add(WmfObject object) {
  while (firstFree_ < objects_.size() && objects_[firstFree_].index() != 0) ++firstFree_;
  if (firstFree_ == objects_.size()) objects_.emplace_back();
  objects_[firstFree_] = std::move(object);
}

const WmfObject& WmfObjectTable::At(uint32_t index) const {
  // A number past the end gives this empty object, so callers need only ask for the type they
  // want.
  static const WmfObject& kNone = *new WmfObject;
  return index < objects_.size() ? objects_[index] : kNone;
}

void WmfObjectTable::Delete(uint32_t index) {
  if (index >= objects_.size()) return;
  // The place is emptied, not erased, for erasing would renumber the objects behind it.
  objects_[index] = std::monostate();
  firstFree_ = std::min<size_t>(firstFree_, index);
}

// 0 style (u16)  2 width, and a height that is not used (i16)  6 colour
Pen ReadWmfPen(const RecordView& parameters) {
  const uint16_t style = parameters.U16(0);
  Pen pen;
  // The low four bits pick the style, and 7 to 15 become a solid line. SetCapAndJoin gets the
  // whole value.
  pen.style = (style & 15) <= 6 ? static_cast<PenStyle>(style & 15) : PenStyle::Solid;
  pen.width = std::abs(parameters.I16(2));
  pen.colour = parameters.U32(6) & 0xFFFFFF;
  pen.SetCapAndJoin(style);
  return pen;
}

// 0 style (u16)  2 colour  6 hatch (u16)
Brush ReadWmfBrush(const RecordView& parameters) {
  const uint16_t style = parameters.U16(0), hatch = parameters.U16(6);
  Brush brush;
  brush.colour = parameters.U32(2) & 0xFFFFFF;
  if (style == 1) brush.style = BrushStyle::Clear;
  if (style == 2 && hatch <= 5) {
    brush.style = BrushStyle::Hatched;
    brush.hatch = static_cast<Hatch>(hatch);
  }
  return brush;
}

// 0 height  2 width  4 escapement  6 orientation  8 weight (i16)  10 eight bytes as in LogFont  18 name,
// ended by 0
LogFont ReadWmfFont(const RecordView& parameters) {
  LogFont font;
  font.lfHeight = parameters.I16(0);
  font.lfWidth = parameters.I16(2);
  font.lfEscapement = parameters.I16(4);
  font.lfOrientation = parameters.I16(6);
  font.lfWeight = parameters.I16(8);
  font.lfItalic = parameters.U8(10);
  font.lfUnderline = parameters.U8(11);
  font.lfStrikeOut = parameters.U8(12);
  font.lfCharSet = parameters.U8(13);
  font.lfOutPrecision = parameters.U8(14);
  font.lfClipPrecision = parameters.U8(15);
  font.lfQuality = parameters.U8(16);
  font.lfPitchAndFamily = parameters.U8(17);
  std::string name;
  for (uint64_t at = 18; at < parameters.Size() && name.size() < 32 && parameters.U8(at) != 0; ++at)
    name += static_cast<char>(parameters.U8(at));
  // The character set must be read by now, since it chooses the code page of the name.
  font.SetFaceName(DecodeText(name, CharsetToCodePageNumber(font.lfCharSet)));
  return font;
}

// 0 version (u16)  2 entries (u16)  4 red, green, blue, flags for each
WmfPalette ReadWmfPalette(const RecordView& parameters) {
  auto colours = std::make_shared<std::vector<Colour>>();
  const uint16_t count = parameters.U16(2);
  for (uint32_t i = 0; i < count && parameters.Holds(4, i + 1, 4); ++i)
    colours->push_back(parameters.U32(4 + 4 * i) & 0xFFFFFF);
  return colours;
}

// 0 ten bytes of the system, with the number of bands at 10 (u16) and a box up to 22; for each band
//   0 number of edges (u16)  2 top  4 bottom (i16)  6 the edges: left, right, left, right ... (i16)  their
//   number again
WmfRegion ReadWmfRegion(const RecordView& parameters) {
  WmfRegion region;
  const uint16_t bands = parameters.U16(10);
  uint64_t at = 22;
  for (int band = 0; band < bands; ++band) {
    const uint16_t edges = parameters.U16(at);
    if (!parameters.Holds(at + 6, edges, 2)) break;
    for (int i = 0; i + 1 < edges; i += 2)
      region.push_back({parameters.I16(at + 6 + 2 * i), parameters.I16(at + 2),
                        parameters.I16(at + 8 + 2 * i), parameters.I16(at + 4)});
    // Count, top, bottom and the count again take 8 bytes, and an edge takes 2. A band of 4 edges
    // gives two rectangles and leads from 22 to 38.
    at += 8 + 2 * uint64_t(edges);
  }
  return region;
}

std::optional<TBitmap> ReadWmfBitmap(std::span<const uint8_t> bytes, size_t rowsAt) {
  const RecordView view(bytes);
  const int32_t width = view.I16(2), height = view.I16(4), stride = view.I16(6);
  const int bits = view.U8(8) * view.U8(9);
  if (view.Bad() || width <= 0 || height <= 0 || bytes.size() <= rowsAt) return std::nullopt;
  if (bits != 1 && bits != 4 && bits != 8 && bits != 24 && bits != 32) return std::nullopt;
  // Bits are rounded up to bytes: 10 pixels of 1 bit need 2. A stride may be larger, but with a
  // smaller one rows would overlap.
  const int64_t rowBytes = (int64_t(width) * bits + 7) / 8;
  if (stride < rowBytes || !IsSizeSound(width, height, bits, bytes.size(), 64)) return std::nullopt;
  TBitmap bitmap(width, height, static_cast<PixelFormat>(bits));
  for (int32_t y = 0; y < height && view.Holds(rowsAt + uint64_t(y) * stride, rowBytes, 1); ++y)
    std::memcpy(bitmap.Row(y), bytes.data() + rowsAt + size_t(y) * stride, rowBytes);
  return bitmap;
}

std::optional<TBitmap> ReadPackedDib(std::span<const uint8_t> bytes, bool paletteNumbers,
                                     const std::vector<Colour>* palette) {
  const auto dib = ReadDibInfo(bytes);
  if (!dib) return std::nullopt;
  const uint64_t bitsAt = PackedDibBitsAt(*dib, paletteNumbers);
  if (bitsAt >= bytes.size()) return std::nullopt;
  auto bitmap = TBitmap::FromDib(bytes.first(bitsAt), bytes.subspan(bitsAt));
  if (bitmap && paletteNumbers && palette) {
    const RecordView view(bytes);
    auto& colours = bitmap->Palette();
    // The table holds 16-bit numbers here instead of colours, so the entries are looked up in the
    // palette. A number past its end gives black.
    for (size_t i = 0; i < colours.size() && i < dib->colours; ++i) {
      const uint16_t number = view.U16(dib->tableAt + 2 * i);
      colours[i] = number < palette->size() ? (*palette)[number] : 0;
    }
  }
  return bitmap;
}

}  // namespace vexa
