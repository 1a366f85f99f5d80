// A metafile as a thing that is kept, handed over and drawn: always enhanced records inside, whatever it came
// as.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "platform/graphics/command_trust.h"
#include "platform/images/bitmap.h"
#include "platform/metafile/records.h"

namespace vexa {

class DeviceContext;

class Metafile {
 public:
  explicit Metafile(std::vector<uint8_t> records) : bytes_(std::move(records)) {}

  // Enhanced and old-style files (with or without the placeable header). Raises an Error when it is neither.
  static std::shared_ptr<Metafile> FromBytes(std::span<const uint8_t> file);
  static std::shared_ptr<Metafile> FromFile(std::u16string_view path);

  std::span<const uint8_t> Bytes() const { return bytes_; }
  EmfHeader Header() const;
  int32_t WidthMM100() const;  // 0.01 mm
  int32_t HeightMM100() const;
  int32_t WidthPixels() const;  // at 96 dots an inch
  int32_t HeightPixels() const;
  bool WasOldStyle() const { return wasOldStyle_; }
  CommandTrust trust = CommandTrust::None;  // set by whoever knows where it came from

 private:
  std::vector<uint8_t> bytes_;
  bool wasOldStyle_ = false;
};

TQXSize PixelSize(const EmfHeader& header);  // at 96 dots an inch

// Old-style records as enhanced ones, for a picture of the given size in 0.01 mm (0: as the file says).
std::vector<uint8_t> ConvertWmfToEmf(std::span<const uint8_t> wmf, int32_t widthMM100, int32_t heightMM100);
// With the placeable header, the first 22 bytes.
std::vector<uint8_t> ConvertEmfToWmf(std::span<const uint8_t> emf);

// Takes over a large picture of a metafile: where it lies, in the logical units that hold there; the number
// of its record; and how to make a PNG or JPEG file of it, which is empty for a damaged one.
using TakeLargePicture = std::function<void(const TQXRect& target, int64_t record,
                                            const std::function<std::vector<uint8_t>()>& pack)>;

// Enhanced records, stretched from their frame to the rectangle. False when they are damaged; what came
// before the damage is drawn. The metafile's own comments reach a recording as far as they are trusted.
// Large pictures are drawn as well, unless someone takes them over.
bool PlayOn(DeviceContext& context, std::span<const uint8_t> emf, const TQXRect& target,
            CommandTrust trust = CommandTrust::None, const TakeLargePicture& take = {});
// Draws stretched into a rectangle of a bitmap. False when the records end early; what came before is drawn.
bool PlayIntoBitmap(std::span<const uint8_t> emf, TBitmap& bitmap, const TQXRect& target);

}  // namespace vexa
