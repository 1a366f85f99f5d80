// Keeps played metafiles as files, for the search of faults.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace vexa {

// Into the folder, as meta1.EMF, meta2.EMF and so on through the whole process. Without a folder only while
// DumpAllEMF is set, into one of this user's own.
void DumpMetafile(std::span<const uint8_t> metafile, std::u16string_view folder);

}  // namespace vexa
