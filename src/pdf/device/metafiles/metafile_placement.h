// Where a metafile lands on the page, and how large.
//
// Its drawing counts in pixels of the device that it was made for. The frame says in 0.01 mm which part of
// that device is the picture; the bounds say in pixels how far the drawing reaches.
#pragma once

#include <cstdint>

#include "pdf/device/state/dc_state.h"
#include "platform/metafile/records.h"

namespace vexa {

struct MetafileTarget {
  int32_t X = 0, Y = 0, W = 0, H = 0;                  // W or H of 0: as large as the metafile says
  int32_t PageXResolution = 72, PageYResolution = 72;  // units of the four above an inch
  int32_t MetaXRes = 0, MetaYRes = 0;                  // 0: as the header says
  bool OwnSize = false;                                // W and H are not looked at
  bool NoScale = false;                                // for writers whose frames are wrong
};

struct MetafilePlacement {
  TQXDeviceUnits units;           // of the drawing context while it plays
  int32_t width = 0, height = 0;  // of a page of its own, in pixels of its device
  double frameX = 0, frameY = 0;  // points from the start of its device to the picture, before scaling
};

MetafilePlacement PlaceMetafile(const EmfHeader& header, const MetafileTarget& target);

}  // namespace vexa
