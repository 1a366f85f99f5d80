#include "platform/fonts/sfnt.h"

#include <algorithm>
#include <bit>

namespace vexa {
namespace {

constexpr size_t kHeaderSize = 12;
constexpr size_t kEntrySize = 16;
constexpr size_t kAdjustmentInHead = 8;

void WriteBig32(std::vector<uint8_t>& out, size_t offset, uint32_t value) {
  for (int i = 0; i < 4; ++i) out[offset + i] = static_cast<uint8_t>(value >> (24 - 8 * i));
}

uint32_t Checksum(FontBytes bytes) {
  uint32_t sum = 0;
  size_t i = 0;
  for (; i + 4 <= bytes.size(); i += 4) sum += ReadBig32(bytes, i);
  for (int shift = 24; i < bytes.size(); ++i, shift -= 8) sum += uint32_t(bytes[i]) << shift;
  return sum;
}

}  // namespace

uint16_t ReadBig16(FontBytes bytes, size_t offset) {
  if (bytes.size() < 2 || offset > bytes.size() - 2) return 0;
  return static_cast<uint16_t>(bytes[offset] << 8 | bytes[offset + 1]);
}

uint32_t ReadBig32(FontBytes bytes, size_t offset) {
  if (bytes.size() < 4 || offset > bytes.size() - 4) return 0;
  return uint32_t(bytes[offset]) << 24 | uint32_t(bytes[offset + 1]) << 16 |
         uint32_t(bytes[offset + 2]) << 8 | bytes[offset + 3];
}

void AppendBig16(std::vector<uint8_t>& out, uint32_t value) {
  out.push_back(static_cast<uint8_t>(value >> 8));
  out.push_back(static_cast<uint8_t>(value));
}

void AppendBig32(std::vector<uint8_t>& out, uint32_t value) {
  AppendBig16(out, value >> 16);
  AppendBig16(out, value & 0xFFFF);
}

bool IsFontCollection(FontBytes file) {
  return ReadBig32(file, 0) == FontTag("ttcf");
}

std::vector<FontTable> ReadFontTables(FontBytes file, uint32_t face) {
  size_t start = 0;
  if (IsFontCollection(file)) {
    if (face >= ReadBig32(file, 8)) return {};
    start = ReadBig32(file, kHeaderSize + size_t(face) * 4);
  }
  std::vector<FontTable> tables;
  const size_t count = ReadBig16(file, start + 4);
  for (size_t i = 0; i < count; ++i) {
    const size_t entry = start + kHeaderSize + i * kEntrySize;
    const uint64_t offset = ReadBig32(file, entry + 8);
    const uint64_t length = ReadBig32(file, entry + 12);
    if (entry + kEntrySize > file.size()) break;
    if (offset + length <= file.size())
      tables.push_back({ReadBig32(file, entry), file.subspan(offset, length)});
  }
  return tables;
}

std::vector<uint8_t> WriteFontFile(std::vector<FontTable> tables) {
  std::sort(tables.begin(), tables.end(),
            [](const FontTable& a, const FontTable& b) { return a.tag < b.tag; });
  const bool cff = std::any_of(tables.begin(), tables.end(), [](const FontTable& table) {
    return table.tag == FontTag("CFF ") || table.tag == FontTag("CFF2");
  });
  const auto count = static_cast<uint32_t>(tables.size());
  const uint32_t searched = std::bit_floor(count);

  size_t size = kHeaderSize;
  for (const FontTable& table : tables) size += kEntrySize + (table.bytes.size() + 3) / 4 * 4;
  std::vector<uint8_t> out;
  out.reserve(size);
  AppendBig32(out, cff ? FontTag("OTTO") : 0x00010000);
  AppendBig16(out, count);
  AppendBig16(out, searched * kEntrySize);
  AppendBig16(out, searched ? static_cast<uint32_t>(std::bit_width(searched)) - 1 : 0);
  AppendBig16(out, (count - searched) * kEntrySize);
  out.resize(kHeaderSize + tables.size() * kEntrySize);

  size_t head = 0;
  for (size_t i = 0; i < tables.size(); ++i) {
    const size_t offset = out.size();
    out.insert(out.end(), tables[i].bytes.begin(), tables[i].bytes.end());
    if (tables[i].tag == FontTag("head") && tables[i].bytes.size() >= kAdjustmentInHead + 4) {
      head = offset;
      WriteBig32(out, head + kAdjustmentInHead, 0);
    }
    const size_t entry = kHeaderSize + i * kEntrySize;
    WriteBig32(out, entry, tables[i].tag);
    WriteBig32(out, entry + 4, Checksum(FontBytes(out).subspan(offset)));
    WriteBig32(out, entry + 8, static_cast<uint32_t>(offset));
    WriteBig32(out, entry + 12, static_cast<uint32_t>(tables[i].bytes.size()));
    out.resize((out.size() + 3) / 4 * 4);
  }
  if (head) WriteBig32(out, head + kAdjustmentInHead, 0xB1B0AFBA - Checksum(out));
  return out;
}

}  // namespace vexa
