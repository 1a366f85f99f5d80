// The two kinds of stream from which a host lets the library load, and into which it lets it save. Origins
// are 0 the start, 1 the current position, 2 the end.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

// Also what the library hands out where the host is to supply bytes. The counts may be null.
struct IStream : IUnknown {
  static constexpr Guid kId{0x2B, 0x94, 0x6E, 0xF1, 0x08, 0xAD, 0x47, 0x6C,
                            0x9D, 0x31, 0xB7, 0x45, 0x0E, 0xCA, 0x63, 0x52};

  virtual Status Read(void* buffer, uint32_t count, uint32_t* read) = 0;
  virtual Status Write(const void* buffer, uint32_t count, uint32_t* written) = 0;
  virtual Status Seek(int64_t offset, uint32_t origin, uint64_t* position) = 0;
  virtual Status SetSize(uint64_t size) = 0;

 protected:
  ~IStream() = default;
};

// For languages that cannot fill the library's memory: all bytes pass through one buffer of the host's.
struct IQXStream : IDispatch {
  static constexpr Guid kId{0xD7, 0x40, 0x3C, 0x95, 0x6A, 0x2E, 0x49, 0xB1,
                            0x8F, 0x77, 0x1D, 0xE8, 0x5C, 0x03, 0xA9, 0xF4};

  // Asked once, for a length that the host may change. The buffer is null when it has none.
  virtual Status AllocBuffer(void** buffer, int32_t* length) = 0;
  // Between the stream and the start of that buffer. They answer how many bytes, or below 0 for an error.
  virtual Status ReadBuffer(int32_t count, int32_t* read) = 0;
  virtual Status WriteBuffer(int32_t count, int32_t* written) = 0;
  virtual Status FreeBuffer() = 0;  // the library is done with the stream
  virtual Status Seek(int32_t offset, int32_t origin, int32_t* position) = 0;
  virtual Status Reserved5() = 0;  // never called
  virtual Status GetErrorText(char16_t** text) = 0;
  virtual Status Reserved7() = 0;  // never called

 protected:
  ~IQXStream() = default;
};

}  // namespace vexa
