// Files that appear whole or not at all.
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <system_error>

#include "platform/files/files.h"
#include "platform/files/random.h"
#include "platform/files/stream.h"
#include "platform/runtime/error.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

[[noreturn]] void CannotCreate(std::u16string_view path, int error) {
  throw StreamError("Cannot create file \"" + NativePath(path) + "\". " +
                    std::system_category().message(error));
}

void WriteInPlace(std::u16string_view path, std::string_view bytes) {
  TFileStream file(path, FileMode::Create);
  file.WriteText(bytes);
  file.Close();
}

// Closes the file. Returns 0, or the system's error.
int WriteAndClose(int file, std::string_view bytes) {
  int error = 0;
  while (!bytes.empty() && error == 0) {
    const ssize_t count = write(file, bytes.data(), bytes.size());
    if (count > 0)
      bytes.remove_prefix(static_cast<size_t>(count));
    else if (count == 0 || errno != EINTR)
      error = count == 0 ? ENOSPC : errno;
  }
  return close(file) == 0 || error != 0 ? error : errno;
}

}  // namespace

void ReplaceFile(std::u16string_view path, std::string_view bytes) {
  std::filesystem::path target = NativePath(path);
  struct stat old;
  const bool exists = stat(target.c_str(), &old) == 0;
  if (exists) {
    if (!S_ISREG(old.st_mode)) return WriteInPlace(path, bytes);
    if (access(target.c_str(), W_OK) != 0) CannotCreate(path, errno);
    // A link stays, and leads to the new file.
    std::error_code failed;
    target = std::filesystem::canonical(target, failed);
    if (failed) return WriteInPlace(path, bytes);
  }

  const std::filesystem::path draft = target.parent_path() / ("." + GuidToString(CreateGuid()));
  const int file = open(draft.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, exists ? 0600 : 0666);
  if (file < 0 && exists && (errno == EACCES || errno == EROFS)) return WriteInPlace(path, bytes);
  if (file < 0) CannotCreate(path, errno);
  if (exists) {
    // Only some may give a file away; for the others it becomes their own.
    [[maybe_unused]] const int kept = fchown(file, old.st_uid, old.st_gid);
    fchmod(file, old.st_mode & 0777);
  }
  int error = WriteAndClose(file, bytes);
  if (error == 0 && rename(draft.c_str(), target.c_str()) != 0) error = errno;
  if (error == 0) return;
  unlink(draft.c_str());
  // A file that is mounted by itself, or is another's in a shared folder, cannot be exchanged.
  if (exists && (error == EBUSY || error == EPERM)) return WriteInPlace(path, bytes);
  CannotCreate(path, error);
}

std::u16string CreateUniqueFile(std::u16string_view pathStart) {
  std::string name = NativePath(pathStart) + "XXXXXX";
  const int file = mkostemp(name.data(), O_CLOEXEC);
  if (file < 0) CannotCreate(pathStart, errno);
  close(file);
  return FromUtf8(name);
}

}  // namespace vexa
