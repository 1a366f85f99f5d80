// One play of enhanced records: the objects they make, and what each record does to the device context.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <variant>
#include <vector>

#include "platform/graphics/command_trust.h"
#include "platform/graphics/device_context.h"
#include "platform/images/dib.h"
#include "platform/images/picture_rows.h"
#include "platform/metafile/records.h"
#include "platform/playback/metafile.h"

namespace vexa {

class RecordPlayer {
 public:
  RecordPlayer(DeviceContext& target, CommandTrust trust, const TakeLargePicture& take)
      : dc_(target), trust_(trust), take_(take) {}
  bool Play(std::span<const uint8_t> emf);

 private:
  using Palette = std::shared_ptr<const std::vector<Colour>>;
  using Object = std::variant<std::monostate, Pen, Brush, LogFont, Palette>;

  // Each answers false for records of other groups. A record shorter than its fields reads as zeros there,
  // and is drawn only when that makes sense.
  bool PlayState(const RecordView& record);
  bool PlayMapping(const RecordView& record);
  bool PlayObject(const RecordView& record);
  bool PlayShape(const RecordView& record);
  bool PlayPath(const RecordView& record);
  bool PlayRegion(const RecordView& record);
  bool PlayText(const RecordView& record);
  bool PlayBitmap(const RecordView& record);

  void Keep(uint32_t index, Object object);
  void Select(uint32_t index);
  void CreateExtendedPen(const RecordView& record);
  void CreatePatternBrush(const RecordView& record, bool takesTextColours);
  void ChangePalette(const RecordView& record);

  // Points of 32 or 16 bits; fewer than asked for when the record ends early. They stay until the next call.
  std::span<const TQXPoint> Points(const RecordView& record, uint64_t at, uint64_t count, bool asShort);
  void PlayParts(const RecordView& record, bool asShort, bool closed);
  void FillPath();

  // What a text record says of one text, from that place on; the offsets count from the start of the record.
  void PlayTextAt(const RecordView& record, uint64_t at, bool wide);
  void PlaySmallText(const RecordView& record);
  void DrawText(TQXPoint at, uint32_t options, const TQXRect& box, std::u16string_view text,
                std::span<const int32_t> advances);
  // 8-bit texts in the character set of the font. The advances of characters of two bytes are added up.
  std::u16string Decode(std::span<const uint8_t> bytes, std::vector<int32_t>& advances) const;

  void TakePalette(std::vector<Colour>& colours, const RecordBitmap& bitmap, const DibInfo& info,
                   uint32_t colourUse) const;
  // Whether a large picture was taken over (large_pictures.cpp). What is shown of it depends on its size.
  using PartOf = std::function<TQXRect(int64_t width, int64_t height)>;
  static constexpr uint32_t kOpaque = 255 << 16;  // as a way to blend
  bool HandOver(const RecordView& record, uint64_t referenceAt, uint32_t colourUse, const TQXRect& target,
                const PartOf& partOf, uint32_t blend);
  std::unique_ptr<PictureRows> OpenPart(const RecordBitmap& bitmap, const DibInfo& dib, uint32_t colourUse,
                                        const PartOf& partOf, uint32_t blend) const;
  // With the part of it that is shown, and the side of the square that each of its pixels stands for. Colours
  // that are darkened by their alpha become plain ones.
  std::optional<TBitmap> BitmapToCombine(const RecordView& record, uint64_t referenceAt, uint32_t colourUse,
                                         const PartOf& partOf, TQXRect& part, bool darkened = false,
                                         int32_t* side = nullptr);
  std::optional<TBitmap> Bitmap(const RecordView& record, uint64_t referenceAt, uint32_t colourUse);
  void PlayTransfer(const RecordView& record);
  void PlayStretched(const RecordView& record);
  void PlayUnstretched(const RecordView& record);
  void PlayMasked(const RecordView& record);
  void PlayParallelogram(const RecordView& record);
  void PlayGradient(const RecordView& record);
  std::vector<TQXRect> RegionRects(const RecordView& record, uint64_t at) const;

  DeviceContext& dc_;
  CommandTrust trust_;
  const TakeLargePicture& take_;
  int64_t number_ = 0;    // of the record in play
  bool widened_ = false;  // the path is that of a line's outline
  std::vector<Object> objects_;
  std::vector<TQXPoint> points_;
  int64_t combinedPixels_ = 0;  // with the page so far
};

}  // namespace vexa
