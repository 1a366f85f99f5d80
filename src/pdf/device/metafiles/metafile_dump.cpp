#include "pdf/device/metafiles/metafile_dump.h"

#include <atomic>

#include "pdf/device/generic_device.h"
#include "platform/files/debug_output.h"
#include "platform/files/files.h"
#include "platform/runtime/error.h"
#include "platform/runtime/little_endian.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"

namespace vexa {

std::atomic<bool> DumpAllEMF = false;

void DumpMetafile(std::span<const uint8_t> metafile, std::u16string_view folder) {
  if (folder.empty() && !DumpAllEMF) return;
  static std::atomic<int32_t> counter = 0;
  std::u16string name = u"meta" + IntToStr16(++counter) + u".EMF";
  try {
    std::u16string place =
        folder.empty() ? JoinPath(TemporaryFolder(), u"metafiles") : std::u16string(folder);
    MakeFolders(place);
    ReplaceFile(JoinPath(place, name), ByteText(metafile));
  } catch (const StreamError& problem) {
    DebugOutput(ReasonOf(problem));  // the page is worth more than its copy
  }
}

}  // namespace vexa
