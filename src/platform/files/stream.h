// Byte streams: in memory, on a file, or of a host.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>

namespace vexa {

enum class SeekOrigin { Begin, Current, End };

class TStream {
 public:
  TStream() = default;
  TStream(const TStream&) = delete;
  TStream& operator=(const TStream&) = delete;
  virtual ~TStream() = default;

  // Both may move fewer bytes than asked for; they answer how many.
  virtual int64_t Read(void* buffer, int64_t count) = 0;
  virtual int64_t Write(const void* buffer, int64_t count) = 0;
  virtual int64_t Seek(int64_t offset, SeekOrigin origin) = 0;
  virtual void SetSize(int64_t size);
  virtual int64_t Size();

  int64_t Position() { return Seek(0, SeekOrigin::Current); }
  void SetPosition(int64_t position) { Seek(position, SeekOrigin::Begin); }

  // All bytes or a StreamError.
  void ReadBuffer(void* buffer, int64_t count);
  void WriteBuffer(const void* buffer, int64_t count);
  void WriteText(std::string_view bytes) { WriteBuffer(bytes.data(), static_cast<int64_t>(bytes.size())); }

  // Copies count bytes from where source stands; count 0 copies all of it from its start. Answers the count.
  int64_t CopyFrom(TStream& source, int64_t count);
};

// Its bytes stay in place until it is written or resized.
class TMemoryStream : public TStream {
 public:
  TMemoryStream() = default;
  explicit TMemoryStream(std::string_view bytes);

  int64_t Read(void* buffer, int64_t count) override;
  int64_t Write(const void* buffer, int64_t count) override;
  int64_t Seek(int64_t offset, SeekOrigin origin) override;
  void SetSize(int64_t size) override;
  int64_t Size() override { return static_cast<int64_t>(size_); }

  const uint8_t* Memory() const { return bytes_.get(); }
  uint8_t* Memory() { return bytes_.get(); }
  std::string_view Bytes() const { return {reinterpret_cast<const char*>(bytes_.get()), size_}; }
  void Clear();
  void Reserve(int64_t capacity);

  void LoadFromStream(TStream& source);  // all of it; the position is then 0
  void LoadFromFile(std::u16string_view path);
  void SaveToStream(TStream& target) const;
  void SaveToFile(std::u16string_view path) const;

 private:
  struct Free {
    void operator()(uint8_t* block) const { std::free(block); }
  };
  void Resize(size_t size);  // new bytes are undefined

  std::unique_ptr<uint8_t[], Free> bytes_;  // realloc moves a large block without copying it
  size_t size_ = 0, capacity_ = 0;
  int64_t position_ = 0;
};

// All from where the stream stands: the own bytes of a memory stream, or those of another read into the
// storage. The stream then stands at its end.
std::string_view RestOfStream(TStream& stream, std::string& storage);

enum class FileMode {
  Create,     // made new or emptied, for reading and writing
  OpenRead,   // others may read and write
  OpenWrite,  // an existing file, for reading and writing
};

class TFileStream : public TStream {
 public:
  // Raises a StreamError that names the file: "Cannot create file ..." or "Cannot open file ...".
  TFileStream(std::u16string_view path, FileMode mode);
  ~TFileStream() override;

  int64_t Read(void* buffer, int64_t count) override;
  int64_t Write(const void* buffer, int64_t count) override;
  int64_t Seek(int64_t offset, SeekOrigin origin) override;
  void SetSize(int64_t size) override;
  int64_t Size() override;

  // Hands buffered bytes to the system; a StreamError when it refuses them (a full disk).
  void Flush();
  // Flushes and closes. Some disks (a network's, one with quotas) tell only then that bytes are lost, so call
  // it when all is written: the destructor does the same, but can only log a failure.
  void Close();

 protected:
  explicit TFileStream(int file) : file_(file) {}  // one that was opened for it

 private:
  int64_t WriteThrough(const char* bytes, size_t count);
  int file_ = -1;
  int64_t position_ = 0;  // where the system stands in the file
  std::string pending_;   // written but not handed over
};

}  // namespace vexa
