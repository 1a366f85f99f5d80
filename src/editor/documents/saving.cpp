// Saving to streams and files.
#include <set>

#include "editor/editor.h"
#include "platform/files/files.h"
#include "platform/files/new_files.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/runtime/scope_exit.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/objects/image.h"

namespace vexa {
namespace {

std::set<std::u16string> ImageFilesOf(const TQXRTFDataCollectionBase& document) {
  std::set<std::u16string> files;
  for (const TQXTextObj* object : document.TextObjects()->ObjList())
    if (const auto* image = dynamic_cast<const TQXOCustomImage*>(object->ObjRef()); image)
      files.insert(image->SavedFile());
  return files;
}

// The older file moves to the first free name of the form letter.rtf.~1~, and back when the new one fails.
void ReplaceFileWithBackup(std::u16string_view fileName, std::string_view bytes) {
  std::u16string backup;
  int number = 0;
  do backup = std::u16string(fileName) + u".~" + IntToStr16(++number) + u"~";
  while (FileExists(backup));
  if (!RenameFile(fileName, backup)) throw StreamError("Cannot create file " + ToUtf8(backup));
  try {
    ReplaceFile(fileName, bytes);
  } catch (...) {
    RenameFile(backup, fileName);
    throw;
  }
}

}  // namespace

bool EditorFiles::SaveToStream(TStream& stream, std::u16string_view format) {
  if (!DisplayedText()) CheckHasBody();
  return Memo()->SaveToStream(stream, format);
}

bool EditorFiles::SaveSelectionToStream(TStream& stream, std::u16string_view format) {
  return Memo()->SaveSelectionToStream(stream, format);
}

bool EditorFiles::WriteFile(std::u16string_view fileName, bool selectionOnly, std::u16string_view format) {
  std::u16string chosen(format.empty() ? TextSaveFormat() : format);
  if (chosen.empty() || SameText(chosen, u"AUTO")) chosen = FileExtension(fileName);
  const Restored destination(RTFData()->settings.saveFilenameAndPath, std::u16string(fileName));
  // Pictures that were put beside a file do not stay without it.
  const std::set<std::u16string> olderImages = ImageFilesOf(*RTFData());
  bool isWhole = false;
  const ScopeExit takeBack([&] {
    if (isWhole) return;
    for (const std::u16string& image : ImageFilesOf(*RTFData()))
      if (!olderImages.contains(image)) RemoveFile(image);
  });
  const auto write = [&](TStream& file) {
    return selectionOnly ? SaveSelectionToStream(file, chosen) : SaveToStream(file, chosen);
  };
  if (Has(qxSaveToFileCreatesBackupfile) && IsRegularFile(fileName)) {
    TMemoryStream file;
    if (!write(file)) return false;
    ReplaceFileWithBackup(fileName, file.Bytes());
    return isWhole = true;
  }
  return isWhole = ReplaceFileBy(fileName, write);
}

bool EditorFiles::SaveToFile(std::u16string_view fileName, bool selectionOnly, std::u16string_view format) {
  if (BeforeOverwriteFile && FileExists(fileName)) {
    bool abort = false;
    BeforeOverwriteFile(fileName, format, selectionOnly ? qxInSaveSelectionToFile : qxInSaveTextToFile,
                        abort);
    if (abort) return false;
  }
  RTFData()->state.noWriterClassFound = false;
  if (!WriteFile(fileName, selectionOnly, format)) {
    if (!RTFData()->state.noWriterClassFound) return false;
    throw EQXNoWriterClassFound("Cannot find a text writer for " + ToUtf8(fileName));
  }
  if (!selectionOnly) {
    lastSaveFilePath_ = FileFolder(fileName);
    SetLastFileName(fileName);
  }
  return true;
}

std::string EditorFiles::AsANSIString(std::u16string_view format, StringSaving how) {
  const TStoreOptions options = Memo()->StoreOptions();
  const ScopeExit restore([&] { Memo()->SetStoreOptions(options); });
  if (how.cellsAsParagraphs) Memo()->SetStoreOptions(options | TStoreOptions{soWriteCellsAsParagraphs});
  TMemoryStream stream;
  const bool saved = how.onlySelection ? SaveSelectionToStream(stream, format) : SaveToStream(stream, format);
  return saved ? std::string(stream.Bytes()) : std::string();
}

std::string EditorFiles::GetPagesAsString(int fromPage, int toPage, std::u16string_view format) {
  if (!SelectPages(fromPage, toPage)) return {};
  std::string bytes = AsANSIString(format, {.onlySelection = true});
  HideSelection();
  return bytes;
}

std::u16string EditorFiles::LastFileName() const {
  return Memo()->HasData() ? RTFData()->settings.lastFileName : std::u16string();
}

void EditorFiles::SetLastFileName(std::u16string_view name) {
  if (!Memo()->HasData() || name == RTFData()->settings.lastFileName) return;
  RTFData()->settings.lastFileName = name;
  StartUpdate(QXUPD_FILENAME);
  if (OnChangeLastFileName) OnChangeLastFileName();
}

}  // namespace vexa
