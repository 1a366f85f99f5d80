/*
 * Draws enhanced records on a device context. PlayOn works out how the frame maps to the target,
 * opens the play on the context and hands over to a RecordPlayer, which reads record after record
 * and offers each to its groups until one accepts it. The state and mapping groups here pass their
 * values straight on to the context. PlayIntoBitmap does the same with a context that draws into
 * pixels.
 */
#include "platform/playback/player.h"

#include "platform/graphics/raster_context.h"
#include "platform/playback/metafile.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// Of the device that the records were made for.
PointF ReferenceDots(const EmfHeader& header) {
  if (header.device.cx <= 0 || header.device.cy <= 0 || header.millimeters.cx <= 0 ||
      header.millimeters.cy <= 0)
    return {96, 96};
  // A device of 1920 pixels on 508 mm has 1920 * 25.4 / 508 = 96 dots an inch.
  return {header.device.cx * 25.4 / header.millimeters.cx, header.device.cy * 25.4 / header.millimeters.cy};
}

// The picture in pixels of that device.
RectF FrameInPixels(const EmfHeader& header) {
  PointF dots = ReferenceDots(header);
  double x = dots.x / 2540, y = dots.y / 2540;
  const TQXRect& frame = header.frame;
  // A frame that is empty in one direction is not used at all, and the bounds take its place.
  // These include their last pixel, so 1 is added at the right and the bottom.
  if (frame.left != frame.right && frame.top != frame.bottom)
    return {frame.left * x, frame.top * y, frame.right * x, frame.bottom * y};
  const TQXRect& bounds = header.bounds;
  return {double(bounds.left), double(bounds.top), bounds.right + 1.0, bounds.bottom + 1.0};
}

}  // namespace

bool RecordPlayer::Play(std::span<const uint8_t> emf) {
  RecordReader reader(emf);
  reader.Next();  // the header
  while (std::optional<RecordView> record = reader.Next()) {
    if (record->Type() == EMR_EOF) return true;
    // The record after the header is number 1. Large pictures are handed over under this number,
    // so records that no group knows count too.
    ++number_;
    // The first group that answers true ends the row. A record that none accepts is passed over
    // without ending the play.
    PlayState(*record) || PlayMapping(*record) || PlayObject(*record) || PlayShape(*record) ||
        PlayPath(*record) || PlayRegion(*record) || PlayText(*record) || PlayBitmap(*record);
  }
  // The records ran out before the one that marks their end.
  return false;
}

bool RecordPlayer::PlayState(const RecordView& record) {
  // The fields of a record begin at byte 8, behind its type and size.
  uint32_t value = record.U32(8);
  switch (record.Type()) {
    case EMR_SETBKMODE: dc_.SetOpaque(value == 2); return true;
    case EMR_SETPOLYFILLMODE: dc_.SetWinding(value == 2); return true;
    case EMR_SETROP2: dc_.SetRasterMode(static_cast<int32_t>(value)); return true;
    case EMR_SETSTRETCHBLTMODE: dc_.SetStretchMode(static_cast<int32_t>(value)); return true;
    case EMR_SETTEXTALIGN: dc_.SetTextAlign(value); return true;
    case EMR_SETTEXTCOLOR: dc_.SetTextColour(value & 0xFFFFFF); return true;
    case EMR_SETBKCOLOR: dc_.SetBackColour(value & 0xFFFFFF); return true;
    case EMR_SETARCDIRECTION: dc_.SetArcClockwise(value == 2); return true;
    case EMR_SETMITERLIMIT:
      // Some writers store a whole number, others a real one, whose bits make a very large whole number.
      dc_.SetMiterLimit(value > 0xFFFF ? record.F32(8) : static_cast<float>(value));
      return true;
    case EMR_SETTEXTJUSTIFICATION: dc_.SetTextJustification(record.I32(8), record.I32(12)); return true;
    case EMR_SETBRUSHORGEX: dc_.SetBrushOrigin(record.Point(8)); return true;
    case EMR_SAVEDC: dc_.Save(); return true;
    case EMR_RESTOREDC: dc_.Restore(record.I32(8)); return true;
    case EMR_GDICOMMENT:
      // The length stands at 8 and the data from 12 on. The length is checked against the record
      // before the data is touched. A comment that may not be executed is still answered with
      // true, as it belongs to this group.
      if (record.Holds(12, record.U32(8), 1) && MayExecute(trust_, record.Span(12, record.U32(8))))
        dc_.Comment(record.Span(12, record.U32(8)));
      return true;
    default: return false;
  }
}

bool RecordPlayer::PlayMapping(const RecordView& record) {
  // The first two numbers, whatever they mean: the mode is in x, and the scaling records have two
  // more behind them.
  TQXPoint point = record.Point(8);
  switch (record.Type()) {
    case EMR_SETMAPMODE: dc_.SetMapMode(static_cast<MapMode>(point.x)); return true;
    case EMR_SETWINDOWEXTEX: dc_.SetWindowExtent({point.x, point.y}); return true;
    case EMR_SETWINDOWORGEX: dc_.SetWindowOrigin(point); return true;
    case EMR_SETVIEWPORTEXTEX: dc_.SetViewportExtent({point.x, point.y}); return true;
    case EMR_SETVIEWPORTORGEX: dc_.SetViewportOrigin(point); return true;
    case EMR_SCALEVIEWPORTEXTEX:
      dc_.ScaleViewportExtent(point.x, point.y, record.I32(16), record.I32(20));
      return true;
    case EMR_SCALEWINDOWEXTEX:
      dc_.ScaleWindowExtent(point.x, point.y, record.I32(16), record.I32(20));
      return true;
    case EMR_SETWORLDTRANSFORM: dc_.SetWorldTransform(record.At<TQXXFORM>(8)); return true;
    case EMR_MODIFYWORLDTRANSFORM:
      // The matrix is six real numbers of four bytes, so the mode follows at 8 + 24 = 32.
      dc_.ModifyWorldTransform(record.At<TQXXFORM>(8), record.U32(32));
      return true;
    default: return false;
  }
}

bool PlayOn(DeviceContext& context, std::span<const uint8_t> emf, const TQXRect& target, CommandTrust trust,
            const TakeLargePicture& take) {
  std::optional<EmfHeader> header = ReadEmfHeader(emf);
  if (!header) return false;
  RectF frame = FrameInPixels(*header);
  double width = frame.right - frame.left, height = frame.bottom - frame.top;
  // The steps apply in this order: the corner of the frame goes to zero, the size is fitted, the
  // result moves to the target and then to the device. A frame 960 wide on a target of 480 is
  // scaled by 0.5.
  Matrix ownToTarget = Matrix::Translation(-frame.left, -frame.top)
                           .Then(Matrix::Scale((double(target.right) - target.left) / width,
                                               (double(target.bottom) - target.top) / height))
                           .Then(Matrix::Translation(target.left, target.top))
                           .Then(context.ToDevice());
  // Catches a target without width or height. It has to come before BeginPlay, as nothing would
  // end the play here.
  if (!ownToTarget.Invertible()) return false;
  // Ends the play on every way out, also when a record throws. An exception that left the
  // destructor would end the program, so it stops here.
  struct Playing {
    DeviceContext& context;
    ~Playing() {
      try {
        context.EndPlay();
      } catch (...) {
        // A recording that has no room for this record refuses the next one as well, and says so then.
      }
    }
  };
  context.BeginPlay(ownToTarget, ReferenceDots(*header));
  Playing playing{context};
  return RecordPlayer(context, trust, take).Play(emf);
}

bool PlayIntoBitmap(std::span<const uint8_t> emf, TBitmap& bitmap, const TQXRect& target) {
  if (bitmap.Empty()) return false;
  RasterContext context(bitmap);
  const bool played = PlayOn(context, emf, target);
  context.RequireWhole();
  return played;
}

}  // namespace vexa
