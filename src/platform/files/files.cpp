#include "platform/files/files.h"

#include <dlfcn.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <mutex>

#include "platform/files/stream.h"
#include "platform/runtime/error.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

constexpr std::u16string_view kSeparators = u"/\\";

std::optional<struct stat> Status(std::u16string_view path) {
  struct stat status;
  if (stat(NativePath(path).c_str(), &status) != 0) return std::nullopt;
  return status;
}

size_t NameStart(std::u16string_view path) {
  size_t separator = path.find_last_of(kSeparators);
  return separator == path.npos ? 0 : separator + 1;
}

// Only this user can look into the folder or change it, and no one put a link in its place.
bool IsPrivateFolder(const std::string& path) {
  struct stat status;
  return lstat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
         (status.st_mode & 077) == 0;
}

std::string MakePrivateFolder() {
  const char* setting = getenv("TMPDIR");
  std::string base = setting && *setting ? setting : "/tmp";
  std::string path = base + "/vexa-" + std::to_string(geteuid());
  mkdir(path.c_str(), 0700);
  if (IsPrivateFolder(path)) return path;
  // The name is taken by someone else.
  path += "-XXXXXX";
  if (!mkdtemp(path.data())) throw StreamError("Cannot make a temporary folder in " + base);
  return path;
}

}  // namespace

std::string NativePath(std::u16string_view path) {
  std::string native = ToUtf8(path);
  std::replace(native.begin(), native.end(), '\\', '/');
  return native;
}

bool FileExists(std::u16string_view path) {
  auto status = Status(path);
  return status && !S_ISDIR(status->st_mode);
}

bool IsRegularFile(std::u16string_view path) {
  auto status = Status(path);
  return status && S_ISREG(status->st_mode);
}

bool FolderExists(std::u16string_view path) {
  auto status = Status(path);
  return status && S_ISDIR(status->st_mode);
}

std::optional<DateTime> FileModified(std::u16string_view path) {
  auto status = Status(path);
  if (!status) return std::nullopt;
  return FromUnixTime(status->st_mtime);
}

bool SameFile(std::u16string_view a, std::u16string_view b) {
  auto first = Status(a), second = Status(b);
  if (first && second) return first->st_dev == second->st_dev && first->st_ino == second->st_ino;
  if (first || second) return false;
  const auto place = [](std::u16string_view path) {
    std::error_code failed;
    return std::filesystem::weakly_canonical(std::filesystem::absolute(NativePath(path), failed), failed);
  };
  return place(a) == place(b);
}

bool MakeFolders(std::u16string_view path) {
  std::error_code ignored;
  std::filesystem::create_directories(NativePath(path), ignored);
  return FolderExists(path);
}

bool RemoveFile(std::u16string_view path) {
  const std::string name = NativePath(path);
  struct stat status;
  return lstat(name.c_str(), &status) == 0 && S_ISREG(status.st_mode) && unlink(name.c_str()) == 0;
}

bool RenameFile(std::u16string_view from, std::u16string_view to) {
  return rename(NativePath(from).c_str(), NativePath(to).c_str()) == 0;
}

std::string ReadWholeFile(std::u16string_view path) {
  TFileStream file(path, FileMode::OpenRead);
  std::string bytes;
  RestOfStream(file, bytes);
  return bytes;
}

std::u16string FileExtension(std::u16string_view path) {
  std::u16string_view name = path.substr(NameStart(path));
  size_t dot = name.rfind(u'.');
  return std::u16string(dot == name.npos ? std::u16string_view() : name.substr(dot));
}

std::u16string FileFolder(std::u16string_view path) {
  size_t name = NameStart(path);
  if (name == 0) return {};
  return std::u16string(path.substr(0, name == 1 ? 1 : name - 1));  // "/" is a folder of its own
}

std::u16string FileNameOnly(std::u16string_view path) {
  return std::u16string(path.substr(NameStart(path)));
}

std::u16string JoinPath(std::u16string_view folder, std::u16string_view name) {
  std::u16string path(folder);
  if (!path.empty() && kSeparators.find(path.back()) == kSeparators.npos) path += u'/';
  return path.append(name);
}

std::u16string TemporaryFolder() {
  static std::mutex lock;
  static std::string& folder = *new std::string;
  std::lock_guard guard(lock);
  // A cleaning job may have taken it since the last call.
  if (folder.empty() || !IsPrivateFolder(folder)) folder = MakePrivateFolder();
  return FromUtf8(folder);
}

std::u16string LibraryFolder() {
  Dl_info info;
  if (!dladdr(reinterpret_cast<const void*>(&LibraryFolder), &info) || !info.dli_fname) return {};
  std::error_code failed;
  std::filesystem::path file = std::filesystem::canonical(info.dli_fname, failed);
  return failed ? std::u16string() : FromUtf8(file.parent_path().native());
}

}  // namespace vexa
