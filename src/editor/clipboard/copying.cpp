// Writing the selection to the clipboard, in every format that is wanted.
#include <cstdio>

#include "editor/editor.h"
#include "platform/files/files.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/document/clipboard_security.h"
#include "wordproc/core/document/contents.h"

namespace vexa {
namespace {

constexpr size_t kEndingZeros = 4;  // behind 8-bit text; a block has one more

std::string TextBlockOf(std::string bytes) {
  return bytes.append(kEndingZeros + 1, '\0');
}

std::string PrivateBlockOf(std::string bytes) {
  CryptInternalClipboardData(bytes.append(kEndingZeros, '\0'));
  std::string block;
  for (int shift = 0; shift < 32; shift += 8) block += static_cast<char>(bytes.size() >> shift);
  return block + bytes + '\0';
}

std::string HtmlBlockOf(std::string_view html) {
  const auto header = [](size_t start, size_t end) {
    char text[160];
    std::snprintf(text, sizeof text,
                  "Version:1.0\nStartHTML:%.10zu\nEndHTML:%.10zu\nStartFragment:%.10zu\nEndFragment:%.10zu\n"
                  "<meta charset='utf-8'>",
                  start, end, start, end);
    return std::string(text);
  };
  const size_t start = header(1, 1).size();
  return TextBlockOf(header(start, start + html.size() + kEndingZeros - 1).append(html));
}

}  // namespace

std::u16string EditorClipboard::ClipbrdFormatName(int format) {
  if (format == FormatRTF()) return u"RTF";
  if (format == FormatQXT()) return u"QUORILE";
  if (format == FormatHTM()) return u"HTML";
  return format == kClipboardText ? u"ANSI" : format == kClipboardUnicodeText ? u"UNICODE" : u"";
}

bool EditorClipboard::Refuses(TQXSecurityMode mode) const {
  return SecurityModeActive(securityOptions, mode);
}

void EditorClipboard::KeepForDebugging(std::u16string_view fileName, std::string_view bytes) {
  const std::u16string path = JoinPath(TemporaryFolder(), fileName);
  TMemoryStream(bytes).SaveToFile(path);
  GetWindow().ShowMessage(u"The file \"" + path + u"\" has been written!");
}

// Empty when there is no writer, or when it fails.
std::string EditorClipboard::WriteForClipboard(int format, bool completeText) {
  std::u16string name(format == FormatQXT() ? kNativeFileFormatName : ClipbrdFormatName(format));
  if (!Memo()->GetWriterClass(name)) return {};
  name += textSaveFormatClipboard;
  if (format == FormatRTF()) name += u"-clipboardoperation,";
  if (clipboardOptions.Has(qxcoDontPasteGraphics)) name += u"-noimages,";
  if (clipboardOptionsEx.Has(qxcoDontCopyParentGroupParagraphs)) name += u"-dontwriteopengroups,";
  if (clipboardOptions.Has(qxcoDontCopyProtectedAttribute)) name += u"-noafsProtected,";
  if (clipboardOptions.Has(qxcoAlwaysCopyImagesEmbedded)) name += u"-alwaysembed,";
  TMemoryStream stream;
  if (!(completeText ? Memo()->SaveToStream(stream, name) : Memo()->SaveSelectionToStream(stream, name)))
    return {};
  if (debugMode.Has(qxClipSaveDebug) && !Refuses(qxSecOnlyInternalClipboard) &&
      (format == FormatRTF() || format == FormatQXT()))
    KeepForDebugging(format == FormatRTF() ? u"clpbrd.rtf" : u"clpbrd.vmq", stream.Bytes());
  return std::string(stream.Bytes());
}

ClipboardContents EditorClipboard::ContentsToCopy(bool completeText) {
  ClipboardContents contents;
  const auto put = [&](int format, std::string bytes, auto blockOf) {
    if (!bytes.empty()) contents[format] = blockOf(std::move(bytes));
  };
  if (!completeText && !IsSelected()) {
    TMemoryStream group;
    if (TParagraph* par = ActiveParagraph(); par && par->ParagraphType() == qxIsReportGroup)
      par->SaveToStream(group, false, ClipbrdFormatName(FormatQXT()));
    put(FormatQXTSec(), std::string(group.Bytes()), PrivateBlockOf);
  } else if (Refuses(qxSecOnlyInternalClipboard)) {
    put(FormatQXTSec(), WriteForClipboard(FormatQXT(), completeText), PrivateBlockOf);
  } else {
    const auto write = [&](int format, bool wanted, auto blockOf) {
      if (wanted) put(format, WriteForClipboard(format, completeText), blockOf);
    };
    write(FormatHTM(), clipboardOptions.Has(qxcoAlsoCopyHTML), HtmlBlockOf);
    write(FormatRTF(), !clipboardOptions.Has(qxcoDontCopyRTF), TextBlockOf);
    write(kClipboardText, !clipboardOptions.Has(qxcoDontCopyANSI), TextBlockOf);
    write(kClipboardUnicodeText, !clipboardOptions.Has(qxcoDontCopyUNICODE),
          [](std::string bytes) { return bytes.append(sizeof(char16_t), '\0'); });
    write(FormatQXT(), !clipboardOptions.Has(qxcoDontCopyQUORILE), TextBlockOf);
  }
  return contents;
}

bool EditorClipboard::MayCopy(const TOnBeforeCopyEvent& question) {
  if (Refuses(qxSecDontAllowCopy)) return false;
  if (clipboardOptions.Has(qxcoDontCopyProtectedText) && TextCursor()->IsSelectionProtected()) return false;
  bool doIt = true;
  if (question) question(doIt);
  return doIt;
}

bool EditorClipboard::CopyToClipboard(bool completeText) {
  if (!MayCopy(inCutToClipboard_ ? BeforeCutText : BeforeCopyText)) return false;
  const auto tell = [this] {
    if (AfterCopyToClipboard) AfterCopyToClipboard(inCutToClipboard_);
  };
  ClipboardContents contents;
  try {
    const Restored busy(Memo()->files.inClipboardOP, true);
    contents = ContentsToCopy(completeText);
  } catch (...) {
    tell();
    throw;
  }
  const bool copied = !contents.empty();
  if (copied) SetClipboard(std::move(contents));
  tell();
  StartUpdate(QXUPD_SELECTION);
  return copied;
}

bool EditorClipboard::CutToClipboard() {
  if (!Changing()) return false;
  const Restored cutting(inCutToClipboard_, true);
  if (!CopyToClipboard()) return false;
  RTFData()->NewUndolevel();
  if (ClearSelection()) ChangeApplied();
  return true;
}

}  // namespace vexa
