#include "platform/fonts/face_cache.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <map>
#include <new>

#include "platform/fonts/symbol_font.h"

namespace vexa {
namespace {

// As when memory runs out: the document fails, and the next one finds the font.
struct NoFileLeft final : std::bad_alloc {
  const char* what() const noexcept override { return "Cannot open a font: there are too many open files"; }
};

// Mapped and never released: only the pages that are read take memory, and a replaced file keeps its old
// contents.
FontBytes MapFile(const std::string& path) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0 && (errno == EMFILE || errno == ENFILE)) throw NoFileLeft();
  if (file < 0) return {};
  struct stat status;
  void* bytes = MAP_FAILED;
  bool isTooLarge = false;
  if (fstat(file, &status) == 0 && status.st_size > 0) {
    bytes = mmap(nullptr, static_cast<size_t>(status.st_size), PROT_READ, MAP_PRIVATE, file, 0);
    isTooLarge = bytes == MAP_FAILED && errno == ENOMEM;
  }
  close(file);
  if (isTooLarge) throw std::bad_alloc();
  if (bytes == MAP_FAILED) return {};
  return {static_cast<const uint8_t*>(bytes), static_cast<size_t>(status.st_size)};
}

// Only answers are kept: what fails for lack of memory or files is tried again for the next document.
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
  const auto found = cache.faces.find(&installed);
  if (found != cache.faces.end()) return found->second.get();
  auto file = cache.files.find(installed.file);
  if (file == cache.files.end()) file = cache.files.emplace(installed.file, MapFile(installed.file)).first;
  std::unique_ptr<Face> face = Face::Open(file->second, installed.index);
  return cache.faces.emplace(&installed, std::move(face)).first->second.get();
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
  const auto found = cache.faces.find(&font);
  if (found != cache.faces.end()) return found->second.get();
  cache.madeFiles.push_back(std::move(file));
  std::unique_ptr<Face> face = Face::Open(cache.madeFiles.back(), 0);
  return cache.faces.emplace(&font, std::move(face)).first->second.get();
}

const Face& EmptyFace() {
  static const Face& face = *new Face;
  return face;
}

}  // namespace vexa
