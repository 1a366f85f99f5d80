// Texts and pictures of old-style metafiles.
#include "platform/graphics/recording_context.h"
#include "platform/images/dib.h"
#include "platform/images/input_checks.h"
#include "platform/playback/wmf_player.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

// Bytes of the character that begins with this one.
size_t CharacterSize(uint8_t first, int codePage) {
  switch (codePage) {
    case 932: return (first >= 0x81 && first <= 0x9F) || (first >= 0xE0 && first <= 0xFC) ? 2 : 1;
    case 936:
    case 949:
    case 950: return first >= 0x81 && first <= 0xFE ? 2 : 1;
    default: return 1;
  }
}

struct Text {
  std::u16string units;
  std::vector<int32_t> advances;  // one a unit; empty when the record has none
};

// The codes of symbol fonts are no letters of a code page.
constexpr int kSymbolCodes = -1;

std::u16string Decode(std::string_view bytes, int codePage) {
  if (codePage != kSymbolCodes) return DecodeText(bytes, codePage);
  std::u16string codes;
  for (const char byte : bytes) codes += static_cast<uint8_t>(byte);
  return codes;
}

// Advances stand for bytes; a character of two bytes takes both.
Text ReadText(std::string_view bytes, const RecordView& advances, int codePage) {
  Text text;
  const bool hasAdvances = !bytes.empty() && advances.Holds(0, bytes.size(), 2);
  for (size_t at = 0; at < bytes.size();) {
    const size_t size = std::min(CharacterSize(static_cast<uint8_t>(bytes[at]), codePage), bytes.size() - at);
    text.units += Decode(bytes.substr(at, size), codePage);
    if (hasAdvances) {
      int32_t advance = 0;
      for (size_t i = 0; i < size; ++i) advance += advances.I16(2 * (at + i));
      if (text.units.size() > text.advances.size()) text.advances.push_back(advance);
      text.advances.resize(text.units.size());
    }
    at += size;
  }
  return text;
}

// Rows of packed bitmaps are counted from the bottom when the record stretches one directly.
TQXRect PartOf(TQXSize whole, TQXRect part, bool fromBottom) {
  if (fromBottom) part = {part.left, whole.cy - part.bottom, part.right, whole.cy - part.top};
  // Programs give sizes in other units than pixels here; then the whole picture is meant.
  if (part.left < 0 || part.top < 0 || part.right > whole.cx || part.bottom > whole.cy ||
      part.left >= part.right || part.top >= part.bottom)
    return {0, 0, whole.cx, whole.cy};
  return part;
}

}  // namespace

bool WmfPlayer::PlayText(uint16_t function, const RecordView& p) {
  if (function == META_TEXTOUT) {
    // length (u16), text padded to words, y, x
    const uint64_t length = p.U16(0), behind = 2 + (length + 1) / 2 * 2;
    if (p.Holds(behind, 4, 1))
      DrawText({p.I16(behind + 2), p.I16(behind)}, 0, nullptr, p.Span(2, length), {});
    return true;
  }
  if (function != META_EXTTEXTOUT) return false;
  // y, x, length, options (u16), a box when they speak of one, text padded to words, advances (i16) if any
  constexpr uint32_t kWithBox = kTextOpaque | kTextClipped;
  const uint64_t length = p.U16(4);
  const uint32_t options = p.U16(6) & (kWithBox | kTextRightToLeft);
  const TQXRect box{p.I16(8), p.I16(10), p.I16(12), p.I16(14)};
  const uint64_t textAt = options & kWithBox ? 16 : 8, behind = textAt + (length + 1) / 2 * 2;
  if (!p.Holds(textAt, length, 1)) return true;
  DrawText({p.I16(2), p.I16(0)}, options, options & kWithBox ? &box : nullptr, p.Span(textAt, length),
           p.Bytes().subspan(std::min<uint64_t>(behind, p.Size())));
  return true;
}

void WmfPlayer::DrawText(TQXPoint at, uint32_t options, const TQXRect* box, std::span<const uint8_t> bytes,
                         std::span<const uint8_t> advances) {
  const int codePage = context_.SelectedFont().IsSymbol()
                           ? kSymbolCodes
                           : CharsetToCodePageNumber(context_.State().font.lfCharSet);
  Text text =
      ReadText({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, RecordView(advances), codePage);
  if (text.advances.empty() && charExtra_ != 0) {
    text.advances.resize(text.units.size());
    context_.TextAdvances(text.units, text.advances.data());
    for (int32_t& advance : text.advances) advance += charExtra_;
  }
  context_.ExtTextOut(at.x, at.y, options, box, text.units, text.advances);
}

std::optional<TBitmap> WmfPlayer::ReadBitmap(BitmapKind kind, std::span<const uint8_t> bytes, size_t rowsAt) {
  return kind == BitmapKind::Device
             ? ReadWmfBitmap(bytes, rowsAt)
             : ReadPackedDib(bytes, kind == BitmapKind::PackedWithNumbers, context_.State().palette.get());
}

WmfObject WmfPlayer::ReadPatternBrush(uint16_t function, const RecordView& p) {
  // A packed bitmap has its style and the use of its colours (u16) in front.
  constexpr uint16_t kDevicePattern = 3;
  const bool packed = function == META_DIBCREATEPATTERNBRUSH;
  const bool fromDevice = !packed || p.U16(0) == kDevicePattern;
  auto bitmap =
      !packed ? ReadBitmap(BitmapKind::Device, p.Bytes(), 32)
              : ReadBitmap(p.U16(2) == 1 && !fromDevice ? BitmapKind::PackedWithNumbers : BitmapKind::Packed,
                           p.Bytes().subspan(std::min<size_t>(p.Size(), 4)));
  if (!bitmap) return WmfUnusable();
  Brush brush;
  brush.style = BrushStyle::Pattern;
  brush.takesTextColours = fromDevice && bitmap->Format() == PixelFormat::Bit1;
  brush.pattern = std::make_shared<const TBitmap>(*std::move(bitmap));
  return brush;
}

bool WmfPlayer::PlayBitmap(uint16_t function, const RecordView& p) {
  const auto from = [&](size_t at) { return p.Bytes().subspan(std::min(at, p.Size())); };
  // Height, width, y and x of a rectangle from this place on.
  const auto area = [&](uint64_t at) {
    const int32_t left = p.I16(at + 6), top = p.I16(at + 4);
    return TQXRect{left, top, left + p.I16(at + 2), top + p.I16(at)};
  };
  const auto kind = [&](uint16_t usage) {
    return usage == 1 ? BitmapKind::PackedWithNumbers : BitmapKind::Packed;
  };
  const uint32_t operation = p.U32(0);
  // A transfer without a picture has one spare word more, and ends there.
  const size_t bareSize = 2 * size_t(function >> 8);
  switch (function) {
    case META_PATBLT: context_.PatternFill(area(4), operation); return true;
    case META_BITBLT:
    case META_DIBBITBLT: {
      if (p.Size() == bareSize) {
        context_.PatternFill(area(10), operation);
        return true;
      }
      const TQXRect target = area(8);
      const int32_t x = p.I16(6), y = p.I16(4);
      Transfer(target, function == META_BITBLT ? BitmapKind::Device : BitmapKind::Packed, from(16),
               {x, y, x + target.Width(), y + target.Height()}, false, operation);
      return true;
    }
    case META_STRETCHBLT:
    case META_DIBSTRETCHBLT:
      if (p.Size() == bareSize)
        context_.PatternFill(area(14), operation);
      else
        Transfer(area(12), function == META_STRETCHBLT ? BitmapKind::Device : BitmapKind::Packed, from(20),
                 area(4), false, operation);
      return true;
    case META_STRETCHDIB: Transfer(area(14), kind(p.U16(4)), from(22), area(6), true, operation); return true;
    case META_SETDIBTODEV: {
      // A pixel of the picture is one of the device, whatever the mapping.
      const TQXRect given = area(10);
      const TQXPoint corner = context_.LogicalToDevice({given.left, given.top});
      const TQXPoint end = context_.DeviceToLogical({corner.x + given.Width(), corner.y + given.Height()});
      const int32_t x = p.I16(8), y = p.I16(6);
      Transfer({given.left, given.top, end.x, end.y}, kind(p.U16(0)), from(18),
               {x, y, x + given.Width(), y + given.Height()}, true, kRasterCopy);
      return true;
    }
    default: return false;
  }
}

// A recording takes bitmaps as they are. Decoded, a run-length one could be hundreds of times as large.
bool WmfPlayer::TransferPacked(const TQXRect& target, std::span<const uint8_t> bytes, TQXRect part,
                               bool fromBottom, uint32_t operation) {
  auto* recording = dynamic_cast<RecordingContext*>(&context_);
  const auto dib = recording ? ReadDibInfo(bytes) : std::nullopt;
  // These transfers know no alpha, which such a bitmap would keep.
  if (!dib || dib->masks[3] != 0 || dib->compression == kDibIsPng) return false;
  const uint64_t bitsAt = PackedDibBitsAt(*dib);
  if (bitsAt >= bytes.size()) return false;
  const auto info = bytes.first(bitsAt), bits = bytes.subspan(bitsAt);
  constexpr uint32_t kMostPixelsPerByte = 128;  // of run-length codes
  if (!IsSizeSound(dib->width, dib->height, dib->bitCount, bits.size(), kMostPixelsPerByte) ||
      !DibFits(info, bits))
    return false;
  const TQXSize size{static_cast<int32_t>(dib->width), static_cast<int32_t>(dib->height)};
  recording->TransferDib(target, info, bits, PartOf(size, part, fromBottom), operation);
  return true;
}

void WmfPlayer::Transfer(const TQXRect& target, BitmapKind kind, std::span<const uint8_t> bytes, TQXRect part,
                         bool fromBottom, uint32_t operation) {
  if (kind == BitmapKind::Packed && TransferPacked(target, bytes, part, fromBottom, operation)) return;
  if (const auto bitmap = ReadBitmap(kind, bytes))
    context_.TransferBitmap(target, *bitmap, PartOf({bitmap->Width(), bitmap->Height()}, part, fromBottom),
                            operation);
}

}  // namespace vexa
