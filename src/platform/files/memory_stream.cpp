#include <algorithm>
#include <cstring>
#include <new>

#include "platform/files/files.h"
#include "platform/files/stream.h"
#include "platform/runtime/error.h"

namespace vexa {

TMemoryStream::TMemoryStream(std::string_view bytes) {
  WriteText(bytes);
  position_ = 0;
}

int64_t TMemoryStream::Read(void* buffer, int64_t count) {
  count = std::min(count, Size() - position_);
  if (count <= 0) return 0;
  std::memcpy(buffer, bytes_.get() + position_, static_cast<size_t>(count));
  position_ += count;
  return count;
}

int64_t TMemoryStream::Write(const void* buffer, int64_t count) {
  if (count <= 0) return 0;
  int64_t end;
  if (__builtin_add_overflow(position_, count, &end)) throw std::bad_alloc();
  if (position_ > Size()) SetSize(position_);  // a position behind the end leaves a gap of zeros
  if (end > Size()) Resize(static_cast<size_t>(end));
  std::memcpy(bytes_.get() + position_, buffer, static_cast<size_t>(count));
  position_ = end;
  return count;
}

int64_t TMemoryStream::Seek(int64_t offset, SeekOrigin origin) {
  int64_t base = origin == SeekOrigin::Begin ? 0 : origin == SeekOrigin::Current ? position_ : Size();
  int64_t position;
  if (__builtin_add_overflow(base, offset, &position) || position < 0) throw StreamError("Stream seek error");
  return position_ = position;
}

void TMemoryStream::SetSize(int64_t size) {
  if (size < 0) throw StreamError("Stream size error");
  const size_t before = size_;
  Resize(static_cast<size_t>(size));
  if (size_ > before) std::memset(bytes_.get() + before, 0, size_ - before);
  position_ = std::min(position_, size);
}

void TMemoryStream::Clear() {
  bytes_.reset();
  size_ = capacity_ = 0;
  position_ = 0;
}

void TMemoryStream::Reserve(int64_t capacity) {
  if (capacity <= static_cast<int64_t>(capacity_)) return;
  auto* grown = static_cast<uint8_t*>(std::realloc(bytes_.get(), static_cast<size_t>(capacity)));
  if (!grown) throw std::bad_alloc();
  static_cast<void>(bytes_.release());
  bytes_.reset(grown);
  capacity_ = static_cast<size_t>(capacity);
}

void TMemoryStream::Resize(size_t size) {
  if (size > capacity_) Reserve(static_cast<int64_t>(std::max(size, 2 * capacity_)));
  size_ = size;
}

void TMemoryStream::LoadFromStream(TStream& source) {
  source.SetPosition(0);
  int64_t size = source.Size();
  SetSize(size);
  source.ReadBuffer(bytes_.get(), size);
  position_ = 0;
}

void TMemoryStream::LoadFromFile(std::u16string_view path) {
  TFileStream file(path, FileMode::OpenRead);
  LoadFromStream(file);
}

void TMemoryStream::SaveToStream(TStream& target) const {
  target.WriteText(Bytes());
}

void TMemoryStream::SaveToFile(std::u16string_view path) const {
  ReplaceFile(path, Bytes());
}

std::string_view RestOfStream(TStream& stream, std::string& storage) {
  if (auto* memory = dynamic_cast<TMemoryStream*>(&stream)) {
    const int64_t start = std::min(memory->Position(), memory->Size());
    memory->SetPosition(memory->Size());
    return memory->Bytes().substr(start);
  }
  constexpr size_t kFirstRoom = 0x10000;
  // The size of a file is a hint, with one byte more to find its end.
  if (auto* file = dynamic_cast<TFileStream*>(&stream)) storage.resize(static_cast<size_t>(file->Size()) + 1);
  size_t size = 0;
  for (int64_t count = 1; count > 0; size += std::max<int64_t>(count, 0)) {
    if (size == storage.size()) storage.resize(std::max(size * 2, kFirstRoom));
    count = stream.Read(storage.data() + size, static_cast<int64_t>(storage.size() - size));
  }
  storage.resize(size);
  return storage;
}

}  // namespace vexa
