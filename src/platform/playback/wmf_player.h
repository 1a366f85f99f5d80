// Plays old-style records on a device context.
#pragma once

#include "platform/playback/wmf_mapping.h"
#include "platform/playback/wmf_objects.h"

namespace vexa {

class WmfPlayer {
 public:
  // The mapping says where the file's coordinates lie on the context.
  WmfPlayer(DeviceContext& context, WmfMapping mapping) : context_(context), mapping_(std::move(mapping)) {}
  // Up to the end record or the first damaged one.
  void Play(std::span<const uint8_t> records);

 private:
  void PlayRecord(const RecordView& record);
  // Each answers false for functions of other groups.
  bool PlayState(uint16_t function, const RecordView& parameters);
  bool PlayObject(uint16_t function, const RecordView& parameters);
  bool PlayShape(uint16_t function, const RecordView& parameters);
  bool PlayRegion(uint16_t function, const RecordView& parameters);
  bool PlayText(uint16_t function, const RecordView& parameters);
  bool PlayBitmap(uint16_t function, const RecordView& parameters);

  void Restore(int32_t level);
  void Select(uint32_t index);
  void SelectClip(std::span<const TQXRect> region);
  void DrawPolyPolygon(const RecordView& parameters);
  void DrawText(TQXPoint at, uint32_t options, const TQXRect* box, std::span<const uint8_t> text,
                std::span<const uint8_t> advances);

  enum class BitmapKind { Device, Packed, PackedWithNumbers };  // the numbers are those of palette colours
  std::optional<TBitmap> ReadBitmap(BitmapKind kind, std::span<const uint8_t> bytes, size_t rowsAt = 10);
  WmfObject ReadPatternBrush(uint16_t function, const RecordView& parameters);
  bool TransferPacked(const TQXRect& target, std::span<const uint8_t> bytes, TQXRect part, bool fromBottom,
                      uint32_t operation);
  void Transfer(const TQXRect& target, BitmapKind kind, std::span<const uint8_t> bytes, TQXRect part,
                bool fromBottom, uint32_t operation);

  DeviceContext& context_;
  WmfMapping mapping_;
  struct Saved {
    WmfMapping::State mapping;
    int32_t charExtra;
  };
  std::vector<Saved> saved_;
  WmfObjectTable objects_;
  int32_t charExtra_ = 0;
};

}  // namespace vexa
