// A picture that has stayed in its own file, as the file that is written refers to it.
#pragma once

#include <optional>
#include <string>

#include "platform/files/files.h"
#include "platform/files/relative_path.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/writer.h"

namespace vexa {

// The name counts from the working directory, or from the folder of the text that was loaded. Nothing for one
// that leads to no file, and where it is not known what is written.
inline std::optional<std::u16string> LinkedFileName(const TQXCustomTextWriter& writer,
                                                    const std::u16string& name) {
  if (name.empty() || writer.filenameAndPath.empty() || name.find(u':') != name.npos) return std::nullopt;
  const std::u16string folder = FileFolder(writer.filenameAndPath);
  for (const std::u16string& path : {name, JoinPath(writer.RTFDataCollection().settings.lastLoadPath, name)})
    if (IsRegularFile(path)) return RelativePath(path, folder.empty() ? u"." : folder);
  return std::nullopt;
}

}  // namespace vexa
