// Saving to streams and files.
#include "editor/editor.h"
#include "platform/files/files.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/runtime/scope_exit.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// Moves a file that is about to be written out of the way, and back unless the new one is kept.
class FileBackup {
 public:
  explicit FileBackup(std::u16string_view fileName) : fileName_(fileName) {
    if (!IsRegularFile(fileName_)) return;
    int number = 0;
    do backupName_ = fileName_ + u".~" + IntToStr16(++number) + u"~";
    while (FileExists(backupName_));
    if (!RenameFile(fileName_, backupName_)) throw StreamError("Cannot create file " + ToUtf8(backupName_));
  }
  ~FileBackup() {
    if (kept_) return;
    if (!backupName_.empty())
      RenameFile(backupName_, fileName_);
    else if (IsRegularFile(fileName_))
      RemoveFile(fileName_);
  }
  FileBackup(const FileBackup&) = delete;
  FileBackup& operator=(const FileBackup&) = delete;

  void KeepNewFile(bool andBackup) {
    kept_ = true;
    if (!andBackup && !backupName_.empty()) RemoveFile(backupName_);
  }

 private:
  std::u16string fileName_, backupName_;
  bool kept_ = false;
};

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
  TFileStream file(fileName, FileMode::Create);
  const Restored destination(RTFData()->settings.saveFilenameAndPath, std::u16string(fileName));
  if (!(selectionOnly ? SaveSelectionToStream(file, chosen) : SaveToStream(file, chosen))) return false;
  file.Flush();
  return true;
}

bool EditorFiles::SaveToFile(std::u16string_view fileName, bool selectionOnly, std::u16string_view format) {
  if (BeforeOverwriteFile && FileExists(fileName)) {
    bool abort = false;
    BeforeOverwriteFile(fileName, format, selectionOnly ? qxInSaveSelectionToFile : qxInSaveTextToFile,
                        abort);
    if (abort) return false;
  }
  FileBackup backup(fileName);
  RTFData()->state.noWriterClassFound = false;
  if (!WriteFile(fileName, selectionOnly, format)) {
    if (!RTFData()->state.noWriterClassFound) return false;
    throw EQXNoWriterClassFound("Cannot find a text writer for " + ToUtf8(fileName));
  }
  backup.KeepNewFile(Has(qxSaveToFileCreatesBackupfile));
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
