// Programs that make an old-style metafile from an enhanced one put that into comments in front:
//   0 escape (u16, 15)  2 length (u16)  4 "WMFC"  8 kind (u32, 1)  12 version (u32, 0x10000)
//   16 checksum (u16)  18 flags (u32)  22 number of comments  26 bytes in this one  30 bytes to come
//   34 bytes of all (u32)  38 the bytes
// The checksum makes the sum of all words of the file 0. One that is wrong tells of changed old records.
#include "platform/metafile/records.h"
#include "platform/metafile/wmf.h"
#include "platform/runtime/little_endian.h"

namespace vexa {
namespace {

constexpr uint32_t kCommentMark = 0x43464D57;

bool IsUnchanged(std::span<const uint8_t> file) {
  const RecordView view(file);
  const uint64_t words = view.U32(6);
  if (!view.Holds(0, words, 2)) return false;
  uint16_t sum = 0;
  for (uint64_t i = 0; i < words; ++i) sum += view.U16(2 * i);
  return sum == 0;
}

}  // namespace

std::vector<uint8_t> ReadEmbeddedEmf(std::span<const uint8_t> file) {
  const auto header = ReadWmfHeader(file);
  if (!header) return {};
  std::vector<uint8_t> emf;
  uint32_t all = 0;
  for (auto rest = header->records; rest.size() >= 6;) {
    const RecordView view(rest);
    const uint64_t size = uint64_t(view.U32(0)) * 2;
    if (size < 6 || size > rest.size() || view.U16(4) != META_ESCAPE) break;
    const RecordView comment(rest.subspan(6, size - 6));
    if (comment.U16(0) != 15 || comment.U32(4) != kCommentMark || comment.U32(8) != 1) break;
    const auto part = comment.Span(38, comment.U32(26));
    emf.insert(emf.end(), part.begin(), part.end());
    all = comment.U32(34);
    rest = rest.subspan(size);
  }
  const bool whole = !emf.empty() && emf.size() == all && ReadEmfHeader(emf);
  if (!whole || !IsUnchanged(file.subspan(header->placeable ? kPlaceableSize : 0))) return {};
  return emf;
}

std::string EmbedEmf(std::span<const uint8_t> wmf, std::span<const uint8_t> emf) {
  constexpr size_t kSizeAt = 6, kLargestRecordAt = 12;
  constexpr size_t kPartSize = 8192, kRecordHead = 6, kCommentHead = 38, kChecksumAt = 16;
  std::string file(ByteText(wmf.first(kWmfHeaderSize)));
  const auto put16 = [&](size_t value) { AppendLittleEndian(file, static_cast<uint16_t>(value)); };
  const auto put32 = [&](size_t value) { AppendLittleEndian(file, static_cast<uint32_t>(value)); };
  uint32_t largest = ReadLittleEndian<uint32_t>(file, kLargestRecordAt);
  for (size_t at = 0; at < emf.size(); at += kPartSize) {
    const size_t size = std::min(kPartSize, emf.size() - at);
    const auto words = static_cast<uint32_t>((kRecordHead + kCommentHead + size + 1) / 2);
    largest = std::max(largest, words);
    put32(words);
    for (size_t field : {size_t{META_ESCAPE}, size_t{15}, kCommentHead - 4 + size}) put16(field);
    for (size_t field : {kCommentMark, 1u, 0x10000u}) put32(field);
    put16(0);
    const size_t parts = (emf.size() + kPartSize - 1) / kPartSize;
    for (size_t field : {size_t{0}, parts, size, emf.size() - at - size, emf.size()}) put32(field);
    file.append(ByteText(emf.subspan(at, size))).append(size % 2, '\0');
  }
  file += ByteText(wmf.subspan(kWmfHeaderSize));
  PatchLittleEndian(file, kSizeAt, static_cast<uint32_t>(file.size() / 2));
  PatchLittleEndian(file, kLargestRecordAt, largest);

  uint16_t sum = 0;
  for (size_t at = 0; at + 1 < file.size(); at += 2) sum += ReadLittleEndian<uint16_t>(file, at);
  if (!emf.empty())
    PatchLittleEndian(file, kWmfHeaderSize + kRecordHead + kChecksumAt, static_cast<uint16_t>(-sum));
  return file;
}

}  // namespace vexa
