// Path brackets of a device context.
#include "platform/graphics/device_context.h"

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

}  // namespace vexa
