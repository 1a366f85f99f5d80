// Texts, pictures and gradients of enhanced records.
//   one text: 0 x  4 y  8 characters  12 text at  16 options  20 rectangle (16)  36 advances at
//   transfer: 24 x  28 y  32 width  36 height  40 operation  44 part: x  48 y  80 colour use  84 bitmap
//             100 part: width  104 height, but for the kind that does not stretch
#include <algorithm>
#include <cstring>

#include "platform/fonts/log_font.h"
#include "platform/graphics/saved_state.h"
#include "platform/images/dib.h"
#include "platform/playback/player.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

// Plays the enhanced records that draw text, pictures and gradients, reading fields by their
// offset and passing the result to the drawing context dc_. PlayText and PlayBitmap choose a
// handler by record type and return false for types that are not theirs. Text is brought to UTF-16
// with matching advances before DrawText sends it on. Most picture handlers first offer a plain
// copy or a blend to HandOver, and combine the bitmap themselves when it declines. Decode depends
// on the font and TakePalette on the palette selected in dc_, so records must be played in their
// order.
constexpr uint32_t kAdvancePairs = 0x2000;  // across and down
constexpr uint32_t kSmallNoRect = 0x100, kSmallBytes = 0x200;

// The rectangle at (x, y) with a width and a height from the file.
TQXRect BoxAt(int32_t x, int32_t y, int32_t width, int32_t height) {
  // The sum is taken in 64 bits and held at the ends of the 32-bit range. With x = 2147483000 and
  // a width of 1000 the right edge becomes 2147483647 and does not wrap to a negative number.
  auto sum = [](int64_t a, int64_t b) {
    return static_cast<int32_t>(std::clamp<int64_t>(a + b, INT32_MIN, INT32_MAX));
  };
  // A negative width gives a right edge left of x. Nothing is put in order here, and PlayTransfer
  // relies on seeing such a part as it is.
  return {x, y, sum(x, width), sum(y, height)};
}

}  // namespace

std::u16string RecordPlayer::Decode(std::span<const uint8_t> bytes, std::vector<int32_t>& advances) const {
  int charset = dc_.State().font.lfCharSet;
  // Bytes of a symbol font are places in that font, so 0x41 becomes U+0041 without a code page,
  // and each advance still belongs to one character.
  if (charset == kSymbolCharset) return {bytes.begin(), bytes.end()};
  int page = charset <= kDefaultCharset ? SystemCodePage() : CharsetToCodePageNumber(charset);
  std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  std::u16string result = DecodeText(text, page);
  // With one character for each byte the advances already fit. With fewer advances than bytes, or
  // none, there is nothing to merge and they stay as they came.
  if (result.size() == text.size() || advances.size() < text.size()) return result;

  // Some characters have two bytes, each with an advance.
  result.clear();
  std::vector<int32_t> merged;
  for (size_t i = 0; i < text.size();) {
    size_t length = 1;
    std::u16string one = DecodeText(text.substr(i, 1), page);
    // A pair counts as one character when it decodes to a single UTF-16 unit. In Shift-JIS 0x82
    // 0xA0 does, while 0x41 0x42 gives two units, so only 0x41 is taken and 0x42 gets its own
    // turn.
    if (i + 1 < text.size()) {
      std::u16string both = DecodeText(text.substr(i, 2), page);
      if (both.size() == 1) {
        one = both;
        length = 2;
      }
    }
    // A character of two bytes is as wide as both advances together: 7 and 7 become 14. The second
    // one exists, since fewer advances than bytes have returned above.
    int32_t advance = advances[i] + (length == 2 ? advances[i + 1] : 0);
    // If a character needs several UTF-16 units, the first carries the whole advance and the
    // others 0, so the line keeps its length.
    for (size_t k = 0; k < one.size(); ++k) merged.push_back(k == 0 ? advance : 0);
    result += one;
    i += length;
  }
  // The caller's list is replaced, so that it has one entry for each unit of the returned text and
  // no longer one for each byte.
  advances = std::move(merged);
  return result;
}

void RecordPlayer::DrawText(TQXPoint at, uint32_t options, const TQXRect& box, std::u16string_view text,
                            std::span<const int32_t> advances) {
  // Where units count upward or to the left, so do the corners.
  const TQXRect ordered{std::min(box.left, box.right), std::min(box.top, box.bottom),
                        std::max(box.left, box.right), std::max(box.top, box.bottom)};
  // This value must be compared before the corners are put in order, since ordering would turn it
  // into the box from -1 to 0, which has a size.
  constexpr TQXRect kNoBox{0, 0, -1, -1};
  const bool hasBox = box != kNoBox && ordered.left < ordered.right && ordered.top < ordered.bottom;
  // Only these four options reach the context. Others, such as the flag for pairs of advances,
  // concern the layout of the record and are dealt with by the callers.
  dc_.ExtTextOut(at.x, at.y, options & (kTextOpaque | kTextClipped | kTextGlyphs | kTextRightToLeft),
                 hasBox ? &ordered : nullptr, text, advances);
}

void RecordPlayer::PlayTextAt(const RecordView& record, uint64_t at, bool wide) {
  TQXPoint point = record.Point(at);
  // Both offsets count from the start of the record, not from at, which is 36 for a single text
  // and 40 + 40 * i in a list.
  uint64_t count = record.U32(at + 8), textAt = record.U32(at + 12), advancesAt = record.U32(at + 36);
  uint32_t options = record.U32(at + 16);
  TQXRect box = record.Rect(at + 20);
  // The count comes from the file and may be as large as 32 bits allow, so this check also bounds
  // the memory that is taken below.
  if (!record.Holds(textAt, count, wide ? 2 : 1)) return;

  bool pairs = (options & kAdvancePairs) != 0;
  std::vector<int32_t> advances, drops;
  // An offset of 0 means that no advances are stored. If they do not fit in the record, the text
  // is still drawn, just without them.
  if (advancesAt != 0 && record.Holds(advancesAt, count, pairs ? 8 : 4)) {
    for (uint64_t i = 0; i < count; ++i) {
      // With pairs each character has 8 bytes, the step across first and the step down 4 bytes
      // later. Otherwise there are 4 bytes and drops stays empty.
      advances.push_back(record.I32(advancesAt + i * (pairs ? 8 : 4)));
      if (pairs) drops.push_back(record.I32(advancesAt + i * 8 + 4));
    }
  }
  std::u16string text;
  if (wide) {
    std::span<const uint8_t> bytes = record.Span(textAt, count * 2);
    text.resize(count);
    // The offset of the text may be odd, so the characters are copied and not read in place as
    // 16-bit values.
    std::memcpy(text.data(), bytes.data(), bytes.size());
  } else {
    text = Decode(record.Span(textAt, count), advances);
  }

  // This also holds for an empty list, so text without pairs goes out in one call.
  if (std::all_of(drops.begin(), drops.end(), [](int32_t drop) { return drop == 0; }))
    return DrawText(point, options, box, text, advances);
  // Characters that go up and down stand alone.
  for (size_t i = 0; i < text.size() && i < advances.size(); ++i) {
    DrawText(point, options, box, std::u16string_view(text).substr(i, 1), {&advances[i], 1});
    // After a character at (100, 50) with advance 8 and drop 3 the next one starts at (108, 53).
    // The sum is made in double, where two 32-bit values cannot overflow.
    point = {Round(double(point.x) + advances[i]), Round(double(point.y) + drops[i])};
    // Only the first character may paint the background. Each later one would fill the box again
    // and cover those before it.
    options &= ~kTextOpaque;
  }
}

// 8 x  12 y  16 characters  20 options  24 mode  28 scales (8)  36 rectangle, unless the options say there is
// none
void RecordPlayer::PlaySmallText(const RecordView& record) {
  uint32_t options = record.U32(20);
  // The text follows the rectangle of 16 bytes, or takes its place at 36 if there is none.
  uint64_t count = record.U32(16), textAt = options & kSmallNoRect ? 36 : 52;
  bool bytes = (options & kSmallBytes) != 0;
  if (!record.Holds(textAt, count, bytes ? 1 : 2)) return;
  std::u16string text(count, u'\0');
  // A byte becomes the character of the same number, 0xE9 to U+00E9, without the code page that
  // Decode would use.
  for (uint64_t i = 0; i < count; ++i) text[i] = bytes ? record.U8(textAt + i) : record.U16(textAt + 2 * i);
  DrawText(record.Point(8), options, options & kSmallNoRect ? TQXRect{} : record.Rect(36), text, {});
}

bool RecordPlayer::PlayText(const RecordView& record) {
  switch (record.Type()) {
    case EMR_EXTTEXTOUTA:
    case EMR_EXTTEXTOUTW: PlayTextAt(record, 36, record.Type() == EMR_EXTTEXTOUTW); return true;
    case EMR_POLYTEXTOUTA:
    case EMR_POLYTEXTOUTW:
      // The count stands at 36 and the entries of 40 bytes follow it, so the third one starts at
      // 120. If they do not all fit, none is drawn.
      if (record.Holds(40, record.U32(36), 40))
        for (uint64_t i = 0; i < record.U32(36); ++i)
          PlayTextAt(record, 40 + 40 * i, record.Type() == EMR_POLYTEXTOUTW);
      return true;
    case EMR_SMALLTEXTOUT: PlaySmallText(record); return true;
    default: return false;
  }
}

std::optional<TBitmap> RecordPlayer::Bitmap(const RecordView& record, uint64_t referenceAt,
                                            uint32_t colourUse) {
  std::optional<RecordBitmap> found = BitmapInRecord(record, referenceAt);
  if (!found) return std::nullopt;
  // The header is read here as well, because TakePalette needs to know where the colour table
  // starts.
  std::optional<DibInfo> info = ReadDibInfo(found->info);
  if (!info) return std::nullopt;
  std::optional<TBitmap> bitmap = TBitmap::FromDib(found->info, found->bits);
  if (bitmap) TakePalette(bitmap->Palette(), *found, *info, colourUse);
  return bitmap;
}

void RecordPlayer::TakePalette(std::vector<Colour>& colours, const RecordBitmap& bitmap, const DibInfo& info,
                               uint32_t colourUse) const {
  const Palette& palette = dc_.State().palette;
  // Only colour use 1 stands for places in a palette. In other cases, or with no palette selected,
  // the bitmap keeps the colours of its own table.
  if (colourUse != 1 || !palette) return;
  // The colour table holds places in the selected palette, 16 bits each.
  const RecordView table(bitmap.info);
  for (size_t i = 0; i < colours.size(); ++i) {
    // In a palette of 16 colours place 5 takes the sixth colour, and place 20 lies outside and
    // gives black.
    const uint16_t place = table.U16(info.tableAt + 2 * i);
    colours[i] = place < palette->size() ? (*palette)[place] : 0;
  }
}

void RecordPlayer::PlayTransfer(const RecordView& record) {
  uint32_t operation = record.U32(40), type = record.Type();
  TQXRect target = BoxAt(record.I32(24), record.I32(28), record.I32(32), record.I32(36));
  // With no bitmap bits, the two plain kinds still fill the target with the brush. A blend or a
  // transparent transfer has nothing to draw.
  if (record.U32(96) == 0) {
    if (type == EMR_BITBLT || type == EMR_STRETCHBLT) dc_.PatternFill(target, operation);
    return;
  }
  // The plain kind has no size for its part, so the part is as large as the target.
  bool stretched = type != EMR_BITBLT;
  int32_t width = stretched ? record.I32(100) : record.I32(32),
          height = stretched ? record.I32(104) : record.I32(36);
  const auto partOf = [&](int64_t wholeWidth, int64_t wholeHeight) {
    // A part that starts at 200 in a bitmap 50 wide can only be an old place, so the whole bitmap
    // is taken. An overhang alone leads to this only in the plain kind.
    const TQXRect part = BoxAt(record.I32(44), record.I32(48), width, height);
    // Some writers keep only the part that is drawn, but leave the place that it had.
    const bool isWhole = part.left >= wholeWidth || part.top >= wholeHeight || part.right <= part.left ||
                         part.bottom <= part.top ||
                         (!stretched && (part.right > wholeWidth || part.bottom > wholeHeight));
    return isWhole ? TQXRect{0, 0, int32_t(wholeWidth), int32_t(wholeHeight)} : part;
  };
  const bool blends = type == EMR_ALPHABLEND;
  // For a transparent transfer this field is a colour, which could happen to equal the number for
  // a copy, so that kind is kept out by its type.
  if ((blends || (operation == kRasterCopy && type != EMR_TRANSPARENTBLT)) &&
      HandOver(record, 84, record.U32(80), target, partOf, blends ? operation : kOpaque))
    return;
  TQXRect part;
  // In a blend the field holds the blend function: 0x01800000 asks for the bitmap's own alpha, bit
  // 24, and for an overall strength of 0x80, or 128, from bits 16 to 23.
  const bool perPixel = blends && (operation >> 24 & 1);
  std::optional<TBitmap> bitmap = BitmapToCombine(record, 84, record.U32(80), partOf, part, perPixel);
  if (!bitmap) return;

  if (blends) {
    if (!perPixel) bitmap->SetHasAlpha(false);
    dc_.AlphaBlend(target, *bitmap, part, static_cast<uint8_t>(operation >> 16));
  } else if (type == EMR_TRANSPARENTBLT) {
    dc_.TransparentTransfer(target, *bitmap, part, operation & 0xFFFFFF);
  } else {
    dc_.TransferBitmap(target, *bitmap, part, operation);
  }
}

// 24 x  28 y  32 part: x  36 y  40 width  44 height  48 bitmap  64 colour use  68 operation
// 72 width  76 height
void RecordPlayer::PlayStretched(const RecordView& record) {
  TQXRect target = BoxAt(record.I32(24), record.I32(28), record.I32(72), record.I32(76));
  // Rows are counted from the first one that is stored, which is mostly the lowest.
  const auto partOf = [&](int64_t, int64_t wholeHeight) {
    const TQXRect part = BoxAt(record.I32(32), record.I32(36), record.I32(40), record.I32(44));
    // The height in the bitmap's header is positive when the lowest row is stored first. Otherwise
    // the part already counts from the top.
    if (record.I32(record.U32(48) + uint64_t{8}) <= 0) return part;
    // In a bitmap of 100 rows a part at 10 with height 20 ends at 30 from below, so from above it
    // starts at 70.
    return BoxAt(part.left, Round(double(wholeHeight) - part.bottom), part.Width(), part.Height());
  };
  if (record.U32(68) == kRasterCopy && HandOver(record, 48, record.U32(64), target, partOf, kOpaque)) return;
  TQXRect part;
  std::optional<TBitmap> bitmap = BitmapToCombine(record, 48, record.U32(64), partOf, part);
  if (!bitmap) {
    // Only a record without bits is a fill with the brush. If there are bits that cannot be read,
    // nothing is drawn.
    if (record.U32(60) == 0) dc_.PatternFill(target, record.U32(68));
    return;
  }
  dc_.TransferBitmap(target, *bitmap, part, record.U32(68));
}

// As above up to the colour use; then 68 first row  72 rows that are there. A pixel is one of the device.
void RecordPlayer::PlayUnstretched(const RecordView& record) {
  int32_t height = record.I32(44), width = record.I32(40);
  const auto partOf = [&](int64_t, int64_t wholeHeight) {
    return BoxAt(record.I32(32), Round(double(wholeHeight) - record.I32(36) - height), width, height);
  };
  Matrix page = dc_.PageTransform();
  // The size is in pixels but the context takes logical units, so it is divided by the page scale:
  // 100 pixels at a scale of 0.5 make 200 units.
  const TQXRect target =
      BoxAt(record.I32(24), record.I32(28), Round(width / page.m11), Round(height / page.m22));
  if (HandOver(record, 48, record.U32(64), target, partOf, kOpaque)) return;
  std::optional<TBitmap> bitmap = Bitmap(record, 48, record.U32(64));
  if (bitmap) dc_.TransferBitmap(target, *bitmap, partOf(bitmap->Width(), bitmap->Height()), kRasterCopy);
}

namespace {

// The picture with holes where the mask says so. Pixels beyond the mask stay. Each may stand for a square of
// the mask's.
TBitmap Masked(const TBitmap& bitmap, int32_t side, const TBitmap& mask, TQXPoint maskAt, bool drawnWhere) {
  TBitmap result = bitmap;
  // The loop writes alpha to the fourth byte of each pixel, which needs rows of 32 bits.
  result.SetFormat(PixelFormat::Bit32);
  for (int32_t y = 0; y < result.Height(); ++y) {
    uint8_t* row = result.Row(y);
    for (int32_t x = 0; x < result.Width(); ++x) {
      // One mask pixel decides for the whole square: with side 4 and the mask at 10, pixel 3 looks
      // at 22.
      Colour colour = mask.Pixel(Round(double(x) * side + maskAt.x), Round(double(y) * side + maskAt.y));
      bool set = colour == kNoColour ? drawnWhere : colour != 0;
      row[4 * size_t(x) + 3] = set == drawnWhere ? 255 : 0;
    }
  }
  result.SetHasAlpha(true);
  return result;
}

}  // namespace

// A transfer; 100 mask: x  104 y  108 colour use  112 bitmap. The operation has a second one in its highest
// byte, which holds where the mask is not set.
void RecordPlayer::PlayMasked(const RecordView& record) {
  TQXRect target = BoxAt(record.I32(24), record.I32(28), record.I32(32), record.I32(36));
  // The low 24 bits are the operation where the mask is set.
  uint32_t operation = record.U32(40) & 0xFFFFFF;
  const auto partOf = [&](int64_t wholeWidth, int64_t wholeHeight) {
    const TQXRect given = BoxAt(record.I32(44), record.I32(48), record.I32(32), record.I32(36));
    const bool isWhole = given.right > wholeWidth || given.bottom > wholeHeight;
    return isWhole ? TQXRect{0, 0, int32_t(wholeWidth), int32_t(wholeHeight)} : given;
  };
  TQXRect part;
  int32_t side = 1;
  std::optional<TBitmap> bitmap = BitmapToCombine(record, 84, record.U32(80), partOf, part, false, &side);
  if (!bitmap) return dc_.PatternFill(target, operation);
  std::optional<TBitmap> mask = Bitmap(record, 112, record.U32(108));
  uint32_t outside = record.U32(40) >> 24;
  // The table byte 0xCC copies the source and 0xAA leaves the target alone.
  constexpr uint32_t kCopyTable = kRasterCopy >> 16, kLeaveTable = 0xAA;
  bool copiesInside = operation >> 16 == kCopyTable, copiesOutside = outside == kCopyTable;
  // The mask matters when just one side copies. 0xAACC0020 copies where it is set, and an
  // operation with 0xCC on top and 0xAA below it copies where it is not. 0xCC on both sides is a
  // plain transfer.
  if (!mask || copiesInside == copiesOutside || (copiesOutside && operation >> 16 != kLeaveTable))
    return dc_.TransferBitmap(target, *bitmap, part, operation);
  // Masked counts from the bitmap's own corner, so the start of the part is taken off. With side
  // 1, a part at 30 and a mask at 5 give -25, and pixel 30 meets mask pixel 5.
  TQXPoint maskAt{Round(double(record.I32(100)) - part.left), Round(double(record.I32(104)) - part.top)};
  dc_.AlphaBlend(target, Masked(*bitmap, side, *mask, maskAt, copiesInside), part, 255);
}

// 24 three corners  48 part: x  52 y  56 width  60 height  92 colour use  96 bitmap  112 mask: x  116 y
// 120 colour use  124 bitmap
void RecordPlayer::PlayParallelogram(const RecordView& record) {
  int32_t width = record.I32(56), height = record.I32(60), side = 1;
  // Both sizes are divisors below, so zero must not get through.
  if (width <= 0 || height <= 0) return;
  const auto partOf = [&](int64_t, int64_t) { return BoxAt(record.I32(48), record.I32(52), width, height); };
  TQXRect part;
  std::optional<TBitmap> bitmap = BitmapToCombine(record, 96, record.U32(92), partOf, part, false, &side);
  if (!bitmap) return;
  TQXPoint a = record.Point(24), b = record.Point(32), c = record.Point(40);
  // The matrix takes (0, 0) to a, (width, 0) to b and (0, height) to c. With a = (10, 10), b =
  // (110, 30) and width 50 the first row is 2 and 0.4, and 50 units lead back to b.
  Matrix corners{(double(b.x) - a.x) / width,
                 (double(b.y) - a.y) / width,
                 (double(c.x) - a.x) / height,
                 (double(c.y) - a.y) / height,
                 double(a.x),
                 double(a.y)};
  // The changed transform must hold for this picture only, or later records would be drawn askew.
  const SavedState saved(dc_);
  dc_.ModifyWorldTransform(corners.ToXForm(), kBeforeWhatIsSet);
  std::optional<TBitmap> mask = Bitmap(record, 124, record.U32(120));
  if (mask) {
    TQXPoint maskAt{Round(double(record.I32(112)) - part.left), Round(double(record.I32(116)) - part.top)};
    dc_.AlphaBlend({0, 0, width, height}, Masked(*bitmap, side, *mask, maskAt, true), part, 255);
  } else {
    dc_.TransferBitmap({0, 0, width, height}, *bitmap, part, kRasterCopy);
  }
}

// 24 vertices  28 shapes  32 mode  36 vertices: x, y, red, green, blue, alpha (u16)  then the corners of each
// shape
void RecordPlayer::PlayGradient(const RecordView& record) {
  uint64_t vertexCount = record.U32(24), shapes = record.U32(28);
  // Modes above 2 are treated as 2, the triangles.
  auto mode = static_cast<GradientMode>(std::min(record.U32(32), 2u));
  // A triangle names three vertices, a rectangle two opposite ones. With 4 vertices the indexes
  // start at 36 + 64 = 100.
  uint64_t corners = mode == GradientMode::Triangles ? 3 : 2, indexesAt = 36 + vertexCount * 16;
  if (!record.Holds(36, vertexCount, 16) || !record.Holds(indexesAt, shapes, corners * 4)) return;
  std::vector<GradientVertex> vertices(vertexCount);
  for (uint64_t i = 0; i < vertexCount; ++i) {
    uint64_t at = 36 + 16 * i;
    // Colours have 16 bits for each part and the high byte is kept: 0x8000 becomes 128.
    auto part = [&](int k) { return static_cast<uint8_t>(record.U16(at + 8 + 2 * k) >> 8); };
    vertices[i] = {record.Point(at), Rgb(part(0), part(1), part(2)), part(3)};
  }
  std::vector<uint32_t> indexes(shapes * corners);
  for (uint64_t i = 0; i < indexes.size(); ++i) indexes[i] = record.U32(indexesAt + 4 * i);
  dc_.GradientFill(vertices, indexes, mode);
}

// True means that the type belongs here, even if the handler found nothing it could draw.
bool RecordPlayer::PlayBitmap(const RecordView& record) {
  switch (record.Type()) {
    case EMR_BITBLT:
    case EMR_STRETCHBLT:
    case EMR_ALPHABLEND:
    case EMR_TRANSPARENTBLT: PlayTransfer(record); return true;
    case EMR_STRETCHDIBITS: PlayStretched(record); return true;
    case EMR_SETDIBITSTODEVICE: PlayUnstretched(record); return true;
    case EMR_MASKBLT: PlayMasked(record); return true;
    case EMR_PLGBLT: PlayParallelogram(record); return true;
    case EMR_GRADIENTFILL: PlayGradient(record); return true;
    default: return false;
  }
}

}  // namespace vexa
