// What a host draws on a page: recorded in the units of its environment and played into the document when the
// page ends. The recorder keeps its memory from page to page.
#pragma once

#include <memory>
#include <optional>
#include <span>

#include "platform/canvas/canvas.h"
#include "platform/graphics/recording_context.h"
#include "platform/handles/handles.h"

namespace vexa {

// The corners of what hosts describe by place and size. A sum that is too large stays at the edge of the
// numbers.
TQXRect BoxOf(int32_t x, int32_t y, int32_t w, int32_t h);

class TQXPageCanvas {
 public:
  TQXPageCanvas() = default;
  ~TQXPageCanvas() { Close(); }

  // Begins a recording of so many units, of which so many make an inch.
  TCanvas& Open(int32_t width, int32_t height, int32_t xRes, int32_t yRes);
  bool IsOpen() const { return canvas_.has_value(); }
  TCanvas& Canvas() { return *canvas_; }
  Handle DeviceContextHandle();       // a host's number for it, until the recording ends
  std::span<const uint8_t> Finish();  // the records; they stay until the next Open
  void Close();

 private:
  std::shared_ptr<RecordingContext> context_;
  std::optional<TCanvas> canvas_;
  Handle handle_ = 0;
};

}  // namespace vexa
