// Texts, pictures, fills and comments as records. Data follow the fixed fields; their places count from the
// start of the record.
//   text:     8 bounds (16)  24 mode  28 scales (2 x f32)  36 x  40 y  44 characters  48 text at  52 options
//             56 rectangle (16)  72 advances at  76 text, advances
//   bitmap:   8 bounds (16)  24 x  28 y  32 part: x  36 y  40 width  44 height  48 bitmap (see PutBitmap)
//             64 colour use  68 operation  72 width  76 height  80 bitmap
//   transfer: 8 bounds (16)  24 x  28 y  32 width  36 height  40 operation  44 part: x  48 y
//             52 its transform (24)
//             76 back colour  80 colour use  84 bitmap  100 part: width  104 height  108 bitmap
//   gradient: 8 bounds (16)  24 vertices  28 shapes  32 mode  36 vertices (x, y, 4 x u16)  shapes
#include <algorithm>

#include "platform/graphics/bitmap_part.h"
#include "platform/graphics/raster_operations.h"
#include "platform/graphics/recording_context.h"
#include "platform/graphics/text_layout.h"
#include "platform/images/dib.h"
#include "platform/runtime/little_endian.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// Rows from the bottom, with colours that are darkened by their alpha.
std::vector<uint8_t> RowsWithAlpha(const TBitmap& bitmap) {
  std::vector<uint8_t> rows;
  rows.reserve(size_t(bitmap.Width()) * bitmap.Height() * 4);
  for (int32_t y = bitmap.Height(); y-- > 0;) {
    const uint8_t* pixel = bitmap.Row(y);
    for (int32_t x = 0; x < bitmap.Width(); ++x, pixel += 4) {
      for (int i = 0; i < 3; ++i) rows.push_back(static_cast<uint8_t>((pixel[i] * pixel[3] + 127) / 255));
      rows.push_back(pixel[3]);
    }
  }
  return rows;
}

}  // namespace

void RecordingContext::ExtTextOut(int32_t x, int32_t y, uint32_t options, const TQXRect* box,
                                  std::u16string_view text, std::span<const int32_t> advances) {
  // Readers must not have to guess how wide a text is.
  std::vector<int32_t> own;
  if (advances.size() < text.size()) {
    own = TextWidths(*this, options, text);
    advances = own;
  }
  if (!box) options &= ~(kTextOpaque | kTextClipped);
  if (text.empty() && !(options & kTextOpaque)) return;

  NeedText();
  recorder_.Open(EMR_EXTTEXTOUTW);
  recorder_.Put(recorder_.Bounds());
  recorder_.Put(uint32_t{2});  // all transforms hold for the text as well
  recorder_.Put(1.0f);
  recorder_.Put(1.0f);
  recorder_.Put(TQXPoint{x, y});
  recorder_.Put(static_cast<uint32_t>(text.size()));
  recorder_.Put(uint32_t{76});
  recorder_.Put(options);
  recorder_.Put(box ? *box : TQXRect{0, 0, -1, -1});
  recorder_.Put(uint32_t{0});
  recorder_.PutBytes(text.data(), text.size() * 2);
  recorder_.Pad();
  recorder_.Patch(72, recorder_.Offset());
  recorder_.PutBytes(advances.data(), text.size() * 4);
  recorder_.Close();

  if (state_.textAlign & kUpdatePosition) {
    int64_t width = 0;
    for (size_t i = 0; i < text.size(); ++i) width += advances[i];
    MoveAlongText(Round(static_cast<double>(width)));
    written_.position = state_.position;
  }
}

// Writes a bitmap behind what the open record has, and its place into four fields: description at, size, rows
// at, size.
void RecordingContext::PutBitmap(const TBitmap& bitmap, uint32_t referenceAt) {
  PixelFormat format = PixelFormat::Bit24;
  if (bitmap.HasAlpha())
    format = PixelFormat::Bit32;
  else if (bitmap.Format() == PixelFormat::Bit1)
    format = PixelFormat::Bit1;
  BitmapInfoHeader header;
  header.biWidth = bitmap.Width();
  header.biHeight = bitmap.Height();
  header.biBitCount = static_cast<uint16_t>(format);

  std::array<Colour, 2> colours{};
  const std::vector<uint8_t> rows =
      bitmap.HasAlpha() ? RowsWithAlpha(bitmap) : bitmap.RowsBottomUp(format, &colours);
  header.biSizeImage = static_cast<uint32_t>(rows.size());
  std::string info;
  AppendLittleEndian(info, header);
  if (format == PixelFormat::Bit1)
    for (Colour colour : colours)
      AppendLittleEndian(info, Rgb(BlueOf(colour), GreenOf(colour), RedOf(colour)));
  PutDib(ByteSpan(info), rows, referenceAt);
}

void RecordingContext::PutDib(std::span<const uint8_t> info, std::span<const uint8_t> bits,
                              uint32_t referenceAt) {
  recorder_.Pad();
  const uint32_t infoAt = recorder_.Offset();
  recorder_.PutBytes(info.data(), info.size());
  recorder_.Pad();
  const uint32_t bitsAt = recorder_.Offset();
  recorder_.PutBytes(bits.data(), bits.size());

  recorder_.Patch(referenceAt, infoAt);
  recorder_.Patch(referenceAt + 4, static_cast<uint32_t>(info.size()));
  recorder_.Patch(referenceAt + 8, bitsAt);
  recorder_.Patch(referenceAt + 12, static_cast<uint32_t>(bits.size()));
}

void RecordingContext::PutTransfer(uint32_t type, const TQXRect& target, const TBitmap* bitmap,
                                   uint32_t operation) {
  NeedWorld();
  if (bitmap) Set(EMR_SETSTRETCHBLTMODE, written_.stretchMode, State().stretchMode);
  recorder_.Open(type);
  recorder_.Put(DeviceBox(target));
  for (int32_t field : {target.left, target.top, target.Width(), target.Height()}) recorder_.Put(field);
  recorder_.Put(operation);
  recorder_.Put(TQXPoint{});
  recorder_.Put(TQXXFORM{});
  recorder_.Put(Colour{0xFFFFFF});
  recorder_.PutZeros(20);  // colours are red, green and blue
  if (type != EMR_BITBLT) recorder_.Put(bitmap ? TQXSize{bitmap->Width(), bitmap->Height()} : TQXSize{});
  if (bitmap) PutBitmap(*bitmap, 84);
  recorder_.Close();
}

void RecordingContext::PatternFill(const TQXRect& rect, uint32_t operation) {
  if (operation == kRasterBrush && State().brush.style == BrushStyle::Clear) return;
  NeedBrush();
  PutTransfer(EMR_BITBLT, rect, nullptr, operation);
}

void RecordingContext::TransferBitmap(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                                      uint32_t operation) {
  if (part != bitmap.Bounds()) {
    TBitmap cut = CutOut(bitmap, part);
    if (!cut.Empty()) TransferBitmap(target, cut, cut.Bounds(), operation);
    return;
  }
  if (bitmap.HasAlpha()) {  // these operations know none
    TBitmap solid = bitmap;
    solid.SetHasAlpha(false);
    return TransferBitmap(target, solid, part, operation);
  }
  OpenStretched(target, {0, 0}, {bitmap.Width(), bitmap.Height()}, operation);
  PutBitmap(bitmap, 48);
  recorder_.Close();
}

void RecordingContext::TransferDib(const TQXRect& target, std::span<const uint8_t> info,
                                   std::span<const uint8_t> bits, const TQXRect& part, uint32_t operation) {
  const std::optional<DibInfo> dib = ReadDibInfo(info);
  if (!dib) return;
  // Counted from the row that is stored first.
  const int32_t top = dib->topDown ? part.top : static_cast<int32_t>(dib->height) - part.bottom;
  OpenStretched(target, {part.left, top}, {part.Width(), part.Height()}, operation);
  PutDib(info, bits, 48);
  recorder_.Close();
}

// Up to the place of the bitmap.
void RecordingContext::OpenStretched(const TQXRect& target, TQXPoint from, TQXSize size, uint32_t operation) {
  NeedWorld();
  if (UsesPattern(TableOf(operation))) NeedBrush();
  Set(EMR_SETSTRETCHBLTMODE, written_.stretchMode, State().stretchMode);
  recorder_.Open(EMR_STRETCHDIBITS);
  recorder_.Put(DeviceBox(target));
  recorder_.Put(TQXPoint{target.left, target.top});
  recorder_.Put(from);
  recorder_.Put(size);
  recorder_.PutZeros(20);
  recorder_.Put(operation);
  recorder_.Put(TQXSize{target.Width(), target.Height()});
}

void RecordingContext::AlphaBlend(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                                  uint8_t alpha) {
  TBitmap cut = part == bitmap.Bounds() ? TBitmap() : CutOut(bitmap, part);
  const TBitmap& source = part == bitmap.Bounds() ? bitmap : cut;
  if (source.Empty()) return;
  constexpr uint32_t kPixelAlpha = 1 << 24;
  PutTransfer(EMR_ALPHABLEND, target, &source, uint32_t{alpha} << 16 | (source.HasAlpha() ? kPixelAlpha : 0));
}

void RecordingContext::TransparentTransfer(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                                           Colour transparent) {
  TBitmap cut = part == bitmap.Bounds() ? TBitmap() : CutOut(bitmap, part);
  const TBitmap& source = part == bitmap.Bounds() ? bitmap : cut;
  if (!source.Empty()) PutTransfer(EMR_TRANSPARENTBLT, target, &source, transparent & 0xFFFFFF);
}

void RecordingContext::GradientFill(std::span<const GradientVertex> vertices,
                                    std::span<const uint32_t> indexes, GradientMode mode) {
  NeedWorld();
  size_t corners = mode == GradientMode::Triangles ? 3 : 2;
  // A record a shape, with its own corners only: not every reader looks at more than those.
  for (; indexes.size() >= corners; indexes = indexes.subspan(corners)) {
    std::span<const uint32_t> shape = indexes.first(corners);
    if (std::any_of(shape.begin(), shape.end(), [&](uint32_t i) { return i >= vertices.size(); })) continue;
    TQXRect box{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (uint32_t i : shape) {
      TQXPoint p = vertices[i].point;
      box = {std::min(box.left, p.x), std::min(box.top, p.y), std::max(box.right, p.x),
             std::max(box.bottom, p.y)};
    }
    recorder_.Open(EMR_GRADIENTFILL);
    recorder_.Put(DeviceBox(box));
    recorder_.Put(static_cast<uint32_t>(corners));
    recorder_.Put(uint32_t{1});
    recorder_.Put(mode);
    for (uint32_t i : shape) {
      const GradientVertex& vertex = vertices[i];
      recorder_.Put(vertex.point);
      for (uint8_t value :
           {RedOf(vertex.colour), GreenOf(vertex.colour), BlueOf(vertex.colour), vertex.alpha})
        recorder_.Put(static_cast<uint16_t>(value << 8));
    }
    for (uint32_t i = 0; i < corners; ++i) recorder_.Put(i);
    recorder_.Close();
  }
}

void RecordingContext::SetPixel(int32_t x, int32_t y, Colour colour) {
  NeedWorld();
  recorder_.Add(EMR_SETPIXELV, {x, y, static_cast<int32_t>(colour & 0xFFFFFF)});
}

void RecordingContext::Comment(std::span<const uint8_t> bytes) {
  // Readers act on comments in place, with the pen, brush, font and position that hold here.
  NeedShape();
  NeedText();
  NeedPosition();
  recorder_.Open(EMR_GDICOMMENT);
  recorder_.Put(static_cast<uint32_t>(bytes.size()));
  recorder_.PutBytes(bytes.data(), bytes.size());
  recorder_.Close();
}

}  // namespace vexa
