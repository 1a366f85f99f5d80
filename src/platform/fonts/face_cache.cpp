#include "platform/fonts/face_cache.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <map>

#include "platform/fonts/symbol_font.h"

namespace vexa {
namespace {

// Mapped and never released: only the pages that are read take memory, and a replaced file keeps its old
// contents.
FontBytes MapFile(const std::string& path) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return {};
  struct stat status;
  void* bytes = MAP_FAILED;
  if (fstat(file, &status) == 0 && status.st_size > 0)
    bytes = mmap(nullptr, static_cast<size_t>(status.st_size), PROT_READ, MAP_PRIVATE, file, 0);
  close(file);
  if (bytes == MAP_FAILED) return {};
  return {static_cast<const uint8_t*>(bytes), static_cast<size_t>(status.st_size)};
}

struct Cache {
  std::mutex lock;
  std::map<std::string, FontBytes> files;
  std::map<const void*, std::unique_ptr<Face>> faces;  // by what they were made for
  std::vector<std::vector<uint8_t>> madeFiles;
};

// Never freed: fonts point into it until the process ends.
Cache& TheCache() {
  static Cache& cache = *new Cache;
  return cache;
}

}  // namespace

const Face* OpenFace(const InstalledFace& installed) {
  Cache& cache = TheCache();
  std::lock_guard lock(cache.lock);
  const auto [face, isNew] = cache.faces.try_emplace(&installed);
  if (isNew) {
    const auto [file, isNewFile] = cache.files.try_emplace(installed.file);
    if (isNewFile) file->second = MapFile(installed.file);
    face->second = Face::Open(file->second, installed.index);
  }
  return face->second.get();
}

const Face* OpenSymbolFace(const SymbolFont& font) {
  Cache& cache = TheCache();
  {
    std::lock_guard lock(cache.lock);
    const auto found = cache.faces.find(&font);
    if (found != cache.faces.end()) return found->second.get();
  }
  // Opens the faces that its signs come from, so the lock is free meanwhile.
  std::vector<uint8_t> file = MakeSymbolFont(font);
  std::lock_guard lock(cache.lock);
  const auto [face, isNew] = cache.faces.try_emplace(&font);
  if (isNew) {
    cache.madeFiles.push_back(std::move(file));
    face->second = Face::Open(cache.madeFiles.back(), 0);
  }
  return face->second.get();
}

const Face& EmptyFace() {
  static const Face& face = *new Face;
  return face;
}

}  // namespace vexa
