// ZIP archives, read from a stream and written to one. Names are UTF-8, with "/" between folders.
// Whatever goes wrong raises a StreamError.
#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>

#include "platform/files/stream.h"

struct zip;
struct zip_source;

namespace vexa {

class ZipReader {
 public:
  // The archive is the rest of the stream. A memory stream must stay as it is while the reader lives.
  explicit ZipReader(TStream& stream);
  ~ZipReader();
  ZipReader(const ZipReader&) = delete;
  ZipReader& operator=(const ZipReader&) = delete;

  int Count() const;
  std::string Name(int index) const;
  int Find(const std::string& name) const;  // as written, else in any case of A to Z; -1 when absent

  // Writes the entry and returns its size. All calls together may unfold only a multiple of the archive's own
  // size, which no honest file comes near.
  int64_t Extract(int index, TStream& out);

 private:
  std::string storage_;
  zip* archive_ = nullptr;
  uint64_t allowance_ = 0;
};

class ZipWriter {
 public:
  ZipWriter();
  ~ZipWriter();
  ZipWriter(const ZipWriter&) = delete;
  ZipWriter& operator=(const ZipWriter&) = delete;

  bool Has(const std::string& name) const;
  void Add(const std::string& name, std::string bytes);
  void Finish(TStream& out);  // compresses and writes all; the last call

 private:
  std::deque<std::string> entries_;
  zip_source* buffer_ = nullptr;
  zip* archive_ = nullptr;
};

}  // namespace vexa
