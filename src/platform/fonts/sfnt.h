// Font files as bytes: the tables of a face, and new files made of tables.
//
//   file        u32 version (0x00010000 or 'OTTO'), u16 tables n, u16 x 3 for binary searches
//               n x { tag, u32 checksum, u32 offset, u32 length }, sorted by tag
//               the tables, each at a multiple of 4
//   collection  'ttcf', u32 version, u32 faces n, n x u32 offset of a file header as above; offsets of
//               tables count from the start of the collection, and faces share tables
//
// All numbers are big-endian. A table's checksum is the sum of its 32-bit words; 'head' holds at 8 what makes
// the sum of the whole file 0xB1B0AFBA.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace vexa {

constexpr uint32_t FontTag(const char (&name)[5]) {
  return uint32_t(uint8_t(name[0])) << 24 | uint32_t(uint8_t(name[1])) << 16 |
         uint32_t(uint8_t(name[2])) << 8 | uint8_t(name[3]);
}

using FontBytes = std::span<const uint8_t>;

struct FontTable {
  uint32_t tag;
  FontBytes bytes;
};

// What lies outside of the bytes reads as 0.
uint16_t ReadBig16(FontBytes bytes, size_t offset);
uint32_t ReadBig32(FontBytes bytes, size_t offset);
void AppendBig16(std::vector<uint8_t>& out, uint32_t value);
void AppendBig32(std::vector<uint8_t>& out, uint32_t value);

bool IsFontCollection(FontBytes file);
// The tables of one face; those that reach beyond the file are left out.
std::vector<FontTable> ReadFontTables(FontBytes file, uint32_t face);
// A file with these tables, in the order that readers search them.
std::vector<uint8_t> WriteFontFile(std::vector<FontTable> tables);

}  // namespace vexa
