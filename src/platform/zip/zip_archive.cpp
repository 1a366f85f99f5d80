#include "platform/zip/zip_archive.h"

#include <zip.h>

#include <algorithm>
#include <memory>

#include "platform/runtime/error.h"

namespace vexa {
namespace {

// Deflate reaches 1000 to 1 on rubbish; the most repetitive XML of real documents stays near 100 to 1.
constexpr uint64_t kAllowanceOfAny = 64 << 20;
constexpr uint64_t kAllowancePerByte = 200;
constexpr uint64_t kLargestAllowance = 1 << 30;

constexpr size_t kChunkSize = 32 << 10;
constexpr int kDeflateLevel = 6;  // libzip's own is 9, which takes several times as long

[[noreturn]] void Fail(std::string_view reason) {
  throw StreamError("ZIP error: " + std::string(reason));
}

// The archive takes the source over.
zip_t* Open(zip_source_t* source, int flags) {
  if (!source) Fail("Out of memory");
  zip_error_t error;
  zip_error_init(&error);
  zip_t* archive = zip_open_from_source(source, flags, &error);
  const std::string reason = archive ? "" : zip_error_strerror(&error);
  zip_error_fini(&error);
  if (archive) return archive;
  zip_source_free(source);
  Fail(reason);
}

}  // namespace

ZipReader::ZipReader(TStream& stream) {
  const std::string_view bytes = RestOfStream(stream, storage_);
  if (bytes.empty()) Fail("Not a zip archive");
  archive_ = Open(zip_source_buffer_create(bytes.data(), bytes.size(), 0, nullptr), ZIP_RDONLY);
  allowance_ = std::min(kAllowanceOfAny + kAllowancePerByte * bytes.size(), kLargestAllowance);
}

ZipReader::~ZipReader() {
  zip_discard(archive_);
}

int ZipReader::Count() const {
  return static_cast<int>(zip_get_num_entries(archive_, 0));
}

std::string ZipReader::Name(int index) const {
  const char* name = zip_get_name(archive_, index, 0);
  return name ? name : "";
}

int ZipReader::Find(const std::string& name) const {
  const zip_int64_t exact = zip_name_locate(archive_, name.c_str(), 0);
  return static_cast<int>(exact >= 0 ? exact : zip_name_locate(archive_, name.c_str(), ZIP_FL_NOCASE));
}

int64_t ZipReader::Extract(int index, TStream& out) {
  zip_stat_t stated;
  if (zip_stat_index(archive_, index, 0, &stated) != 0) Fail(zip_strerror(archive_));
  if (stated.size > allowance_) Fail("The archive unfolds to too much data");
  allowance_ -= stated.size;

  const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> file(zip_fopen_index(archive_, index, 0),
                                                               zip_fclose);
  if (!file) Fail(zip_strerror(archive_));
  std::string chunk(kChunkSize, '\0');
  uint64_t size = 0;
  if (auto* memory = dynamic_cast<TMemoryStream*>(&out))
    memory->Reserve(memory->Position() + static_cast<int64_t>(stated.size));
  // The checksum is compared by the read that meets the end.
  while (const zip_int64_t count = zip_fread(file.get(), chunk.data(), chunk.size())) {
    if (count < 0) Fail(zip_file_strerror(file.get()));
    size += count;
    if (size > stated.size) break;
    out.WriteBuffer(chunk.data(), count);
  }
  if (size != stated.size) Fail("An entry has not the size that the directory states");
  return static_cast<int64_t>(size);
}

ZipWriter::ZipWriter() : buffer_(zip_source_buffer_create(nullptr, 0, 0, nullptr)) {
  archive_ = Open(buffer_, ZIP_TRUNCATE);
  zip_source_keep(buffer_);
}

ZipWriter::~ZipWriter() {
  if (archive_) zip_discard(archive_);
  zip_source_free(buffer_);
}

bool ZipWriter::Has(const std::string& name) const {
  return zip_name_locate(archive_, name.c_str(), 0) >= 0;
}

void ZipWriter::Add(const std::string& name, std::string bytes) {
  const std::string& kept = entries_.emplace_back(std::move(bytes));
  zip_source_t* source = zip_source_buffer(archive_, kept.data(), kept.size(), 0);
  const zip_int64_t index = source ? zip_file_add(archive_, name.c_str(), source, ZIP_FL_ENC_UTF_8) : -1;
  if (index < 0) {
    zip_source_free(source);
    Fail(zip_strerror(archive_));
  }
  zip_set_file_compression(archive_, index, ZIP_CM_DEFLATE, kDeflateLevel);
}

void ZipWriter::Finish(TStream& out) {
  if (zip_close(archive_) != 0) Fail(zip_strerror(archive_));
  archive_ = nullptr;
  if (entries_.empty()) return;
  if (zip_source_open(buffer_) != 0) Fail(zip_error_strerror(zip_source_error(buffer_)));
  std::string chunk(kChunkSize, '\0');
  while (const zip_int64_t count = zip_source_read(buffer_, chunk.data(), chunk.size())) {
    if (count < 0) Fail(zip_error_strerror(zip_source_error(buffer_)));
    out.WriteBuffer(chunk.data(), count);
  }
}

}  // namespace vexa
