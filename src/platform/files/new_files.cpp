// Files that appear whole or not at all.
#include "platform/files/new_files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <exception>
#include <filesystem>
#include <optional>
#include <system_error>

#include "platform/files/files.h"
#include "platform/files/random.h"
#include "platform/files/stream.h"
#include "platform/runtime/error.h"
#include "platform/runtime/scope_exit.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

[[noreturn]] void CannotCreate(std::u16string_view path, int error) {
  throw StreamError("Cannot create file \"" + NativePath(path) + "\". " +
                    std::system_category().message(error));
}

// A stream that is refused its bytes does not tell which file it was.
template <typename Action>
auto NamingFile(std::u16string_view path, const Action& write) {
  try {
    return write();
  } catch (const StreamError& error) {
    throw StreamError("Cannot create file \"" + NativePath(path) + "\". " + error.what());
  }
}

void WriteInPlace(std::u16string_view path, std::string_view bytes) {
  TFileStream file(path, FileMode::Create);
  NamingFile(path, [&] {
    file.WriteText(bytes);
    file.Close();
  });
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

// A new file that takes the place of another one when it is whole.
struct Draft {
  std::filesystem::path name, target;
  std::optional<struct stat> old;
  int file = -1;
};

// None where the file can only be written in place.
std::optional<Draft> CreateDraft(std::u16string_view path) {
  Draft draft;
  draft.target = NativePath(path);
  struct stat old;
  if (stat(draft.target.c_str(), &old) == 0) {
    if (!S_ISREG(old.st_mode)) return {};
    if (access(draft.target.c_str(), W_OK) != 0) CannotCreate(path, errno);
    // A link stays, and leads to the new file.
    std::error_code failed;
    draft.target = std::filesystem::canonical(draft.target, failed);
    if (failed) return {};
    draft.old = old;
  }
  draft.name = draft.target.parent_path() / ("." + GuidToString(CreateGuid()));
  draft.file = open(draft.name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, draft.old ? 0600 : 0666);
  if (draft.file >= 0) return draft;
  if (draft.old && (errno == EACCES || errno == EROFS)) return {};
  CannotCreate(path, errno);
}

// False for a file that is mounted by itself, or is another's in a shared folder: it cannot be exchanged.
bool PutInPlace(const Draft& draft, std::u16string_view path) {
  if (draft.old) {
    // Only some may give a file away; for the others it becomes their own.
    [[maybe_unused]] const int kept = chown(draft.name.c_str(), draft.old->st_uid, draft.old->st_gid);
    chmod(draft.name.c_str(), draft.old->st_mode & 0777);
  }
  if (rename(draft.name.c_str(), draft.target.c_str()) == 0) return true;
  if (!draft.old || (errno != EBUSY && errno != EPERM)) CannotCreate(path, errno);
  return false;
}

// A writer only tells that it failed; this knows why.
class DraftStream : public TFileStream {
 public:
  DraftStream(const std::u16string& draft, std::u16string_view path)
      : TFileStream(draft, FileMode::OpenWrite), path_(path) {}

  int64_t Write(const void* buffer, int64_t count) override {
    try {
      return NamingFile(path_, [&] { return TFileStream::Write(buffer, count); });
    } catch (const StreamError&) {
      refusal_ = std::current_exception();
      throw;
    }
  }
  void RequireAll() {
    if (refusal_) std::rethrow_exception(refusal_);
    NamingFile(path_, [&] { Close(); });
  }

 private:
  const std::u16string path_;
  std::exception_ptr refusal_;
};

}  // namespace

void ReplaceFile(std::u16string_view path, std::string_view bytes) {
  const std::optional<Draft> draft = CreateDraft(path);
  if (!draft) return WriteInPlace(path, bytes);
  const ScopeExit remove([&] { unlink(draft->name.c_str()); });
  if (const int error = WriteAndClose(draft->file, bytes); error != 0) CannotCreate(path, error);
  if (!PutInPlace(*draft, path)) WriteInPlace(path, bytes);
}

bool ReplaceFileBy(std::u16string_view path, const std::function<bool(TStream&)>& write) {
  const std::optional<Draft> draft = CreateDraft(path);
  if (!draft) {
    TMemoryStream file;
    if (!write(file)) return false;
    WriteInPlace(path, file.Bytes());
    return true;
  }
  const ScopeExit remove([&] { unlink(draft->name.c_str()); });
  close(draft->file);
  const std::u16string name = FromUtf8(draft->name.string());
  {
    DraftStream file(name, path);
    const bool written = write(file);
    file.RequireAll();
    if (!written) return false;
  }
  if (PutInPlace(*draft, path)) return true;
  TFileStream source(name, FileMode::OpenRead), target(path, FileMode::Create);
  NamingFile(path, [&] {
    target.CopyFrom(source, 0);
    target.Close();
  });
  return true;
}

std::u16string CreateUniqueFile(std::u16string_view pathStart) {
  std::string name = NativePath(pathStart) + "XXXXXX";
  const int file = mkostemp(name.data(), O_CLOEXEC);
  if (file < 0) CannotCreate(pathStart, errno);
  close(file);
  return FromUtf8(name);
}

}  // namespace vexa
