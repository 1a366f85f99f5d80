// A device whose working state the tests may see and set.
#pragma once

#include "pdf/device/pdf_device.h"

namespace vexa {

template <class Device>
struct Opened : Device {
  using Device::FBuffer, Device::fPathLevel, Device::FPSMode, Device::FStack;
  using Device::FFillColor, Device::FFontColor, Device::FPenColor;
  using Device::FGDIObjects, Device::fPathState, Device::FUseTextRotation, Device::SaveDCLevel;
  using Device::FIsQuorileData, Device::iOverRideCharset;
  using Device::fJustTextBreakExtra, Device::FTransparentBIT;
};
using OpenPSDevice = Opened<TQXGenericPSDevice>;

struct OpenPDFDevice : Opened<TQXPDFDevice> {
  using TQXPDFDevice::DevOutLevel, TQXPDFDevice::FNextPicture;
};

}  // namespace vexa
