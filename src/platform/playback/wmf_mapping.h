// Where the window of an old-style metafile lies on the picture. Its records speak of a device that only the
// recording program knew; what counts is that the window, or the first viewport they name, fills the picture.
#pragma once

#include "platform/metafile/records.h"
#include "platform/metafile/wmf.h"

namespace vexa {

class DeviceContext;

class WmfMapping {
 public:
  // The window before any record has set one, and the picture in device units.
  WmfMapping(const TQXRect& window, double pictureWidth, double pictureHeight)
      : state_{8, {window.left, window.top}, {window.Width(), window.Height()}, {}, {}},
        pictureWidth_(pictureWidth),
        pictureHeight_(pictureHeight) {}

  // False for a function that has nothing to do with mapping.
  bool Read(const RecordView& record);
  // Hands the mapping to the context when it has changed.
  void Apply(DeviceContext& context);

  struct State {
    int mode;
    TQXPoint windowOrigin;
    TQXSize windowExtent;
    TQXPoint viewportOrigin;
    TQXSize viewportExtent;  // 0: the whole picture
  };
  const State& Current() const { return state_; }
  void Set(const State& state) { state_ = state; }

 private:
  State state_;
  double pictureWidth_, pictureHeight_;
  TQXSize device_;  // the first viewport of the file
  bool changed_ = true;
};

}  // namespace vexa
