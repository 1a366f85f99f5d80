// Plays enhanced records on any device context: each record becomes an operation of the context.
#pragma once

#include <cstdint>
#include <span>

#include "platform/graphics/command_trust.h"
#include "platform/runtime/types.h"

namespace vexa {

class DeviceContext;

// Stretched from the frame of the file to the rectangle, which is in logical units of the context. False when
// the file is no enhanced metafile, ends early, or asks for more work than the device will do; what came
// before is drawn. Comments are handed on as far as they are trusted.
bool PlayRecords(std::span<const uint8_t> emf, DeviceContext& target, const TQXRect& rect,
                 CommandTrust trust = CommandTrust::None);

}  // namespace vexa
