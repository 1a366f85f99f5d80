// The log file that a host can switch on: one for the process, a line an entry, in the system code page. Any
// thread may call.
#pragma once

#include <atomic>
#include <cstdint>
#include <exception>
#include <string>
#include <string_view>

namespace vexa {

inline std::atomic<bool> QXLogging{false};  // an entry that cannot be written switches it off
inline std::atomic<uint32_t> QXLogDetails{0};
constexpr uint32_t kLogUpdateRequests = 4;  // one of the details

// Without a name, a file is made in the folder "textmodule" of the temporary folder.
void SetLogFileName(std::u16string_view name);
std::u16string LogFileName();  // empty while none is named or made

void WriteLog(std::u16string_view text);     // while logging is on
void LogAndDebug(std::u16string_view text);  // the same, and always to the debugger output
void LogException(std::u16string_view prefix, const std::exception& error);

// For work that a host's call must survive: what it throws is logged behind the prefix, and goes no further.
template <class Work>
void Logged(std::u16string_view prefix, Work&& work) {
  try {
    work();
  } catch (const std::exception& error) {
    LogException(prefix, error);
  }
}

}  // namespace vexa
