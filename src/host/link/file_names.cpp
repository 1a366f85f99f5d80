#include "host/link/file_names.h"

#include "platform/files/files.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

std::u16string WithFolder(std::u16string_view name, std::u16string_view folder) {
  constexpr std::u16string_view kMark = u"{dll}";
  std::u16string result;
  while (!name.empty()) {
    const bool marked = StartsWithText(name, kMark);
    result += marked ? folder : name.substr(0, 1);
    name.remove_prefix(marked ? kMark.size() : 1);
  }
  return result;
}

}  // namespace

std::u16string CreateTempFileName(std::u16string_view folder, std::u16string_view prefix) {
  std::u16string start(prefix);
  for (char16_t& c : start) {
    const char16_t folded = FoldAscii(c);
    if ((folded < u'a' || folded > u'z') && (c < u'0' || c > u'9')) c = u'_';
  }
  return CreateUniqueFile(JoinPath(folder.empty() ? TemporaryFolder() : std::u16string(folder), start));
}

bool ResolveDllFileName(std::u16string& name) {
  if (FileExists(name)) return true;
  const std::u16string folder = LibraryFolder() + u'/';
  for (const std::u16string& candidate : {WithFolder(name, folder), folder + name}) {
    if (!IsRegularFile(candidate)) continue;
    name = candidate;
    return true;
  }
  return false;
}

}  // namespace vexa
