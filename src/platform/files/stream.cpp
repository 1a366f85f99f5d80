#include "platform/files/stream.h"

#include <algorithm>
#include <vector>

#include "platform/runtime/error.h"

namespace vexa {

void TStream::SetSize(int64_t) {
  throw StreamError("The size of this stream cannot be set");
}

int64_t TStream::Size() {
  int64_t position = Position();
  int64_t size = Seek(0, SeekOrigin::End);
  SetPosition(position);
  return size;
}

void TStream::ReadBuffer(void* buffer, int64_t count) {
  auto* target = static_cast<uint8_t*>(buffer);
  while (count > 0) {
    int64_t moved = Read(target, count);
    if (moved <= 0) throw StreamError("Stream read error");
    target += moved;
    count -= moved;
  }
}

void TStream::WriteBuffer(const void* buffer, int64_t count) {
  auto* source = static_cast<const uint8_t*>(buffer);
  while (count > 0) {
    int64_t moved = Write(source, count);
    if (moved <= 0) throw StreamError("Stream write error");
    source += moved;
    count -= moved;
  }
}

int64_t TStream::CopyFrom(TStream& source, int64_t count) {
  if (count < 0) throw StreamError("Stream read error");
  if (count == 0) {
    source.SetPosition(0);
    count = source.Size();
  }
  constexpr int64_t kBlock = 0x10000;
  std::vector<uint8_t> block(static_cast<size_t>(std::min(count, kBlock)));
  for (int64_t left = count; left > 0;) {
    int64_t part = std::min(left, kBlock);
    source.ReadBuffer(block.data(), part);
    WriteBuffer(block.data(), part);
    left -= part;
  }
  return count;
}

}  // namespace vexa
