// The clipboard: one content at a time, offered in several formats. Each thread has one of its own, since a
// service that works on several customers' texts at once must not mix them.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace vexa {

// Formats that need no name. Pictures are held as the bytes of their files.
enum StandardClipboardFormat : int {
  kClipboardText = 1,  // in the system's code page, up to a zero
  kClipboardBitmap = 2,
  kClipboardOldMetafile = 3,
  kClipboardUnicodeText = 13,  // UTF-16, up to a zero
  kClipboardMetafile = 14,
  kClipboardPicture = 0x200,    // of any kind
  kClipboardComponent = 0x201,  // a component stream
};

int RegisterClipboardFormat(std::string_view name);  // the same number for the same name

using ClipboardContents = std::map<int, std::string>;  // the bytes of each format

void SetClipboard(ClipboardContents contents);
// Never null. What it points at stays as it is, whatever is put on the clipboard afterwards.
std::shared_ptr<const ClipboardContents> GetClipboard();

}  // namespace vexa
