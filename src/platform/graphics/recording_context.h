// Writes what is drawn as an enhanced metafile: for the PDF device, for files, and for the clipboard of a
// host.
//
//   RecordingContext page(21000, 29700);      // A4, in 0.01 mm
//   page.TextOut(100, 100, u"Invoice");
//   std::span<const uint8_t> file = page.Finish();
//   page.Restart(21000, 29700);               // the next page takes over the memory
#pragma once

#include <optional>
#include <vector>

#include "platform/graphics/device_context.h"
#include "platform/metafile/recorder.h"

namespace vexa {

class RecordingContext : public DeviceContext {
 public:
  RecordingContext(int32_t widthMM100, int32_t heightMM100);
  RecordingContext(TQXSize size, int32_t unitsPerInch);  // is drawn on in these units, too
  void Restart(int32_t widthMM100, int32_t heightMM100);
  // The file; it stays until Restart. What is drawn afterwards raises an Error.
  std::span<const uint8_t> Finish();
  std::vector<uint8_t> TakeBytes();
  void NoteLoss() { lost_ = true; }  // a drawing is missing for lack of memory: these two will fail, too

  bool IsRecording() const override { return true; }
  size_t RecordedSize() const override { return recorder_.Bytes().size(); }

  void IntersectClipRect(const TQXRect& rect) override;
  void ExcludeClipRect(const TQXRect& rect) override;
  void OffsetClip(int32_t dx, int32_t dy) override;
  void SelectClipRegion(std::span<const TQXRect> rects, ClipMode mode) override;
  void ResetClip() override;

  void MoveTo(int32_t x, int32_t y) override;
  void LineTo(int32_t x, int32_t y) override;
  void Polyline(std::span<const TQXPoint> points) override;
  void PolylineTo(std::span<const TQXPoint> points) override;
  void PolyPolyline(std::span<const TQXPoint> points, std::span<const uint32_t> counts) override;
  void PolyBezier(std::span<const TQXPoint> points) override;
  void PolyBezierTo(std::span<const TQXPoint> points) override;
  void PolyDraw(std::span<const TQXPoint> points, std::span<const uint8_t> types) override;
  void Arc(const TQXRect& box, TQXPoint start, TQXPoint end) override;
  void ArcTo(const TQXRect& box, TQXPoint start, TQXPoint end) override;
  void AngleArc(TQXPoint centre, uint32_t radius, float startAngle, float sweepAngle) override;

  void Polygon(std::span<const TQXPoint> points) override;
  void PolyPolygon(std::span<const TQXPoint> points, std::span<const uint32_t> counts) override;
  void Rectangle(const TQXRect& rect) override;
  void RoundRect(const TQXRect& rect, int32_t cornerWidth, int32_t cornerHeight) override;
  void Ellipse(const TQXRect& box) override;
  void Chord(const TQXRect& box, TQXPoint start, TQXPoint end) override;
  void Pie(const TQXRect& box, TQXPoint start, TQXPoint end) override;

  void PatternFill(const TQXRect& rect, uint32_t operation) override;
  void GradientFill(std::span<const GradientVertex> vertices, std::span<const uint32_t> indexes,
                    GradientMode mode) override;
  void SetPixel(int32_t x, int32_t y, Colour colour) override;

  void BeginPath() override;
  void EndPath() override;
  void AbortPath() override;
  void CloseFigure() override;
  void PaintPath(bool stroke, bool fill) override;
  void SelectClipPath(ClipMode mode) override;
  void FlattenPath() override;

  void ExtTextOut(int32_t x, int32_t y, uint32_t options, const TQXRect* box, std::u16string_view text,
                  std::span<const int32_t> advances) override;
  void TransferBitmap(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                      uint32_t operation) override;
  // A bitmap as a file describes it, which stays packed if it is. It must be sound (see DibFits).
  void TransferDib(const TQXRect& target, std::span<const uint8_t> info, std::span<const uint8_t> bits,
                   const TQXRect& part, uint32_t operation);
  void AlphaBlend(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part, uint8_t alpha) override;
  void TransparentTransfer(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                           Colour transparent) override;
  void Comment(std::span<const uint8_t> bytes) override;

 protected:
  void MappingChanged(Mapping change) override;
  void Saving() override;
  void Restored(int32_t levels) override;

 private:
  // What the records have set so far. A setting is written when something is drawn that needs it.
  struct Written {
    uint32_t pen = 0, brush = 0, font = 0;  // object indexes; 0: none selected yet
    // -1: not yet set, so that a reader's own start values don't matter.
    int64_t textColour = -1, backColour = -1, backMode = -1, textAlign = -1, fillMode = -1, rasterMode = -1;
    int64_t arcDirection = -1, miterLimit = -1, stretchMode = 1;
    TQXPoint brushOrigin;
    std::optional<TQXPoint> position;
    // A metafile played into the recording: its mapping is written as one world transform, before a page
    // mapping that has nothing left but how the axes run.
    bool playing = false;
    TQXSize playedExtent;
    bool worldKnown = true;
  };
  // An object that was made, for all that ask for the same one.
  template <class Value>
  struct Made {
    Value value;
    uint32_t handle;
  };

  void Set(uint32_t type, int64_t& written, int64_t value);
  template <class Value, class Create>
  void Select(std::vector<Made<Value>>& made, uint32_t Written::*selected, const Value& value, Create create);
  void NeedWorld();
  void NeedPosition();
  void NeedPen();
  void NeedBrush();
  void NeedShape();
  void NeedText();

  bool lost_ = false;  // a record is missing for which there was no room

  void CreatePen(uint32_t handle, const Pen& pen);
  void CreateBrush(uint32_t handle, const Brush& brush);
  void PutPoints(uint32_t type, std::span<const TQXPoint> points);
  void PutParts(uint32_t type, std::span<const TQXPoint> points, std::span<const uint32_t> counts);
  void PutRegion(std::span<const TQXRect> rects, ClipMode mode);
  void PutBitmap(const TBitmap& bitmap, uint32_t referenceAt);
  void PutDib(std::span<const uint8_t> info, std::span<const uint8_t> bits, uint32_t referenceAt);
  void OpenStretched(const TQXRect& target, TQXPoint from, TQXSize size, uint32_t operation);
  void PutTransfer(uint32_t type, const TQXRect& target, const TBitmap* bitmap, uint32_t operation);
  void PutArc(uint32_t type, const TQXRect& box, TQXPoint start, TQXPoint end);

  MetafileRecorder recorder_;
  Written written_;
  std::vector<Written> savedWritten_;
  std::vector<Made<Pen>> pens_;
  std::vector<Made<Brush>> brushes_;
  std::vector<Made<LogFont>> fonts_;
};

}  // namespace vexa
