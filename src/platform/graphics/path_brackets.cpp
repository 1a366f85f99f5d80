// Path brackets of a device context.
#include "platform/graphics/device_context.h"
#include "platform/runtime/numbers.h"

namespace vexa {

void DeviceContext::BeginPath() {
  path_.Clear();
  inPath_ = true;
}

void DeviceContext::EndPath() {
  inPath_ = false;
}

void DeviceContext::AbortPath() {
  path_.Clear();
  inPath_ = false;
}

void DeviceContext::CloseFigure() {
  if (inPath_) path_.Close();
}

void DeviceContext::PaintPath(bool stroke, bool fill) {
  inPath_ = false;
  Path path = std::move(path_);
  path_ = {};
  if (!path.Empty()) PaintOrCollect(path, stroke, fill);
}

void DeviceContext::SelectClipPath(ClipMode mode) {
  LimitClipBox(path_.PixelBounds(), mode);
  path_.Clear();
  inPath_ = false;
}

void DeviceContext::FlattenPath() {
  path_ = path_.Flattened();
}

GlyphPath DeviceContext::PathPoints() const {
  GlyphPath result;
  result.points.reserve(path_.Points().size());
  result.types.reserve(path_.Points().size());
  Matrix toLogical = ToDevice().Inverse();
  const PointF* p = path_.Points().data();
  auto put = [&](int count, uint8_t type) {
    for (; count > 0; --count) {
      PointF at = toLogical.Map(*p++);
      result.points.push_back({Round(at.x), Round(at.y)});
      result.types.push_back(type);
    }
  };
  for (Path::Step step : path_.Steps()) {
    switch (step) {
      case Path::Step::Move: put(1, kPointMove); break;
      case Path::Step::Line: put(1, kPointLine); break;
      case Path::Step::Curve: put(3, kPointBezier); break;
      case Path::Step::Close: result.types.back() |= kPointCloses; break;
    }
  }
  return result;
}

}  // namespace vexa
