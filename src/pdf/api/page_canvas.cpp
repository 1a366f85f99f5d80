#include "pdf/api/page_canvas.h"

#include "platform/metafile/recorder.h"
#include "platform/runtime/numbers.h"

namespace vexa {

TQXRect BoxOf(int32_t x, int32_t y, int32_t w, int32_t h) {
  auto sum = [](int64_t a, int64_t b) {
    return static_cast<int32_t>(std::clamp<int64_t>(a + b, INT32_MIN, INT32_MAX));
  };
  return {x, y, sum(x, w), sum(y, h)};
}

TCanvas& TQXPageCanvas::Open(int32_t width, int32_t height, int32_t xRes, int32_t yRes) {
  Close();
  int32_t widthMM100 = Round(double(width) / xRes * 2540);
  int32_t heightMM100 = Round(double(height) / yRes * 2540);
  if (context_ && context_.use_count() == 1)
    context_->Restart(widthMM100, heightMM100);
  else
    context_ = std::make_shared<RecordingContext>(widthMM100, heightMM100);
  context_->SetMapMode(MapMode::Anisotropic);
  context_->SetViewportExtent({kReferenceDotsPerInch, kReferenceDotsPerInch});
  context_->SetWindowExtent({xRes, yRes});

  TCanvas& canvas = canvas_.emplace(*context_);
  canvas.Brush().SetColour(0xFFFFFF);
  canvas.Font().SetPixelsPerInch(yRes);
  canvas.Font().SetName(u"Arial");
  canvas.Font().SetHeight(-MulDiv(11, yRes, 72));
  return canvas;
}

Handle TQXPageCanvas::DeviceContextHandle() {
  if (handle_ == 0)
    handle_ = RegisterHandle(HandleKind::DeviceContext, std::shared_ptr<DeviceContext>(context_));
  return handle_;
}

std::span<const uint8_t> TQXPageCanvas::Finish() {
  if (!canvas_) return {};
  Close();
  return context_->Finish();
}

void TQXPageCanvas::Close() {
  if (handle_ != 0) ReleaseHandle(HandleKind::DeviceContext, handle_);
  handle_ = 0;
  canvas_.reset();
}

}  // namespace vexa
