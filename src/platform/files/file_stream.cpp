/*
 * Reads and writes a file through a POSIX descriptor and gathers small writes in memory. position_
 * is the offset of the descriptor itself; the bytes in pending_ belong directly behind it, so the
 * position a caller sees is the sum of both. Whatever reads, moves or resizes must therefore flush
 * first. Only Close reports errors of the last bytes to the caller; the destructor merely logs
 * them.
 */
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <system_error>
#include <utility>

#include "platform/files/debug_output.h"
#include "platform/files/files.h"
#include "platform/files/stream.h"
#include "platform/runtime/error.h"
#include "platform/runtime/reason.h"

namespace vexa {
namespace {

// Written bytes are gathered up to this size, so that a stream of small writes costs few system calls.
constexpr size_t kPendingLimit = 0x10000;

std::string SystemMessage(int error) {
  return std::system_category().message(error);
}

int OpenFile(const std::string& path, FileMode mode) {
  int flags = mode == FileMode::Create     ? O_RDWR | O_CREAT | O_TRUNC
              : mode == FileMode::OpenRead ? O_RDONLY
                                           : O_RDWR;
  int file;
  do file = open(path.c_str(), flags | O_CLOEXEC, 0666);
  while (file < 0 && errno == EINTR);
  struct stat status;
  // A directory can be opened for reading without an error, so it is refused here. errno is set
  // after close, which may change it.
  if (file >= 0 && fstat(file, &status) == 0 && S_ISDIR(status.st_mode)) {
    close(file);
    errno = EISDIR;
    return -1;
  }
  return file;
}

}  // namespace

TFileStream::TFileStream(std::u16string_view path, FileMode mode) {
  std::string name = NativePath(path);
  file_ = OpenFile(name, mode);
  if (file_ < 0) {
    std::string reason = SystemMessage(errno);
    throw StreamError((mode == FileMode::Create ? "Cannot create file \"" : "Cannot open file \"") + name +
                      "\". " + reason);
  }
}

TFileStream::~TFileStream() {
  try {
    Close();
  } catch (const std::exception& error) {
    DebugOutput(ReasonOf(error));
  }
  // Still open only when the Flush in Close threw; the descriptor must not leak then.
  if (file_ >= 0) close(file_);
}

void TFileStream::Close() {
  if (file_ < 0) return;
  Flush();
  // file_ is cleared before the result is known, so a failed close is not tried again on a number
  // that may by then belong to another file.
  if (close(std::exchange(file_, -1)) != 0) throw StreamError("Stream write error. " + SystemMessage(errno));
}

int64_t TFileStream::Read(void* buffer, int64_t count) {
  if (count <= 0) return 0;
  // Pending bytes go before the place that is read, and the descriptor stands behind them only
  // once they are written.
  Flush();
  ssize_t moved;
  do moved = read(file_, buffer, static_cast<size_t>(count));
  while (moved < 0 && errno == EINTR);
  if (moved < 0) throw StreamError("Stream read error. " + SystemMessage(errno));
  position_ += moved;
  return moved;
}

// May write less than asked, which the loop in Flush makes up for; Write passes the smaller count
// on to its caller.
int64_t TFileStream::WriteThrough(const char* bytes, size_t count) {
  ssize_t moved;
  do moved = write(file_, bytes, count);
  while (moved < 0 && errno == EINTR);
  if (moved < 0) throw StreamError("Stream write error. " + SystemMessage(errno));
  position_ += moved;
  return moved;
}

int64_t TFileStream::Write(const void* buffer, int64_t count) {
  if (count <= 0) return 0;
  auto* bytes = static_cast<const char*>(buffer);
  auto size = static_cast<size_t>(count);
  // What cannot be handed over is refused before any of the new bytes is taken.
  if (pending_.size() + size > kPendingLimit) Flush();
  // Nothing is pending at this point, so a large block can go straight to the file without
  // overtaking earlier bytes.
  if (size >= kPendingLimit) return WriteThrough(bytes, size);
  pending_.append(bytes, size);
  return count;
}

void TFileStream::Flush() {
  size_t done = 0;
  try {
    while (done < pending_.size())
      done += static_cast<size_t>(WriteThrough(pending_.data() + done, pending_.size() - done));
  } catch (...) {
    // The rest stays, so that a later Flush cannot claim success for bytes that were lost.
    pending_.erase(0, done);
    throw;
  }
  pending_.clear();
}

int64_t TFileStream::Seek(int64_t offset, SeekOrigin origin) {
  int64_t current = position_ + static_cast<int64_t>(pending_.size());
  int64_t base = origin == SeekOrigin::Begin ? 0 : origin == SeekOrigin::Current ? current : Size();
  int64_t position;
  if (__builtin_add_overflow(base, offset, &position) || position < 0) throw StreamError("Stream seek error");
  // Asking for the current position, as a seek by 0 does, leaves the pending bytes gathered.
  if (position == current) return current;
  Flush();
  off_t reached = lseek(file_, position, SEEK_SET);
  if (reached < 0) throw StreamError("Stream seek error. " + SystemMessage(errno));
  return position_ = reached;
}

int64_t TFileStream::Size() {
  struct stat status;
  if (fstat(file_, &status) != 0) throw StreamError("Stream read error. " + SystemMessage(errno));
  // Pending bytes may reach past the end of the file: with 100 bytes in it, position 90 and 30
  // pending, the size is 120.
  return std::max<int64_t>(status.st_size,
                           pending_.empty() ? 0 : position_ + static_cast<int64_t>(pending_.size()));
}

void TFileStream::SetSize(int64_t size) {
  Flush();
  int result;
  do result = ftruncate(file_, size);
  while (result != 0 && errno == EINTR);
  if (result != 0) throw StreamError("Stream size error. " + SystemMessage(errno));
  // ftruncate leaves the offset alone, and a write beyond the new end would leave a gap of zeros.
  if (position_ > size) SetPosition(size);
}

}  // namespace vexa
