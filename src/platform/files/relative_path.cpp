#include "platform/files/relative_path.h"

#include <filesystem>
#include <system_error>

#include "platform/files/files.h"
#include "platform/text/code_pages.h"

namespace vexa {

std::u16string RelativePath(std::u16string_view path, std::u16string_view fromFolder) {
  namespace fs = std::filesystem;
  if (path.empty() || fromFolder.empty()) return std::u16string(path);
  std::error_code error;
  const fs::path file = fs::absolute(NativePath(path), error).lexically_normal();
  const fs::path folder = fs::absolute(NativePath(fromFolder), error).lexically_normal();
  const std::string relative = error ? "" : file.lexically_relative(folder).string();
  const bool leadsOut = relative.starts_with("..");
  if (relative.empty() || (leadsOut && fs::path(NativePath(path)).is_absolute())) return std::u16string(path);
  return FromUtf8(leadsOut ? relative : "./" + relative);
}

}  // namespace vexa
