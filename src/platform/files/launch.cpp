#include "platform/files/launch.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>
#include <thread>

#include "platform/files/files.h"

namespace vexa {

bool OpenWithDesktop(std::u16string_view path) {
  std::string program = "xdg-open", file = NativePath(path);
  if (!file.starts_with('/')) file.insert(0, "./");  // so that it is neither an option nor an address
  char* const arguments[] = {program.data(), file.data(), nullptr};
  pid_t child = 0;
  if (posix_spawnp(&child, program.c_str(), nullptr, nullptr, arguments, environ) != 0) return false;
  std::thread([child] { waitpid(child, nullptr, 0); }).detach();
  return true;
}

}  // namespace vexa
