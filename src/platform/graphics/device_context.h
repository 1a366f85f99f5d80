// Where everything is drawn that is not yet a PDF: a state, drawing operations, and questions.
//
// Coordinates are logical units: whole numbers that the mapping mode and the world transform turn into device
// units. Rectangles leave out their right and bottom edge. Three kinds derive from it: RecordingContext
// writes metafile records, RasterContext draws on a bitmap, MeasuringContext draws nothing.
//
//   MeasuringContext dc;                      // 600 units an inch
//   dc.SelectFont(request);
//   int32_t width = dc.TextExtent(u"Total").cx;
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "platform/fonts/font.h"
#include "platform/graphics/colours.h"
#include "platform/graphics/device_state.h"
#include "platform/graphics/path.h"
#include "platform/graphics/text_options.h"

namespace vexa {

// How a region or path joins the clip; the numbers are those of metafile records.
enum class ClipMode : int32_t { And = 1, Or, Xor, Difference, Copy };

// How pixels meet what is there. Any other operation of three operands may be given as well.
constexpr uint32_t kRasterCopy = 0x00CC0020;
constexpr uint32_t kRasterAnd = 0x008800C6;
constexpr uint32_t kRasterPaint = 0x00EE0086;
constexpr uint32_t kRasterInvert = 0x00660046;
constexpr uint32_t kRasterBrush = 0x00F00021;  // the brush alone
constexpr uint32_t kRasterFlip = 0x00550009;   // inverts what is there

struct GradientVertex {
  TQXPoint point;
  Colour colour = 0;
  uint8_t alpha = 255;
};
enum class GradientMode : uint32_t { Horizontal, Vertical, Triangles };

class DeviceContext {
 public:
  virtual ~DeviceContext();
  DeviceContext(const DeviceContext&) = delete;
  DeviceContext& operator=(const DeviceContext&) = delete;

  // The device.
  TQXSize Size() const { return size_; }  // device units
  TQXPoint DotsPerInch() const { return dotsPerInch_; }
  virtual bool IsRecording() const { return false; }

  // State. Save answers the number of the saved level, from 1, or 0 when there are thousands already. Restore
  // takes -1 for the last one, -2 for the one before it, or such a number; false when there is no such level.
  const DeviceState& State() const { return state_; }
  int32_t Save();
  bool Restore(int32_t level = -1);

  // System colours become plain ones here.
  void SelectPen(const Pen& pen);
  void SelectBrush(const Brush& brush);
  void SelectFont(const LogFont& request);
  void SelectPalette(std::shared_ptr<const std::vector<Colour>> palette) {
    state_.palette = std::move(palette);
  }
  void SetTextColour(Colour colour) { state_.textColour = ColourToRgb(colour); }
  void SetBackColour(Colour colour) { state_.backColour = ColourToRgb(colour); }
  void SetOpaque(bool opaque) { state_.opaque = opaque; }
  void SetTextAlign(uint32_t align) { state_.textAlign = align; }
  void SetTextJustification(int32_t extra, int32_t blanks);
  void SetWinding(bool winding) { state_.winding = winding; }
  void SetRasterMode(int32_t mode) { state_.rasterMode = mode; }
  void SetStretchMode(int32_t mode) { state_.stretchMode = mode; }
  void SetArcClockwise(bool clockwise) { state_.arcClockwise = clockwise; }
  void SetMiterLimit(float limit) { state_.miterLimit = limit < 1 ? 1 : limit; }
  void SetBrushOrigin(TQXPoint origin) { state_.brushOrigin = origin; }

  // Mapping. An extent of 0 and, but for the last two modes, any extent is ignored.
  void SetMapMode(MapMode mode);
  void SetWindowOrigin(TQXPoint origin);
  void SetWindowExtent(TQXSize extent);
  void SetViewportOrigin(TQXPoint origin);
  void SetViewportExtent(TQXSize extent);
  void ScaleWindowExtent(int32_t xNumerator, int32_t xDenominator, int32_t yNumerator, int32_t yDenominator);
  void ScaleViewportExtent(int32_t xNumerator, int32_t xDenominator, int32_t yNumerator,
                           int32_t yDenominator);
  void SetWorldTransform(const TQXXFORM& form);
  // The mode is a WorldChange; any other number changes nothing.
  void ModifyWorldTransform(const TQXXFORM& form, uint32_t mode);
  const Matrix& ToDevice() const;  // logical to device units
  Matrix PageTransform() const;    // the part of it that the mapping mode makes
  TQXPoint LogicalToDevice(TQXPoint point) const;
  TQXPoint DeviceToLogical(TQXPoint point) const;

  // Clipping. Regions are in device units, rectangles in logical ones.
  virtual void IntersectClipRect(const TQXRect& rect);
  virtual void ExcludeClipRect(const TQXRect& rect);
  virtual void OffsetClip(int32_t dx, int32_t dy);
  virtual void SelectClipRegion(std::span<const TQXRect> rects, ClipMode mode);
  virtual void ResetClip();
  virtual void LimitClip();  // from here on, no clip reaches beyond the one that is set
  TQXRect ClipBox() const;   // logical units; empty when nothing can be seen

  // Lines. The ones that end in "To" start at the current point and move it.
  virtual void MoveTo(int32_t x, int32_t y);
  virtual void LineTo(int32_t x, int32_t y);
  virtual void Polyline(std::span<const TQXPoint> points);
  virtual void PolylineTo(std::span<const TQXPoint> points);
  virtual void PolyPolyline(std::span<const TQXPoint> points, std::span<const uint32_t> counts);
  virtual void PolyBezier(std::span<const TQXPoint> points);
  virtual void PolyBezierTo(std::span<const TQXPoint> points);
  // Each point has its PathPointType.
  virtual void PolyDraw(std::span<const TQXPoint> points, std::span<const uint8_t> types);
  // Part of the ellipse in the rectangle, from the ray through start to the ray through end.
  virtual void Arc(const TQXRect& box, TQXPoint start, TQXPoint end);
  virtual void ArcTo(const TQXRect& box, TQXPoint start, TQXPoint end);
  // Degrees, against the clock; a line leads to its start.
  virtual void AngleArc(TQXPoint centre, uint32_t radius, float startAngle, float sweepAngle);

  // Shapes: the brush inside, the pen around.
  virtual void Polygon(std::span<const TQXPoint> points);
  virtual void PolyPolygon(std::span<const TQXPoint> points, std::span<const uint32_t> counts);
  virtual void Rectangle(const TQXRect& rect);
  virtual void RoundRect(const TQXRect& rect, int32_t cornerWidth, int32_t cornerHeight);
  virtual void Ellipse(const TQXRect& box);
  virtual void Chord(const TQXRect& box, TQXPoint start, TQXPoint end);
  virtual void Pie(const TQXRect& box, TQXPoint start, TQXPoint end);

  // Fills without a pen.
  void FillRect(const TQXRect& rect) { PatternFill(rect, kRasterBrush); }
  void FillRect(const TQXRect& rect, Colour colour);
  virtual void PatternFill(const TQXRect& rect, uint32_t operation);  // the brush meets what is there
  // Regions are in logical units here; their rectangles do not overlap.
  void FillRegion(std::span<const TQXRect> rects);
  void FrameRegion(std::span<const TQXRect> rects, int32_t width, int32_t height);
  void InvertRegion(std::span<const TQXRect> rects);
  // Two corners a rectangle or three a triangle.
  virtual void GradientFill(std::span<const GradientVertex> vertices, std::span<const uint32_t> indexes,
                            GradientMode mode);
  virtual void SetPixel(int32_t x, int32_t y, Colour colour);
  // From the point over all that has the colour, or until it comes. Only pixels can be filled so.
  virtual void FloodFill(int32_t x, int32_t y, Colour colour, bool untilColour);

  // Paths. Between Begin and End, lines, shapes and texts are collected and not drawn.
  virtual void BeginPath();
  virtual void EndPath();
  virtual void AbortPath();
  virtual void CloseFigure();
  virtual void PaintPath(bool stroke, bool fill);  // the path is gone afterwards, as with the next two
  virtual void SelectClipPath(ClipMode mode);
  virtual void FlattenPath();
  bool InPath() const { return inPath_; }

  // Texts, by the alignment of the state. Without advances the font's own are taken.
  void TextOut(int32_t x, int32_t y, std::u16string_view text) { ExtTextOut(x, y, 0, nullptr, text, {}); }
  // One advance a code unit; fewer than that count as none.
  virtual void ExtTextOut(int32_t x, int32_t y, uint32_t options, const TQXRect* box,
                          std::u16string_view text, std::span<const int32_t> advances);
  const Font& SelectedFont() const;
  TQXSize TextExtent(std::u16string_view text) const;
  // One advance a code unit, with what justification adds to blanks; answers their sum.
  int32_t TextAdvances(std::u16string_view text, int32_t* advances) const;
  // The selected face at the size of its outlines, and what they are multiplied with.
  const std::shared_ptr<const Font>& OutlineFont() const;
  FontScale OutlineScale() const;
  const TextMetrics& FontMetrics() const { return SelectedFont().Metrics(); }

  // Pictures. A target whose right or bottom edge comes first is mirrored; the part is in pixels of the
  // bitmap.
  void DrawBitmap(int32_t x, int32_t y, const TBitmap& bitmap);
  void StretchBitmap(const TQXRect& target, const TBitmap& bitmap);  // by its alpha channel when it has one
  virtual void TransferBitmap(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                              uint32_t operation);
  virtual void AlphaBlend(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part, uint8_t alpha);
  virtual void TransparentTransfer(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                                   Colour transparent);

  // Bytes that a recording keeps in place and every other device ignores.
  virtual void Comment(std::span<const uint8_t> bytes);

  // For a player: what is set and drawn until EndPlay belongs to a device of its own with a fresh state,
  // whose units the matrix maps to units of this device. Levels saved before cannot be restored inside.
  void BeginPlay(const Matrix& ownToDevice, PointF ownDotsPerInch);
  void EndPlay();
  virtual size_t RecordedSize() const { return 0; }

 protected:
  enum class Mapping { Mode, WindowOrigin, WindowExtent, ViewportOrigin, ViewportExtent, World, Base };

  DeviceContext(TQXSize size, TQXPoint dotsPerInch);
  void ResetState(TQXSize size, TQXPoint dotsPerInch);

  virtual void MappingChanged(Mapping) {}
  virtual void Saving() {}                      // before a level is added
  virtual void Restored(int32_t /*levels*/) {}  // after so many are gone
  const Path& CollectedPath() const { return path_; }
  TQXRect DeviceBox(const TQXRect& rect) const;
  TQXRect BaseBox(const TQXRect& rect) const;  // of a rectangle in the units of a played metafile's device
  void LimitClipBox(const TQXRect& box, ClipMode mode);
  void MoveAlongText(int32_t width);  // the current point, by the alignment
  // What the operations above come to on a device that draws, in device units.
  virtual void Paint(const Path&, bool /*stroke*/, bool /*fill*/) {}

  // Both answer where the current point would be afterwards.
  TQXPoint AppendArc(Path& path, const TQXRect& box, TQXPoint start, TQXPoint end, bool connect) const;
  TQXPoint AppendAngleArc(Path& path, TQXPoint centre, uint32_t radius, float startAngle,
                          float sweepAngle) const;

  DeviceState state_;
  bool inPath_ = false;

 private:
  void PaintOrCollect(const Path& path, bool stroke, bool fill);
  void ContinuePath(Path& path);  // so that it stands at the current point
  void Extend(std::span<const TQXPoint> points, bool curves);
  Path Figures(std::span<const TQXPoint> points, std::span<const uint32_t> counts, bool closed) const;
  RectF LineBox(const TQXRect& rect) const;
  void Remap(Mapping change);
  void Put(DeviceState state);
  void PushState();
  LogFont SizedRequest() const;

  TQXSize size_;
  TQXPoint dotsPerInch_;
  std::vector<DeviceState> saved_;
  std::vector<size_t> playFloors_;
  mutable Matrix toDevice_;
  mutable bool toDeviceKnown_ = false;
  mutable std::shared_ptr<const Font> font_, outlineFont_;
  Path path_;
};

}  // namespace vexa
