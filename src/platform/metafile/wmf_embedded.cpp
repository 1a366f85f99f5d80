// Programs that make an old-style metafile from an enhanced one put that into comments in front:
//   0 escape (u16, 15)  2 length (u16)  4 "WMFC"  8 kind (u32, 1)  12 version (u32, 0x10000)
//   16 checksum (u16)  18 flags (u32)  22 number of comments  26 bytes in this one  30 bytes to come
//   34 bytes of all (u32)  38 the bytes
// The checksum makes the sum of all words of the file 0. One that is wrong tells of changed old records.
#include "platform/metafile/records.h"
#include "platform/metafile/wmf.h"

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

}  // namespace vexa
