#include "wordproc/core/io/linked_file.h"

#include "platform/files/files.h"
#include "platform/files/relative_path.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/linked_content.h"
#include "wordproc/core/io/writer.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

// A text from anywhere may name any file. What is written would tell whether it is there.
bool HostRefuses(TQXRTFDataCollectionBase& document, const std::u16string& name) {
  TQXTextObj holder(qxobjImage);
  holder.SetDataCollection(&document);
  return AskForLinkedImage(document, nullptr, document.settings.lastLoadPath, name, &holder) &&
         !holder.ObjRef();
}

}  // namespace

std::optional<std::u16string> LinkedFileName(const TQXCustomTextWriter& writer, const std::u16string& name) {
  if (name.empty() || writer.filenameAndPath.empty() || name.find(u':') != name.npos) return std::nullopt;
  const std::u16string folder = FileFolder(writer.filenameAndPath);
  TQXRTFDataCollectionBase& document = writer.RTFDataCollection();
  for (const std::u16string& path : {name, JoinPath(document.settings.lastLoadPath, name)})
    if (IsRegularFile(path))
      return HostRefuses(document, name) ? std::nullopt
                                         : std::optional(RelativePath(path, folder.empty() ? u"." : folder));
  return std::nullopt;
}

}  // namespace vexa
