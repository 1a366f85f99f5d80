#include "host/link/log.h"

#include <mutex>

#include "host/link/file_names.h"
#include "platform/files/debug_output.h"
#include "platform/files/files.h"
#include "platform/files/stream.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

struct LogFile {
  std::mutex lock;
  std::u16string named, made;

  const std::u16string& Name() const { return named.empty() ? made : named; }
};

// Never freed: the library may log while the process ends.
LogFile& TheLogFile() {
  static LogFile& file = *new LogFile;
  return file;
}

void AppendLogLine(std::u16string_view text) {
  LogFile& log = TheLogFile();
  std::lock_guard lock(log.lock);
  if (log.Name().empty()) {
    const std::u16string folder = JoinPath(TemporaryFolder(), u"textmodule");
    MakeFolders(folder);
    log.made = CreateTempFileName(folder, u"log");
  }
  TFileStream file(log.Name(), FileExists(log.Name()) ? FileMode::OpenWrite : FileMode::Create);
  file.Seek(0, SeekOrigin::End);
  file.WriteText(ToSystem(text) + "\r\n");
  file.Close();
}

}  // namespace

void SetLogFileName(std::u16string_view name) {
  std::lock_guard lock(TheLogFile().lock);
  TheLogFile().named = name;
}

std::u16string LogFileName() {
  std::lock_guard lock(TheLogFile().lock);
  return TheLogFile().Name();
}

void WriteLog(std::u16string_view text) {
  if (!QXLogging) return;
  try {
    AppendLogLine(text);
  } catch (const std::exception&) {
    QXLogging = false;
  }
}

void LogAndDebug(std::u16string_view text) {
  WriteLog(text);
  DebugOutput(text);
}

void LogException(std::u16string_view prefix, const std::exception& error) {
  LogAndDebug(std::u16string(prefix) + FromUtf8(ReasonOf(error)));
}

}  // namespace vexa
