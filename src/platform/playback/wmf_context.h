// A device whose drawing becomes old-style records. They know few things: lines, polygons, 8-bit texts,
// opaque pictures and a clip rectangle. Everything else is brought to those.
#pragma once

#include "platform/graphics/device_context.h"
#include "platform/metafile/wmf_writer.h"

namespace vexa {

class WmfContext : public DeviceContext {
 public:
  WmfContext(TQXSize size,
             int32_t unitsPerInch);  // the picture in the units of the file, which are the device's
  std::vector<uint8_t> Finish() { return out_.Finish(); }

  void PatternFill(const TQXRect& rect, uint32_t operation) override;
  void GradientFill(std::span<const GradientVertex> vertices, std::span<const uint32_t> indexes,
                    GradientMode mode) override;
  void SetPixel(int32_t x, int32_t y, Colour colour) override;
  void ExtTextOut(int32_t x, int32_t y, uint32_t options, const TQXRect* box, std::u16string_view text,
                  std::span<const int32_t> advances) override;
  void TransferBitmap(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                      uint32_t operation) override;
  void AlphaBlend(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part, uint8_t alpha) override;
  void TransparentTransfer(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                           Colour transparent) override;

 protected:
  void Paint(const Path& path, bool stroke, bool fill) override;

 private:
  struct Figure {
    std::vector<TQXPoint> points;
    bool closed = false;
  };
  static std::vector<Figure> Figures(const Path& path);
  void WritePolygons(const std::vector<Figure>& figures);
  void WritePolyline(const Figure& figure);
  void FillTurned(const TQXRect& rect, uint32_t operation);
  void FillOutline(const Path& path, Colour colour);

  // Each writes what the next record needs and does not have yet. False when the clip hides everything.
  bool NeedClip();
  void NeedPen(const Pen& pen);
  void NeedBrush(const Brush& brush);
  void NeedFont(const LogFont& font);
  void NeedBackground();
  void Set(WmfFunction function, int64_t& written, int64_t value);
  void SetColour(WmfFunction function, int64_t& written, Colour colour);

  // What the records have set so far.
  template <class Value>
  using Selected = std::optional<std::pair<Value, uint16_t>>;  // with the number of the object
  struct Written {
    Selected<Pen> pen;
    Selected<Brush> brush;
    Selected<LogFont> font;
    int64_t rasterMode = -1, fillMode = -1, backMode = -1, textAlign = -1, backColour = -1, textColour = -1;
  };
  template <class Value, class Write>
  void Select(Selected<Value> Written::*selected, const Value& value, Write write);
  template <class Value>
  void Delete(Selected<Value> Written::*selected);

  void WriteBitmap(const TQXRect& target, const TBitmap& bitmap, uint32_t operation);
  TBitmap Upright(TQXRect& target, const TBitmap& bitmap);
  void Place(TQXRect target, const TBitmap& given, uint32_t operation);

  WmfWriter out_;
  Written written_;
  // A clip can only be taken away with a saved state, which has what was set before it.
  std::optional<Written> outside_;
  TQXRect clip_;
};

}  // namespace vexa
