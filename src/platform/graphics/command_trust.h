// Command records can open files, add scripts and write raw syntax into a PDF. Whoever plays a metafile says
// where it came from, and so which of its records count.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace vexa {

enum class CommandTrust : uint8_t {
  None,      // pictures of documents, and files loaded by name
  Harmless,  // from a host: links to addresses and names, outlines, marks, pictures with their bytes
  All,       // our own recordings
};

// A comment of this size with this number in its second place is no command, but chooses a colour.
constexpr size_t kColourRecordSize = 28;
constexpr int32_t kColourRecordMark = 291100;

bool MayExecute(CommandTrust trust, std::span<const uint8_t> comment);

}  // namespace vexa
