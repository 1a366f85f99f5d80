// Small metafiles for tests.
#pragma once

#include <string_view>
#include <vector>

#include "platform/metafile/recorder.h"

namespace vexa::test {

// An A4 page at 96 dots an inch: 793.7 x 1122.5 pixels.
template <class Drawing>
std::vector<uint8_t> Recorded(Drawing draw) {
  MetafileRecorder out;
  out.Start(21000, 29700);
  draw(out);
  return out.TakeBytes();
}

}  // namespace vexa::test
