#include "host/link/file_names.h"

#include "platform/files/files.h"
#include "platform/text/unicode.h"

namespace vexa {

std::u16string CreateTempFileName(std::u16string_view folder, std::u16string_view prefix) {
  std::u16string start(prefix);
  for (char16_t& c : start) {
    const char16_t folded = FoldAscii(c);
    if ((folded < u'a' || folded > u'z') && (c < u'0' || c > u'9')) c = u'_';
  }
  return CreateUniqueFile(JoinPath(folder.empty() ? TemporaryFolder() : std::u16string(folder), start));
}

}  // namespace vexa
